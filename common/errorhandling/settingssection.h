#pragma once
// A thread-safe cache of one settings section, for frequent queries. Missing keys are cached too. The cache is cleared
// when its lifetime expires, or explicitly.

#include "common/errorhandling/globalsettings.h"

#include <unordered_map>
#include <unordered_set>

class SettingsSection {
public:
    // `cacheLifetime` is in milliseconds; with 0 the cache never expires.
    explicit SettingsSection(std::wstring name, DWORD cacheLifetime = 0);

    bool GetValue(const std::wstring& key, std::wstring& value, bool useCache = true);
    bool GetNumber(const std::wstring& key, uint32_t& value, bool useCache = true);
    std::wstring GetValueOr(const std::wstring& key, const std::wstring& defaultValue, bool useCache = true);
    uint32_t GetNumberOr(const std::wstring& key, uint32_t defaultValue, bool useCache = true);

    void ClearCache(bool onlyWhenExpired = false);

private:
    template <class Value>
    using Cache = std::unordered_map<std::wstring, Value>;

    template <class Value>
    bool Find(Cache<Value>& cache, const std::wstring& key, Value& value, bool useCache,
              HRESULT (*query)(const wchar_t*, const wchar_t*, Value&));

    const std::wstring m_name;
    const DWORD m_cacheLifetime;
    std::recursive_mutex m_mutex;
    unsigned m_clearCount = 0;
    DWORD m_lastClear = 0; // 0: never
    Cache<std::wstring> m_texts;
    Cache<uint32_t> m_numbers;
    std::unordered_set<std::wstring> m_missing;
};
