#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadlist.h"

#include "common/datacompressor/ziparchive.h"
#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/plainfilename.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/transporterror.h"

#include <set>

namespace {

constexpr wchar_t ListArchiveName[] = L"DownloadList.zip";
constexpr wchar_t ListFileName[] = L"DownloadList.xml";

// A site may move to another host or protocol between two runs, so only the path identifies the package.
std::wstring GetURLPath(const std::wstring& url)
{
    const size_t host = url.find(L"://");
    const size_t path = host == url.npos ? url.npos : url.find(L'/', host + 3);
    return path == url.npos ? std::wstring() : url.substr(path);
}

// Every name must be plain and must leave the progress file alone, and no two fragments may share a file.
void CheckNames(const Package& package, const std::wstring& progressFileName)
{
    const auto check = [&](const std::wstring& name, bool isUnique) {
        if (IsPlainFileName(name) && !name.starts_with(progressFileName) && isUnique)
            return;
        LOG(ERR, L"Refused file name in the download list: " << name);
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
    };
    check(package.GetImageName(), true);
    std::set<std::wstring> names;
    for (const Fragment& fragment : package.GetFragments()) {
        const auto [name, isNew] = names.insert(fragment.GetName());
        check(*name, isNew);
    }
}

// A list that lacks an attribute must not get into the progress file, where it would hide the site's corrected list.
void CheckList(const Package& package, const std::wstring& progressFileName)
{
    CheckNames(package, progressFileName);
    package.CheckAttributes();
}

// Only the list: another entry could plant a progress file.
void UnZip(const std::wstring& archive, const std::wstring& folder)
{
    TraceScope trace(DBG, L"CDownloadMaster::UnZip");
    LOG(DBG, L"File:" << archive << L" Dest folder:" << folder);
    TraceScope extraction(DBG, L"Extract " + archive);
    constexpr uint64_t maximumSize = 80 << 20; // a little more than the longest list that can be read
    HRX hr = DataCompressor::ZipArchive(archive.c_str()).ExtractEntry(ListFileName, folder.c_str(), true, maximumSize);
}

void SetErrorInfo(const CSimpleDownloader& downloader, EngineState& state)
{
    TraceScope trace(DBG, L"CDownloadMaster::SetErrorInfo");
    if (downloader.IsCanceled())
        return;
    uint32_t code = 0;
    std::wstring text;
    downloader.GetLastError(code, text);
    state.SetError(MakeResult(code), text);
}

} // namespace

Package LoadProgressFile(const std::wstring& path)
{
    if (!FileExists(path, true))
        return {};
    const Package package = Package::LoadXML(path);
    CheckFileCall(package ? TRUE : FailWith(ERROR_INVALID_DATA), path);
    return package;
}

std::optional<Package> LoadSavedList(const ListLocation& location)
{
    try {
        const Package package = LoadProgressFile(location.GetProgressPath());
        if (!package || !package.HasList())
            return Package();
        if (GetURLPath(package.GetListURL()) == GetURLPath(location.url)) {
            CheckList(package, location.progressFileName);
            return package;
        }
        LOG(WARN, L"The unfinished image of another package stays in the folder: " << package.GetImageName());
        return Package();
    } catch (const HRX& error) {
        LogFailed(L"CDownloadMaster::LoadProgress", error);
        return std::nullopt;
    }
}

Package FetchList(const ListLocation& location, EngineState& state)
{
    // Files left by another package must not be taken for this package's list.
    const std::wstring archivePath = location.workingFolder + ListArchiveName;
    const std::wstring listPath = location.workingFolder + ListFileName;
    DeleteFileW(archivePath.c_str());
    DeleteFileW(listPath.c_str());

    // The downloader names the file after the address, so another address could plant a progress file.
    if (GetFileNameAndExtension(location.url) != ListArchiveName)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));

    for (int attempt = 1;; ++attempt) {
        CSimpleDownloader downloader;
        if (downloader.DownloadFileEx(location.url, location.workingFolder, state.stop))
            break;
        if (attempt == CSimpleDownloader::ListAttempts || state.stop) {
            SetErrorInfo(downloader, state);
            return {};
        }
    }
    ThrowIfLoginPage(archivePath);
    UnZip(archivePath, location.workingFolder);

    Package package = Package::LoadXML(listPath);
    if (!package) {
        state.SetError(HRES(E_UNEXPECTED));
        return {};
    }
    CheckList(package, location.progressFileName);
    for (Fragment& fragment : package.GetFragments())
        fragment.SetState(FragmentState::Missing);
    package.SetState(PackageState::ListLoaded);
    package.SetImageRecord({.changed = false});
    return package;
}
