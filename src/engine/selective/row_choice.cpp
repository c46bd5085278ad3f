/*
 * Keeps a set of selected rows and a window of six columns that runs round the table modulo the
 * row count, so neither scrolling nor the search for hidden rows needs a special case where the
 * last row meets the first.
 */
#include "engine/selective/row_choice.h"

#include <algorithm>

namespace qm {

int RowChoice::CountSelected() const {
    return static_cast<int>(std::ranges::count(m_isSelected, true));
}

void RowChoice::SelectOnly(int row) {
    m_isSelected = {};
    Add(row);
}

void RowChoice::SelectAll() { std::ranges::fill_n(m_isSelected.begin(), m_rows, true); }

void RowChoice::Add(int row) {
    m_isSelected[row] = true;
    m_current = row;
}

void RowChoice::Toggle(int row) {
    // The count is taken before the assignment, so a row that is selected alone stays selected.
    m_isSelected[row] = !m_isSelected[row] || CountSelected() == 1;
    if (CountSelected() > 1) return;
    m_current = static_cast<int>(std::ranges::find(m_isSelected, true) - m_isSelected.begin());
}

std::optional<int> RowChoice::ColumnOfRow(int row) const {
    const int column = (row - m_first + m_rows) % m_rows;
    if (column >= kColumns) return {};
    return column;
}

void RowChoice::BringIntoView(int row) {
    constexpr int kMiddleColumn = 2;
    if (!ColumnOfRow(row)) ScrollTo(row - kMiddleColumn);
}

RowChoice::Sides RowChoice::FindHiddenSelection() const {
    const int hidden = m_rows - kColumns;
    Sides sides;
    // With twelve rows and row 0 first, rows 6 to 8 count as right and 9 to 11 as left.
    for (int beyond = 0; beyond < hidden; ++beyond) {
        if (!m_isSelected[RowOfColumn(kColumns + beyond)]) continue;
        (beyond < hidden / 2 ? sides.isRight : sides.isLeft) = true;
    }
    return sides;
}

}  // namespace qm
