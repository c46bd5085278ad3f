#include "windows/kit/link_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/test.h"

namespace qm {
namespace {

TEST(LinkDialogs, CanBeReadOnDarkDesktops) {
    test::UseDarkDesktop(true);
    test::WhenModal([](HWND window) {
        const HWND link = GetDlgItem(window, 1311);
        RECT area;
        GetClientRect(link, &area);
        int brightest = 0;
        for (int x = 2; x < area.bottom * 4; ++x)
            brightest =
                std::max<int>(brightest, GetGValue(test::PixelOf(link, {x, area.bottom / 2})));
        EXPECT_GT(brightest, 120);
        SendMessage(window, WM_COMMAND, IDOK);
    });
    LinkDialog(nullptr, 100, {101, "https://example.org/HHHHHHHHHH"}, {}).Run();
    test::UseDarkDesktop(false);
}

TEST(LinkDialogs, HandTheAddressToTheDesktop) {
    test::OpenedDocuments();
    const std::string address = "https://example.org/guides?name=$(id)";
    for (const bool byKey : {false, true}) {
        LinkDialog dialog(nullptr, 834, {162, address}, {193, "/home/guide.pdf"});
        test::WhenModal([&](HWND window) {
            EXPECT_EQ(test::FindLayoutFaults(window), std::vector<std::string>());
            const HWND link = GetDlgItem(window, 1311);
            byKey ? test::Type(link, " ") : test::Click(link);
        });
        EXPECT_TRUE(dialog.Run());
        EXPECT_EQ(test::OpenedDocuments(), std::vector<std::string>{address});
    }
}

}  // namespace
}  // namespace qm
