/*
 * Drives the options dialog with simulated clicks, choices and typing, then checks what reaches
 * the global settings, the current frame, the preview and the preference file. A test prepares
 * these globals and passes Run a function that works on the open dialog and ends it with OK or
 * Cancel; what must last is checked once Run has returned. The fixture gives each test a
 * preference file, three profiles and a settings set to choose from, and resets shared state
 * afterwards. Combo box entries are counted from 1 throughout, so an entry number equal to the
 * count means the last one.
 */
#include "windows/settings/options_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <sstream>

#include "dialogs/auto_options.h"
#include "dialogs/color_options.h"
#include "dialogs/delete_resources.h"
#include "dialogs/general_options.h"
#include "dialogs/middle_factors.h"
#include "dialogs/name.h"
#include "dialogs/options.h"
#include "dialogs/special_options.h"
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
#include "engine/frames/frame_orientation.h"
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
#include "engine/source/profile_choice.h"
#include "engine/source/session_view.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/settings/middle_factor_dialog.h"

namespace qm {
using namespace dialogs::options;
namespace {

namespace general = dialogs::general_options;
namespace automatic = dialogs::auto_options;
namespace color = dialogs::color_options;
namespace special = dialogs::special_options;

enum Page { kGeneral, kAuto, kColor, kSpecial };
// Indexed by Page, so the order must follow that enum. The same numbers also serve as tab
// positions in ShowTab; a page that is moved or added has to be changed in both places and in the
// loops that name all four.
constexpr int kPageDialogs[] = {general::kDialog, automatic::kDialog, color::kDialog,
                                special::kDialog};

// Finds a page by its dialog id among the children of the dialog, and gives an empty handle if
// there is none. Several tests ask for pages whose tab they haven't shown, so they rely on the
// pages being there as soon as the dialog is open.
HWND PageOf(HWND dialog, Page page) {
    for (const HWND child : ChildWindows(dialog)) {
        if (GetDialogId(child) == kPageDialogs[page]) return child;
    }
    return {};
}

void ShowTab(HWND dialog, Page page) { test::ClickTab(dialog, kTabs, page); }

// Binary mode keeps the bytes as they are on disk, so that two states of a file can be compared
// exactly. A file that can't be opened gives an empty text and no error; two absent files would
// therefore compare as equal.
std::string ReadWholeFile(const std::string& path) {
    std::stringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

class OptionsDialogTest : public testing::Test {
 protected:
    // The preference file has to be open before the set and the preferences are saved into it. One
    // profile of each class gives the input, working and printer lists an entry that tests can
    // choose by name.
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
    // This body runs before the members are destroyed, so the session ends while the folder of
    // m_home still exists. The globals outlive the fixture: without these resets a film original,
    // a scratch folder or a turned preview would reach the next test.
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
        // The description is what the lists show, the path is what the settings store. For "input"
        // these are "Test input" and test_input.icc; tests use the first to choose an entry and
        // the second to fill a setting directly, so both forms have to stay as they are.
        IccProfile profile = BuildRgbProfile("Test " + name, space);
        profile.header.deviceClass = deviceClass;
        const std::string path = GetIcmColorDirectory() + "test_" + name + ".icc";
        SaveFileAtomically(path, profile.Serialize());
        return path;
    }

    // The action is handed over before the dialog opens, because RunOptionsDialog comes back only
    // when the dialog is closed. That is why every action finishes with a click on IDOK or
    // IDCANCEL.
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
        ASSERT_TRUE(SourceOpenImage(path));
        // The preview is as large as the picture, so the point {30, 20} that tests measure is the
        // middle of the 60 by 40 pixels, well away from the edges.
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
    // All values become texts, with "on" and "off" for buttons, so that the maps of two dialog
    // runs can be compared as a whole and a failure shows the ids that differ.
    std::map<int, std::string> values;
    for (const HWND control : ChildWindows(page)) {
        const int id = GetDlgCtrlID(control);
        switch (GetWindowType(control)) {
            case WindowType::ComboBox:
                if (id != general::kOptionSets) {
                    values[id] = ComboGetSelectedText(page, id);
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
    // The numbers lie inside the ranges that EachNumberHasItsRange checks and are written the way
    // the fields show them, since the text is expected back unchanged. A new edit field needs an
    // entry here: at() throws for an id that isn't listed.
    const std::map<int, std::map<int, const char*>> kNumbers{
        {general::kDialog,
         {{general::kGamma, "1.80"},
          {general::kGamma48Bit, "1.50"},
          {general::kQFactor, "2.0"},
          {general::kSoftMaskEdge, "0.25"}}},
        {automatic::kDialog,
         {{automatic::kHighlightThreshold, "7"},
          {automatic::kShadowThreshold, "8"},
          {automatic::kHighlightOffset, "9"},
          {automatic::kShadowOffset, "77"},
          {automatic::kCastRemoval, "33"},
          {automatic::kAutoFrameInset, "44"},
          {automatic::kFindFrameInset, "-5"},
          {automatic::kMidKepTarget, "66"}}},
        {special::kDialog, {{special::kCacheSize, "2500"}}},
    };
    for (const HWND control : ChildWindows(page)) {
        const int id = GetDlgCtrlID(control);
        // Asked when the turn of the control comes and not beforehand, because an earlier change
        // can switch others on or off. The input mode, for instance, decides which of the scanner
        // profiles can be chosen.
        if (!IsWindowVisible(control) || !IsWindowEnabled(control)) continue;
        switch (GetWindowType(control)) {
            case WindowType::ComboBox: {
                if (id == general::kOptionSets) break;
                // Grey profiles and the host's monitor aren't there.
                const int old = ComboGetSelection(page, id);
                // Entry 1 becomes 2, entry 2 becomes 1 and entry 3 becomes 2, so a list with two
                // or more entries always gets a new selection. If there is just one entry, the
                // check below compares with 0 instead and merely wants something to be selected
                // still.
                test::ChooseEntry(page, id, old == 2 ? 1 : 2);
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
                const char* number = kNumbers.at(GetDialogId(page)).at(id);
                test::TypeInto(page, id, number);
                EXPECT_EQ(GetItemText(page, id), number);
                break;
            }
            default:
                break;
        }
    }
}

// Changes all four pages, confirms, and then compares a second dialog with what the first one
// showed just before OK. Between the two, the settings go through the preference file.
TEST_F(OptionsDialogTest, EveryControlIsRemembered) {
    std::map<int, std::string> before[4], chosen[4];
    Run([&](HWND dialog) {
        for (Page page : {kGeneral, kAuto, kColor, kSpecial}) {
            ShowTab(dialog, page);
            before[page] = ReadControls(PageOf(dialog, page));
            ChangeControls(PageOf(dialog, page));
        }
        ShowTab(dialog, kGeneral);
        // The folder and the colour are asked for in dialogs of their own, so each answer has to
        // be ready before the click that opens the question.
        test::AnswerFile({m_home.Folder().Path()});
        test::ClickItem(PageOf(dialog, kGeneral), general::kChooseScratchFolder);
        test::AnswerColor(RGB(1, 2, 3));
        test::ClickItem(PageOf(dialog, kGeneral), general::kFrameColor);
        // Read in a second pass, once every page has been changed. If a choice on one page alters
        // another page, that effect is then part of what the next dialog has to show.
        for (Page page : {kGeneral, kAuto, kColor, kSpecial}) {
            chosen[page] = ReadControls(PageOf(dialog, page));
        }
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());

    // The settings in memory are emptied first. Otherwise the values left by the dialog would
    // satisfy the checks even if nothing had been written to the file.
    WritableGeneralSettings() = {};
    LoadGeneralPreferences({});
    EXPECT_EQ(LoadText(gGeneralSettings.generalScratchDisk), m_home.Folder().Path().string() + "/");
    EXPECT_TRUE(EnsureTempFolder()->starts_with(m_home.Folder().Path().string()));
    // A COLORREF keeps red in the lowest byte, so RGB(1, 2, 3) is 0x030201.
    EXPECT_EQ(gGeneralSettings.internalFrameColor, 0x030201);
    Run([&](HWND dialog) {
        for (Page page : {kGeneral, kAuto, kColor, kSpecial}) {
            EXPECT_EQ(ReadControls(PageOf(dialog, page)), chosen[page]) << page;
        }
        test::ClickItem(dialog, IDCANCEL);
    });
}

// Covers changes that were already applied as well as a later load of the factory settings that
// wasn't. Cancel has to go back to the state before the dialog opened, in memory and in the files,
// and not just to the last Apply.
TEST_F(OptionsDialogTest, CancelLeavesNoTrace) {
    const std::string stored = StoredPreferences();
    const OptionsBlock options = GetOptionsBlock();
    const FrameSettings frame = CurrentFrame();
    Run([](HWND dialog) {
        ChangeControls(PageOf(dialog, kGeneral));
        test::ClickItem(dialog, kApply);
        const HWND page = PageOf(dialog, kGeneral);
        // "<Load factory settings>" is the last entry.
        test::ChooseEntry(page, general::kOptionSets, ComboGetCount(page, general::kOptionSets));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_TRUE(GetOptionsBlock() == options);
    // Compares all bytes of the frame, so a field that is added later is covered without a change
    // here.
    EXPECT_EQ(std::memcmp(&CurrentFrame(), &frame, sizeof frame), 0);
    EXPECT_TRUE(StoredPreferences() == stored);
}

// Answers the question about the profile of a picture.
struct ProfileChooser : SessionView {
    // Keeps the view that was installed before and puts it back in the destructor. A chooser must
    // therefore not outlive another one that was installed earlier; as a local object in a test it
    // ends in the right order.
    ProfileChooser() : before(InstallSessionView(this)) {}
    ~ProfileChooser() override { InstallSessionView(before); }
    bool ChooseImageProfile(ProfileQuestion& question) override {
        question.kind = ImageProfileKind::kFile;
        question.chosen = question.input;
        return true;
    }
    SessionView* before;
};

TEST_F(OptionsDialogTest, CancelTakesBackTheProfileOfThePicture) {
    GeneralSettings& settings = WritableGeneralSettings();
    settings.cmsInputToInternal = kProfileInput;
    settings.specialCmPoliciesAskMissing = 1;
    StoreText(settings.cmsProfileScanR, GetIcmColorDirectory() + "test_input.icc");
    ASSERT_TRUE(SaveGeneralPreferences({}));
    OpenPicture();
    // Done after the picture is open, so that the test starts from a picture without an assigned
    // profile whatever opening it has chosen. The kind then goes from kNone to kFile in the dialog
    // and has to be kNone again after Cancel.
    SetAssignedInputProfile({}, ImageProfileKind::kNone);
    const ProfileChooser chooser;
    Run([](HWND dialog) {
        ShowTab(dialog, kColor);
        test::ClickItem(PageOf(dialog, kColor), color::kAssignProfile);
        EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone);
    // The answer is also kept outside the current image. If only the image were put back, the
    // stored answer would still apply to this picture later.
    EXPECT_TRUE(LoadProfileAnswers().empty()) << "it is asked again at the next start";
}

TEST_F(OptionsDialogTest, FactorySettingsLeaveThePictureAndTheAlbums) {
    const std::string albums = m_home.Folder().File("my albums/");
    StoreText(WritableGeneralSettings().specialAlbumFolder, albums);
    const OrientationChoice upright{.rotation = 1};  // as the camera noted it
    // The image and the frame get the same turn, as two separate records. Loading the factory
    // settings must leave both alone, or the picture would lie on its side.
    WritableCurrentImage().upright = upright;
    SetFrameOrientation(CurrentFrame(), upright);
    CurrentFrame().cloningRecordId = 300;
    CurrentFrame().cloningOn = CurrentFrame().hasOwnName = 1;
    StoreText(CurrentFrame().outputName, "Grandmother");
    CurrentFrame().toneBlocks[kRedTone].contrast = 33;
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        // "<Load factory settings>" is the last entry.
        test::ChooseEntry(page, general::kOptionSets, ComboGetCount(page, general::kOptionSets));
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(LoadText(gGeneralSettings.specialAlbumFolder), albums);
    EXPECT_EQ(GetFrameOrientationChoice(CurrentFrame()), upright);
    EXPECT_EQ(GetPreviewOrientation(), upright);
    EXPECT_EQ(CurrentFrame().cloningRecordId, 300);
    EXPECT_EQ(LoadText(CurrentFrame().outputName), "Grandmother");
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 0);
    // The frame as it was before the factory settings is kept as a snapshot. The swap brings it
    // back, so the contrast that went from 33 to 0 is 33 again.
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 33);
}

TEST_F(OptionsDialogTest, UndoAndResetTakeBackWhatTheySay) {
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kReset)));
        test::ChooseEntry(page, general::kUnits, 3);
        test::ChooseEntry(page, general::kColorModel, 2);
        // Undo reaches back one step only: the colour model returns from entry 2 to 1, while the
        // units chosen before it stay at 3. A second undo takes back the first one, which makes
        // the model setting 0 again.
        SendCommand(dialog, kUndoCommand);
        EXPECT_EQ(ComboGetSelection(page, general::kColorModel), 1);
        EXPECT_EQ(ComboGetSelection(page, general::kUnits), 3);
        SendCommand(dialog, kUndoCommand);  // forward again
        EXPECT_EQ(gGeneralSettings.generalColourModelRGB, 0);

        test::ClickItem(dialog, kApply);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kApply)));
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kReset)));
        // Reset goes back past Apply to the values from when the dialog opened: the units from
        // entry 3 to 1 and the model setting from 0 to 1. It is disabled until there is something
        // to take back.
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(ComboGetSelection(page, general::kUnits), 1);
        EXPECT_EQ(gGeneralSettings.generalColourModelRGB, 1);
        test::ClickItem(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, NumbersOutOfRangeAreCorrectedAfterAWhile) {
    Run([](HWND dialog) {
        ShowTab(dialog, kAuto);
        const HWND page = PageOf(dialog, kAuto);
        const HWND field = GetDlgItem(page, automatic::kHighlightThreshold);
        test::TypeInto(page, automatic::kHighlightThreshold, "200");
        // The setting is limited to 100 at once, but the field keeps the typed 200 until its timer
        // runs out. Correcting the text immediately would get in the way of somebody who is still
        // typing.
        EXPECT_EQ(gGeneralSettings.autoThresholdWhite, 100);
        EXPECT_EQ(GetItemText(page, automatic::kHighlightThreshold), "200");
        // The person is called back to the page.
        ShowTab(dialog, kSpecial);
        EXPECT_TRUE(test::IsTimerRunning(page, kFieldTimer));
        // Fires the timer directly instead of waiting for it. The text becomes 100, and although
        // another tab has been opened meanwhile, the page comes back with the focus in the
        // corrected field.
        test::FireTimer(page, kFieldTimer);
        EXPECT_EQ(GetItemText(page, automatic::kHighlightThreshold), "100");
        EXPECT_TRUE(IsWindowVisible(page));
        EXPECT_EQ(GetFocus(), field);

        test::ChooseEntry(PageOf(dialog, kSpecial), special::kColorFilter, 1);
        // Needed again, since the timer has just brought the other page to the front.
        ShowTab(dialog, kSpecial);
        // A grey preview needs a colour filter.
        test::ClickItem(PageOf(dialog, kSpecial), special::kMonochrome);
        EXPECT_EQ(gGeneralSettings.specialColourFilter, 2);
        test::ChooseEntry(PageOf(dialog, kSpecial), special::kColorFilter, 1);
        EXPECT_EQ(gGeneralSettings.specialColourFilter, 2);
        test::ClickItem(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, EachNumberHasItsRange) {
    using namespace dialogs::auto_options;
    const struct {
        Page page;
        int edit;
        const char* smallest;
        const char* largest;
        // The id of the arrows beside the field, or 0 for a field without them.
        int arrows = 0;
    } kFields[] = {
        {kGeneral, general::kGamma, "0.40", "3.00"},
        {kGeneral, general::kGamma48Bit, "0.40", "3.00"},
        {kGeneral, general::kQFactor, "1.0", "2.5"},
        {kGeneral, general::kSoftMaskEdge, "0.00", "1.00"},
        {kAuto, kHighlightThreshold, "0", "100", kHighlightThresholdArrows},
        {kAuto, kShadowThreshold, "0", "100", kShadowThresholdArrows},
        {kAuto, kHighlightOffset, "0", "50", kHighlightOffsetArrows},
        {kAuto, kShadowOffset, "50", "100", kShadowOffsetArrows},
        {kAuto, kCastRemoval, "0", "100", kCastRemovalArrows},
        {kAuto, kAutoFrameInset, "0", "80", kAutoFrameInsetArrows},
        {kAuto, kFindFrameInset, "-20", "20", kFindFrameInsetArrows},
        {kAuto, kMidKepTarget, "0", "100", kMidKepTargetArrows},
        {kSpecial, special::kCacheSize, "1", "500000"},
    };
    Run([&](HWND dialog) {
        for (const auto& field : kFields) {
            const HWND page = PageOf(dialog, field.page);
            ShowTab(dialog, field.page);
            for (const auto& [typed, taken] :
                 {std::pair("-999999", field.smallest), std::pair("999999", field.largest)}) {
                test::TypeInto(page, field.edit, typed);
                // The arrows have the limited value before the timer corrects the text. For the
                // inset from -20 to 20, typing -999999 sets them to -20 at once, while the text
                // turns into "-20" only after FireTimer. Fields with arrows hold whole numbers, so
                // atoi loses nothing.
                if (field.arrows != 0) {
                    EXPECT_EQ(GetArrowsValue(page, field.arrows), std::atoi(taken));
                }
                test::FireTimer(page, kFieldTimer);
                EXPECT_EQ(GetItemText(page, field.edit), taken) << field.edit;
            }
        }
        test::ClickItem(dialog, IDCANCEL);
    });
}

TEST_F(OptionsDialogTest, SetsOfOptionsHaveNames) {
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        EXPECT_EQ(ComboGetSelectedText(page, general::kOptionSets), "<Save...>");
        test::ChooseEntry(page, general::kUnits, 2);
        // The prompt for the name opens inside the ChooseEntry call below, so its answer has to be
        // set up first. While there are no sets, entry 2 is the one that saves.
        test::WhenModal([](HWND prompt) {
            EXPECT_EQ(GetItemText(prompt, dialogs::name::kName), "Option_128");
            SetItemText(prompt, dialogs::name::kName, "Metric");
            test::ClickItem(prompt, IDOK);
        });
        test::ChooseEntry(page, general::kOptionSets, 2);
        EXPECT_EQ(ComboGetSelectedText(page, general::kOptionSets), "Metric");
        test::ChooseEntry(page, general::kUnits, 4);
        // Other units no longer match "Metric", so the selection leaves entry 1. It falls on 3
        // because the saved set has moved the entries behind it down by one.
        EXPECT_EQ(ComboGetSelection(page, general::kOptionSets), 3);
        test::ChooseEntry(page, general::kOptionSets, 1);
        // The setting counts from 0 and the list from 1, so entry 2 of the units is stored as 1.
        EXPECT_EQ(gGeneralSettings.generalMeasureUnits, 1);
        EXPECT_EQ(ComboGetSelection(page, general::kUnits), 2);
        test::ClickItem(dialog, IDCANCEL);
    });
    // Cancel takes back the options but not the set: it was saved to the file when the prompt was
    // confirmed.
    EXPECT_EQ(ListOptionSets(gPreferenceFile).size(), 1u);
}

TEST_F(OptionsDialogTest, SetsOfOptionsLeaveTheWorkAtHandAlone) {
    // A reference to the global settings, so the checks after Run see what the dialog has written.
    // "Prints" is saved with the id of "Soft" as its default; the values set afterwards differ
    // from it, to tell what choosing the set brings back and what it leaves.
    GeneralSettings& settings = WritableGeneralSettings();
    FrameSettings soft;
    soft.version = kFrameSettingsVersion;
    soft.toneBlocks[kRedTone].contrast = -8;
    soft.rotation = 1;  // of the picture that it was made on
    settings.internalDefaultSettingRsrcId = SaveSettingsSet(gPreferenceFile, "Soft", soft).value();
    const auto prints = SaveOptionSet(gPreferenceFile, "Prints", settings);
    ASSERT_TRUE(prints);
    settings.internalDefaultSettingRsrcId = 0;
    CurrentFrame().toneBlocks[kRedTone].contrast = 33;
    settings.internalNegative = 1;
    settings.saveFileSaveFileExtID = 36;
    settings.generalMeasureUnits = 1;
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        test::ChooseEntry(page, general::kOptionSets, 1);
        EXPECT_EQ(ComboGetSelectedText(page, general::kOptionSets), "Prints");
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(settings.generalMeasureUnits, 0);
    // The contrast of -8 comes from "Soft" by way of the id in the option set. The rotation of 1
    // in the same record isn't taken over, and the frame at hand keeps its own contrast of 33.
    EXPECT_EQ(gDefaultFrameSettings.toneBlocks[kRedTone].contrast, -8);
    EXPECT_EQ(gDefaultFrameSettings.rotation, 0);
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 33);
    EXPECT_EQ(settings.internalNegative, 1) << "the picture is a negative";
    EXPECT_EQ(settings.saveFileSaveFileExtID, 36)
        << "the next batch would have the names of old files";

    // A hot folder for negatives has a set that is otherwise the same.
    const auto negatives = SaveOptionSet(gPreferenceFile, "Negatives", settings);
    // Matching tells the two sets apart by internalNegative alone. The file number was set to 36
    // after "Prints" had been saved, yet "Prints" is found again below, so that number doesn't
    // count in the comparison.
    EXPECT_EQ(FindMatchingOptionSet(gPreferenceFile, settings), negatives);
    settings.internalNegative = 0;
    EXPECT_EQ(FindMatchingOptionSet(gPreferenceFile, settings), prints);
}

