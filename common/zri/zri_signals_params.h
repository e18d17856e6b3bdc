#pragma once
// The arguments of a signal.
//
// A signal carries one argument set for each list of argument types that it supports, and calls a slot with the set of
// the slot's own types. Sets are immutable, because threads, batches and stored connections share them.
//
// Most types are stored in a node "params" with a child "param_0", "param_1" ... for each argument. If a type has no
// node form, the set holds the values directly. To support another type, specialise ArgumentType for it.

#include "general/datalayer/hvnodeptr.h"

#include <memory>
#include <string>
#include <tuple>
#include <vector>

namespace ZRILibrary {
struct ZRItem;
}

// The name of an argument type, as used in signature ids and traces, and its node form if it has one.
template <class T>
struct ArgumentType;

template <>
struct ArgumentType<bool> {
    static constexpr const char* Name = "bool";
    static void Write(HVNodePtr& node, bool value) { node.SetBoolAttribute(L"value", value); }
    static void Read(const HVNodePtr& node, bool& value) { node.TryGetBoolAttribute(L"value", value); }
};

template <>
struct ArgumentType<int32_t> {
    static constexpr const char* Name = "int";
    static void Write(HVNodePtr& node, int32_t value) { node.SetLongAttribute(L"value", value); }
    static void Read(const HVNodePtr& node, int32_t& value) { node.TryGetLongAttribute(L"value", value); }
};

template <>
struct ArgumentType<int64_t> {
    static constexpr const char* Name = "__int64";
    static void Write(HVNodePtr& node, int64_t value) { node.SetLongLongAttribute(L"value", value); }
    static void Read(const HVNodePtr& node, int64_t& value) { node.TryGetLongLongAttribute(L"value", value); }
};

template <>
struct ArgumentType<uint64_t> {
    static constexpr const char* Name = "unsigned __int64";
    static void Write(HVNodePtr& node, uint64_t value) { node.SetULongLongAttribute(L"value", value); }
    static void Read(const HVNodePtr& node, uint64_t& value) { node.TryGetULongLongAttribute(L"value", value); }
};

template <>
struct ArgumentType<std::wstring> {
    static constexpr const char* Name =
        "class std::basic_string<wchar_t,struct std::char_traits<wchar_t>,class std::allocator<wchar_t> >";
    static void Write(HVNodePtr& node, const std::wstring& value) { node.SetStringAttribute(L"value", value); }
    static void Read(const HVNodePtr& node, std::wstring& value) { node.TryGetStringAttribute(L"value", value); }
};

template <>
struct ArgumentType<std::vector<int32_t>> {
    static constexpr const char* Name = "class std::vector<int,class std::allocator<int> >";
    static void Write(HVNodePtr& node, const std::vector<int32_t>& value)
    {
        node.SetLongListAttribute(L"value", value.data(), value.size());
    }
    static void Read(const HVNodePtr& node, std::vector<int32_t>& value) { node.GetLongListAttribute(L"value", value); }
};

// Written as the node's address: the argument set keeps the node alive.
template <>
struct ArgumentType<HVNodePtr> {
    static constexpr const char* Name = "class HVNodePtr";
    static void Write(HVNodePtr& node, const HVNodePtr& value)
    {
        node.SetLongLongAttribute(L"node_handle", int64_t(reinterpret_cast<intptr_t>(value.Get())));
    }
    static void Read(const HVNodePtr& node, HVNodePtr& value)
    {
        if (int64_t address = 0; node.TryGetLongLongAttribute(L"node_handle", address))
            value.Assign(reinterpret_cast<IHVNode*>(intptr_t(address)));
    }
};

template <>
struct ArgumentType<HRES> {
    static constexpr const char* Name = "class HRES";
};

template <>
struct ArgumentType<std::shared_ptr<ZRILibrary::ZRItem>> {
    static constexpr const char* Name = "class std::shared_ptr<struct ZRILibrary::ZRItem>";
};

template <>
struct ArgumentType<std::vector<std::wstring>> {
    static constexpr const char* Name = "class std::vector<text>";
};

template <class... Args>
constexpr bool HaveNodeForm = (requires { &ArgumentType<Args>::Write; } && ...);

// A hash that identifies a list of argument types.
template <class... Args>
constexpr uint32_t params_signature_hash()
{
    uint32_t hash = 2166136261u;
    const auto add = [&hash](const char* text) {
        for (; *text; ++text)
            hash = (hash ^ uint8_t(*text)) * 16777619u;
    };
    if constexpr (sizeof...(Args) == 0)
        add("void");
    else
        (add(ArgumentType<Args>::Name), ...);
    return hash;
}

class ISignalParams {
public:
    virtual ~ISignalParams() = default;
    ISignalParams(const ISignalParams&) = delete;
    ISignalParams& operator=(const ISignalParams&) = delete;

    uint32_t signature_id() const { return m_signatureId; }

protected:
    explicit ISignalParams(uint32_t signatureId) : m_signatureId(signatureId) {}

private:
    uint32_t m_signatureId;
};

using SignalParamsPtr = std::shared_ptr<const ISignalParams>;
using SignalParamsList = std::vector<SignalParamsPtr>;

// Appends the new sets and removes existing sets with the same argument types.
void replace_same_types(SignalParamsList& list, const SignalParamsList& newSets);

class NodeSignalParams final : public ISignalParams {
public:
    template <class... Args>
    static SignalParamsPtr Make(const Args&... arguments)
    {
        const auto params = std::make_shared<NodeSignalParams>(params_signature_hash<Args...>());
        uint32_t index = 0;
        (params->Add(index++, arguments), ...);
        return params;
    }

    explicit NodeSignalParams(uint32_t signatureId) : ISignalParams(signatureId) {}

    template <class T>
    void Read(uint32_t index, T& argument) const
    {
        ArgumentType<T>::Read(m_params.GetChildByIndex(index, true), argument);
    }

private:
    template <class T>
    void Add(uint32_t index, const T& argument)
    {
        HVNodePtr child = make_node(L"param_" + std::to_wstring(index));
        ArgumentType<T>::Write(child, argument);
        m_params.AddChild(child);
        if constexpr (std::is_same_v<T, HVNodePtr>)
            m_nodeArguments.push_back(argument);
    }

    HVNodePtr m_params = make_node(L"params");
    std::vector<HVNodePtr> m_nodeArguments;
};

template <class... Args>
class ValueSignalParams final : public ISignalParams {
public:
    explicit ValueSignalParams(const Args&... arguments)
        : ISignalParams(params_signature_hash<Args...>())
        , values(arguments...)
    {
    }

    const std::tuple<Args...> values;
};

template <class... Args>
SignalParamsPtr make_params(const Args&... arguments)
{
    if constexpr (HaveNodeForm<Args...>)
        return NodeSignalParams::Make<Args...>(arguments...);
    else
        return std::make_shared<ValueSignalParams<Args...>>(arguments...);
}

// The empty argument set, which every signal carries in addition to its own sets.
const SignalParamsPtr& empty_params();

// The arguments of a set that has the signature of Args.
template <class... Args>
std::tuple<Args...> read_params(const ISignalParams& params)
{
    if constexpr (HaveNodeForm<Args...>) {
        std::tuple<Args...> arguments;
        uint32_t index = 0;
        std::apply(
            [&](Args&... argument) { (static_cast<const NodeSignalParams&>(params).Read(index++, argument), ...); },
            arguments);
        return arguments;
    } else {
        return static_cast<const ValueSignalParams<Args...>&>(params).values;
    }
}
