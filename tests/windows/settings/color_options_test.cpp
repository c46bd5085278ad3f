// Whatever a person changes on the page "CMS" while a picture is open: finished files have the
// colours that they would have if it were opened then.
#include "dialogs/color_options.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/save_frames.h"
#include "engine/color/profile_folders.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/session/general_preferences.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/picture_stores.h"
#include "engine/source/profile_choice.h"
#include "engine/source/profile_origins.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/grey_profile.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "support/undated_file.h"
#include "support/windows/dialog_input.h"
#include "windows/settings/options_dialog.h"

namespace qm {
using namespace dialogs::color_options;
namespace {

// Knows what the pictures are, whether their files say so or not.
struct Photographer : SessionView {
    // Takes the place of the session view for its own lifetime and remembers the earlier one,
    // which the destructor puts back. Questions about profiles then come here instead of to a
    // person.
    Photographer() : before(InstallSessionView(this)) {}
    ~Photographer() override { InstallSessionView(before); }
    bool ChooseImageProfile(ProfileQuestion& question) override {
        ++questions;
        // What was proposed has to be noted first, because the answer below overwrites the kind in
        // the same object.
        proposed = question.kind == ImageProfileKind::kFile ? question.other.GetPath() : "";
        const bool isTagged = question.embedded.IsValid();
        question.kind = isTagged ? ImageProfileKind::kEmbedded : ImageProfileKind::kFile;
        // An embedded profile wins. Without one, a scan gets the input profile if there is a valid
        // one, and the rest count as sRGB. So a scan for which no scanner profile is set is
        // answered with sRGB, too.
        question.chosen = isTagged ? question.embedded
                          : isScan && question.input.IsValid()
                              ? question.input
                              : ColorProfile(InstallStandardProfile(StandardSpace::kSrgb));
        return true;
    }
    SessionView* before;
    bool isScan = false;  // else a photograph in sRGB
    // Tests compare this with exact numbers, since a question too many is as wrong as a missing
    // one.
    int questions = 0;
    // Path of the profile offered with the latest question, or empty when the offer was not a
    // profile file.
    std::string proposed;
};

class ColorOptionsTest : public testing::Test {
 protected:
    ColorOptionsTest() {
        OpenPreferenceFile();
        for (const auto& [name, deviceClass] :
             {std::pair("scanner", kInputClass), std::pair("slides", kInputClass),
              std::pair("working", kDisplayClass), std::pair("printer", kOutputClass)}) {
            WorkingSpace space;
            // The map grows by one with each Install(), so the gammas are 1.4 for the scanner, 1.6
            // for slides, 1.8 for the working space and 2.0 for the printer. No two of the
            // profiles are alike.
            space.gamma = 1.4 + 0.2 * static_cast<double>(m_profiles.size());
            // Exchanging two primaries sets these profiles far apart from an ordinary RGB space,
            // so that one applied by mistake shows in the finished files.
            std::swap(space.primaries[0], space.primaries[1]);
            // The lists on the page are searched for this name, such as "Test scanner", while
            // m_profiles has the path under the short name.
            IccProfile profile = BuildRgbProfile(std::string("Test ") + name, space);
            profile.header.deviceClass = deviceClass;
            Install(name, profile.Serialize());
        }
        Install("light grey", test::MakeGreyProfile(1.2));
        Install("dark grey", test::MakeGreyProfile(2.6));
        LoadGeneralPreferences({});
    }
    ~ColorOptionsTest() override {
        test::EndSession();
        // The kind of original is global and would otherwise reach the next test.
        WritableOriginalKind() = {};
    }

    void Install(const std::string& name, const std::vector<uint8_t>& bytes) {
        // The assignment creates the key, which is what makes the gamma in the constructor rise.
        // Reading a misspelt name later would likewise create an entry, with an empty path, so
        // names have to match exactly.
        m_profiles[name] = GetIcmColorDirectory() + "test " + name + ".icc";
        SaveFileAtomically(m_profiles[name], bytes);
    }

