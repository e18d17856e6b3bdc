#include "platform/user/cursors.h"

#include "platform/modules.h"
#include "platform/neverdestroyed.h"
#include "platform/user/host.h"

#include <array>
#include <map>
#include <mutex>
#include <utility>

using namespace User;

HCURSOR LoadCursorW(Module*, StandardCursor cursor)
{
    static auto cursors = [] {
        std::array<CursorObject, size_t(StandardCursor::Wait) + 1> all;
        for (size_t index = 0; index < all.size(); ++index)
            all[index].shape = StandardCursor(index);
        return all;
    }();
    return &cursors[size_t(cursor)];
}

HCURSOR LoadCursorW(Module* module, const wchar_t* name)
{
    static std::mutex lock;
    static NeverDestroyed<std::map<const std::byte*, CursorObject>> loaded;
    const std::span<const std::byte> picture = FindResourceData(module, L"CURSOR", std::wstring(name) + L".png");
    if (!picture.data()) {
        FailWith(ERROR_RESOURCE_NAME_NOT_FOUND);
        return nullptr;
    }
    const std::lock_guard guard(lock);
    CursorObject& cursor = (*loaded)[picture.data()];
    cursor.picture = picture;
    return &cursor;
}

HCURSOR SetCursor(HCURSOR cursor)
{
    static HCURSOR current = nullptr;
    WindowHost* const host = CurrentHost();
    if (!host)
        return nullptr;
    if (cursor != current)
        host->ShowCursor(cursor);
    return std::exchange(current, cursor);
}
