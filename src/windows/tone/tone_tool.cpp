/*
 * Keeps the master tone record and the tone blocks of the current frame in step. `EditMaster`
 * changes the master and carries the change into the blocks; `EditChannels` goes the other way and
 * averages the blocks afterwards. A new selection or a cancel also ends in that average. Levels
 * and names are shown for RGB or for inks, as the general settings say.
 */
#include "windows/tone/tone_tool.h"

#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/tone_points.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/tone_range.h"
#include "platform/base/string_table.h"
#include "windows/kit/places/window_places.h"

namespace qm {

const char* LetterOfMode(bool isLogarithmic) { return isLogarithmic ? "L" : "N"; }

std::string ShortNameOf(ToneBlockIndex channel) {
    // Indexed by channel with the master first, so `channel` must be 0 to 3: 2 loads string 3001
    // for RGB and 3004 for inks.
    constexpr int kLevels[] = {3016, 3000, 3001, 3002}, kInks[] = {3016, 3003, 3004, 3005};
    return LoadString(ShowsRgbChannels() ? kLevels[channel] : kInks[channel]);
}

int LevelOrInk(int level) { return ShowsRgbChannels() ? level : LevelToInk(level); }

NumberRange ShownLevelRange() { return {0, ShowsRgbChannels() ? 255.0 : 100.0}; }

void ToneTool::RestoreForCancel() {
    ToolDialog::RestoreForCancel();
    // Comes after the base class has restored, so that the average is taken from the restored
    // blocks.
    AverageChannelTones(CurrentFrame());
}

void ToneTool::EditMaster(const std::function<void(ToneChannelBlock&)>& change) {
    // Has to precede the change, because the channels are updated from the earlier master as well
    // as the new one.
    RememberMasterTone();
    change(WritableMasterToneRecord());
    ApplyMasterToneToChannels(gPreviousMasterTone, CurrentFrame());
}

void ToneTool::EditChannels(const std::function<void(ToneChannelBlock&, size_t)>& change) {
    FrameSettings& frame = CurrentFrame();
    const bool isColor = frame.imageKind == kColorImageKind;
    for (size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
        // One bit per block: a selection of binary 0110 changes blocks 1 and 2. Without colour the
        // selection is ignored and just the master block counts.
        const bool isSelected = isColor ? gChannelSelection >> channel & 1 : channel == kMasterTone;
        if (isSelected) change(frame.toneBlocks[channel], channel);
    }
    AverageChannelTones(frame);
}

LayoutTable ToneTool::CollectControls() const {
    std::vector<int> ids;
    for (const HWND child : ChildWindows(m_window)) ids.push_back(GetDlgCtrlID(child));
    LayoutTable places(ids);
    places.CollectControlRects(m_window);
    return places;
}

void ToneTool::FitToPlaces(const LayoutTable& places) const {
    places.Apply(m_window);
    const int margin = UnitsToPixels(m_window, 10);
    const SIZE size = places.GetExtent(margin, margin);
    ResizeWindow(m_window, size.cx, size.cy);
}

void ToneTool::ToggleMidtoneMode() {
    const auto mode = static_cast<uint8_t>(gMasterToneRecord.logarithmicMiddle == 0);
    // Sets the mode in every block, selected or not, whereas `EditMaster` is about the selection.
    for (ToneChannelBlock& block : CurrentFrame().toneBlocks) block.logarithmicMiddle = mode;
    EditMaster([mode](ToneChannelBlock& master) {
        master.logarithmicMiddle = mode;
        RecomputeTonePoints();
    });
}

bool ToneTool::HandleChannelCommand(int control) {
    // Keeps 0 from matching a button whose id is 0.
    if (control == 0) return false;
    if (control == m_buttons.scheme) {
        WritableGeneralSettings().generalColourModelRGB = !ShowsRgbChannels();
        Changed();
        return true;
    }
    if (control == m_buttons.master) {
        SelectChannel(0);
        return true;
    }
    for (int i = 0; i < 3; ++i) {
        if (control != m_buttons.colors[i]) continue;
        SelectChannel(i + 1);
        return true;
    }
    return false;
}

void ToneTool::SelectChannel(int channel) {
    // Taken before the click is handled, so that undo leads back to the state before it.
    if (IsKeyDown(VK_ALT)) TakeUndoPoint();
    HandleChannelButtonClick(channel);
    AverageChannelTones(CurrentFrame());
    Changed();
}

void ToneTool::ChangedInDrag() {
    Changing();
    // Messages wait until the button is up.
    OnPreviewUpdate(true);
}

}  // namespace qm
