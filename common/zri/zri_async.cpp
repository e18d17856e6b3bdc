#include "common/zri/zri_async.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/neverdestroyed.h"
#include "platform/process.h"

#include <exception>
#include <optional>

namespace zri {

class FuncWrapper {
public:
    explicit FuncWrapper(std::function<void()> callable) : m_callable(std::move(callable)) {}

    // Throws the function's own HRX only.
    void call() const
    {
        std::optional<HRX> failure;
        try {
            m_callable();
        } catch (const HRX& error) {
            LOG(ERR, L"ZRI: async: " << error);
            failure = error;
        } catch (const std::exception& error) {
            LOG(ERR, L"zri::FuncWrapper<long>::call failed: ZRI: Exception: " << error.what());
        } catch (...) {
            LOG(ERR, L"zri::FuncWrapper<long>::call failed: ZRI: Unknown exception");
        }
        PostThreadMessageW(m_owner, WM_ZRI_MESSAGE, 0, ZRM_WAKE);
        if (failure)
            throw *failure;
    }

private:
    const DWORD m_owner = GetCurrentThreadId();
    const std::function<void()> m_callable;
};

} // namespace zri

namespace ZRILibrary {

AsyncTask::AsyncTask(AsyncTaskMode mode, LONG timeOut, std::function<void()> callable)
    : SignalBatchBase(mode == OnUiThread ? get_ui_message_window() : get_background_message_window())
    , m_wrapper(std::make_shared<const zri::FuncWrapper>(std::move(callable)))
{
    set_time_out(timeOut);
}

const std::wstring& AsyncTask::name() const
{
    static NeverDestroyed<const std::wstring> none;
    return *none;
}

LONG AsyncTask::run()
{
    try {
        m_wrapper->call();
    } catch (const HRX& error) {
        LOG(ERR, error);
    }
    return S_OK;
}

zri::signals::SignalBatchPtr AsyncTask::clone() const
{
    return zri::signals::SignalBatchPtr(new AsyncTask(*this));
}

} // namespace ZRILibrary
