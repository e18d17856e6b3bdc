#pragma once
// Checking the results of calls.
//
//     HRX hr = RegOpenKeyExW(...);   // throws an HRX when the call failed
//     HRES result = DeleteFile(...); // never throws: the caller checks the result
//
// The meaning of the checked value follows from its type: HRESULT, BOOL (FALSE: the thread's last error), LSTATUS or a
// Win32 code. A failure records the function that checked it and that function's caller. Inside an operation failures
// are thrown as HRX; at an interface boundary ReportHRX (errortext.h) converts them back to an HRESULT.

#include "platform/com.h"
#include "platform/errors.h"

#include <array>

#define CHECK_INLINE [[gnu::always_inline]] inline

class HRX;

class HRES {
public:
    // The function that made the failing check, and its caller; null where there was none.
    using CallSites = std::array<void*, 2>;

    HRES() = default;
    CHECK_INLINE HRES(HRESULT result) { Assign(result); }
    CHECK_INLINE HRES(BOOL succeeded) { Assign(succeeded); }
    CHECK_INLINE HRES(LSTATUS status) { Assign(status); }
    CHECK_INLINE HRES(DWORD win32Code) { Assign(win32Code); }

    CHECK_INLINE HRES& operator=(HRESULT result) { return Assign(result); }
    CHECK_INLINE HRES& operator=(BOOL succeeded) { return Assign(succeeded); }
    CHECK_INLINE HRES& operator=(LSTATUS status) { return Assign(status); }
    CHECK_INLINE HRES& operator=(DWORD win32Code) { return Assign(win32Code); }

    HRESULT GetCode() const { return m_code; }
    bool Failed() const { return FAILED(m_code); }
    bool Succeeded() const { return SUCCEEDED(m_code); }
    const ErrorInfoPtr& GetErrorInfo() const { return m_errorInfo; }
    const CallSites& GetCallSites() const { return m_callSites; } // meaningful for a failure only

    // The thrown HRX keeps what was recorded at the check.
    void ThrowIfFailed() const;
    void ThrowIfFailedExcept(HRESULT tolerated) const;

protected:
    CHECK_INLINE HRES& Assign(HRESULT result) { return AssignCode(result, true); }
    CHECK_INLINE HRES& Assign(BOOL succeeded)
    {
        return AssignCode(succeeded ? S_OK : HRESULT_FROM_WIN32(::GetLastError()), false);
    }
    CHECK_INLINE HRES& Assign(LSTATUS status)
    {
        return AssignCode(HRESULT_FROM_WIN32(static_cast<uint32_t>(status)), false);
    }
    CHECK_INLINE HRES& Assign(DWORD win32Code) { return AssignCode(HRESULT_FROM_WIN32(win32Code), false); }

private:
    // Always inlined, so that the return address of RecordFailure is in the function that wrote the check. The asm
    // keeps that call from being optimised into a tail call.
    CHECK_INLINE HRES& AssignCode(HRESULT result, bool takeErrorInfo)
    {
        if (SUCCEEDED(result)) {
            SetSuccess(result);
        } else {
            RecordFailure(result, takeErrorInfo);
            asm("");
        }
        return *this;
    }
    void SetSuccess(HRESULT result)
    {
        m_code = result;
        m_errorInfo.reset();
    }
    [[gnu::noinline]] void RecordFailure(HRESULT result, bool takeErrorInfo);

    HRESULT m_code = S_OK;
    ErrorInfoPtr m_errorInfo;
    CallSites m_callSites{};
};

// Thrown by value, caught by reference. Never derived from std::exception: a handler for HRX catches only this system's
// own failures.
class HRX : public HRES {
public:
    HRX() = default;
    CHECK_INLINE HRX(HRESULT result) : HRES(result) { ThrowIfFailed(); }
    CHECK_INLINE HRX(BOOL succeeded) : HRES(succeeded) { ThrowIfFailed(); }
    CHECK_INLINE HRX(LSTATUS status) : HRES(status) { ThrowIfFailed(); }
    CHECK_INLINE HRX(DWORD win32Code) : HRES(win32Code) { ThrowIfFailed(); }
    HRX(const HRES& result) : HRES(result) { ThrowIfFailed(); }

    CHECK_INLINE HRX& operator=(HRESULT result) { return Check(Assign(result)); }
    CHECK_INLINE HRX& operator=(BOOL succeeded) { return Check(Assign(succeeded)); }
    CHECK_INLINE HRX& operator=(LSTATUS status) { return Check(Assign(status)); }
    CHECK_INLINE HRX& operator=(DWORD win32Code) { return Check(Assign(win32Code)); }
    HRX& operator=(const HRES& result)
    {
        HRES::operator=(result);
        return Check(*this);
    }

private:
    friend class HRES;
    struct Recorded {};
    HRX(const HRES& result, Recorded) : HRES(result) {}
    HRX& Check(const HRES&)
    {
        ThrowIfFailed();
        return *this;
    }
};

// A success code is thrown as E_FAIL.
[[noreturn]] void ThrowHR(HRESULT result);
// Throws the calling thread's last error, or E_FAIL when that is 0.
[[noreturn]] void ThrowLastError();

constexpr HRESULT CheckPointer(const void* pointer)
{
    return pointer ? S_OK : E_POINTER;
}

// Interface operations call it first on every pointer that they will read or write.
void CheckPointerOrThrow(const void* pointer);
