#pragma once
// The two sources of a package's download list: the archive on the site, and the progress file of an earlier run.
// LoadSavedList and FetchList check the list, above all its file names, because it comes from the network.

#include "tools/appliancedownloader/downloaderui/downloadmaster/enginestate.h"

#include <optional>
#include <string>

struct ListLocation {
    std::wstring url;
    std::wstring workingFolder; // ends in a backslash
    std::wstring progressFileName;

    std::wstring GetProgressPath() const { return workingFolder + progressFileName; }
};

// Returns an empty package only when there is no such file. When it cannot be read, throws HRX with its name: it may be
// about gigabytes that have arrived.
Package LoadProgressFile(const std::wstring& path);

// Returns an empty package also when the progress file has no list or belongs to another package, and nothing when the
// file cannot be read.
std::optional<Package> LoadSavedList(const ListLocation& location);

// Downloads and unpacks the list; all its fragments are Missing. Returns an empty package when the engine was stopped,
// or after recording an error in `state`. Throws HRX when the archive or the list is damaged.
Package FetchList(const ListLocation& location, EngineState& state);
