/*
 * Checks the conversion of the raw files in an album, which the converter reports through
 * callbacks. The callbacks store steps and paths under a lock, and a test starts a run and then
 * blocks in WaitFor until enough steps have come. The tests compare the whole sequence of steps,
 * then the converted paths and the cache.
 */
#include "engine/lighttable/folder_converter.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "album_folder.h"
#include "engine/formats/file_cache.h"
#include "engine/raw/conversion_claim.h"
#include "platform/base/files.h"
#include "support/raw_fixture.h"

namespace qm::test {
namespace {

class FolderConversion : public AlbumFolders {
 protected:
    FolderConversion()
        : m_converter({[this](ConverterStatus status) {
                           const std::scoped_lock held(m_lock);
                           m_steps.emplace_back(status.done, status.count);
                           m_changed.notify_all();
                       },
                       [](const std::string&, int, int) {},
                       [this](const std::string& path) {
                           const std::scoped_lock held(m_lock);
                           m_converted.push_back(path);
                       }}) {
        CreateAlbum("Trip");
        DngFile dng;
        dng.sensor = SensorSamples(64, 48);
        std::ranges::fill(dng.sensor.samples, uint16_t{1000});
        const std::vector<uint8_t> raw = MakeDng(dng);
        for (const char* name : {"a.dng", "b.dng"}) {
            m_files.push_back(Write(Albums() + "Trip/" + name, {raw.begin(), raw.end()}));
        }
        // Is no raw file and must not be counted: the total stays 2.
        Write(Albums() + "Trip/c.jpg", MakeJpeg(16, 16));
    }
    using Steps = std::vector<std::pair<int, int>>;
    // Blocks without a time limit until there are `count` steps, then hands over all of them and
    // empties the list, so the next call counts from zero. The result can be longer than `count`.
    Steps WaitFor(size_t count) {
        std::unique_lock held(m_lock);
        m_changed.wait(held, [&] { return m_steps.size() >= count; });
        return std::exchange(m_steps, {});
    }

    std::vector<std::string> m_files;
    std::mutex m_lock;
    std::condition_variable m_changed;
    Steps m_steps;
    std::vector<std::string> m_converted;
    // Declared last, so it is destroyed first, while the lock and the lists its callbacks use
    // still exist.
    FolderConverter m_converter;
};

TEST_F(FolderConversion, CountsAndThenConvertsWhatIsMissing) {
    // With true, the run only counts: the total is reported and nothing gets into the cache.
    m_converter.Start("Trip", true);
    EXPECT_EQ(WaitFor(1), (Steps{{0, 2}}));
    EXPECT_FALSE(IsFileInCache(m_files[0]));
    m_converter.Start("Trip", false);
    // One step before the first file, one after each file, and {0, 0} at the end.
    EXPECT_EQ(WaitFor(4), (Steps{{0, 2}, {1, 2}, {2, 2}, {0, 0}}));
    EXPECT_EQ(m_converted, m_files);
    EXPECT_TRUE(IsFileInCache(m_files[0]) && IsFileInCache(m_files[1]));
    m_converted.clear();
    m_converter.Start("Trip", true);
    EXPECT_EQ(WaitFor(1), (Steps{{0, 0}}));
    EXPECT_EQ(m_converted, m_files) << "views show which files have a copy";
}

TEST_F(FolderConversion, LeavesAFileToWhoeverOpensIt) {
    const ConversionClaim claim(m_files[0]);
    m_converter.Start("Trip", false);
    // The claimed file stays in the total of 2 but is never counted as done, so the end follows
    // directly on {1, 2}.
    EXPECT_EQ(WaitFor(3), (Steps{{0, 2}, {1, 2}, {0, 0}}));
    EXPECT_EQ(m_converted, std::vector{m_files[1]});
}

}  // namespace
}  // namespace qm::test
