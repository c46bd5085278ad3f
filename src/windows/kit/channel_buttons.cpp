/*
 * Derives the colours of tone channels and the look of their buttons from the kind of the current
 * frame, the RGB or CMY setting and `gToneChannelMask`. Bit 0 of the mask is the master channel,
 * bits 1 to 3 are the colours. Nothing here changes the selection, so callers use
 * `SetChannelButtons` again after a change.
 */
#include "windows/kit/channel_buttons.h"

#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/settings/general_settings.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/dialog_items.h"

namespace qm {
namespace {

constexpr int kRgbScheme = 202, kCmyScheme = 203, kMaster = 206;
constexpr int kRgbPictures[] = {204, 208, 210};
constexpr int kCmyPictures[] = {212, 214, 216};

void ShowButton(HWND window, int item, int picture, bool isPressed) {
    if (item == 0) return;
    SetButtonImageIfChanged(window, item, LoadBitmap(picture));
    // Only changes how the button looks; it doesn't count as a click.
    SendDlgItemMessage(window, item, BM_SETSTATE, isPressed);
}

}  // namespace

bool ShowsRgbChannels() { return gGeneralSettings.generalColourModelRGB != 0; }

COLORREF GetChannelColor(int channel, bool rgb) {
    // The first entry stands for the master channel, so that channel numbers serve as indexes. A
    // `COLORREF` has red in its lowest byte: 0x0000EE is a red.
    constexpr COLORREF kRgbColors[] = {0x000000, 0x0000EE, 0x00BB00, 0xBB0000};
    constexpr COLORREF kCmyColors[] = {0x000000, 0xCC9900, 0x6600CC, 0x33CCFF};
    if (CurrentFrame().imageKind != kColorImageKind || channel < 1 || channel > 3) return 0;
    return rgb ? kRgbColors[channel] : kCmyColors[channel];
}

COLORREF GetChannelSelectionColor(COLORREF fallback) {
    if (CurrentFrame().imageKind != kColorImageKind) return 0;
    int count = 0, selected = 0, absent = 0;
    for (int channel = 1; channel <= 3; ++channel) {
        // The master bit isn't counted, so a mask of 1 gives the fallback. For 0b0110, channels 1
        // and 2 are selected and 3 is absent; under RGB the answer is 0x33CCFF, the yellow of the
        // CMY table.
        if (gToneChannelMask >> channel & 1) {
            ++count;
            selected = channel;
        } else {
            absent = channel;
        }
    }
    switch (count) {
        case 0:
            return fallback;
        case 1:
            return GetChannelColor(selected, ShowsRgbChannels());
        case 2:  // red and green make yellow, the counterpart of blue
            return GetChannelColor(absent, !ShowsRgbChannels());
        // The three colours together act like the master channel and are drawn black.
        default:
            return 0;
    }
}

void SetChannelButtons(HWND window, const ChannelButtons& buttons) {
    if (buttons.scheme != 0) {
        SetButtonImageIfChanged(window, buttons.scheme,
                                LoadBitmap(ShowsRgbChannels() ? kRgbScheme : kCmyScheme, true));
    }
    ShowButton(window, buttons.master, kMaster, gToneChannelMask & 1);
    for (int i = 0; i < 3; ++i) {
        ShowButton(window, buttons.colors[i],
                   ShowsRgbChannels() ? kRgbPictures[i] : kCmyPictures[i],
                   gToneChannelMask >> (i + 1) & 1);
    }
}

}  // namespace qm