TEST_F(OptionsDialogTest, OtherDefaultsLeaveTheFrameItsTurn) {
    WritableGeneralSettings().internalDefaultSettingRsrcId =
        SaveSettingsSet(gPreferenceFile, "Soft", CurrentFrame()).value();
    // Changed only after "Soft" was saved, so that set doesn't contain the 33. Another default
    // replaces the corrections of the frame, which brings the contrast to 0, but the turn belongs
    // to the picture and stays 2.
    CurrentFrame().toneBlocks[kRedTone].contrast = 33;
    CurrentFrame().rotation = 2;  // as the print lies on the scan
    Run([](HWND dialog) {
        test::ChooseEntry(PageOf(dialog, kGeneral), general::kDefaultSetting, 1);
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(CurrentFrame().toneBlocks[kRedTone].contrast, 0);
    EXPECT_EQ(CurrentFrame().rotation, 2);
}

TEST_F(OptionsDialogTest, SetsOfHotFoldersStay) {
    const auto id = SaveOptionSet(gPreferenceFile, "Archive", gGeneralSettings);
    ASSERT_TRUE(id);
    // The hot folder refers to the set by its id. Deleting the set from the list must then have no
    // effect, or the folder would be left with an id that leads nowhere.
    HotFolderSettings folder;
    folder.optionId = *id;
    ASSERT_TRUE(SaveHotFolders({folder}));
    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        test::WhenModal([](HWND list) {
            test::Click(GetDlgItem(list, dialogs::delete_resources::kList), {20, 6});
            test::Click(GetDlgItem(list, dialogs::delete_resources::kDelete));
            test::Key(list, 'W', MK_CONTROL);
        });
        test::ChooseEntry(page, general::kOptionSets,
                          ComboGetCount(page, general::kOptionSets) - 2);  // "<Delete...>"
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(GetResourceName(gPreferenceFile, kOptionSetType, *id), "Archive");
}

TEST_F(OptionsDialogTest, MiddleFactorsDifferFromTheUsualOnes) {
    using namespace dialogs::middle_factors;
    // The dialog shows the usual value plus the stored difference. The usual values are -30 and
    // 30, so a stored 5 appears as 35, and typing -42 stores -42 + 30 = -12. Reset sets the
    // differences to 0, and Cancel brings back 0 and 5.
    WritableGeneralSettings().autoMiddleFactorShadow = 5;
    test::WhenModal([](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kHighlight), "-30");
        EXPECT_EQ(GetItemText(dialog, kShadow), "35");
        test::TypeInto(dialog, kHighlight, "-42");
        EXPECT_EQ(gGeneralSettings.autoMiddleFactorLight, -12);
        // Written in full because dialogs::options has a kReset too, and the names of both
        // namespaces are visible here.
        test::ClickItem(dialog, dialogs::middle_factors::kReset);
        EXPECT_EQ(GetItemText(dialog, kHighlight), "-30");
        EXPECT_EQ(gGeneralSettings.autoMiddleFactorShadow, 0);
        test::ClickItem(dialog, IDCANCEL);
    });
    RunMiddleFactorDialog(nullptr);
    EXPECT_EQ(gGeneralSettings.autoMiddleFactorLight, 0);
    EXPECT_EQ(gGeneralSettings.autoMiddleFactorShadow, 5);
}