    std::string MakePicture(const std::string& name, bool isTagged,
                            StandardSpace space = StandardSpace::kSrgb) {
        // Writing a name a second time replaces the file under the same path. Tests use that to
        // play another program that changed the picture.
        test::TestPicture picture(20, 10, 3, 8);
        // The 600 samples run from 40 to 189 four times over, which keeps them clear of black and
        // white, where differences between profiles could be lost.
        for (size_t i = 0; i < picture.samples.size(); ++i)
            picture.samples[i] = static_cast<uint8_t>(40 + i % 150);
        if (isTagged) picture.profile = GetStandardProfile(space).GetProfileBytes();
        std::string path = m_home.Folder().File(name);
        test::WriteTiff(path, picture);
        return path;
    }

    static void Open(const std::string& path) {
        // The order matters: the store of the previous picture is closed first, the session then
        // makes the new picture current, its store is opened, and the kind of original is read
        // from that store. A failed ASSERT leaves just this function, so the calling test goes on.
        gSessionFile.Close();
        ASSERT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
        ASSERT_TRUE(OpenPictureStore());
        SetOriginalKind(ReadKindOfPicture(gSessionFile));
    }

    // In colour and in grey.
    std::string Process() {
        std::string files;
        // The braces turn the constant into an int, because the list needs one type for both
        // entries.
        for (const int kind : {int{kColorImageKind}, 0}) {
            FrameSettings frame;
            // Neutral defaults are filled in anew for each file, so that differences between two
            // results come from the colour settings and not from a frame.
            InitFrameSettings(frame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
            frame.imageKind = static_cast<uint8_t>(kind);
            const std::string path = m_home.Folder().File("finished.tif");
            EXPECT_EQ(WriteFrame(frame, OutputType::Tiff, path).problem, "");
            // The bytes of both files are joined into one string, without their dates. Two calls
            // under the same settings thus compare equal, even when time has passed between them.
            files += test::ReadUndated(path);
            // Both rounds use the same name, so the first file makes room for the second.
            std::filesystem::remove(path);
        }
        return files;
    }

    // False when the program refuses what was changed on the page.
    bool Change(const std::function<void(HWND page)>& change) {
        // Alerts of an earlier change would make this one look refused.
        m_alerts.texts.clear();
        test::WhenModal([&](HWND dialog) {
            for (const HWND child : ChildWindows(dialog)) {
                // The options dialog has several child windows, and the change is meant for the
                // page with this identifier.
                if (GetDialogId(child) == kDialog) change(child);
            }
            test::ClickItem(dialog, IDOK);
            // A refused change raises an alert and leaves the dialog open after OK. Without Cancel
            // the modal call below would not return.
            if (!m_alerts.texts.empty()) test::ClickItem(dialog, IDCANCEL);
        });
        RunOptionsDialog(nullptr);
        return m_alerts.texts.empty();
    }

    // Every control of the page with what can be chosen there.
    std::vector<std::pair<int, int>> ListChanges() {
        std::vector<std::pair<int, int>> changes;
        // Change() serves here just to open the page: the callback reads the controls and alters
        // nothing before OK is clicked.
        Change([&](HWND page) {
            for (const HWND control : ChildWindows(page)) {
                const int id = GetDlgCtrlID(control);
                if (!IsWindowEnabled(control)) continue;
                // Entries of a list count from 1, so 0 is free to mark a check box, which is
                // clicked instead of chosen from.
                if (GetWindowType(control) == WindowType::CheckBox) changes.emplace_back(id, 0);
                if (GetWindowType(control) != WindowType::ComboBox) continue;
                constexpr int kMost = 3;  // some machines have dozens of profiles
                for (int entry = 1; entry <= std::min(ComboGetCount(page, id), kMost); ++entry) {
                    // The entry already selected would be no change. A list of five with entry 2
                    // selected gives the entries 1 and 3.
                    if (entry != ComboGetSelection(page, id)) changes.emplace_back(id, entry);
                }
            }
        });
        return changes;
    }

    // Members are destroyed in reverse order: the Photographer gives the session view back first,
    // and the data home, which holds the pictures, goes last.
    test::DataHome m_home;
    test::AlertList m_alerts;
    std::map<std::string, std::string> m_profiles;  // paths
    Photographer m_photographer;
};

TEST_F(ColorOptionsTest, ChangesMeanTheSameForTheOpenPictureAsForOneThatIsOpenedThen) {
    const struct {
        const char* name;
        uint16_t mode;
        bool isTagged = false;
        bool isScan = false;
        bool isKodachrome = false;
    } kPictures[] = {{"photograph", kEmbeddedInput},
                     {"tagged photograph", kEmbeddedInput, true},
                     {"photograph beside scans", kProfileInput},
                     {"tagged photograph beside scans", kProfileInput, true},
                     {"scan", kProfileInput, false, true},
                     {"slide", kProfileInput, false, true, true},
                     {"waiting scan", kPlainInput, false, true}};
    // Opened in between, so that the picture under test is really opened anew and not still the
    // current one.
    const std::string other = MakePicture("other.tif", true);
    const GeneralSettings fresh = gGeneralSettings;
    for (const auto& picture : kPictures) {
        SCOPED_TRACE(picture.name);
        m_photographer.isScan = picture.isScan;
        GeneralSettings& settings = WritableGeneralSettings();
        // Each picture starts from the same settings, whatever the changes made for the one before
        // have left.
        settings = fresh;
        settings.cmsInputToInternal = picture.mode;
        StoreText(settings.cmsProfileGrey, m_profiles["light grey"]);
        StoreText(settings.cmsProfilePrinter, m_profiles["printer"]);
        // The other modes start without a scanner profile, so the changes on the page include
        // naming the first one.
        if (picture.mode == kProfileInput) {
            StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
            StoreText(settings.cmsProfileScanT, m_profiles["scanner"]);
            StoreText(settings.cmsProfileKodachrome, m_profiles["slides"]);
        }
        WritableOriginalKind().transparent = picture.isKodachrome;
        settings.internalKodachrome = picture.isKodachrome;
        const std::string path = MakePicture(picture.name + std::string(".tif"), picture.isTagged);
        Open(path);
        ASSERT_TRUE(KeepFilmOfPicture(gSessionFile));
        // The result before a change, against which the changes below are measured.
        const std::string first = Process();

        const std::vector<std::pair<int, int>> changes = ListChanges();
        // Guards against a page that was not found or has its controls disabled; the loop would
        // then pass without testing anything.
        EXPECT_GT(changes.size(), 10u);
        for (const auto& change : changes) {
            const int control = change.first, entry = change.second;
            SCOPED_TRACE(testing::Message() << "control " << control << ", entry " << entry);
            int before = 0;
            const bool isAccepted = Change([&](HWND page) {
                // Read before the choice is made, because the way back further down needs the old
                // entry. For a check box it goes unused, since a second click undoes the first.
                before = ComboGetSelection(page, control);
                entry ? test::ChooseEntry(page, control, entry) : test::ClickItem(page, control);
            });
            // The picture is still open here and has not been loaded again; this is the result
            // that a fresh opening has to confirm.
            const std::string changed = Process();
            const bool isAboutFiles =
                control != kAskMissing && control != kAskMismatch && control != kMonitorMode;
            // Finished files may differ from before just when the control concerns files and the
            // change was accepted. A refused change that still altered the output fails here, and
            // so does an effect of the two questions or of the monitor.
            EXPECT_TRUE(changed == first || (isAboutFiles && isAccepted));
            if (!isAccepted) continue;
            Open(other);
            Open(path);
            // This is the rule under test: opening the picture under the new settings gives the
            // same bytes as following the change while it was open.
            EXPECT_TRUE(Process() == changed) << "opened again";
            EXPECT_TRUE(Change([&](HWND page) {
                entry ? test::ChooseEntry(page, control, before) : test::ClickItem(page, control);
            }));
            // Going back also restores the starting point for the next change in the list.
            EXPECT_TRUE(Process() == first) << "changed back";
        }
    }
}

TEST_F(ColorOptionsTest, ANewScannerProfileIsForScansAndNotForPhotographs) {
    // Chooses input by profile and a profile for reflective originals, then returns the path of
    // the profile from which the open picture is now converted.
    const auto choose = [&](const char* profile) {
        EXPECT_TRUE(Change([&](HWND page) {
            test::ChooseEntry(page, kInputMode, 2);
            test::ChooseEntry(page, kReflectiveProfile, profile);
        }));
        return gCurrentImage.profile.transform->GetSource().GetPath();
    };
    Open(MakePicture("photograph.tif", false));
    EXPECT_EQ(m_photographer.questions, 1);
    EXPECT_EQ(choose("Test scanner"), InstallStandardProfile(StandardSpace::kSrgb));
    // The new scanner profile raised the question again, and the answer for a photograph was sRGB,
    // so the choice on the page did not override it.
    EXPECT_EQ(m_photographer.questions, 2);
    EXPECT_TRUE(Change([&](HWND page) { test::ChooseEntry(page, kInputMode, 3); }));
    EXPECT_EQ(gGeneralSettings.cmsInputToInternal, kEmbeddedInput);
    EXPECT_EQ(m_photographer.questions, 2) << "that was answered before there was a scanner";

    // In this mode the picture is opened without a question and without a profile being settled.
    WritableGeneralSettings().cmsInputToInternal = kPlainInput;
    Open(MakePicture("scan.tif", false));
    // The Photographer would have answered sRGB here, since isScan is false. That the scanner's
    // profile is used shows that nobody was asked.
    EXPECT_EQ(choose("Test scanner"), m_profiles["scanner"]);
    EXPECT_EQ(choose("Test slides"), m_profiles["slides"]);
    EXPECT_EQ(m_photographer.questions, 2) << "it was waiting for them";
}

// Nothing says yet for which scanner it is.
TEST_F(ColorOptionsTest, AScannersProfileIsNeverTakenForCameraPhotographs) {
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    settings.cmsInputToInternal = kProfileInput;
    const struct {
        const char* name;
        bool isPhotograph;
        std::string profile;
    } kPictures[] = {{"photograph.tif", true, InstallStandardProfile(StandardSpace::kSrgb)},
                     {"scan.tif", false, m_profiles["scanner"]}};
    // Without questions the program has to tell scan from photograph by the file itself; with
    // them, the same judgement shows in what it proposes.
    for (const bool asks : {false, true}) {
        settings.specialCmPoliciesAskMissing = asks;
        for (const auto& [name, isPhotograph, profile] : kPictures) {
            SCOPED_TRACE(name);
            test::TestPicture picture(20, 10, 3, 8);
            // MakePicture() has no way to set this mark, so the picture is built here.
            picture.isPhotograph = isPhotograph;
            test::WriteTiff(m_home.Folder().File(name), picture);
            m_photographer.isScan = !isPhotograph;
            m_photographer.questions = 0;
            Open(m_home.Folder().File(name));
            EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), profile);
            // The flag is compared as a number: one question when asking is on, none when it is
            // off.
            EXPECT_EQ(m_photographer.questions, asks);
            if (asks) {
                // For a photograph no profile file may be offered, although one is set for the
                // scanner.
                EXPECT_EQ(m_photographer.proposed, isPhotograph ? "" : profile);
            }
        }
    }
}

// Nobody is asked about greys then.
TEST_F(ColorOptionsTest, AGreyPictureKeepsItsAnswerWhenThereIsAScannersProfile) {
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileGrey, m_profiles["light grey"]);
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    test::TestPicture picture(20, 10, 1, 8);
    // One even grey is enough, because a different grey profile would shift the whole area.
    std::ranges::fill(picture.samples, 120);
    const std::string path = m_home.Folder().File("grey.tif");
    test::WriteTiff(path, picture);
    Open(path);
    const std::string first = Process();
    // Neither mode may change the answer given at the first opening, and the count below shows
    // that it was not asked for again.
    for (const uint16_t mode : {kProfileInput, kEmbeddedInput}) {
        settings.cmsInputToInternal = mode;
        Open(path);
        EXPECT_TRUE(Process() == first) << mode;
    }
    EXPECT_EQ(m_photographer.questions, 1);
    settings.cmsInputToInternal = kPlainInput;
    Open(path);
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone) << "as for all";
}

