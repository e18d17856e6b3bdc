#pragma once
// The sources of the global settings.

#include "common/errorhandling/globalsettings.h"

// Reads the environment variable GS_<section>_<key>. An empty variable counts as a setting with an empty value.
class EnvironmentSettingsProvider : public ISettingsProvider {
public:
    HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) override;
};

// Searches the file named by the environment variable GLOBAL_SETTINGS_INI, then <program>.ini and GlobalSettings.ini in
// the program's folder, then the same in the folder of the library that contains this code. An empty value counts as
// missing, and the search continues.
class IniSettingsProvider : public ISettingsProvider {
public:
    IniSettingsProvider();

    HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) override;
    // Throws when one of the files in these folders exists and cannot be read. GetString takes it for a missing one.
    void CheckFiles() const;

private:
    std::vector<std::wstring> m_files;
};
