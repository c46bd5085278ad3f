#include "windows/retouch/dust_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "platform/controls.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/draw_dib.h"

namespace qm {
namespace {

constexpr int kReadPicture = 1206, kSuggest = 1325, kExpert = 1324, kMasks = 1603, kMaskTool = 1333;
constexpr int kUncorrected = 1330, kCorrected = 1331, kMarked = 1332;
constexpr int kNewSet = 1625, kDeleteSet = 1622, kMoveLeft = 1624, kResetSet = 1630;
constexpr int kGeneral = 1614, kScratches = 1615, kInfrared = 1638;
constexpr int kDetection = 1595, kDefectSize = 1594, kLength = 1609;
constexpr POINT kSpeck{150, 100};

// Grey, with a dark speck, and rough in its last corner.
test::TestPicture MakePicture() {
    test::TestPicture picture(300, 200, 3, 8);
    std::ranges::fill(picture.samples, uint16_t{160});
    for (int32_t y = 120; y < 200; ++y) {
        for (int32_t x = 200; x < 300; ++x) {
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = x / 4 % 2 == 0 ? 130 : 190;
        }
    }
    for (int32_t y = kSpeck.y - 1; y <= kSpeck.y + 1; ++y) {
        for (int32_t x = kSpeck.x - 1; x <= kSpeck.x + 1; ++x) {
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = 20;
        }
    }
    return picture;
}

class DustDialogTest : public testing::Test {
 protected:
    explicit DustDialogTest(const test::TestPicture& picture = MakePicture()) : preview(picture) {
        SetMainAccelerators(nullptr);
        CurrentFrame().dustMode = 1;
    }
    void Run(const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 500, 700);  // beside the preview
            act(dialog);
            if (IsWindow(dialog)) test::Click(GetDlgItem(dialog, IDOK));
        });
        RunDustScratchDialog(preview.Window());
    }
    static void TypeValue(HWND dialog, int field, const char* text) {
        FocusItemAndSelect(dialog, field);
        test::Type(GetDlgItem(dialog, field), text);
    }
    int ShownLevel(POINT point) const { return GetRValue(preview.ColorAt(point)); }
    static const DustSettings& DustSetAt(size_t index) { return CurrentFrame().dustSets[index]; }

    const test::PreviewWindow preview;
};

TEST_F(DustDialogTest, ShowsWhatItFindsAndWhatItCorrects) {
    Run([&](HWND dialog) {
        for (const int control : {kSuggest, kMaskTool})
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, control)));
        test::Click(GetDlgItem(dialog, kReadPicture));
        for (const int control : {kSuggest, kMaskTool})
            EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, control)));
        TypeValue(dialog, kDefectSize, "6");
        TypeValue(dialog, kDetection, "50");
        test::Click(GetDlgItem(dialog, kCorrected));
        EXPECT_NEAR(ShownLevel(kSpeck), 160, 2);
        test::Click(GetDlgItem(dialog, kUncorrected));
        EXPECT_NEAR(ShownLevel(kSpeck), 20, 2);
        test::Click(GetDlgItem(dialog, kMarked));
        EXPECT_GT(ShownLevel(kSpeck), 90);
        test::Click(GetDlgItem(dialog, kSuggest));
        EXPECT_NE(DustSetAt(0).detection, 50);
    });
    // The preview is back.
    EXPECT_NEAR(ShownLevel({20, 20}), 160, 2);
}

TEST_F(DustDialogTest, ProposesTheSameValuesWhereverOneLooks) {
    constexpr int kNavigator = 1047;
    MoveWindow(PreviewItem(), 10, 10, 100, 80);
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        test::Click(GetDlgItem(dialog, kSuggest));
        const DustSettings proposed = DustSetAt(0);
        EXPECT_NEAR(ShownLevel({98, 78}), 160, 2);
        const HWND small = GetDlgItem(dialog, kNavigator);
        RECT area;
        GetClientRect(small, &area);
        const RECT picture = FitPictureInRect({300, 200}, area);
        const POINT corner{picture.right - 3, picture.bottom - 3};
        POINT cursor = corner;
        ClientToScreen(small, &cursor);
        test::Script({{cursor, {VK_LBUTTON}}, {cursor}});
        test::Press(small, corner);
        EXPECT_GT(std::abs(ShownLevel({98, 78}) - 160), 20) << "the rough corner";
        test::Click(GetDlgItem(dialog, kSuggest));
        EXPECT_EQ(DustSetAt(0), proposed);
    });
}