TEST_F(OptionsDialogTest, APreviewCanBeGrey) {
    OpenPicture();
    const auto colored = MeasurePreviewDisplay({30, 20}, 1);
    // The click toggles the check box, so the same steps turn grey on in the first run and off in
    // the second. After that the measured colour must be exactly the one from the start.
    const auto switchGrey = [](HWND dialog) {
        ShowTab(dialog, kSpecial);
        test::ClickItem(PageOf(dialog, kSpecial), special::kMonochrome);
        test::ChooseEntry(PageOf(dialog, kSpecial), special::kColorFilter, 2);
        test::ClickItem(dialog, IDOK);
    };
    Run(switchGrey);
    const COLORREF grey = MeasurePreviewDisplay({30, 20}, 1).value();
    EXPECT_EQ(GetRValue(grey), GetGValue(grey));
    EXPECT_GT(GetGValue(grey), 100);
    Run(switchGrey);
    EXPECT_EQ(MeasurePreviewDisplay({30, 20}, 1), colored);
}

TEST_F(OptionsDialogTest, AGreyPreviewChangesTheFilterOnlyMeanwhile) {
    const auto switchGrey = [](HWND dialog) {
        ShowTab(dialog, kSpecial);
        test::ClickItem(PageOf(dialog, kSpecial), special::kMonochrome);
        test::ClickItem(dialog, IDOK);
    };
    // What the preference file gave back while the preview was grey. Choices 0 and 2 both show
    // filter 2 during that time but have to come apart again later, so the stored settings must
    // also carry the earlier choice.
    std::map<int, GeneralSettings> stored;
    for (const int chosen : {0, 2, 3}) {
        WritableGeneralSettings().specialPrescanMonochrome = 0;
        WritableGeneralSettings().specialColourFilter = static_cast<uint8_t>(chosen);
        Run(switchGrey);
        LoadGeneralPreferences({});
        EXPECT_EQ(gGeneralSettings.specialColourFilter, chosen == 0 ? 2 : chosen);
        stored[chosen] = gGeneralSettings;
    }
    // On another day.
    for (const auto& [chosen, settings] : stored) {
        // Only the loaded settings are put in place, as after a new start. Switching grey off has
        // to find the earlier filter in them, and not in something the dialog still remembers.
        WritableGeneralSettings() = settings;
        Run(switchGrey);
        EXPECT_EQ(gGeneralSettings.specialColourFilter, chosen);
    }
}

