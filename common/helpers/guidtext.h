#pragma once
// GUIDs as text. Everything that people read or that files keep has the braced form.

#include "platform/errors.h"

#include <string>

enum GuidTextLayout : int {
    GuidTextBraced = 0,      // {51C3FBA2-85FE-436B-A0FF-1C61A5C0C585}
    GuidTextDigits = 1,      // 51C3FBA285FE436BA0FF1C61A5C0C585
    GuidTextDashed = 2,      // 51C3FBA2-85FE-436B-A0FF-1C61A5C0C585
    GuidTextDashedLower = 3, // 51c3fba2-85fe-436b-a0ff-1c61a5c0c585
};

// Throws E_FAIL for a number that is no layout.
std::wstring GuidToString(REFGUID guid, int layout = GuidTextBraced);
// The text of a new GUID.
std::wstring NewGuidString(int layout = GuidTextBraced);

// Reads all these layouts, with digits of either case; what follows the last digit is not looked at. E_INVALIDARG, and
// `guid` as it was, for anything else.
HRESULT StringToGuid(const wchar_t* text, GUID& guid);
GUID StringToGuid(const std::wstring& text); // throws instead
