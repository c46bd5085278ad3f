#include "windows/settings/options_dialog.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <sstream>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/batch/save_frames.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/profile_folders.h"
#include "engine/color/profile_writer.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/options_block.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/orientation.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/option_sets.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/settings/middle_factor_dialog.h"

namespace qm {
namespace {

constexpr int kTabs = 1200, kReset = 3, kApply = 4, kUndo = 40001;
constexpr int kOptionSets = 1162;
enum Page { kGeneral, kAuto, kColor, kSpecial };

HWND PageOf(HWND dialog, Page page) {
    for (const HWND child : ChildWindows(dialog)) {
        if (GetDialogId(child) == 341 + page) return child;
    }
    return {};
}

void ShowTab(HWND dialog, Page page) {
    RECT tab;
    SendDlgItemMessage(dialog, kTabs, TCM_GETITEMRECT, page, &tab);
    test::Click(GetDlgItem(dialog, kTabs),
                {(tab.left + tab.right) / 2, (tab.top + tab.bottom) / 2});
}

void Choose(HWND page, int combo, int position) {
    ComboSelect(page, combo, position);
    SendMessage(page, WM_COMMAND, MAKELONG(combo, CBN_SELCHANGE));
}

void Press(HWND window, int item) { test::Click(GetDlgItem(window, item)); }

std::string ReadWholeFile(const std::string& path) {
    std::stringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

class OptionsDialogTest : public testing::Test {
 protected:
    OptionsDialogTest() {
        OpenPreferenceFile();
        for (const auto& [name, deviceClass] :
             {std::pair("input", kInputClass), std::pair("working", kDisplayClass),
              std::pair("printer", kOutputClass)}) {
            MakeProfile(name, deviceClass);
        }
        FrameSettings frame;
        frame.saturation[0] = 40;
        SaveSettingsSet(gPreferenceFile, "Portrait", frame);
        LoadGeneralPreferences({});
        SaveGeneralPreferences({});
        CurrentFrame().imageKind = kColorImageKind;
    }
    ~OptionsDialogTest() override {
        test::EndSession();
        WritableDefaultFrameSettings() = {};
        WritableOriginalKind() = {};
        SetTempParent({});
        SetPreviewOrientation({});
    }

    // Exchanges red and green, so that its effect is seen.
    std::string MakeProfile(const std::string& name, uint32_t deviceClass) {
        WorkingSpace space;
        std::swap(space.primaries[0], space.primaries[1]);
        IccProfile profile = BuildRgbProfile("Test " + name, space);
        profile.header.deviceClass = deviceClass;
        const std::string path = GetIcmColorDirectory() + "test_" + name + ".icc";
        SaveFileAtomically(path, profile.Serialize());
        return path;
    }

    void Run(std::function<void(HWND)> act) {
        test::WhenModal(std::move(act));
        RunOptionsDialog(nullptr);
    }

    // A red one, with its preview.
    void OpenPicture() {
        test::TestPicture picture(60, 40, 3, 8);
        for (int32_t y = 0; y < 40; ++y) {
            for (int32_t x = 0; x < 60; ++x) picture.At(x, y, 0) = 200;
        }
        const std::string path = m_home.Folder().File("picture.tif");
        test::WriteTiff(path, picture);
        ASSERT_TRUE(SourceOpenImage(path, true));
        SetPreviewSize({60, 40});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    }

    // The document and the records that the program keeps.
    static std::string StoredPreferences() {
        return ReadWholeFile(gPreferenceFile.Path()) +
               ReadWholeFile(makePreferenceFileName(gPreferenceFile, "DFLT"));
    }

    test::DataHome m_home;
    test::AlertList m_alerts;
};

// What the controls of a page show, by id. Texts that follow from other options are left out.
std::map<int, std::string> ReadControls(HWND page) {
    std::map<int, std::string> values;
    for (const HWND control : ChildWindows(page)) {
        const int id = GetDlgCtrlID(control);
        switch (GetWindowType(control)) {
            case WindowType::ComboBox:
                if (id != kOptionSets) {
                    values[id] = ComboGetItemText(page, id, ComboGetSelection(page, id));
                }
                break;
            case WindowType::CheckBox:
            case WindowType::RadioButton:
                values[id] = IsItemChecked(page, id) ? "on" : "off";
                break;
            case WindowType::Edit:
                values[id] = GetItemText(page, id);
                break;
            default:
                break;
        }
    }
    return values;
}

// Gives every control of a page another value.
void ChangeControls(HWND page) {
    const std::map<int, const char*> kNumbers[] = {
        {{1127, "1.80"}, {1128, "1.50"}, {1122, "2.0"}, {1123, "0.25"}},
        {{1142, "7"},
         {1153, "8"},
         {1143, "9"},
         {1144, "77"},
         {1148, "33"},
         {1149, "44"},
         {1160, "-5"},
         {1145, "66"}},
        {},
        {{1134, "2500"}},
    };
    for (const HWND control : ChildWindows(page)) {
        const int id = GetDlgCtrlID(control);
        if (!IsWindowVisible(control) || !IsWindowEnabled(control)) continue;
        switch (GetWindowType(control)) {
            case WindowType::ComboBox: {
                if (id == kOptionSets) break;
                // Grey profiles and the host's monitor aren't there.
                const int old = ComboGetSelection(page, id);
                Choose(page, id, old == 2 ? 1 : 2);
                EXPECT_NE(ComboGetSelection(page, id), ComboGetCount(page, id) > 1 ? old : 0) << id;
                break;
            }
            case WindowType::CheckBox:
                test::Click(control);
                break;
            case WindowType::RadioButton:
                if (!IsItemChecked(page, id)) test::Click(control);
                break;
            case WindowType::Edit: {
                const char* number = kNumbers[GetDialogId(page) - 341].at(id);
                SendMessage(control, EM_SETSEL, 0, -1);
                test::Type(control, number);
                EXPECT_EQ(GetItemText(page, id), number);
                break;
            }
            default:
                break;
        }
    }
}

TEST_F(OptionsDialogTest, EveryControlIsRemembered) {
    std::map<int, std::string> before[4], chosen[4];
    Run([&](HWND dialog) {
        for (Page page : {kGeneral, kAuto, kColor, kSpecial}) {
            ShowTab(dialog, page);
            before[page] = ReadControls(PageOf(dialog, page));
            ChangeControls(PageOf(dialog, page));
        }
        ShowTab(dialog, kGeneral);
        test::AnswerFile({m_home.Folder().Path()});
        Press(PageOf(dialog, kGeneral), 1509);
        test::AnswerColor(RGB(1, 2, 3));
        Press(PageOf(dialog, kGeneral), 1432);
        for (Page page : {kGeneral, kAuto, kColor, kSpecial}) {
            chosen[page] = ReadControls(PageOf(dialog, page));
        }
        Press(dialog, IDOK);
    });
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());

    WritableGeneralSettings() = {};
    LoadGeneralPreferences({});
    EXPECT_EQ(LoadText(gGeneralSettings.generalScratchDisk), m_home.Folder().Path().string() + "/");
    EXPECT_TRUE(EnsureTempFolder()->starts_with(m_home.Folder().Path().string()));
    EXPECT_EQ(gGeneralSettings.internalFrameColor, 0x030201);
    Run([&](HWND dialog) {
        for (Page page : {kGeneral, kAuto, kColor, kSpecial}) {
            EXPECT_EQ(ReadControls(PageOf(dialog, page)), chosen[page]) << page;
        }
        Press(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, CancelLeavesNoTrace) {
    const std::string stored = StoredPreferences();
    const OptionsBlock options = GetOptionsBlock();
    const FrameSettings frame = CurrentFrame();
    Run([](HWND dialog) {
        ChangeControls(PageOf(dialog, kGeneral));
        Press(dialog, kApply);
        const HWND page = PageOf(dialog, kGeneral);
        // "<Load factory settings>" is the last entry.
        Choose(page, kOptionSets, ComboGetCount(page, kOptionSets));
        Press(dialog, IDCANCEL);
    });
    EXPECT_TRUE(GetOptionsBlock() == options);
    EXPECT_EQ(std::memcmp(&CurrentFrame(), &frame, sizeof frame), 0);
    EXPECT_TRUE(StoredPreferences() == stored);
}

TEST_F(OptionsDialogTest, FactorySettingsLeaveWhatBelongsToThePicture) {
    CurrentFrame().cloningRecordId = 300;
    CurrentFrame().cloningOn = CurrentFrame().hasOwnName = 1;
    StoreText(CurrentFrame().outputName, "Grandmother");
    CurrentFrame().toneBlocks[kRedTone].contrast = 33;
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        // "<Load factory settings>" is the last entry.
        Choose(page, kOptionSets, ComboGetCount(page, kOptionSets));
        Press(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().cloningRecordId, 300);
    EXPECT_EQ(LoadText(CurrentFrame().outputName), "Grandmother");
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 0);
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 33);
}

TEST_F(OptionsDialogTest, UndoAndResetTakeBackWhatTheySay) {
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kReset)));
        Choose(page, 1141, 3);
        Choose(page, 1120, 2);
        SendMessage(dialog, WM_COMMAND, kUndo);
        EXPECT_EQ(ComboGetSelection(page, 1120), 1);
        EXPECT_EQ(ComboGetSelection(page, 1141), 3);
        SendMessage(dialog, WM_COMMAND, kUndo);  // forward again
        EXPECT_EQ(gGeneralSettings.generalColourModelRGB, 0);

