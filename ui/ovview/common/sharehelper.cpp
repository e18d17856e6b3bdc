#include "ui/ovview/common/sharehelper.h"

#include "common/errorhandling/log.h"
#include "platform/network.h"
#include "platform/text.h"

#include <utility>

namespace {

const wchar_t* NullWhenEmpty(const std::wstring& text)
{
    return text.empty() ? nullptr : text.c_str();
}

std::wstring_view EmptyWhenNull(const wchar_t* text)
{
    return text ? text : L"";
}

} // namespace

namespace ShareHelper {

std::wstring GetShareRoot(const std::wstring& path)
{
    if (!path.starts_with(L"\\\\") || path.starts_with(L"\\\\?\\"))
        return {};
    const size_t share = path.find(L'\\', 2);
    if (share == path.npos || share + 1 == path.size())
        return {};
    return path.substr(0, path.find(L'\\', share + 1));
}

bool HasLockFile(const std::wstring& path)
{
    return FileExists(path + L".lock");
}

bool IsLockFile(const std::wstring& path)
{
    return EqualNoCase(SplitPath(path).extension, L".lock");
}

bool HasVolumePrefix(std::wstring_view fileName)
{
    return fileName.starts_with(L"V_");
}

bool IsEmptyOrRooted(std::wstring_view path)
{
    return path.empty() || path.starts_with(L'\\');
}

FileHandle::FileHandle(const std::wstring& path)
    : ::FileHandle(CreateFileW(path.c_str(), 0, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL))
{
    HRX hr = BOOL(IsValid());
}

std::wstring QualifyUserName(const std::wstring& userName)
{
    return userName.find_first_of(L"@\\") == userName.npos ? L"localhost\\" + userName : userName;
}

bool IsServiceAccountLogon(std::wstring_view userName, std::wstring_view password)
{
    const bool serviceAccount = userName.ends_with(L'$') || userName.find(L"$@") != userName.npos;
    return serviceAccount && password == ServiceAccountMarker;
}

LogonType GetLogonType(std::wstring_view userName, std::wstring_view password, bool newCredentials,
                       std::optional<LogonType> explicitType)
{
    if (IsServiceAccountLogon(userName, password))
        return LogonService;
    return newCredentials ? LogonNewCredentials : explicitType.value_or(LogonNetwork);
}

Impersonator::Impersonator(const wchar_t* userName, const wchar_t* domain, const wchar_t* password)
{
    const LogonType type = GetLogonType(EmptyWhenNull(userName), EmptyWhenNull(password), true, LogonNewCredentials);
    HRX hr = LogonUserW(userName, domain, password, type, &m_token);
    const HRES impersonated = ImpersonateLoggedOnUser(m_token);
    if (impersonated.Failed())
        CloseHandle(std::exchange(m_token, nullptr));
    hr = impersonated;
}

Impersonator::Impersonator(const std::wstring& userName, const std::wstring& password)
    : Impersonator(NullWhenEmpty(userName), nullptr, NullWhenEmpty(password))
{
}

Impersonator::Impersonator(Impersonator&& other) noexcept : m_token(std::exchange(other.m_token, nullptr))
{
}

Impersonator& Impersonator::operator=(Impersonator&& other) noexcept
{
    std::swap(m_token, other.m_token);
    return *this;
}

Impersonator::~Impersonator()
{
    if (!m_token)
        return;
    const HRES reverted = RevertToSelf();
    if (reverted.Failed())
        LOG(DBG, L"ShareHelper::Impersonator::~Impersonator failed: Impersonatro failed revert to self: " << reverted);
    CloseHandle(m_token);
}

Impersonator ImpersonateNetworkService(bool skip)
{
    return skip ? Impersonator() : Impersonator(L"NETWORK SERVICE", L"NT AUTHORITY", nullptr);
}

NetworkResource::NetworkResource(const std::wstring& remoteName, const std::wstring& userName,
                                 const std::wstring& password)
{
    HRX hr = WNetAddConnection2W(remoteName.c_str(), password.c_str(), QualifyUserName(userName).c_str());
    m_remoteName = remoteName;
}

NetworkResource::NetworkResource(NetworkResource&& other) noexcept : m_remoteName(std::exchange(other.m_remoteName, {}))
{
}

NetworkResource& NetworkResource::operator=(NetworkResource&& other) noexcept
{
    std::swap(m_remoteName, other.m_remoteName);
    return *this;
}

NetworkResource::~NetworkResource()
{
    if (m_remoteName.empty())
        return;
    const HRES cancelled = WNetCancelConnection2W(m_remoteName.c_str());
    if (cancelled.Failed())
        LOG(DBG,
            L"ShareHelper::NetworkResource::~NetworkResource failed: Failed to cancel network resource connection \""
                << m_remoteName << L"\": " << cancelled);
}

ShareAccessScope::ShareAccessScope(const std::wstring& path, const std::wstring& userName, const std::wstring& password)
{
    if (userName.empty())
        return;
    const std::wstring shareRoot = GetShareRoot(path);
    if (shareRoot.empty()) {
        m_impersonator = Impersonator(userName, password);
    } else {
        m_impersonator = ImpersonateNetworkService(false);
        m_connection = NetworkResource(shareRoot, userName, password);
    }
}

} // namespace ShareHelper
