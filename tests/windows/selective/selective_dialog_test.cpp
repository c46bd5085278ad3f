/*
 * Drives the selective colour dialog as a person would, with clicks, typed text, keys and menus,
 * and checks the outcome in CurrentFrame(), in stored masks and presets and in the colours of a
 * preview window. The preview holds a strip of coloured patches, so that a place on it stands for
 * a known hue. Since the dialog is modal, a test first hands over its steps as a callback and then
 * starts the dialog, which runs them. Checks made after that see what OK or Cancel left behind.
 * Frame, mask records and preference file are shared state that lives outside the fixture.
 */
#include "windows/selective/selective_dialog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "dialogs/delete_resources.h"
#include "dialogs/selective_color.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/math/hls_color.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "engine/selective/color_presets.h"
#include "engine/selective/color_ranges.h"
#include "engine/settings/original_kind.h"
#include "platform/controls.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
using namespace dialogs::selective_color;
namespace {

constexpr int kPatch = 20;
constexpr int kInvertMask = 3, kDeleteMasks = 5;  // entries of the list of masks

// A square in each of the twelve colours, then greys.
test::TestPicture MakePatches() {
    // Fourteen patches of 20 pixels make a width of 280; patches 12 and 13 are the greys.
    test::TestPicture picture(kPatch * 14, 128, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            const int patch = x / kPatch;
            // At x = 85 the patch is 4, so the hue is 4 / 12, a third of the circle, which is
            // green. From x = 240 on the saturation is 0 and the hue no longer matters.
            const RgbColor color = HlsToRgb({patch / 12.0, 0.5, patch < kColorRanges ? 0.6 : 0.0});
            picture.At(x, y, 0) = static_cast<uint16_t>(color.red * 255);
            picture.At(x, y, 1) = static_cast<uint16_t>(color.green * 255);
            picture.At(x, y, 2) = static_cast<uint16_t>(color.blue * 255);
        }
    }
    return picture;
}
// The middle of a patch, away from its borders: range 4 gives x = 4 * 20 + 10 = 90. The point
// serves both for clicks and for ColorAt(), which counts on a preview that shows the picture
// unscaled.
POINT PatchPlace(int range) { return {range * kPatch + kPatch / 2, 60}; }

class SelectiveDialogTest : public testing::Test {
 protected:
    SelectiveDialogTest() : preview(MakePatches()) {
        SetMainAccelerators(nullptr);
        WritableGeneralSettings().internalShowCM6ETs = 1;
    }
    // The steps have to be registered before the dialog starts, because the call that runs it
    // returns only when the dialog is closed. An ASSERT that fails inside act leaves just that
    // lambda, so OK is still clicked and the run ends.
    void Run(const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 500, 700);  // beside the preview
            act(dialog);
            // A test that wants Cancel clicks it inside act; the window is gone by then, and there
            // is no OK left to click.
            if (IsWindow(dialog)) test::ClickItem(dialog, IDOK);
        });
        RunSelectiveColorDialog(preview.Window());
    }
    const test::PreviewWindow preview;
};

TEST_F(SelectiveDialogTest, AClickOnThePreviewPicksTheColoursRow) {
    Run([&](HWND dialog) {
        test::ClickItem(dialog, kTwelveForm);
        for (int range = 0; range < kColorRanges; ++range) {
            test::Click(PreviewItem(), PatchPlace(range));
            // The focus tells which field the click has picked, so the test types there without
            // working out the field itself.
            const int field = GetDlgCtrlID(GetFocus());
            test::TypeInto(dialog, field, "7");
            // A row of this table has six values, so range 3 is checked at index 18, the first
            // value of its row.
            EXPECT_EQ(CurrentFrame().twelveColorTable[range * 6], 7) << range;
        }
    });
}

TEST_F(SelectiveDialogTest, ShiftAndAClickOnThePreviewAddAColour) {
    Run([&](HWND dialog) {
        test::Click(PreviewItem(), PatchPlace(0));
        // Patch 4 is green. With Shift the click must add to the selection of red from patch 0
        // instead of replacing it.
        test::Click(PreviewItem(), PatchPlace(4), VK_LBUTTON, MK_SHIFT);
        // The focus may come only when the button is up again.
        FocusItemAndSelect(dialog, kFirstField + kGreen * kColorComponents + 1);
        EXPECT_TRUE(IsItemChecked(dialog, kFirstCheck + kRed));
        EXPECT_TRUE(IsItemChecked(dialog, kFirstCheck + kGreen));
    });
}

