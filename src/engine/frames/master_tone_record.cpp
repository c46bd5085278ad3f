#include "engine/frames/master_tone_record.h"

namespace qm {

ToneChannelBlock gMasterToneRecord;
ToneChannelBlock gPreviousMasterTone;
uint8_t gChannelSelection = 0;
std::array<uint8_t, 7> gTonePointLocks = kAllTonePoints;

void ResetMasterTone() {
    gMasterToneRecord = {};
    gPreviousMasterTone = {};
    gChannelSelection = 0;
    gTonePointLocks = kAllTonePoints;
}

}  // namespace qm