TEST_F(OptionsDialogTest, AfterUndoAndCancelThePreviewShowsWhatTheFrameHas) {
    OpenPicture();
    for (size_t channel : {kRedTone, kGreenTone, kBlueTone})
        CurrentFrame().toneBlocks[channel].brightness = -30;
    // The brightness was written straight into the frame, so the preview has to be brought up to
    // date before the dark colour is measured.
    RefreshPreviewFromStore();
    const auto dark = MeasurePreviewDisplay({30, 20}, 1);
    Run([&](HWND dialog) {
        const HWND page = PageOf(dialog, kGeneral);
        // "<Load factory settings>" is the last entry.
        test::ChooseEntry(page, general::kOptionSets, ComboGetCount(page, general::kOptionSets));
        ASSERT_NE(MeasurePreviewDisplay({30, 20}, 1), dark);
        // Undo takes back the options but not the corrections that the frame lost. Reset therefore
        // stays enabled, and Cancel still has to restore the brightness and draw the preview
        // again.
        SendCommand(dialog, kUndoCommand);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kReset))) << "the corrections are lost";
        test::ClickItem(dialog, IDCANCEL);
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
        // Each OK raises one alert and leaves the dialog open: first for the file that is no
        // profile, with the colour page brought up, then for the settings that are missing. The
        // output and monitor modes don't appear in the second text, as they lack nothing.
        test::ClickItem(dialog, IDOK);
        ASSERT_EQ(m_alerts.texts.size(), 1u);
        EXPECT_NE(m_alerts.texts[0].find(broken), std::string::npos);
        EXPECT_TRUE(IsWindowVisible(PageOf(dialog, kColor)));

        test::ClickItem(dialog, IDOK);
        ASSERT_EQ(m_alerts.texts.size(), 2u);
        EXPECT_EQ(m_alerts.texts[1],
                  "You've selected the following Colour Management settings:\n\n"
                  "Input -> Internal:\tUse Embedded Profile\n\n"
                  "In order to work properly, the following settings are missing:\n\n"
                  "Internal");
        test::ClickItem(dialog, IDCANCEL);
    });
}

