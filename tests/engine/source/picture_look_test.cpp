/*
 * Draws scans from seeded sine waves, writes each to the same path and asks ShowsOtherPicture
 * whether the file still shows what ReadPictureLook noted before. An edited scan has to count as
 * the same picture, a scan drawn from another seed as another. All seeds share the layout of
 * glass, holder or film, so likeness in the layout mustn't hide a change of the pictures. The look
 * is read before the path is overwritten.
 */
#include "engine/source/picture_look.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "support/tagged_picture.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr int kWidth = 410, kHeight = 580;

using Grey = std::vector<uint8_t>;

// Four prints, always in the same places on white glass.
Grey ScanPrints(unsigned seed) {
    std::mt19937 random(seed);
    // Radians for each pixel, so a wave is 63 to 314 pixels long.
    std::uniform_real_distribution<double> wave(0.02, 0.1), start(0, 6);
    Grey scan(size_t{kWidth} * kHeight, 240);
    for (const int left : {20, 215}) {
        for (const int top : {25, 300}) {
            const double a = wave(random), b = wave(random), c = start(random), d = start(random);
            // The tones lie between 20 and 200: they fit into a byte and stay darker than the
            // glass of 240.
            for (int y = top; y < top + 250; ++y) {
                for (int x = left; x < left + 170; ++x)
                    scan[y * kWidth + x] = static_cast<uint8_t>(
                        110 + 50 * std::sin(x * a + y * b + c) + 40 * std::sin(x * b - y * a + d));
            }
        }
    }
    return scan;
}

// A pale square picture with the clear edge of its film, in the middle of a black holder.
Grey ScanNegative(unsigned seed) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> wave(0.08, 0.2), start(0, 6);
    const double a = wave(random), b = wave(random), c = start(random), d = start(random);
    Grey scan(size_t{kWidth} * kWidth, 3);
    for (int y = 12; y < kWidth - 12; ++y) {
        for (int x = 12; x < kWidth - 12; ++x) {
            // The edge reaches from 12 to 35 pixels inside the scan. Its 190 is lighter than the
            // tones of the picture, which lie between 45 and 135.
            const bool isEdge = std::min({x, y, kWidth - x, kWidth - y}) < 36;
            scan[y * kWidth + x] = static_cast<uint8_t>(
                isEdge ? 190
                       : 90 + 25 * std::sin(x * a + y * b + c) + 20 * std::sin(x * b - y * a + d));
        }
    }
    return scan;
}

// Six pictures of a film strip, with the gaps and holes that all strips have.
constexpr int kStripWidth = 1380, kStripHeight = 210;
Grey ScanStrip(unsigned seed) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> wave(0.02, 0.1), start(0, 6);
    Grey scan(size_t{kStripWidth} * kStripHeight, 10);
    for (int left = 0; left < kStripWidth; left += 230) {
        const double a = wave(random), b = wave(random), c = start(random), d = start(random);
        for (int y = 0; y < kStripHeight; ++y) {
            const bool isEdge = y < 30 || y >= kStripHeight - 30;
            for (int x = left; x < left + 230; ++x) {
                uint8_t& grey = scan[y * kStripWidth + x];
                if (!isEdge && x >= left + 10) {
                    grey = static_cast<uint8_t>(120 + 30 * std::sin(x * a + y * b + c) +
                                                20 * std::sin(x * b - y * a + d));
                } else if (isEdge && x % 29 < 12 && y % (kStripHeight - 30) >= 8 &&
                           y % (kStripHeight - 30) < 22) {
                    // The holes are 12 pixels wide and start every 29. The remainder of 180 folds
                    // the lower band onto the upper, so one test finds rows 8 to 21 and 188 to
                    // 201.
                    grey = 255;
                }
            }
        }
    }
    return scan;
}

// Works on a copy. Tones are clamped before the cast, because a double outside the range of a byte
// has no defined conversion.
Grey ChangeTones(Grey scan, const std::function<double(double)>& change) {
    for (uint8_t& grey : scan) grey = static_cast<uint8_t>(std::clamp(change(grey), 0.0, 255.0));
    return scan;
}

// By some degrees around the middle.
Grey Turn(const Grey& scan, double degrees) {
    Grey turned(scan.size(), 240);
    const double angle = degrees * 0.01745, cosine = std::cos(angle), sine = std::sin(angle);
    // Goes from each pixel of the result back to the scan, which leaves no holes. What would come
    // from outside the scan stays at the 240 of the glass.
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            const double fromX = x - kWidth / 2.0, fromY = y - kHeight / 2.0;
            const auto column = std::lround(fromX * cosine - fromY * sine + kWidth / 2.0);
            const auto row = std::lround(fromX * sine + fromY * cosine + kHeight / 2.0);
            if (column >= 0 && column < kWidth && row >= 0 && row < kHeight)
                turned[y * kWidth + x] = scan[row * kWidth + column];
        }
    }
    return turned;
}

// All but one of the prints.
Grey CutOut(Grey scan) {
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            // Columns up to 200 and rows up to 290 hold the whole upper left print, which ends
            // before column 190 and row 275.
            if (x > 200 || y > 290) scan[y * kWidth + x] = 255;
        }
    }
    return scan;
}

