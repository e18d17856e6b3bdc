#pragma once
// Captures what the process logs during the object's lifetime.

#include "common/errorhandling/logmanager.h"

#include <mutex>
#include <string>
#include <vector>

class LogLines final {
public:
    LogLines() : m_first(GetRecorder().Start()) {}
    ~LogLines() { GetRecorder().Stop(); }
    LogLines(const LogLines&) = delete;
    LogLines& operator=(const LogLines&) = delete;

    // The lines that contain the text, from there on and without their line end.
    std::vector<std::wstring> Find(std::wstring_view text) const { return GetRecorder().Find(m_first, text); }

private:
    // A single instance that is never destroyed: other threads may still be writing to it when a test ends.
    class Recorder final : public ILogger {
    public:
        size_t Start()
        {
            const std::lock_guard lock(m_mutex);
            if (!m_users++)
                GetLogManager().AddLogger(this);
            return m_lines.size();
        }

        void Stop()
        {
            const std::lock_guard lock(m_mutex);
            if (--m_users)
                return;
            GetLogManager().RemoveLogger(this);
            m_lines.clear();
        }

        void Write(const wchar_t* text, int length) override
        {
            const std::lock_guard lock(m_mutex);
            if (m_users)
                m_lines.emplace_back(text, size_t(length));
        }

        std::vector<std::wstring> Find(size_t first, std::wstring_view text) const
        {
            const std::lock_guard lock(m_mutex);
            std::vector<std::wstring> found;
            for (size_t i = first; i < m_lines.size(); ++i)
                if (const size_t start = m_lines[i].find(text); start != std::wstring::npos)
                    found.push_back(m_lines[i].substr(start, m_lines[i].find(L'\r') - start));
            return found;
        }

    private:
        mutable std::mutex m_mutex;
        int m_users = 0;
        std::vector<std::wstring> m_lines;
    };

    static Recorder& GetRecorder()
    {
        static Recorder& recorder = *new Recorder;
        return recorder;
    }

    const size_t m_first;
};
