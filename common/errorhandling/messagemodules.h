#pragma once
// The modules whose message tables describe error codes.

#include "platform/modules.h"

#include <array>

class MessageModules {
public:
    // Takes two lists of files, separated by ",", "|" or ";". `ownFiles` describe the system's own codes; a name
    // without a folder is resolved against this module's folder. `fallbackFiles` are searched last, for otherwise
    // unknown codes. A file that cannot be loaded is logged and skipped.
    MessageModules(const std::wstring& ownFiles, const std::wstring& fallbackFiles);
    ~MessageModules();
    MessageModules(const MessageModules&) = delete;
    MessageModules& operator=(const MessageModules&) = delete;

    // Returns the modules named by the settings ErrorHandling/MessageFile and ErrorHandling/FallbackMessageFile, loaded
    // on first use. Returns null when called re-entrantly during the load, for example by logging.
    static const MessageModules* Get();

    // Empty when no file has a text for the code.
    std::wstring FindOwnText(DWORD code) const { return FindText(m_own, code); }
    std::wstring FindFallbackText(DWORD code) const { return FindText(m_fallback, code); }

private:
    using List = std::array<HMODULE, 5>; // filled from the front

    static void LoadFiles(const std::wstring& names, bool besideThisModule, List& list);
    static void LoadFile(const std::wstring& path, List& list);
    static std::wstring FindText(const List& list, DWORD code);

    List m_own{};
    List m_fallback{};
};
