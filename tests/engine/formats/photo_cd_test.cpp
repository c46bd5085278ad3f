/*
 * Checks the Photo CD reader against files from `MakePhotoCd`, whose samples can be worked out,
 * against such files cut short, and against another program's reading of a real picture. Errors
 * are expected at two points: `ReadImageInfo` reports a file that ends inside its picture, while
 * chroma lacking in the second level shows only in `StartRows`.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "engine/formats/photo_cd_reader.h"
#include "engine/image/packed_bitmap.h"
#include "made_files.h"
#include "picture_files.h"
#include "platform/base/files.h"
#include "support/shared_pictures.h"

namespace qm::test {
namespace {

// The cast cuts off the fraction: 100, 110 and 120 give 140, 154 and 168, the same in all channels
// as the picture is grey.
int Grey(int luma) { return static_cast<int>(1.407488 * luma); }

TEST(PhotoCd, RefinesTheBaseByItsLevels) {
    for (int levels = 0; levels <= 2; ++levels) {
        PhotoCdReader reader(MakeMemorySource(MakePhotoCd(levels)));
        ImageFileInfo info;
        ASSERT_EQ(reader.ReadImageInfo(&info), kNoImageError);
        ASSERT_EQ(info.info.width, 768 << levels);
        ASSERT_EQ(info.info.height, 512 << levels);
        ImageError result = kReadFailed;
        reader.SetColors(PlainColors());
        const auto channels = ReadAllSamples(reader, info.info, result);
        // A failed read can leave the vectors too short for the indexes below.
        ASSERT_EQ(result, kNoImageError);
        for (const std::vector<uint16_t>& samples : channels) {
            for (int32_t y = 0; y < info.info.height; ++y) {
                for (int32_t x = 0; x < info.info.width; ++x) {
                    const int luma = levels == 0 ? 100 : levels == 1 || x % 4 != y % 4 ? 110 : 120;
                    ASSERT_EQ(samples[static_cast<size_t>(y) * info.info.width + x], Grey(luma))
                        << levels << " " << x << " " << y;
                }
            }
        }
    }
}

TEST(PhotoCd, RefusesFilesThatEndInsideAPicture) {
    const std::vector<uint8_t> whole = MakePhotoCd(1);
    // 0x73800 ends within the base, 0xC2001 one byte into the first level.
    for (const size_t size : {size_t{0xA000}, size_t{0x20000}, size_t{0x73800}, size_t{0xC2001},
                              whole.size() / 10 * 9}) {
        PhotoCdReader reader(MakeMemorySource({whole.begin(), whole.begin() + ptrdiff_t(size)}));
        EXPECT_EQ(reader.ReadImageInfo(nullptr), kReadBadData) << size;
    }
    // Without its end mark the level is whole.
    PhotoCdReader reader(MakeMemorySource({whole.begin(), whole.end() - 4}));
    EXPECT_EQ(reader.ReadImageInfo(nullptr), kNoImageError);
    // Files may have been cut to a smaller picture.
    for (const size_t size : {size_t{0xB000}, size_t{0x2F800}, size_t{0xC0000}}) {
        // 0xC0000 is exactly the end of the base. 0xB000 passes though the longer 0x20000 fails,
        // so length alone doesn't decide.
        PhotoCdReader smaller(MakeMemorySource({whole.begin(), whole.begin() + ptrdiff_t(size)}));
        EXPECT_EQ(smaller.ReadImageInfo(nullptr), kNoImageError) << size;
    }
    // The light is there, half of the colours isn't.
    std::vector<uint8_t> withColors = MakePhotoCd(2);
    // Cuts off 196608 bytes, the codes of one chroma plane. Row heads make the planes a little
    // larger, so the first stays whole and the second breaks off after 26 rows.
    withColors.resize(withColors.size() - 3072 * 2048 / 4 / 8);
    PhotoCdReader half(MakeMemorySource(withColors));
    half.SetColors(PlainColors());
    ASSERT_EQ(half.ReadImageInfo(nullptr), kNoImageError);
    EXPECT_EQ(half.StartRows(0), kReadBadData);
}

TEST(PhotoCd, ShowsTheColorsOfARealPicture) {
    const std::string path = SharedPictures("raw") / "photo-cd" / "base_only.pcd";
    if (!GetFileStatus(path) || !IsInstalled("convert"))
        GTEST_SKIP() << "the picture or ImageMagick isn't there";
    const TempFolder folder;
    const std::string other = folder.File("a.ppm");
    ASSERT_EQ(std::system(("convert 'pcd:" + path + "[768x512]' -depth 8 " + other).c_str()), 0);
    std::vector<uint8_t> expected = ReadWholeFile(other).value();
    constexpr size_t kSamples = size_t{768} * 512 * 3;
    ASSERT_GT(expected.size(), kSamples);
    // Drops the text head, whatever its length, by keeping the samples at the end. The check above
    // makes sure that there are enough bytes.
    expected.erase(expected.begin(), expected.end() - ptrdiff_t(kSamples));

    const auto reader = OpenImageFile(path);
    ASSERT_TRUE(reader);
    ImageFileInfo info;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    ImageError result = kReadFailed;
    reader->SetColors(PlainColors());
    const auto channels = ReadAllSamples(*reader, info.info, result);
    ASSERT_EQ(result, kNoImageError);
    // Correlation over all samples.
    double n = 0, a = 0, b = 0, aa = 0, bb = 0, ab = 0;
    // Correlation ignores a shift or scale between the two sets of samples, so they needn't agree
    // exactly. `expected` is interleaved, hence i % 3 for the channel and i / 3 for the pixel.
    for (size_t i = 0; i < kSamples; ++i) {
        const double x = channels[i % 3][i / 3];
        const double y = expected[i];
        ++n, a += x, b += y, aa += x * x, bb += y * y, ab += x * y;
    }
    EXPECT_GT((n * ab - a * b) / std::sqrt((n * aa - a * a) * (n * bb - b * b)), 0.96);
}

}  // namespace
}  // namespace qm::test