TEST_F(SelectiveDialogTest, ChangesOneColourAndLeavesGreys) {
    // Taken before the dialog opens, as the reference for the comparisons. Patch 6, at hue 6 / 12,
    // lies opposite to red.
    const COLORREF grey = preview.ColorAt(PatchPlace(12)), red = preview.ColorAt(PatchPlace(0)),
                   cyan = preview.ColorAt(PatchPlace(6));
    Run([&](HWND dialog) {
        // The comma is read as a decimal sign and -12.6 is rounded to -13; cutting off the
        // fraction would give -12.
        test::TypeInto(dialog, kFirstField + kCyan, "-12,6");
        EXPECT_EQ(CurrentFrame().sixColorTable[kCyan], -13);
        test::TypeInto(dialog, kFirstField + kCyan, "60");
        // More cyan in the red row takes red light out of the red patch. The margin of 10 keeps a
        // mere rounding difference from passing as the effect, while grey and cyan have to match
        // exactly.
        EXPECT_LT(GetRValue(preview.ColorAt(PatchPlace(0))), GetRValue(red) - 10);
        EXPECT_EQ(preview.ColorAt(PatchPlace(12)), grey);
        EXPECT_EQ(preview.ColorAt(PatchPlace(6)), cyan);
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(preview.ColorAt(PatchPlace(0)), red);
    });
}

TEST_F(SelectiveDialogTest, BarsAndWheelChangeTheSelectedColours) {
    Run([&](HWND dialog) {
        const HWND bar = GetDlgItem(dialog, kLightnessBar);
        test::Press(bar, {5, 100});
        test::Release(bar, {5, 100});
        // The timer still runs after the release. Firing it by hand spares the test a real wait.
        EXPECT_TRUE(test::IsTimerRunning(dialog, kStepTimer));
        test::FireTimer(dialog, kStepTimer);  // it sees that the button is up
        EXPECT_GE(CurrentFrame().sixColorTable[kRed], 1);
        // A step in lightness has to move both components alike, or the bar would tint the colour.
        EXPECT_EQ(CurrentFrame().sixColorTable[kRed], CurrentFrame().sixColorTable[kCyan]);

        test::ClickItem(dialog, kReset);
        const HWND wheel = GetDlgItem(dialog, kWheel);
        RECT area;
        GetClientRect(wheel, &area);
        const POINT centre{area.right / 2, area.bottom / 2};
        test::Press(wheel, centre);
        test::Move(wheel, {area.right - 20, centre.y});
        EXPECT_GT(CurrentFrame().sixColorTable[kRed], 20);
        test::Release(wheel, {area.right - 20, centre.y});
        // One undo has to take back the whole drag and return to the 0 that Reset left, although
        // press and move were separate messages.
        test::Key(wheel, 'Z', MK_CONTROL);
        EXPECT_EQ(CurrentFrame().sixColorTable[kRed], 0);
    });
}