        Press(dialog, kApply);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kApply)));
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kReset)));
        Press(dialog, kReset);
        EXPECT_EQ(ComboGetSelection(page, 1141), 1);
        EXPECT_EQ(gGeneralSettings.generalColourModelRGB, 1);
        Press(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, NumbersOutOfRangeAreCorrectedAfterAWhile) {
    Run([](HWND dialog) {
        ShowTab(dialog, kAuto);
        const HWND page = PageOf(dialog, kAuto);
        const HWND field = GetDlgItem(page, 1142);
        SendMessage(field, EM_SETSEL, 0, -1);
        test::Type(field, "200");
        EXPECT_EQ(gGeneralSettings.autoThresholdWhite, 100);
        EXPECT_EQ(GetItemText(page, 1142), "200");
        // The person is called back to the page.
        ShowTab(dialog, kSpecial);
        EXPECT_TRUE(test::IsTimerRunning(page, kFieldTimer));
        test::FireTimer(page, kFieldTimer);
        EXPECT_EQ(GetItemText(page, 1142), "100");
        EXPECT_TRUE(IsWindowVisible(page));
        EXPECT_EQ(GetFocus(), field);

        Choose(PageOf(dialog, kSpecial), 1124, 1);
        ShowTab(dialog, kSpecial);
        Press(PageOf(dialog, kSpecial), 1136);  // a grey preview needs a colour filter
        EXPECT_EQ(gGeneralSettings.specialColourFilter, 2);
        Choose(PageOf(dialog, kSpecial), 1124, 1);
        EXPECT_EQ(gGeneralSettings.specialColourFilter, 2);
        Press(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, EachNumberHasItsRange) {
    const struct {
        Page page;
        int edit;
        const char* smallest;
        const char* largest;
        int arrows = 0;
    } kFields[] = {
        {kGeneral, 1127, "0.40", "3.00"}, {kGeneral, 1128, "0.40", "3.00"},
        {kGeneral, 1122, "1.0", "2.5"},   {kGeneral, 1123, "0.00", "1.00"},
        {kAuto, 1142, "0", "100", 1129},  {kAuto, 1153, "0", "100", 1152},
        {kAuto, 1143, "0", "50", 1130},   {kAuto, 1144, "50", "100", 1131},
        {kAuto, 1148, "0", "100", 1133},  {kAuto, 1149, "0", "80", 1135},
        {kAuto, 1160, "-20", "20", 1161}, {kAuto, 1145, "0", "100", 1132},
        {kSpecial, 1134, "1", "500000"},
    };
    Run([&](HWND dialog) {
        for (const auto& field : kFields) {
            const HWND page = PageOf(dialog, field.page);
            ShowTab(dialog, field.page);
            for (const auto& [typed, taken] :
                 {std::pair("-999999", field.smallest), std::pair("999999", field.largest)}) {
                SendDlgItemMessage(page, field.edit, EM_SETSEL, 0, -1);
                test::Type(GetDlgItem(page, field.edit), typed);
                if (field.arrows != 0) {
                    EXPECT_EQ(SendDlgItemMessage(page, field.arrows, UDM_GETPOS), std::atoi(taken));
                }
                test::FireTimer(page, kFieldTimer);
                EXPECT_EQ(GetItemText(page, field.edit), taken) << field.edit;
            }
        }
        Press(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, SetsOfOptionsHaveNames) {
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        EXPECT_EQ(ComboGetItemText(page, kOptionSets, ComboGetSelection(page, kOptionSets)),
                  "<Save...>");
        Choose(page, 1141, 2);
        test::WhenModal([](HWND prompt) {
            EXPECT_EQ(GetItemText(prompt, 1108), "Option_128");
            SetItemText(prompt, 1108, "Metric");
            Press(prompt, IDOK);
        });
        Choose(page, kOptionSets, 2);
        EXPECT_EQ(ComboGetItemText(page, kOptionSets, ComboGetSelection(page, kOptionSets)),
                  "Metric");
        Choose(page, 1141, 4);
        EXPECT_EQ(ComboGetSelection(page, kOptionSets), 3);
        Choose(page, kOptionSets, 1);
        EXPECT_EQ(gGeneralSettings.generalMeasureUnits, 1);
        EXPECT_EQ(ComboGetSelection(page, 1141), 2);
        Press(dialog, IDCANCEL);
    });
    EXPECT_EQ(ListOptionSets(gPreferenceFile).size(), 1u);
}

TEST_F(OptionsDialogTest, SetsOfHotFoldersStay) {
    const auto id = SaveOptionSet(gPreferenceFile, "Archive", gGeneralSettings);
    ASSERT_TRUE(id);
    HotFolderSettings folder;
    folder.optionId = *id;
    ASSERT_TRUE(SaveHotFolders({folder}));
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        test::WhenModal([](HWND list) {
            test::Click(GetDlgItem(list, 1471), {20, 6});
            test::Click(GetDlgItem(list, 1469));
            test::Key(list, 'W', MK_CONTROL);
        });
        Choose(page, kOptionSets, ComboGetCount(page, kOptionSets) - 2);  // "<Delete...>"
        Press(dialog, IDCANCEL);
    });
    EXPECT_EQ(GetResourceName(gPreferenceFile, kOptionSetType, *id), "Archive");
}

TEST_F(OptionsDialogTest, MiddleFactorsDifferFromTheUsualOnes) {
    WritableGeneralSettings().autoMiddleFactorShadow = 5;
    test::WhenModal([](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, 1165), "-30");
        EXPECT_EQ(GetItemText(dialog, 1166), "35");
        SendDlgItemMessage(dialog, 1165, EM_SETSEL, 0, -1);
        test::Type(GetDlgItem(dialog, 1165), "-42");
        EXPECT_EQ(gGeneralSettings.autoMiddleFactorLight, -12);
        Press(dialog, 1167);
        EXPECT_EQ(GetItemText(dialog, 1165), "-30");
        EXPECT_EQ(gGeneralSettings.autoMiddleFactorShadow, 0);
        Press(dialog, IDCANCEL);
    });
    RunMiddleFactorDialog(nullptr);
    EXPECT_EQ(gGeneralSettings.autoMiddleFactorLight, 0);
    EXPECT_EQ(gGeneralSettings.autoMiddleFactorShadow, 5);
}

