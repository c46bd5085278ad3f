// Dialogs that change their shape while they are open: controls appear and disappear, and the
// others close up. A hidden control is also moved far to the right, so that its place alone tells
// that it is hidden. A dialog either hides live controls directly, or keeps a `LayoutTable`,
// rearranges it and applies it in one go.
#pragma once

#include <initializer_list>
#include <span>
#include <vector>

#include "platform/window.h"

namespace qm {

// --- Live controls --------------------------------------------------------------------------

// Answer whether the control was hidden, or visible, already.
bool HideItemOffscreen(HWND control);
bool IsItemOffscreen(HWND control);
// For controls that stay in their place; one that was moved away stays hidden.
void ShowItemUnlessOffscreen(HWND window, int item, bool show);
// Moves what stands below the item up, until the next row takes the item's place.
void CloseGapBelowItem(HWND window, int item);

enum class Fit { kSize, kHeight };
// Makes the window end `margin` pixels beyond its lowest and rightmost visible control.
void FitWindowToChildren(HWND window, int margin, Fit fit = Fit::kSize);
// Makes a dialog end below its lowest visible control, as its template does, and keeps all of it on
// the monitor.
void FitDialogHeight(HWND dialog);

// --- Places ---------------------------------------------------------------------------------

struct LayoutEntry {
    int id = 0;
    RECT designed = {};  // in the dialog's client coordinates
    RECT current = {};   // far to the right when hidden
};

class LayoutTable {
 public:
    LayoutTable() = default;
    LayoutTable(std::initializer_list<int> ids);
    explicit LayoutTable(std::span<const int> ids);
    // All controls that aren't hidden, in their present places.
    static LayoutTable OfVisibleChildren(HWND window);

    // Takes the present places as the designed ones and answers what they cover together.
    RECT CollectControlRects(HWND window);
    void Reset();  // to the designed places
    // Moves, shows and hides the controls.
    void Apply(HWND window) const;

    const LayoutEntry* Find(int id) const;
    RECT GetRect(int id) const;  // all zero when absent
    void SetRect(int id, const RECT& rect);
    // Moves each edge; right and bottom never end before left and top.
    void AdjustRect(int id, int left, int top, int right, int bottom);
    void MarkHidden(int id);
    // Moves what stands below the entry up until the next row takes its place, or by `distance`.
    // Answers the distance.
    int PullUp(int id, int distance = 0);
    // Hides the controls of a row (0: none). The next one takes the place of the first of them.
    void HideRow(std::initializer_list<int> row);
    void HideRow(std::span<const int> row);
    // Right and bottom edge of what is visible, plus the margins.
    SIZE GetExtent(int marginX, int marginY, std::span<const int> excluded = {}) const;

    std::span<const LayoutEntry> Entries() const { return m_entries; }

 private:
    LayoutEntry* FindEntry(int id);
    std::vector<LayoutEntry> m_entries;
};

}  // namespace qm
