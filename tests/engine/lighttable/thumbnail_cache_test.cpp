#include "engine/lighttable/thumbnail_cache.h"

#include <unistd.h>

#include <numeric>
#include <random>

#include "album_folder.h"
#include "engine/base/bytes/byte_fields.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm::test {
namespace {

class ThumbnailCache : public AlbumFolders {
 protected:
    ThumbnailCache() {
        UseRemovableVolumes({});
        Write(m_picture, MakeJpeg(800, 400));
    }
    bool HasRow(const std::string& path) const {
        return LookUpThumbnail(path, 128, 512).isReadable;
    }

    const std::string m_folder = Temp().File("pictures/");
    const std::string m_picture = m_folder + "a.jpg";
    const std::string m_database = m_folder + ".QMthumbs(1).thdb";
};

TEST_F(ThumbnailCache, KeepsWhatWasReadOnce) {
    constexpr int64_t kNoon = 1'700'049'600ll * 1'000'000'000;  // an hour later is the same day
    SetFileModifiedTime(m_picture, kNoon);
    EXPECT_FALSE(HasRow(m_picture));
    const LoadedThumbnail made = FetchThumbnail(m_picture, 128, ThumbnailPass::kQuick);
    ASSERT_TRUE(made.picture && made.isFinal);
    EXPECT_EQ(GetDibWidth(*made.picture), 128);
    EXPECT_EQ(GetDibHeight(*made.picture), 64);

    // The file isn't read again: another content of the same size and time isn't noticed.
    const FileStatus status = *GetFileStatus(m_picture);
    Write(m_picture, std::string(size_t(status.size), 'x'));
    SetFileModifiedTime(m_picture, status.modified + 3600ll * 1'000'000'000);  // summer time
    const LoadedThumbnail kept = FetchThumbnail(m_picture, 256, ThumbnailPass::kFull);
    ASSERT_TRUE(kept.picture);
    EXPECT_EQ(GetDibWidth(*kept.picture), 256);
    const Rows<uint8_t> rows = GetDibRows(*kept.picture);
    EXPECT_GT(rows.Row(100, 1)[2 * rows.pixelStep], 230);
    EXPECT_LT(rows.Row(100, 1)[250 * rows.pixelStep], 30);

    SetFileModifiedTime(m_picture, status.modified + 60ll * 1'000'000'000);
    EXPECT_FALSE(HasRow(m_picture));
    // Nothing but the database stands beside the pictures.
    EXPECT_EQ(ListFolder(m_folder).size(), 2);
}

TEST_F(ThumbnailCache, FollowsItsFiles) {
    FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
    const std::string copy = m_folder + "copy.jpg", elsewhere = Temp().File("other/b.jpg");
    std::filesystem::copy_file(m_picture, copy);
    Write(elsewhere, Read(m_picture));
    CopyCachedThumbnail(m_picture, copy);
    CopyCachedThumbnail(m_picture, elsewhere);
    EXPECT_TRUE(HasRow(copy) && HasRow(elsewhere) && HasRow(m_picture));

    const std::string renamed = m_folder + "renamed.jpg";
    std::filesystem::rename(copy, renamed);
    RenameCachedThumbnails({{copy, renamed}});
    EXPECT_TRUE(HasRow(renamed));
    RemoveCachedThumbnails({renamed, elsewhere});
    EXPECT_FALSE(HasRow(renamed) || HasRow(elsewhere));
    EXPECT_TRUE(HasRow(m_picture));

    const std::string content = Read(m_picture);
    const int64_t time = GetFileStatus(m_picture)->modified;
    std::filesystem::remove(m_picture);
    { const ThumbnailCacheSession session(m_folder); }
    Write(m_picture, content);
    SetFileModifiedTime(m_picture, time);
    EXPECT_FALSE(HasRow(m_picture)) << "what belonged to a file that was gone";

    FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
    const ThumbnailCacheSession session(m_folder);
    DeleteThumbnailCacheFile(m_folder);
    EXPECT_FALSE(GetFileStatus(m_database));
    EXPECT_FALSE(HasRow(m_picture));
}

TEST_F(ThumbnailCache, GivesACopyNoThumbnailOfAnEarlierPicture) {
    FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
    Write(m_picture, MakeJpeg(400, 800));  // the next scan of its name
    const std::string copy = m_folder + "copy.jpg";
    std::filesystem::copy_file(m_picture, copy);
    CopyCachedThumbnail(m_picture, copy);
    EXPECT_FALSE(HasRow(copy));
}

TEST_F(ThumbnailCache, FollowsFilesThatGetEachOthersNames) {
    FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
    const std::string other = m_folder + "other.jpg", between = m_folder + "between.jpg";
    std::filesystem::copy_file(m_picture, other);
    SetFileModifiedTime(other, GetFileStatus(m_picture)->modified + 60ll * 1'000'000'000);
    CopyCachedThumbnail(m_picture, other);
    std::filesystem::rename(m_picture, between);
    std::filesystem::rename(other, m_picture);
    std::filesystem::rename(between, other);
    RenameCachedThumbnails({{m_picture, other}, {other, m_picture}});
    EXPECT_TRUE(HasRow(m_picture));
    EXPECT_TRUE(HasRow(other));
}

TEST_F(ThumbnailCache, TouchesNoForeignFilesAndNoRemovableDisks) {
    const std::string elsewhere = Temp().File("precious");
    const auto tryIt = [&] {
        EXPECT_TRUE(FetchThumbnail(m_picture, 128, ThumbnailPass::kFull).picture);
        EXPECT_FALSE(HasRow(m_picture));
        DeleteThumbnailCacheFile(m_folder);
    };
    Write(m_database, std::string(5000, 'x'));
    tryIt();
    EXPECT_EQ(Read(m_database), std::string(5000, 'x'));

    std::filesystem::remove(m_database);
    Write(elsewhere, "");
    std::filesystem::create_symlink(elsewhere, m_database);
    tryIt();
    EXPECT_EQ(Read(elsewhere), "");
    EXPECT_TRUE(std::filesystem::is_symlink(m_database));

    std::filesystem::remove(m_database);
    UseRemovableVolumes({m_folder});
    tryIt();
    EXPECT_FALSE(GetFileStatus(m_database));
}

// The library takes it for what is left of a broken change, and deletes the file that it names.
std::string MakeJournalThatNames(const std::string& path, uint32_t pages, uint32_t pageSize) {
    constexpr uint32_t kSectorSize = 512, kLockedByte = 1 << 30;
    constexpr uint8_t kMagic[] = {0xD9, 0xD5, 0x05, 0xF9, 0x20, 0xA1, 0x63, 0xD7};
    std::vector<uint8_t> journal;
    const auto append = [&](std::initializer_list<uint32_t> numbers) {
        for (const uint32_t number : numbers) AppendField(journal, number, std::endian::big);
    };
    AppendBytes(journal, kMagic);
    append({0, 0, pages, kSectorSize, pageSize});
    journal.resize(kSectorSize);
    append({kLockedByte / pageSize + 1});
    journal.insert(journal.end(), path.begin(), path.end());
    append({static_cast<uint32_t>(path.size()),
            std::accumulate(path.begin(), path.end(), uint32_t{0})});
    AppendBytes(journal, kMagic);
    return {journal.begin(), journal.end()};
}

TEST_F(ThumbnailCache, OfAnotherPersonNamesNoFileToDelete) {
    FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
    const std::string diary = Write("diary.txt", "Dear diary"), content = Read(m_database);
    const auto pageSize = *ReadField<uint16_t>(std::vector<uint8_t>(content.begin(), content.end()),
                                               16, std::endian::big);
    Write(m_database + "-journal",
          MakeJournalThatNames(diary, static_cast<uint32_t>(content.size() / pageSize), pageSize));
    EXPECT_TRUE(HasRow(m_picture));
    EXPECT_EQ(Read(diary), "Dear diary");
}

// A log of changes is shared memory, too, and whoever cuts that off would end the program.
TEST_F(ThumbnailCache, OfAnotherPersonBringsNoFurtherFiles) {
    FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
    std::string content = Read(m_database);
    content[18] = content[19] = 2;  // changes go into a log
    Write(m_database, content);
    EXPECT_TRUE(FetchThumbnail(m_picture, 128, ThumbnailPass::kFull).picture);
    EXPECT_EQ(ListFolder(m_folder).size(), 2);
}

// They would find the person's private pictures in the database of a shared folder.
TEST_F(ThumbnailCache, HoldsNothingThatLinksOfOtherPeopleLeadTo) {
    constexpr uid_t kSomebody = 1;
    if (geteuid() != 0) GTEST_SKIP() << "only root can make other people's links";
    const std::string own = Temp().File("shared/own.jpg"), foreign = Temp().File("shared/b.jpg");
    std::filesystem::create_directory(Temp().File("shared"));
    for (const std::string& link : {own, foreign}) std::filesystem::create_symlink(m_picture, link);
    ASSERT_EQ(lchown(foreign.c_str(), kSomebody, kSomebody), 0);
    for (const std::string& link : {own, foreign})
        EXPECT_TRUE(FetchThumbnail(link, 128, ThumbnailPass::kFull).picture);
    EXPECT_TRUE(HasRow(own));
    EXPECT_FALSE(HasRow(foreign));
}

TEST_F(ThumbnailCache, IsMadeAnewWhenItIsDamaged) {
    std::mt19937 random(11);
    for (int i = 0; i < 60; ++i) {
        FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
        std::string content = Read(m_database);
        ASSERT_GT(content.size(), 4096);
        if (i % 3 == 0) content.resize(random() % content.size());
        for (int n = 0; n < 40 && !content.empty(); ++n) {
            // The first page says whose file it is.
            const size_t at = 100 + random() % content.size();
            if (at < content.size()) content[at] = char(random());
        }
        Write(m_database, content);
        const LoadedThumbnail loaded = FetchThumbnail(m_picture, 128, ThumbnailPass::kFull);
        ASSERT_TRUE(loaded.picture);
        EXPECT_LE(GetDibWidth(*loaded.picture), 128);
        DeleteThumbnailCacheFile(m_folder);
        std::filesystem::remove(m_database);
    }
}

}  // namespace
}  // namespace qm::test
