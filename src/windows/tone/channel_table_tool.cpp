#include "windows/tone/channel_table_tool.h"

#include "engine/frames/frame_list.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {

ToneChannelBlock& ChannelTableTool::ToneOf(size_t column) {
    return CurrentFrame().toneBlocks[kColumns[column]];
}

void ChannelTableTool::ShowColumnNames(const Row& texts) const {
    for (size_t column = 0; column < texts.size(); ++column)
        SetItemTextIfChanged(m_window, texts[column], ShortNameOf(kColumns[column]) + ":");
}

}  // namespace qm