// They don't name their devices, so that their folder stands for the scanner.
TEST_F(ColorOptionsTest, PhotographsAmongScansKeepTheProfileThatWasNamedForThem) {
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    const std::string path = MakePicture("photograph.tif", false);
    const std::string scan = MakePicture("scan.tif", false);
    Open(path);
    const std::string first = Process();
    // Ties the scanner's profile to the origin of the scan. The photograph lies in the same folder
    // and would fall under the same rule, if the answer given for it did not count for more.
    UseProfileForOrigin(m_profiles["scanner"], scan);
    settings.cmsInputToInternal = kProfileInput;
    Open(scan);
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["scanner"]);
    // The scan was settled by its origin. A question would have raised the count to 2 and been
    // answered with sRGB.
    EXPECT_EQ(m_photographer.questions, 1);
    settings.specialCmPoliciesAskMissing = 0;
    Open(path);
    EXPECT_TRUE(Process() == first);
    settings.specialCmPoliciesAskMissing = 1;
    Open(path);
    // With questions turned on the photograph is asked about once more, and the same answer leads
    // to the same file.
    EXPECT_EQ(m_photographer.questions, 2);
    EXPECT_TRUE(Process() == first);
}

TEST_F(ColorOptionsTest, ASecondRunKnowsWhatWasAnsweredWhenThePictureWasOpened) {
    // Working on a copy of the preference file puts the program in the position of a second run.
    gPreferenceFile.OpenCopy(gPreferenceFile);
    m_photographer.isScan = true;
    StoreText(WritableGeneralSettings().cmsProfileScanR, m_profiles["scanner"]);
    Open(MakePicture("scan.tif", false));
    for (const uint8_t asks : {0, 1}) {
        // Has to be read before the setting changes, since FollowProfileRules() is given the old
        // rules to follow the change from.
        const ProfileRules before = GetProfileRules();
        WritableGeneralSettings().specialCmPoliciesAskMissing = asks;
        FollowProfileRules(before);
        EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["scanner"]);
        // Turning the question off and on again must not repeat it for a picture that is already
        // open.
        EXPECT_EQ(m_photographer.questions, 1);
    }
}

