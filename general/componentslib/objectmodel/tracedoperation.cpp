#include "general/componentslib/objectmodel/tracedoperation.h"

HRESULT ReportFailedOperation(std::wstring_view operation, int severity, std::source_location place) noexcept
{
    if (IsLogEnabled(severity)) {
        TextStream text;
        try {
            text << operation << L" failed: " << CurrentExceptionText().Format();
        } catch (...) {
            text.MarkIncomplete();
        }
        WriteLog(severity, text.Text(), place);
    }
    return ReportCurrentException();
}
