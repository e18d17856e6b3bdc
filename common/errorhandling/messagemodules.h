#pragma once
// The program files and libraries whose message tables explain error codes.

#include "platform/modules.h"

#include <array>

class MessageModules {
public:
    // Two lists of files, separated by ",", "|" or ";": those with the system's own codes, which lie beside this module
    // when they are named without a folder, and those that are asked for what nobody else knows. A file that cannot be
    // loaded is logged and left out.
    MessageModules(const std::wstring& ownFiles, const std::wstring& fallbackFiles);
    ~MessageModules();
    MessageModules(const MessageModules&) = delete;
    MessageModules& operator=(const MessageModules&) = delete;

    // The files that the settings ErrorHandling/MessageFile and ErrorHandling/FallbackMessageFile name, loaded at the
    // first question. Null on the thread that is loading them: what it logs meanwhile must do without.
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
