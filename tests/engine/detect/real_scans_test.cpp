// Scans that other people have made, in ../shared/data/film/.
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

#include "engine/detect/film_detector.h"
#include "engine/detect/frame_detector.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/image/row_block.h"
#include "support/shared_pictures.h"

namespace qm {
namespace {

// Decodes a file to three interleaved channels of 8 bits. A file that can't be opened gives an
// empty picture, while failures after that are reported as test failures and reading goes on.
RowBlock Read(const std::string& path) {
    const auto reader = OpenImageFile(path);
    RowBlock picture;
    if (!reader) return picture;
    reader->SetColors(std::make_shared<ReaderColors>());
    ImageFileInfo file;
    EXPECT_EQ(reader->ReadImageInfo(&file), kNoImageError);
    EXPECT_EQ(reader->StartRows(0), kNoImageError);
    picture.Reset(file.info.width, file.info.height, 3, 1);
    std::vector<uint8_t> row(file.info.width);
    for (int32_t y = 0; y < file.info.height; ++y)
        for (int channel = 0; channel < 3; ++channel) {
            int32_t delivered = 0;
            // The reader counts rows from 1, the picture from 0. Only the samples it says it
            // delivered are copied, so a short row doesn't repeat what the buffer held from the
            // row before.
            reader->ReadRowChannel(y + 1, 0, channel, row, delivered);
            for (int32_t x = 0; x < delivered; ++x)
                picture.As<uint8_t>().At(x, y, channel) = row[x];
        }
    return picture;
}

struct Scan {
    const char* file;
    double dpi;
    bool isFilm;
    PointList corners;  // of the picture, as a person sees them
};
TEST(RealScans, ShowOnePictureEach) {
    for (const Scan& scan :
         {Scan{"print_askew.jpg", 400, false, {{150, 220}, {2544, 147}, {2600, 1745}, {205, 1820}}},
          Scan{"print_white_border.jpg",
               300,
               false,
               {{243, 167}, {1947, 152}, {1964, 1258}, {258, 1274}}},
          Scan{"strip_kitchen.jpg",
               1360,
               true,
               {{286, 397}, {2168, 302}, {2258, 1548}, {347, 1660}}}}) {
        SCOPED_TRACE(scan.file);
        const std::filesystem::path path = test::SharedPictures("film") / scan.file;
        // Skipping returns from the test, so one absent file also leaves out the scans listed
        // after it.
        if (!std::filesystem::exists(path)) GTEST_SKIP() << path << " isn't there";
        const RowBlock picture = Read(path.string());
        const Rows<const uint8_t> pixels = picture.As<uint8_t>();
        QuadList quads;
        if (scan.isFilm) {
            // The corners noted for this strip are about 1884 pixels apart along the picture,
            // which at 1360 dpi is 35.2 mm and fits the 36 by 24 format.
            const FilmSearch search{scan.dpi, {0, 0, pixels.width, pixels.count}, {{36, 24}}};
            for (const FilmFrameQuad& quad : DetectFilmFrames(pixels, search))
                quads.push_back(quad.Outline());
        } else {
            quads =
                DetectFramesAndTargets(pixels, pixels.width / scan.dpi * 2.54,
                                       pixels.count / scan.dpi * 2.54, FrameSearch::kReflective);
        }
        ASSERT_EQ(quads.size(), 1u);
        // Each noted corner is compared with the nearest one found, so it doesn't matter at which
        // corner a quad starts or which way round it goes. At 400 dpi the limit is 32 pixels, at
        // 1360 dpi about 109.
        for (const POINT& corner : scan.corners) {
            double nearest = 1e9;
            for (const POINT& found : quads[0])
                nearest = std::min(nearest, DistanceTo(found, corner));
            constexpr double kInches = 0.08;  // 2 mm
            EXPECT_LT(nearest, scan.dpi * kInches) << corner.x;
        }
    }
}

}  // namespace
}  // namespace qm