TEST_F(OptionsDialogTest, APreviewCanBeGrey) {
    OpenPicture();
    const auto colored = MeasurePreviewDisplay({30, 20}, 1);
    const auto switchGrey = [](HWND dialog) {
        ShowTab(dialog, kSpecial);
        Press(PageOf(dialog, kSpecial), 1136);
        Choose(PageOf(dialog, kSpecial), 1124, 2);
        Press(dialog, IDOK);
    };
    Run(switchGrey);
    const COLORREF grey = MeasurePreviewDisplay({30, 20}, 1).value();
    EXPECT_EQ(GetRValue(grey), GetGValue(grey));
    EXPECT_GT(GetGValue(grey), 100);
    Run(switchGrey);
    EXPECT_EQ(MeasurePreviewDisplay({30, 20}, 1), colored);
}

TEST_F(OptionsDialogTest, AfterUndoAndCancelThePreviewShowsWhatTheFrameHas) {
    OpenPicture();
    for (size_t channel : {kRedTone, kGreenTone, kBlueTone})
        CurrentFrame().toneBlocks[channel].brightness = -30;
    RefreshPreviewFromStore();
    const auto dark = MeasurePreviewDisplay({30, 20}, 1);
    Run([&](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        // "<Load factory settings>" is the last entry.
        Choose(page, kOptionSets, ComboGetCount(page, kOptionSets));
        ASSERT_NE(MeasurePreviewDisplay({30, 20}, 1), dark);
        SendMessage(dialog, WM_COMMAND, kUndo);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kReset))) << "the corrections are lost";
        Press(dialog, IDCANCEL);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].brightness, -30);
    EXPECT_EQ(MeasurePreviewDisplay({30, 20}, 1), dark);
}

