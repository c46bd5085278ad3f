/*
 * Draws prints, film strips, mounts and a colour target at known places, scans them and compares
 * the quads from DetectFramesAndTargets with what was drawn. Each test picks the FrameSearch that
 * suits its scene, and Detect adds the size of the scan in centimetres. Most scenes are repeated
 * with other tilts, lids or tones, so that a limit holds for more than one lucky position. The
 * last test covers scans with nothing to find and sizes that make no sense, where the answer is
 * the whole picture.
 */
#include "engine/detect/frame_detector.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "support/scan_scene.h"

namespace qm {
namespace {

using namespace test;

constexpr SceneColor kWhiteLid{245, 245, 245};
constexpr SceneColor kBlackLid{12, 12, 12};
constexpr SceneColor kLight{254, 254, 254};

// The rows passed on point into scan, which has to live until the call returns; a temporary from
// Scan() in the argument list does. given holds the rough quads that a search for target edges
// starts from.
QuadList Detect(const ScanScene& scene, const RowBlock& scan, FrameSearch search,
                const QuadList& given = {}) {
    return DetectFramesAndTargets(scan.As<uint8_t>(), scene.WidthCm(), scene.HeightCm(), search,
                                  given);
}

TEST(FrameDetector, FindsPrintsOnTheGlass) {
    for (const bool isWhite : {true, false})
        for (const double tilt : {0.0, 3.0, 8.0}) {
            SCOPED_TRACE((isWhite ? "white lid, " : "black lid, ") + std::to_string(tilt));
            ScanScene scene(210, 297, 100, isWhite ? kWhiteLid : kBlackLid);
            // The tilts differ in sign and size within one scan, so an angle found for one print
            // is wrong for its neighbours.
            const std::vector<Placed> prints{{58, 80, 80, 120, tilt},
                                             {157, 60, 80, 60, -tilt},
                                             {157, 150, 70, 90, tilt / 2},
                                             {66, 228, 90, 75, -tilt}};
            int seed = 0;
            for (const Placed& print : prints)
                scene.DrawPicture(print, isWhite ? SceneColor{20, 20, 20} : SceneColor{60, 60, 60},
                                  isWhite ? SceneColor{200, 200, 200} : SceneColor{250, 250, 250},
                                  ++seed);
            const QuadList quads = Detect(scene, scene.Scan(), FrameSearch::kReflective);
            EXPECT_LT(MeasureError(quads, prints, scene.PixelsPerMm()), 2);
        }
}

TEST(FrameDetector, FindsPrintsInTheCornerOfTheGlass) {
    ScanScene scene(210, 297, 100, kWhiteLid);
    // The first print covers 0 to 100 mm by 0 to 150 mm, so two of its sides coincide with the
    // edges of the scan and show no lid beyond them.
    const std::vector<Placed> prints{{50, 75, 100, 150}, {155, 200, 90, 130, 2}};
    for (const Placed& print : prints) scene.DrawPicture(print, {20, 20, 20}, {200, 200, 200}, 3);
    const RowBlock scan = scene.Scan();
    EXPECT_LT(
        MeasureError(Detect(scene, scan, FrameSearch::kReflective), prints, scene.PixelsPerMm()),
        3);
    // Only the larger print has both sides of 12 cm when large ones are asked for: none.
    EXPECT_GT(MeasureError(Detect(scene, scan, FrameSearch::kLargeReflective), prints,
                           scene.PixelsPerMm()),
              3);
}

TEST(FrameDetector, CutsFilmStripsIntoFrames) {
    struct Case {
        double dpi;
        double tilt;
        bool isNegative;
        double grain;
        // Index of the frame that is painted over with bare film; -1 means that all six are
        // exposed.
        int unexposed = -1;
    };
    for (const Case& c :
         {Case{150, 0, true, 1.5}, Case{150, -2, false, 1.5}, Case{200, 2, true, 1.5},
          Case{300, 1, true, 5}, Case{150, -1, true, 1.5, 1}, Case{150, 1, false, 1.5, 3}})
        for (const bool isStanding : {false, true}) {
            SCOPED_TRACE(std::to_string(c.dpi) + " dpi, " + std::to_string(c.tilt) + " degrees, " +
                         (isStanding ? "standing" : "lying"));
            ScanScene scene(isStanding ? 60 : 260, isStanding ? 260 : 60, c.dpi, kLight);
            const Placed strip =
                isStanding ? Placed{30, 130, 35, 230, c.tilt} : Placed{130, 30, 230, 35, c.tilt};
            // A negative's bare film is brighter than its pictures, and that of the other kind is
            // darker than them, so the gaps between frames stand out in opposite directions.
            const SceneColor film =
                c.isNegative ? SceneColor{225, 150, 105} : SceneColor{14, 12, 13};
            auto frames = c.isNegative
                              ? scene.DrawStrip(strip, 6, film, {60, 30, 20}, {200, 130, 90})
                              : scene.DrawStrip(strip, 6, film, {30, 30, 30}, {235, 230, 230});
            if (c.unexposed >= 0) {
                // The blank frame shows nothing but film colour and is not expected in the result.
                // It has to be painted before it is erased, since afterwards the index names the
                // next frame.
                scene.Fill(frames[c.unexposed], film);
                frames.erase(frames.begin() + c.unexposed);
            }
            const QuadList quads = Detect(scene, scene.Scan(c.grain), FrameSearch::kTransparent);
            EXPECT_LT(MeasureError(quads, frames, scene.PixelsPerMm()), 1);
        }
}

// Their tones are nearly those of the holder, which hides the film's edges but not the light beside
// its ends.
TEST(FrameDetector, FindsDensePicturesInTheWindowOfAHolder) {
    for (const float tone : {4.0F, 15.0F}) {
        const SceneColor holder{tone, tone, tone};
        ScanScene scene(260, 60, 150, holder);
        // The opening is 234 mm long and the film 228 mm, which leaves 3 mm of light at each end.
        scene.Fill({130, 30, 234, 35}, kLight);
        const auto frames =
            scene.DrawStrip({130, 30, 228, 35}, 6, {195, 130, 95}, {tone + 32, tone + 8, tone + 2},
                            {tone + 70, tone + 30, tone + 20});
        // Drawn last, because the bars have to cover the film. They reach from the top down to
        // 17.5 mm and from 42.5 mm to the bottom, while the film covers 12.5 to 47.5 mm. So 5 mm
        // of film vanish on either side and a slit 25 mm high stays open.
        for (const double y : {8.5, 51.5}) scene.Fill({130, y, 234, 18}, holder);
        const QuadList quads = Detect(scene, scene.Scan(), FrameSearch::kInverted);
        EXPECT_LT(MeasureError(quads, frames, scene.PixelsPerMm()), 1.5) << tone;
    }
}

// Then there is light on all sides of it.
TEST(FrameDetector, CutsFilmInAWiderWindowIntoFrames) {
    for (const double tilt : {0.0, 1.0}) {
        ScanScene scene(260, 60, 150, {10, 10, 10});
        // With 40 mm of opening for 35 mm of film, 2.5 mm of light remain on each long side. A
        // tilt of 1 degree shifts the ends of the film by about 2 mm, so it still doesn't touch
        // the holder.
        scene.Fill({130, 30, 234, 40}, kLight);
        const auto frames = scene.DrawStrip({130, 30, 228, 35, tilt}, 6, {225, 150, 105},
                                            {60, 30, 20}, {200, 130, 90});
        const QuadList quads = Detect(scene, scene.Scan(), FrameSearch::kInverted);
        EXPECT_LT(MeasureError(quads, frames, scene.PixelsPerMm()), 1.5) << tilt;
    }
}

TEST(FrameDetector, FindsTheWindowsOfMounts) {
    for (const double tilt : {0.0, 3.0}) {
        ScanScene scene(220, 160, 150, kLight);
        std::vector<Placed> windows;
        for (int i = 0; i < 6; ++i) {
            // Three columns and two rows: number 4 has its middle at 40 + 65 = 105 and 45 + 70 =
            // 115 mm. i / 3 is a whole-number division and must come before the multiplication by
            // 70.0.
            const Placed mount{40 + i % 3 * 65.0, 45 + i / 3 * 70.0, 50, 50, i % 2 ? tilt : -tilt};
            scene.Fill(mount, {10, 10, 10});
            // Inside works in the mount's own axes, so the window turns with the mount. The
            // windows, not the mounts, are what has to be found.
            windows.push_back(i % 2 ? mount.Inside(0, 0, 23, 35) : mount.Inside(0, 0, 35, 23));
            scene.DrawPicture(windows.back(), {40, 40, 40}, {240, 240, 240}, i + 1);
        }
        const QuadList quads = Detect(scene, scene.Scan(), FrameSearch::kTransparent);
        EXPECT_LT(MeasureError(quads, windows, scene.PixelsPerMm()), 1) << tilt;
    }
}

// A target with a grey scale from white to black along one long side.
TEST(FrameDetector, FindsTheEdgesOfATargetFromItsMarkers) {
    constexpr double kHalfPatch = 3;
    for (const bool isMirrored : {false, true})
        for (const double turn : {0.0, 90.0, 183.0, 267.0}) {
            SCOPED_TRACE((isMirrored ? "mirrored, " : "") + std::to_string(turn));
            ScanScene scene(210, 210, 100, kWhiteLid);
            const Placed sheet{105, 103, 170, 120, turn};
            scene.Fill(sheet, {150, 150, 150});
            const int side = isMirrored ? -1 : 1;
            // Lays out 22 columns and 11 rows of patches; number 25 is column 3 of row 1, at -51
            // and -38 mm from the middle. Their tones stay between 40 and 209, so the ends of the
            // grey scale, 245 and about 10, remain the brightest and darkest.
            for (int i = 0; i < 22 * 11; ++i) {
                const auto tone = [i](int k) { return static_cast<float>(40 + i * k % 170); };
                scene.Fill(sheet.Inside(side * (i % 22 - 10.5) * 6.8, i / 22 * 8 - 46, 6.8, 8),
                           {tone(37), tone(61), tone(83)});
            }
            for (int i = 0; i < 24; ++i) {
                const auto tone = static_cast<float>(245 - i * 10.2);
                scene.Fill(sheet.Inside(side * (i - 11.5) * 6.25, 44, 6.25, 12),
                           {tone, tone, tone});
            }
            const RowBlock scan = scene.Scan();
            const QuadList rough = Detect(scene, scan, FrameSearch::kReflectiveTarget);
            // The rough quad of the first search is the input of the second, so the two have to
            // run in this order.
            const QuadList edges = Detect(scene, scan, FrameSearch::kReflectiveTargetEdges, rough);
            ASSERT_EQ(edges.size(), 1u);
            // The white patch is always at the same corner of the quad.
            constexpr int kCorners[4][2] = {{-75, -50}, {75, -50}, {75, 50}, {-75, 50}};
            // The patches span 150 by 100 mm around the middle of the sheet. Patch 0 of the grey
            // scale, the white one, touches corner 3 at -75 and 50. Turning and mirroring go
            // through the same Inside call as the drawing, so the order of the corners is tested
            // along with their places.
            for (size_t i = 0; i < 4; ++i) {
                const Placed corner = sheet.Inside(side * kCorners[i][0], kCorners[i][1], 0, 0);
                EXPECT_NEAR(edges[0][i].x / scene.PixelsPerMm(), corner.x, kHalfPatch);
                EXPECT_NEAR(edges[0][i].y / scene.PixelsPerMm(), corner.y, kHalfPatch);
            }
        }
}

TEST(FrameDetector, AnswersWithTheWholePictureWhenNothingIsFound) {
    ScanScene scene(100, 80, 100, kWhiteLid);
    const RowBlock scan = scene.Scan();
    const Rows<const uint8_t> pixels = scan.As<uint8_t>();
    // Here the far corner is the last pixel, whereas the target search at the end answers with the
    // full width and count, one more each way.
    const QuadList whole{MakeQuadFromRect({0, 0, pixels.width - 1, pixels.count - 1})};
    EXPECT_EQ(Detect(scene, scan, FrameSearch::kReflective), whole);
    // Only the width is spoilt; the height of 8 cm is right for this scene, so one bad size is
    // enough for the fallback.
    for (const double size : {0.0, -3.0, std::numeric_limits<double>::quiet_NaN(),
                              std::numeric_limits<double>::infinity()})
        EXPECT_EQ(DetectFramesAndTargets(pixels, size, 8, FrameSearch::kTransparent), whole);
    // Grey all round: a target that fills the scan.
    const ScanScene grey(100, 80, 100, {150, 150, 150});
    EXPECT_EQ(Detect(grey, grey.Scan(), FrameSearch::kReflectiveTarget),
              QuadList{MakeQuadFromRect({0, 0, pixels.width, pixels.count})});
}

}  // namespace
}  // namespace qm
