#include "platform/registry.h"

#include "platform/environment.h"
#include "platform/posix/registrystore.h"
#include "platform/posix/runonce.h"
#include "platform/text.h"

#include <algorithm>

struct RegistryKeyObject {
    std::wstring path; // with the root's name, without a separator at the end
};

namespace {

constexpr LSTATUS success = StatusFromCode(ERROR_SUCCESS);

// Returns null unless the key is a predefined root.
const wchar_t* RootName(HKEY key)
{
    if (key == HKEY_CURRENT_USER)
        return L"HKEY_CURRENT_USER";
    if (key == HKEY_LOCAL_MACHINE)
        return L"HKEY_LOCAL_MACHINE";
    if (key == HKEY_CLASSES_ROOT)
        return L"HKEY_CLASSES_ROOT";
    return key == HKEY_USERS ? L"HKEY_USERS" : nullptr;
}

// Returns the full path of a key; empty for an invalid handle.
std::wstring KeyPath(HKEY key, const wchar_t* subKey = nullptr)
{
    std::wstring path;
    if (const wchar_t* const root = RootName(key))
        path = root;
    else if (key != nullptr)
        path = key->path;
    std::wstring_view rest = subKey == nullptr || path.empty() ? std::wstring_view() : subKey;
    while (!rest.empty()) {
        const std::wstring_view name = rest.substr(0, rest.find(L'\\'));
        rest.remove_prefix(std::min(name.size() + 1, rest.size()));
        if (!name.empty())
            path.append(L"\\").append(name);
    }
    return path;
}

bool IsRoot(std::wstring_view path)
{
    return path.find(L'\\') == path.npos;
}

std::wstring_view NameOrDefault(const wchar_t* name)
{
    return name == nullptr ? std::wstring_view() : name;
}

// Copies data to the caller's buffer, by the rules common to all reading calls.
LSTATUS CopyData(const std::string& value, void* data, DWORD* size)
{
    const DWORD room = size == nullptr ? 0 : *size;
    if (size != nullptr)
        *size = DWORD(value.size());
    if (data == nullptr)
        return success;
    if (size == nullptr)
        return StatusFromCode(ERROR_INVALID_PARAMETER);
    if (room < value.size())
        return StatusFromCode(ERROR_MORE_DATA);
    std::memcpy(data, value.data(), value.size());
    return success;
}

// Writes a name and its terminator. If the buffer is too small, `length` receives the required size.
LSTATUS CopyName(std::wstring_view text, wchar_t* name, DWORD* length)
{
    if (name == nullptr || length == nullptr)
        return StatusFromCode(ERROR_INVALID_PARAMETER);
    if (*length <= text.size()) {
        *length = DWORD(text.size() + 1);
        return StatusFromCode(ERROR_MORE_DATA);
    }
    *length = DWORD(text.copy(name, text.size()));
    name[text.size()] = L'\0';
    return success;
}

// Loads the current registry for an operation on the key at `path`.
LSTATUS Load(const std::wstring& path, RegistryDocument& document)
{
    return StatusFromCode(path.empty() ? ERROR_INVALID_HANDLE : ReadRegistry(document));
}

LSTATUS FindValue(const std::wstring& key, std::wstring_view name, RegistryValue& value)
{
    RegistryDocument document;
    const LSTATUS loaded = Load(key, document);
    if (loaded != success)
        return loaded;
    const auto entry = document.FindValue(key, name);
    if (!entry)
        return StatusFromCode(ERROR_FILE_NOT_FOUND);
    auto decoded = RegistryDocument::Decode(*entry);
    if (!decoded)
        return StatusFromCode(ERROR_INVALID_DATA);
    value = std::move(*decoded);
    return success;
}

void ExpandText(RegistryValue& value)
{
    std::wstring text(value.data.size() / sizeof(wchar_t), L'\0');
    std::memcpy(text.data(), value.data.data(), value.data.size());
    text = ExpandEnvironmentStrings(text.c_str());
    value.data.assign(reinterpret_cast<const char*>(text.c_str()), (text.size() + 1) * sizeof(wchar_t));
    value.type = REG_SZ;
}

// The bit among RegGetValueW's flags that allows a type.
constexpr DWORD TypeFlag(DWORD type)
{
    return type == REG_MULTI_SZ ? 0x20 : type == REG_QWORD ? 0x40 : DWORD(1) << type;
}
static_assert(TypeFlag(REG_SZ) == RRF_RT_REG_SZ && TypeFlag(REG_EXPAND_SZ) == RRF_RT_REG_EXPAND_SZ &&
              TypeFlag(REG_DWORD) == RRF_RT_REG_DWORD);

} // namespace

