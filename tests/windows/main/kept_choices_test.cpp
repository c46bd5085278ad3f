// Whatever somebody has chosen for a picture is still there when they come back to it, also when it
// came along from the picture before, from the light table or from a question. A new choice that a
// finished image depends on gets a row in the table of choices, a new kind of picture one in the
// table at the end.
#include <algorithm>
#include <array>
#include <functional>

#include "dialogs/assign_profile.h"
#include "dialogs/color_options.h"
#include "dialogs/dust.h"
#include "dialogs/expansion_page.h"
#include "dialogs/general_options.h"
#include "dialogs/grey_conversion.h"
#include "dialogs/negative.h"
#include "dialogs/options.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/save_frames.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/settings_sets.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/preview/film_base.h"
#include "engine/raw/develop_engine.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/picture_stores.h"
#include "engine/source/source_list.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/plain_picture.h"
#include "support/raw_fixture.h"
#include "support/tiff_fixture.h"
#include "support/undated_file.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/retouch/dust_dialog.h"
#include "windows/selective/grey_dialog.h"

namespace qm {
namespace {

// One picture more than kMostRecentImages, so that a list of that length has dropped the chosen
// picture by the time a test comes back to it.
constexpr int kOthers = kMostRecentImages + 1;
// Height of the band at the top whose level depends on the picture's number. Comparisons between
// two different pictures start below it.
constexpr int kStripe = 8;  // rows

// A row of the table of choices. `choose` has to leave `picture` open, because the finished image
// is taken right after it. `changeMind` runs once, on the first of the other pictures, and makes
// the later ones differ from the chosen one.
struct Choice {
    const char* name;
    // Opens the picture, which has the choice then. `first` is the one before it in its series.
    std::function<void(const std::string& first, const std::string& picture)> choose;
    // With the next picture open: what the person wants from there on.
    std::function<void()> changeMind = [] {};
    bool isCameraRaw = false;

    // GoogleTest finds this by argument-dependent lookup and prints the name instead of the bytes
    // of the struct.
    friend void PrintTo(const Choice& choice, std::ostream* out) { *out << choice.name; }
};

// The defaults describe an 8-bit colour positive. The table at the end fills the fields by
// position, so a new field belongs behind the existing ones. With isRaw the picture comes from
// MakeRawPicture, which ignores channels and bits.
struct Kind {
    const char* name;
    int channels = 3;
    int bits = 8;
    bool isNegative = false;
    bool hasInfrared = false;
    bool isRaw = false;

