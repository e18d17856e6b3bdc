#pragma once
// Where settings come from.

#include "common/errorhandling/globalsettings.h"

// The environment variable GS_<section>_<key>. One that exists but is empty is an answer too: the empty text.
class EnvironmentSettingsProvider : public ISettingsProvider {
public:
    HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) override;
};

// The file that the environment variable GLOBAL_SETTINGS_INI names, then <program>.ini and GlobalSettings.ini beside
// the program, then the same beside the library that holds this code. An empty value counts as missing: the next file
// is asked.
class IniSettingsProvider : public ISettingsProvider {
public:
    IniSettingsProvider();

    HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) override;

private:
    std::vector<std::wstring> m_files;
};
