#include "platform/window.h"

#include <algorithm>

BOOL SetRect(RECT* rect, int left, int top, int right, int bottom)
{
    *rect = {left, top, right, bottom};
    return TRUE;
}

BOOL OffsetRect(RECT* rect, int dx, int dy)
{
    return SetRect(rect, rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy);
}

BOOL InflateRect(RECT* rect, int dx, int dy)
{
    return SetRect(rect, rect->left - dx, rect->top - dy, rect->right + dx, rect->bottom + dy);
}

BOOL IntersectRect(RECT* result, const RECT* left, const RECT* right)
{
    const RECT common = {std::max(left->left, right->left), std::max(left->top, right->top),
                         std::min(left->right, right->right), std::min(left->bottom, right->bottom)};
    const bool empty = IsRectEmpty(left) || IsRectEmpty(right) || IsRectEmpty(&common);
    *result = empty ? RECT{} : common;
    return !empty;
}

BOOL UnionRect(RECT* result, const RECT* left, const RECT* right)
{
    if (IsRectEmpty(left))
        *result = IsRectEmpty(right) ? RECT{} : *right;
    else if (IsRectEmpty(right))
        *result = *left;
    else
        *result = {std::min(left->left, right->left), std::min(left->top, right->top),
                   std::max(left->right, right->right), std::max(left->bottom, right->bottom)};
    return !IsRectEmpty(result);
}
