#include "windows/selective/selective_dialog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "engine/base/files/app_folders.h"
#include "engine/base/math/hls_color.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "engine/selective/color_presets.h"
#include "engine/selective/color_ranges.h"
#include "engine/settings/original_kind.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
namespace {

constexpr int kSixForm = 1345, kTwelveForm = 1346, kMasks = 1031, kPresets = 1030, kTabs = 1337;
constexpr int kAddLayer = 1339, kDeleteLayer = 1340, kMoveLeft = 1341, kMoveRight = 1342;
constexpr int kFirstField = 1300, kFirstPatch = 1188, kFirstCheck = 1400, kLightness = 1196,
              kWheel = 1199, kReset = 3;
constexpr int kPatch = 20;

// A square in each of the twelve colours, then greys.
test::TestPicture MakePatches() {
    test::TestPicture picture(kPatch * 14, 128, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            const int patch = x / kPatch;
            const RgbColor color = HlsToRgb({patch / 12.0, 0.5, patch < kColorRanges ? 0.6 : 0.0});
            picture.At(x, y, 0) = static_cast<uint16_t>(color.red * 255);
            picture.At(x, y, 1) = static_cast<uint16_t>(color.green * 255);
            picture.At(x, y, 2) = static_cast<uint16_t>(color.blue * 255);
        }
    }
    return picture;
}
POINT PatchPlace(int range) { return {range * kPatch + kPatch / 2, 60}; }

class SelectiveDialogTest : public testing::Test {
 protected:
    SelectiveDialogTest() : preview(MakePatches()) {
        SetMainAccelerators(nullptr);
        WritableGeneralSettings().internalShowCM6ETs = 1;
    }
    void Run(const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 500, 700);  // beside the preview
            act(dialog);
            if (IsWindow(dialog)) test::Click(GetDlgItem(dialog, IDOK));
        });
        RunSelectiveColorDialog(preview.Window());
    }
    static void TypeValue(HWND dialog, int field, const char* text) {
        FocusItemAndSelect(dialog, field);
        test::Type(GetDlgItem(dialog, field), text);
    }
    const test::PreviewWindow preview;
};

TEST_F(SelectiveDialogTest, AClickOnThePreviewPicksTheColoursRow) {
    Run([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kTwelveForm));
        for (int range = 0; range < kColorRanges; ++range) {
            test::Click(PreviewItem(), PatchPlace(range));
            const int field = GetDlgCtrlID(GetFocus());
            TypeValue(dialog, field, "7");
            EXPECT_EQ(CurrentFrame().twelveColorTable[range * 6], 7) << range;
        }
    });
}

TEST_F(SelectiveDialogTest, ShiftAndAClickOnThePreviewAddAColour) {
    Run([&](HWND dialog) {
        test::Click(PreviewItem(), PatchPlace(0));
        test::Click(PreviewItem(), PatchPlace(4), VK_LBUTTON, MK_SHIFT);
        // The focus may come only when the button is up again.
        FocusItemAndSelect(dialog, kFirstField + kGreen * kColorComponents + 1);
        EXPECT_TRUE(IsItemChecked(dialog, kFirstCheck + kRed));
        EXPECT_TRUE(IsItemChecked(dialog, kFirstCheck + kGreen));
    });
}

TEST_F(SelectiveDialogTest, ChangesOneColourAndLeavesGreys) {
    const COLORREF grey = preview.ColorAt(PatchPlace(12)), red = preview.ColorAt(PatchPlace(0)),
                   cyan = preview.ColorAt(PatchPlace(6));
    Run([&](HWND dialog) {
        TypeValue(dialog, kFirstField + kCyan, "-12,6");
        EXPECT_EQ(CurrentFrame().sixColorTable[kCyan], -13);
        TypeValue(dialog, kFirstField + kCyan, "60");
        EXPECT_LT(GetRValue(preview.ColorAt(PatchPlace(0))), GetRValue(red) - 10);
        EXPECT_EQ(preview.ColorAt(PatchPlace(12)), grey);
        EXPECT_EQ(preview.ColorAt(PatchPlace(6)), cyan);
        test::Click(GetDlgItem(dialog, kReset));
        EXPECT_EQ(preview.ColorAt(PatchPlace(0)), red);
    });
}

TEST_F(SelectiveDialogTest, BarsAndWheelChangeTheSelectedColours) {
    Run([&](HWND dialog) {
        const HWND bar = GetDlgItem(dialog, kLightness);
        test::Press(bar, {5, 100});
        test::Release(bar, {5, 100});
        EXPECT_TRUE(test::IsTimerRunning(dialog, kStepTimer));
        test::FireTimer(dialog, kStepTimer);  // it sees that the button is up
        EXPECT_GE(CurrentFrame().sixColorTable[kRed], 1);
        EXPECT_EQ(CurrentFrame().sixColorTable[kRed], CurrentFrame().sixColorTable[kCyan]);

        test::Click(GetDlgItem(dialog, kReset));
        const HWND wheel = GetDlgItem(dialog, kWheel);
        RECT area;
        GetClientRect(wheel, &area);
        const POINT centre{area.right / 2, area.bottom / 2};
        test::Press(wheel, centre);
        test::Move(wheel, {area.right - 20, centre.y});
        EXPECT_GT(CurrentFrame().sixColorTable[kRed], 20);
        test::Release(wheel, {area.right - 20, centre.y});
        test::Key(wheel, 'Z', MK_CONTROL);
        EXPECT_EQ(CurrentFrame().sixColorTable[kRed], 0);
    });
}

