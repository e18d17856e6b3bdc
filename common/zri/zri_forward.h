#pragma once
// Forward declarations and pointer aliases of the UI library. Any layer may name any of these types; it may include the
// definitions of its own and of lower layers only.

#include <memory>

namespace ZRILibrary {

class ImageHolder;
class Layout;
class LayoutList;
struct ZRItem;
struct ZRItemProps;
class ZRItemList;
class PaintContext;
struct ZriLoadContext;
class ZriLoader;
class ZriProviderList;
class ZriControlBase;
class ZriControl;

using ImagePtr = std::shared_ptr<ImageHolder>;
using ItemPtr = std::shared_ptr<ZRItem>;
using ItemWeakPtr = std::weak_ptr<ZRItem>;
using ItemListPtr = std::shared_ptr<ZRItemList>;
using LayoutPtr = std::shared_ptr<Layout>;
using LayoutListPtr = std::shared_ptr<LayoutList>;
using ControlPtr = std::shared_ptr<ZriControlBase>;
using ControlWeakPtr = std::weak_ptr<ZriControlBase>;

} // namespace ZRILibrary
