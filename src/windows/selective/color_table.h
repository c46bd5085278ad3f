// The table of the layer of selective colours that a person works on, as the current frame has it,
// and its presets.
#pragma once

#include <functional>
#include <span>

#include "engine/selective/color_ranges.h"
#include "windows/kit/presets/preset_box.h"

namespace qm {

// A `SelectiveKind`: a table has six rows or twelve.
int32_t TableForm();
inline bool HasSixColors() { return TableForm() == kSixColors; }
inline int CountTableRows() { return CountColorRows(TableForm()); }

std::span<int16_t> ColorTable();
ColorRow TableRow(int row);

// `change` is called with what a chosen preset does to the table.
using ChangeTable = std::function<void(const std::function<void()>&)>;
PresetSource DescribeTablePresets(ChangeTable change);
// Those of a single colour.
PresetSource DescribeRowPresets(int row, ChangeTable change);

}  // namespace qm
