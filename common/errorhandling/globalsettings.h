#pragma once
// The global settings: strings, or numbers written as text, identified by a section and a key.
//
// An environment variable GS_<section>_<key> takes precedence over the INI files in the program's folder
// (settingsproviders.h). Thread-safe. Nothing is cached, so a changed file affects the next query; use a
// SettingsSection on hot paths. A null section means "General".

#include "platform/errors.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

// Returns ERROR_NOT_FOUND as an HRESULT for a missing setting, and E_INVALIDARG if a number cannot be parsed.
HRESULT QueryGlobalSetting(const wchar_t* section, const wchar_t* key, std::wstring& value);
HRESULT QueryGlobalSettingNumber(const wchar_t* section, const wchar_t* key, uint32_t& value);

bool TryGetGlobalSetting(const wchar_t* section, const wchar_t* key, std::wstring& value);

// Returns the default if the setting is missing or invalid.
std::wstring GetGlobalSetting(const wchar_t* section, const wchar_t* key, const std::wstring& defaultValue = {});
uint32_t GetGlobalSettingNumber(const wchar_t* section, const wchar_t* key, uint32_t defaultValue = 0);

// Called concurrently from any thread. A provider must not log, because the logger reads its own settings through it.
class ISettingsProvider {
public:
    virtual ~ISettingsProvider() = default;

    // E_ABORT stops the search; after any other failure the next provider is tried.
    virtual HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) = 0;
    // Accepts decimal, 0x... or octal with a leading 0, without trailing characters.
    virtual HRESULT GetNumber(const wchar_t* section, const wchar_t* key, uint32_t& value);
};

// The chain of providers. The last one registered is tried first.
class GlobalSettings {
public:
    GlobalSettings();

    void RegisterProvider(std::shared_ptr<ISettingsProvider> provider);
    void UnregisterProvider(const std::shared_ptr<ISettingsProvider>& provider);

    HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) const;
    HRESULT GetNumber(const wchar_t* section, const wchar_t* key, uint32_t& value) const;

private:
    using Providers = std::vector<std::shared_ptr<ISettingsProvider>>;

    Providers GetProviders() const;

    mutable std::mutex m_mutex;
    Providers m_providers;
};

GlobalSettings& GetGlobalSettings();
