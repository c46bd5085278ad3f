#include "windows/lighttable/light_table.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/tiff_fixture.h"
#include "windows/kit/main_window.h"
#include "windows/kit/own_windows.h"
#include "windows/lighttable/light_table_items.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

HWND FindLightTable() {
    for (const HWND window : TopLevelWindows()) {
        if (GetDialogId(window) == kLightTableDialog) return window;
    }
    return nullptr;
}

// Red, green, blue, ... pictures in the folder that is open.
class LightTableTest : public testing::Test {
 protected:
    LightTableTest() {
        OpenPreferenceFile();
        fs::create_directories(Folder() + "/more");
        for (int n = 0; n < 3; ++n) {
            test::TestPicture picture(60, 40, 3, 8);
            for (size_t i = static_cast<size_t>(n); i < picture.samples.size(); i += 3) {
                picture.samples[i] = 255;
            }
            test::WriteTiff(Folder() + "/" + std::to_string(n) + ".tif", picture);
        }
        test::WriteTiff(Folder() + "/more/other.tif", test::TestPicture(60, 40, 3, 8));
        gCurrentImage.path = Folder() + "/0.tif";
        ShowLightTable();
        m_window = FindLightTable();
        for (int n = 0; n < 3; ++n) {
            EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(n), 255U << 8 * n)) << n;
        }
    }
    ~LightTableTest() override {
        DestroyLightTable();
        gCurrentImage = {};
        gPreferenceFile.Close();
    }
    std::string Folder() const { return m_home.Folder().File("pictures"); }
    // Thumbnails come from other threads.
    static bool ComesToShow(HWND item, POINT point, COLORREF color) {
        for (int i = 0; i < 200 && test::PixelOf(item, point) != color; ++i) test::Pump(20);
        return test::PixelOf(item, point) == color;
    }
    HWND Item(int id) const { return GetDlgItem(m_window, id); }
    // In the picture of the n-th cell of the overview's first row.
    POINT Cell(int n) const {
        const int scale = GetWindowScale(m_window);
        return {(2 + 10 + 84 * n + 37) * scale, (2 + 10 + 5 + 11 + 32) * scale};
    }
    void Click(int item, POINT point, int keys = 0) const {
        POINT onScreen = point;
        ClientToScreen(Item(item), &onScreen);
        test::Script({{onScreen, keys ? std::vector{keys} : std::vector<int>()}});
        test::Click(Item(item), point);
        test::Script({});
    }

    test::DataHome m_home;
    test::AlertList m_alerts;
    HWND m_window;
};

TEST_F(LightTableTest, ShowsNewPicturesOfTheFolder) {
    test::TestPicture white(60, 40, 3, 8);
    white.samples.assign(white.samples.size(), 255);
    test::WriteTiff(Folder() + "/3.tif", white);
    NotifyLightTableFileSaved(Folder() + "/3.tif");
    EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(3), RGB(255, 255, 255)));
}

TEST_F(LightTableTest, MagnifiesThePictureUnderTheMouse) {
    test::Move(Item(kOverview), Cell(1));
    RECT client;
    GetClientRect(Item(kMagnifier), &client);
    EXPECT_TRUE(ComesToShow(Item(kMagnifier), {client.right / 2, client.bottom / 2},
                            RGB(0, 255, 0)));
    for (int i = 0; i < 200 && GetWindowText(Item(kPictureSizeText)).empty(); ++i) test::Pump(20);
    EXPECT_EQ(GetWindowText(Item(kPictureSizeText)), "60 x 40 Pixel (7.03 KB)");
}

TEST_F(LightTableTest, StandsInPlaceOfTheOtherWindows) {
    CloseLightTable();
    const HWND other = CreateDialogParam(
        test::AddTemplate("dialog 90901 \"Other\"\n  text 1 \"x\"\n"), nullptr, nullptr);
    AddOwnWindow(other);
    ShowWindow(other, SW_SHOW);
    ToggleLightTable();
    EXPECT_TRUE(IsLightTableVisible());
    EXPECT_FALSE(IsWindowVisible(other));
    test::Key(Item(kOverview), 'W', MK_CONTROL);
    EXPECT_FALSE(IsLightTableVisible());
    EXPECT_TRUE(IsWindowVisible(other));
    DestroyWindow(other);
}

TEST_F(LightTableTest, KeysAndClicksSelect) {
    const auto isInfoAvailable = [&] { return IsWindowEnabled(Item(kPictureInfoTool)); };
    EXPECT_FALSE(isInfoAvailable());
    Click(kOverview, Cell(0));
    EXPECT_TRUE(isInfoAvailable());
    // Beside all pictures.
    Click(kOverview, {Cell(0).x, Cell(0).y + 200 * GetWindowScale(m_window)});
    EXPECT_FALSE(isInfoAvailable());
    test::Key(Item(kOverview), 'A', MK_CONTROL);
    EXPECT_TRUE(isInfoAvailable());
}

}  // namespace
}  // namespace qm
