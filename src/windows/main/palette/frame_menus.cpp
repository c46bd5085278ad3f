#include "windows/main/palette/frame_menus.h"

#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/text/filled_text.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/session/find_frames.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/frame_sorting.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/frames/frame_mouse.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {
namespace {

constexpr int kNothingFound = 62221;  // text
constexpr int kFirstEntry = 10651;    // the command of a menu's first entry
constexpr int kFirstOrder = 291;      // text of the first `FrameOrder`
constexpr int kCancelText = 32;

// The entry that the person chooses, counted from 0; -1 for none. Entries without a text are lines.
int ChooseFromMenu(const std::vector<int>& texts) {
    PopupMenu menu;
    int command = kFirstEntry;
    for (const int text : texts) {
        text == 0 ? menu.AddLine() : menu.Add(command, text);
        ++command;
    }
    const int chosen = menu.Choose(GetMainWindow(), GetCursorPos());
    return chosen == 0 ? -1 : chosen - kFirstEntry;
}

// For the edited entry of a job. With several pictures it stays, and the person hears where to get
// them all.
bool PlaceFrameOfEntry(const FramePreset& preset) {
    constexpr int kSeveralPictures = 62499, kAddAllFrames = 62432;  // texts
    const size_t found = PlaceOnlyFrame(preset);
    if (found > 1) ShowWarning(FillText(LoadString(kSeveralPictures), {LoadString(kAddAllFrames)}));
    return found > 0;
}

// False when there are none.
bool FindAndShowFrames(const FramePreset& preset) {
    if (!HasPreview()) return false;
    if (!(IsEditingJobEntry() ? PlaceFrameOfEntry(preset) : FindImageFrames(preset))) return false;
    ShowChangedFrames();
    DrawFrameNumbers();
    return true;
}

}  // namespace

void ChooseFramesToFind() {
    if (!HasPreview()) return;
    const std::vector<FramePreset> presets = ListFramePresets();
    std::vector<int> texts;
    for (const FramePreset& preset : presets) texts.push_back(preset.text);
    const int chosen = ChooseFromMenu(texts);
    if (chosen < 0) return;
    const FramePreset& preset = presets[chosen];
    if (preset.CopiesSettings()) {
        CopySettingsToAllFrames();
        ShowChangedFrames();
    } else if (!FindAndShowFrames(preset)) {
        RunCustomAlert(0, AlertIcon::Information, LoadString(kNothingFound), {}, AlertButtons::Ok);
    }
}

void FindFramesOfJob() { FindAndShowFrames(AnyPictures()); }

void FindAndAdjustFramesOfJob() {
    FindFramesOfJob();
    PostCommand(GetMainWindow(), kAdjustToChangeCommand);
}

void ChooseFrameOrder() {
    std::vector<int> texts;
    constexpr int kOrders = static_cast<int>(FrameOrder::kInverse) + 1;
    for (int order = 0; order < kOrders; ++order) texts.push_back(kFirstOrder + order);
    texts.insert(texts.end(), {0, kCancelText});
    const int chosen = [&] {
        const ShownFrameNumbers numbers;
        return ChooseFromMenu(texts);
    }();
    if (chosen < 0 || chosen >= kOrders || gFrameList.size() < 2) return;
    SaveFrameSnapshot();
    SortFrames(gFrameList, static_cast<FrameOrder>(chosen), gFrameSource.preview);
    SelectTonesOfCurrentFrame();
    ShowChangedFrames();
    DrawFrameNumbers();
}

}  // namespace qm
