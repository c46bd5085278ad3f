// The one small window of Basic mode. It knows the session only from the blocks that it is sent,
// and answers with commands.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

#include "dialogs/basic.h"
#include "engine/base/text/number_text.h"
#include "engine/base/text/text_cut.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/companion/companion_protocol.h"

namespace qm {
using namespace dialogs::basic;
namespace {

constexpr struct {
    int control;
    int text;
} kTips[] = {{kOpen, 62801},           {kProcess, 62802},    {kQuit, 62803},
             {kOriginalList, 62804},   {kFilterList, 62805}, {kScaleSlider, 62806},
             {kResolutionList, 62807}, {kAdjust, 62808},     {kUnitList, 62809},
             {kStandard, 62810}};

// State of the one window. `gWindow` is null before creation and after shutdown, and the helpers
// below take it for granted. `gShown` keeps the last block, from which the output size is computed
// between two blocks.
HWND gWindow;
CompanionCallback gCallback = nullptr;
CompanionInitBlock gShown;

void Send(int code, double value = 0) {
    // The command lives on the stack, so the receiver may read it during the call only. The value
    // matters just for `kScaleRequest`.
    const CompanionCommand command{code, 0, value};
    if (gCallback) gCallback(&command);
}

void ShowChoices(int list, const CompanionChoices& choices) {
    const HWND combo = GetDlgItem(gWindow, list);
    SendMessage(combo, CB_RESETCONTENT);
    // The count comes from the other side of the protocol, so it is held within the 25 places of
    // the array.
    const int count = std::clamp<int>(choices.count, 0, static_cast<int>(choices.entries.size()));
    for (int i = 0; i < count; ++i) {
        const CompanionChoice& choice = choices.entries[i];
        SendMessage(combo, CB_ADDSTRING, 0, LoadText(choice.name).c_str());
        // Each entry carries the command that chooses it, which `SendChoice` reads back. Using `i`
        // as the position needs a list that doesn't sort its strings.
        SendMessage(combo, CB_SETITEMDATA, static_cast<uintptr_t>(i), intptr_t{choice.id});
        if (choice.id == choices.selected)
            SendMessage(combo, CB_SETCURSEL, static_cast<uintptr_t>(i));
    }
    // With a single entry, or none, there is nothing to choose.
    EnableWindow(combo, count > 1);
}

void SendChoice(int list) {
    const intptr_t chosen = SendDlgItemMessage(gWindow, list, CB_GETCURSEL);
    // CB_GETCURSEL answers -1 when nothing is selected.
    if (chosen < 0) return;
    Send(static_cast<int>(
        SendDlgItemMessage(gWindow, list, CB_GETITEMDATA, static_cast<uintptr_t>(chosen))));
}

// That of the frame until the slider is moved, which has whole numbers only.
double ChosenScale() {
    const auto position =
        static_cast<double>(SendDlgItemMessage(gWindow, kScaleSlider, TBM_GETPOS));
    // A scale of 33.4 puts the slider on 33. As long as it stands there, 33.4 is the answer; moved
    // to 40, it is 40.
    return position == std::floor(gShown.scale + 0.5) ? gShown.scale : position;
}

// Of the finished image, with the scale that the slider has at this moment.
void ShowOutputSize() {
    // The frame is in inches. A width of 4 at 200 % gives 4 * 2 * 2.54 = 20.32 when the unit is
    // centimetres.
    const double factor = ChosenScale() / 100 * (gShown.unit == 1 ? 2.54 : 1);
    double width = gShown.width * factor, height = gShown.height * factor;
    // An odd number of quarter turns lays the image on its side.
    if (gShown.rotation % 2 != 0) std::swap(width, height);
    // One decimal would say too little about a side below 1, so both sides get two.
    const int decimals = std::min(width, height) < 1 ? 2 : 1;
    SetDlgItemText(gWindow, kOutputSize,
                   FormatDecimal(width, decimals) + " × " + FormatDecimal(height, decimals));
}

void Show(const CompanionInitBlock& block) {
    gShown = block;
    SetWindowText(gWindow, LoadText(block.title));
    SetDlgItemText(gWindow, kOpen, LoadText(block.openText));
    SetDlgItemText(gWindow, kProcess, LoadText(block.processText));
    SetDlgItemText(gWindow, kQuit, LoadText(block.quitText));
    ShowChoices(kFilterList, block.filters);
    ShowChoices(kResolutionList, block.resolutions);
    ShowChoices(kOriginalList, block.originals);
    // Units come as two texts and two ids, not as a list. They are put into one here, so that
    // `ShowChoices` and `SendChoice` serve them as well.
    CompanionChoices units{2, block.unit == 1 ? block.centimetreId : block.inchId, {}};
    units.entries[0] = {block.inchText, block.inchId};
    units.entries[1] = {block.centimetreText, block.centimetreId};
    ShowChoices(kUnitList, units);
    const HWND slider = GetDlgItem(gWindow, kScaleSlider);
    // The range goes first, because a trackbar forces its position into the range that it has at
    // that moment. The half added below rounds to whole per cents, as `ChosenScale` expects.
    SendMessage(slider, TBM_SETRANGEMIN, 0, static_cast<intptr_t>(block.smallestScale));
    SendMessage(slider, TBM_SETRANGEMAX, 0, static_cast<intptr_t>(block.largestScale));
    SendMessage(slider, TBM_SETPOS, 1, static_cast<intptr_t>(block.scale + 0.5));
    ShowOutputSize();
}

bool HandleCommand(int control, int notification) {
    switch (control) {
        case kOpen:
            Send(kOpenRequest);
            return true;
        case kProcess:
            Send(kProcessRequest);
            return true;
        case kQuit:
            Send(kCancelRequest);
            return true;
        case kAdjust:
            Send(kAdjustRequest);
            return true;
        case kStandard:
            Send(kStandardRequest);
            return true;
        case kFilterList:
        case kResolutionList:
        case kOriginalList:
        case kUnitList:
            // The list reports other events too, such as opening. CB_SETCURSEL doesn't cause this
            // one, so filling the lists sends no command.
            if (notification == CBN_SELCHANGE) SendChoice(control);
            return true;
        default:
            return true;  // Escape must not end the program
    }
}

intptr_t HandleMessage(HWND, unsigned message, uintptr_t wParam, intptr_t) {
    switch (message) {
        case WM_COMMAND:
            return HandleCommand(LOWORD(wParam), HIWORD(wParam));
        case WM_HSCROLL:
            // The size follows the slider while it moves, but the scale is sent only once, when
            // the movement ends.
            ShowOutputSize();
            if (LOWORD(wParam) == TB_ENDTRACK) Send(kScaleRequest, ChosenScale());
            return true;
        case WM_CLOSE:
            // Closing only asks. The window stays until `kCompanionShutdown` arrives.
            Send(kCancelRequest);
            return true;
        default:
            return false;
    }
}

// When the display is gone, the process ends while `createApplication` still waits for this.
std::atomic<bool> gIsEnded = false;

}  // namespace

extern "C" {

int getVersion() { return kCompanionVersion; }

// Windows live on the thread of the module, so this one has nothing to do.
void createApplication(void*) {
    // Returns at once if `quitApplication` came first, since the flag is tested before waiting.
    // Resetting it lets a later call wait again.
    gIsEnded.wait(false);
    gIsEnded = false;
}

void quitApplication() {
    // The flag must change before the notification, because the waiting thread looks at it again
    // when it wakes.
    gIsEnded = true;
    gIsEnded.notify_all();
}

intptr_t createQMSVC(const CompanionInitBlock* block, CompanionCallback callback, intptr_t owner) {
    gWindow = CreateDialogParam(kDialog, HWND::FromParam(owner), HandleMessage);
    if (!gWindow) return 0;
    gCallback = callback;
    constexpr int kTipWidth = 300;
    for (const auto& [control, text] : kTips) {
        AddTool({.owner = gWindow,
                 .control = GetDlgItem(gWindow, control),
                 .id = control,
                 .text = LoadString(text),
                 .maxWidth = UnitsToPixels(gWindow, kTipWidth)});
    }
    // Needs `gWindow`, so it can't run from within the creation. The window is filled and placed
    // before `initQMSVC` shows it.
    Show(*block);
    SetWindowPos(gWindow, nullptr, block->left, block->top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    return gWindow.Param();
}

void initQMSVC(int) { ShowWindow(gWindow, SW_SHOW); }

void signalToQMSVC(const CompanionMessage* message, const CompanionInitBlock* block) {
    if (!gWindow || !message) return;
    if (message->code == kCompanionShutdown) {
        // No command may go out while the window is being destroyed, so the callback goes first.
        // `gWindow` is emptied before the destruction starts, and later signals then end at the
        // test above.
        gCallback = nullptr;
        DestroyWindow(std::exchange(gWindow, HWND()));
    } else if (message->code == kCompanionQuitText) {
        SetDlgItemText(gWindow, kQuit, LoadText(message->text));
    } else if (message->code == kCompanionState && block) {
        Show(*block);
    }
}

}  // extern "C"
}  // namespace qm
