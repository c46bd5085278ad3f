/*
 * Handles clicks on the channel buttons, shows the selection on them and gives the colours in
 * which channels are drawn. `gChannelSelection` holds the master channel in bit 0 and the colours
 * in bits 1 to 3. Clicks change it through `SelectChannels`, except with Alt, which copies tone
 * settings between the selected channels of the current frame. `SetChannelButtons` only reads the
 * selection.
 */
#include "windows/kit/controls/channel_buttons.h"

#include <algorithm>
#include <bit>
#include <span>

#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/settings/general_settings.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"

namespace qm {
namespace {

constexpr int kRgbScheme = 202, kCmyScheme = 203, kMaster = 206;
constexpr int kRgbPictures[] = {204, 208, 210};
constexpr int kCmyPictures[] = {212, 214, 216};

void ShowButton(HWND window, int item, int picture, bool isPressed) {
    if (item == 0) return;
    SetButtonImageIfChanged(window, item, LoadBitmap(picture));
    ShowPressed(window, item, isPressed);
}

}  // namespace

bool ShowsRgbChannels() { return gGeneralSettings.generalColourModelRGB != 0; }

COLORREF GetChannelColor(int channel, bool rgb) {
    if (CurrentFrame().imageKind != kColorImageKind || channel < 1 || channel > 3) return 0;
    // Passes the channel as a mask with one bit, so both functions share the colour tables.
    // Channel 0 was refused above because it has no entry there.
    return GetChannelSelectionColor(static_cast<uint8_t>(1 << channel), rgb);
}

COLORREF GetChannelSelectionColor(uint8_t channels, bool rgb) {
    static constexpr COLORREF kRgbColors[] = {0x0000EE, 0x00BB00, 0xBB0000};
    static constexpr COLORREF kCmyColors[] = {0xCC9900, 0x6600CC, 0x33CCFF};
    const auto colorOf = [](int channel, bool asRgb) {
        return (asRgb ? kRgbColors : kCmyColors)[channel - 1];
    };
    // Without the master bit, the lowest set bit is the number of a colour channel and can't lead
    // to an index before the table.
    const auto colors = static_cast<uint8_t>(channels & kAllColorTones);
    if (std::popcount(colors) == 1) return colorOf(std::countr_zero(colors), rgb);
    // Red and green make yellow, the counterpart of blue.
    const auto absent = static_cast<uint8_t>(kAllColorTones ^ colors);
    // For 0b0110 the absent channel is 3, and its entry in the opposite table is the mixture. None
    // or three colours give black.
    return std::popcount(colors) == 2 ? colorOf(std::countr_zero(absent), !rgb) : COLORREF{0};
}

void HandleChannelButtonClick(int channel) {
    // Lives on between calls to recognise a second click on the same channel. Clicks with Alt or
    // Shift don't reach it.
    static DoubleClicks clicks(200);
    FrameSettings& frame = CurrentFrame();
    if (frame.imageKind != kColorImageKind) return;
    const uint8_t selected = gChannelSelection;
    // The master button selects the three colours as well and leaves its own bit as it is.
    if (channel == 0) return SelectChannels(selected | kAllColorTones);
    const auto clicked = static_cast<uint8_t>(1 << channel);
    if (IsKeyDown(VK_ALT)) {
        // Alt copies from the clicked channel to the other selected ones, so the clicked one has
        // to be selected itself.
        if ((selected & clicked) == 0) return;
        const auto from = static_cast<size_t>(channel);
        const auto balanceOf = [&](size_t i) {
            constexpr size_t kStep = FrameSettings::kGlobalColorStep;
            // The offsets of the channels lie one after another in a single array, `kStep` values
            // for each; those of channel 2 begin at 2 * `kStep`.
            return std::span(frame.globalColorOffsets).subspan(i * kStep, kStep);
        };
        // Starts at 1, so the master channel isn't overwritten even when it is selected.
        for (size_t i = 1; i < frame.toneBlocks.size(); ++i) {
            if (i == from || (selected >> i & 1) == 0) continue;
            frame.toneBlocks[i] = frame.toneBlocks[from];
            std::ranges::copy(balanceOf(from), balanceOf(i).begin());
        }
    } else if (IsKeyDown(VK_SHIFT)) {
        // One of them stays.
        if ((selected & kAllColorTones) == clicked) return;
        // Taking a colour out also drops the master bit: 0b0111 without channel 2 becomes 0b0010.
        // Adding one keeps it: 0b0011 becomes 0b0111.
        SelectChannels(selected & clicked ? selected & kAllColorTones & ~clicked
                                          : selected | clicked);
    } else {
        // A single click leaves just this colour and the master bit as it was. A quick second
        // click on the same button brings the three colours back.
        SelectChannels(clicks.IsSecond(channel) ? selected | kAllColorTones
                                                : clicked | (selected & 1));
    }
}

void SetChannelButtons(HWND window, const ChannelButtons& buttons) {
    if (buttons.scheme != 0) {
        SetButtonImageIfChanged(window, buttons.scheme,
                                LoadBitmap(ShowsRgbChannels() ? kRgbScheme : kCmyScheme, true));
    }
    ShowButton(window, buttons.master, kMaster, gChannelSelection & 1);
    for (int i = 0; i < 3; ++i) {
        ShowButton(window, buttons.colors[i],
                   ShowsRgbChannels() ? kRgbPictures[i] : kCmyPictures[i],
                   gChannelSelection >> (i + 1) & 1);
    }
}

}  // namespace qm
