/*
 * Checks how a picture file becomes an image for the screen: its pixels, size and colours, and the
 * ways in which reading ends early. Small TIFF or DNG files are written to a temporary folder,
 * ZoomImage::Read opens them for a monitor profile, and single pixels of the copies are compared
 * with numbers that follow from the formula of the gradient. The fixture's monitor is sRGB and
 * pictures without a profile count as sRGB, so their numbers come through unchanged and can be
 * compared exactly.
 */
#include "engine/lighttable/zoom_image.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/bitmap_color_converter.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_cache.h"
#include "engine/settings/general_settings.h"
#include "support/raw_fixture.h"
#include "support/temp_folder.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Takes planes 0, 1 and 2 as red, green and blue whatever their order in memory: Row finds the
// start for a plane, and pixelStep leads from one pixel to the next.
COLORREF PixelAt(const PackedDib& picture, int32_t x, int32_t y) {
    const Rows<uint8_t> rows = GetDibRows(picture);
    const auto at = [&](int plane) { return rows.Row(y, plane)[x * rows.pixelStep]; };
    return RGB(at(0), at(1), at(2));
}

bool GoOn(double) { return true; }

// Where albums and the cache are.
class AlbumBase {
 public:
    // Makes one level of folders, so the parent must exist. The setting outlives this object,
    // which is why the destructor empties it again.
    explicit AlbumBase(const std::string& folder) {
        std::filesystem::create_directory(folder);
        StoreText(WritableGeneralSettings().specialAlbumFolder, folder);
    }
    ~AlbumBase() { StoreText(WritableGeneralSettings().specialAlbumFolder, ""); }
};

test::TestPicture Gradient(int bits) {
    test::TestPicture picture(50, 30, 3, bits);
    for (int32_t y = 0; y < 30; ++y) {
        for (int32_t x = 0; x < 50; ++x) {
            // 257 spreads 8 bits over 16: 255 becomes 65535, and the high byte keeps the 8-bit
            // value. The largest levels, 5 * 49 = 245 and 8 * 29 = 232, fit into 8 bits.
            const int factor = bits == 16 ? 257 : 1;
            picture.At(x, y, 0) = static_cast<uint16_t>(5 * x * factor);
            picture.At(x, y, 1) = static_cast<uint16_t>(8 * y * factor);
            picture.At(x, y, 2) = static_cast<uint16_t>(77 * factor);
        }
    }
    return picture;
}

class ZoomImageTest : public testing::Test {
 protected:
    std::shared_ptr<const ZoomImage> Read(const test::TestPicture& picture) const {
        // A second call overwrites the file of the first, so an image that was read before must
        // not need it any more.
        const std::string path = m_folder.File("picture.tif");
        test::WriteTiff(path, picture);
        return ZoomImage::Read(path, m_monitor, GoOn);
    }
    test::TempFolder m_folder;
    const ColorProfile m_monitor = GetStandardProfile(StandardSpace::kSrgb);
};

TEST_F(ZoomImageTest, CopiesPartsPixelForPixel) {
    for (const int bits : {8, 16}) {
        const auto image = Read(Gradient(bits));
        ASSERT_TRUE(image);
        EXPECT_EQ(image->Size().cx, 50);
        // Right and bottom are excluded, which gives 4 by 7 pixels. The last of them, (3, 6), is
        // (13, 26) in the picture.
        const PackedDib part = image->CopyPart({10, 20, 14, 27});
        EXPECT_EQ(GetDibWidth(part), 4);
        EXPECT_EQ(GetDibHeight(part), 7);
        EXPECT_EQ(PixelAt(part, 3, 6), RGB(5 * 13, 8 * 26, 77)) << bits;
    }
}

TEST_F(ZoomImageTest, FitsAndIsNeverEnlarged) {
    const auto image = Read(Gradient(8));
    ASSERT_TRUE(image);
    // The width decides: 20 / 50 = 0.4, and 30 * 0.4 = 12 rows.
    const PackedDib small = image->CopyReduced({20, 20});
    EXPECT_EQ(GetDibWidth(small), 20);
    EXPECT_EQ(GetDibHeight(small), 12);
    EXPECT_EQ(GetDibWidth(image->CopyReduced({500, 500})), 50);
}

