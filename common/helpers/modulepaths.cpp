#include "common/helpers/modulepaths.h"

#include "common/errorhandling/results.h"

namespace {

// Where the file name begins.
size_t NameStart(std::wstring_view path)
{
    return path.find_last_of(L"\\/") + 1;
}

} // namespace

HMODULE GetCurrentModule()
{
    HMODULE module = GetModuleFromAddress(reinterpret_cast<const void*>(&GetCurrentModule));
    if (!module)
        ThrowHR(HRESULT_FROM_WIN32(GetLastError()));
    return module;
}

bool IsMainExecutable(HMODULE module)
{
    return module == GetProgramModule();
}

std::wstring GetModulePath(HMODULE module)
{
    std::wstring path = GetModuleFileName(module);
    if (path.empty())
        ThrowHR(HRESULT_FROM_WIN32(GetLastError()));
    return path;
}

std::wstring GetModuleFolder(HMODULE module)
{
    std::wstring path = GetModulePath(module);
    path.resize(NameStart(path));
    return path;
}

std::wstring GetModuleName(HMODULE module, bool withoutExtension)
{
    const std::wstring path = GetModulePath(module);
    const std::wstring name = path.substr(NameStart(path));
    return withoutExtension ? name.substr(0, name.find_last_of(L'.')) : name;
}
