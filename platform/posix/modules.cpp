#include "platform/modules.h"

#include "platform/files.h"
#include "platform/neverdestroyed.h"
#include "platform/posix/resourcefile.h"
#include "platform/process.h"
#include "platform/text.h"

#include <dlfcn.h>
#include <elf.h>
#include <link.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>

// A module object is never destroyed, so handles of unloaded libraries are harmless. A file has one object when loaded
// as code, and another when loaded as a data file.
struct Module {
    Module(std::string localPath, bool isProgram) : path(std::move(localPath)), program(isProgram) {}

    const ResourceFile& Resources()
    {
        std::call_once(m_resourcesRead, [this] {
            // The program's file may have been replaced or deleted since it was started.
            m_resources = std::make_unique<ResourceFile>(program ? "/proc/self/exe" : path);
        });
        return *m_resources;
    }

    const std::string path;
    const bool program;
    std::mutex mutex;
    unsigned loads = 0; // LoadLibraryExW calls that loaded it as code

private:
    std::once_flag m_resourcesRead;
    std::unique_ptr<ResourceFile> m_resources;
};

namespace {

using ModuleTable = std::map<std::string, std::unique_ptr<Module>>;

// Never destroyed: static destructors still look up modules.
Module* ModuleOfFile(const std::string& path, bool asData)
{
    static std::mutex mutex;
    static NeverDestroyed<ModuleTable> codeModules;
    static NeverDestroyed<ModuleTable> dataModules;
    const std::lock_guard lock(mutex);
    std::unique_ptr<Module>& module = (asData ? *dataModules : *codeModules)[path];
    if (!module)
        module = std::make_unique<Module>(path, false);
    return module.get();
}

std::string ProgramPath()
{
    std::string path(256, '\0');
    ssize_t length;
    while ((length = readlink("/proc/self/exe", path.data(), path.size())) == ssize_t(path.size()))
        path.resize(path.size() * 2);
    path.resize(size_t(std::max<ssize_t>(length, 0)));
    constexpr std::string_view deleted = " (deleted)";
    if (path.ends_with(deleted) && access(path.c_str(), F_OK) != 0)
        path.resize(path.size() - deleted.size());
    return path;
}

// Empty when there is no such file.
std::string RealPath(const std::string& path)
{
    char* const resolved = realpath(path.c_str(), nullptr);
    const std::string result = resolved ? resolved : "";
    free(resolved);
    return result;
}

bool IsLibraryFile(const std::string& path)
{
    char magic[SELFMAG] = {};
    std::ifstream(path, std::ios::binary).read(magic, SELFMAG);
    return std::memcmp(magic, ELFMAG, SELFMAG) == 0;
}

std::string FindLibrary(const std::wstring& name)
{
    const std::string& program = GetProgramModule()->path;
    const bool bare = name.find_first_of(L"\\/") == name.npos;
    const std::string path = (bare ? program.substr(0, program.rfind('/') + 1) : "") + LocalPath(name);
    return path == program ? path : RealPath(path); // the program's file may have been moved since it was started
}

// Returns the dlopen handle of a library that is already loaded, and adds a reference.
void* ReferenceLoaded(const Module& module, int flags = 0)
{
    return dlopen(module.program ? nullptr : module.path.c_str(), RTLD_LAZY | RTLD_NOLOAD | flags);
}

// System libraries that programs load by name but that this layer implements itself: the rich edit control.
Module* BuiltInLibrary(std::wstring_view name)
{
    static NeverDestroyed<Module> richEdit("MSFTEDIT.DLL", false);
    return EqualNoCase(name, L"MSFTEDIT.DLL") ? richEdit.Get() : nullptr;
}

} // namespace

HMODULE GetProgramModule()
{
    static NeverDestroyed<Module> program(ProgramPath(), true);
    return program.Get();
}

HMODULE GetModuleFromAddress(const void* code)
{
    dl_find_object found;
    if (_dl_find_object(const_cast<void*>(code), &found) != 0) {
        FailWith(ERROR_MOD_NOT_FOUND);
        return nullptr;
    }
    const std::string loadedAs = found.dlfo_link_map->l_name;
    if (loadedAs.empty())
        return GetProgramModule();
    const std::string path = RealPath(loadedAs);
    return ModuleOfFile(path.empty() ? loadedAs : path, false);
}

BOOL PinModule(const void* code)
{
    const HMODULE module = GetModuleFromAddress(code);
    if (!module)
        return FALSE;
    void* const library = ReferenceLoaded(*module, RTLD_NODELETE);
    if (!library)
        return FailWith(ERROR_MOD_NOT_FOUND);
    dlclose(library);
    return TRUE;
}

std::wstring GetModuleFileName(HMODULE module)
{
    return PathFromLocal((module ? module : GetProgramModule())->path);
}

HMODULE LoadLibraryExW(const wchar_t* path, DWORD flags)
{
    const std::wstring name = path ? path : L"";
    if (Module* const builtIn = BuiltInLibrary(name))
        return builtIn;
    const std::string file = name.empty() ? std::string() : FindLibrary(name);
    if (file.empty()) {
        FailWith(ERROR_MOD_NOT_FOUND);
        return nullptr;
    }
    if (file == GetProgramModule()->path)
        return GetProgramModule();
    if (!IsLibraryFile(file)) {
        FailWith(ERROR_BAD_EXE_FORMAT);
        return nullptr;
    }
    if ((flags & (LOAD_LIBRARY_AS_DATAFILE | LOAD_LIBRARY_AS_IMAGE_RESOURCE)) != 0)
        return ModuleOfFile(file, true);
    if (!dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL)) {
        OutputDebugStringW(WideFromUtf8(dlerror()).c_str());
        FailWith(ERROR_MOD_NOT_FOUND); // a dependency of the library is missing
        return nullptr;
    }
    Module* const module = ModuleOfFile(file, false);
    const std::lock_guard lock(module->mutex);
    ++module->loads;
    return module;
}

BOOL FreeLibrary(HMODULE module)
{
    if (!module)
        return FailWith(ERROR_INVALID_HANDLE);
    {
        const std::lock_guard lock(module->mutex);
        if (module->loads == 0)
            return TRUE; // the program, or a data file: nothing was loaded
        --module->loads;
    }
    void* const library = ReferenceLoaded(*module);
    dlclose(library); // the reference just taken
    dlclose(library); // the reference from LoadLibraryExW
    return TRUE;
}

void* GetProcAddress(HMODULE module, const char* name)
{
    if (!module)
        module = GetProgramModule();
    void* address = nullptr;
    if (void* const library = ReferenceLoaded(*module)) {
        address = dlsym(library, name);
        dlclose(library);
    }
    // The loader also searches the libraries that this one needs; their functions are not the module's exports.
    if (!address || GetModuleFromAddress(address) != module) {
        FailWith(ERROR_PROC_NOT_FOUND);
        return nullptr;
    }
    return address;
}

std::span<const std::byte> FindResourceData(HMODULE module, std::wstring_view type, std::wstring_view name)
{
    return (module ? module : GetProgramModule())->Resources().Find(type, name);
}

std::wstring FindTableText(HMODULE module, std::wstring_view table, uint32_t number)
{
    return (module ? module : GetProgramModule())->Resources().FindText(table, number);
}

std::wstring LoadStringW(HMODULE module, UINT id)
{
    return FindTableText(module, L"STRINGTABLE", id);
}
