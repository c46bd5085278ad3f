// Shows a dialog template as people will see it, for those who write or translate one:
//   dlgview NUMBER|FILE [LANGUAGE] [PICTURE.png]
// Lists what is wrong with it. With a picture it writes a screenshot and ends.
#include <cctype>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <string>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/test.h"

using namespace qm;

namespace {

// Lists are filled by the program later; a few entries show how they will look.
void FillLists(HWND dialog) {
    for (HWND control : ChildWindows(dialog)) {
        const bool isCombo = GetWindowType(control) == WindowType::ComboBox;
        if (!isCombo && GetWindowType(control) != WindowType::ListBox) continue;
        for (const char* entry : {"First entry", "Second entry", "Third entry"}) {
            SendMessage(control, isCombo ? CB_ADDSTRING : LB_ADDSTRING, 0, entry);
        }
        if (isCombo) SendMessage(control, CB_SETCURSEL, 0);
    }
}

intptr_t ViewProc(HWND dialog, unsigned message, uintptr_t wParam, intptr_t) {
    if (message == WM_INITDIALOG) {
        FillLists(dialog);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    std::printf("control %d, notification %d\n", LOWORD(wParam), HIWORD(wParam));
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, 0);
    return 1;
}

// The number of the dialog; a file is added under the number in its first line. 0: none.
int TakeTemplate(const std::string& argument) {
    if (!argument.empty() && std::isdigit(static_cast<unsigned char>(argument[0])) &&
        argument.find('/') == std::string::npos && argument.find('.') == std::string::npos) {
        return std::atoi(argument.c_str());
    }
    std::ifstream file(argument);
    if (!file) return 0;
    std::stringstream text;
    text << file.rdbuf();
    return test::AddTemplate(text.str().c_str());
}

}  // namespace

int main(int argc, char** argv) {
    std::string picture;
    std::string language = DesktopLanguage();
    for (int i = 2; i < argc; ++i) {
        const std::string argument = argv[i];
        (argument.ends_with(".png") ? picture : language) = argument;
    }
    if (argc < 2) {
        std::fputs("usage: dlgview NUMBER|FILE [LANGUAGE] [PICTURE.png]\n", stderr);
        return 2;
    }
    if (!StartWindows()) return 1;
    SetLanguage(language);
    const int id = TakeTemplate(argv[1]);
    const auto fail = [argv] {
        std::fprintf(stderr, "There is no dialog %s.\n", argv[1]);
        return 1;
    };
    if (picture.empty()) return DialogBoxParam(id, nullptr, ViewProc) < 0 ? fail() : 0;

    const HWND dialog = CreateDialogParam(id, nullptr, ViewProc);
    if (!dialog) return fail();
    ShowWindow(dialog, SW_SHOW);
    test::Pump(200);
    const std::vector<std::string> faults = test::FindDialogFaults(dialog);
    for (const std::string& fault : faults) std::fprintf(stderr, "%s\n", fault.c_str());
    const bool saved = test::SaveScreenshot(dialog, picture);
    StopWindows();
    return saved && faults.empty() ? 0 : 1;
}
