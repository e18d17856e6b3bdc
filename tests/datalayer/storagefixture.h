#pragma once
// A storage whose content and notifications tests read as text. A tree is written Name:Type{attribute=value}(children),
// all but the name optional, with commas between several.

#include "general/datalayer/memorystorage.h"

#include <gtest/gtest.h>

#include <functional>

inline HVNodePtr ParseTree(std::wstring_view& text)
{
    const auto word = [&] {
        const size_t length = std::min(text.find_first_of(L":{}(),="), text.size());
        const std::wstring found(text.substr(0, length));
        text.remove_prefix(length);
        return found;
    };
    const auto skip = [&](wchar_t character) {
        const bool found = text.starts_with(character);
        text.remove_prefix(found);
        return found;
    };
    HVNodePtr node = make_node(word());
    if (skip(L':'))
        node.SetType(word());
    if (skip(L'{')) {
        do {
            const std::wstring name = word();
            skip(L'=');
            node.SetStringAttribute(name, word());
        } while (skip(L','));
        skip(L'}');
    }
    if (skip(L'(')) {
        do {
            node.AddChild(ParseTree(text));
        } while (skip(L','));
        skip(L')');
    }
    return node;
}

inline HVNodePtr Tree(std::wstring_view text)
{
    return ParseTree(text);
}

inline std::wstring Describe(const HVNodePtr& node)
{
    const auto list = [](const std::vector<std::wstring>& items, wchar_t open, wchar_t close) {
        std::wstring text;
        for (const std::wstring& item : items)
            (text += text.empty() ? open : L',') += item;
        return text.empty() ? text : text + close;
    };
    std::vector<std::wstring> attributes;
    for (const std::wstring& name : node.GetAttributeNames())
        attributes.push_back(name + L"=" + node.GetStringAttribute(name));
    std::vector<std::wstring> children;
    node.ForEachChild([&](const HVNodePtr& child) { children.push_back(Describe(child)); });
    const std::wstring type = node.GetType();
    return node.GetName() + (type.empty() ? type : L":" + type) + list(attributes, L'{', L'}') +
           list(children, L'(', L')');
}

// Records its notifications, and can respond by failing or by using the storage.
class CRecordingSink : public CComponentObjectBase, public IHVModifySink {
public:
    using InterfaceMap = Interfaces<IHVModifySink>;

    HRESULT OnStart() override { return Note(L"start"); }
    HRESULT OnModified(const HVModificationRecord* record) override
    {
        std::wstring text = std::to_wstring(record->changes) + record->path;
        for (const wchar_t* name = record->attributeNames; name && *name; name += std::wstring_view(name).size() + 1)
            (text += L' ') += name;
        return Note(text);
    }
    HRESULT OnPreCommit() override { return Note(L"commit"); }
    void OnFinish(BOOL succeeded) override { Note(succeeded ? L"finished" : L"failed"); }

    std::wstring TakeNotes() { return std::exchange(m_notes, {}); }

    std::function<HRESULT(const std::wstring& note)> react;

private:
    HRESULT Note(const std::wstring& text)
    {
        (m_notes += m_notes.empty() ? L"" : L", ") += text;
        return react ? react(text) : S_OK;
    }

    std::wstring m_notes;
};

class MODULE_LOCAL MemoryStorage : public testing::Test {
protected:
    MemoryStorage() { HRX hr = storage->Advise(sink.Get(), &cookie); }

    HRESULT Store(const HVNodePtr& node, int32_t mode = MergeNode, IComponentBase* group = nullptr)
    {
        IHVNode* const raw = node.Get();
        return storage->StoreData(group, mode, &raw, 1);
    }
    HRESULT Delete(const wchar_t* path, bool isParent = false, IComponentBase* group = nullptr)
    {
        return storage->DeleteData(group, MakeFilterByPathNode(path, isParent).Get());
    }

    // Up to 100 nodes, described, with blanks between them; or the failure.
    std::wstring Retrieve(const HVNodePtr& filter)
    {
        IHVNode* nodes[100];
        uint32_t count = 0;
        const HRESULT result = storage->RetrieveData(filter.Get(), nullptr, nodes, 100, &count);
        return SUCCEEDED(result) ? Take(nodes, count) : std::to_wstring(uint32_t(result));
    }
    std::wstring Content() { return Retrieve(MakeFilterByPathNode(L"\\", true)); }

    static std::wstring Take(IHVNode** nodes, uint32_t count)
    {
        std::wstring text;
        for (uint32_t i = 0; i < count; ++i)
            (text += i == 0 ? L"" : L" ") += Describe(HVNodePtr(nodes[i], true));
        return text;
    }

    template <class Component, class... Arguments>
    static CComponentPtr<CComponentObject<Component>> Make(Arguments&&... arguments)
    {
        HRESULT result = S_OK;
        return {CComponentObject<Component>::Create(result, std::forward<Arguments>(arguments)...), true};
    }

    const CComponentPtr<CComponentObject<CMemoryStorage>> storage = Make<CMemoryStorage>();
    const CComponentPtr<CComponentObject<CRecordingSink>> sink = Make<CRecordingSink>();
    GUID cookie{};
};
