#pragma once
// The rows that a list has selected besides its current row, and what Ctrl and Shift do to them.

#include <cstddef>
#include <cstdint>
#include <vector>

namespace ZRILibrary {

class ListCtrlSelection {
public:
    bool Contains(int32_t row) const { return size_t(row) < m_selected.size() && m_selected[size_t(row)]; }
    std::vector<int32_t> Rows() const; // ascending

    void SetLastClicked(int32_t row) { m_lastClicked = row; }
    void Click(int32_t row);
    void ControlClick(int32_t row); // toggles the row; the first one also takes in the row clicked before
    void ShiftClick(int32_t row);   // selects from the anchor to the row
    void SelectAll(int32_t rowCount) { m_selected.assign(size_t(rowCount), true); }
    void DropRowsFrom(int32_t row);

private:
    int32_t NoteClick(int32_t row); // returns the row clicked before, else this one
    void Toggle(int32_t row);

    std::vector<bool> m_selected; // as long as it needs to be
    int32_t m_lastClicked = -1;
    int32_t m_rangeAnchor = -1;
};

} // namespace ZRILibrary
