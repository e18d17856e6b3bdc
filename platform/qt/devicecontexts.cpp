// Device contexts as callers see them: state, origin, clip region, selected objects.

#include "platform/qt/drawingcontext.h"

#include <utility>

using namespace QtLayer;

namespace {

int KindOf(const QRegion& region)
{
    return region.isEmpty() ? NULLREGION : region.rectCount() == 1 ? SIMPLEREGION : COMPLEXREGION;
}

QRegion Combine(const QRegion& current, const QRegion& region, int mode)
{
    switch (mode) {
    case RGN_OR:
        return current | region;
    case RGN_XOR:
        return current ^ region;
    case RGN_DIFF:
        return current - region;
    case RGN_COPY:
        return region;
    default:
        return current & region;
    }
}

BOOL MoveOrigin(HDC handle, POINT* previous, QPoint origin, bool relative)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context)
        return FALSE;
    const QPoint old = context->GetState().viewportOrigin;
    if (previous)
        *previous = {old.x(), old.y()};
    context->SetViewportOrigin(relative ? old + origin : origin);
    return TRUE;
}

template <typename Value>
Value Exchange(HDC handle, Value DrawingContext::State::*member, Value value, Value failure)
{
    const DrawingContextPtr context = FindContext(handle);
    return context ? std::exchange(context->ChangeState().*member, value) : failure;
}

} // namespace

HDC CreateCompatibleDC(HDC)
{
    return AddContext(std::make_shared<DrawingContext>());
}

BOOL DeleteDC(HDC context)
{
    return RemoveContext(context) ? TRUE : FALSE;
}

int SaveDC(HDC handle)
{
    const DrawingContextPtr context = FindContext(handle);
    return context ? context->Save() : 0;
}

BOOL RestoreDC(HDC handle, int saved)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context)
        return FALSE;
    return context->Restore(saved) ? TRUE : FailWith(ERROR_INVALID_PARAMETER);
}

BOOL GetViewportOrgEx(HDC context, POINT* origin)
{
    return MoveOrigin(context, origin, QPoint(), true);
}

BOOL SetViewportOrgEx(HDC context, int x, int y, POINT* previous)
{
    return MoveOrigin(context, previous, {x, y}, false);
}

BOOL OffsetViewportOrgEx(HDC context, int x, int y, POINT* previous)
{
    return MoveOrigin(context, previous, {x, y}, true);
}

int IntersectClipRect(HDC handle, int left, int top, int right, int bottom)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context)
        return REGION_ERROR;
    const DrawingContext::State& state = context->GetState();
    const QRegion area = QRect(left, top, right - left, bottom - top).translated(state.viewportOrigin);
    context->SetClip(state.clip ? *state.clip & area : area);
    return KindOf(context->DrawnRegion());
}

int ExtSelectClipRgn(HDC handle, HRGN regionHandle, int mode)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context)
        return REGION_ERROR;
    const auto region = FindObjectOf<RegionObject>(regionHandle);
    if (!region) {
        if (regionHandle || mode != RGN_COPY)
            return FailWith(ERROR_INVALID_HANDLE);
        context->SetClip(std::nullopt);
        return KindOf(context->DrawnRegion());
    }
    const auto& clip = context->GetState().clip;
    context->SetClip(Combine(clip ? *clip : context->VisibleRegion(), region->region, mode));
    return KindOf(context->DrawnRegion());
}

int GetClipBox(HDC handle, RECT* box)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context || !box)
        return REGION_ERROR;
    const QRegion drawn = context->DrawnRegion();
    *box = drawn.isEmpty() ? RECT{} : FromQRect(drawn.boundingRect().translated(-context->LogicalOrigin()));
    return KindOf(drawn);
}

HGDIOBJ SelectObject(HDC handle, HGDIOBJ objectHandle)
{
    const DrawingContextPtr context = FindContext(handle);
    const auto object = FindObject(objectHandle);
    if (!context || !object) {
        SetLastError(ERROR_INVALID_HANDLE);
        return nullptr;
    }
    DrawingContext::State& state = context->ChangeState();
    if (auto pen = std::dynamic_pointer_cast<PenObject>(object)) {
        state.pen = std::move(pen);
        return std::exchange(state.penHandle, objectHandle);
    }
    if (auto brush = std::dynamic_pointer_cast<BrushObject>(object)) {
        state.brush = std::move(brush);
        return std::exchange(state.brushHandle, objectHandle);
    }
    if (auto font = std::dynamic_pointer_cast<FontObject>(object)) {
        state.font = std::move(font);
        return std::exchange(state.fontHandle, objectHandle);
    }
    auto bitmap = std::dynamic_pointer_cast<BitmapObject>(object);
    if (!bitmap || !context->IsMemory()) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    const HGDIOBJ previous = state.bitmapHandle;
    context->SelectBitmap(objectHandle, std::move(bitmap));
    return previous;
}

COLORREF SetTextColor(HDC context, COLORREF color)
{
    return Exchange(context, &DrawingContext::State::textColor, color, CLR_INVALID);
}

COLORREF GetTextColor(HDC handle)
{
    const DrawingContextPtr context = FindContext(handle);
    return context ? context->GetState().textColor : CLR_INVALID;
}

COLORREF SetBkColor(HDC context, COLORREF color)
{
    return Exchange(context, &DrawingContext::State::backgroundColor, color, CLR_INVALID);
}

int SetBkMode(HDC context, int mode)
{
    return Exchange(context, &DrawingContext::State::backgroundMode, mode, 0);
}
