#include "common/errorhandling/settingsproviders.h"

#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "platform/environment.h"

namespace {

const wchar_t* SectionName(const wchar_t* section)
{
    return section ? section : L"General";
}

bool ReadFromFile(const std::wstring& file, const wchar_t* section, const wchar_t* key, std::wstring& value)
{
    const auto found = ReadIniValue(file, section, key);
    if (!found || found->empty())
        return false;
    value = Trim(*found);
    return true;
}

} // namespace

HRESULT EnvironmentSettingsProvider::GetString(const wchar_t* section, const wchar_t* key, std::wstring& value)
{
    const auto found = GetEnvironmentValue(std::wstring(L"GS_") + SectionName(section) + L"_" + key);
    if (!found)
        return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
    value = Trim(*found);
    return S_OK;
}

IniSettingsProvider::IniSettingsProvider()
{
    const HMODULE current = GetCurrentModule();
    const std::wstring programFolder = GetModuleFolder();
    const std::wstring moduleFile = IsMainExecutable(current) ? L"" : GetModuleName(current, true) + L".ini";

    m_files.push_back(programFolder + GetModuleName(nullptr, true) + L".ini");
    if (!moduleFile.empty())
        m_files.push_back(programFolder + moduleFile);
    m_files.push_back(programFolder + L"GlobalSettings.ini");
    if (const std::wstring moduleFolder = GetModuleFolder(current); moduleFolder != programFolder) {
        m_files.push_back(moduleFolder + moduleFile);
        m_files.push_back(moduleFolder + L"GlobalSettings.ini");
    }
}

HRESULT IniSettingsProvider::GetString(const wchar_t* section, const wchar_t* key, std::wstring& value)
{
    section = SectionName(section);
    if (const auto named = GetEnvironmentValue(L"GLOBAL_SETTINGS_INI"))
        if (ReadFromFile(*named, section, key, value))
            return S_OK;
    for (const std::wstring& file : m_files)
        if (ReadFromFile(file, section, key, value))
            return S_OK;
    return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
}

void IniSettingsProvider::CheckFiles() const
{
    std::string content;
    for (const std::wstring& file : m_files)
        if (FileExists(file))
            CheckFileCall(ReadWholeFile(file.c_str(), content), file);
}