// Every layer gets a value of its own, and keeps it whatever is done to the others.
TEST_F(SelectiveDialogTest, LayersKeepTheirTablesInAnyOrderOfSteps) {
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 1, "left", {Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}}));
    StoreText(CurrentFrame().maskName, "left");
    const FrameSettings before = CurrentFrame();
    const auto mask = ReadMaskRegion(kMaskType, "left");
    std::mt19937 random(21);
    test::WhenModal([&](HWND dialog) {
        MoveWindow(dialog, 400, 0, 500, 700);
        std::vector<int> values{0};  // one for each layer, in the first field of either form
        size_t current = 0;
        bool isTyping = false;  // what is typed in one go is one step for undo
        std::vector<int> undoValues = values;
        size_t undoCurrent = 0;
        const auto keep = [&] { undoValues = values, undoCurrent = current, isTyping = false; };
        for (int step = 0; step < 150; ++step) {
            const HWND tabs = GetDlgItem(dialog, kTabs);
            ASSERT_EQ(SendMessage(tabs, TCM_GETITEMCOUNT), intptr_t(values.size())) << step;
            ASSERT_EQ(SendMessage(tabs, TCM_GETCURSEL), intptr_t(current)) << step;
            ASSERT_EQ(GetDlgItemInt(dialog, kFirstField), values[current]) << step;
            switch (random() % 8) {
                case 0:
                    if (values.size() == kMaximumColorLayers) break;
                    keep();
                    test::Click(GetDlgItem(dialog, kAddLayer));
                    values.push_back(0);
                    current = values.size() - 1;
                    break;
                case 1:
                    if (values.size() < 2) break;
                    keep();
                    test::Click(GetDlgItem(dialog, kDeleteLayer));
                    values.erase(values.begin() + ptrdiff_t(current));
                    current = std::min(current, values.size() - 1);
                    break;
                case 2:
                    if (current == 0) break;
                    keep();
                    test::Click(GetDlgItem(dialog, kMoveLeft));
                    std::swap(values[current], values[current - 1]);
                    --current;
                    break;
                case 3:
                    if (current + 1 == values.size()) break;
                    keep();
                    test::Click(GetDlgItem(dialog, kMoveRight));
                    std::swap(values[current], values[current + 1]);
                    ++current;
                    break;
                case 4:
                    test::Key(GetDlgItem(dialog, kFirstField), 'Z', MK_CONTROL);
                    std::swap(values, undoValues);
                    std::swap(current, undoCurrent);
                    isTyping = false;
                    break;
                case 5: {
                    const size_t chosen = random() % values.size();
                    RECT tab;
                    SendMessage(tabs, TCM_GETITEMRECT, chosen, &tab);
                    test::Click(tabs, {(tab.left + tab.right) / 2, (tab.top + tab.bottom) / 2});
                    if (chosen != std::exchange(current, chosen)) isTyping = false;
                    break;
                }
                default:
                    if (!isTyping) keep();
                    isTyping = true;
                    values[current] = step + 1;
                    TypeValue(dialog, kFirstField, std::to_string(step + 1).c_str());
                    break;
            }
        }
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    RunSelectiveColorDialog(preview.Window());
    EXPECT_EQ(CurrentFrame(), before);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "left"), mask);
}

TEST_F(SelectiveDialogTest, CancelBringsMasksBack) {
    const SelectionMask left{Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "left", left));
    test::WhenModal([&](HWND dialog) {
        const auto choose = [dialog](int entry) {
            SendDlgItemMessage(dialog, kMasks, CB_SETCURSEL, static_cast<uintptr_t>(entry));
            SendMessage(dialog, WM_COMMAND,
                        static_cast<uintptr_t>(MAKELONG(kMasks, CBN_SELCHANGE)));
        };
        choose(6);
        EXPECT_EQ(LoadText(CurrentFrame().maskName), "left");
        choose(2);  // invert
        EXPECT_TRUE(ReadMaskRegion(kMaskType, "left")->region.Contains(70, 70));
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    RunSelectiveColorDialog(preview.Window());
    EXPECT_EQ(ReadMaskRegion(kMaskType, "left"), left);
    EXPECT_EQ(LoadText(CurrentFrame().maskName), "");
}

TEST_F(SelectiveDialogTest, LeavesMasksOfOtherPicturesAsTheyAre) {
    const SelectionMask left{Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", left));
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
        const auto choose = [dialog](int entry) {
            SendDlgItemMessage(dialog, kMasks, CB_SETCURSEL, static_cast<uintptr_t>(entry));
            SendMessage(dialog, WM_COMMAND,
                        static_cast<uintptr_t>(MAKELONG(kMasks, CBN_SELCHANGE)));
        };
        constexpr int kInvert = 2, kDelete = 4, kFirstMask = 6;
        test::WhenModal([](HWND list) {
            test::Key(GetDlgItem(list, 1471), 'A', MK_CONTROL);
            test::Click(GetDlgItem(list, 1469));
            test::Key(list, 'W', MK_CONTROL);
        });
        choose(kDelete);
        choose(kFirstMask);
        choose(kInvert);
    });
    EXPECT_EQ(alerts.texts.size(), 1U);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Mask_1"), left);
    const std::string own = LoadText(CurrentFrame().colorLayers[0].maskName);
    EXPECT_EQ(own, "Mask_1+");
    EXPECT_TRUE(ReadMaskRegion(kMaskType, own)->region.Contains(70, 70));
}

