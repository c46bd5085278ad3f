/*
 * Tests the list and button with which selection masks are drawn, moved, inverted, deleted and
 * chosen on the preview. MaskChoice keeps no name of its own here: it reads and sets the fixture's
 * name through callbacks and reports changes through others, which the fixture counts. Mouse
 * movements are scripted before the command that follows them, and so are answers to prompts,
 * menus and alerts. The masks themselves are read back from the stores.
 */
#include "windows/frames/mask_choice.h"

#include <gtest/gtest.h>

#include "engine/frames/mask_backup.h"
#include "engine/frames/selection_masks.h"
#include "platform/controls.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {
namespace {

constexpr int kList = 1031, kButton = 1333;
// Entries of the list.
constexpr int kNoMask = 1, kNewMask = 2, kInvert = 3, kMove = 4, kDelete = 5, kFirstStored = 7;

// Joins a real preview of 300 by 200 pixels to a small dialog, which is placed to the right of it
// so that it does not cover the picture.
class MaskChoiceTest : public testing::Test {
 protected:
    MaskChoiceTest() : preview(test::TestPicture(300, 200, 3, 8)) {
        static const int kTemplate = test::AddTemplate(
            "dialog 90121 \"Masks\"\n  combo 1031 ownerdraw w=150\n  button 1333 \"\" w=30\n");
        dialog = CreateDialogParam(kTemplate, nullptr, nullptr);
        MoveWindow(dialog, 400, 0, 200, 100);
        ShowWindow(dialog, SW_SHOW);
        // The callbacks capture this, so name, tool and the counters must stay where they are
        // while masks is in use.
        masks.Attach(dialog, kList, kButton,
                     {.name = [this] { return name; },
                      .setName = [this](const std::string& chosen) { name = chosen; },
                      .tool = &tool,
                      .beforeChange = [this] { ++undoPoints; },
                      .changed = [this] { ++changes; },
                      .masksInUse = [] { return RecordsInUse{.ids = {1}}; }});
    }
    ~MaskChoiceTest() override { DestroyWindow(dialog); }

    void Choose(int entry) {
        ComboSelect(dialog, kList, entry);
        // The handler is called directly with the notification that a choice by hand would send.
        masks.HandleCommand(kList, CBN_SELCHANGE);
    }
    bool IsGreyed(int entry) {
        return (ComboGetItemData(dialog, kList, entry) & kComboGreyedBit) != 0;
    }
    // The mouse rests first; then the button is down along the way. `held`: before all that the
    // button is down for so many looks at it.
    static void Drag(const std::vector<POINT>& way, size_t held = 0) {
        // Looks with the button down before the mouse rests, for the press that outlasts a click.
        std::vector<test::Input> script(held, {{}, {VK_LBUTTON}});
        const auto add = [&](POINT point, const std::vector<int>& keys) {
            ClientToScreen(PreviewItem(), &point);
            // Each point is repeated for 12 looks, so that none is missed. A way of four points
            // gives 12 at rest, 48 with the button down and one for the release, 61 in all.
            for (int i = 0; i < 12; ++i) script.push_back({point, keys});
        };
        add(way[0], {});
        for (const POINT point : way) add(point, {VK_LBUTTON});
        script.push_back({script.back().cursor});
        test::Script(script);
    }
    static void AcceptName() {
        test::WhenModal([](HWND prompt) { test::Click(GetDlgItem(prompt, IDOK)); });
    }

    const test::PreviewWindow preview;
    HWND dialog;
    MaskChoice masks;
    std::string name;
    uint8_t tool = 1;
    int undoPoints = 0;
    int changes = 0;
};

TEST_F(MaskChoiceTest, TellsWhenAChangeIsLost) {
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 1, "left", {Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}}));
    name = "left";
    masks.Show();
    // With the store closed the inverted mask cannot be written, which is the failure that the
    // alert has to report.
    gPreferenceFile.Close();
    test::AnswerAlert(IDOK);
    Choose(kInvert);
    EXPECT_EQ(test::LastAlert(), "The mask could not be saved.");
}

