/*
 * Checks how files dropped on a folder are copied or moved there, on real files in a temporary
 * folder. Each test writes its sources, calls CopyDroppedFiles with a flag that is true for a
 * move, and compares the lists in the result with what is then on the disk. The main rules are
 * that nothing in the target is overwritten, that files which belong together keep a common name,
 * and that a source outlives a move that failed.
 */
#include "engine/lighttable/dropped_files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/base/files/system_folders.h"
#include "platform/base/files.h"
#include "support/canceller.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// Long past, so a copy that merely got the current time would differ.
constexpr int64_t kTime = 1'000'000'000'000'000'000;

class DroppedFilesTest : public testing::Test {
 protected:
    // The target has to exist beforehand: CopyDroppedFiles does not create it, and files dropped
    // on a folder that is missing are reported as failed.
    DroppedFilesTest() { fs::create_directory(Target()); }
    // Returns the full path. The stream is a temporary that is closed at the end of its statement;
    // the time is set after that, as a later write would change it again.
    std::string Write(const std::string& name, const std::string& text) const {
        fs::create_directories(fs::path(m_temp.File(name)).parent_path());
        std::ofstream(m_temp.File(name)) << text;
        SetFileModifiedTime(m_temp.File(name), kTime);
        return m_temp.File(name);
    }
    // A file that cannot be opened gives an empty string, just as an empty file does, so compare
    // with text that is not empty.
    static std::string Read(const std::string& path) {
        std::ostringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }
    std::string Target() const { return m_temp.File("target"); }
    // Counts what is in the folder, independent of what the result claims, so that the two can be
    // compared.
    size_t CountArrived() const { return ListFolder(Target()).size(); }

    test::TempFolder m_temp;
};

TEST_F(DroppedFilesTest, ArriveWithTheirBytesAndTimes) {
    const std::string first = Write("a.jpg", "first"), second = Write("other/a.jpg", "second");
    const DroppedFiles copied = CopyDroppedFiles({first, second}, Target(), false);
    ASSERT_EQ(copied.arrived.size(), 2);
    EXPECT_EQ(Read(Target() + "/a.jpg"), "first");
    EXPECT_EQ(Read(Target() + "/a_1.jpg"), "second");
    EXPECT_EQ(GetFileStatus(Target() + "/a.jpg")->modified, kTime);
    EXPECT_EQ(Read(first), "first");

    // The slash at the end of the target must not be doubled in the new path. a.jpg and a_1.jpg
    // are taken by now, so the number goes on to 2.
    const DroppedFiles moved = CopyDroppedFiles({first}, Target() + "/", true);
    ASSERT_EQ(moved.arrived.size(), 1);
    EXPECT_EQ(moved.arrived[0].to, Target() + "/a_2.jpg");
    EXPECT_FALSE(GetFileStatus(first));

    // Where it is already, there is nothing to move; a copy gets a name of its own.
    EXPECT_TRUE(CopyDroppedFiles({Target() + "/a.jpg"}, Target(), true).arrived.empty());
    EXPECT_EQ(CountArrived(), 3);
    EXPECT_EQ(CopyDroppedFiles({Target() + "/a.jpg"}, Target(), false).arrived.size(), 1);
    EXPECT_EQ(CountArrived(), 4);
}

TEST_F(DroppedFilesTest, BothFilesOfAPhotographGetOneName) {
    // The second round finds P7_1.CRW and P7_1.JPG from the first one in the target, hence the 2
    // in its names.
    for (const bool isMove : {false, true}) {
        // This is in the way of the JPEG alone, but the raw file has to take the number as well,
        // or the two would no longer belong together by name.
        Write("target/P7.JPG", "another card's");
        const std::string raw = Write("P7.CRW", "raw"), jpeg = Write("P7.JPG", "jpeg");
        const DroppedFiles result = CopyDroppedFiles({raw, jpeg}, Target(), isMove);
        ASSERT_EQ(result.arrived.size(), 2);
        const std::string name = Target() + (isMove ? "/P7_2" : "/P7_1");
        EXPECT_EQ(result.arrived[0].to, name + ".CRW");
        EXPECT_EQ(result.arrived[1].to, name + ".JPG");
    }
    // Where nothing is in the way, each keeps its own spelling.
    CopyDroppedFiles({Write("B1.CRW", "raw"), Write("b1.jpg", "jpeg")}, Target(), false);
    EXPECT_EQ(Read(Target() + "/b1.jpg"), "jpeg");
}

