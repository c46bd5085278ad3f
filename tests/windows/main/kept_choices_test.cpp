// Whatever somebody has chosen for a picture is still there when they come back to it, also when it
// came along from the picture before, from the light table or from a question. A new choice that a
// finished image depends on gets a row in the table at the end.
#include <algorithm>
#include <array>
#include <functional>

#include "dialogs/assign_profile.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/save_frames.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/settings_sets.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/source_list.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/plain_picture.h"
#include "support/tiff_fixture.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette_general_page.h"

namespace qm {
namespace {

constexpr int kOthers = kMostRecentImages + 1;

struct Choice {
    const char* name;
    // Opens the picture, which has the choice then. `first` is the one before it in its series.
    std::function<void(const std::string& first, const std::string& picture)> choose;
    // With the next picture open: what the person wants from there on.
    std::function<void()> changeMind = [] {};

    friend void PrintTo(const Choice& choice, std::ostream* out) { *out << choice.name; }
};

void Open(const std::string& picture) { ASSERT_EQ(OpenPicture(picture), SwitchResult::kSwitched); }

class KeptChoices : public MainWindowTest, public testing::WithParamInterface<Choice> {
 protected:
    // The same scene under another stripe, so that no picture is a copy of another one.
    std::string MakePicture(int number) const {
        constexpr int kStripe = 8;
        test::TestPicture picture(90, 60, 3, 8);
        for (int y = 0; y < picture.height; ++y) {
            for (int x = 0; x < picture.width; ++x) {
                for (int k = 0; k < 3; ++k)
                    picture.At(x, y, k) = static_cast<uint16_t>(
                        y < kStripe ? 20 * number : 60 + x + (k == 0 ? y : 20 * k));
            }
        }
        const std::string path = m_home.Folder().File("scan" + std::to_string(number) + ".tif");
        test::WriteTiff(path, picture);
        return path;
    }
    test::PlainPicture Finish() const {
        const std::string path = m_home.Folder().File("finished.tif");
        const WriteResult written = WriteFrame(CurrentFrame(), OutputType::Tiff, path);
        EXPECT_EQ(written.outcome, WriteResult::kWritten) << written.problem;
        return test::ReadPlainPicture(path);
    }
    static size_t CountOtherPixels(const test::PlainPicture& a, const test::PlainPicture& b) {
        if (a.width != b.width || a.height != b.height) return a.planes[0].size();
        size_t count = 0;
        for (size_t i = 0; i < a.planes[0].size(); ++i)
            count += std::ranges::any_of(std::array{0, 1, 2},
                                         [&](int k) { return a.planes[k][i] != b.planes[k][i]; });
        return count;
    }
};

TEST_P(KeptChoices, FinishedPixelsAreTheSameAsBefore) {
    std::vector<std::string> pictures;
    for (int i = 0; i < kOthers + 2; ++i) pictures.push_back(MakePicture(i));
    const std::string& chosen = pictures[1];
    test::PlainPicture before;
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        GetParam().choose(pictures[0], chosen);
        before = Finish();
        for (int i = 2; i < kOthers + 2; ++i) {
            Open(pictures[i]);
            if (i == 2) GetParam().changeMind();
        }
        EXPECT_GT(CountOtherPixels(Finish(), before), before.planes[0].size() / 2)
            << "the choice can't be seen";
        Open(chosen);
        EXPECT_EQ(CountOtherPixels(Finish(), before), 0);
        Open(pictures.back());
    });
    RunSession([&](HWND) {
        Open(chosen);
        EXPECT_EQ(CountOtherPixels(Finish(), before), 0) << "after the program has started anew";
    });
}

void SetContrast(int16_t contrast) {
    for (ToneChannelBlock& tones : CurrentFrame().toneBlocks) tones.contrast = contrast;
}

void AnswerProfileQuestion(int answer) {
    test::WhenModal([answer](HWND dialog) {
        test::Click(GetDlgItem(dialog, answer));
        test::Click(GetDlgItem(dialog, dialogs::assign_profile::kOk));
    });
}

const Choice kChoices[] = {
    {"SettingsOfThePictureBefore",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         SetContrast(40);
         WritableGeneralSettings().generalKeepSetting = 1;
         Open(picture);
     },
     [] {
         WritableGeneralSettings().generalKeepSetting = 0;
         SetContrast(0);
     }},
    {"SettingsForNewPictures",
     [](const std::string& first, const std::string& picture) {
         Open(first);
         FrameSettings frame = CurrentFrame();
         SetContrast(40);
         std::swap(frame, CurrentFrame());
         WritableGeneralSettings().internalDefaultSettingRsrcId =
             SaveSettingsSet(gPreferenceFile, "contrast", frame).value_or(0);
         Open(picture);
     },
     [] { WritableGeneralSettings().internalDefaultSettingRsrcId = 0; }},
    {"TurnOnTheLightTable",
     [](const std::string&, const std::string& picture) {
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
    {"KindOfOriginalOfThePictureBefore",
     [](const std::string& first, const std::string& picture) {
         GeneralSettings& settings = WritableGeneralSettings();
         settings.cmsInputToInternal = kProfileInput;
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
         AnswerProfileQuestion(kOther);
         for (int i = 0; i < kOthers; ++i) AnswerProfileQuestion(kNoProfile);
         Open(picture);
     }},
};
INSTANTIATE_TEST_SUITE_P(Choices, KeptChoices, testing::ValuesIn(kChoices),
                         [](const auto& choice) { return choice.param.name; });

}  // namespace
}  // namespace qm
