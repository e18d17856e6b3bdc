#pragma once
// The three layouts that begin every chain. They keep items where they were designed, and let those with resize rules
// follow the container as it grows.

#include "common/zri/layouts/layout.h"

namespace ZRILibrary {

// Turns positions relative to the container into positions in the control.
class AbsoluteLayout final : public Layout {
public:
    LayoutKind type() const override { return LayoutKind::absolute; }
    LayoutPtr clone() const override { return std::make_shared<AbsoluteLayout>(*this); }
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;
};

// Applies the rules SizeX and SizeY.
class SizeLayout final : public Layout {
public:
    LayoutKind type() const override { return LayoutKind::size; }
    LayoutPtr clone() const override { return std::make_shared<SizeLayout>(*this); }
    void prepare_items(LayoutItems items) const override;
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;
};

// Applies the rules MoveX and MoveY.
class MoveLayout final : public Layout {
public:
    LayoutKind type() const override { return LayoutKind::move; }
    LayoutPtr clone() const override { return std::make_shared<MoveLayout>(*this); }
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;
};

} // namespace ZRILibrary
