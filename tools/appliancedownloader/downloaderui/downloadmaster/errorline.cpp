#include "tools/appliancedownloader/downloaderui/downloadmaster/errorline.h"

#include "common/helpers/strings.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"

std::wstring FormatErrorLine(HRESULT code, const std::wstring& text)
{
    return FormatText(LoadStringResource(StringId::ErrorLine).c_str(), code, CleanErrorText(code, text).c_str());
}

bool IsNetworkError(HRESULT code)
{
    constexpr DWORD FirstHttpError = 12000;
    constexpr DWORD LastHttpError = 12186;
    const DWORD number = HRESULT_CODE(code);
    const bool plain = DWORD(code) == number;
    return number >= FirstHttpError && number <= LastHttpError && (plain || code == HRESULT_FROM_WIN32(number));
}

std::wstring CleanErrorText(HRESULT code, std::wstring text)
{
    if (IsNetworkError(code)) {
        const std::wstring digits = std::to_wstring(HRESULT_CODE(code));
        const size_t position = text.find(digits);
        if (position != text.npos) {
            text.erase(0, position + digits.size());
            TrimSpaces(text);
            if (text.starts_with(L':'))
                text.erase(0, 1);
        }
    }
    ReplaceAll(text, L"\r\n", L" ");
    TrimSpaces(text);
    return text;
}
