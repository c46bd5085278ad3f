#include "windows/formats/jpeg_options_dialog.h"

#include <gtest/gtest.h>

#include "engine/formats/jpeg_options.h"
#include "engine/settings/session_stores.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/temp_folder.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm::test {
namespace {

TEST(JpegOptionsDialog, ShowsAndStoresTheChoice) {
    const TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("store")));
    const JpegOptions old{.quality = 92, .isBaseline = 0, .isOptimized = 1};
    SaveJpegOptions(gPreferenceFile, old);

    WhenModal([](HWND dialog) {
        EXPECT_EQ(GetTrackbarPos(dialog, 1477), 8);
        EXPECT_TRUE(IsItemChecked(dialog, 1483));
        Click(GetDlgItem(dialog, 1484));
        Click(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_FALSE(ShowJpegOptionsDialog(nullptr));
    EXPECT_EQ(LoadJpegOptions(gPreferenceFile), old);

    WhenModal([](HWND dialog) {
        EXPECT_TRUE(FindDialogFaults(dialog).empty());
        Click(GetDlgItem(dialog, 1484));
        Click(GetDlgItem(dialog, IDOK));
    });
    EXPECT_TRUE(ShowJpegOptionsDialog(nullptr));
    EXPECT_EQ(LoadJpegOptions(gPreferenceFile),
              (JpegOptions{.quality = 90, .isBaseline = 0, .isProgressive = 1}));
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm::test
