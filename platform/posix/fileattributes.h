#pragma once
// What the attributes of a file or folder are, in one place for the calls that name it and those that list it.

#include "platform/errors.h"

// The entry `name` of the open folder `folder` (AT_FDCWD: of the current one, or an absolute path). Follows no link,
// but a link to a folder is also a directory. The size is 0 for all but plain files. INVALID_FILE_ATTRIBUTES with errno
// set when there is no such entry.
DWORD FileAttributesAt(int folder, const char* name, uint64_t& size);
