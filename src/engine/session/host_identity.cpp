#include "engine/session/host_identity.h"

#include <utility>

#include "engine/base/bytes/four_char_code.h"
#include "engine/session/acquire_record.h"
#include "engine/session/companion_available.h"

namespace qm {
namespace {

AcquireRecord* gRecord = nullptr;
bool gAsksForAnother = false;
bool gShowsPicture = false;
bool gHasCompanion = false;

bool HasSignature(const char (&signature)[5]) {
    return gRecord && gRecord->hostSignature == MakeFourCharCode(signature);
}

HostFlags gFlags;

}  // namespace

const HostFlags& gHostFlags = gFlags;
HostFlags& WritableHostFlags() { return gFlags; }

void ShowPictureAtStart() { gShowsPicture = true; }
bool TakePictureAtStart() { return std::exchange(gShowsPicture, false); }

void SetCompanionAvailable(bool isAvailable) { gHasCompanion = isAvailable; }

AcquireRecord* CurrentHostRecord() { return gRecord; }
void SetCurrentHostRecord(AcquireRecord* record) { gRecord = record; }

uint32_t GetHostSignature() {
    const AcquireRecord* const record = CurrentHostRecord();
    return record ? record->hostSignature : 0;
}

bool IsHostPicturePublisher() { return HasSignature("PPUB"); }
bool IsHostHotFolderLauncher() { return HasSignature("VIVo"); }
bool IsHostLightTableLauncher() { return HasSignature("RKAp"); }
bool IsOwnHostApplication() {
    return HasSignature("QMAp") || IsHostHotFolderLauncher() || IsHostLightTableLauncher();
}

void RequestAcquireAgain() { gAsksForAnother = true; }
bool TakeAcquireAgainRequest() { return std::exchange(gAsksForAnother, false); }

PreferenceContext HostPreferenceContext() {
    return {
        .isOwnHost = IsOwnHostApplication(),
        .isPicturePublisher = IsHostPicturePublisher(),
        .hostManagesColor = gRecord && gRecord->canUseProfiles != 0,
        .hasCompanionService = gHasCompanion,
    };
}

}  // namespace qm
