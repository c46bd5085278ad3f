/*
 * Checks how a folder's pictures are listed, counted and sorted, and what small pictures and sizes
 * are read from single files. The fixture gives each test a temporary folder, which the tests fill
 * with dummy bytes where only name, size and time count, or with real TIFF files where pixels
 * count. Expected sizes follow from fitting a picture into a box without distorting it, and
 * expected colours are set by hand or computed with a transform made in the test.
 */
#include "engine/formats/picture_folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <filesystem>

#include "engine/base/files/atomic_file.h"
#include "engine/color/icm_transform.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/formats/tiff_directory.h"
#include "platform/base/files.h"
#include "support/tagged_picture.h"
#include "support/temp_folder.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

class PictureFolder : public testing::Test {
 protected:
    // The content is one letter repeated, so such a file has a name, a size and a time but can't
    // be decoded. `modified` is given in seconds and scaled to nanoseconds.
    void Write(const std::string& name, size_t bytes = 1, int64_t modified = 1) const {
        ASSERT_TRUE(SaveFileAtomically(m_temp.File(name), std::string(bytes, 'x')));
        ASSERT_TRUE(SetFileModifiedTime(m_temp.File(name), modified * 1'000'000'000));
    }
    std::string Folder() const { return m_temp.Path().string() + "/"; }
    // Takes the list by value, so sorting here leaves the caller's list in the order in which it
    // was returned.
    static std::string NamesOf(std::vector<ListedFile> files, FileOrder order) {
        SortFileList(files, order);
        std::string names;
        for (const ListedFile& file : files) names += file.name + " ";
        return names;
    }
    test::TempFolder m_temp;
};

TEST_F(PictureFolder, ListsPicturesAndLinksToThem) {
    for (const char* name : {"b.tiff", "a.TIF", "c.jpeg", "notes.txt", "without", ".d.jpg"})
        Write(name);
    // A directory and a pipe with the names of pictures must be left out: the kind of file counts
    // as well as its name.
    std::filesystem::create_directory(m_temp.File("folder.tif"));
    ASSERT_EQ(mkfifo(m_temp.File("pipe.tif").c_str(), 0600), 0);
    test::TempFolder other;
    ASSERT_TRUE(SaveFileAtomically(other.File("y.jpg"), std::string("x")));
    // This link has no extension of its own, so it can only be listed for the name of its target.
    // The second one leads nowhere and must be skipped.
    std::filesystem::create_symlink(other.File("y.jpg"), m_temp.File("x"));
    std::filesystem::create_symlink(other.File("gone.jpg"), m_temp.File("z.jpg"));

    // What remains is a.TIF, b.tiff and x; neither c.jpeg nor the hidden .d.jpg counts.
    EXPECT_EQ(CountSupportedFiles(Folder()), 3);
    const std::vector<ListedFile> files = ListSupportedFiles(Folder(), 10);
    EXPECT_EQ(NamesOf(files, FileOrder::kName), "a.TIF b.tiff x ");
    // NamesOf sorted only a copy, so x has to be third in the list as it was returned.
    EXPECT_TRUE(
        std::filesystem::equivalent(GetListedFilePath(Folder(), files[2]), other.File("y.jpg")));
    // The comparison above follows links and would accept the link itself; this one demands the
    // path of the target.
    EXPECT_TRUE(GetListedFilePath(Folder(), files[2]).ends_with("y.jpg"));
    EXPECT_EQ(ListSupportedFiles(Folder(), 2).size(), 2);
    EXPECT_EQ(CountSupportedFiles(Folder() + "missing/"), 0);
}

TEST_F(PictureFolder, SortsInFourWays) {
    Write("b.tif", 10, 300);
    Write("A.tif", 30, 100);
    Write("c.jpg", 20, 200);
    const std::vector<ListedFile> files = ListSupportedFiles(Folder(), 10);
    // Names and extensions ascend, while the largest size and the newest time come first. The two
    // tif files share their extension and then follow their names.
    EXPECT_EQ(NamesOf(files, FileOrder::kName), "A.tif b.tif c.jpg ");
    EXPECT_EQ(NamesOf(files, FileOrder::kSize), "A.tif c.jpg b.tif ");
    EXPECT_EQ(NamesOf(files, FileOrder::kTime), "b.tif c.jpg A.tif ");
    EXPECT_EQ(NamesOf(files, FileOrder::kExtension), "c.jpg A.tif b.tif ");
}

TEST_F(PictureFolder, ShowsSmallPicturesAsTheyLieInTheFile) {
    test::TestPicture picture(400, 300, 3, 16);
    for (int32_t y = 0; y < 300; ++y) {
        for (int32_t x = 0; x < 200; ++x) picture.At(x, y, 0) = 65535;  // the left half is red
    }
    const std::string path = m_temp.File("picture.tif");
    test::WriteTiff(path, picture);
    // The height decides: 300 rows shrink to 100, a third, and 400 / 3 gives 133 columns, which is
    // within the 200 allowed.
    const FileThumbnail thumbnail = GetThumbnailForFile(path, {200, 100});
    ASSERT_TRUE(thumbnail.picture);
    EXPECT_EQ(GetDibWidth(thumbnail.picture), 133);
    EXPECT_EQ(GetDibHeight(thumbnail.picture), 100);
    const Rows<const uint8_t> rows = GetDibRows(thumbnail.picture);
    // Columns 20 and 110 stand for about 60 and 330 in the full picture, on either side of the
    // edge at 200.
    EXPECT_EQ(rows.At(20, 50, 0), 255);
    EXPECT_EQ(rows.At(20, 50, 1), 0);
    EXPECT_EQ(rows.At(110, 50, 0), 0);
    EXPECT_TRUE(thumbnail.upright.IsIdentity());

    const auto size = GetImageFileSize(path);
    ASSERT_TRUE(size);
    EXPECT_EQ(size->pixels, (SIZE{400, 300}));
    // Three samples of 2 bytes for each pixel: this is the size of the pixel data, not the length
    // of the file with its head.
    EXPECT_EQ(size->bytes, 400 * 300 * 6);
    EXPECT_EQ(size->resolution, 300);

    Write("damaged.tif", 100);
    EXPECT_FALSE(GetThumbnailForFile(m_temp.File("damaged.tif"), {200, 100}).isReadable);
    EXPECT_FALSE(GetImageFileSize(m_temp.File("damaged.tif")));
}

TEST_F(PictureFolder, StandsTurnedPicturesUpright) {
    test::TestPicture picture(40, 20, 3, 8);
    picture.orientation = 6;  // the left side is the top of the scene
    for (int32_t y = 0; y < 20; ++y) {
        for (int32_t x = 0; x < 20; ++x) picture.At(x, y, 0) = 255;
    }
    const std::string path = m_temp.File("portrait.tif");
    test::WriteTiff(path, picture);
    // Upright the picture is 20 x 40, and the box applies to that: 100 rows mean a factor of 2.5
    // and thus 50 columns. If the turn were ignored, it would fill 200 x 100.
    const FileThumbnail thumbnail = GetThumbnailForFile(path, {200, 100});
    ASSERT_TRUE(thumbnail.picture);
    // The small picture keeps the layout of the file, and `upright` says how to turn it for
    // display.
    const PackedDib shown =
        OrientDib(thumbnail.picture, GetDibRect(thumbnail.picture), thumbnail.upright);
    EXPECT_EQ(GetDibWidth(shown), 50);
    EXPECT_EQ(GetDibHeight(shown), 100);
    EXPECT_EQ(AverageDibColor(shown, 25, 20, 2), RGB(255, 0, 0));
    EXPECT_EQ(AverageDibColor(shown, 25, 80, 2), RGB(0, 0, 0));
}

// Caches keep them, whatever the settings of the session were.
TEST_F(PictureFolder, GivesSmallPicturesTheColoursOfScreens) {
    const ColorProfile wide = GetStandardProfile(StandardSpace::kWideRgb);
    test::TestPicture picture(40, 20, 3, 8);
    for (size_t i = 0; i < picture.samples.size(); i += 3) picture.samples[i] = 150;
    picture.profile = wide.GetProfileBytes();
    test::WriteTiff(m_temp.File("wide.tif"), picture);
    std::array<uint8_t, 3> pixel{150, 0, 0};
    const auto toScreen =
        CreateIcmTransform(wide, GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(toScreen && ConvertColors(*toScreen, PlanarRows(pixel.data(), 1, 1, 3)));
    // Makes sure that the transform moves the 150 clearly; otherwise the checks below couldn't
    // tell converted pixels from untouched ones.
    ASSERT_GT(pixel[0], 160);
    const FileThumbnail thumbnail = GetThumbnailForFile(m_temp.File("wide.tif"), {40, 40});
    EXPECT_EQ(AverageDibColor(thumbnail.picture, 20, 10, 2), RGB(pixel[0], pixel[1], pixel[2]));
    EXPECT_EQ(thumbnail.colors, GetStandardProfile(StandardSpace::kSrgb));
    // Whoever corrects them takes them as they are.
    const FileThumbnail own = ReadFileThumbnail(m_temp.File("wide.tif"), {40, 40});
    EXPECT_EQ(AverageDibColor(own.picture, 20, 10, 2), RGB(150, 0, 0));
    EXPECT_EQ(own.colors.GetProfileBytes(), picture.profile);
    // Without a profile nothing is assumed: the colours stay invalid instead of being reported as
    // sRGB.
    picture.profile.clear();
    test::WriteTiff(m_temp.File("plain.tif"), picture);
    EXPECT_FALSE(GetThumbnailForFile(m_temp.File("plain.tif"), {40, 40}).colors.IsValid());
}

TEST_F(PictureFolder, KnowsPixelsThatAreNotSquare) {
    TiffDirectory tags;
    tags.SetTagFromInt(kTagXResolution, 204);
    tags.SetTagFromInt(kTagYResolution, 98);
    const std::string path = m_temp.File("fax.tif");
    test::WriteTaggedPicture(path, tags, 200, 50);
    // Rows lie farther apart than columns, so the height is stretched to 50 * 204 / 98 = 104 to
    // make the pixels square. The small picture then halves 200 x 104 to 100 x 52.
    EXPECT_EQ(GetImageFileSize(path)->pixels, (SIZE{200, 104}));
    EXPECT_EQ(GetDibHeight(GetThumbnailForFile(path, {100, 100}).picture), 52);
}

}  // namespace
}  // namespace qm