// The first one has the picture open, too.
TEST_F(ColorOptionsTest, ASecondRunAsksOnceAboutAPictureThatIsOpenedAgain) {
    const std::string path = MakePicture("scan.tif", false);
    const std::string other = MakePicture("other.tif", true);
    WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
    Open(path);
    gSessionFile.Close();
    ResourceFile first;
    // Stands for the first run, which holds the picture's store. The session file had to be closed
    // before, as it had the same store open.
    ASSERT_TRUE(first.Open(GetStorePath(GetCurrentDeviceName())));
    gPreferenceFile.OpenCopy(gPreferenceFile);
    WritableGeneralSettings().specialCmPoliciesAskMissing = 1;
    for (const std::string& next : {path, other, path}) {
        gSessionFile.Close();
        // These steps are made by hand because Open() insists on getting the store, and that is
        // refused for the picture held by the first run.
        ASSERT_EQ(SourceStartSession({}, {.path = next, .mayAsk = true}), SourceStart::kStarted);
        EXPECT_EQ(OpenPictureStore(), next == other);
        // The question comes in the first round. In the third it must not come again, though the
        // store could not be opened and the tagged picture was open in between.
        EXPECT_EQ(m_photographer.questions, 1);
    }
}

// By another program.
TEST_F(ColorOptionsTest, APhotographWhoseProfileWasRemovedIsNotProposedAsAScan) {
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    settings.cmsInputToInternal = kProfileInput;
    UseProfileForOrigin(m_profiles["scanner"], MakePicture("scan.tif", false));
    const std::string path = MakePicture("photograph.tif", true);
    Open(path);
    // The same path now holds a file without a profile, in a folder that is tied to the scanner by
    // the line for scan.tif.
    MakePicture("photograph.tif", false);
    Open(path);
    EXPECT_EQ(m_photographer.questions, 2);
    // The offer was no profile file, so the folder's scanner profile was not taken for this
    // picture.
    EXPECT_EQ(m_photographer.proposed, "");
}