// Every layer gets a value of its own, and keeps it whatever is done to the others.
TEST_F(SelectiveDialogTest, LayersKeepTheirTablesInAnyOrderOfSteps) {
    // The frame starts with a named mask, so that the comparisons at the end also cover the mask's
    // name and record and not just the tables.
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 1, "left", {Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}}));
    StoreText(CurrentFrame().maskName, "left");
    const FrameSettings before = CurrentFrame();
    const auto mask = ReadMaskRegion(kMaskType, "left");
    // The fixed seed gives the same steps in each run, so the step number in a failure message
    // leads back to the same action.
    std::mt19937 random(21);
    test::WhenModal([&](HWND dialog) {
        MoveWindow(dialog, 400, 0, 500, 700);
        std::vector<int> values{0};  // one for each layer, in the first field of either form
        size_t current = 0;
        bool isTyping = false;  // what is typed in one go is one step for undo
        // The model of undo is one level deep: it holds the state before the last step, and
        // undoing swaps it with the present one, so a second undo works as redo.
        std::vector<int> undoValues{0};
        size_t undoCurrent = 0;
        const auto keep = [&] { undoValues = values, undoCurrent = current, isTyping = false; };
        for (int step = 0; step < 150; ++step) {
            // Standing at the start of a round, these three checks judge the step that was made in
            // the round before.
            ASSERT_EQ(CountTabs(dialog, kTabs), int(values.size())) << step;
            ASSERT_EQ(SelectedTab(dialog, kTabs), int(current)) << step;
            ASSERT_EQ(GetDlgItemInt(dialog, kFirstField), values[current]) << step;
            // Both 6 and 7 fall to typing, which makes it twice as likely as another action. Where
            // an action does not apply, the break leaves dialog and model untouched.
            switch (random() % 8) {
                case 0:
                    if (values.size() == kMaximumColorLayers) break;
                    keep();
                    test::ClickItem(dialog, kAddLayer);
                    values.push_back(0);
                    current = values.size() - 1;
                    break;
                case 1:
                    if (values.size() < 2) break;
                    keep();
                    test::ClickItem(dialog, kDeleteLayer);
                    values.erase(values.begin() + ptrdiff_t(current));
                    // With values {3, 7, 9} and the last layer selected, {3, 7} remain and the
                    // selection falls from 2 to 1. With the first one selected it stays 0, which
                    // is now the layer that holds 7.
                    current = std::min(current, values.size() - 1);
                    break;
                case 2:
                    if (current == 0) break;
                    keep();
                    test::ClickItem(dialog, kMoveLeft);
                    std::swap(values[current], values[current - 1]);
                    --current;
                    break;
                case 3:
                    if (current + 1 == values.size()) break;
                    keep();
                    test::ClickItem(dialog, kMoveRight);
                    std::swap(values[current], values[current + 1]);
                    ++current;
                    break;
                case 4:
                    test::Key(GetDlgItem(dialog, kFirstField), 'Z', MK_CONTROL);
                    std::swap(values, undoValues);
                    // The selected tab belongs to the saved state, so undoing can also switch to
                    // another layer.
                    std::swap(current, undoCurrent);
                    isTyping = false;
                    break;
                case 5: {
                    const size_t chosen = random() % values.size();
                    test::ClickTab(dialog, kTabs, static_cast<int>(chosen));
                    // Choosing a tab is no undo step, so keep() isn't called. Leaving a layer does
                    // end the typing there, and what is typed next is a new step; a click on the
                    // tab already selected lets the typing go on.
                    if (chosen != std::exchange(current, chosen)) isTyping = false;
                    break;
                }
                default:
                    if (!isTyping) keep();
                    // This has to follow keep(), which clears the flag.
                    isTyping = true;
                    // The values run from 1 to 150, so no two typed ones are equal and none is the
                    // 0 of a new layer; a mix-up between layers shows at once.
                    values[current] = step + 1;
                    test::TypeInto(dialog, kFirstField, std::to_string(step + 1).c_str());
                    break;
            }
        }
        test::ClickItem(dialog, IDCANCEL);
    });
    RunSelectiveColorDialog(preview.Window());
    EXPECT_EQ(CurrentFrame(), before);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "left"), mask);
}

TEST_F(SelectiveDialogTest, CancelBringsMasksBack) {
    const SelectionMask left{Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "left", left));
    test::WhenModal([&](HWND dialog) {
        test::ChooseEntry(dialog, kMasks, "left");
        EXPECT_EQ(LoadText(CurrentFrame().maskName), "left");
        test::ChooseEntry(dialog, kMasks, kInvertMask);
        // (70, 70) lies outside the region of 50 by 50, so it is in the mask only after the
        // inversion. The record changes while the dialog is still open, which gives Cancel
        // something to bring back.
        EXPECT_TRUE(ReadMaskRegion(kMaskType, "left")->region.Contains(70, 70));
        test::ClickItem(dialog, IDCANCEL);
    });
    RunSelectiveColorDialog(preview.Window());
    EXPECT_EQ(ReadMaskRegion(kMaskType, "left"), left);
    EXPECT_EQ(LoadText(CurrentFrame().maskName), "");
}

