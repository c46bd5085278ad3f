/*
 * Checks how the texts and numbers in a raw file become what a decoder works with. Make and model
 * names first lead to a maker and a model number. These numbers then select the maker's rules,
 * which correct margins, size, colour filter, levels and loader, and they also select rows in
 * tables of camera parameters and colour matrices. The tests enter each stage directly with
 * numbers of their own, so a mistake in the names does not disturb the later ones.
 */
#include "engine/raw/camera_rules.h"

#include <gtest/gtest.h>

#include <functional>

#include "engine/raw/camera_models.h"
#include "engine/raw/camera_tables.h"

namespace qm {
namespace {

// Trailing blanks, returns and 0xA0 bytes do not matter. A known model may be followed by more
// text, as in "DCS460 extra", but a longer known name wins, so "DCS460A" has its own number.
// "DCS46" is too short to match. An unknown make leaves both numbers at 0, even with a model that
// another maker has.
TEST(CameraNames, LeadToTheirNumbers) {
    struct Case {
        const char* make;
        const char* model;
        int32_t makerId, modelId;
    };
    constexpr Case kCases[] = {
        {"NIKON CORPORATION ", "NIKON D70", 2, 81},
        {"NIKON", "E5700\r", 2, 108},
        {"NIKONX", "E5700", 0, 0},
        {"Konica Minolta Camera, Inc.", "DiMAGE A2", 10, 219},
        {"EASTMAN KODAK COMPANY", "DCS460A", 4, 195},
        {"EASTMAN KODAK COMPANY", "DCS460 extra", 4, 194},
        {"EASTMAN KODAK COMPANY", "DCS46", 4, 0},
        {"Canon", "Canon EOS 350D DIGITAL\xA0", 1, 43},
        {"Leaf", "anything", 14, 14},
        {"Panasonic", "DMC-LC1", 16, 229},
        {"Nobody", "NIKON D70", 0, 0},
    };
    for (const Case& test : kCases) {
        // A fresh description for each case, so no number is left over from the one before.
        RawDescription raw;
        raw.make = test.make;
        raw.model = test.model;
        ClassifyCamera(raw);
        EXPECT_EQ(raw.makerId, test.makerId) << test.make;
        EXPECT_EQ(raw.modelId, test.modelId) << test.model;
    }
}

// Each case fills a description as a file would, lets the maker's rules run and then checks the
// outcome.
TEST(CameraRules, CorrectWhatFilesSay) {
    struct Case {
        const char* name;
        int32_t makerId, modelId;
        std::function<void(RawDescription&)> file;        // what it says
        std::function<void(const RawDescription&)> then;  // what counts
    };
    // Makes the image as large as the raw data. The returned function outlives this call, so it
    // must capture the numbers by value.
    const auto size = [](int32_t width, int32_t height) {
        return [=](RawDescription& raw) {
            raw.width = raw.rawWidth = width;
            raw.height = raw.rawHeight = height;
        };
    };
    const auto area = [](int32_t left, int32_t top, int32_t width, int32_t height,
                         uint32_t filters) {
        return [=](const RawDescription& raw) {
            EXPECT_EQ(raw.leftMargin, left);
            EXPECT_EQ(raw.topMargin, top);
            EXPECT_EQ(raw.width, width);
            EXPECT_EQ(raw.height, height);
            EXPECT_EQ(raw.filters, filters);
        };
    };
    const Case cases[] = {
        {"Panasonic, 3130 wide", maker::kPanasonic, 0, size(3130, 2400),
         area(4, 13, 3096, 2326, kGbrg)},
        {"Tovek, 3690 wide", maker::kTovek, 0, size(3690, 2799), area(3, 0, 3672, 2796, kGbrg)},
        {"Panasonic that states its image", maker::kPanasonic, 0,
         [&](RawDescription& raw) {
             size(3724, 2754)(raw);
             // The area holds left, top, right and bottom, with the last two exclusive: 3656 - 8 =
             // 3648 columns and 2742 - 6 = 2736 rows. A stated area, filter and maximum are kept,
             // and the three black levels become the single level 16.
             raw.imageArea = PixelArea{8, 6, 3656, 2742};
             raw.filters = kBggr;
             raw.maximum = 4095;
             raw.blackLevels = {15, 16, 17};
         },
         [&](const RawDescription& raw) {
             area(8, 6, 3648, 2736, kBggr)(raw);
             EXPECT_EQ(raw.maximum, 4095);
             EXPECT_EQ(raw.black, 16);
         }},
        {"Canon with an odd margin", maker::kCanon, 43,
         [&](RawDescription& raw) {
             size(3516, 2328)(raw);
             raw.imageArea = PixelArea{52, 20, 3508, 2323};
             // 14 bits give a maximum of 2^14 - 1 = 16383.
             raw.bits = 14;
         },
         [&](const RawDescription& raw) {
             area(52, 20, 3456, 2303, kRggb)(raw);
             EXPECT_EQ(raw.maximum, 16383);
             EXPECT_EQ(raw.loader, RawLoader::kLosslessJpeg);
         }},
        {"Fujifilm's lattice", maker::kFujifilm, 267,
         [&](RawDescription& raw) {
             // The raw rows are 64 samples wider than the image, and the margin becomes half of
             // that, 32. The 1440 rows turn into a height of 2880.
             size(2944, 1440)(raw);
             raw.width = 2880;
         },
         [&](const RawDescription& raw) {
             area(32, 0, 2880, 2880, kGbrg)(raw);
             EXPECT_EQ(raw.fujiWidth, 1440);
             EXPECT_EQ(raw.loader, RawLoader::kFuji);
         }},
        {"Fujifilm without lattice", maker::kFujifilm, camera::kFinePixS5100, size(2304, 1736),
         area(0, 0, 2304, 1736, kRggb)},
        {"Nikon with 14 bits", maker::kNikon, 87,
         [&](RawDescription& raw) {
             raw.bits = 14;
             raw.compression = 1;
         },
         [](const RawDescription& raw) { EXPECT_EQ(raw.loader, RawLoader::kWords); }},
        {"Kodak with all colours", maker::kKodak, 0,
         [&](RawDescription& raw) {
             // Odd sizes are rounded up to even ones, from 301 x 201 to 302 x 202. The filter
             // pattern becomes 0, since each pixel already has all its colours.
             size(301, 201)(raw);
             raw.compression = 65000;
         },
         [&](const RawDescription& raw) {
             area(0, 0, 302, 202, 0)(raw);
             EXPECT_EQ(raw.loader, RawLoader::kKodakYcbcr);
         }},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        // The stream has no data, so these cases rest on the description alone.
        MemoryStream empty;
        RawDescription raw;
        // Set before the file's part runs, so a case can replace it. Where a case expects another
        // pattern without setting one, it comes from the rules.
        raw.filters = kRggb;
        raw.makerId = test.makerId;
        raw.modelId = test.modelId;
        test.file(raw);
        EXPECT_TRUE(ApplyMakerRules(empty, raw));
        test.then(raw);
    }
}

TEST(CameraTables, HaveAllTheirRows) {
    // An unknown model gives a null pointer, which callers have to check.
    EXPECT_EQ(FindCameraParameters(12345), nullptr);
    const CameraParameterRow* const canon = FindCameraParameters(camera::kPowerShot600);
    ASSERT_TRUE(canon);
    EXPECT_EQ(canon->filters, 0xE1E4E1E4);
    EXPECT_EQ(canon->rawWidth, 896);
    EXPECT_EQ(canon->preMultipliers, (std::array{1.137, 0.0, 1.257, 0.0}));
    EXPECT_EQ(canon->loader, RawLoader::kCanon600);

    // White stays white, and a colour of the camera becomes a stronger one.
    RawDescription raw;
    // The model number is the only input that the matrix lookup gets here.
    raw.modelId = camera::kDmcGh1;
    LookupColorMatrix(raw);
    ASSERT_TRUE(raw.cameraMatrix);
    // A row that adds up to 1 leaves equal channels equal. With more than 1.2 on the diagonal, the
    // other two entries must add up to less than -0.2, which pushes red away from its neighbours.
    for (const auto& row : *raw.cameraMatrix) EXPECT_NEAR(row[0] + row[1] + row[2], 1, 1e-5);
    EXPECT_GT((*raw.cameraMatrix)[0][0], 1.2);
    EXPECT_LT((*raw.cameraMatrix)[0][1], -0.2);
}

}  // namespace
}  // namespace qm
