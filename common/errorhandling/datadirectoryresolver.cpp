#include "common/errorhandling/datadirectoryresolver.h"

#include "common/errorhandling/globalsettings.h"
#include "common/errorhandling/logmanager.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "platform/neverdestroyed.h"

#include <algorithm>
#include <memory>

namespace {

constexpr std::wstring_view separators = L"\\/";

// A share counts as absolute here, unlike in IsRelativePath.
bool IsRelative(const std::wstring& path)
{
    return path.empty() || (separators.find(path[0]) == separators.npos && (path.size() < 2 || path[1] != L':'));
}

std::wstring ReadText(HKEY key, const wchar_t* name)
{
    DWORD size = 0;
    HRX hr = RegQueryValueExW(key, name, nullptr, nullptr, &size);
    std::wstring text(size / sizeof(wchar_t) + 1, L'\0');
    hr = RegQueryValueExW(key, name, nullptr, text.data(), &size);
    return ExpandEnvironmentText(text.c_str());
}

} // namespace

bool DataDirectoryResolver::LessNoCaseEach::operator()(const Components& left, const Components& right) const
{
    return std::lexicographical_compare(left.begin(), left.end(), right.begin(), right.end(), LessNoCase());
}

DataDirectoryResolver::DataDirectoryResolver()
{
    try {
        ReadOverrides();
    } catch (const HRX& error) {
        // Cannot log here: the log file's location depends on this resolver.
        DebugOutput(L"DataDirectoryResolver: cannot read the overrides (error: 0x%08x)", error.GetCode());
    }

    m_dataDirectory = ExpandEnvironmentText(GetGlobalSetting(L"General", L"DataDirectoryPath"));
    if (IsRelative(m_dataDirectory))
        m_dataDirectory = GetModuleFolder(GetCurrentModule()) + m_dataDirectory;
    if (const auto unnamed = m_overrides.find({}); unnamed != m_overrides.end())
        m_dataDirectory = Resolve(unnamed->second);
    AppendTrailingSeparator(m_dataDirectory);
}

void DataDirectoryResolver::ReadOverrides()
{
    std::wstring key;
    if (!TryGetGlobalSetting(L"General", L"DataDirectoryPathOverrideRegKey", key))
        return;
    for (const auto& [name, value] : ReadRegistryStringValues(key)) {
        std::wstring folder = ExpandEnvironmentText(value);
        AppendTrailingSeparator(folder);
        m_overrides[SplitPathComponents(ExpandEnvironmentText(name))] = folder;
    }
}

std::wstring DataDirectoryResolver::Resolve(const std::wstring& path) const
{
    std::wstring resolved = ExpandEnvironmentText(path);
    if (IsRelative(resolved)) {
        Substitute(resolved);
        if (IsRelative(resolved))
            resolved = m_dataDirectory + resolved;
    }
    return resolved;
}

bool DataDirectoryResolver::Substitute(std::wstring& path) const
{
    const Components parts = SplitPathComponents(path);
    for (size_t count = parts.size(); count != 0; --count) {
        const auto mapped = m_overrides.find(Components(parts.begin(), parts.begin() + ptrdiff_t(count)));
        if (mapped == m_overrides.end())
            continue;
        path = mapped->second;
        for (; count != parts.size(); ++count)
            path = PathCombine(path, parts[count]);
        return true;
    }
    return false;
}

const DataDirectoryResolver& GetDataDirectoryResolver()
{
    static NeverDestroyed<const DataDirectoryResolver> resolver;
    return *resolver;
}

HKEY ParseRegistryRoot(std::wstring& keyPath)
{
    const size_t end = std::min(keyPath.find_first_of(separators), keyPath.size());
    const std::wstring_view root = std::wstring_view(keyPath).substr(0, end);
    const bool user = root == L"HKCU" || root == L"HKEY_CURRENT_USER";
    if (user || root == L"HKLM" || root == L"HKEY_LOCAL_MACHINE")
        keyPath.erase(0, end + 1);
    return user ? HKEY_CURRENT_USER : HKEY_LOCAL_MACHINE;
}

std::map<std::wstring, std::wstring> ReadRegistryStringValues(std::wstring keyPath)
{
    std::map<std::wstring, std::wstring> values;
    const HKEY root = ParseRegistryRoot(keyPath);
    HKEY key = nullptr;
    if (RegOpenKeyExW(root, keyPath.c_str(), KEY_READ, &key) != StatusFromCode(ERROR_SUCCESS))
        return values;
    const std::unique_ptr<RegistryKeyObject, decltype(&RegCloseKey)> owned(key, &RegCloseKey);

    std::wstring name(MAX_PATH, L'\0');
    for (DWORD index = 0;;) {
        DWORD length = DWORD(name.size());
        DWORD type = REG_NONE;
        DWORD size = 0;
        const LSTATUS status = RegEnumValueW(key, index, name.data(), &length, &type, nullptr, &size);
        if (status == StatusFromCode(ERROR_NO_MORE_ITEMS))
            return values;
        if (status == StatusFromCode(ERROR_MORE_DATA)) {
            name.resize(2 * name.size());
            continue;
        }
        HRX hr = status;
        if (type == REG_SZ || type == REG_EXPAND_SZ)
            values[name.c_str()] = ReadText(key, name.c_str());
        ++index;
    }
}