LSTATUS RegOpenKeyExW(HKEY root, const wchar_t* subKey, DWORD, HKEY* key)
{
    std::wstring path = KeyPath(root, subKey);
    RegistryDocument document;
    const LSTATUS loaded = Load(path, document);
    if (loaded != success)
        return loaded;
    if (!IsRoot(path) && !document.HasKey(path))
        return StatusFromCode(ERROR_FILE_NOT_FOUND);
    *key = new RegistryKeyObject{std::move(path)};
    return success;
}

LSTATUS RegCreateKeyExW(HKEY root, const wchar_t* subKey, DWORD, HKEY* key)
{
    std::wstring path = KeyPath(root, subKey);
    if (path.empty())
        return StatusFromCode(ERROR_INVALID_HANDLE);
    if (!IsRoot(path)) {
        const DWORD error = ChangeRegistry([&path](RegistryDocument& document) {
            document.AddKey(path);
            return ERROR_SUCCESS;
        });
        if (error != ERROR_SUCCESS)
            return StatusFromCode(error);
    }
    *key = new RegistryKeyObject{std::move(path)};
    return success;
}

LSTATUS RegCloseKey(HKEY key)
{
    if (key == nullptr)
        return StatusFromCode(ERROR_INVALID_HANDLE);
    if (RootName(key) == nullptr)
        delete key;
    return success;
}

LSTATUS RegDeleteValueW(HKEY key, const wchar_t* name)
{
    const std::wstring path = KeyPath(key);
    if (path.empty())
        return StatusFromCode(ERROR_INVALID_HANDLE);
    return StatusFromCode(ChangeRegistry([&](RegistryDocument& document) -> DWORD {
        if (!document.RemoveValue(path, NameOrDefault(name)))
            return ERROR_FILE_NOT_FOUND;
        return IsRunOnceKey(path) ? RemoveAutostart(NameOrDefault(name)) : ERROR_SUCCESS;
    }));
}

LSTATUS RegSetValueExW(HKEY key, const wchar_t* name, DWORD type, const void* data, DWORD size)
{
    const std::wstring path = KeyPath(key);
    if (path.empty())
        return StatusFromCode(ERROR_INVALID_HANDLE);
    if (data == nullptr && size != 0)
        return StatusFromCode(ERROR_INVALID_PARAMETER);
    const RegistryValue value{std::wstring(NameOrDefault(name)), type,
                              std::string(static_cast<const char*>(data), size)};
    return StatusFromCode(ChangeRegistry([&](RegistryDocument& document) -> DWORD {
        if (!document.SetValue(path, value))
            return ERROR_INVALID_PARAMETER;
        if (!IsRunOnceKey(path) || type != REG_SZ)
            return ERROR_SUCCESS;
        std::wstring program(size / sizeof(wchar_t), L'\0');
        std::memcpy(program.data(), data, program.size() * sizeof(wchar_t));
        return AddAutostart(value.name, program.c_str());
    }));
}

LSTATUS RegQueryValueExW(HKEY key, const wchar_t* name, DWORD* type, void* data, DWORD* size)
{
    RegistryValue value;
    const LSTATUS found = FindValue(KeyPath(key), NameOrDefault(name), value);
    if (found != success)
        return found;
    if (type != nullptr)
        *type = value.type;
    return CopyData(value.data, data, size);
}

LSTATUS RegEnumValueW(HKEY key, DWORD index, wchar_t* name, DWORD* nameLength, DWORD* type, void* data, DWORD* size)
{
    const std::wstring path = KeyPath(key);
    RegistryDocument document;
    const LSTATUS loaded = Load(path, document);
    if (loaded != success)
        return loaded;
    // A damaged value must not hide the other values.
    for (const RegistryDocument::Entry& entry : document.Values(path)) {
        const auto value = RegistryDocument::Decode(entry);
        if (!value || index-- != 0)
            continue;
        const LSTATUS named = CopyName(value->name, name, nameLength);
        if (named != success)
            return named;
        if (type != nullptr)
            *type = value->type;
        return CopyData(value->data, data, size);
    }
    return StatusFromCode(ERROR_NO_MORE_ITEMS);
}

LSTATUS RegGetValueW(HKEY root, const wchar_t* subKey, const wchar_t* name, DWORD flags, DWORD* type, void* data,
                     DWORD* size)
{
    RegistryValue value;
    const LSTATUS found = FindValue(KeyPath(root, subKey), NameOrDefault(name), value);
    if (found != success)
        return found;
    if (value.type == REG_EXPAND_SZ && (flags & RRF_NOEXPAND) == 0)
        ExpandText(value);
    if (type != nullptr)
        *type = value.type;
    if ((flags & TypeFlag(value.type)) == 0)
        return StatusFromCode(ERROR_UNSUPPORTED_TYPE);
    return CopyData(value.data, data, size);
}
