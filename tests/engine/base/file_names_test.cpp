/*
 * Covers the rules for file names: which are accepted, how paths are split and joined, how a free
 * name is found by numbering, and how a cache name is made from a file's own data. The numbering
 * tests create real files in a temporary folder, since the search asks the disk which names are
 * taken. Several cases sit right at the limit of 255 bytes for a name.
 */
#include "engine/base/files/file_names.h"

#include <gtest/gtest.h>

#include <fstream>

#include "engine/base/files/folders.h"
#include "platform/base/files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

void Touch(const std::string& path) { std::ofstream(path).put('x'); }

TEST(FileNames, OnlyPlainNamesBecomePartOfAPath) {
    for (const char* name : {"a", "Holiday 1.tif", "..a", "ä", ".hidden"}) {
        EXPECT_TRUE(IsPlainFileName(name)) << name;
    }
    for (const std::string name : {"", ".", "..", "../x", "/x", "a\\b", "a\nb", "a\x7f"}) {
        EXPECT_FALSE(IsPlainFileName(name)) << name;
    }
    // With the length given, the zero byte is part of the name; as a plain C string this would end
    // after "a" and pass.
    EXPECT_FALSE(IsPlainFileName(std::string_view("a\0b", 3)));
    // One byte more than the 255 that Linux file systems commonly allow for a name.
    EXPECT_FALSE(IsPlainFileName(std::string(256, 'a')));
}

TEST(FileNames, TakesPathsApart) {
    struct Case {
        const char* path;
        const char* folder;
        const char* name;
        const char* extension;
    };
    // The last dot starts the extension, which keeps that dot. Dots in folder names don't count,
    // nor does one at the start of the name. Folder, name and extension put together give the path
    // again.
    const Case cases[] = {
        {"/dir/file.tif", "/dir/", "file", ".tif"},
        {"/a.b/file", "/a.b/", "file", ""},
        {"file.tif", "", "file", ".tif"},
        {"/file.tif", "/", "file", ".tif"},
        {"/dir/", "/dir/", "", ""},
        {"a.tar.gz", "", "a.tar", ".gz"},
        {"/dir/.hidden", "/dir/", ".hidden", ""},
    };
    for (const Case& c : cases) {
        const PathPieces pieces = SplitPath(c.path);
        EXPECT_EQ(pieces.folder, c.folder) << c.path;
        EXPECT_EQ(pieces.name, c.name) << c.path;
        EXPECT_EQ(pieces.extension, c.extension) << c.path;
    }
    EXPECT_EQ(ReplacePathFileName("/dir/old.tif", "new", "jpg"), "/dir/new.jpg");
    EXPECT_EQ(ReplacePathFileName("/dir/", "new.jpg"), "/dir/new.jpg");
    // After the last slash there is no name, so only the slashes at the end go.
    EXPECT_EQ(RemovePathFileName("/dir/sub///"), "/dir/sub");
    EXPECT_EQ(RemovePathFileName("file"), "");
    EXPECT_TRUE(IsPathInside("/a/b", "/a"));
    // "/ab" begins with "/a" as text, but a folder has to end at a slash.
    EXPECT_FALSE(IsPathInside("/ab", "/a"));
    EXPECT_TRUE(HasFileExtension("/a/b.tif", "TIF"));
    // The extension is asked for without its dot; capitals don't matter.
    EXPECT_FALSE(HasFileExtension("/a/b.tif", ".TIF"));
    EXPECT_FALSE(HasFileExtension("/a.tif/b", "tif"));
}

TEST(FileNames, FindsTheNextFreeName) {
    const test::TempFolder folder;
    // A number after the last underscore is counted up, unless it starts with a zero, isn't made
    // of digits alone or has reached 498; then "_1" is added. An underscore with nothing after it
    // also gets "_1", hence two underscores.
    const std::pair<const char*, const char*> cases[] = {
        {"photo.tif", "photo_2.tif"},         {"photo_7.tif", "photo_8.tif"},
        {"photo_07.tif", "photo_07_1.tif"},   {"photo_7a.tif", "photo_7a_1.tif"},
        {"photo_498.tif", "photo_498_1.tif"}, {"photo_497.tif", "photo_498.tif"},
        {"photo_.tif", "photo__1.tif"},
    };
    // Takes the first choice for photo.tif, which therefore gets 2.
    Touch(folder.File("photo_1.tif"));
    for (const auto& [given, expected] : cases) {
        EXPECT_EQ(MakeUniqueFileName(folder.File(given), CheckPathExists), folder.File(expected));
    }
    // This function leaves a free name alone, while MakeUniqueFileName gives another one even if
    // the given name is free.
    EXPECT_EQ(EnsureUniqueFileName(folder.File("new.tif")), folder.File("new.tif"));
    EXPECT_EQ(EnsureUniqueFileName(folder.File("photo_1.tif")), folder.File("photo_2.tif"));
}