TEST_F(DustDialogTest, SaysWhatItsMarksMeanOnDarkDesktopsToo) {
    constexpr int kLegend = 435;
    test::UseDarkDesktop(true);
    Run([&](HWND dialog) {
        const HWND legend = GetDlgItem(dialog, kLegend);
        RECT area;
        GetClientRect(legend, &area);
        int brightest = 0;
        for (int x = area.bottom / 2; x < area.right; ++x)
            brightest =
                std::max<int>(brightest, GetGValue(test::PixelOf(legend, {x, area.bottom / 4})));
        EXPECT_GT(brightest, 150);
    });
    test::UseDarkDesktop(false);
}

// Window managers let people do that while a dialog is open.
TEST_F(DustDialogTest, FollowsTheSizeOfTheMainWindow) {
    MoveWindow(PreviewItem(), 10, 10, 100, 80);
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        EXPECT_NEAR(ShownLevel({50, 40}), 20, 2);  // the middle of the picture
        MoveWindow(PreviewItem(), 10, 10, 300, 200);
        test::Click(GetDlgItem(dialog, kUncorrected));
        EXPECT_NEAR(ShownLevel({50, 40}), 160, 2);
        EXPECT_NEAR(ShownLevel(kSpeck), 20, 2);
    });
}

TEST_F(DustDialogTest, PromisesNoCorrectionThatUnprocessedImagesDontGet) {
    CurrentFrame().bitsPerChannel = 16;
    CurrentFrame().hdrOutput = 1;
    CurrentFrame().dustSets[0].defectSize = 6;
    CurrentFrame().dustSets[0].detection = 50;
    for (ToneChannelBlock& block : CurrentFrame().toneBlocks) block.outputs[3] = 200;
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        test::Click(GetDlgItem(dialog, kCorrected));
        EXPECT_NEAR(ShownLevel(kSpeck), 20, 2);
        EXPECT_NEAR(ShownLevel({20, 20}), 160, 2) << "without its tones";
    });
}

TEST_F(DustDialogTest, KeepsTheValuesOfEachSet) {
    Run([&](HWND dialog) {
        TypeValue(dialog, kDetection, "11");
        for (const char* value : {"22", "33", "44"}) {
            test::Click(GetDlgItem(dialog, kNewSet));
            TypeValue(dialog, kDetection, value);
        }
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kNewSet)));
        test::Click(GetDlgItem(dialog, kMoveLeft));
        test::Click(GetDlgItem(dialog, kDeleteSet));  // the one with 44
        EXPECT_EQ(GetItemText(dialog, kDetection), "33");
        test::Click(GetDlgItem(dialog, kMoveLeft));
        test::Click(GetDlgItem(dialog, kMoveLeft));
        test::Click(GetDlgItem(dialog, kResetSet));
    });
    ASSERT_EQ(CurrentFrame().dustSetCount, 3);
    EXPECT_EQ(DustSetAt(0).detection, 25);
    EXPECT_EQ(DustSetAt(1).detection, 11);
    EXPECT_EQ(DustSetAt(2).detection, 22);
}

TEST_F(DustDialogTest, AlwaysRemovesInOneWay) {
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kGeneral));
        EXPECT_TRUE(DustSetAt(0).generalRemoval);
        test::Click(GetDlgItem(dialog, kExpert));
        test::Click(GetDlgItem(dialog, kGeneral));
        EXPECT_FALSE(DustSetAt(0).generalRemoval);
        EXPECT_TRUE(DustSetAt(0).scratchRemoval);
        test::Click(GetDlgItem(dialog, kExpert));  // hides the scratches
        EXPECT_TRUE(DustSetAt(0).generalRemoval);
        test::Click(GetDlgItem(dialog, kExpert));
        test::Click(GetDlgItem(dialog, kGeneral));
        TypeValue(dialog, kLength, "0");
        EXPECT_EQ(DustSetAt(0).scratchLength, 5);
        test::Click(GetDlgItem(dialog, kScratches));
        EXPECT_TRUE(DustSetAt(0).generalRemoval);
        test::Click(GetDlgItem(dialog, kScratches));  // both
        test::Click(GetDlgItem(dialog, kExpert));
        test::Click(GetDlgItem(dialog, kGeneral));
        EXPECT_TRUE(DustSetAt(0).generalRemoval) << "hidden scratches aren't removed";
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(dialog, kInfrared)));
    });
}

