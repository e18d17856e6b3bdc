#pragma once
// Collects what the process logs while it lives.

#include "common/errorhandling/logmanager.h"

#include <mutex>
#include <string>
#include <vector>

class LogLines final : public ILogger {
public:
    LogLines() { GetLogManager().AddLogger(this); }
    ~LogLines() { GetLogManager().RemoveLogger(this); }

    void Write(const wchar_t* text, int length) override
    {
        std::lock_guard lock(m_mutex);
        m_lines.emplace_back(text, size_t(length));
    }

    // The lines that contain the text, from there on and without their line end.
    std::vector<std::wstring> Find(std::wstring_view text) const
    {
        std::lock_guard lock(m_mutex);
        std::vector<std::wstring> found;
        for (const std::wstring& line : m_lines)
            if (const size_t start = line.find(text); start != line.npos)
                found.push_back(line.substr(start, line.find(L'\r') - start));
        return found;
    }

private:
    mutable std::mutex m_mutex;
    std::vector<std::wstring> m_lines;
};
