#pragma once
// File attributes, shared by the calls that query one path and those that list a folder.

#include "platform/errors.h"

// Returns the attributes of the entry `name` in the open folder `folder` (AT_FDCWD: the current folder, or an absolute
// path). Does not follow links, but a link to a folder counts as a directory too. The size is 0 except for regular
// files. Returns INVALID_FILE_ATTRIBUTES and sets errno if there is no such entry.
DWORD FileAttributesAt(int folder, const char* name, uint64_t& size);
