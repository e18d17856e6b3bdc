#pragma once
// Puts items into the cells of a table, row by row. A column is as wide as its widest item; columns whose items have no
// width share the rest by their stretch factors. Rows do the same. In its cell an item is placed by its alignment.

#include "common/zri/layouts/layout.h"

namespace ZRILibrary {

// The settings for the rows of a grid, or for its columns.
struct GridDimension {
    static constexpr int32_t unlimited = -1;

    int32_t limit; // the number of tracks; any negative value is unlimited
    uint16_t spacing;
    StretchFactors stretch; // of the first tracks; the others take that of their first item
};

class GridLayout : public Layout {
public:
    LayoutKind type() const override { return LayoutKind::grid; }
    LayoutPtr clone() const override { return std::make_shared<GridLayout>(*this); }
    void read(const HVNodePtr& node) override;
    void write(HVNodePtr& node) const override;
    void prepare_items(LayoutItems items) const override { stretch_unsized_items(items); }
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;

    void set_col_spacing(uint16_t spacing) override { m_columns.spacing = spacing; }
    void set_row_spacing(uint16_t spacing) override { m_rows.spacing = spacing; }
    void set_row_stretch(const StretchFactors& factors) override { m_rows.stretch = factors; }
    void set_col_stretch(const StretchFactors& factors) override { m_columns.stretch = factors; }
    void set_cols(int32_t count) override { m_columns.limit = count; }
    void set_rows(int32_t count) override { m_rows.limit = count; }

protected:
    // For a grid that is one line: reads "layout.spacing" and "layout.stretch" for the tracks `along` it.
    void read_line(const HVNodePtr& node, GridDimension& along, GridDimension& across);

    GridDimension m_rows{GridDimension::unlimited, default_spacing, {}};
    GridDimension m_columns{GridDimension::unlimited, default_spacing, {}};
};

class RowLayout final : public GridLayout {
public:
    RowLayout() { m_rows.limit = 1; }

    LayoutKind type() const override { return LayoutKind::row; }
    LayoutPtr clone() const override { return std::make_shared<RowLayout>(*this); }
    void read(const HVNodePtr& node) override { read_line(node, m_columns, m_rows); }
    void set_stretch(const StretchFactors& factors) override { set_col_stretch(factors); }
    void set_spacing(uint16_t spacing) override { set_col_spacing(spacing); }
    uint16_t get_spacing() const override { return m_columns.spacing; }
};

class ColumnLayout final : public GridLayout {
public:
    ColumnLayout() { m_columns.limit = 1; }

    LayoutKind type() const override { return LayoutKind::column; }
    LayoutPtr clone() const override { return std::make_shared<ColumnLayout>(*this); }
    void read(const HVNodePtr& node) override { read_line(node, m_rows, m_columns); }
    void set_stretch(const StretchFactors& factors) override { set_row_stretch(factors); }
    void set_spacing(uint16_t spacing) override { set_row_spacing(spacing); }
    uint16_t get_spacing() const override { return m_rows.spacing; }
};

} // namespace ZRILibrary
