#include "common/errorhandling/settingssection.h"

#include "platform/clock.h"

SettingsSection::SettingsSection(std::wstring name, DWORD cacheLifetime)
    : m_name(std::move(name))
    , m_cacheLifetime(cacheLifetime)
{
}

template <class Value>
bool SettingsSection::Find(Cache<Value>& cache, const std::wstring& key, Value& value, bool useCache,
                           HRESULT (*query)(const wchar_t*, const wchar_t*, Value&))
{
    if (!useCache)
        return SUCCEEDED(query(m_name.c_str(), key.c_str(), value));

    unsigned clearCount = 0;
    {
        const std::lock_guard lock(m_mutex);
        ClearCache(true);
        if (const auto known = cache.find(key); known != cache.end()) {
            value = known->second;
            return true;
        }
        if (m_missing.contains(key))
            return false;
        clearCount = m_clearCount;
    }

    const bool found = SUCCEEDED(query(m_name.c_str(), key.c_str(), value));

    const std::lock_guard lock(m_mutex);
    if (clearCount == m_clearCount) { // otherwise the value may predate the last clearing
        if (found)
            cache.insert_or_assign(key, value);
        else
            m_missing.insert(key);
    }
    return found;
}

bool SettingsSection::GetValue(const std::wstring& key, std::wstring& value, bool useCache)
{
    return Find(m_texts, key, value, useCache, &QueryGlobalSetting);
}

bool SettingsSection::GetNumber(const std::wstring& key, uint32_t& value, bool useCache)
{
    return Find(m_numbers, key, value, useCache, &QueryGlobalSettingNumber);
}

std::wstring SettingsSection::GetValueOr(const std::wstring& key, const std::wstring& defaultValue, bool useCache)
{
    std::wstring value;
    return GetValue(key, value, useCache) ? value : defaultValue;
}

uint32_t SettingsSection::GetNumberOr(const std::wstring& key, uint32_t defaultValue, bool useCache)
{
    uint32_t value = 0;
    return GetNumber(key, value, useCache) ? value : defaultValue;
}

void SettingsSection::ClearCache(bool onlyWhenExpired)
{
    const std::lock_guard lock(m_mutex);
    const bool expired = m_cacheLifetime != 0 && (m_lastClear == 0 || GetTickCount() - m_lastClear > m_cacheLifetime);
    if (onlyWhenExpired && !expired)
        return;
    m_texts.clear();
    m_numbers.clear();
    m_missing.clear();
    m_lastClear = GetTickCount();
    ++m_clearCount;
}
