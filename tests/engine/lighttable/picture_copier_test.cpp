#include "engine/lighttable/picture_copier.h"

#include <condition_variable>
#include <mutex>
#include <set>

#include "album_folder.h"
#include "engine/lighttable/album_file.h"
#include "platform/base/files.h"

namespace qm::test {
namespace {

class PictureCopying : public AlbumFolders {
 protected:
    PictureCopying() : m_copier("Trip", MakeReports()) { CreateAlbum("Trip"); }

    PictureCopier::Reports MakeReports() {
        return {[this](CopiedPicture one) {
                    const std::scoped_lock lock(m_lock);
                    m_copied.push_back(std::move(one));
                },
                [](CopyProgressReport) {},
                [this](std::string, std::vector<std::string> failed) {
                    const std::scoped_lock lock(m_lock);
                    m_failed = std::move(failed);
                    ++m_finished;
                    m_changed.notify_all();
                }};
    }
    void Wait(int rounds = 1) {
        std::unique_lock lock(m_lock);
        m_changed.wait(lock, [&] { return m_finished >= rounds; });
    }

    std::mutex m_lock;
    std::condition_variable m_changed;
    std::vector<CopiedPicture> m_copied;
    std::vector<std::string> m_failed;
    int m_finished = 0;
    PictureCopier m_copier;
};

TEST_F(PictureCopying, BringsEqualNamesAndCompanions) {
    const std::string raw = Write("one/P1.CRW", "raw"), other = Write("two/P1.CRW", "other raw");
    Write("one/p1.thm", "small");
    Write("two/P1.THM", "other small");
    const std::string gone = Temp().File("gone.jpg");
    Write(Albums() + "Trip/P1_1.thm", "somebody else's");
    m_copier.Add({{raw}, {gone}, {other}, {raw}});
    Wait();
    EXPECT_EQ(m_failed, std::vector{gone});
    ASSERT_EQ(m_copied.size(), 3);
    EXPECT_TRUE(m_copied[1].target.empty());
    for (const auto& [index, picture, small] :
         {std::tuple(0, "raw", "small"), std::tuple(2, "other raw", "other small")}) {
        const std::string target = m_copied[size_t(index)].target;
        EXPECT_EQ(Read(target), picture);
        const std::string base = target.substr(0, target.size() - 3);
        EXPECT_EQ(Read(base + (index == 0 ? "thm" : "THM")), small);
    }
    EXPECT_EQ(Read(Albums() + "Trip/P1_1.thm"), "somebody else's");
    EXPECT_EQ(Read(raw), "raw");
}

TEST_F(PictureCopying, GivesBothFilesOfAPhotographOneName) {
    Write(Albums() + "Trip/P7.JPG", "another card's");
    const std::string raw = Write("P7.CRW", "raw"), jpeg = Write("P7.JPG", "jpeg");
    m_copier.Add({{raw}, {jpeg}});
    Wait();
    ASSERT_EQ(m_copied.size(), 2);
    EXPECT_EQ(m_copied[0].target, Albums() + "Trip/P7_1.CRW");
    EXPECT_EQ(m_copied[1].target, Albums() + "Trip/P7_1.JPG");
    EXPECT_EQ(Read(Albums() + "Trip/P7_1.JPG"), "jpeg");
    // Later another card may have another photograph of that name.
    m_copier.Add({{jpeg}});
    Wait(2);
    EXPECT_EQ(m_copied.back().target, Albums() + "Trip/P7_2.JPG");
}

TEST_F(PictureCopying, TurnsTheCopyAndNeverTheSource) {
    const std::string even = Write("even.jpg", MakeJpeg(160, 80));
    const std::string odd = Write("odd.jpg", MakeJpeg(161, 81));
    const std::string source = Read(even);
    m_copier.Add({{even, Orientation{false, false, true}}, {odd, Orientation{false, false, true}}});
    Wait();
    ASSERT_EQ(m_copied.size(), 2);
    EXPECT_TRUE(m_copied[0].isTurned);
    EXPECT_EQ(Read(even), source);
    EXPECT_NE(Read(m_copied[0].target), source);
    EXPECT_FALSE(m_copied[1].isTurned);  // pixels would be cut off
    EXPECT_EQ(Read(m_copied[1].target), Read(odd));
}

TEST_F(PictureCopying, LeavesNoHalfFileWhenItIsStopped) {
    const std::string large = Write("large.jpg", std::string(60'000'000, 'x'));
    for (int i = 0; i < 5; ++i) {
        m_copier.Add({{large}});
        m_copier.Stop();
        for (const FolderEntry& entry : ListFolder(Albums() + "Trip/")) {
            EXPECT_EQ(entry.status.size, 60'000'000) << entry.name;
        }
    }
}

}  // namespace
}  // namespace qm::test
