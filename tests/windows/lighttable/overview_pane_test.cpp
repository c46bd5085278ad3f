/*
 * Plays the loader for a pane with 4500 empty files, answering every request with a one-pixel
 * thumbnail, and checks that exactly 9000 requests come, two for each picture.
 */
#include "windows/lighttable/overview_pane.h"

#include <gtest/gtest.h>

#include <fstream>
#include <memory>

#include "engine/lighttable/kept_turns.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Thousands of thumbnails are too many to keep, but those that go needn't be read anew.
TEST(OverviewPaneTest, ReadsEachPictureOfALargeFolderOnceQuicklyAndOnceWhole) {
    constexpr int kPictures = 4500, kView = 1;
    const test::TempFolder folder;
    for (int n = 0; n < kPictures; ++n) std::ofstream(folder.File(std::to_string(n) + ".jpg"));
    const HWND window = CreateDialogParam(
        test::AddTemplate("dialog 90194 \"Pictures\"\n  picture 1 800x500\n"), nullptr, nullptr);
    {
        // The inner block ends the pane's life before its window is destroyed.
        OverviewPane view(window, kView, ReadKeptTurns);
        view.SetFolder(folder.Path().string());
        EXPECT_EQ(view.CountMissing(), kPictures);
        const LoadedThumbnail thumbnail{.picture = std::make_shared<PackedDib>(CreateDib({1, 1})),
                                        .hasImage = true};
        int reads = 0;
        // The limit is looked at between rounds, so a pane that keeps asking fails the test
        // instead of hanging it.
        while (view.CountMissing() > 0 && reads <= 2 * kPictures) {
            for (const ThumbnailRequest& request : view.MissingThumbnails()) {
                view.TakeThumbnail(request, thumbnail);
                ++reads;
            }
        }
        EXPECT_EQ(reads, 2 * kPictures);
    }
    DestroyWindow(window);
}

}  // namespace
}  // namespace qm
