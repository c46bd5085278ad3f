#include "windows/retouch/cloning_dialog.h"

#include <gtest/gtest.h>

#include "engine/frames/cloning_record.h"
#include "support/windows/preview_window.h"
#include "windows/kit/dialog_items.h"

namespace qm {
namespace {

constexpr int kBrushPicture = 1640, kWidth = 1644, kHeight = 1645, kLinked = 1355;
constexpr int kCounter = 1377, kUndo = 1646;
constexpr POINT kStain{100, 60}, kClean{200, 60};

test::TestPicture MakeStain() {
    test::TestPicture picture(300, 120, 3, 8);
    for (int32_t y = 0; y < 120; ++y) {
        for (int32_t x = 0; x < 300; ++x) {
            const bool isStain = std::abs(x - kStain.x) < 4 && std::abs(y - kStain.y) < 4;
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = isStain ? 20 : 180;
        }
    }
    return picture;
}

class CloningDialogTest : public testing::Test {
 protected:
    CloningDialogTest() : preview(MakeStain()) {
        SetMainAccelerators(nullptr);
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    }
    ~CloningDialogTest() override { gSessionFile.Close(); }

    void Run(const std::function<void(HWND)>& act, int end = IDOK) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 400, 500);  // beside the preview
            act(dialog);
            test::Click(GetDlgItem(dialog, end));
        });
        RunPixelCloningDialog(preview.Window());
    }
    static void ChooseSource(POINT point) {
        test::KeysDown({VK_MENU, VK_CONTROL});
        test::Click(PreviewItem(), point);
        test::KeysDown({});
    }
    static void Paint(POINT point) {
        test::Press(PreviewItem(), point);
        test::Move(PreviewItem(), {point.x + 20, point.y});
        test::Release(PreviewItem(), {point.x + 20, point.y});
    }
    int LevelAt(POINT point) const { return GetRValue(preview.ColorAt(point)); }

    const test::PreviewWindow preview;
    test::TempFolder folder;
};

TEST_F(CloningDialogTest, PaintsWithPixelsFromElsewhere) {
    Run([&](HWND dialog) {
        FocusItemAndSelect(dialog, kWidth);
        test::Type(GetDlgItem(dialog, kWidth), "0.1");
        EXPECT_EQ(GetItemText(dialog, kHeight), "0.10");
        test::AnswerMenu(9);  // flat
        test::Click(GetDlgItem(dialog, kBrushPicture));
        Paint(kStain);
        EXPECT_NEAR(LevelAt(kStain), 20, 1) << "there is no source";
        EXPECT_EQ(GetItemText(dialog, kCounter), "0");

        ChooseSource(kClean);
        Paint(kStain);
        EXPECT_NEAR(LevelAt(kStain), 180, 3);
        EXPECT_EQ(GetItemText(dialog, kCounter), "1");
        test::Click(GetDlgItem(dialog, kUndo));
        EXPECT_NEAR(LevelAt(kStain), 20, 1);
        Paint(kStain);  // the way to the source has stayed
        EXPECT_NEAR(LevelAt(kStain), 180, 3);
    });
    EXPECT_NEAR(LevelAt(kStain), 180, 3);
    const auto cloning = LoadCloning(CurrentFrame());
    ASSERT_TRUE(cloning);
    EXPECT_EQ(cloning->strokes.size(), 1u);

    const FrameSettings retouched = CurrentFrame();
    const auto undo = [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kCounter), "1");
        test::Click(GetDlgItem(dialog, kUndo));
        EXPECT_NEAR(LevelAt(kStain), 20, 1);
    };
    Run(undo, IDCANCEL);
    EXPECT_EQ(CurrentFrame(), retouched) << "Cancel keeps what was there before";
    EXPECT_NEAR(LevelAt(kStain), 180, 3);
}

TEST_F(CloningDialogTest, SaysWhenStrokesCantBeStored) {
    Run([&](HWND dialog) {
        ChooseSource(kClean);
        Paint(kStain);
        gSessionFile.Close();
        test::AnswerAlert(IDOK);
        test::Click(GetDlgItem(dialog, IDOK));
        EXPECT_TRUE(IsWindow(dialog));
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    });
    EXPECT_TRUE(LoadCloning(CurrentFrame()));
}

}  // namespace
}  // namespace qm
