#include "common/zri/zri_signals_params.h"

const SignalParamsPtr& empty_params()
{
    static const SignalParamsPtr params = make_params();
    return params;
}
