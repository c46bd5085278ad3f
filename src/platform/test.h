// Input and prepared answers for tests of windows, which run without a display, and what they need
// to look at the result. tests/support/windows/window_main.cpp starts such a test program.
#pragma once

#include "platform/printing.h"
#include "platform/transfer.h"
#include "platform/window.h"

namespace qm::test {

// Chooses the offscreen display with the given scale. Call before the first window.
void StartOffscreen(int scale = 1);
// The colours of a dark desktop, or the usual ones.
void UseDarkDesktop(bool isDark);

// Adds a dialog template for the length of the program: the text of a .dlg file. Answers its
// number.
int AddTemplate(const char* text);

// Forgets scripts, held keys and answers that nobody has asked for. The main program of window
// tests calls it before each test.
void ForgetInput();

// Points are client coordinates of the window; without one its middle is meant.
void Click(HWND window);
void Click(HWND window, POINT point, int button = VK_LBUTTON, unsigned keys = 0);  // keys: MK_...
void DoubleClick(HWND window, POINT point);
// Its second press on a window that a dialog holds back, which shows it to the tools as two.
void PressTwice(HWND window, POINT point);
void Press(HWND window, POINT point, int button = VK_LBUTTON);
void Move(HWND window, POINT point);
void Release(HWND window, POINT point, int button = VK_LBUTTON);
void Wheel(HWND window, POINT point, int notches);
// Gives the window the focus and types the text; "\n" is Enter, "\t" Tab, "\x1b" Escape.
void Type(HWND window, const char* utf8);
void Key(HWND window, int virtualKey, unsigned keys = 0);  // keys: MK_SHIFT...
// Until it is released. `isRepeated`: it has been down for a while.
void HoldKey(HWND window, int virtualKey, bool isRepeated = false);
void ReleaseKey(int virtualKey);
void PostKey(int virtualKey);  // pressed while the program follows the mouse

// Handles all that waits, and what comes within the given time.
void Pump(int milliseconds = 0);

// What the next polls of IsKeyDown find: one entry for each poll, the last one stays. Without a
// script the mouse buttons are up.
struct Input {
    POINT cursor;  // screen coordinates
    std::vector<int> keys = {};
};
void Script(std::vector<Input> inputs);
void KeysDown(std::vector<int> keys);  // held until the next call
void MoveCursor(POINT screenPoint);

// Answers for what would wait for a person. Each answers one question, in order.
void AnswerMenu(int command);  // the next TrackPopupMenu; WM_INITMENUPOPUP is still sent
// The next MessageBox: IDYES... `meanwhile` happens while it is open.
void AnswerAlert(int button, std::function<void()> meanwhile = {});
void ForgetAlertAnswers();                        // that no question has taken
void AnswerFile(std::vector<std::string> paths);  // the next file or folder dialog; empty: cancel
void AnswerColor(COLORREF color);
// Accepts the next print dialog or page setup.
struct PrintAnswer {
    std::string pdf = {};  // prints into this file
    int first = 0;         // page; 0: all pages
    int last = 0;
    bool onlySelection = false;
    PagePoint paper = {};   // mm; unchanged when empty
    bool inDialog = false;  // it really opens, and is left with "OK"
    // What is chosen there: boxes by Qt's names, and the entries that people see. An empty name
    // stands for the first box that has the entry.
    std::vector<std::pair<std::string, std::string>> choices = {};
    std::string thenPrinter = {};  // chosen after all that
};
void AnswerPrint(PrintAnswer answer);
// Stands for the trash of the desktop until the end of the test. Without one there is no trash.
void UseTrash(const std::string& folder);
std::string LastAlert();                     // text of the last MessageBox
std::vector<std::string> OpenedDocuments();  // since the last call; nothing is really opened
void OpenNothing();  // until the end of the test the desktop has no program for any document
void WhenModal(std::function<void(HWND)> act);  // runs once in the next modal dialog

// The next DoDragDrop ends at once with this effect; LastDrag answers what it carried. Without an
// answer a drag follows the cursor of a script until the left button is up, and is dropped there.
void AnswerDrag(unsigned effect);
TransferData LastDrag();

void FireTimer(HWND window, uintptr_t id);
unsigned DropOn(HWND window, POINT point, const TransferData& data, unsigned keys = 0);

// --- Looking --------------------------------------------------------------------------------

COLORREF PixelOf(HWND window, POINT point);  // as it is on the screen, children included
bool SaveScreenshot(HWND window, const std::string& pngPath);
// Faults a person would see: double ids, a control outside its dialog or below another one, a text
// wider than its place, a control that Tab doesn't reach. One line for each.
std::vector<std::string> FindDialogFaults(HWND dialog);
std::string TipAt(HWND window, POINT point);
std::string ShownMenuText(HMENU menu, int position);  // as a person reads it
HCURSOR ShownCursor();
// Faults in the files of resources/dialogs.
std::vector<std::string> FindTemplateFaults();
int LiveHandles();  // windows, dcs, drawing objects and menus that exist

}  // namespace qm::test
