#pragma once
// Keeps an unfinished download findable: the next logon starts the program once, and the program finds the download's
// working folder. Stateless and thread-safe. A call that fails logs the error, sets the last error, and returns false
// or nothing.

#include <optional>
#include <string>

class CRunManager {
public:
    bool AddStart(const std::wstring& valueName);
    bool RemoveStart(const std::wstring& valueName);

    bool SetProgressPath(const std::wstring& valueName, const std::wstring& workingFolder);
    std::optional<std::wstring> GetProgressPath(const std::wstring& valueName); // empty when none is stored
    bool RemoveProgressPath(const std::wstring& valueName);
};
