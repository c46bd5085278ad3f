/*
 * Gives access to the colour table that the current frame uses in its present form, and describes
 * presets for the whole table or for one row. Both descriptions come from one helper that narrows
 * comparing and copying to a slice of rows. The table is looked up at each call, but the preset
 * type and the slice are fixed when a description is made, so a change of form needs a new one.
 */
#include "windows/selective/color_table.h"

#include <algorithm>
#include <utility>

#include "engine/frames/frame_list.h"
#include "engine/selective/color_presets.h"

namespace qm {
namespace {

enum Text {
    kRangeNameText = 360,     // the names of all ranges
    kSixColorNameText = 416,  // likewise, of the form with six colours
    kPresetNameText = 705,
    kPresetQuestionText = 720,
};

// Each preset is a whole table, of which only these rows count.
PresetSource DescribePresets(int firstRow, int rows, ChangeTable change) {
    // With six components to a row, row 2 alone is the 6 entries from index 12.
    const size_t first = size_t{1} * firstRow * kColorComponents;
    const size_t count = size_t{1} * rows * kColorComponents;
    const auto part = [first, count](std::span<int16_t> table) {
        return table.subspan(first, count);
    };
    return {.size = static_cast<uint32_t>(MakeTablePreset(ColorTable()).size()),
            .nameQuestion = kPresetQuestionText,
            .isCurrent =
                [part](std::span<const uint8_t> record) {
                    auto table = ReadColorPreset(record, TableForm());
                    return table && std::ranges::equal(part(*table), part(ColorTable()));
                },
            .apply =
                [part, change = std::move(change)](std::span<const uint8_t> record) {
                    auto table = ReadColorPreset(record, TableForm());
                    if (!table) return;
                    // `change` has to run this before it returns, because it refers to the local
                    // `table`. A record that can't be read never gets here, so no change is
                    // announced for it.
                    change([&] { std::ranges::copy(part(*table), part(ColorTable()).begin()); });
                }};
}

}  // namespace

int32_t TableForm() { return CurrentFrame().selectiveKind; }

std::span<int16_t> ColorTable() {
    FrameSettings& frame = CurrentFrame();
    if (HasSixColors()) return frame.sixColorTable;
    return frame.twelveColorTable;
}

// The span points into the frame's own table, so writing to it changes the correction.
ColorRow TableRow(int row) {
    return ColorTable().subspan(row * kColorComponents).first<kColorComponents>();
}

PresetSource DescribeTablePresets(ChangeTable change) {
    PresetSource source = DescribePresets(0, CountTableRows(), std::move(change));
    source.type = TablePresetType(TableForm());
    source.proposedName = kPresetNameText;
    source.record = [] { return MakeTablePreset(ColorTable()); };
    return source;
}

PresetSource DescribeRowPresets(int row, ChangeTable change) {
    PresetSource source = DescribePresets(row, 1, std::move(change));
    source.type = RowPresetType(TableForm(), row);
    source.firstOwnId = kFirstOwnPreset;
    // The names follow each other in the order of the rows: row 3 is text 419 with six colours and
    // 363 with twelve.
    source.proposedName = (HasSixColors() ? kSixColorNameText : kRangeNameText) + row;
    source.numbersNames = false;
    source.record = [row] { return MakeRowPreset(ColorTable(), row); };
    return source;
}

}  // namespace qm
