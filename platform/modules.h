#pragma once
// The program and its libraries, and the resources compiled into them.
//
// Resources are ordinary files that the build compiles into a module (cmake/Resources.cmake); they are found by type
// and name (case-insensitive). The message table and the string table are resources too, one readable file each.

#include "platform/errors.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

using HMODULE = Module*;

constexpr DWORD LOAD_LIBRARY_AS_DATAFILE = 0x2;
constexpr DWORD LOAD_LIBRARY_AS_IMAGE_RESOURCE = 0x20;

HMODULE GetProgramModule();                     // the running program
HMODULE GetModuleFromAddress(const void* code); // the module that contains the address; adds no reference
BOOL PinModule(const void* code);               // prevents unloading of the module that contains the address
std::wstring GetModuleFileName(HMODULE module); // null: the program; full path, any length
// A name without a folder is searched in the program's folder. Loading as a data file reads only the resources and runs
// none of the library's code. Fails with ERROR_MOD_NOT_FOUND, or ERROR_BAD_EXE_FORMAT if the file is not a library.
HMODULE LoadLibraryExW(const wchar_t* path, DWORD flags);
BOOL FreeLibrary(HMODULE module);
void* GetProcAddress(HMODULE module, const char* name); // fails with ERROR_PROC_NOT_FOUND

// Returns the bytes of a resource, valid while the module is loaded; data() is null if there is no such resource. A
// null module means the program.
std::span<const std::byte> FindResourceData(HMODULE module, std::wstring_view type, std::wstring_view name);
// Returns the text with this number from the module's "STRINGTABLE" or "MESSAGETABLE"; empty if there is none.
std::wstring FindTableText(HMODULE module, std::wstring_view table, uint32_t number);
// Returns a string from the module's string table; empty if the id is missing.
std::wstring LoadStringW(HMODULE module, UINT id);