// Unlike a file that is there but can't be read as a profile, a path that leads nowhere is neither
// reported nor emptied on OK, so the choice is still there when the disk is back.
TEST_F(OptionsDialogTest, LeavesProfilesOfAbsentDisksAlone) {
    constexpr char kAway[] = "/no/disk/film.icc";
    StoreText(WritableGeneralSettings().cmsProfileScanT, kAway);
    Run([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileScanT), kAway);
}

TEST_F(OptionsDialogTest, FilmHasAProfileOfItsOwn) {
    WritableOriginalKind().transparent = true;
    Run([&](HWND dialog) {
        const HWND page = PageOf(dialog, kColor);
        test::ChooseEntry(page, color::kInputMode, 2);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, color::kReflectiveProfile)));
        ASSERT_TRUE(IsWindowEnabled(GetDlgItem(page, color::kFilmProfile)));
        // The film profile is still empty, so this OK is refused with an alert and the dialog
        // stays open. The second OK goes through once a profile is chosen, which is why the number
        // of alerts stays at 1.
        test::ClickItem(dialog, IDOK);
        ASSERT_EQ(m_alerts.texts.size(), 1u);
        EXPECT_TRUE(m_alerts.texts[0].ends_with("\nScanner (Transparency)")) << m_alerts.texts[0];
        test::ChooseEntry(page, color::kFilmProfile, "Test input");
        test::ClickItem(dialog, IDOK);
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
        // The name is taken from the page before any file exists, and compared below with the
        // description of the profile embedded in a file that is really written.
        name = GetItemText(PageOf(dialog, kColor), color::kEmbedProfileName);
        test::ClickItem(dialog, IDOK);
    });
    const std::string written = m_home.Folder().File("written.tif");
    ASSERT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, written).problem, "");
    CurrentImage image;
    DescribeImageFile(written, image);
    EXPECT_EQ(image.profile.embedded.GetDescription(), name);
}