TEST_F(ZoomImageTest, HasTheColoursOfTheMonitor) {
    test::TestPicture picture = Gradient(8);
    const ColorProfile wide = GetStandardProfile(StandardSpace::kWideRgb);
    const auto plain = Read(picture);
    picture.profile = wide.GetProfileBytes();
    const auto converted = Read(picture);
    ASSERT_TRUE(plain && converted);
    // The unconverted numbers, converted here by hand, are the measure for what Read does with the
    // embedded profile.
    PackedDib expected = plain->CopyPart({0, 0, 50, 30});
    ASSERT_TRUE(ConvertDibToMonitor(expected, wide, kPerceptual));
    const PackedDib shown = converted->CopyPart({0, 0, 50, 30});
    EXPECT_EQ(PixelAt(shown, 20, 20), PixelAt(expected, 20, 20));
    // These are the numbers in the file. Without this check, two conversions that do nothing would
    // pass as equal.
    EXPECT_NE(PixelAt(shown, 20, 20), RGB(100, 160, 77));
}

TEST_F(ZoomImageTest, PicturesWithoutAProfileAreSrgb) {
    test::TestPicture picture = Gradient(8);
    test::WriteTiff(m_folder.File("plain.tif"), picture);
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    test::WriteTiff(m_folder.File("srgb.tif"), picture);
    // A monitor other than sRGB, so that taking a picture for sRGB changes its numbers and can be
    // seen.
    const ColorProfile monitor = GetStandardProfile(StandardSpace::kWideRgb);
    const auto show = [&](const char* name) {
        const auto image = ZoomImage::Read(m_folder.File(name), monitor, GoOn);
        return image ? PixelAt(image->CopyPart({40, 5, 41, 6}), 0, 0) : RGB(0, 0, 0);
    };
    EXPECT_EQ(show("plain.tif"), show("srgb.tif"));
    EXPECT_NE(show("plain.tif"), RGB(200, 40, 77));
}

// Its converted copy has the colours of the sensor, where grey is green.
TEST_F(ZoomImageTest, DevelopsCameraRawFiles) {
    const AlbumBase base(m_folder.File("base"));
    constexpr uint16_t kRed = 1000, kGreen = 2000, kBlue = 1500;
    test::DngFile dng;
    dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
    // The neutral is 0.5, 1, 0.75, just the ratio of the samples, so the evenly lit sensor has to
    // come out grey.
    dng.neutral = {double(kRed) / kGreen, 1, double(kBlue) / kGreen};
    dng.sensor = test::SensorSamples(64, 48);
    for (int32_t y = 0; y < 48; ++y) {
        for (int32_t x = 0; x < 64; ++x) {
            // Even rows start with red, odd ones with green, and blue stands in odd rows and
            // columns.
            dng.sensor.At(y, x) = y % 2 == x % 2 ? (y % 2 ? kBlue : kRed) : kGreen;
        }
    }
    const std::string path = m_folder.File("picture.dng");
    ASSERT_TRUE(SaveFileAtomically(path, test::MakeDng(dng)));
    double last = 0;
    const auto image = ZoomImage::Read(path, m_monitor, [&](double done) {
        EXPECT_GE(done, last);
        last = done;
        return true;
    });
    ASSERT_TRUE(image);
    EXPECT_TRUE(IsFileInCache(path));
    const COLORREF grey = PixelAt(image->CopyPart({20, 20, 21, 21}), 0, 0);
    EXPECT_GT(GetGValue(grey), 100);
    EXPECT_NEAR(GetRValue(grey), GetGValue(grey), 3);
    EXPECT_NEAR(GetBValue(grey), GetGValue(grey), 3);
}

TEST_F(ZoomImageTest, GivesUpWhenToldTo) {
    test::WriteTiff(m_folder.File("picture.tif"), Gradient(8));
    // Reading is told to stop at the first report of half or more, and then there is no image, not
    // a part of one.
    EXPECT_FALSE(ZoomImage::Read(m_folder.File("picture.tif"), m_monitor,
                                 [](double done) { return done < 0.5; }));
    EXPECT_FALSE(ZoomImage::Read(m_folder.File("none.tif"), m_monitor, GoOn));
}

}  // namespace
}  // namespace qm
