// What an earlier version has left on the disk, which knew pictures by eight pieces of their files:
// `earlier_version.tar.gz` is a home with three pictures, each with a frame of a person's own in
// its store, a job and the open layout. The paths in it are those of a temporary folder.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "engine/base/files/atomic_file.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/frames/cloning_record.h"
#include "engine/layout/frame_pictures.h"
#include "engine/layout/layout_records.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"
#include "support/photographer.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// The order counts: "Job 0" to "Job 2" in the archive hold these pictures one for one, and the
// first test pairs them by index.
const std::string kPictures[] = {"card/scan.tif", "card/scan.jpg", "card/photo.jpg"};

class EarlierVersionTest : public testing::Test {
 protected:
    void SetUp() override {
        const fs::path archive = fs::canonical(ResourceFolder()).parent_path() /
                                 "tests/engine/host/earlier_version.tar.gz";
        // Old paths are overwritten where they stand, so the new home must be as long as the old
        // one, 20 characters. With any other length the tests are skipped.
        const std::string home = m_person.File(""), before = "/tmp/qm_test_cstoSx/";
        if (home.size() != before.size()) GTEST_SKIP() << home << " is no folder in /tmp";
        const std::string command =
            "tar -xzf '" + archive.string() + "' -C '" + home + "' " + "--strip-components=1 home";
        ASSERT_EQ(std::system(command.c_str()), 0);
        // Stores, jobs and layouts hold whole paths.
        for (const auto& file : fs::recursive_directory_iterator(home)) {
            if (!file.is_regular_file()) continue;
            std::vector<uint8_t> bytes = *ReadWholeFile(file.path());
            // Each hit is replaced by exactly as many bytes as it had, so the file keeps its size
            // and whatever follows a path stays at its offset.
            for (auto at = bytes.begin();; std::ranges::copy(home, at)) {
                at = std::search(at, bytes.end(), before.begin(), before.end());
                if (at == bytes.end()) break;
            }
            ASSERT_TRUE(SaveFileAtomically(file.path(), bytes));
        }
        // Comes after the loop, so that the new start finds stores whose paths already lead to
        // this home.
        m_person.Restart();
    }

    // The work counts as found if the picture has two frames and the first still has its lowered
    // master tone and its cloning. A failed ASSERT leaves only this method, so the loops of the
    // tests go on with the next picture.
    void ExpectWork(const std::string& picture) {
        ASSERT_TRUE(m_person.Open(picture));
        ASSERT_EQ(gFrameList.size(), 2u) << picture;
        const FrameSettings& own = gFrameList.front();
        EXPECT_LT(own.toneBlocks[kMasterTone].maximumOutput, 255);
        EXPECT_TRUE(LoadCloning(own));
    }

    test::Photographer m_person;
};

TEST_F(EarlierVersionTest, AllItsWorkIsThere) {
    for (const std::string& picture : kPictures) ExpectWork(picture);
    const std::optional<PageLayout> layout = LoadStoredLayout(gPreferenceFile);
    ASSERT_TRUE(layout && layout->frames.size() == std::size(kPictures));
    EXPECT_EQ(FindOtherPictures(*layout), std::vector<std::string>());
    for (size_t i = 0; i < std::size(kPictures); ++i) {
        std::optional<Job> job = OpenJob("Job " + std::to_string(i));
        ASSERT_TRUE(job && job->entries.size() == 1);
        // Holds only because SetUp has put this home in place of the old one in the job's file.
        EXPECT_EQ(job->entries[0].path, m_person.File(kPictures[i]));
        EXPECT_EQ(FindChangedPictures(*job, {0}), std::vector<std::string>());
        RunJobEntries(*job, PlanJob(*job, {0}));
        EXPECT_EQ(job->entries[0].Status(), JobStatus::kDone) << kPictures[i];
    }
}

TEST_F(EarlierVersionTest, ItsPicturesAreKnownUnderNewNames) {
    for (const std::string& picture : kPictures) {
        // "card/scan.tif" becomes "archive/new scan.tif": folder and name both change, so the old
        // path can't lead to the work.
        const std::string renamed = "archive/new " + picture.substr(picture.find('/') + 1);
        m_person.MoveElsewhere(picture, renamed);
        ExpectWork(renamed);
    }
}

}  // namespace
}  // namespace qm
