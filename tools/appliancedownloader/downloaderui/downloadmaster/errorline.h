#pragma once
// The form in which both front ends show an error of the engine or of a transfer.

#include "platform/errors.h"

#include <string>

// "Error 404: Not Found", with the text cleaned by CleanErrorText.
std::wstring FormatErrorLine(HRESULT code, const std::wstring& text);

// True when the site could not be reached or the connection failed. False for a refusal by the site, such as 404, and
// for every local error.
bool IsNetworkError(HRESULT code);

// Joins the lines of the text. For a transfer error, also removes everything up to the error's number and its colon.
std::wstring CleanErrorText(HRESULT code, std::wstring text);
