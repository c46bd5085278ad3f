/*
 * Checks the removal of dust and scratches by the picture alone. Finding lines, growing marks,
 * filling and rejecting busy areas are first tried one by one on small drawings and rows of
 * numbers whose results can be counted out. They share a map with one label for each pixel:
 * finding writes it, growing and rejecting change it, and filling goes by it. The later tests run
 * the whole pass on made pictures or noise. It rewrites the picture in place, so what a test
 * compares with is copied beforehand or made anew.
 */
#include "engine/retouch/dust/visible_removal.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dusty_picture.h"
#include "engine/base/threads/parallel.h"
#include "engine/image/image_error.h"
#include "engine/retouch/dust/busy_areas.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/fill_defects.h"
#include "engine/retouch/dust/line_defects.h"
#include "platform/base/region.h"

namespace qm {
namespace {

using test::DustyPicture;

DustSettings MakeSettings(int defectSize, int detection) {
    DustSettings settings;
    // Comes first, as the defaults would overwrite the two values set below.
    SetDefaultDustSettings(settings, 1, false);
    settings.defectSize = defectSize;
    settings.detection = detection;
    return settings;
}

// The picture that the map makes: "." clean, "#" a defect, "o" a rejected one.
std::string Draw(const Rows<uint8_t>& labels) {
    std::string drawing;
    for (int32_t y = 0; y < labels.count; ++y) {
        for (int32_t x = 0; x < labels.width; ++x) {
            const uint8_t label = labels.At(x, y);
            drawing += label == kCleanPixel ? '.' : label == kDefectPixel ? '#' : 'o';
        }
        drawing += '\n';
    }
    return drawing;
}

// Owns the labels, all clean at first, and a view of them. The bytes have to be declared before
// `rows`, since members are initialised in the order of declaration and `rows` takes the pointer
// of the finished vector. The view in a copied Map would still point to the bytes of the first
// one.
class Map {
 public:
    Map(int32_t width, int32_t height)
        : m_bytes(size_t{1} * width * height), rows(PlanarRows(m_bytes.data(), width, height, 1)) {}

 private:
    std::vector<uint8_t> m_bytes;

