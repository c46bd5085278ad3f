// The undo of the page layout: one step back, and forward again.
#pragma once

#include <optional>

#include "engine/layout/page_layout.h"

namespace qm {

class LayoutHistory {
 public:
    // Call it before a change of the layout.
    void TakeUndoPoint(const PageLayout& layout) { m_other = layout; }
    // The layout to which it leads; null without one.
    PageLayout* Other() { return m_other ? &*m_other : nullptr; }
    bool CanUndo() const { return m_other.has_value(); }
    // Exchanges the layout with the one before the last change, so that calling it again brings the
    // change back. False when there is nothing to undo.
    bool Undo(PageLayout& layout) {
        if (!m_other) return false;
        std::swap(layout, *m_other);
        return true;
    }

 private:
    std::optional<PageLayout> m_other;
};

}  // namespace qm