TEST_F(ColorOptionsTest, AScanThatAnotherProgramConvertedHasItsNewProfile) {
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    settings.cmsInputToInternal = kProfileInput;
    m_photographer.isScan = true;
    const std::string path = MakePicture("scan.tif", false);
    Open(path);
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["scanner"]);
    // Two different embedded profiles in turn: the second round shows that an answer given for the
    // first one does not hold for the next.
    for (const StandardSpace space : {StandardSpace::kSrgb, StandardSpace::kWideRgb}) {
        MakePicture("scan.tif", true, space);
        Open(path);
        EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kEmbedded);
        // After this answer the file's own profile is set aside, and opening the unchanged file
        // again keeps it so without a question.
        AnswerWithInputProfile();
        Open(path);
        EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
    }
    // One question for the untagged scan and one after each of the two conversions.
    EXPECT_EQ(m_photographer.questions, 3);
}

// They don't say which profile the file had.
TEST_F(ColorOptionsTest, AnswersGivenInAnEarlierVersionStillHold) {
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    settings.cmsInputToInternal = kProfileInput;
    const std::string path = MakePicture("tagged.tif", true);
    Open(path);
    std::vector<uint8_t> answer;
    // The older layout has two numbers, the input mode and the kind of answer, followed by two
    // paths that each end in a zero byte: the input profile of that time, then the chosen one.
    AppendField(answer, int32_t{kProfileInput});
    AppendField(answer, static_cast<int32_t>(ImageProfileKind::kFile));
    for (const char* const profile : {"scanner", "slides"}) {
        answer.insert(answer.end(), m_profiles[profile].begin(), m_profiles[profile].end());
        answer.push_back(0);
    }
    ASSERT_TRUE(AddResource(gSessionFile, MakeFourCharCode("FPrA"), 128, answer, ""));
    Open(path);
    // The second path counts, as it is the profile that was chosen; the first merely tells under
    // which input profile.
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["slides"]);
    EXPECT_EQ(m_photographer.questions, 1);
}

