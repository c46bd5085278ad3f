// Which rows of the table of a selective colour correction a person works on. The table shows six
// of them at a time, side by side; in the form with twelve colours it can be scrolled, and the last
// row is followed by the first one again.
#pragma once

#include <array>
#include <optional>

#include "engine/selective/color_ranges.h"

namespace qm {

class RowChoice {
 public:
    static constexpr int kColumns = 6;

    // `form` is a `SelectiveKind`.
    explicit RowChoice(int32_t form) : m_rows(CountColorRows(form)) {}

    // At least one is selected, and one of them is the current row, which the wheel shows.
    int Current() const { return m_current; }
    bool IsSelected(int row) const { return m_isSelected[row]; }
    int CountSelected() const;
    void SelectOnly(int row);
    void SelectAll();
    // Also makes it the current row.
    void Add(int row);
    // Adds a row or takes it away; the last one stays.
    void Toggle(int row);

    int RowOfColumn(int column) const { return (m_first + column) % m_rows; }
    // Nothing for a row that isn't shown.
    std::optional<int> ColumnOfRow(int row) const;
    // By one column to the left (-1) or to the right (1).
    void Scroll(int step) { ScrollTo(m_first + step); }
    // This row is then in the first column.
    void ScrollTo(int row) { m_first = (row + m_rows) % m_rows; }
    void BringIntoView(int row);

    // Where selected rows are that aren't shown: on the side that is nearer.
    struct Sides {
        bool isLeft = false;
        bool isRight = false;
    };
    Sides FindHiddenSelection() const;

 private:
    int m_rows;
    std::array<bool, kColorRanges> m_isSelected{true};
    int m_current = 0;
    int m_first = 0;  // the row in the first column
};

}  // namespace qm
