#include "common/zri/zri_signals_slots.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "common/zri/zri_signals_impl.h"
#include "platform/text.h"

LONG ISlot::call_with_params_from(void* object, const ISignalParams* params) const
{
    if (!params || params->signature_id() != m_signatureId) {
        LOG(ERR, L"ISlot::call_with_params_from failed: ZRI: SIG: '" << m_name << L"'  slot call failed (2)");
        return E_FAIL;
    }
    if (!object) {
        LOG(ERR, L"ISlot::call_with_params_from failed: ZRI: SIG: '" << m_name << L"' object is null");
        return 0;
    }
    const TraceScope trace(DBG2, IsLogEnabled(DBG2) ? L"ZRI: " + WideFromUtf8(method_text()) : std::wstring());
    const SignalSlotHolder* holder = signal_slot_holder();
    if (!holder || !holder->is_object_alive(object)) {
        LOG(ERR, L"ZRI: Slot object does not exist: 0x" << object);
        return 0;
    }
    const auto report = [&](const HRES& error) {
        LogFailed(WideFromUtf8(method_text()), error);
        handle_method_error(object, error);
    };
    try {
        return call_method(object, *params);
    } catch (const HRX& error) {
        report(error);
        return 0;
    } catch (...) {
        report(ReportCurrentException());
        return S_FALSE;
    }
}
