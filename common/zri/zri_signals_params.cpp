#include "common/zri/zri_signals_params.h"

#include "platform/neverdestroyed.h"

#include <algorithm>

void replace_same_types(SignalParamsList& list, const SignalParamsList& newSets)
{
    std::erase_if(list, [&](const SignalParamsPtr& params) {
        return std::ranges::any_of(
            newSets, [&](const SignalParamsPtr& newSet) { return newSet->signature_id() == params->signature_id(); });
    });
    list.insert(list.end(), newSets.begin(), newSets.end());
}

const SignalParamsPtr& empty_params()
{
    static NeverDestroyed<const SignalParamsPtr> params(make_params());
    return *params;
}
