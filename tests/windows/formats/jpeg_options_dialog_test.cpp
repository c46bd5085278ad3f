/*
 * Opens the JPEG options dialog twice on a temporary preference file, to check that Cancel leaves
 * the stored options alone and that OK replaces them.
 */
#include "windows/formats/jpeg_options_dialog.h"

#include <gtest/gtest.h>

#include "dialogs/jpeg_options.h"
#include "engine/formats/jpeg_options.h"
#include "engine/settings/session_stores.h"
#include "support/temp_folder.h"
#include "support/windows/dialog_input.h"

namespace qm::test {
using namespace dialogs::jpeg_options;
namespace {

TEST(JpegOptionsDialog, ShowsAndStoresTheChoice) {
    const TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("store")));
    const JpegOptions old{.quality = 92, .isBaseline = 0, .isOptimized = 1};
    SaveJpegOptions(gPreferenceFile, old);

    WhenModal([](HWND dialog) {
        // The slider works in steps: a quality of 92 shows as 8, and step 8 is stored as 90
        // further down.
        EXPECT_EQ(GetTrackbarPos(dialog, kQuality), 8);
        EXPECT_TRUE(IsItemChecked(dialog, kOptimized));
        ClickItem(dialog, kProgressive);
        ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(ShowJpegOptionsDialog(nullptr));
    EXPECT_EQ(LoadJpegOptions(gPreferenceFile), old);

    WhenModal([](HWND dialog) {
        EXPECT_TRUE(FindDialogFaults(dialog).empty());
        ClickItem(dialog, kProgressive);
        ClickItem(dialog, IDOK);
    });
    EXPECT_TRUE(ShowJpegOptionsDialog(nullptr));
    // The quality was not touched, yet 92 has become 90. Choosing progressive has also cleared
    // isOptimized, as the formats exclude each other.
    EXPECT_EQ(LoadJpegOptions(gPreferenceFile),
              (JpegOptions{.quality = 90, .isBaseline = 0, .isProgressive = 1}));
    // The store is global and its file lies in the temporary folder, so it is closed before the
    // folder goes.
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm::test
