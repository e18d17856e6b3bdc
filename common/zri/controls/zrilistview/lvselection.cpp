#include "common/zri/controls/zrilistview/lvselection.h"

#include <algorithm>
#include <utility>

namespace ZRILibrary {

std::vector<int32_t> ListCtrlSelection::Rows() const
{
    std::vector<int32_t> rows;
    for (int32_t row = 0; row < std::ssize(m_selected); ++row) {
        if (Contains(row))
            rows.push_back(row);
    }
    return rows;
}

int32_t ListCtrlSelection::NoteClick(int32_t row)
{
    const int32_t previous = std::exchange(m_lastClicked, row);
    return previous < 0 ? row : previous;
}

void ListCtrlSelection::Toggle(int32_t row)
{
    m_selected.resize(std::max(m_selected.size(), size_t(row) + 1));
    m_selected[size_t(row)].flip();
}

void ListCtrlSelection::Click(int32_t row)
{
    m_lastClicked = row;
    m_rangeAnchor = -1;
    m_selected.clear();
}

void ListCtrlSelection::ControlClick(int32_t row)
{
    const int32_t previous = NoteClick(row);
    if (std::ranges::find(m_selected, true) == m_selected.end())
        Toggle(previous);
    Toggle(row);
}

void ListCtrlSelection::ShiftClick(int32_t row)
{
    const int32_t previous = NoteClick(row);
    if (m_rangeAnchor < 0)
        m_rangeAnchor = previous;
    m_selected.assign(size_t(std::min(m_rangeAnchor, row)), false);
    m_selected.resize(size_t(std::max(m_rangeAnchor, row)) + 1, true);
}

void ListCtrlSelection::DropRowsFrom(int32_t row)
{
    m_selected.resize(std::min(m_selected.size(), size_t(row)));
    for (int32_t* const anchor : {&m_lastClicked, &m_rangeAnchor}) {
        if (*anchor >= row)
            *anchor = -1;
    }
}

} // namespace ZRILibrary
