/*
 * Operates the soft proof dialog and the question before printing the way a person would, and
 * checks what they leave behind. Clicks in the soft proof dialog act on the shared TheSoftProof()
 * at once, so the handlers can check it while the dialog is still open, and cancelling has to undo
 * them. Handlers are registered before the modal call that they answer.
 */
#include "windows/proof/soft_proof_dialog.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>

#include "dialogs/confirm_printing.h"
#include "dialogs/soft_proof.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/simple_tiff.h"
#include "engine/proof/soft_proof.h"
#include "engine/settings/general_settings.h"
#include "support/data_home.h"
#include "support/windows/dialog_input.h"
#include "windows/proof/confirm_printing.h"

namespace qm {
using namespace dialogs::confirm_printing;
using namespace dialogs::soft_proof;
namespace {

// Provides a wedge, a reference profile and a working profile, so that the proof can be switched
// on. The destructor resets the shared proof and settings for later tests; its body runs before
// m_home is destroyed, and also when SetUp has skipped the test.
class SoftProofDialogTest : public testing::Test {
 protected:
    void SetUp() override {
        const std::string inks = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
        if (!std::filesystem::exists(inks)) GTEST_SKIP() << "no CMYK profile is installed";
        const std::string folder = *CreateProoftorchFolder();
        // The folder's name must end with a separator, as file names are simply appended. Both
        // files are written before SetChoices names them.
        std::filesystem::copy_file(inks, folder + "ISO test.icc");
        // Four inks for 20 x 10 pixels, 800 bytes in all.
        const std::vector<uint8_t> wedge(size_t{4} * 20 * 10, 40);
        WriteSimpleTiffFile(folder + "MK1.tif",
                            InterleavedRows<const uint8_t>(wedge.data(), 20, 10, 4), 300, 300, {});
        StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
        SoftProofRecord choices;
        StoreText(choices.mediaWedge, "MK1.tif");
        StoreText(choices.referenceProfile, "ISO test.icc");
        TheSoftProof().SetChoices(choices);
    }
    ~SoftProofDialogTest() override {
        TheSoftProof().SetChoices({});
        WritableGeneralSettings() = {};
    }
    test::DataHome m_home;
};

TEST_F(SoftProofDialogTest, CancelBringsEverythingBack) {
    // A copy, because the record itself changes with each click below.
    const SoftProofRecord before = TheSoftProof().Choices();
    test::WhenModal([&](HWND dialog) {
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kActive)));
        // Saving the inks can be chosen only while the proof is active; the click on kActive
        // enables it.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kSavesInks)));
        test::ClickItem(dialog, kActive);
        EXPECT_TRUE(TheSoftProof().IsSoftProofActive());
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kSavesInks)));
        test::ClickItem(dialog, kPaper);
        test::ClickItem(dialog, kSavesInks);
        test::ChooseEntry(dialog, kColorMatch, 2);
        // Checked before cancelling, to prove that there is a change to take back.
        EXPECT_EQ(TheSoftProof().Choices().referenceIntent, kRelativeColorimetric);
        test::ClickItem(dialog, IDCANCEL);
    });
    RunSoftProofDialog(nullptr, false);
    // Compares every byte, so fields the dialog didn't touch and the bytes behind the ends of
    // texts must come back too.
    EXPECT_EQ(std::memcmp(&TheSoftProof().Choices(), &before, sizeof(before)), 0);
}

TEST_F(SoftProofDialogTest, WithoutAWedgeTheProofGoesOff) {
    test::WhenModal([&](HWND dialog) {
        test::ClickItem(dialog, kActive);
        // Taking the wedge away ends a running proof and also disables its box, so it can't be
        // switched on again without one.
        test::ChooseEntry(dialog, kWedge, 1);
        EXPECT_FALSE(TheSoftProof().IsSoftProofActive());
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kActive)));
        // With the wedge back, only the missing reference can be what disables the box in the next
        // check.
        test::ChooseEntry(dialog, kWedge, 2);
        test::ChooseEntry(dialog, kReference, 1);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kActive)));
        test::ClickItem(dialog, IDOK);
    });
    RunSoftProofDialog(nullptr, false);
    EXPECT_EQ(LoadText(TheSoftProof().Choices().referenceProfile), "");
}

TEST(ConfirmPrinting, OnlyYesConfirms) {
    for (const int item : {kNo, kYes, int{IDCANCEL}}) {
        bool dontAsk = false;
        test::WhenModal([&](HWND dialog) {
            // Ticked before each answer: the wish not to be asked again is reported with No and
            // Cancel as well, not just with Yes.
            test::ClickItem(dialog, kDontAsk);
            SendCommand(dialog, item);
        });
        EXPECT_EQ(ConfirmPrinting(nullptr, &dontAsk), item == kYes);
        EXPECT_TRUE(dontAsk);
        // Enter goes to whichever control has the focus at the start, and it must not confirm. A
        // hasty key press therefore doesn't start a print.
        test::WhenModal([](HWND) { test::Type(GetFocus(), "\n"); });
        EXPECT_FALSE(ConfirmPrinting(nullptr, &dontAsk));
    }
}

}  // namespace
}  // namespace qm
