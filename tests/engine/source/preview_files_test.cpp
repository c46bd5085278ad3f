/*
 * Creates small files under the names that previews and zooms get, deletes them through the engine
 * and looks which are left. The names depend on the device and on the kind of picture, and the
 * current entry of the source list decides which are meant when none is given. That list is shared
 * by the whole program.
 */
#include "engine/source/preview_files.h"

#include <gtest/gtest.h>

#include <fstream>

#include "engine/base/files/app_folders.h"
#include "engine/source/source_list.h"
#include "support/data_home.h"

namespace qm {
namespace {

TEST(PreviewFiles, ClearingSparesTheOtherSort) {
    const test::DataHome home;
    const std::string folder = CreatePreviewsFolder().value();
    const std::string device = GetCurrentDeviceName();
    std::vector<std::string> previews;
    std::vector<std::string> zooms;
    for (const bool negative : {false, true}) {
        for (const OriginalKind& kind :
             {OriginalKind{false, false, 0}, OriginalKind{true, false, 0},
              OriginalKind{false, true, 0}, OriginalKind{false, true, 9}}) {
            previews.push_back(folder + GetPreviewTempFileName(device, {kind, negative}));
            zooms.push_back(folder + GetZoomTempFileName(device, {kind, negative}));
        }
    }
    for (const auto& path : previews) std::ofstream(path).put('x');
    for (const auto& path : zooms) std::ofstream(path).put('x');
    // At least one name has to be that of the current preview, or its absence below would prove
    // nothing.
    EXPECT_TRUE(CurrentPreviewFileExists());
    DeleteAllPreviewFiles();
    EXPECT_FALSE(CurrentPreviewFileExists());
    for (const auto& path : previews) EXPECT_FALSE(std::ifstream(path)) << path;
    for (const auto& path : zooms) EXPECT_FALSE(std::ifstream(path)) << path;
}

TEST(PreviewFiles, GoWithTheCurrentPictureOrWithAll) {
    const test::DataHome home;
    const std::string folder = CreatePreviewsFolder().value();
    SourceList& sources = WritableSourceList();
    sources.entries.assign(3, {});
    std::vector<std::string> previews;
    std::vector<std::string> zooms;
    for (int16_t i = 0; i < 3; ++i) {
        SourceListEntry& entry = sources.entries[i];
        // The entry has to be current before the names are asked for, as they follow from it. The
        // last one stays current after the loop.
        entry.index = sources.currentIndex = i;
        entry.product = "picture" + std::to_string(i);
        const std::string device = GetCurrentDeviceName();
        previews.push_back(folder + GetPreviewTempFileName(device, CurrentFileNameMode()));
        zooms.push_back(folder + GetZoomTempFileName(device, CurrentFileNameMode()));
    }
    for (const auto& paths : {previews, zooms})
        for (const auto& path : paths) std::ofstream(path).put('x');
    const auto isThere = [](const std::string& path) { return bool{std::ifstream(path)}; };
    DeleteZoomFile();  // of the last one
    EXPECT_TRUE(isThere(previews[2]));
    EXPECT_FALSE(isThere(zooms[2]));
    SourceDeleteAllSourcePreviews();
    EXPECT_TRUE(isThere(previews[0]));  // no picture
    EXPECT_FALSE(isThere(previews[1]) || isThere(previews[2]));
    EXPECT_FALSE(isThere(zooms[1]));
    // Deleting the previews of all entries leaves the current one as it was.
    EXPECT_EQ(gSourceList.currentIndex, 2);
    // The list outlives the test, so it is emptied for the next.
    sources = {};
}

}  // namespace
}  // namespace qm
