#include "platform/user/droppedfiles.h"

#include "platform/user/windowtable.h"

#include <algorithm>

struct DroppedFiles {
    std::vector<std::wstring> paths;
    POINT point;
    RECT client;
};

namespace User {

namespace {

WindowPtr Deepest(const WindowPtr& window, POINT point)
{
    for (const WindowPtr& child : ChildrenOf(*window)) {
        RECT place{};
        if (child->IsShown() && GetWindowRect(child->handle, &place) && PtInRect(&place, point))
            return Deepest(child, point);
    }
    return window;
}

} // namespace

WindowPtr FindDropTarget(HWND root, POINT point)
{
    const WindowPtr window = FindWindowObject(root);
    WindowPtr target = window ? Deepest(window, point) : nullptr;
    while (target && !(target->extendedStyle & WS_EX_ACCEPTFILES))
        target = target->parent;
    return target;
}

void DropFiles(const InputRecord& record)
{
    const WindowPtr target = FindDropTarget(record.window, record.point);
    if (!target)
        return;
    SetUndeliveredMessageHook(WM_DROPFILES, [](const MSG& message) { DragFinish(HDROP(message.wParam)); });
    const POINT corner = target->ClientCorner();
    const POINT inside = {record.point.x - corner.x, record.point.y - corner.y};
    const auto drop = new DroppedFiles{record.files, inside, target->ClientSize()};
    if (!PostMessageW(target->handle, WM_DROPFILES, reinterpret_cast<WPARAM>(drop), 0))
        DragFinish(drop);
}

} // namespace User

BOOL DragQueryPoint(HDROP drop, POINT* point)
{
    *point = drop->point;
    return PtInRect(&drop->client, drop->point);
}

UINT DragQueryFileW(HDROP drop, UINT index, wchar_t* buffer, UINT size)
{
    constexpr UINT countFiles = 0xFFFFFFFF;
    if (index == countFiles)
        return UINT(drop->paths.size());
    if (index >= drop->paths.size())
        return 0;
    const std::wstring& path = drop->paths[index];
    if (!buffer)
        return UINT(path.size());
    if (!size)
        return 0;
    const size_t length = std::min(path.size(), size_t(size) - 1);
    *std::copy_n(path.begin(), length, buffer) = 0;
    return UINT(length);
}

void DragFinish(HDROP drop)
{
    delete drop;
}
