#pragma once
// The first error of a download, kept until it is cleared. Thread-safe.

#include "common/errorhandling/results.h"

#include <mutex>
#include <string>

class ErrorRecord {
public:
    // Ignored while an error is recorded already: later errors are usually its consequences.
    void Set(HRESULT code, const std::wstring& text)
    {
        std::lock_guard lock(m_mutex);
        if (m_code != S_OK)
            return;
        m_code = code;
        m_text = text;
    }

    void Clear()
    {
        std::lock_guard lock(m_mutex);
        m_code = S_OK;
        m_text.clear();
    }

    void Get(HRESULT& code, std::wstring& text) const
    {
        std::lock_guard lock(m_mutex);
        code = m_code;
        text = m_text;
    }

    bool HasError() const
    {
        std::lock_guard lock(m_mutex);
        return m_code != S_OK;
    }

private:
    mutable std::mutex m_mutex;
    HRESULT m_code = S_OK;
    std::wstring m_text;
};
