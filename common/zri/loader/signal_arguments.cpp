#include "common/zri/loader/signal_arguments.h"

#include "common/helpers/strings.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"
#include "platform/text.h"

namespace ZRILibrary {

namespace {

// Texts of which a missing one is empty.
class Fields {
public:
    explicit Fields(std::vector<std::wstring> texts) : m_texts(std::move(texts)) {}

    std::wstring text(size_t index) const { return index < m_texts.size() ? m_texts[index] : L""; }
    int32_t number(size_t index) const { return int32_t(TextToUInt32(text(index))); }
    bool flag(size_t index) const { return number(index) != 0; }

private:
    std::vector<std::wstring> m_texts;
};

std::vector<std::wstring> read_value_list(const HVNodePtr& params)
{
    std::vector<std::wstring> texts;
    params.GetStringListAttribute(L"value", texts);
    return texts;
}

ItemPtr load_argument_item(ZriLoader& loader, const HVNodePtr& node)
{
    ItemPtr item = ZRItem::make_named();
    HRX hr = loader.load_node_into_item(item, node);
    return item;
}

bool add_listed_values(SignalBatch& batch, const HVNodePtr& params, const std::wstring& types)
{
    if (!types.starts_with(L"string,"))
        return false;
    const Fields fields(read_value_list(params));
    if (types == L"string,int")
        batch.add_param(fields.text(0), fields.number(1));
    else if (types == L"string,bool")
        batch.add_param(fields.text(0), fields.flag(1));
    else if (types == L"string,string")
        batch.add_param(fields.text(0), fields.text(1));
    else if (types == L"string,string,bool")
        batch.add_param(fields.text(0), fields.text(1), fields.flag(2));
    else
        return false;
    return true;
}

bool add_values(SignalBatch& batch, const HVNodePtr& params, const std::wstring& types)
{
    if (types == L"string") {
        batch.add_param(get_string_attribute(params, L"value"));
    } else if (types == L"int") {
        batch.add_param(get_int_attribute(params, L"value"));
    } else if (types == L"int64") {
        batch.add_param(get_int64_attribute(params, L"value"));
    } else if (types == L"bool") {
        batch.add_param(get_int_attribute(params, L"value") != 0);
    } else if (types == L"int,int") {
        const Fields fields(SplitString(get_string_attribute(params, L"value"), L","));
        batch.add_param(fields.number(0), fields.number(1));
    } else if (types == L"string_list") {
        batch.add_param(read_value_list(params));
    } else {
        return add_listed_values(batch, params, types);
    }
    return true;
}

} // namespace

bool add_signal_arguments(SignalBatch& batch, const HVNodePtr& params, ZriLoader& loader)
{
    const std::wstring types = params.GetType();
    if (types.empty()) {
        batch.add_param(params.Clone());
    } else if (types == L"item") {
        batch.add_param(load_argument_item(loader, params));
    } else if (types == L"string,item") {
        const HVNodePtr item = params.GetChild(L"item");
        if (!item)
            return false;
        batch.add_param(get_string_attribute(params, L"value"), load_argument_item(loader, item));
    } else if (types == L"list") {
        bool added = false;
        for (const HVNodePtr& child : params.GetChildren())
            added |= add_signal_arguments(batch, child, loader);
        return added;
    } else {
        return add_values(batch, params, types);
    }
    return true;
}

} // namespace ZRILibrary
