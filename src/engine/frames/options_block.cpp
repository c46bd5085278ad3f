#include "engine/frames/options_block.h"

#include <cstring>
#include <utility>

#include "engine/frames/session_frames.h"

namespace qm {
namespace {

OptionsBlock gSnapshot;

template <class Record>
bool HasSameBytes(const Record& a, const Record& b) {
    static_assert(std::is_trivially_copyable_v<Record>);
    return std::memcmp(&a, &b, sizeof(Record)) == 0;
}

}  // namespace

bool OptionsBlock::operator==(const OptionsBlock& other) const {
    return HasSameBytes(settings, other.settings) && HasSameBytes(newFrame, other.newFrame);
}

OptionsBlock GetOptionsBlock() { return {gGeneralSettings, gDefaultFrameSettings}; }

void SetOptionsBlock(const OptionsBlock& block) {
    WritableGeneralSettings() = block.settings;
    WritableDefaultFrameSettings() = block.newFrame;
}

void SaveOptionsSnapshot() { gSnapshot = GetOptionsBlock(); }

void SwapOptionsSnapshot() { SetOptionsBlock(std::exchange(gSnapshot, GetOptionsBlock())); }

}  // namespace qm