// Else people would hear of them at each start.
TEST_F(OptionsDialogTest, ProfilesThatActForMissingOnesCanBeChosen) {
    GeneralSettings& settings = WritableGeneralSettings();
    const std::string standard = LoadText(settings.cmsProfileInternal);
    StoreText(settings.cmsProfileInternal, "/no/disk/working.icc");
    StoreText(settings.cmsProfilePrinter, "/no/disk/printer.icc");
    settings.cmsInternalToOutput = kProfileOutput;
    ASSERT_TRUE(SaveGeneralPreferences({}));
    LoadGeneralPreferences({});
    ASSERT_EQ(m_alerts.texts.size(), 1u);
    // Without its date.
    const auto document = [] {
        const std::string text = ReadWholeFile(makePreferenceFileName(gPreferenceFile, "DFLT"));
        // find gives npos if the tag is absent, and substr throws for a start beyond the end. The
        // min turns that case into an empty text.
        return text.substr(std::min(text.find("<Preferences>"), text.size()));
    };
    const std::string before = document();

    Run([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    EXPECT_EQ(document(), before) << "nothing was chosen";

    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kColor);
        // Chooses the entry that is already selected. Nothing changes on the page, but it counts
        // as a decision for the profile in use, so the missing path may leave the file. The
        // printer path wasn't chosen anew and stays, although the output mode changes.
        test::ChooseEntry(page, color::kWorkingProfile,
                          ComboGetSelection(page, color::kWorkingProfile));
        test::ChooseEntry(page, color::kOutputMode, 1);
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(document().find("working.icc"), std::string::npos);
    EXPECT_NE(document().find("printer.icc"), std::string::npos) << "for another day";
    LoadGeneralPreferences({});
    EXPECT_EQ(LoadText(settings.cmsProfileInternal), standard);
    EXPECT_EQ(settings.cmsInternalToOutput, kRgbOutput);
}

TEST_F(OptionsDialogTest, AChosenProfileIsInTheNextFileAndSeenOnThePreview) {
    OpenPicture();
    const auto before = MeasurePreviewDisplay({30, 20}, 1);

    Run([](HWND dialog) {
        const HWND page = PageOf(dialog, kColor);
        // Comes before the profiles, because the input mode decides whether the reflective profile
        // can be chosen.
        test::ChooseEntry(page, color::kInputMode, 2);
        for (const auto& [combo, name] :
             {std::pair(color::kReflectiveProfile, "Test input"),
              std::pair(color::kWorkingProfile, "Compatible with Adobe RGB (1998)"),
              std::pair(color::kOutputProfile, "Test printer")}) {
            test::ChooseEntry(page, combo, name);
        }
        test::ChooseEntry(page, color::kOutputMode, 2);
        EXPECT_EQ(GetItemText(page, color::kEmbedProfileName), "Test printer");
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());
    // The input profile has red and green exchanged, so a red picture can't keep its colour on the
    // preview once the profile is in use.
    EXPECT_NE(MeasurePreviewDisplay({30, 20}, 1), before);

    const std::string written = m_home.Folder().File("written.tif");
    ASSERT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, written).problem, "");
    CurrentImage image;
    DescribeImageFile(written, image);
    EXPECT_EQ(image.profile.embedded.GetDescription(), "Test printer");
}

}  // namespace
}  // namespace qm
