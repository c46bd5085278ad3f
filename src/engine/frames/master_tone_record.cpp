#include "engine/frames/master_tone_record.h"

#include "engine/base/session_value.h"

namespace qm {
namespace {

ToneChannelBlock gMaster;
ToneChannelBlock gBefore;
uint8_t gSelected = 0;
std::array<uint8_t, 7> gLocks = kAllTonePoints;

}  // namespace

const ToneChannelBlock& gMasterToneRecord = gMaster;
const SessionValue kMasterToneRecordValue(gMaster);
ToneChannelBlock& WritableMasterToneRecord() { return gMaster; }

const ToneChannelBlock& gPreviousMasterTone = gBefore;
const SessionValue kPreviousMasterToneValue(gBefore);
void RememberMasterTone() { gBefore = gMaster; }

const uint8_t& gChannelSelection = gSelected;
const SessionValue kChannelSelectionValue(gSelected);
void SelectChannels(uint8_t channels) { gSelected = channels; }

const std::array<uint8_t, 7>& gTonePointLocks = gLocks;
const SessionValue kTonePointLocksValue(gLocks, WhileLent::kSame, [] { return kAllTonePoints; });
std::array<uint8_t, 7>& WritableTonePointLocks() { return gLocks; }

void ResetMasterTone() {
    gMaster = {};
    gBefore = {};
    gSelected = 0;
    gLocks = kAllTonePoints;
}

}  // namespace qm
