/*
 * Runs link dialogs with a callback that acts on them while they are open, since RunLinkDialog()
 * returns only after they close. One test looks at pixels, the other at what is passed on to the
 * desktop.
 */
#include "windows/kit/notices/link_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dialogs/links.h"
#include "platform/dialog.h"
#include "platform/test.h"

namespace qm {
using namespace dialogs::links;
namespace {

TEST(LinkDialogs, CanBeReadOnDarkDesktops) {
    test::UseDarkDesktop(true);
    test::WhenModal([](HWND window) {
        const HWND link = GetDlgItem(window, kFirstLink);
        RECT area;
        GetClientRect(link, &area);
        int brightest = 0;
        // Looks along the middle row of the link, over four times its height, for the brightest
        // green value; a single bright pixel of a letter is enough.
        for (int x = 2; x < area.bottom * 4; ++x)
            brightest =
                std::max<int>(brightest, GetGValue(test::PixelOf(link, {x, area.bottom / 2})));
        EXPECT_GT(brightest, 120);
        SendMessage(window, WM_COMMAND, IDOK);
    });
    RunLinkDialog(nullptr, 100, {101, "https://example.org/HHHHHHHHHH"});
    test::UseDarkDesktop(false);
}

TEST(LinkDialogs, HandTheAddressToTheDesktop) {
    // Reading the list also empties it, so this call drops what earlier tests opened and each
    // round below sees just its own address.
    test::OpenedDocuments();
    // The characters $( ) have to arrive unchanged, as part of the address and not as something to
    // expand.
    const std::string address = "https://example.org/guides?name=$(id)";
    for (const bool byKey : {false, true}) {
        test::WhenModal([&](HWND window) {
            EXPECT_EQ(test::FindDialogFaults(window), std::vector<std::string>());
            const HWND link = GetDlgItem(window, kFirstLink);
            byKey ? test::Type(link, " ") : test::Click(link);
        });
        RunLinkDialog(nullptr, 834, {162, address}, {193, "/home/guide.pdf"});
        EXPECT_EQ(test::OpenedDocuments(), std::vector<std::string>{address});
    }
}

}  // namespace
}  // namespace qm