    friend void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }
};

// A failed ASSERT leaves only this function, so the calling test runs on with whatever picture was
// open before.
void Open(const std::string& picture) { ASSERT_EQ(OpenPicture(picture), SwitchResult::kSwitched); }

class PicturesOfASeries : public MainWindowTest {
 protected:
    // The same scratched scene under another stripe, so that no picture is a copy of another one.
    std::string MakePicture(int number, const Kind& kind = {}) const {
        test::TestPicture picture(90, 60, kind.channels, kind.bits);
        for (int y = 0; y < picture.height; ++y) {
            for (int x = 0; x < picture.width; ++x) {
                for (int k = 0; k < kind.channels; ++k) {
                    // Below the stripe the level doesn't depend on the number: at x = 10, y = 20
                    // the three channels get 90, 90 and 110 in every picture. Column 40 is 40
                    // levels brighter, which is the scratch that RemoveScratches works on. The
                    // highest level there is 60 + 89 + 59 = 208, so nothing clips at 8 bits.
                    const int level = y < kStripe
                                          ? 20 * number
                                          : 60 + x + (k == 0 ? y : 20 * k) + (x == 40 ? 40 : 0);
                    // Moves the 8-bit level to the upper byte for 16 bits: 90 becomes 23040.
                    picture.At(x, y, k) = static_cast<uint16_t>(level << (kind.bits - 8));
                }
            }
        }
        if (kind.hasInfrared) {
            // Dividing by 3 gives one infrared value per pixel only with three channels, so a kind
            // with infrared can't be grey.
            picture.infrared.assign(picture.samples.size() / 3, 50000);
            // The step of 277 goes three rows down and seven columns to the right, which scatters
            // 20 dark specks over the 5400 pixels instead of lining them up.
            for (size_t i = 0; i < picture.infrared.size(); i += 90 * 3 + 7)
                picture.infrared[i] = 5000;
        }
        const std::string path = m_home.Folder().File("scan" + std::to_string(number) + ".tif");
        test::WriteTiff(path, picture);
        return path;
    }
    std::string MakeRawPicture(int number) const {
        test::DngFile dng;
        dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
        dng.sensor = test::SensorSamples(60, 40);
        for (int32_t y = 0; y < dng.sensor.height; ++y) {
            // Here the number raises every sample by one step instead of filling a stripe: where x
            // + y is 10, picture 0 has 700 and picture 3 has 703.
            for (int32_t x = 0; x < dng.sensor.width; ++x)
                dng.sensor.At(y, x) = static_cast<uint16_t>(500 + 20 * (x + y) + number);
        }
        const std::string path = m_home.Folder().File("photo" + std::to_string(number) + ".dng");
        EXPECT_TRUE(SaveFileAtomically(path, test::MakeDng(dng)));
        return path;
    }
    // Writes the open picture to a TIFF and reads that back, so that the comparison covers the
    // whole way to a file. Each call replaces the same finished.tif; what has to outlast the next
    // call is the returned picture, not the path.
    test::PlainPicture Finish() const {
        const std::string path = m_home.Folder().File("finished.tif");
        const WriteResult written = WriteFrame(CurrentFrame(), OutputType::Tiff, path);
        EXPECT_EQ(written.outcome, WriteResult::kWritten) << written.problem;
        return test::ReadPlainPicture(path);
    }
    // Counts a pixel once, however many of its three planes differ. Pictures of unequal size count
    // as different in every pixel of `a`, which is how a turn from 90 x 60 to 60 x 90 shows up.
    // `firstRow` skips whole rows: 8 rows of 90 pixels start the count at index 720.
    static size_t CountOtherPixels(const test::PlainPicture& a, const test::PlainPicture& b,
                                   size_t firstRow = 0) {
        if (a.width != b.width || a.height != b.height) return a.planes[0].size();
        size_t count = 0;
        for (size_t i = firstRow * a.width; i < a.planes[0].size(); ++i)
            count += std::ranges::any_of(std::array{0, 1, 2},
                                         [&](int k) { return a.planes[k][i] != b.planes[k][i]; });
        return count;
    }
};
class KeptChoices : public PicturesOfASeries, public testing::WithParamInterface<Choice> {};

TEST_P(KeptChoices, FinishedPixelsAreTheSameAsBefore) {
    std::vector<std::string> pictures;
    // Picture 0 comes before the chosen one, picture 1 is the chosen one, and the remaining
    // kOthers are opened after it.
    for (int i = 0; i < kOthers + 2; ++i)
        pictures.push_back(GetParam().isCameraRaw ? MakeRawPicture(i) : MakePicture(i));
    const std::string& chosen = pictures[1];
    test::PlainPicture before;
    RunSession([&](HWND) {
        // Keeps the question about a missing profile from interrupting each opening. The row about
        // that question switches it on again in its `choose`.
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        GetParam().choose(pictures[0], chosen);
        before = Finish();
        for (int i = 2; i < kOthers + 2; ++i) {
            Open(pictures[i]);
            // Only once the next picture is open, so that the change can't touch the chosen one,
            // and early enough for the pictures after it to follow.
            if (i == 2) GetParam().changeMind();
        }
        // Without a visible difference from the last picture, the equalities below would prove
        // nothing. The stripe is left out because it differs anyway.
        EXPECT_GT(CountOtherPixels(Finish(), before, kStripe), 0) << "the choice can't be seen";
        Open(chosen);
        EXPECT_EQ(CountOtherPixels(Finish(), before), 0);
        // Puts another picture between the chosen one and its copy, so that the copy can't simply
        // go on with what is still open.
        Open(pictures.back());

        const std::string copy = m_home.Folder().File("copy" + SplitPath(chosen).extension);
        std::filesystem::copy_file(chosen, copy);
        CopyPictureWork(chosen, copy);  // as into an album
        Open(copy);
        EXPECT_EQ(CountOtherPixels(Finish(), before), 0) << "of the copy";
    });
    // Nothing is chosen in this second session, so a match has to come from what the first one
    // stored. `before` lives outside both sessions for this comparison.
    RunSession([&](HWND) {
        Open(chosen);
        EXPECT_EQ(CountOtherPixels(Finish(), before), 0) << "after the program has started anew";
    });
}

void SetContrast(int16_t contrast) {
    for (ToneChannelBlock& tones : CurrentFrame().toneBlocks) tones.contrast = contrast;
}

// Call it before the step that raises the question, since the clicks happen while that dialog is
// open. Each call answers one question. The answer is captured by value because the function has
// returned by then.
void AnswerProfileQuestion(int answer) {
    test::WhenModal([answer](HWND dialog) {
        test::Click(GetDlgItem(dialog, answer));
        test::Click(GetDlgItem(dialog, dialogs::assign_profile::kOk));
    });
}

// In the film window, which opens by itself.
void ApplyWholeFilm() {
    using namespace dialogs::expansion_page;
    // Switching to negative is what opens the window; its messages have to be handled before the
    // search below can find it.
    SetNegativeMode(true);
    test::Pump();
    for (const HWND window : CollectOwnWindows()) {
        for (const HWND page : ChildWindows(window)) {
            // The right page is recognised by its Apply button, whichever window it sits in.
            if (!GetDlgItem(page, kApply)) continue;
            test::ClickItem(window, dialogs::negative::kMore);
            // The order matters: the ends of the film are measured first and applied afterwards.
            for (const int button : {kMeasureNow, kApply}) test::ClickItem(page, button);
            return test::Pump();  // the tones follow
        }
    }
    FAIL() << "no film window";
}

// Tab 0 leaves the weighted mixture and tab 1 the one of six colours, as
// NewPicturesBeginWithWhatWasChosenLast checks. The clicks are registered first because the dialog
// runs until it is closed.
void MixGrey(int tab) {
    CurrentFrame().imageKind = 1;
    test::WhenModal([tab](HWND dialog) {
        test::ClickTab(dialog, dialogs::grey_conversion::kTabs, tab);
        test::ClickItem(dialog, IDOK);
    });
    RunGreyConversionDialog(GetMainWindow());
}

// Both variants enter the same dust settings and differ only in the expert box, so a difference in
// the image comes from the values behind that box.
void RemoveScratches(bool isExpert) {
    using namespace dialogs::dust;
    CurrentFrame().dustMode = kVisibleDust;
    DustSettings& set = CurrentFrame().dustSets[0];
    set.generalRemoval = set.scratchRemoval = set.verticalScratches = 1;
    set.scratchLength = 20;
    test::WhenModal([isExpert](HWND dialog) {
        // A click toggles the box, so it is clicked only if its state isn't the wanted one yet.
        if (IsItemChecked(dialog, kExpert) != isExpert) test::ClickItem(dialog, kExpert);
        test::ClickItem(dialog, IDOK);
    });
    RunDustScratchDialog(GetMainWindow());
}

// Anything that is to reach the picture from outside has to be set before Open(picture). Rows
// without a `changeMind` leave the later pictures as they open.
const Choice kChoices[] = {
    {"SettingsOfThePictureBefore",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         SetContrast(40);
         WritableGeneralSettings().generalKeepSetting = 1;
         Open(picture);
     },
     [] {
         // Switching the option off isn't enough: the picture now open has already taken over the
         // contrast of 40, so that is reset too.
         WritableGeneralSettings().generalKeepSetting = 0;
         SetContrast(0);
     }},
    {"DevelopmentOfThePictureBefore",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         gRawDevelopEngine.settings.exposure = 1;
         WritableGeneralSettings().generalKeepSetting = 1;
         Open(picture);
     },
     [] {
         WritableGeneralSettings().generalKeepSetting = 0;
         gRawDevelopEngine.settings.exposure = 0;
     },
     true},
    {"SettingsForNewPictures",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         FrameSettings frame = CurrentFrame();
         SetContrast(40);
         // Afterwards `frame` holds the contrast of 40 and the open picture has its old settings
         // back. Only the stored set can then bring the contrast to the next picture.
         std::swap(frame, CurrentFrame());
         WritableGeneralSettings().internalDefaultSettingRsrcId =
             SaveSettingsSet(gPreferenceFile, "contrast", frame).value_or(0);
         Open(picture);
     },
     [] { WritableGeneralSettings().internalDefaultSettingRsrcId = 0; }},
    {"TurnOnTheLightTable",
     [](const std::string&, const std::string& picture) {
         // The turn is stored while the picture is still closed, so it can take effect only
         // through the opening that follows.
         KeepTurn(picture, WaitingTurn{{.mirrorX = true, .swapAxes = true}});
         SaveKeptTurns();
         Open(picture);
     }},
    {"FilmOfThePictureBefore",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         SetNegativeMode(true);
         Open(picture);
     },
     [] { SetNegativeMode(false); }},
    {"PositiveAmongNegatives",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         SetNegativeMode(true);
         Open(picture);
         // The picture came in as a negative from the one before. Switching that off is the
         // choice, and `changeMind` returns the others to negative.
         SetNegativeMode(false);
     },
     [] { SetNegativeMode(true); }},
    {"KindOfOriginalOfThePictureBefore",
     [](const std::string& first, const std::string& picture) {
         GeneralSettings& settings = WritableGeneralSettings();
         settings.cmsInputToInternal = kProfileInput;
         // The two slots get different profiles; with equal ones it couldn't be seen which was
         // used.
         StoreText(settings.cmsProfileScanR, InstallStandardProfile(StandardSpace::kWideRgb));
         StoreText(settings.cmsProfileScanT, InstallStandardProfile(StandardSpace::kSrgb));
         Open(first);
         EXPECT_TRUE(SaveSessionSettings({.transparent = true}, HostPreferenceContext()));
         Open(picture);
     },
     [] { EXPECT_TRUE(SaveSessionSettings({}, HostPreferenceContext())); }},
    {"AnswerAboutTheProfile",
     [](const std::string&, const std::string& picture) {
         using namespace dialogs::assign_profile;
         WritableGeneralSettings().specialCmPoliciesAskMissing = 1;
         StoreText(WritableGeneralSettings().specialPreferredProfilePath,
                   InstallStandardProfile(StandardSpace::kSrgb));
         // The first answer is for the chosen picture, the next kOthers are for the others. None
         // is left for coming back to the picture or for opening its copy, so the first answer has
         // to be remembered.
         AnswerProfileQuestion(kOther);
         for (int i = 0; i < kOthers; ++i) AnswerProfileQuestion(kNoProfile);
         Open(picture);
     }},
    {"EndsOfTheFilm",
     [](const std::string&, const std::string& picture) {
         Open(picture);
         ApplyWholeFilm();
     }},
    {"MixtureOfGrey",
     [](const std::string&, const std::string& picture) {
         Open(picture);
         MixGrey(0);
     },
     [] { MixGrey(1); }},
    {"ExpertValuesOfTheDustWindow",
     [](const std::string&, const std::string& picture) {
         Open(picture);
         RemoveScratches(true);
     },
     [] { RemoveScratches(false); }},
};
INSTANTIATE_TEST_SUITE_P(Choices, KeptChoices, testing::ValuesIn(kChoices),
                         [](const auto& choice) { return choice.param.name; });

