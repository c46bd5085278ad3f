/*
 * Drives the dialog that asks which colour profile an image gets, by clicking in its real window.
 * Each test hands its clicks and checks to WhenModal before it calls AskImageProfile, because that
 * call does not return until the dialog is closed. The ProfileQuestion carries the remembered
 * choice into the dialog and brings the answer back in kind and chosen. The profiles are real
 * files in the colour folder, so that paths and descriptions can be compared.
 */
#include "windows/color/assign_profile_dialog.h"

#include <gtest/gtest.h>

#include <set>

#include "dialogs/assign_profile.h"
#include "engine/base/files/atomic_file.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "support/data_home.h"
#include "support/windows/dialog_input.h"

namespace qm {
using namespace dialogs::assign_profile;
namespace {

class AssignProfileDialogTest : public testing::Test {
 protected:
    // A copy of a standard profile in the user's folder.
    ColorProfile Install(const std::string& name) {
        // Folder and name are joined without a separator, so the folder's path has to end in one.
        const std::string path = GetIcmColorDirectory() + name + ".icc";
        const auto bytes = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
        SaveFileAtomically(path, bytes);
        return ColorProfile(path);
    }

    // Lives as long as the test, because the installed profiles are opened again by their paths.
    test::DataHome m_home;
};

TEST_F(AssignProfileDialogTest, BeginsWithTheLastChoice) {
    using Kind = ImageProfileKind;
    const ColorProfile input = Install("input"), other = Install("other");
    const ColorProfile wide = GetStandardProfile(StandardSpace::kWideRgb);
    // The button expected at the start can differ from the remembered kind: kEmbedded falls back
    // to kNoProfile when the image has no embedded profile.
    const struct {
        const char* what;
        ColorProfile embedded;
        ColorProfile other;
        Kind kind;
        int checked;
    } kCases[] = {
        {"nothing remembered", {}, {}, Kind::kNone, kNoProfile},
        {"embedded, but there is none", {}, {}, Kind::kEmbedded, kNoProfile},
        {"embedded", wide, {}, Kind::kEmbedded, kEmbedded},
        {"the input profile", wide, input, Kind::kFile, kInput},
        {"another file", {}, other, Kind::kFile, kOther},
        {"a file that is gone", {}, ColorProfile("/gone.icc"), Kind::kFile, kOther},
    };
    for (const auto& test : kCases) {
        ProfileQuestion question{"/pictures/a.tif", test.embedded, input,
                                 test.other,        test.kind,     {}};
        // The references stay valid because the step runs inside AskImageProfile below, in the
        // same pass of the loop.
        test::WhenModal([&](HWND dialog) {
            for (int item : {kNoProfile, kEmbedded, kInput, kOther}) {
                EXPECT_EQ(IsItemChecked(dialog, item), item == test.checked) << test.what << item;
            }
            const bool hasEmbedded = test.embedded.IsValid();
            EXPECT_EQ(IsWindowVisible(GetDlgItem(dialog, kEmbedded)), hasEmbedded) << test.what;
            EXPECT_EQ(GetItemText(dialog, kMessage),
                      hasEmbedded ? "The image a.tif contains an embedded profile that does not "
                                    "match your input profile settings."
                                  : "The image a.tif does not contain an embedded profile.");
            test::ClickItem(dialog, kOk);
        });
        EXPECT_TRUE(AskImageProfile(nullptr, question)) << test.what;
        // The kind is corrected, too: in the second case kEmbedded goes in and kNone comes out.
        EXPECT_EQ(question.kind, test.checked == kNoProfile ? Kind::kNone : test.kind) << test.what;
        // For the file that is gone the chosen profile still opens, so it cannot be the remembered
        // path.
        EXPECT_EQ(question.chosen.Open() == nullptr, test.checked == kNoProfile) << test.what;
    }
}

TEST_F(AssignProfileDialogTest, OffersSrgbAndEachProfileOnce) {
    const std::string srgb = InstallStandardProfile(StandardSpace::kSrgb);
    const auto bytes = ColorProfile(srgb).GetProfileBytes();
    // The same bytes under a second file name give two files with one description, which the list
    // may show once.
    SaveFileAtomically(GetIcmColorDirectory() + "again.icc", bytes);
    ProfileQuestion question{"a.tif", {}, {}, {}, ImageProfileKind::kNone, {}};
    test::WhenModal([&](HWND dialog) {
        EXPECT_TRUE(IsItemChecked(dialog, kNoProfile));
        EXPECT_EQ(ComboGetSelectedText(dialog, kProfiles), ColorProfile(srgb).GetDescription());
        std::set<std::string> names;
        const int count = ComboGetCount(dialog, kProfiles);
        // Entries count from 1. The set drops repeated names, so a profile listed twice would
        // leave it smaller than count.
        for (int i = 1; i <= count; ++i) names.insert(ComboGetItemText(dialog, kProfiles, i));
        EXPECT_EQ(static_cast<int>(names.size()), count);
        test::ClickItem(dialog, kOther);
        test::ClickItem(dialog, kOk);
    });
    EXPECT_TRUE(AskImageProfile(nullptr, question));
    EXPECT_EQ(question.chosen.GetPath(), srgb);
}

TEST_F(AssignProfileDialogTest, ChoosingFromTheListIsAChoice) {
    const ColorProfile input = Install("input");
    ProfileQuestion question{"a.tif", {}, input, {}, ImageProfileKind::kNone, {}};
    test::WhenModal([](HWND dialog) {
        test::ClickItem(dialog, kInput);
        // Picking an entry has to move the check mark from kInput to kOther without a click on
        // that button.
        test::ChooseEntry(dialog, kProfiles, 2);
        EXPECT_FALSE(IsItemChecked(dialog, kInput));
        EXPECT_TRUE(IsItemChecked(dialog, kOther));
        test::ClickItem(dialog, kOk);
    });
    EXPECT_TRUE(AskImageProfile(nullptr, question));
    EXPECT_EQ(question.kind, ImageProfileKind::kFile);
    EXPECT_TRUE(question.chosen.IsFile());

    // The question still holds the answer from before; leaving with Escape must be reported as
    // false all the same.
    test::WhenModal([](HWND dialog) { test::Key(dialog, VK_ESCAPE); });
    EXPECT_FALSE(AskImageProfile(nullptr, question));
}

}  // namespace
}  // namespace qm