TEST_F(OptionsDialogTest, TellsWhichProfilesAreMissing) {
    StoreText(WritableGeneralSettings().cmsProfileInternal, "");
    WritableGeneralSettings().cmsInputToInternal = 4;
    WritableGeneralSettings().cmsInternalToMonitor = 0;
    const std::string broken = m_home.Folder().File("broken.icc");
    SaveFileAtomically(broken, "no profile");
    StoreText(WritableGeneralSettings().cmsProfileGrey, broken);
    Run([&](HWND dialog) {
        Press(dialog, IDOK);
        ASSERT_EQ(m_alerts.texts.size(), 1u);
        EXPECT_NE(m_alerts.texts[0].find(broken), std::string::npos);
        EXPECT_TRUE(IsWindowVisible(PageOf(dialog, kColor)));

        Press(dialog, IDOK);
        ASSERT_EQ(m_alerts.texts.size(), 2u);
        EXPECT_EQ(m_alerts.texts[1],
                  "You've selected the following Colour Management settings:\n\n"
                  "Input -> Internal:\tUse Embedded Profile\n\n"
                  "In order to work properly, the following settings are missing:\n\n"
                  "Internal");
        Press(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, FilmHasAProfileOfItsOwn) {
    WritableOriginalKind().transparent = true;
    Run([&](HWND dialog) {
        const HWND page = PageOf(dialog, kColor);
        Choose(page, 1139, 2);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, 1264)));
        ASSERT_TRUE(IsWindowEnabled(GetDlgItem(page, 1270)));
        Press(dialog, IDOK);
        ASSERT_EQ(m_alerts.texts.size(), 1u);
        EXPECT_TRUE(m_alerts.texts[0].ends_with("\nScanner (Transparency)")) << m_alerts.texts[0];
        Choose(page, 1270, ComboFindText(page, 1270, "Test input"));
        Press(dialog, IDOK);
    });
    EXPECT_EQ(m_alerts.texts.size(), 1u);
    EXPECT_TRUE(IsInputTransformActive(true));
    EXPECT_FALSE(IsInputTransformActive(false));
}

