#pragma once
// Accesses files on network shares, or on this machine, under an account other than the process's own.
//
// All classes here are scope guards: each belongs to the thread that created it, and its destructor undoes its steps in
// reverse order. The constructor throws HRX if the system cannot use the account or share.

#include "common/helpers/paths.h"

#include <optional>
#include <string>
#include <string_view>

namespace ShareHelper {

// "\\server\share" of a path on a share; empty for any other path.
std::wstring GetShareRoot(const std::wstring& path);

// A file with ".lock" added to its name keeps others from changing the file beside it.
bool HasLockFile(const std::wstring& path);
bool IsLockFile(const std::wstring& path);
bool HasVolumePrefix(std::wstring_view fileName); // "V_"
bool IsEmptyOrRooted(std::wstring_view path);

// Keeps a file open, which proves that the file is accessible.
class FileHandle : public ::FileHandle {
public:
    explicit FileHandle(const std::wstring& path);
};

// A name without a domain is treated as a local account.
std::wstring QualifyUserName(const std::wstring& userName);

// Passed instead of a password to log on as a service account. The marker is not a secret and grants no access.
constexpr std::wstring_view ServiceAccountMarker = L"svc:{6E0B9C5D-2F1A-4C27-9B8E-7D43A1F05C96}";
bool IsServiceAccountLogon(std::wstring_view userName, std::wstring_view password);

enum LogonType : int { LogonNetwork = 3, LogonService = 5, LogonNewCredentials = 9 };
LogonType GetLogonType(std::wstring_view userName, std::wstring_view password, bool newCredentials,
                       std::optional<LogonType> explicitType = {});

class Impersonator {
public:
    Impersonator() = default;
    // A null argument means "none".
    Impersonator(const wchar_t* userName, const wchar_t* domain, const wchar_t* password);
    Impersonator(const std::wstring& userName, const std::wstring& password);
    Impersonator(Impersonator&& other) noexcept;
    Impersonator& operator=(Impersonator&& other) noexcept;
    ~Impersonator();

private:
    HANDLE m_token = nullptr;
};

Impersonator ImpersonateNetworkService(bool skip);

class NetworkResource {
public:
    NetworkResource() = default;
    NetworkResource(const std::wstring& remoteName, const std::wstring& userName, const std::wstring& password);
    NetworkResource(NetworkResource&& other) noexcept;
    NetworkResource& operator=(NetworkResource&& other) noexcept;
    ~NetworkResource();

private:
    std::wstring m_remoteName;
};

// Makes one path readable under the given account. Does nothing for an empty user name.
class ShareAccessScope {
public:
    ShareAccessScope(const std::wstring& path, const std::wstring& userName, const std::wstring& password);

private:
    Impersonator m_impersonator;
    NetworkResource m_connection;
};

} // namespace ShareHelper
