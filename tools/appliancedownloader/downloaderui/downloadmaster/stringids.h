#pragma once
// The ids of the program's texts in resources/strings.txt, for LoadStringResource.

#include "platform/types.h"

namespace StringId {

constexpr UINT WindowTitle = 128;
constexpr UINT SelectFolder = 129;
constexpr UINT Preparing = 131;
constexpr UINT DownloadingSizes = 132; // downloaded and total megabytes
constexpr UINT Percent = 133;
constexpr UINT PackageListMissing = 134;
constexpr UINT DownloadedSize = 135; // megabytes
constexpr UINT StopQuestion = 136;
constexpr UINT RequiredMark = 139;
constexpr UINT RequiredHint = 140;
constexpr UINT PausedSizes = 141; // downloaded and total megabytes
constexpr UINT Checking = 144;
constexpr UINT ErrorLine = 148; // code and text
constexpr UINT PackageTypeMissing = 149;
constexpr UINT DefaultBaseURL = 150;
constexpr UINT DefaultPackageListName = 151;
constexpr UINT Downloading = 226;
constexpr UINT CloseQuestion = 231;
constexpr UINT ComponentsUnavailable = 232;
constexpr UINT ApplianceDownloaded = 233;
constexpr UINT SetupDownloaded = 234;
constexpr UINT DefaultDownloadPageURL = 235;
constexpr UINT ProgressFileName = 236;
constexpr UINT WorkingFolderName = 237;
constexpr UINT RunOnceValueName = 238;
constexpr UINT ProgressPathValueName = 239;
constexpr UINT CannotResumeLater = 240;  // reason
constexpr UINT CannotFindDownload = 241; // reason

} // namespace StringId