TEST_F(OptionsDialogTest, NamesTheProfileThatFilesGet) {
    WritableGeneralSettings().cmsInputToInternal = kPlainInput;
    StoreText(WritableGeneralSettings().cmsProfileScanR, GetIcmColorDirectory() + "test_input.icc");
    OpenPicture();
    std::string name;
    Run([&](HWND dialog) {
        name = GetItemText(PageOf(dialog, kColor), 1436);
        Press(dialog, IDOK);
    });
    const std::string written = m_home.Folder().File("written.tif");
    ASSERT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, written).problem, "");
    CurrentImage image;
    DescribeImageFile(written, image);
    EXPECT_EQ(image.profile.embedded.GetDescription(), name);
}

TEST_F(OptionsDialogTest, AChosenProfileIsInTheNextFileAndSeenOnThePreview) {
    OpenPicture();
    const auto before = MeasurePreviewDisplay({30, 20}, 1);

    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kColor);
        Choose(page, 1139, 2);
        for (const auto& [combo, name] :
             {std::pair(1264, "Test input"), std::pair(1266, "Compatible with Adobe RGB (1998)"),
              std::pair(1268, "Test printer")}) {
            Choose(page, combo, ComboFindText(page, combo, name));
        }
        Choose(page, 1140, 2);
        EXPECT_EQ(GetItemText(page, 1436), "Test printer");
        Press(dialog, IDOK);
    });
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());
    EXPECT_NE(MeasurePreviewDisplay({30, 20}, 1), before);

    const std::string written = m_home.Folder().File("written.tif");
    ASSERT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, written).problem, "");
    CurrentImage image;
    DescribeImageFile(written, image);
    EXPECT_EQ(image.profile.embedded.GetDescription(), "Test printer");
}

}  // namespace
}  // namespace qm
