#pragma once
// GUIDs as text. The braced form is used for all output and in files.

#include "platform/errors.h"

#include <string>

enum GuidTextLayout : int {
    GuidTextBraced = 0,      // {51C3FBA2-85FE-436B-A0FF-1C61A5C0C585}
    GuidTextDigits = 1,      // 51C3FBA285FE436BA0FF1C61A5C0C585
    GuidTextDashed = 2,      // 51C3FBA2-85FE-436B-A0FF-1C61A5C0C585
    GuidTextDashedLower = 3, // 51c3fba2-85fe-436b-a0ff-1c61a5c0c585
};

// Throws E_FAIL for an unknown layout.
std::wstring GuidToString(REFGUID guid, int layout = GuidTextBraced);
// Generates a GUID and returns its text.
std::wstring NewGuidString(int layout = GuidTextBraced);

// Parses any of these layouts, in either case, and ignores text after the last digit. For other input, returns
// E_INVALIDARG and leaves `guid` unchanged.
HRESULT StringToGuid(const wchar_t* text, GUID& guid);
GUID StringToGuid(const std::wstring& text); // throws instead