 public:
    const Rows<uint8_t> rows;
};

// Without smoothing, edges of more than 10 levels.
std::string FindOn(const std::vector<std::string>& picture, LineDefectSettings settings,
                   int32_t planes = 1, int scale = 1) {
    // The drawing needs at least one row, and all its rows need the length of the first.
    const auto width = static_cast<int32_t>(picture[0].size());
    const auto height = static_cast<int32_t>(picture.size());
    settings.stepPerChannel = 10;
    settings.halfWidth = 0;
    Map map(width, height);
    std::vector<uint16_t> samples;
    for (const std::string& row : picture) {
        // A row is repeated for each plane before the next row begins, which is the layout that
        // PlanarRows takes.
        for (int32_t plane = 0; plane < planes; ++plane) {
            for (const char pixel : row) {
                samples.push_back(static_cast<uint16_t>((pixel == 'x'   ? 50
                                                         : pixel == 'w' ? 150
                                                                        : 100) *
                                                        scale));
            }
        }
    }
    // Of use at a scale of 1. At 256 each low byte would be 0, and the 16-bit samples are taken
    // instead.
    const std::vector<uint8_t> bytes(samples.begin(), samples.end());
    if (scale == 1) {
        MarkLineDefects<uint8_t>(PlanarRows(bytes.data(), width, height, planes), settings,
                                 map.rows, {});
    } else {
        MarkLineDefects<uint16_t>(PlanarRows<const uint16_t>(samples.data(), width, height, planes),
                                  settings, map.rows, {});
    }
    return Draw(map.rows);
}

TEST(LineDefects, AreShortDipsAndBumpsOfTheirKind) {
    const std::vector<std::string> dark = {".....", ".....", "..x..", ".....", "....."};
    const std::string found = ".....\n.....\n..#..\n.....\n.....\n";
    const std::string nothing = ".....\n.....\n.....\n.....\n.....\n";
    EXPECT_EQ(FindOn(dark, {.findsBright = false, .maximumWidth = 3}), found);
    EXPECT_EQ(FindOn(dark, {.findsDark = false, .maximumWidth = 3}), nothing);
    EXPECT_EQ(FindOn(dark, {.maximumWidth = 3}, 3), found);
    EXPECT_EQ(FindOn(dark, {.maximumWidth = 3}, 3, 256), found);
    const std::vector<std::string> bright = {".....", ".....", "..w..", ".....", "....."};
    EXPECT_EQ(FindOn(bright, {.findsDark = false, .maximumWidth = 3}), found);
    EXPECT_EQ(FindOn(bright, {.findsBright = false, .maximumWidth = 3}), nothing);
    // The edge of a shape has no partner.
    EXPECT_EQ(FindOn({"..xxx", "..xxx", "..xxx", "..xxx", "..xxx"}, {.maximumWidth = 9}), nothing);
}

TEST(LineDefects, AreNotWiderThanAllowed) {
    // The bar is 6 pixels wide, so a limit of 5 skips it and 6 finds it. It runs through all nine
    // rows and has no edges from top to bottom; the first 11 characters are the first row of the
    // drawing.
    const std::vector<std::string> bar(9, "..xxxxxx...");
    const std::string none(12, '.');
    EXPECT_EQ(FindOn(bar, {.maximumWidth = 5}).substr(0, 11), "...........");
    EXPECT_EQ(FindOn(bar, {.maximumWidth = 6}).substr(0, 11), "..######...");
}

TEST(LineDefects, AreFoundOnDiagonalsToo) {
    // Along rows and columns the line is crossed by others of its kind: only a diagonal tells it.
    const std::vector<std::string> pattern = {"x.......", ".x......", "..x.....", "...x....",
                                              "....x...", ".....x..", "......x.", ".......x"};
    const std::string found = FindOn(pattern, {.findsBright = false, .maximumWidth = 2});
    EXPECT_EQ(std::ranges::count(found, '#'), 6);  // the ends have one edge only
}

TEST(DilateLabel, DrawsDiscsAcrossAllParts) {
    Map map(7, 7);
    map.rows.At(3, 3) = kDefectPixel;
    // A radius of 2 takes pixels with dx * dx + dy * dy up to 4: (1, 1) is in and (1, 2) is out,
    // which makes 13 in all.
    DilateLabel(map.rows, kDefectPixel, 2);
    EXPECT_EQ(Draw(map.rows), ".......\n...#...\n..###..\n.#####.\n..###..\n...#...\n.......\n");
    // A long map is worked on in parts; a mark in every row has to grow the same in all.
    Map column(3, 1'500'000);
    for (int32_t y = 0; y < column.rows.count; y += 4) column.rows.At(1, y) = kDefectPixel;
    DilateLabel(column.rows, kDefectPixel, 1);
    for (int32_t y = 1; y < column.rows.count - 4; ++y) {
        // A sum of label values, not a count: a defect is 2 and a clean pixel 0. Row 4 has three
        // marks and gives 6, rows 3 and 5 have one each and give 2, and row 6 has none.
        const int marked = column.rows.At(0, y) + column.rows.At(1, y) + column.rows.At(2, y);
        ASSERT_EQ(marked, y % 4 == 0 ? 6 : y % 4 == 2 ? 0 : 2) << y;
    }
}

TEST(FillDefects, TakesTheMeanOfCleanNeighbours) {
    std::vector<uint8_t> samples = {10, 20, 30, 40, 200, 60, 70, 80, 91};
    Map map(3, 3);
    map.rows.At(1, 1) = kDefectPixel;
    const Rows<uint8_t> image = PlanarRows(samples.data(), 3, 3, 1);
    EXPECT_TRUE(FillDefects(image, map.rows, 3, {}));
    // 401 / 8 is 50 in whole numbers. The defect's own 200 stays out of it; with it the mean would
    // be 66.
    EXPECT_EQ(samples[4], (10 + 20 + 30 + 40 + 60 + 70 + 80 + 91) / 8);
    // Near pixels count more in a larger window; rejected ones are as good as clean ones.
    std::vector<uint8_t> row = {100, 0, 200, 40};
    Map line(4, 1);
    line.rows.At(1, 0) = kDefectPixel;
    line.rows.At(2, 0) = kRejectedPixel;
    EXPECT_TRUE(FillDefects(PlanarRows(row.data(), 4, 1, 1), line.rows, 5, {}));
    // Pixels one step away weigh 4 and the one two steps away weighs 1: 1240 / 9 gives 137.
    EXPECT_EQ(row[1], (4 * 100 + 4 * 200 + 40) / 9);
    // Each filled pixel helps those after it; those with more clean neighbours come first.
    std::vector<uint8_t> hole = {90, 0, 0, 0, 30};
    Map gap(5, 1);
    for (const int x : {1, 2, 3}) gap.rows.At(x, 0) = kDefectPixel;
    EXPECT_TRUE(FillDefects(PlanarRows(hole.data(), 5, 1, 1), gap.rows, 3, {}));
    // The outer two have a clean neighbour each and are filled first, with 90 and 30; the middle
    // then gets (90 + 30) / 2 = 60. Going from left to right would give 90, 90, 90, 60, 30.
    EXPECT_EQ(hole, (std::vector<uint8_t>{90, 90, 60, 30, 30}));
}

TEST(BusyAreas, AreToldByTheirVariance) {
    // Columns of 100 and 120 have a variance of 100, which is 10 on the scale of the limit.
    constexpr int32_t kSide = 60;
    std::vector<uint8_t> samples(kSide * kSide);
    // The side is even, so each row starts with 120 and the columns are unbroken. Both values lie
    // 10 from the mean of 110.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = i % 2 ? 100 : 120;
    for (const int limit : {10, 11}) {
        Map map(kSide, kSide);
        map.rows.At(30, 30) = map.rows.At(30, 3) = map.rows.At(31, 50) = kDefectPixel;
        const Rows<const uint8_t> image =
            PlanarRows<const uint8_t>(samples.data(), kSide, kSide, 1);
        // A variance that just reaches the limit is enough: 10 rejects and 11 doesn't.
        EXPECT_TRUE(RejectBusyAreas(image, map.rows, 16, 7, limit, {}));
        EXPECT_EQ(map.rows.At(30, 30), limit == 10 ? kRejectedPixel : kDefectPixel);
        EXPECT_EQ(map.rows.At(31, 50), limit == 10 ? kRejectedPixel : kDefectPixel);
        EXPECT_EQ(map.rows.At(30, 3), kDefectPixel);  // too near to the top
    }
}

template <class Sample>
void ExpectSpecksRemoved(int32_t planes) {
    DustyPicture<Sample> picture(600, 500, planes, 60);
    PassProgress progress;
    EXPECT_EQ(RemoveVisibleDefects(picture.Image(), {.settings = MakeSettings(6, 50)}, progress),
              kNoImageError);
    // 12 decibels leave about a sixteenth of the squared error. Both limits are looser than with
    // infrared, since dust has to be told from detail by the picture itself.
    EXPECT_GE(picture.Gain(), 12);
    EXPECT_LT(picture.ChangedPart(), 0.05);
}

TEST(VisibleRemoval, RemovesSpecksAndKeepsThePicture) {
    ExpectSpecksRemoved<uint8_t>(3);
    ExpectSpecksRemoved<uint16_t>(3);
    ExpectSpecksRemoved<uint8_t>(1);
}

TEST(VisibleRemoval, KeepsEveryByteOutsideItsArea) {
    DustyPicture<uint8_t> picture(300, 200, 3, 60);
    const std::vector<uint8_t> before = picture.samples;
    const Region area(RECT{40, 30, 200, 150});
    DustSettings settings = MakeSettings(6, 80);
    // Extended corrections and scratch removal can reach past the defect that was found, so they
    // put the border of the area to the test.
    settings.correctionExtension = 4;
    settings.scratchRemoval = 1;
    PassProgress progress;
    EXPECT_EQ(
        RemoveVisibleDefects(picture.Image(), {.settings = settings, .area = &area}, progress),
        kNoImageError);
    int changedInside = 0;
    for (int32_t y = 0; y < 200; ++y) {
        for (int32_t x = 0; x < 300; ++x) {
            for (int32_t plane = 0; plane < 3; ++plane) {
                const size_t i = static_cast<size_t>((y * 3 + plane) * 300 + x);
                const bool isChanged = picture.samples[i] != before[i];
                if (area.Contains(x, y)) {
                    changedInside += isChanged;
                } else {
                    ASSERT_FALSE(isChanged) << x << " " << y;
                }
            }
        }
    }
    EXPECT_GT(changedInside, 100);
}

TEST(VisibleRemoval, RemovesLongScratchesOfOneDirection) {
    for (const bool isVertical : {true, false}) {
        for (const bool isTurned : {false, true}) {
            DustyPicture<uint8_t> picture(400, 420, 3, 0);
            const std::vector<uint8_t> clean = picture.samples;
            for (int32_t along = 50; along < 350; ++along) {
                for (int32_t across = 200; across < 202; ++across) {
                    for (int32_t plane = 0; plane < 3; ++plane) {
                        // In a turned picture a vertical scratch lies along a row of the samples.
                        // Vertical alone or turned alone gives a column; both or neither give a
                        // row.
                        const bool isColumn = isVertical != isTurned;
                        picture.Image().At(isColumn ? across : along, isColumn ? along : across,
                                           plane) = 250;
                    }
                }
            }
            DustSettings settings = MakeSettings(1, 25);
            // With general removal off, a repair has to come from the scratch removal.
            settings.generalRemoval = 0;
            settings.scratchRemoval = 1;
            settings.verticalScratches = isVertical;
            PassProgress progress;
            EXPECT_EQ(RemoveVisibleDefects(picture.Image(),
                                           {.settings = settings, .isTurned = isTurned}, progress),
                      kNoImageError);
            int largest = 0;
            for (size_t i = 0; i < clean.size(); ++i) {
                largest = std::max(largest, std::abs(clean[i] - picture.samples[i]));
            }
            // The clean picture has no level above 198, so a scratch of 250 left as it was would
            // differ by at least 52. All samples are compared, so damage beside the scratch counts
            // too.
            EXPECT_LT(largest, 30) << isVertical << isTurned;
        }
    }
}

TEST(VisibleRemoval, IsTheSameWithAnyNumberOfThreads) {
    DustSettings settings = MakeSettings(9, 70);
    settings.intensity = 20;
    settings.scratchRemoval = 1;
    const auto remove = [&](int threads) {
        const ThreadLimit limit(threads);
        // Made anew for each run from the same seed, as the pass changes it in place.
        DustyPicture<uint8_t> picture(900, 700, 3, 200);
        PassProgress progress;
        RemoveVisibleDefects(picture.Image(), {.settings = settings}, progress);
        return picture.samples;
    };
    EXPECT_EQ(remove(1), remove(8));
}

TEST(VisibleRemoval, TakesPicturesOfAnySizeAndStopsAnywhere) {
    std::mt19937 random(3);
    for (const auto& [width, height] : {std::pair{1, 1}, {3, 500}, {500, 3}, {2000, 8}, {17, 16}}) {
        for (int round = 0; round < 6; ++round) {
            std::vector<uint8_t> samples(size_t{3} * width * height);
            for (uint8_t& sample : samples) sample = static_cast<uint8_t>(random());
            DustSettings settings = MakeSettings(1 + static_cast<int>(random() % 12),
                                                 1 + static_cast<int>(random() % 100));
            settings.intensity = 1 + static_cast<int32_t>(random() % 100);
            settings.correctionExtension = static_cast<int32_t>(random() % 5);
            settings.scratchRemoval = random() % 2;
            settings.verticalScratches = random() % 2;
            settings.scratchContinuity = static_cast<int32_t>(random() % 11);
            int steps = 0;
            // Round 0 stops at the first report and round 5 at the eleventh, if the pass gets that
            // far. The stage weights are worked out from the settings, so these have to be
            // complete by now.
            PassProgress progress([&](double) { return ++steps > round * 2; },
                                  VisibleStageWeights(settings));
            const ImageError error = RemoveVisibleDefects(
                PlanarRows(samples.data(), width, height, 3), {.settings = settings}, progress);
            // A pass that ends within its allowance has to succeed, even on a picture of a single
            // pixel.
            EXPECT_EQ(error, steps > round * 2 ? kImageCancelled : kNoImageError);
        }
    }
}

}  // namespace
}  // namespace qm
