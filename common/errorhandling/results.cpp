#include "common/errorhandling/results.h"

#include "platform/process.h"

#include <algorithm>

void HRES::RecordFailure(HRESULT result, bool takeErrorInfo)
{
    m_code = result;
    m_errorInfo = takeErrorInfo ? ::GetErrorInfo() : nullptr;
    m_callSites = {__builtin_return_address(0), nullptr};

    std::array<void*, 8> frames{};
    const auto end = frames.begin() + CaptureStackBackTrace(0, unsigned(frames.size()), frames.data());
    const auto checker = std::find(frames.begin(), end, m_callSites[0]);
    if (checker != end && checker + 1 != end)
        m_callSites[1] = checker[1];
}

void HRES::ThrowIfFailed() const
{
    if (Failed())
        throw HRX(*this, HRX::Recorded());
}

void HRES::ThrowIfFailedExcept(HRESULT tolerated) const
{
    if (m_code != tolerated)
        ThrowIfFailed();
}

void ThrowHR(HRESULT result)
{
    HRES(FAILED(result) ? result : E_FAIL).ThrowIfFailed();
    __builtin_unreachable();
}

void ThrowLastError()
{
    HRES(FALSE).ThrowIfFailed();
    ThrowHR(E_FAIL);
}

void CheckPointerOrThrow(const void* pointer)
{
    HRX hr = CheckPointer(pointer);
}
