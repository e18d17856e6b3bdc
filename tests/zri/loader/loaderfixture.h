#pragma once
// Loads documents into items without a window. A plain control is their owner.

#include "common/errorhandling/errortext.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_loader.h"
#include "tests/zri/loader/layoutfolder.h"
#include "tests/zri/support/layoutfixture.h"

class LoaderFixture : public LayoutFixture {
protected:
    LoaderFixture()
    {
        providers->append(std::make_shared<ZRILibrary::ControlFactory>());
        context.providers = providers;
    }

    // Loads the document into the owner's items. Throws HRX.
    void LoadItems(std::string_view shortLayout) { LoadFile(folder.Write("main.xml", shortLayout)); }
    void LoadFile(const std::wstring& path)
    {
        owner->get_items()->clear();
        ZRILibrary::ZriLoader loader(context, owner, true);
        HRX hr = loader.load_external_item(owner->get_items(), path, L"", true);
        tabOrder = loader.context().tabOrder;
    }

    // The text of the error; empty when the document loads.
    std::wstring ErrorOf(std::string_view shortLayout)
    {
        try {
            LoadItems(shortLayout);
            return {};
        } catch (const HRX& error) {
            return FormatErrorText(error);
        }
    }

    ZRILibrary::ZRItem& At(const std::wstring& path) const
    {
        const ZRILibrary::ItemPtr item = owner->get_items()->find_by_path(path);
        return item ? *item : throw std::runtime_error("no item " + testing::PrintToString(path));
    }

    const LayoutFolder folder;
    const std::shared_ptr<ZRILibrary::ZriProviderList> providers = std::make_shared<ZRILibrary::ZriProviderList>();
    const std::shared_ptr<ZRILibrary::ZriControl> owner = std::make_shared<ZRILibrary::ZriControl>();
    ZRILibrary::ZriLoadContext context;
    std::vector<ZRILibrary::TabOrderPair> tabOrder;
};
