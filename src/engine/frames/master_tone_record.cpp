#include "engine/frames/master_tone_record.h"

namespace qm {

ToneChannelBlock gMasterToneRecord;
ToneChannelBlock gPreviousMasterTone;
uint8_t gToneChannelMask = 0;
std::array<uint8_t, 7> gActiveTonePoints = kAllTonePoints;

void ResetMasterTone() {
    gMasterToneRecord = {};
    gPreviousMasterTone = {};
    gToneChannelMask = 0;
    gActiveTonePoints = kAllTonePoints;
}

}  // namespace qm
