#include "common/zri/zri_signals_params.h"

const SignalParamsPtr& empty_params()
{
    static const SignalParamsPtr& params = *new SignalParamsPtr(make_params()); // threads may outlive static objects
    return params;
}
