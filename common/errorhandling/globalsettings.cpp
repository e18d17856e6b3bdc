#include "common/errorhandling/globalsettings.h"

#include "common/errorhandling/settingsproviders.h"
#include "platform/neverdestroyed.h"
#include "platform/text.h"

#include <ranges>

namespace {

// Providers are called without a lock: they read files, and may query settings themselves.
template <class Providers, class Question>
HRESULT AskEach(const Providers& providers, Question question)
{
    for (const auto& provider : providers | std::views::reverse) {
        const HRESULT result = question(*provider);
        if (SUCCEEDED(result) || result == E_ABORT)
            return result;
    }
    return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
}

} // namespace

HRESULT ISettingsProvider::GetNumber(const wchar_t* section, const wchar_t* key, uint32_t& value)
{
    std::wstring text;
    const HRESULT result = GetString(section, key, text);
    if (FAILED(result))
        return result;
    TextNumberEnd end;
    const uint32_t number = TextToUInt32(text, 0, &end);
    if (end.length == 0 || end.length != text.size())
        return E_INVALIDARG;
    value = number;
    return S_OK;
}

GlobalSettings::GlobalSettings()
{
    RegisterProvider(std::make_shared<IniSettingsProvider>());
    RegisterProvider(std::make_shared<EnvironmentSettingsProvider>());
}

void GlobalSettings::RegisterProvider(std::shared_ptr<ISettingsProvider> provider)
{
    const std::lock_guard lock(m_mutex);
    m_providers.push_back(std::move(provider));
}

void GlobalSettings::UnregisterProvider(const std::shared_ptr<ISettingsProvider>& provider)
{
    const std::lock_guard lock(m_mutex);
    std::erase(m_providers, provider);
}

GlobalSettings::Providers GlobalSettings::GetProviders() const
{
    const std::lock_guard lock(m_mutex);
    return m_providers;
}

HRESULT GlobalSettings::GetString(const wchar_t* section, const wchar_t* key, std::wstring& value) const
{
    return AskEach(GetProviders(),
                   [&](ISettingsProvider& provider) { return provider.GetString(section, key, value); });
}

HRESULT GlobalSettings::GetNumber(const wchar_t* section, const wchar_t* key, uint32_t& value) const
{
    return AskEach(GetProviders(),
                   [&](ISettingsProvider& provider) { return provider.GetNumber(section, key, value); });
}

GlobalSettings& GetGlobalSettings()
{
    // Never destroyed: the last destructor of the program may still log.
    static NeverDestroyed<GlobalSettings> settings;
    return *settings;
}

HRESULT QueryGlobalSetting(const wchar_t* section, const wchar_t* key, std::wstring& value)
{
    return GetGlobalSettings().GetString(section, key, value);
}

HRESULT QueryGlobalSettingNumber(const wchar_t* section, const wchar_t* key, uint32_t& value)
{
    return GetGlobalSettings().GetNumber(section, key, value);
}

bool TryGetGlobalSetting(const wchar_t* section, const wchar_t* key, std::wstring& value)
{
    return SUCCEEDED(QueryGlobalSetting(section, key, value));
}

std::wstring GetGlobalSetting(const wchar_t* section, const wchar_t* key, const std::wstring& defaultValue)
{
    std::wstring value;
    return TryGetGlobalSetting(section, key, value) ? value : defaultValue;
}

uint32_t GetGlobalSettingNumber(const wchar_t* section, const wchar_t* key, uint32_t defaultValue)
{
    uint32_t value = 0;
    return SUCCEEDED(QueryGlobalSettingNumber(section, key, value)) ? value : defaultValue;
}
