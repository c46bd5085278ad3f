// `ToneTool` is what the tools for the gradation of a frame share: they edit the master tone
// record, which stands for the selected channels, and every change of it is carried into these.
#pragma once

#include <functional>
#include <string>

#include "engine/frames/tone_channel_block.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/places/control_places.h"

namespace qm {

class ToneTool : public ToolDialog {
 protected:
    using ToolDialog::ToolDialog;

    // The person may have selected another channel meanwhile.
    void RestoreForCancel() override;

    // Changes the master and with it the selected channels.
    static void EditMaster(const std::function<void(ToneChannelBlock&)>& change);

    // For Reset: changes the selected channels one by one, and with them the master.
    static void EditChannels(const std::function<void(ToneChannelBlock&, size_t channel)>& change);

    // Where controls are hidden, the others close up. All of them, also before the dialog is shown;
    // `FitToPlaces` moves them and fits the window.
    LayoutTable CollectControls() const;
    void FitToPlaces(const LayoutTable& places) const;

    // Their pictures follow the selection by themselves.
    void SetChannelItems(const ChannelButtons& buttons) { m_buttons = buttons; }
    // A click on one of them, or on the switch between levels and inks. True when it was one.
    bool HandleChannelCommand(int control);
    void ShowChannels() const { SetChannelButtons(m_window, m_buttons); }
    // The switch between the normal and the logarithmic way of moving the midtones.
    static void ToggleMidtoneMode();

    // For each step of a drag that `FollowDrag` follows; `Changed` comes at its end.
    void ChangedInDrag();

 private:
    void SelectChannel(int channel);

    ChannelButtons m_buttons;
};

// "N" or "L", for buttons that switch between normal and logarithmic.
const char* LetterOfMode(bool isLogarithmic);
// "R", "G", "B" or, with inks, "C", "M", "Y"; the master is "Gr".
std::string ShortNameOf(ToneBlockIndex channel);
// A level as it is shown: as it is or, with inks, in percent.
int LevelOrInk(int level);
// What can be typed for it.
NumberRange ShownLevelRange();

}  // namespace qm
