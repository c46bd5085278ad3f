// `ChannelTableTool` is what the tools share that show the gradation of a frame as a table of
// numbers: a row has a field for each channel.
#pragma once

#include <array>

#include "windows/tone/tone_tool.h"

namespace qm {

class ChannelTableTool : public ToneTool {
 protected:
    using ToneTool::ToneTool;

    // The master comes last. In pictures without colours it is the only one that counts.
    static constexpr std::array kColumns{kRedTone, kGreenTone, kBlueTone, kMasterTone};
    using Row = std::array<int, kColumns.size()>;  // controls

    static ToneChannelBlock& ToneOf(size_t column);
    void ShowColumnNames(const Row& texts) const;
};

}  // namespace qm