TEST(FileNames, NeverAnswersATakenName) {
    const test::TempFolder folder;
    // With 1 to 499 all taken, the search has to go on to 500 and not settle for a name in use.
    for (int i = 1; i <= 499; ++i) Touch(folder.File("a_" + std::to_string(i)));
    EXPECT_EQ(MakeUniqueFileName(folder.File("a"), CheckPathExists), folder.File("a_500"));
}

TEST(FileNames, NumbersTheLongestNamesSoThatDisksTakeThem) {
    const test::TempFolder folder;
    std::string name = "xy";  // and characters of three bytes: 251 bytes, with ".tif" 255
    for (int i = 0; i < 83; ++i) name += "写";
    // "_1" would make 257 bytes, so the name loses its last character, all three bytes of it: 248
    // + 2 + 4 = 254. Cutting only two bytes would leave a broken character.
    const std::string path = folder.File(name + ".tif"), cut = name.substr(0, name.size() - 3);
    Touch(path);
    Touch(MakeUniqueFileName(path, CheckPathExists));
    EXPECT_TRUE(CheckPathExists(folder.File(cut + "_1.tif")));
    EXPECT_EQ(MakeNamesakeFileName(path, CheckPathExists), folder.File(cut + "_2.tif"));
}

TEST(FileNames, CacheNameHoldsSizeAndTimeOfChange) {
    const test::TempFolder folder;
    const std::string path = folder.File("IMG 1.NEF");
    std::ofstream(path) << std::string(300, 'x');  // 0x12c bytes
    // 2011-09-08 12:00:00 UTC is 0x01CC6E1ED5AF2000 in steps of 100 ns since 1601.
    ASSERT_TRUE(SetFileModifiedTime(path, 1'315'483'200'000'000'000));
    // The size 12c is followed by the last eight hex digits of the time, d5af2000, then an
    // underscore and the name.
    EXPECT_EQ(MakeCacheFileName(path), "12cd5af2000_IMG 1.NEF");
    EXPECT_EQ(MakeCacheFileName(folder.File("missing")), std::nullopt);
}

TEST(FileNames, CacheNameTellsNamesakesOfACameraWithoutAClock) {
    const test::TempFolder one, other;
    std::ofstream(one.File("P1.KDC")) << std::string(300, 'x');
    // Name, size and time are the same as in the other folder and only the contents differ, so
    // those three can't be all that makes up the cache name.
    std::ofstream(other.File("P1.KDC")) << std::string(300, 'y');
    constexpr int64_t kNeverSet = 315'532'800'000'000'000;  // 1980-01-01
    ASSERT_TRUE(SetFileModifiedTime(one.File("P1.KDC"), kNeverSet));
    ASSERT_TRUE(SetFileModifiedTime(other.File("P1.KDC"), kNeverSet));
    EXPECT_NE(MakeCacheFileName(one.File("P1.KDC")), MakeCacheFileName(other.File("P1.KDC")));
}

TEST(FileNames, CacheNamesOfLongNamesFitAndStayApart) {
    const test::TempFolder folder;
    std::vector<std::string> names;
    for (const char last : {'x', 'y'}) {
        // 250 + 1 + 4 = 255 bytes, so there is no room for anything in front unless the name is
        // shortened.
        const std::string path = folder.File(std::string(250, 'n') + last + ".NEF");
        std::ofstream(path) << std::string(300, last);
        ASSERT_TRUE(SetFileModifiedTime(path, 1'315'483'200'000'000'000));
        names.push_back(MakeCacheFileName(path).value());
        EXPECT_LE(names.back().size(), 255u);
        // The x or y before the extension has been cut off. As size and time are equal too, the
        // names must differ by something else.
        EXPECT_TRUE(names.back().ends_with("n.NEF"));
    }
    EXPECT_NE(names[0], names[1]);
}

TEST(FileNames, AppendsPaddedNumbers) {
    EXPECT_EQ(AppendPaddedNumber("Scan", 7, 3), "Scan007");
    // A number with more digits than the width is replaced by as many x, so the length stays the
    // same.
    EXPECT_EQ(AppendPaddedNumber("Scan", 1234, 3), "Scanxxx");
    // At most 5 characters in all: three digits leave two for the text.
    EXPECT_EQ(AppendPaddedNumber("Scan", 7, 3, 5), "Sc007");
    EXPECT_EQ(AppendPaddedNumber("Scan", 7, 0), "Scan");
}

}  // namespace
}  // namespace qm