TEST_F(PicturesOfASeries, HasTheSameColoursInAJob) {
    RunSession([&](HWND) {
        std::vector<std::string> pictures;
        // Opens kOthers + 1 pictures, so that kOthers of them follow the first before the job is
        // made.
        for (int i = 0; i <= kOthers; ++i) {
            pictures.push_back(MakePicture(i));
            AnswerProfileQuestion(dialogs::assign_profile::kNoProfile);
            Open(pictures.back());
        }
        Job job = MakeNewJob();
        job.output = {m_home.Folder().File("job"), OutputType::Tiff, {}};
        // Both entries are made from the same frame, so a difference in colour could only come
        // from what is kept for each picture.
        for (const std::string& picture : {pictures.front(), pictures.back()})
            AddEntry(job, MakeDroppedEntry(CurrentFrame(), picture));
        const std::vector<PlannedFile> plan = PlanJob(job, {0, 1});
        ASSERT_TRUE(RunJobEntries(job, plan));
        const auto first = test::ReadPlainPicture(plan[0].path);
        const auto last = test::ReadPlainPicture(plan[1].path);
        EXPECT_EQ(CountOtherPixels(first, last, kStripe), 0);
    });
}

// Whoever looks at an old picture doesn't choose it as the pattern of new ones.
TEST_F(PicturesOfASeries, NewPicturesBeginWithWhatWasChosenLast) {
    std::vector<std::string> pictures;
    for (int i = 0; i < 5; ++i) pictures.push_back(MakePicture(i));
    // Opens a picture and returns the grey mode and film base in force then, so that one
    // comparison checks both.
    const auto open = [&](int number) {
        Open(pictures[number]);
        return std::pair(gGreyConversionSettings.mode, gChosenFilmBase);
    };
    constexpr int kWeighted = 0, kSixColors = 1;
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        open(kWeighted);
        ApplyWholeFilm();
        MixGrey(0);
        const auto weighted = std::pair(int32_t{kWeightedGrey}, gChosenFilmBase);
        // Without a film base here, the second half of `weighted` would equal that of `sixColors`,
        // and the comparisons would no longer tell the film bases apart.
        ASSERT_TRUE(weighted.second);
        open(kSixColors);
        MixGrey(1);
        const std::pair sixColors(int32_t{kSixColorGrey}, std::optional<FilmLevels>());
        EXPECT_EQ(open(kWeighted), weighted);
        // Picture 2 is new and follows the last choice, six colours, although the weighted picture
        // was the last one looked at.
        EXPECT_EQ(open(2), sixColors);
        EXPECT_EQ(open(kWeighted), weighted);
        // With the frame comes what its colours depend on.
        WritableGeneralSettings().generalKeepSetting = 1;
        EXPECT_EQ(open(3), weighted);
        // Keeping settings affects only new pictures: this one already has its own and doesn't
        // take those of picture 3.
        EXPECT_EQ(open(kSixColors), sixColors);
        WritableGeneralSettings().generalKeepSetting = 0;
        EXPECT_EQ(open(3), weighted);
        // Picture 3 took the weighted values over without anybody choosing them, so the next new
        // picture still begins with six colours.
        EXPECT_EQ(open(4), sixColors);
    });
}

