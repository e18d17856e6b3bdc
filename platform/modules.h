#pragma once
// The program and its libraries, and the resources compiled into them.
//
// Resources are ordinary files that the build compiles into a module (cmake/Resources.cmake); they are found by type
// and name without regard to case. The message table and the string table are resources too, one readable file each.

#include "platform/errors.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

using HMODULE = Module*;

constexpr DWORD LOAD_LIBRARY_AS_DATAFILE = 0x2;
constexpr DWORD LOAD_LIBRARY_AS_IMAGE_RESOURCE = 0x20;

HMODULE GetProgramModule();                     // the running program
HMODULE GetModuleFromAddress(const void* code); // the program or library that holds the address; no reference taken
BOOL PinModule(const void* code);               // the module of the address is never unloaded again
std::wstring GetModuleFileName(HMODULE module); // null: the program; full path, any length
// A name without a folder is looked for beside the program. As a data file only the resources are read, and none of the
// library's code runs. ERROR_MOD_NOT_FOUND, or ERROR_BAD_EXE_FORMAT for a file that is no library.
HMODULE LoadLibraryExW(const wchar_t* path, DWORD flags);
BOOL FreeLibrary(HMODULE module);
void* GetProcAddress(HMODULE module, const char* name); // ERROR_PROC_NOT_FOUND

// The bytes of a resource. They stay where they are for as long as the module is loaded; data() is null when there is
// no such resource. A null module means the program.
std::span<const std::byte> FindResourceData(HMODULE module, std::wstring_view type, std::wstring_view name);
// The text of a number in one of the module's tables, "STRINGTABLE" or "MESSAGETABLE"; empty when there is none.
std::wstring FindTableText(HMODULE module, std::wstring_view table, uint32_t number);
// The string of the module's string table, empty when the id is missing.
std::wstring LoadStringW(HMODULE module, UINT id);
