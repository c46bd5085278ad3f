#include "engine/frames/master_tone_record.h"

#include "engine/base/session_value.h"

namespace qm {

ToneChannelBlock gMasterToneRecord;
const SessionValue kMasterToneRecordValue(gMasterToneRecord);
ToneChannelBlock gPreviousMasterTone;
const SessionValue kPreviousMasterToneValue(gPreviousMasterTone);
uint8_t gChannelSelection = 0;
const SessionValue kChannelSelectionValue(gChannelSelection);
std::array<uint8_t, 7> gTonePointLocks = kAllTonePoints;
const SessionValue kTonePointLocksValue(gTonePointLocks, WhileLent::kSame,
                                        [] { return kAllTonePoints; });

void ResetMasterTone() {
    gMasterToneRecord = {};
    gPreviousMasterTone = {};
    gChannelSelection = 0;
    gTonePointLocks = kAllTonePoints;
}

}  // namespace qm