TEST(PictureLook, TellsTheNextScanFromAnEditedOne) {
    const test::TempFolder folder;
    const std::string path = folder.File("Scan1.tif");
    // The height follows from the number of pixels, so that a cropped scan can be written too.
    const auto write = [&](const Grey& scan, int width = kWidth) {
        test::WriteTaggedPicture(path, {}, width, static_cast<int>(scan.size()) / width, scan);
    };
    const Grey scan = ScanPrints(1);
    write(scan);
    const PictureLook before = ReadPictureLook(path);
    // An empty look doesn't count as changed, as is shown below, so without this the checks of
    // edited scans would prove nothing.
    ASSERT_FALSE(before.IsEmpty());
    // More contrast turns a tone of 20 into 0 and the glass of 240 into 255, so it loses detail at
    // both ends; fading leaves tones from 126 to 200. The pixels in reverse order are the picture
    // turned by 180 degrees.
    const struct {
        const char* name;
        Grey scan;
    } kEdited[] = {
        {"lighter", ChangeTones(scan, [](double grey) { return 16 * std::sqrt(grey); })},
        {"more contrast", ChangeTones(scan, [](double grey) { return 1.5 * grey - 50; })},
        {"faded", ChangeTones(scan, [](double grey) { return grey / 3 + 120; })},
        {"inverted", ChangeTones(scan, [](double grey) { return 255 - grey; })},
        {"upside down", Grey(scan.rbegin(), scan.rend())},
        {"straightened", Turn(scan, 2)},
        {"cut out", CutOut(scan)},
    };
    for (const auto& edited : kEdited) {
        write(edited.scan);
        EXPECT_FALSE(ShowsOtherPicture(before, path)) << edited.name;
    }
    for (unsigned seed = 2; seed < 12; ++seed) {
        write(ScanPrints(seed));
        EXPECT_TRUE(ShowsOtherPicture(before, path)) << seed;
        EXPECT_FALSE(ShowsOtherPicture({}, path)) << "nothing was recorded";
    }
    // Cropped, perhaps.
    write(Grey(scan.begin(), scan.end() - 10 * kWidth));
    // It has lost its last ten rows, which held nothing but glass.
    EXPECT_FALSE(ShowsOtherPicture(before, path));
    write(Grey(scan.size(), 240));
    EXPECT_FALSE(ShowsOtherPicture(ReadPictureLook(path), path)) << "an empty page";
}

TEST(PictureLook, TellsTheNextNegativeFromAnEditedOne) {
    const test::TempFolder folder;
    const std::string path = folder.File("Scan1.tif");
    const auto write = [&](const Grey& scan) {
        test::WriteTaggedPicture(path, {}, kWidth, kWidth, scan);
    };
    const Grey scan = ScanNegative(1);
    write(scan);
    const PictureLook before = ReadPictureLook(path);
    Grey toTheRight(scan.size()), toTheLeft(scan.size());
    // The upper left pixel goes to the upper right corner in one copy and to the lower left in the
    // other. Both fit the same width because the scan is square.
    for (int y = 0; y < kWidth; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            toTheRight[x * kWidth + kWidth - 1 - y] = scan[y * kWidth + x];
            toTheLeft[(kWidth - 1 - x) * kWidth + y] = scan[y * kWidth + x];
        }
    }
    const Grey inverted = ChangeTones(scan, [](double grey) { return 255 - grey; });
    for (const Grey& edited : {toTheRight, toTheLeft, inverted}) {
        write(edited);
        EXPECT_FALSE(ShowsOtherPicture(before, path));
    }
    for (const int moved : {4, 6, 8, 10, 12}) {  // scanned again
        Grey again = scan;
        // Moves everything down and to the right by as many pixels. The holder is 12 wide, so even
        // at 12 just black wraps around to the other side.
        std::ranges::rotate(again, again.end() - moved * kWidth - moved);
        write(again);
        EXPECT_FALSE(ShowsOtherPicture(before, path)) << moved;
    }
    for (unsigned seed = 2; seed < 12; ++seed) {
        write(ScanNegative(seed));
        EXPECT_TRUE(ShowsOtherPicture(before, path)) << seed;
    }
}

TEST(PictureLook, TellsTheNextFilmStripFromAnEditedOne) {
    const test::TempFolder folder;
    const std::string path = folder.File("Scan1.tif");
    const auto write = [&](const Grey& scan) {
        test::WriteTaggedPicture(path, {}, kStripWidth, kStripHeight, scan);
    };
    const Grey strip = ScanStrip(1);
    write(strip);
    const PictureLook before = ReadPictureLook(path);
    Grey cutOut = strip;
    for (size_t i = 0; i < cutOut.size(); ++i) {
        // Keeps the first three pictures, which end at column 689, and whitens nearly all of the
        // rest.
        if (i % kStripWidth > 700) cutOut[i] = 255;
    }
    const struct {
        const char* name;
        Grey scan;
    } kEdited[] = {
        {"lighter", ChangeTones(strip, [](double grey) { return 16 * std::sqrt(grey); })},
        {"inverted", ChangeTones(strip, [](double grey) { return 255 - grey; })},
        {"upside down", Grey(strip.rbegin(), strip.rend())},
        {"half of it cut out", cutOut},
    };
    for (const auto& edited : kEdited) {
        write(edited.scan);
        EXPECT_FALSE(ShowsOtherPicture(before, path)) << edited.name;
    }
    for (unsigned seed = 2; seed < 12; ++seed) {
        write(ScanStrip(seed));
        EXPECT_TRUE(ShowsOtherPicture(before, path)) << seed;
    }
}

}  // namespace
}  // namespace qm
