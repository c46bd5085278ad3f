/*
 * Runs modal dialogs without a person. The callback given to WhenModal acts on the open dialog by
 * clicking, typing or reading pixels, and RunModal or Show then returns the answer to be checked.
 * The callback has to be set before the modal call, which does not return until the dialog ends.
 */
#include "windows/kit/dialogs/dialog_window.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/test.h"

namespace qm {
namespace {

TEST(DialogWindows, EndWithTheAnswerOfACommand) {
    class Chooser : public DialogWindow {
     public:
        Chooser() : DialogWindow(nullptr, 90120) {}
        // For a control without an answer -1 keeps the dialog open: the click on 11 passes, and
        // the later one on 10 ends it with 7.
        int OnDialogCommand(int control, int) override { return control == 10 ? 7 : -1; }
    };
    EXPECT_EQ(DialogWindow(nullptr, 90121).RunModal(), -1);
    test::AddTemplate("dialog 90120 \"Choose\"\n  button 10 \"Seven\"\n  button 11 \"None\"\n");
    Chooser chooser;
    test::WhenModal([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, 11));
        SetWindowPos(dialog, nullptr, 210, 120, 0, 0, SWP_NOSIZE);
        test::Click(GetDlgItem(dialog, 10));
    });
    EXPECT_EQ(chooser.RunModal(), 7);
    test::WhenModal([&](HWND dialog) {
        RECT place;
        GetWindowRect(dialog, &place);
        EXPECT_EQ(place.left, 210);
        EXPECT_EQ(place.top, 120);
        test::Type(GetDlgItem(dialog, 10), "\x1b");
    });
    EXPECT_EQ(chooser.RunModal(), 0);
}

TEST(LinkDialogs, CanBeReadOnDarkDesktops) {
    test::UseDarkDesktop(true);
    test::WhenModal([](HWND window) {
        const HWND link = GetDlgItem(window, 1311);
        RECT area;
        GetClientRect(link, &area);
        int brightest = 0;
        // Scans the middle line of the link for four times its height, enough to cross some
        // letters; the brightest green stands for the text.
        for (int x = 2; x < area.bottom * 4; ++x)
            brightest =
                std::max<int>(brightest, GetGValue(test::PixelOf(link, {x, area.bottom / 2})));
        EXPECT_GT(brightest, 120);
        SendMessage(window, WM_COMMAND, IDOK);
    });
    LinkDialog(nullptr).Show(100, {101, "https://example.org/HHHHHHHHHH"}, {});
    test::UseDarkDesktop(false);
}

TEST(LinkDialogs, HandTheAddressToTheDesktop) {
    // Reading the list also empties it, so this drops leftovers and each round below finds one
    // address.
    test::OpenedDocuments();
    // A shell would replace $(id) by the output of a command, so the address has to arrive letter
    // for letter.
    const std::string address = "https://example.org/guides?name=$(id)";
    for (const bool byKey : {false, true}) {
        LinkDialog dialog(nullptr);
        test::WhenModal([&](HWND window) {
            EXPECT_EQ(test::FindDialogFaults(window), std::vector<std::string>());
            const HWND link = GetDlgItem(window, 1311);
            byKey ? test::Type(link, " ") : test::Click(link);
        });
        EXPECT_EQ(dialog.Show(834, {162, address}, {193, "/home/guide.pdf"}), 1);
        EXPECT_EQ(test::OpenedDocuments(), std::vector<std::string>{address});
    }
}

}  // namespace
}  // namespace qm
