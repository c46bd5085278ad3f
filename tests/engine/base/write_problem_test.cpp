/*
 * Checks the reasons that are given when saving or copying fails, by really bringing about the
 * failures: a missing folder, lacking permission, a disk that refuses a name, is full or is
 * read-only. Some of this needs root or ntfs-3g, and those parts are skipped without them. The
 * calls try the place out themselves and must leave nothing behind.
 */
#include "engine/base/files/write_problem.h"

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "engine/base/files/atomic_file.h"
#include "platform/base/string_table.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr int kMaskNotSaved = 61003;

TEST(WriteProblem, SaysWhyNothingCouldBeSavedAndWhere) {
    const test::TempFolder folder;
    const std::string missing = folder.File("missing"), locked = folder.File("locked");
    std::filesystem::create_directory(locked);
    const auto text = [](const std::string& place) {
        return TextWithWriteObstacle(kMaskNotSaved, place + "/store.prf");
    };
    const std::string bare = LoadString(kMaskNotSaved);
    EXPECT_EQ(text(locked), bare);
    EXPECT_TRUE(std::filesystem::is_empty(locked)) << "nothing stays of the trial";
    EXPECT_EQ(TextWithWriteObstacle(kMaskNotSaved, ""), bare);
    // The reason follows the message after an empty line, and the place stands on a line of its
    // own.
    EXPECT_EQ(text(missing), bare + "\n\n" + LoadString(kFolderMissingProblem) + "\n" + missing);

    const std::string noPermission = LoadString(kNotWritableProblem);
    chmod(locked.c_str(), 0555);
    const bool isRoot = geteuid() == 0;  // whom permissions don't bind
    // The other user has to get through the outer folder, or the failure would not be that of the
    // locked one.
    chmod(folder.Path().c_str(), 0755);
    // Changes the effective user alone, so that root can be taken back below; the tests that mount
    // disks need it.
    ASSERT_EQ(isRoot ? seteuid(65534) : 0, 0);
    EXPECT_EQ(text(locked), bare + "\n\n" + noPermission + "\n" + locked);
    ASSERT_EQ(isRoot ? seteuid(0) : 0, 0);
}

// Memory sticks have the rules of Windows for names.
TEST(WriteProblem, NamesAFileWhoseNameTheDiskRefuses) {
    const test::TempFolder folder;
    const std::string disk = folder.File("disk"), image = folder.File("image");
    const std::string picture = folder.File("Opa: 60?.jpg");
    std::filesystem::create_directory(disk);
    ASSERT_TRUE(SaveFileAtomically(picture, "picture"));
    // An ordinary folder takes this name, so the refusal further down comes from the mounted disk.
    EXPECT_EQ(DescribeCopyObstacle({picture}, disk), "");
    ASSERT_TRUE(SaveFileAtomically(image, std::vector<uint8_t>(8'000'000)));
    // The file system lies in an ordinary file, which -F makes mkntfs accept. With windows_names
    // the driver refuses characters such as : and ?.
    const std::string mounting = "mkntfs -QFq '" + image + "' >/dev/null 2>&1 && ntfs-3g '" +
                                 image + "' '" + disk + "' -o windows_names >/dev/null 2>&1";
    if (std::system(mounting.c_str()) != 0) GTEST_SKIP() << "needs ntfs-3g";
    const std::string reason = DescribeCopyObstacle({picture}, disk);
    // Unmounts before the result is checked, so that the temporary folder can be removed whatever
    // comes out. MNT_DETACH does it even if the disk is still busy.
    umount2(disk.c_str(), MNT_DETACH);
    constexpr int kNameRefused = 60213;
    EXPECT_EQ(reason, LoadString(kNameRefused) + "\nOpa: 60?.jpg");
}

TEST(WriteProblem, SaysWhyFilesCouldNotBeCopied) {
    const test::TempFolder folder;
    const std::string disk = folder.File("disk"), picture = folder.File("a.jpg");
    std::filesystem::create_directory(disk);
    ASSERT_TRUE(SaveFileAtomically(picture, std::vector<uint8_t>(3'000'000)));
    EXPECT_EQ(DescribeCopyObstacle({picture}, disk), "");
    constexpr int kNotRead = 60209;
    EXPECT_EQ(DescribeCopyObstacle({picture, folder.File("b.jpg")}, disk), LoadString(kNotRead));

    if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "size=2m") != 0) GTEST_SKIP();
    // 1.5 MB fit the disk of 2 MB once, but not twice.
    EXPECT_EQ(DescribeWriteObstacle(disk, 1'500'000), "") << "the trial needs no room of its own";
    EXPECT_EQ(DescribeCopyObstacle({picture}, disk), LoadString(kDiskFullProblem) + "\n" + disk);
    const std::string onDisk = disk + "/c.jpg";
    // Has to be written before the disk becomes read-only, since it is the source of the copies
    // below.
    EXPECT_TRUE(SaveFileAtomically(onDisk, "small"));
    ASSERT_EQ(mount("", disk.c_str(), "", MS_REMOUNT | MS_RDONLY, ""), 0);
    const std::string readOnly = LoadString(kReadOnlyDiskProblem) + "\n" + disk;
    EXPECT_EQ(DescribeCopyObstacle({picture}, disk), readOnly);
    EXPECT_EQ(DescribeCopyObstacle({onDisk}, folder.Path()), "");
    // The last argument asks for a move. Reading from the disk works, as the line above shows, but
    // the file can't be deleted there.
    EXPECT_EQ(DescribeCopyObstacle({onDisk}, folder.Path(), true), readOnly) << "it can't leave";
    umount2(disk.c_str(), MNT_DETACH);
}

}  // namespace
}  // namespace qm