TEST_F(SelectiveDialogTest, LeavesMasksOfOtherPicturesAsTheyAre) {
    const SelectionMask left{Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", left));
    // Saving this copy under the name of another picture makes that picture a user of Mask_1, too.
    // The block below ends before the dialog runs, so the object for that file is gone by then.
    FrameSettings frame = CurrentFrame();
    frame.colorLayerCount = 1;
    StoreText(frame.colorLayers[0].maskName, "Mask_1");
    {
        ResourceFile other;
        ASSERT_TRUE(other.Open(*CreatePrefsFolder() + "QM (other.tif).prf"));
        ASSERT_TRUE(SaveFrameList({frame}, other, GetFrameListType({})));
    }
    const test::AlertList alerts;
    Run([&](HWND dialog) {
        // The list for deleting is modal as well, so its steps have to wait ready before the entry
        // that opens it is chosen.
        test::WhenModal([](HWND list) {
            test::Key(GetDlgItem(list, dialogs::delete_resources::kList), 'A', MK_CONTROL);
            test::ClickItem(list, dialogs::delete_resources::kDelete);
            test::Key(list, 'W', MK_CONTROL);
        });
        test::ChooseEntry(dialog, kMasks, kDeleteMasks);
        // Choosing the mask by name works because the deletion did not remove it.
        test::ChooseEntry(dialog, kMasks, "Mask_1");
        test::ChooseEntry(dialog, kMasks, kInvertMask);
    });
    EXPECT_EQ(alerts.texts.size(), 1U);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Mask_1"), left);
    const std::string own = LoadText(CurrentFrame().colorLayers[0].maskName);
    // The inversion went into a copy with a name of its own, and the layer now points to that
    // copy.
    EXPECT_EQ(own, "Mask_1+");
    EXPECT_TRUE(ReadMaskRegion(kMaskType, own)->region.Contains(70, 70));
}

TEST_F(SelectiveDialogTest, UsesPresetsOfTablesAndRows) {
    ASSERT_TRUE(InstallColorPresets(gPreferenceFile));
    Run([&](HWND dialog) {
        // Queued before the click, since the menu would otherwise wait for a person.
        test::AnswerMenu(1);  // "brighter" is the first of red
        test::ClickItem(dialog, kFirstPatch);
        EXPECT_EQ(CurrentFrame().sixColorTable[kRed], -25);
        EXPECT_EQ(CurrentFrame().sixColorTable[kCyan], -42);

        test::WhenModal([](HWND prompt) { test::ClickItem(prompt, IDOK); });
        test::ChooseEntry(dialog, kPresets, "Save...");
        EXPECT_EQ(GetItemText(dialog, kPresets), "Correction_128");
        test::ClickItem(dialog, kReset);
        // After Reset the table no longer fits the saved preset, so the list has to stop showing
        // its name.
        EXPECT_EQ(GetItemText(dialog, kPresets), "Save...");
        test::ChooseEntry(dialog, kPresets, "Correction_128");
        EXPECT_EQ(CurrentFrame().sixColorTable[kCyan], -42);
    });
}

// A list that stayed behind would show one layer's mask beside the table of another.
TEST_F(SelectiveDialogTest, ListsFollowTheLayersAfterTheStrengthWasSet) {
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 1, "left", {Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}}));
    Run([&](HWND dialog) {
        test::ChooseEntry(dialog, kMasks, "left");
        test::SlideTo(dialog, kAutoSaturationStrength, 80);
        EXPECT_EQ(GetItemText(dialog, kMasks), "left");
        test::ClickItem(dialog, kAddLayer);
        EXPECT_EQ(GetItemText(dialog, kMasks), "<No mask>");
    });
}

TEST_F(SelectiveDialogTest, ImportsPresetsOfSoundFilesOnly) {
    const test::TempFolder folder;
    const std::string path = folder.File("other.prf");
    {
        ResourceFile other;
        ASSERT_TRUE(other.Open(path));
        ASSERT_TRUE(AddResource(other, TablePresetType(kSixColors), 128,
                                MakeTablePreset(std::vector<int16_t>(36, 5)), "Skin"));
    }
    Run([&](HWND dialog) {
        const auto import = [&] {
            test::AnswerFile({path});
            test::ChooseEntry(dialog, kPresets, "Import...");
            // The count tells whether the import added a preset to the preference file.
            return CountResources(gPreferenceFile, TablePresetType(kSixColors));
        };
        EXPECT_EQ(import(), 1);
        // Importing the same preset again must not add a second copy.
        EXPECT_EQ(import(), 1);
        // Without its last 20 bytes the file is no longer whole. An alert is expected for this
        // import alone, and the count stays at 1.
        std::filesystem::resize_file(path, std::filesystem::file_size(path) - 20);
        test::AnswerAlert(IDOK);
        EXPECT_EQ(import(), 1);
        EXPECT_EQ(test::LastAlert(), "This file is no preference file.");
    });
}

TEST_F(SelectiveDialogTest, CancelBringsDeletedMarksOfRedEyesBack) {
    const test::TempFolder folder;
    // This store is global and outlives the test, so it is closed by hand at the end, before the
    // temporary folder goes out of scope.
    ASSERT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    const SelectionMask marks{Region(RECT{0, 0, 9, 9}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kRedEyeType, 1, "Red_Eye.1", marks));
    StoreText(CurrentFrame().redEyeName, "Red_Eye.1");
    Run([&](HWND dialog) {
        // The marks are deleted directly, behind the open dialog, so Cancel has to restore both
        // the record and its name in the frame.
        ASSERT_TRUE(DeleteNamedMask(kRedEyeType, "Red_Eye.1"));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(LoadText(CurrentFrame().redEyeName), "Red_Eye.1");
    EXPECT_EQ(ReadMaskRegion(kRedEyeType, "Red_Eye.1"), marks);
    gSessionFile.Close();
}

}  // namespace
}  // namespace qm
