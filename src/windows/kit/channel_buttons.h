// The buttons that choose the colour channels on which tone controls act, and the colours in which
// channels are drawn. All tone dialogs share the selection (`gToneChannelMask`) and the view.
#pragma once

#include "platform/window.h"

namespace qm {

// As the person has chosen in the options. True: channels are red, green and blue, values are
// levels. False: cyan, magenta and yellow, inks.
bool ShowsRgbChannels();

// 0 is the master channel, 1 to 3 the colours.
COLORREF GetChannelColor(int channel, bool rgb);
// Of the selected channels of the current frame: two of them give the colour of their mixture.
// `fallback` when none is selected.
COLORREF GetChannelSelectionColor(COLORREF fallback);

// Items of 0 don't exist.
struct ChannelButtons {
    int scheme = 0;  // switches between RGB and CMY
    int master = 0;
    int colors[3] = {};
};
// Shows pictures and pressed states as the selection is.
void SetChannelButtons(HWND window, const ChannelButtons& buttons);

}  // namespace qm
