#pragma once
// The flags, the parameter record and the common predicates of the searches of ZRItemList.
//
//     list.find_next(focused, FindFlag::focusable | FindFlag::visible | FindFlag::enabled);
//     list.find_ancestor(clicked, has_window_control);

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <cstdint>
#include <functional>
#include <string>

namespace ZRILibrary {

namespace FindFlag {
// How the cyclic search walks.
constexpr uint32_t descend = 1;
constexpr uint32_t no_wrap = 4;
constexpr uint32_t reverse = 8;
// What is sought. Without any of these: the first match in the whole tree, depth first.
constexpr uint32_t locate = 16;       // the list and the index of the reference item
constexpr uint32_t holding_list = 32; // the list of the reference item
constexpr uint32_t parent = 64;       // the parent of the reference item
constexpr uint32_t cyclic = 512;      // the next match after the reference item
// What an item must be to match.
constexpr uint32_t focusable = 2; // enabled and active
constexpr uint32_t by_name = 128;
constexpr uint32_t by_class = 256;
constexpr uint32_t by_window = 1024;
constexpr uint32_t visible = 2048; // the cyclic search does not enter hidden items either
constexpr uint32_t with_window = 4096;
constexpr uint32_t enabled = 8192; // the cyclic search does not enter disabled items either
} // namespace FindFlag

// An empty predicate accepts every item. The predicate of a search must not change the tree.
using ItemPredicate = std::function<bool(const ItemPtr&)>;
using ItemListPredicate = std::function<bool(const ItemPtr&, ZRItemList&)>; // with the list that holds the item

// Where an item lies. It converts to false when the item was not found.
struct ItemLocation {
    explicit operator bool() const { return list != nullptr; }

    ZRItemList* list = nullptr; // not owned
    int index = 0;
};

struct find_item_params {
    ItemPtr item{}; // the reference item
    std::wstring name{};
    uint16_t class_mask = 0;
    HWND window = nullptr;
    uint32_t flags = 0;

    // The results of the search.
    ItemPtr found{};
    ZRItemList* list = nullptr; // holds the found item; not owned
    int index = 0;
};

// True when the item meets every condition of `flags` and the predicate accepts it.
bool item_matches(const ItemPtr& item, uint32_t flags, const find_item_params& params,
                  const ItemPredicate& predicate = {});

bool is_enabled_and_visible(const ItemPtr& item);
bool has_window_control(const ItemPtr& item);
bool has_active_text(const ItemPtr& item); // active, with a text that is not the name of a picture's image
ItemPredicate has_name(std::wstring name);
ItemPredicate responds_to_key(uint8_t key); // enabled, visible, and `key` is exactly the item's

} // namespace ZRILibrary