class KindsOfPictures : public PicturesOfASeries, public testing::WithParamInterface<Kind> {
 protected:
    std::string MakePictureOfKind(int number) const {
        return GetParam().isRaw ? MakeRawPicture(number) : MakePicture(number, GetParam());
    }
    // Compares the file itself, not just its pixels. The content is returned because the next call
    // replaces finished.tif.
    std::string Process() const {
        Finish();
        return test::ReadUndated(m_home.Folder().File("finished.tif"));
    }
    // The question about profiles, which may come again and again.
    static void KeepAnswering() {
        // Registers itself again before clicking, so that an answer is already waiting if closing
        // this dialog leads to the next question.
        test::WhenModal([](HWND dialog) {
            KeepAnswering();
            test::ClickItem(dialog, dialogs::assign_profile::kOther);
            test::ClickItem(dialog, dialogs::assign_profile::kOk);
        });
    }
    static void ChangeOptions(int tab, int pageId, const std::function<void(HWND page)>& change) {
        // Drops the answer that KeepAnswering still has waiting, which would otherwise be given to
        // the options dialog.
        test::ForgetInput();
        // Capturing by reference is fine here because the command below runs the dialog to its end
        // before this function returns.
        test::WhenModal([&](HWND dialog) {
            test::ClickTab(dialog, dialogs::options::kTabs, tab);
            for (const HWND page : ChildWindows(dialog)) {
                if (GetDialogId(page) == pageId) change(page);
            }
            test::ClickItem(dialog, IDOK);
        });
        RunCommand(kOptionsCommand);
        test::Pump();
    }
    static void SetGamma(const char* gamma) {
        using namespace dialogs::general_options;
        ChangeOptions(0, kDialog, [gamma](HWND page) {
            // Both fields are set so that the change reaches 8-bit and 16-bit kinds alike.
            for (const int field : {kGamma, kGamma48Bit}) {
                // Selects the old text, so that typing replaces it instead of adding to it.
                SendMessage(GetDlgItem(page, field), EM_SETSEL, 0, -1);
                test::Type(GetDlgItem(page, field), gamma);
            }
        });
    }
};

