#include "platform/user/classes.h"

#include "platform/neverdestroyed.h"
#include "platform/text.h"

#include <map>
#include <mutex>

namespace User {

namespace {

struct ClassTable {
    std::mutex lock;
    std::map<std::wstring, WindowClassPtr, LessNoCase> classes;
};

// Never destroyed; system controls register from static objects, in any order.
ClassTable& Table()
{
    static NeverDestroyed<ClassTable> table;
    return *table;
}

} // namespace

WindowClassPtr FindWindowClass(const wchar_t* name)
{
    if (name) {
        const std::lock_guard lock(Table().lock);
        if (const auto found = Table().classes.find(std::wstring_view(name)); found != Table().classes.end())
            return found->second;
    }
    FailWith(ERROR_CLASS_DOES_NOT_EXIST);
    return nullptr;
}

} // namespace User

using namespace User;

ATOM RegisterClassExW(const WNDCLASSEXW* description)
{
    if (!description->lpszClassName || !description->lpfnWndProc) {
        FailWith(ERROR_INVALID_PARAMETER);
        return 0;
    }
    const auto registered = std::make_shared<WindowClass>(
        WindowClass{description->lpszClassName, description->style, description->lpfnWndProc, description->cbWndExtra,
                    description->hInstance, description->hCursor, description->hbrBackground});
    const std::lock_guard lock(Table().lock);
    if (!Table().classes.emplace(registered->name, registered).second) {
        FailWith(ERROR_CLASS_ALREADY_EXISTS);
        return 0;
    }
    constexpr ATOM firstAtom = 0xC000;
    return ATOM(firstAtom + Table().classes.size());
}

BOOL GetClassInfoExW(Module*, const wchar_t* name, WNDCLASSEXW* description)
{
    const WindowClassPtr found = FindWindowClass(name);
    if (!found)
        return FALSE;
    // Classes are never unregistered, so the name stays valid.
    *description = {found->style,  found->procedure,  found->extraBytes,  found->module,
                    found->cursor, found->background, found->name.c_str()};
    return TRUE;
}