TEST_F(DroppedFilesTest, ThumbnailLeftBehindStaysWhatItIs) {
    const std::string raw = Write("IMG_1.CRW", "raw");
    Write("IMG_1.THM", "thumbnail");
    Write("target/IMG_1.THM", "left behind");
    const DroppedFiles result = CopyDroppedFiles({raw}, Target(), false);
    // The thumbnail comes along without being dropped and is not listed in the result. The old one
    // in the target blocks the name IMG_1 although no IMG_1.CRW is there.
    ASSERT_EQ(result.arrived.size(), 1);
    EXPECT_EQ(result.arrived[0].to, Target() + "/IMG_1_1.CRW");
    EXPECT_EQ(Read(Target() + "/IMG_1_1.THM"), "thumbnail");
    EXPECT_EQ(Read(Target() + "/IMG_1.THM"), "left behind");
}

TEST_F(DroppedFilesTest, MovingALinkLeavesThePictureInItsFolder) {
    const std::string picture = Write("pictures/a.jpg", "picture");
    const std::string link = m_temp.File("link");
    fs::create_symlink("pictures/a.jpg", link);
    // The new file is named after the picture, not after the link, and it is the link that the
    // move removes.
    ASSERT_EQ(CopyDroppedFiles({link}, Target(), true).arrived.size(), 1);
    EXPECT_EQ(Read(Target() + "/a.jpg"), "picture");
    EXPECT_EQ(Read(picture), "picture");
    EXPECT_FALSE(GetFileStatus(link));
}

TEST_F(DroppedFilesTest, NameWhatDidNotArrive) {
    const std::string good = Write("good.jpg", "x"), gone = m_temp.File("gone.jpg");
    const std::string dangling = m_temp.File("dangling.jpg"), folder = m_temp.File("folder");
    fs::create_symlink("nowhere", dangling);
    fs::create_directory(folder);
    // The three that fail come first, so the good one shows that work goes on after a failure.
    // Failures are listed in the order of the drop.
    const DroppedFiles result = CopyDroppedFiles({gone, dangling, folder, good}, Target(), true);
    EXPECT_EQ(result.failed, (std::vector<std::string>{gone, dangling, folder}));
    EXPECT_EQ(result.arrived.size(), 1);
    EXPECT_TRUE(fs::is_symlink(dangling));

    const std::string other = Write("b.jpg", "x");
    // A move must not remove its source when the copy could not be made.
    EXPECT_EQ(CopyDroppedFiles({other}, m_temp.File("no folder"), true).failed.size(), 1);
    EXPECT_EQ(Read(other), "x");
}

TEST_F(DroppedFilesTest, CancelLeavesWholeFilesOnly) {
    const std::string text(5 << 20, 'x');  // copied in several pieces
    const std::string first = Write("a.jpg", text), second = Write("b.jpg", text);
    for (const int poll : {1, 2, 4, 8, 9}) {
        const test::Canceller cancel(poll);
        const DroppedFiles result = CopyDroppedFiles({first, second}, Target(), false);
        EXPECT_TRUE(result.wasCancelled) << poll;
        EXPECT_TRUE(result.failed.empty());
        EXPECT_FALSE(cancel.isOpen);
        // A piece of a file left in the target would make this count larger than the list.
        EXPECT_EQ(CountArrived(), result.arrived.size()) << poll;
        for (const auto& file : result.arrived) EXPECT_EQ(Read(file.to).size(), text.size());
        EXPECT_EQ(Read(second).size(), text.size());
        // Each round starts with an empty target; files of an earlier one would spoil the count
        // and change the new names. The sources remain, as they are only copied.
        fs::remove_all(Target());
        fs::create_directory(Target());
    }
}

}  // namespace
}  // namespace qm
