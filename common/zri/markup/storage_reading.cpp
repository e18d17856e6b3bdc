#include "common/zri/markup/storage_reading.h"

#include "common/datalayer/storagedataloader.h"
#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/zri_app_module.h"
#include "general/datalayer/storagefactory.h"

#include <algorithm>

namespace ZRILibrary {

std::vector<HVNodePtr> read_subtree(IHVStorage& storage, const std::wstring& path, uint32_t maximumCount)
{
    constexpr uint32_t BatchSize = 100;
    const HVNodePtr filter = MakeFilterByPathNode(path, true);
    CComponentPtr<IComponentBase> retrieval;
    std::vector<HVNodePtr> nodes;
    for (uint32_t count = BatchSize; count == BatchSize && nodes.size() < maximumCount;) {
        IHVNode* batch[BatchSize] = {};
        const uint32_t wanted = std::min(BatchSize, maximumCount - uint32_t(nodes.size()));
        HRX hr = retrieval ? storage.RetrieveNextData(retrieval.Get(), batch, wanted, &count)
                           : storage.RetrieveData(filter.Get(), &retrieval, batch, wanted, &count);
        for (IHVNode* const node : std::span(batch, count))
            nodes.emplace_back(node, true);
    }
    return nodes;
}

HVNodePtr read_app_config(IHVStorage& storage)
{
    HVNodePtr config = make_node(L"AppConfig");
    for (const HVNodePtr& node : read_subtree(storage, L"\\"))
        config.AddChild(node);
    return config.GetChildCount() != 0 ? config : nullptr;
}

HVNodePtr load_app_config_file(const std::wstring& path, uint32_t flags)
{
    try {
        const CComponentPtr<IHVStorage> storage = CreateStorageByType(MemoryStorageType);
        CStorageDataLoader(storage.Get(), flags, get_resource_instance()).LoadFromFile(path);
        return read_app_config(*storage.Get());
    } catch (const HRX&) {
        return nullptr;
    }
}

} // namespace ZRILibrary