TEST_F(MaskChoiceTest, DrawsInvertsMovesAndChoosesMasks) {
    EXPECT_TRUE(IsGreyed(kInvert) && IsGreyed(kMove) && IsGreyed(kDelete));
    // A greyed entry can still be selected in the list; the handler must go back to kNoMask and
    // set no undo point.
    Choose(kInvert);
    EXPECT_EQ(ComboGetSelection(dialog, kList), kNoMask);
    EXPECT_EQ(undoPoints, 0);

    AcceptName();
    Drag({{50, 50}, {100, 50}, {100, 100}, {50, 100}});
    Choose(kNewMask);
    EXPECT_EQ(name, "Mask_1");
    EXPECT_EQ(ComboGetSelectedText(dialog, kList), "Mask_1");
    EXPECT_FALSE(IsGreyed(kInvert) || IsGreyed(kMove) || IsGreyed(kDelete));
    // The rectangle around the drawn corners, in pixels of the preview.
    EXPECT_EQ(GetMaskRectInPreview(kMaskType, name), (RECT{50, 50, 100, 100}));

    Drag({{70, 70}, {80, 75}, {90, 80}});
    Choose(kMove);
    // Only start and end of the drag count: from (70, 70) to (90, 80) moves the mask by 20 and 10.
    EXPECT_EQ(GetMaskRectInPreview(kMaskType, name), (RECT{70, 60, 120, 110}));
    Choose(kInvert);
    // Inverted, the mask reaches the edges of the picture, so its rectangle is the whole 300 by
    // 200.
    EXPECT_EQ(GetMaskRectInPreview(kMaskType, name), (RECT{0, 0, 300, 200}));
    // Drawing, moving and inverting make three; the refused choice at the start adds nothing.
    EXPECT_EQ(changes, 3);
    EXPECT_EQ(undoPoints, 3);

    Choose(kNoMask);
    EXPECT_EQ(name, "");
    Choose(kFirstStored);
    EXPECT_EQ(name, "Mask_1");
}

TEST_F(MaskChoiceTest, APressElsewhereOrAnEmptyDragKeepsTheMask) {
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "old", {Region(RECT{0, 0, 9, 9}), {0, 0, 99, 99}}));
    name = "old";
    // A way of one pixel encloses nothing, so no mask may replace the old one.
    Drag({{50, 50}, {51, 51}});
    masks.HandleCommand(kButton, BN_CLICKED);
    EXPECT_EQ(name, "old");
    // This way starts at x = 350, beyond the picture's width of 300.
    Drag({{350, 50}, {450, 50}, {450, 100}});
    masks.HandleCommand(kButton, BN_CLICKED);
    EXPECT_EQ(name, "old");
    EXPECT_EQ(CountResources(gPreferenceFile, kMaskType), 1);
    // Without a name the correction would change the whole picture.
    name = "gone";
    masks.Show();
    EXPECT_EQ(name, "gone");
    EXPECT_EQ(ComboGetSelectedText(dialog, kList), "gone");
}

TEST_F(MaskChoiceTest, AHeldButtonOffersTheTools) {
    AcceptName();
    test::AnswerMenu(3);
    // The 60 looks with the button down open the menu of tools, whose third entry is answered. The
    // drag that follows is already drawn with that tool.
    Drag({{150, 100}, {180, 100}}, 60);
    masks.HandleCommand(kButton, BN_CLICKED);
    EXPECT_EQ(tool, 3);
    // The stroke from x = 150 to 180 at y = 100 gains 4 pixels on each side.
    EXPECT_EQ(GetMaskRectInPreview(kMaskType, name), (RECT{146, 96, 184, 104}));
}

TEST_F(MaskChoiceTest, KeepsTheMarksOfRedEyesWhenNothingIsDrawn) {
    const test::TempFolder folder;
    ASSERT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    ASSERT_TRUE(
        WriteMaskRecord(kRedEyeType, 1, "Red_Eye.1", {Region(RECT{0, 0, 9, 9}), {0, 0, 99, 99}}));
    name = "Red_Eye.1";
    // Attached a second time for marks of red eyes, which lie in the session file and not in the
    // preferences. The callbacks for undo and changes are left out here.
    masks.Attach(dialog, kList, kButton,
                 {.type = kRedEyeType,
                  .name = [this] { return name; },
                  .setName = [this](const std::string& chosen) { name = chosen; },
                  .tool = &tool});
    Drag({{50, 50}, {51, 51}});
    Choose(kNewMask);
    EXPECT_EQ(name, "Red_Eye.1");
    EXPECT_EQ(CountResources(gSessionFile, kRedEyeType), 1);
    // Closed before the temporary folder that holds the file goes.
    gSessionFile.Close();
}

TEST(MaskBackup, MakesTheStoredMasksWhatTheyWere) {
    const test::DataHome home;
    ASSERT_TRUE(OpenPreferenceFile());
    const SelectionMask left{Region(RECT{0, 0, 9, 9}), {0, 0, 99, 99}};
    const SelectionMask right{Region(RECT{50, 0, 99, 99}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "left", left));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 2, "right", right));
    // Takes its copy here, after both masks are stored and before the three kinds of change: one
    // altered, one deleted, one added.
    const MaskBackup backup(kMaskType);
    ASSERT_TRUE(InvertNamedMask(kMaskType, "left"));
    ASSERT_TRUE(DeleteNamedMask(kMaskType, "right"));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 3, "new", left));
    ASSERT_TRUE(backup.Restore());
    EXPECT_EQ(ReadMaskRegion(kMaskType, "left"), left);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "right"), right);
    // Restoring also removes what was added since, and does not just write the old masks back.
    EXPECT_FALSE(FindMaskIdByName(kMaskType, "new"));
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm
