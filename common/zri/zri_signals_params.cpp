#include "common/zri/zri_signals_params.h"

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
    static const SignalParamsPtr& params = *new SignalParamsPtr(make_params()); // threads may outlive static objects
    return params;
}
