// Several controls of a dialog at once.
#pragma once

#include <array>
#include <initializer_list>
#include <optional>
#include <span>

#include "platform/window.h"

namespace qm {

// Controls with numbers that follow one another, such as those of a table.
template <size_t Count>
constexpr std::array<int, Count> ControlsFrom(int first) {
    std::array<int, Count> controls{};
    for (int& control : controls) control = first++;
    return controls;
}
// Which of them it is, counted from 0.
std::optional<int> FindControl(std::span<const int> controls, int control);

void EnableItems(HWND window, std::initializer_list<int> items, bool enable);

}  // namespace qm
