#include "engine/session/frame_snapshots.h"

#include <algorithm>
#include <list>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/session_value.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/settings_sets.h"
#include "engine/selective/selective_color_layers.h"
#include "engine/session/picture_choices.h"
#include "engine/source/current_image.h"
#include "engine/source/rename_follower.h"

namespace qm {
namespace {

struct Snapshot {
    FrameList frames = gFrameList;
    ToneChannelBlock masterTone = gMasterToneRecord;
    uint8_t channelSelection = gChannelSelection;
    std::array<uint8_t, 7> tonePointLocks = gTonePointLocks;
    PictureChoices picture = PictureChoices::Present();
    ToolState tool;
};

Snapshot Present(const ToolState& tool) { return {.tool = tool}; }

struct UndoStep {
    std::optional<Snapshot> other;  // what Undo exchanges with the present
    std::optional<Snapshot> start;  // of the change that may be going on
};

// The last one counts. Those before it wait for a tool to close.
std::list<UndoStep> gSteps(1);
const SessionValue kStepsValue(gSteps, WhileLent::kNew, [] { return std::list<UndoStep>(1); });

// Without what is measured by itself, and what only says which part of the work is shown.
FrameSettings WorkOf(FrameSettings frame) {
    SelectiveColorLayerList layers(frame);
    layers.SelectLayer(1);
    layers.SaveLayers();
    frame.dustSetCurrent = 1;
    frame.selectiveColorChanged = frame.curvesChanged = frame.rangesChanged = 0;
    frame.globalColorChanged = 0;
    frame.globalColorBase = {};
    frame.globalColorChannels = 0;
    ForgetFilmMeasurements(frame);
    return frame;
}

bool IsPresent(const Snapshot& snapshot) {
    const auto isSame = [](const FrameSettings& a, const FrameSettings& b) {
        return a == b || WorkOf(a) == WorkOf(b);
    };
    return std::ranges::equal(snapshot.frames, gFrameList, isSame) &&
           snapshot.picture == PictureChoices::Present();
}

// What has changed since the last snapshot is a step now.
UndoStep& FinishStep(const ToolState& tool) {
    UndoStep& step = gSteps.back();
    if (!step.start) {
        step.start = Present(tool);
    } else if (!IsPresent(*step.start) || step.start->tool != tool) {
        step.other = std::exchange(step.start, Present(tool));
    }
    return step;
}
ToolState PresentTool() {
    const UndoStep& step = gSteps.back();
    return step.start ? step.start->tool : ToolState();
}

void BringBack(const Snapshot& snapshot) {
    gFrameList = snapshot.frames;  // references to frames hold
    RememberMasterTone();
    WritableMasterToneRecord() = snapshot.masterTone;
    SelectChannels(snapshot.channelSelection);
    WritableTonePointLocks() = snapshot.tonePointLocks;
    snapshot.picture.BringBack();
}

// Of all that can be brought back.
template <class Steps, class Action>
void ForSnapshots(Steps& steps, const Action& action) {
    for (auto& step : steps) {
        if (step.start) action(*step.start);
        if (step.other) action(*step.other);
    }
}

const UseSource kUndoneFrames([](unsigned places, const UseVisit& visit) {
    ForSnapshots(gSteps, [&](const Snapshot& snapshot) {
        for (const FrameSettings& frame : snapshot.frames) {
            const unsigned place =
                &frame == &snapshot.frames.front() ? kCurrentFrame : kOtherFrames;
            if (places & place) visit({.frame = &frame});
        }
    });
    if (places & kOtherPictures) {
        VisitSessionsAside([&](const SessionAside& person) {
            ForSnapshots(person.Own(gSteps), [&](const Snapshot& snapshot) {
                for (const FrameSettings& frame : snapshot.frames) visit({.frame = &frame});
            });
        });
    }
    return std::string();
});

// A new name of the picture, which its frames follow, is no step to go back.
const RenameFollower kFrameNames([](const RenamedPaths& renamed) {
    const std::string& path = gCurrentImage.path;
    const std::string before = SplitPath(path).name, name = SplitPath(renamed.Follow(path)).name;
    ChangeFrameSnapshot([&](FrameSettings& frame) { FollowPictureName(frame, before, name); });
});

}  // namespace

void SaveFrameSnapshot(std::optional<ToolState> tool) {
    if (!tool) tool = PresentTool();
    FinishStep(*tool).start = Present(*tool);
}

std::optional<ToolState> SwapFrameSnapshot(std::optional<ToolState> tool) {
    if (!tool) tool = PresentTool();
    UndoStep& step = FinishStep(*tool);
    if (!step.other) return std::nullopt;
    Snapshot present = Present(*tool);
    BringBack(*step.other);
    step.start = std::exchange(step.other, std::move(present));
    return step.start->tool;
}

ToolState RestoreFrameSnapshot() {
    const UndoStep& step = gSteps.back();
    if (step.start) BringBack(*step.start);
    return PresentTool();
}

void ForgetFrameSnapshots(const ToolState& tool) { gSteps.back() = {{}, Present(tool)}; }

void ChangeWithoutUndo(const std::function<void()>& change) {
    const ToolState tool = PresentTool();
    FinishStep(tool);
    change();
    gSteps.back().start = Present(tool);
}

const FrameSettings& FrameSnapshot() {
    const UndoStep& step = gSteps.back();
    if (step.start && !IsPresent(*step.start)) return step.start->frames.front();
    return step.other ? step.other->frames.front() : CurrentFrame();
}

void ChangeFrameSnapshot(const std::function<void(FrameSettings&)>& change) {
    ForSnapshots(gSteps,
                 [&](Snapshot& snapshot) { std::ranges::for_each(snapshot.frames, change); });
}

void TurnFrameSnapshots(const OrientationChoice& now) {
    ForSnapshots(gSteps, [&](Snapshot& snapshot) {
        TurnFrames(snapshot.frames, std::exchange(snapshot.picture.orientation, now), now);
    });
}

ToolUndo::ToolUndo() {
    SaveFrameSnapshot();
    gSteps.emplace_back();
}

ToolUndo::~ToolUndo() {
    RunGuarded("ToolUndo", [] {
        UndoStep& inside = FinishStep(PresentTool());
        UndoStep& outside = *std::prev(gSteps.end(), 2);
        if (IsPresent(*outside.start)) return;
        // The last step may have been one that only the tool could show.
        if (!inside.other || IsPresent(*inside.other)) inside.other = outside.start;
        inside.other->tool = inside.start->tool = {};
        outside = std::move(inside);
    });
    gSteps.pop_back();
}

}  // namespace qm