TEST_F(SelectiveDialogTest, UsesPresetsOfTablesAndRows) {
    ASSERT_TRUE(InstallColorPresets(gPreferenceFile));
    Run([&](HWND dialog) {
        test::AnswerMenu(1);  // "brighter" is the first of red
        test::Click(GetDlgItem(dialog, kFirstPatch));
        EXPECT_EQ(CurrentFrame().sixColorTable[kRed], -25);
        EXPECT_EQ(CurrentFrame().sixColorTable[kCyan], -42);

        const auto choose = [dialog](intptr_t entry) {
            SendDlgItemMessage(dialog, kPresets, CB_SETCURSEL, static_cast<uintptr_t>(entry));
            SendMessage(dialog, WM_COMMAND,
                        static_cast<uintptr_t>(MAKELONG(kPresets, CBN_SELCHANGE)));
        };
        test::WhenModal([](HWND prompt) { test::Click(GetDlgItem(prompt, IDOK)); });
        choose(SendDlgItemMessage(dialog, kPresets, CB_GETCOUNT) - 1);
        EXPECT_EQ(GetItemText(dialog, kPresets), "Correction_128");
        test::Click(GetDlgItem(dialog, kReset));
        EXPECT_EQ(GetItemText(dialog, kPresets), "Save...");
        choose(0);
        EXPECT_EQ(CurrentFrame().sixColorTable[kCyan], -42);
    });
}

// A list that stayed behind would show one layer's mask beside the table of another.
TEST_F(SelectiveDialogTest, ListsFollowTheLayersAfterTheStrengthWasSet) {
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 1, "left", {Region(RECT{0, 0, 50, 50}), {0, 0, 99, 99}}));
    Run([&](HWND dialog) {
        constexpr int kStrength = 1344, kFirstMask = 6;
        SendDlgItemMessage(dialog, kMasks, CB_SETCURSEL, kFirstMask);
        SendMessage(dialog, WM_COMMAND, static_cast<uintptr_t>(MAKELONG(kMasks, CBN_SELCHANGE)));
        SetTrackbarPos(dialog, kStrength, 80);
        for (const int code : {TB_THUMBPOSITION, TB_ENDTRACK}) {
            SendMessage(dialog, WM_HSCROLL, static_cast<uintptr_t>(code),
                        GetDlgItem(dialog, kStrength).Param());
        }
        EXPECT_EQ(GetItemText(dialog, kMasks), "left");
        test::Click(GetDlgItem(dialog, kAddLayer));
        EXPECT_EQ(GetItemText(dialog, kMasks), LoadString(6050));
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
            const intptr_t count = SendDlgItemMessage(dialog, kPresets, CB_GETCOUNT);
            SendDlgItemMessage(dialog, kPresets, CB_SETCURSEL, static_cast<uintptr_t>(count) - 3);
            SendMessage(dialog, WM_COMMAND,
                        static_cast<uintptr_t>(MAKELONG(kPresets, CBN_SELCHANGE)));
            return CountResources(gPreferenceFile, TablePresetType(kSixColors));
        };
        EXPECT_EQ(import(), 1);
        EXPECT_EQ(import(), 1);
        std::filesystem::resize_file(path, std::filesystem::file_size(path) - 20);
        test::AnswerAlert(IDOK);
        EXPECT_EQ(import(), 1);
        EXPECT_EQ(test::LastAlert(), LoadString(60371));
    });
}

TEST_F(SelectiveDialogTest, CancelBringsDeletedMarksOfRedEyesBack) {
    const test::TempFolder folder;
    ASSERT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    const SelectionMask marks{Region(RECT{0, 0, 9, 9}), {0, 0, 99, 99}};
    ASSERT_TRUE(WriteMaskRecord(kRedEyeType, 1, "Red_Eye.1", marks));
    StoreText(CurrentFrame().redEyeName, "Red_Eye.1");
    Run([&](HWND dialog) {
        ASSERT_TRUE(DeleteNamedMask(kRedEyeType, "Red_Eye.1"));
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_EQ(LoadText(CurrentFrame().redEyeName), "Red_Eye.1");
    EXPECT_EQ(ReadMaskRegion(kRedEyeType, "Red_Eye.1"), marks);
    gSessionFile.Close();
}

}  // namespace
}  // namespace qm