TEST_F(ColorOptionsTest, PeopleAreAskedAgainWhenTheChosenProfileIsGone) {
    const std::string path = MakePicture("scan.tif", false);
    Open(path);
    const ProfileRules rules = GetProfileRules();
    // The answer carries the present mode and input profile, so that it fits the rules under which
    // the picture is opened below.
    KeepProfileAnswers({{.inputMode = rules.inputMode,
                         .kind = static_cast<int32_t>(ImageProfileKind::kFile),
                         .inputProfile = rules.inputProfile,
                         .profile = m_profiles["slides"]}});
    // With questions turned off, the second one below can come just from the loss of the profile.
    WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
    Open(path);
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["slides"]);
    EXPECT_EQ(m_photographer.questions, 1);
    std::filesystem::remove(m_profiles["slides"]);
    // The first opening asks because the file is gone, the second finds the new answer. If that
    // were not kept, the count would reach 3.
    for (int again = 0; again < 2; ++again) {
        Open(path);
        EXPECT_EQ(m_photographer.questions, 2) << "the answer is kept";
    }
}

// Both were calibrated.
TEST_F(ColorOptionsTest, PaperHasItsProfileAlsoAfterFilmHadNone) {
    GeneralSettings& settings = WritableGeneralSettings();
    settings.cmsInputToInternal = kProfileInput;
    StoreText(settings.cmsProfileScanR, m_profiles["scanner"]);
    StoreText(settings.cmsProfileScanT, m_profiles["slides"]);
    WritableOriginalKind().transparent = true;
    const std::string path = MakePicture("scan.tif", false);
    Open(path);
    UseProfileForOrigin(m_profiles["scanner"], path);
    // An answer for film that names neither kind nor profile. It is tied to the input profile for
    // slides, so it must not reach paper, whose input profile is the scanner's.
    KeepProfileAnswers({{.inputMode = kProfileInput, .inputProfile = m_profiles["slides"]}});
    AssignImageProfile();
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone);
    SetOriginalKind({});
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["scanner"]);
    // Going back to film has to find the earlier answer again, not the profile that paper was
    // given in between.
    SetOriginalKind({.transparent = true});
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone);
}

TEST_F(ColorOptionsTest, AFilmIsAskedAboutAfterThePaperHadTheScannersProfile) {
    StoreText(WritableGeneralSettings().cmsProfileScanR, m_profiles["scanner"]);
    m_photographer.isScan = true;
    Open(MakePicture("scan.tif", false));
    // Film has no profile of its own in the settings, so the first round asks a second time. The
    // return to paper finds its earlier answer, and the count stays at 2.
    for (const bool isFilm : {true, false}) {
        WritableOriginalKind().transparent = isFilm;
        AssignImageProfile();
        EXPECT_EQ(m_photographer.questions, 2);
    }
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), m_profiles["scanner"]);
}

}  // namespace
}  // namespace qm
