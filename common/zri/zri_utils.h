#pragma once
// Work on items that controls, slots and the loader share. Every function does nothing for an empty item or list.

#include "common/zri/items/item_list.h"
#include "common/zri/items/item_scopes.h"
#include "common/zri/zri_statemgmt.h"

namespace ZRILibrary {

// Swapping and merging. Without CopyOption::empty a swap is complete only for values that both sides have set.
void swap_props(ZRItemProps& a, ZRItemProps& b, uint16_t mask);
void swap_states(const ItemPtr& a, const ItemPtr& b, uint16_t mask); // in both property sets
void swap_items(ItemPtr& a, ItemPtr& b, bool copy);                  // the pointers; with `copy` the contents
// Merges what the template has set into the item: looks, layout, state bits, key, data, control and state items.
void apply_item_template(const ItemPtr& itemTemplate, const ItemPtr& item);
// From `loaded_props` of the source, or of the item itself without one, into the item's `props`.
void copy_loaded_props(const ItemPtr& item, uint16_t mask, const ItemPtr& source = {});

// Showing direct items. The listener, which may be null, is told of each change.
void show_items_where(ZRItemList* list, const ItemPredicate& predicate, bool hideOthers, ZriControlBase* listener);
void show_item_in_list(ZRItemList* list, const std::wstring& name, bool hideOthers);
void show_sub_items_where(const ItemPtr& item, const ItemPredicate& predicate, bool hideOthers,
                          ZriControlBase* listener);
void show_sub_item(const ItemPtr& item, const std::wstring& name, bool hideOthers, ZriControlBase* listener);

// Sets the text of the item and of its control or window. Given a window to measure on, it also refits the item.
// Returns the control's result, or whether the window took the text; else 0.
int set_zri_item_text(const ItemPtr& item, const std::wstring& text, HWND window);

// Automatic size. A dimension is automatic with calc_width or calc_height, or when it is 0 and the layout's is not -1.
// Text is measured on `window`, or on the screen when that is null.
void auto_size_item(const ItemPtr& item, HWND window);
void auto_size_item_if_flagged(HWND window, const ItemPtr& item);       // only with calc_width or calc_height
void update_item_size(const ItemPtr& item, HWND window, bool children); // with `children` all descendants first
SIZE measure_item(const ItemPtr& item, HWND window);                    // for its own calc_width and calc_height
SIZE measure_item_content(const ItemPtr& item, bool measureWidth, bool measureHeight, HWND window);
SIZE measure_item_text(const ItemPtr& item, HWND window);
SIZE measure_item_image(const ItemPtr& item);
// Breaks lines only in a rectangle that has a width.
SIZE calc_text_size(const RECT& rect, HFONT font, UINT textOptions, const std::wstring& text, HWND window);
SIZE get_text_extent(HFONT font, const std::wstring& text, HWND window); // as one line

void reset_layout_rects(const ItemPtr& item); // the current rectangles of the subtree become the designed ones
// Moves the items first..last (inclusive) with their designed rectangles; ignores a range outside the list.
void offset_items(size_t first, size_t last, LONG dx, LONG dy, ZRItemList* list);

// Images. They are shared by name among the items of a thread.
void set_item_image(const ItemPtr& item, const std::wstring& imageName); // loads it on first use
void set_child_image(ZRItemList* list, const std::wstring& childName, const std::wstring& imageName);
// Replaces the content of the item's image. An item without one registers `image` under its text, or else its name;
// without `force` an image that is already registered under that key is taken instead.
void set_item_image_from(const ItemPtr& item, ImageHolder&& image, bool force);

std::wstring get_item_path(const ZRItemList* list, const ItemPtr& item);     // "buttons/ok"
FontDescription get_item_font(const ItemPtr& item);                          // the default one without a font
std::vector<ItemPtr> lock_items(const std::vector<ItemWeakPtr>& references); // those that still live

} // namespace ZRILibrary
