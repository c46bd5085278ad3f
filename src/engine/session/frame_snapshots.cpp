#include "engine/session/frame_snapshots.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/base/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/selection_masks.h"
#include "engine/selective/grey_conversion.h"

namespace qm {
namespace {

struct Snapshot {
    FrameSettings frame;
    std::optional<FrameList> allFrames;
    ToneChannelBlock masterTone;
    uint8_t toneChannelMask = 0;
    std::array<uint8_t, 7> activePoints{};
};
Snapshot gSnapshot;
GreyConversionSettings gGreySnapshot;

const UseSource kUndoneFrames([](unsigned places, const UseVisit& visit) {
    if (places & kCurrentFrame) visit({.frame = &gSnapshot.frame});
    if (!gSnapshot.allFrames || !(places & kOtherFrames)) return std::string();
    for (const FrameSettings& frame : *gSnapshot.allFrames) visit({.frame = &frame});
    return std::string();
});

void SwapMasterTone() {
    gPreviousMasterTone = gMasterToneRecord;
    std::swap(gMasterToneRecord, gSnapshot.masterTone);
}

void SwapFrames() {
    if (!gSnapshot.allFrames) return std::swap(CurrentFrame(), gSnapshot.frame);
    std::swap(gFrameList, *gSnapshot.allFrames);
    gSnapshot.frame = gSnapshot.allFrames->front();
}

}  // namespace

struct SnapshotsAside::Copies {
    Snapshot frames;
    GreyConversionSettings grey;
};

SnapshotsAside::SnapshotsAside()
    : m_copies(new Copies{std::exchange(gSnapshot, {}), gGreySnapshot}) {}

SnapshotsAside::~SnapshotsAside() {
    gSnapshot = std::move(m_copies->frames);
    gGreySnapshot = m_copies->grey;
}

void SnapshotsAside::ShowFrames(const UseVisit& visit) const {
    const Snapshot& snapshot = m_copies->frames;
    visit({.frame = &snapshot.frame});
    if (!snapshot.allFrames) return;
    for (const FrameSettings& frame : *snapshot.allFrames) visit({.frame = &frame});
}

const FrameSettings& FrameSnapshot() { return gSnapshot.frame; }

void ChangeFrameSnapshot(const std::function<void(FrameSettings&)>& change) {
    change(gSnapshot.frame);
    if (!gSnapshot.allFrames) return;
    for (FrameSettings& frame : *gSnapshot.allFrames) change(frame);
}

void SaveFrameSnapshot() {
    gSnapshot.frame = CurrentFrame();
    gSnapshot.allFrames.reset();
    gSnapshot.masterTone = gMasterToneRecord;
    gSnapshot.toneChannelMask = gToneChannelMask;
}

void SaveFrameListSnapshot() {
    SaveFrameSnapshot();
    gSnapshot.allFrames = gFrameList;
}

void SwapFrameSnapshot() {
    SwapFrames();
    SwapMasterTone();
    std::swap(gToneChannelMask, gSnapshot.toneChannelMask);
}

void SaveFrameSnapshotEx() {
    SaveFrameSnapshot();
    gSnapshot.activePoints = gActiveTonePoints;
}

void SwapFrameSnapshotEx() {
    SwapFrameSnapshot();
    std::swap(gActiveTonePoints, gSnapshot.activePoints);
}

bool SaveFrameSnapshotWithMask() {
    SaveFrameSnapshot();
    return SaveMaskUndo(LoadText(CurrentFrame().maskName));
}

bool SwapFrameSnapshotWithMask() {
    if (!SwapMaskUndo(LoadText(CurrentFrame().maskName), LoadText(gSnapshot.frame.maskName)))
        return false;
    std::swap(CurrentFrame(), gSnapshot.frame);
    SwapMasterTone();
    return true;
}

void SaveGreyMatrixSnapshot() { gGreySnapshot = gGreyConversionSettings; }

void SwapGreyMatrixSnapshot() { std::swap(gGreyConversionSettings, gGreySnapshot); }

}  // namespace qm
