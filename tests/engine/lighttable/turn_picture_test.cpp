#include "engine/lighttable/turn_picture.h"

#include "album_folder.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/formats/orientation_tag.h"
#include "engine/image/packed_bitmap.h"
#include "engine/lighttable/picture_item.h"

namespace qm::test {
namespace {

constexpr int kSide = 128;

// An Exif block that holds nothing but the orientation.
std::string MakeExif(int tag) {
    std::vector<uint8_t> block{0xFF, 0xE1, 0,  34, 'E', 'x', 'i', 'f', 0, 0,
                               'I',  'I',  42, 0,  8,   0,   0,   0,   1, 0};
    AppendField(block, uint16_t{274});
    AppendField(block, uint16_t{3});
    AppendField(block, uint32_t{1});
    AppendField(block, static_cast<uint32_t>(tag));
    AppendField(block, uint32_t{0});
    return {block.begin(), block.end()};
}

// How bright and how red the picture is near its corners, as a person sees it.
std::vector<int> LookAt(const PackedDib& picture, Orientation orientation) {
    const PackedDib shown = OrientDib(picture, GetDibRect(picture), orientation);
    const Rows<uint8_t> rows = GetDibRows(shown);
    std::vector<int> seen;
    for (const int y : {2, GetDibHeight(shown) - 3}) {
        for (const int x : {2, GetDibWidth(shown) - 3}) {
            const auto sample = [&](int channel) {
                return rows.Row(y, channel)[x * rows.pixelStep];
            };
            seen.push_back(sample(0) / 100 * 10 + sample(1) / 100);
        }
    }
    return seen;
}

struct TurnPicture : AlbumFolders {};

TEST_F(TurnPicture, MakesTheFileStandAsItWasShown) {
    struct Step {
        int turns;
        bool flipH, flipV;
    };
    const Step steps[] = {
        {1, false, false}, {-1, false, false}, {0, true, false}, {0, false, true}};
    const std::string jpeg = MakeJpeg(160, 80), path = Temp().File("a.jpg");
    for (int tag = 1; tag <= 8; ++tag) {
        for (const Step& step : steps) {
            SCOPED_TRACE(std::to_string(tag) + ", " + std::to_string(&step - steps));
            Write(path, jpeg.substr(0, 2) + MakeExif(tag) + jpeg.substr(2));
            PictureItem item;
            const FileThumbnail before = GetThumbnailForFile(path, {kSide, kSide});
            item.SetUpright(before.upright);
            item.ChangeOrientation(step.turns, step.flipH, step.flipV);
            const std::vector<int> shown = LookAt(before.picture, item.GetOrientation());

            ASSERT_TRUE(ApplyOrientationToFile(path, item.GetOrientation()));
            const FileThumbnail after = GetThumbnailForFile(path, {kSide, kSide});
            EXPECT_TRUE(after.upright.IsIdentity());
            EXPECT_EQ(LookAt(after.picture, {}), shown);
        }
    }
}

TEST_F(TurnPicture, LeavesAloneWhatItCannotTurnWithoutLoss) {
    const std::string odd = Write("odd.jpg", MakeJpeg(1001, 667)), tiff = Write("a.tif", "II*");
    const std::string even = Write("even.jpg", MakeJpeg(160, 80)), link = Temp().File("link.jpg");
    std::filesystem::create_symlink(even, link);
    const std::string before = Read(odd) + Read(even) + Read(tiff);
    for (const std::string& path : {odd, tiff, link}) {
        EXPECT_FALSE(ApplyOrientationToFile(path, {false, false, true})) << path;
    }
    EXPECT_FALSE(ApplyOrientationToFile(even, {}));  // stands so already
    EXPECT_EQ(Read(odd) + Read(even) + Read(tiff), before);
}

}  // namespace
}  // namespace qm::test
