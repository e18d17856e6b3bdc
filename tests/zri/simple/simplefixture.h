#pragma once
// The fixture for tests of one control, which is loaded under the name "it".

#include "tests/zri/support/layoutfixture.h"

class SimpleFixture : public LayoutFixture {
protected:
    // `attributes` are those of the item, `content` its child nodes.
    void LoadControl(const std::string& type, const std::string& attributes, const std::string& properties,
                     const std::string& content = {})
    {
        Load("<layout><it active='1' control.type='" + type + "' " + attributes + "><control.props " + properties +
             "/>" + content + "</it></layout>");
    }

    ZRILibrary::ZriControlBase& It() const { return ControlAt(L"it"); }
    int32_t Value() const { return It().GetIntValue(); }
    LONG Width(const std::wstring& path) const { return Item(path)->get_width(); }

    template <class... Args>
    void Call(const std::wstring& slot, const Args&... arguments)
    {
        EXPECT_EQ(zri::signals::emit_signal<Args...>(&It(), slot, arguments...), 0) << slot;
        RunPending();
    }

    // The names of the visible children, each followed by a blank.
    std::wstring Shown(const std::wstring& parent) const
    {
        std::wstring names;
        for (const ZRILibrary::ItemPtr& item : Item(parent)->ensure_children())
            names += item->is_visible() ? item->name + L" " : L"";
        return names;
    }
};
