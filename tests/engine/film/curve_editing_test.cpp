/*
 * Drags, inserts, deletes, smooths and balances points of film curves, mostly on the standard
 * profile, and checks what changed as well as what had to stay. The editing calls return a new
 * curve or profile, except BalanceFilmColor, which changes the one it is given. The inputs of a
 * curve must stay in rising order through all of this.
 */
#include "engine/film/curve_editing.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/film/film_stores.h"
#include "support/data_home.h"

namespace qm {
namespace {

// Place of a point as a share of the curve's last input, so 1 is the right end. The last input
// must not be 0.
double InputOf(const FilmCurve& curve, size_t point, size_t c = 0) {
    return double(curve[point].input[c]) / curve.back().input[c];
}

TEST(CurveEditing, DragsAPointWithOrWithoutTheOthers) {
    const test::DataHome home;
    const FilmCurve curve = LoadFilmProfile(kStandardFilm, "")->curves[1];
    const FilmPlace from = ShownFilmPlace(curve, 6, 1);
    for (const bool bends : {false, true}) {
        // The drag aims 0.9 to the right, far beyond point 7. Without bends the point has to stop
        // before that neighbour; with it the neighbours move along and keep the order.
        const FilmCurve moved =
            DragCurvePoint(curve, {.point = 6, .channel = 1, .bends = bends, .moved = {0.9, 0.1}});
        const FilmPlace to = ShownFilmPlace(moved, 6, 1);
        EXPECT_NEAR(to.y, from.y + 0.1, 1e-3);
        EXPECT_EQ(to.x < InputOf(curve, 7), !bends);  // past its old neighbour only with it
        EXPECT_EQ(moved[5] != curve[5], bends);
        EXPECT_EQ(moved.front(), curve.front());
        EXPECT_EQ(moved.back(), curve.back());
        EXPECT_EQ(moved[6].input[1], curve[6].input[1]) << "green stays";
        for (size_t i = 1; i < moved.size(); ++i)
            EXPECT_LE(InputOf(moved, i - 1), InputOf(moved, i)) << i;
    }
    // A point that already lies at an end can't pull the others.
    FilmCurve atEnd = curve;
    atEnd[6].output = {0, 0, 0};
    const FilmCurve lifted = DragCurvePoint(atEnd, {.point = 6, .moved = {0, 0.5}});
    EXPECT_EQ(lifted[3].output, atEnd[3].output);
}

TEST(CurveEditing, PointsAreAddedToAndDeletedFromAllCurves) {
    const test::DataHome home;
    FilmProfile profile = *LoadFilmProfile(kStandardFilm, "");
    // The new point goes between points 4 and 5, becomes number 5 itself and lies halfway between
    // its neighbours. Deleting number 5 therefore restores the profile exactly.
    profile = InsertCurvePoint(profile, 4, {0.5, 0.5});
    for (const FilmCurve& curve : profile.curves) ASSERT_EQ(curve.size(), 14U);
    EXPECT_NEAR(InputOf(profile.curves[0], 5),
                (InputOf(profile.curves[0], 4) + InputOf(profile.curves[0], 6)) / 2, 1e-3);
    EXPECT_EQ(DeleteCurvePoint(profile, 5), *LoadFilmProfile(kStandardFilm, ""));
    // Of the 20 insertions only the first 8 take effect: the curve grows from 14 to 22 points and
    // stays there. The deletions below stop in the same way at 3.
    for (int i = 0; i < 20; ++i) profile = InsertCurvePoint(profile, 4, {0.5, 0.5});
    EXPECT_EQ(profile.curves[0].size(), 22U);
    for (int i = 0; i < 30; ++i) profile = DeleteCurvePoint(profile, 1);
    EXPECT_EQ(profile.curves[0].size(), 3U);
}

TEST(CurveEditing, SmoothingTakesOutAnEdgeAndLeavesALine) {
    FilmCurve line;
    for (int i = 0; i <= 8; ++i) {
        FilmPoint point;
        point.input.fill(static_cast<uint16_t>(i * 4000));
        point.output = point.input;
        line.push_back(point);
    }
    EXPECT_EQ(SmoothFilmCurve(line), line);
    FilmCurve bent = line;
    // Only one colour is raised, from 16000 to 19000, so the others must come out as they were.
    bent[4].output[2] += 3000;
    const FilmCurve smooth = SmoothFilmCurve(bent);
    EXPECT_LT(smooth[4].output[2], bent[4].output[2]);
    EXPECT_EQ(smooth[4].output[0], line[4].output[0]);
    // Ends stay within the range, whatever stands beside them.
    bent[1].output.fill(32000);
    bent[2].output.fill(0);
    for (const FilmPoint& point : SmoothFilmCurve(bent)) EXPECT_LE(point.output[0], 32000);
}

// Only the curves around the exposure change, and a colour becomes the wanted one.
TEST(CurveEditing, GivesAColourAnotherOne) {
    const test::DataHome home;
    const FilmProfile start = *LoadFilmProfile(kStandardFilm, "");
    const FilmColor place{0.5, 0.6, 0.4}, wanted{0.3, 0.3, 0.3};
    for (const float exposure : {0.5F, 0.25F}) {
        FilmProfile profile = start;
        // One call need not reach the wanted colour, so each round measures again what the place
        // has become and corrects from there. After 10 rounds the rest has to be within 0.01.
        for (int i = 0; i < 10; ++i) {
            BalanceFilmColor(profile, exposure, ConvertMeasuredColor(profile, exposure, place),
                             wanted);
        }
        const FilmColor found = ConvertMeasuredColor(profile, exposure, place);
        for (size_t c = 0; c < 3; ++c) EXPECT_NEAR(found[c], wanted[c], 0.01) << exposure << c;
        EXPECT_EQ(profile.curves[2], start.curves[2]);
        EXPECT_EQ(profile.curves[0] == start.curves[0], exposure == 0.5F);
    }
}

}  // namespace
}  // namespace qm
