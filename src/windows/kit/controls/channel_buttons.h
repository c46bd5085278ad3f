// The buttons that choose the colour channels on which tone controls act, and the colours in which
// channels are drawn. All tone dialogs share the selection (`gChannelSelection`) and the view.
#pragma once

#include "platform/window.h"

namespace qm {

// As the person has chosen in the options. True: channels are red, green and blue, values are
// levels. False: cyan, magenta and yellow, inks.
bool ShowsRgbChannels();

// 0 is the master channel, 1 to 3 the colours. In frames without colours all are black.
COLORREF GetChannelColor(int channel, bool rgb);
// Of colour channels together, as bits of `gChannelSelection`: two of them give the colour of their
// mixture; all three, and the master, are black.
COLORREF GetChannelSelectionColor(uint8_t channels, bool rgb);

// What a click on the button of a channel does to the selection: it becomes the only one, with a
// second click soon after all of them are selected; with Shift it is added or taken away; with Alt
// its gradation is copied into those that are selected. The master's button selects all.
void HandleChannelButtonClick(int channel);

// Items of 0 don't exist.
struct ChannelButtons {
    int scheme = 0;  // switches between RGB and CMY
    int master = 0;
    int colors[3] = {};
};
// Shows pictures and pressed states as the selection is.
void SetChannelButtons(HWND window, const ChannelButtons& buttons);

}  // namespace qm