// A press on the preview draws on the mask of the level, and Undo brings its shape back.
TEST_F(DustDialogTest, DrawsOnTheMaskOfASet) {
    const SelectionMask mask{Region(RECT{10, 10, 60, 60}), {0, 0, 300, 200}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 128, "Sky", mask));
    StoreText(CurrentFrame().dustSets[0].maskName, "Sky");
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        std::vector<test::Input> script;
        for (POINT point : {POINT{100, 100}, {160, 100}, {160, 150}, {100, 150}}) {
            ClientToScreen(PreviewItem(), &point);
            for (int i = 0; i < 8; ++i) script.push_back({point, {VK_LBUTTON}});
        }
        script.push_back({script.back().cursor});
        test::Script(script);
        test::Press(PreviewItem(), {100, 100});
        const Region drawn = ReadMaskRegion(kMaskType, "Sky")->region;
        EXPECT_TRUE(drawn.Contains(20, 20));
        EXPECT_TRUE(drawn.Contains(130, 120));
        SendMessage(dialog, WM_COMMAND, 40001);
        EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky"), mask);
        SendMessage(dialog, WM_COMMAND, 40001);
        EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky")->region, drawn);
    });
}

TEST_F(DustDialogTest, KeepsAMaskThatIsGone) {
    StoreText(CurrentFrame().dustSets[0].maskName, "Sky");
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        EXPECT_EQ(GetItemText(dialog, kMasks), "Sky");
        EXPECT_EQ(SendDlgItemMessage(dialog, kMasks, CB_GETCOUNT), 7);  // it stands there once
    });
    EXPECT_EQ(LoadText(DustSetAt(0).maskName), "Sky");
}

TEST_F(DustDialogTest, CancelBringsFrameAndMasksBack) {
    const SelectionMask mask{Region(RECT{10, 10, 60, 60}), {0, 0, 300, 200}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 128, "Sky", mask));
    StoreText(CurrentFrame().dustSets[0].maskName, "Sky");
    const FrameSettings before = CurrentFrame();
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        test::Click(GetDlgItem(dialog, kNewSet));
        TypeValue(dialog, kDetection, "90");
        InvertNamedMask(kMaskType, "Sky");
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_EQ(CurrentFrame(), before);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky"), mask);
}

// A scan whose infrared channel is dark at the speck only.
test::TestPicture MakeScan() {
    test::TestPicture scan = MakePicture();
    scan.infrared.assign(size_t{1} * scan.width * scan.height, 60000);
    for (int32_t y = kSpeck.y - 1; y <= kSpeck.y + 1; ++y) {
        for (int32_t x = kSpeck.x - 1; x <= kSpeck.x + 1; ++x) {
            scan.infrared[size_t{1} * y * scan.width + x] = 900;
        }
    }
    return scan;
}

class ScanDustDialogTest : public DustDialogTest {
 protected:
    ScanDustDialogTest() : DustDialogTest(MakeScan()) { CurrentFrame().dustMode = 5; }
};

TEST_F(ScanDustDialogTest, ShowsTheInfraredChannelWhileShiftAndCtrlAreDown) {
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kReadPicture));
        test::Click(GetDlgItem(dialog, kUncorrected));
        const auto hold = [&](const std::vector<int>& keys, POINT place) {
            ClientToScreen(PreviewItem(), &place);
            test::MoveCursor(place);
            test::KeysDown(keys);
            SendMessage(dialog, WM_TIMER, kCursorTimer);
        };
        hold({VK_SHIFT, VK_CONTROL}, {20, 20});
        EXPECT_GT(ShownLevel({20, 20}), 200);
        EXPECT_LT(ShownLevel(kSpeck), 100);
        test::Click(GetDlgItem(dialog, kUncorrected));
        EXPECT_GT(ShownLevel({20, 20}), 200) << "until the keys are up";
        hold({}, {20, 20});
        EXPECT_NEAR(ShownLevel({20, 20}), 160, 2);
        hold({VK_SHIFT, VK_CONTROL}, {-50, 20});
        EXPECT_NEAR(ShownLevel({20, 20}), 160, 2) << "the mouse is elsewhere";
        hold({}, {20, 20});
    });
}

}  // namespace
}  // namespace qm
