/*
 * Draws film at known places in millimetres, scans the scene to pixels and compares the frames
 * that DetectFilmFrames returns with the places drawn. FilmSearch carries the resolution, the
 * searched area, the formats and the switches that choose how to search. MeasureError gets the
 * scale of the scene, so its limits can be read as millimetres. The last test uses no scene: it
 * feeds tiny, narrow, blank and noisy pictures to both detectors and asks only for well-formed
 * answers.
 */
#include "engine/detect/film_detector.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "engine/detect/frame_detector.h"
#include "support/scan_scene.h"

namespace qm {
namespace {

using namespace test;

RECT WholeArea(const RowBlock& scan) { return {0, 0, scan.Width(), scan.Count()}; }

QuadList Outlines(const std::vector<FilmFrameQuad>& quads) {
    QuadList outlines;
    for (const FilmFrameQuad& quad : quads) outlines.push_back(quad.Outline());
    return outlines;
}

TEST(FilmDetector, FindsASlideByItsEdges) {
    for (const double tilt : {0.0, 1.0, 2.0, -2.0})
        for (const bool isStanding : {false, true}) {
            SCOPED_TRACE(std::to_string(tilt) + (isStanding ? " standing" : " lying"));
            ScanScene scene(50, 50, 600, {12, 12, 12});
            // The slide lies a little off the middle. Standing swaps its sides while the format
            // asked for stays 35 by 23, so a format has to match either way round.
            const Placed slide{25.3, 24.6, isStanding ? 23.0 : 35.0, isStanding ? 35.0 : 23.0,
                               tilt};
            scene.DrawPicture(slide, {60, 60, 60}, {230, 230, 230}, 3);
            const RowBlock scan = scene.Scan();
            FilmSearch search{600, WholeArea(scan), {{35, 23}}};
            EXPECT_LT(MeasureError(Outlines(DetectFilmFrames(scan.As<uint8_t>(), search)), {slide},
                                   scene.PixelsPerMm()),
                      0.3);
            // By its tones alone the frame stays straight.
            search.isDirect = true;
            // A corner of the slide lies about 20.9 mm from its middle, so a tilt of 2 degrees
            // moves it by about 0.73 mm. A straight frame can't follow that, hence the wider limit
            // of 1.
            EXPECT_LT(MeasureError(Outlines(DetectFilmFrames(scan.As<uint8_t>(), search)), {slide},
                                   scene.PixelsPerMm()),
                      1);
        }
}

TEST(FilmDetector, FindsAStripInAHolderByItsTones) {
    for (const bool isStanding : {false, true}) {
        // The film lies 20 mm away from the picture's corner, so that the searched area counts.
        const Placed strip = isStanding ? Placed{34.5, 135, 35, 229} : Placed{135, 34.5, 229, 35};
        ScanScene scene(isStanding ? 70 : 270, isStanding ? 270 : 70, 150, {254, 254, 254});
        const auto frames =
            scene.DrawStrip(strip, 6, {225, 150, 105}, {60, 30, 20}, {200, 130, 90});
        const RowBlock scan = scene.Scan();
        const auto pixel = [&](double mm) {
            return static_cast<int32_t>(mm * scene.PixelsPerMm());
        };
        // Across the film the window runs from 20 to 49 mm, but the film from 17 to 52 mm. Its
        // long edges are therefore outside the searched area, and only the tones of pictures and
        // gaps can tell where the frames are. Along the film the window leaves half a millimetre
        // at each end.
        const RECT window = isStanding ? RECT{pixel(20), pixel(20), pixel(49), pixel(250)}
                                       : RECT{pixel(20), pixel(20), pixel(250), pixel(49)};
        const FilmSearch search{150, window, {{36, 24}}, true, true};
        EXPECT_LT(MeasureError(Outlines(DetectFilmFrames(scan.As<uint8_t>(), search)), frames,
                               scene.PixelsPerMm()),
                  1);
    }
}

TEST(FilmDetector, FillsTheGapThatAFrameWithoutEdgesLeaves) {
    ScanScene scene(35, 230, 300, {14, 12, 13});
    std::vector<Placed> frames;
    for (int i = 0; i < 6; ++i) {
        frames.push_back({17.5, 20 + i * 38.0, 23, 35});
        scene.DrawPicture(frames.back(), {60, 60, 60}, {235, 230, 230}, i + 1);
        if (i != 2) continue;
        // Fog that comes out of the dark on all sides.
        for (double inset = 0; inset < 11; inset += 0.1) {
            const auto tone = static_cast<float>(14 + inset * 6);
            scene.Fill(frames.back().Inside(0, 0, 23 - 2 * inset, 35 - 2 * inset),
                       {tone, tone, tone});
        }
    }
    const RowBlock scan = scene.Scan();
    const FilmSearch search{300, WholeArea(scan), {{36, 24}}, false, true};
    const auto found = DetectFilmFrames(scan.As<uint8_t>(), search);
    ASSERT_EQ(found.size(), 6u);
    for (size_t i = 0; i < 6; ++i) {
        // Where there is nothing to see, a frame begins at the end of the one before it.
        const bool isGuessed = i == 2;
        EXPECT_EQ(found[i].confidence, isGuessed ? kGuessedFrame : kCertainFrame) << i;
        // Frames are 35 mm long and start every 38 mm. A guess that begins where the frame before
        // it ends is thus 3 mm too early, which the limit of 3.2 just allows.
        EXPECT_LT(MeasureError(found[i].Outline(), frames[i], scene.PixelsPerMm()),
                  isGuessed ? 3.2 : 0.3);
    }
}

TEST(FilmDetector, TakesFormatsWithOneFreeSide) {
    ScanScene scene(100, 110, 150, {12, 12, 12});
    const Placed frame{48, 53, 56, 83};
    scene.DrawPicture(frame, {60, 60, 60}, {230, 230, 230}, 5);
    const RowBlock scan = scene.Scan();
    // A side of 0 in a format leaves that length open, so 56 by 83 mm fits. With 56 by 56 below,
    // the length is fixed and the same frame must not be reported.
    EXPECT_LT(MeasureError(
                  Outlines(DetectFilmFrames(scan.As<uint8_t>(), {150, WholeArea(scan), {{56, 0}}})),
                  {frame}, scene.PixelsPerMm()),
              0.5);
    EXPECT_TRUE(DetectFilmFrames(scan.As<uint8_t>(), {150, WholeArea(scan), {{56, 56}}}).empty());
}

// Whatever lies on the glass and whatever the file says of its resolution, there is an answer soon.
TEST(Detectors, BearAnyPicture) {
    // The fixed seed gives the same noise in every run, so a failure can be repeated.
    std::mt19937 random(3);
    for (const SIZE size : {SIZE{1, 1}, SIZE{5, 3000}, SIZE{3000, 5}, SIZE{7, 9}, SIZE{500, 300}})
        for (const char* kind : {"blank", "noise", "cheques"}) {
            RowBlock picture;
            picture.Reset(size.cx, size.cy, 3, 1);
            for (int32_t y = 0; y < size.cy; ++y)
                for (int32_t x = 0; x < size.cx; ++x)
                    for (int plane = 0; plane < 3; ++plane)
                        picture.As<uint8_t>().At(x, y, plane) =
                            static_cast<uint8_t>(*kind == 'b'   ? 200
                                                 : *kind == 'n' ? random() % 256
                                                                : (x / 20 + y / 20) % 2 * 255);
            for (const double dpi : {1.0, 100.0, 32767.0}) {
                SCOPED_TRACE(std::string(kind) + " " + std::to_string(size.cx) + " x " +
                             std::to_string(size.cy) + ", " + std::to_string(dpi));
                // Goes through the searches by number up to kTransparentTargetEdges; a value added
                // behind that one would not be tried. The whole picture is handed in as the given
                // quad, for searches that start from one.
                for (int search = 0; search <= int(FrameSearch::kTransparentTargetEdges); ++search)
                    EXPECT_FALSE(DetectFramesAndTargets(
                                     picture.As<uint8_t>(), size.cx / dpi * 2.54,
                                     size.cy / dpi * 2.54, static_cast<FrameSearch>(search),
                                     {MakeQuadFromRect({0, 0, size.cx, size.cy})})
                                     .empty());
                // Each of the four bits turns on one setting, so 16 rounds cover all combinations:
                // 5, for example, is a format together with isStrip35mm. No frames at all is a
                // good answer here, but a frame that is reported needs four corners.
                for (int flags = 0; flags < 16; ++flags) {
                    FilmSearch search{dpi, WholeArea(picture)};
                    if (flags & 1) search.formats = {{36, 24}};
                    search.isDirect = flags & 2;
                    search.isStrip35mm = flags & 4;
                    search.verifyFrames = flags & 8;
                    for (const FilmFrameQuad& quad :
                         DetectFilmFrames(picture.As<uint8_t>(), search))
                        EXPECT_EQ(quad.Outline().size(), 4u);
                }
            }
        }
}

}  // namespace
}  // namespace qm
