/*
 * Finds a control's place in a list and enables or disables several dialog items in one call.
 */
#include "windows/kit/controls/control_sets.h"

#include <algorithm>

#include "windows/kit/controls/dialog_items.h"

namespace qm {

// The first match counts; without one the result is empty.
std::optional<int> FindControl(std::span<const int> controls, int control) {
    const auto found = std::ranges::find(controls, control);
    if (found == controls.end()) return {};
    return static_cast<int>(found - controls.begin());
}

void EnableItems(HWND window, std::initializer_list<int> items, bool enable) {
    for (const int item : items) EnableItem(window, item, enable);
}

}  // namespace qm
