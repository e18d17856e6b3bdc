#pragma once
// The program and its libraries, and the resources compiled into them.
//
// Resources are ordinary files that the build compiles into a module (cmake/Resources.cmake); they are found by type
// and name without regard to case. The message table and the string table are resources too, one readable file each.

#include "platform/errors.h"

#include <span>
#include <string>
#include <vector>

using HMODULE = Module*;

constexpr DWORD LOAD_LIBRARY_AS_DATAFILE = 0x2;
constexpr DWORD LOAD_LIBRARY_AS_IMAGE_RESOURCE = 0x20;

HMODULE GetProgramModule();                     // the running program
HMODULE GetModuleFromAddress(const void* code); // the program or library that holds the address; no reference taken
BOOL PinModule(const void* code);               // the module of the address is never unloaded again
std::wstring GetModuleFileName(HMODULE module); // null: the program; full path, any length
HMODULE LoadLibraryExW(const wchar_t* path, DWORD flags);
BOOL FreeLibrary(HMODULE module);
void* GetProcAddress(HMODULE module, const char* name); // ERROR_PROC_NOT_FOUND

// The bytes of a resource. They stay where they are for as long as the module is loaded; data() is null when there is
// no such resource. A null module means the program.
std::span<const std::byte> FindResourceData(HMODULE module, std::wstring_view type, std::wstring_view name);
// The string of the module's string table, empty when the id is missing.
std::wstring LoadStringW(HMODULE module, UINT id);

// How compiled-in resources make themselves known: generated code holds one static object for each module.
struct ResourceEntry {
    const char* type;
    const char* name;
    const unsigned char* data;
    size_t size;
};
class ResourceRegistration {
public:
    ResourceRegistration(const void* codeOfModule, const ResourceEntry* entries, size_t count);
    ~ResourceRegistration();
    ResourceRegistration(const ResourceRegistration&) = delete;
    ResourceRegistration& operator=(const ResourceRegistration&) = delete;

private:
    const ResourceEntry* m_entries;
};

// The command line as one text, built so that SplitCommandLine gives the arguments back exactly.
void SetCommandLine(int argc, char** argv);
std::wstring GetCommandLineText();
std::vector<std::wstring> SplitCommandLine(std::wstring_view commandLine);
std::wstring QuoteArgument(std::wstring_view argument);
