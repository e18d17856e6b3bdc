#include "common/helpers/modulepaths.h"

#include "common/errorhandling/results.h"
#include "common/helpers/paths.h"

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
    return GetFolderOfPath(GetModulePath(module));
}

std::wstring GetModuleName(HMODULE module, bool withoutExtension)
{
    return GetFileName(GetModulePath(module), withoutExtension);
}
