#pragma once
// The settings of the system: texts, or numbers written as text, named by a section and a key.
//
// An environment variable GS_<section>_<key> comes before the INI files beside the program (settingsproviders.h). Any
// thread may ask. Nothing is cached here: a changed file counts at the next question. Who asks on a hot path goes
// through a SettingsSection. A null section is the section "General".

#include "platform/errors.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

// A missing setting answers ERROR_NOT_FOUND as an HRESULT, a text that is no number E_INVALIDARG.
HRESULT QueryGlobalSetting(const wchar_t* section, const wchar_t* key, std::wstring& value);
HRESULT QueryGlobalSettingNumber(const wchar_t* section, const wchar_t* key, uint32_t& value);

bool TryGetGlobalSetting(const wchar_t* section, const wchar_t* key, std::wstring& value);

// The default stands in for a setting that is missing or unusable.
std::wstring GetGlobalSetting(const wchar_t* section, const wchar_t* key, const std::wstring& defaultValue = {});
uint32_t GetGlobalSettingNumber(const wchar_t* section, const wchar_t* key, uint32_t defaultValue = 0);

// Asked from any thread, several at once. A provider never logs: the logger asks it for its own settings.
class ISettingsProvider {
public:
    virtual ~ISettingsProvider() = default;

    // E_ABORT ends the search; after any other failure the next provider is asked.
    virtual HRESULT GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) = 0;
    // Decimal, 0x... or octal with a leading 0, and nothing behind it.
    virtual HRESULT GetNumber(const wchar_t* section, const wchar_t* key, uint32_t& value);
};

// The chain of providers. The last one registered is asked first.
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