TEST_P(KindsOfPictures, GiveTheSameFileWheneverTheyAreProcessed) {
    const std::string picture = MakePictureOfKind(0);
    std::string first;
    RunSession([&](HWND) {
        StoreText(WritableGeneralSettings().specialPreferredProfilePath,
                  InstallStandardProfile(StandardSpace::kSrgb));
        KeepAnswering();
        Open(picture);
        SetNegativeMode(GetParam().isNegative);
        test::Pump();
        if (GetParam().hasInfrared) CurrentFrame().dustMode = kInfraredDust;
        RunCommand(kAutoAdjustCommand);
        RunCommand(kRotateCommand);
        first = Process();
        for (int i = 1; i <= kOthers; ++i) {
            Open(MakePictureOfKind(i));
            // Turns the mode round on the first of the others, so that the picture can't get its
            // own mode back from the one opened before it.
            if (i == 1) SetNegativeMode(!GetParam().isNegative);
        }
        Open(picture);
        EXPECT_TRUE(Process() == first) << "after other pictures";
        ChangeOptions(2, dialogs::color_options::kDialog, [](HWND page) {
            test::ClickItem(page, dialogs::color_options::kAskMissing);
        });
        // Confirms that the click switched the option off. ChangeOptions has dropped the waiting
        // answers, so the new picture opened further down must not raise the question.
        EXPECT_FALSE(gGeneralSettings.specialCmPoliciesAskMissing);
        EXPECT_TRUE(Process() == first) << "after an option that isn't about files";
        SetGamma("1.5");
        const std::string changed = Process();
        EXPECT_TRUE(changed != first) << "the option has no effect";
        // A different picture in between makes the next line a real opening.
        Open(MakePictureOfKind(kOthers + 1));
        Open(picture);
        EXPECT_TRUE(Process() == changed) << "opened again with the other option";
        // Has to be the value the session started with, since the result is compared with the file
        // made before any change.
        SetGamma("2.2");
        EXPECT_TRUE(Process() == first) << "after the option was changed back";
    });
    RunSession([&](HWND) {
        Open(picture);
        EXPECT_TRUE(Process() == first) << "after the program has started anew";
    });
}

// The names become part of the test names, so they must be unique and consist of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Kinds, KindsOfPictures,
                         testing::Values(Kind{"Photograph"}, Kind{"DeepScan", 3, 16},
                                         Kind{"Grey", 1, 8}, Kind{"Negative", 3, 8, true},
                                         Kind{"DeepNegative", 3, 16, true},
                                         Kind{"Infrared", 3, 16, false, true},
                                         Kind{.name = "CameraRaw", .isRaw = true}),
                         [](const auto& kind) { return kind.param.name; });

}  // namespace
}  // namespace qm
