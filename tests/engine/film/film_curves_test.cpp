/*
 * Computes lookup tables from film profiles and checks them against values worked out by hand. A
 * profile holds curves for rising exposures; ComputeFilmCurve mixes two of them, and
 * EvaluateFilmCurve writes one curve into the part of a table between two set points. The tests
 * also cover input that can't be used, which must leave a table alone or give a straight line. The
 * last one is about adding and removing points, each colour on its own.
 */
#include "engine/film/film_curves.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/film/film_stores.h"
#include "engine/frames/frame_settings.h"
#include "support/data_home.h"

namespace qm {
namespace {

using Words = std::vector<uint16_t>;

FilmPoint Point(uint16_t input, uint16_t output) {
    return {{input, input, input}, {output, output, output}};
}

// Builds one curve for each value, fixed at both ends and going through that value in the middle,
// so a profile's effect can be read from the middle of a table.
FilmProfile MakeProfile(std::initializer_list<uint16_t> middles) {
    FilmProfile profile;
    for (const uint16_t middle : middles)
        profile.curves.push_back({Point(0, 0), Point(16384, middle), Point(32767, 32767)});
    return profile;
}

TEST(FilmCurves, BuiltInProfilesRiseAtEveryExposure) {
    const test::DataHome home;
    for (const int id : {1, 2, 101, 102, 2000}) {
        const auto profile = LoadFilmProfile(id, "CvFz");
        ASSERT_TRUE(profile);
        for (const double gamma : {0.0, 1.0, 1.8, 2.2, 3.0}) {
            for (int step = 0; step <= 20; ++step) {
                for (const int top : {255, 65535}) {
                    SCOPED_TRACE(testing::Message() << id << ", gamma " << gamma << ", exposure "
                                                    << step / 20.0 << ", " << top);
                    Words table(static_cast<size_t>(top) + 1);
                    // The set points run from 0 to the last index and from 0 to 65535, so the
                    // curve fills the table and its ends have to be exact.
                    ASSERT_TRUE(ComputeFilmCurve(table, {0, double(top), 0, 65535}, 1, *profile,
                                                 float(step) / 20, gamma));
                    EXPECT_TRUE(std::ranges::is_sorted(table));
                    EXPECT_EQ(table.front(), 0);
                    EXPECT_EQ(table.back(), 65535);
                }
            }
        }
    }
}

TEST(FilmCurves, MixTheTwoCurvesAroundTheExposure) {
    const FilmProfile profile = MakeProfile({8192, 16384, 24576});
    // Three curves stand at exposures 0, 0.5 and 1. At 0.25 the middle is halfway between 8192 and
    // 16384, which is 12288, and doubles to 24576 because 32767 becomes 65535. An exposure of 7
    // counts as 1.
    for (const auto& [position, middle] :
         {std::pair{0.0F, 16384}, {0.25F, 24576}, {0.5F, 32768}, {1.0F, 49152}, {7.0F, 49152}}) {
        Words table(65536);
        ASSERT_TRUE(ComputeFilmCurve(table, {0, 65535, 0, 65535}, 0, profile, position, 0));
        EXPECT_NEAR(table[32768], middle, 4) << position;
    }
    Words table{1, 2, 3};
    EXPECT_FALSE(ComputeFilmCurve(table, {0, 2, 0, 2}, 0, FilmProfile(), 0, 0));
    EXPECT_EQ(table, (Words{1, 2, 3}));
}

// A straight line takes the place of curves that have no range or too few or too many points.
TEST(FilmCurves, DoWithoutCurvesThatCantBeUsed) {
    const FilmCurve curves[] = {{},
                                {Point(0, 0), Point(32767, 32767)},
                                {Point(0, 0), Point(9, 9), Point(0, 32767)},
                                FilmCurve(61, Point(32767, 32767))};
    for (const FilmCurve& curve : curves) {
        Words table(5, 7);
        // The line runs from 100 at index 1 to 300 at index 3, so index 2 gets 200. Entries 0 and
        // 4 lie outside the set points and keep their 7.
        EvaluateFilmCurve(curve, table, {1, 3, 100, 300}, 1, 0);
        EXPECT_EQ(table, (Words{7, 100, 200, 300, 7})) << curve.size();
    }
}

// Between the set points the film comes before what the table did.
TEST(FilmCurves, StandInFrontOfToneTables) {
    const FilmProfile film = MakeProfile({8192});
    FrameSettings frame;
    for (ToneChannelBlock& block : frame.toneBlocks) block = ToneChannelBlock();
    for (const size_t count : {size_t{256}, size_t{65536}}) {
        Words table(count);
        // A falling table shows the order of the two steps. With 256 entries the film turns 128
        // into about 64, and the old table has 191 there; the other way round the result would be
        // near 64.
        for (size_t i = 0; i < count; ++i) table[i] = static_cast<uint16_t>(count - 1 - i);
        const Words old = table;
        ApplyFilmCurveToTable16(table, frame, 1, film, 0);
        const double step = double(count) / 256;
        EXPECT_NEAR(table[count / 2], old[count / 4], step) << count;
        EXPECT_EQ(table.front(), old.front());
        EXPECT_EQ(table.back(), old.back());
    }
}

TEST(FilmProfile, PointsComeAndGoBetweenTheEnds) {
    const FilmCurve curve{Point(0, 0), Point(10000, 5000), Point(32767, 32767)};
    // Each colour finds its own place; the last point stays the last.
    const FilmCurve more = InsertFilmCurvePoint(curve, {0.1, 0.5, 1}, {0.05, 0.4, 0.9});
    ASSERT_EQ(more.size(), 4U);
    EXPECT_EQ(more[1], (FilmPoint{{3277, 10000, 10000}, {1638, 5000, 5000}}));
    EXPECT_EQ(more[2], (FilmPoint{{10000, 16384, 32767}, {5000, 13107, 29490}}));
    EXPECT_EQ(more[3], curve[2]);
    // Indexes are drawn to the nearest point between the ends: 0 removes point 1, and 9 removes
    // point 2 of four. A curve with nothing between its ends gives an empty one.
    EXPECT_EQ(RemoveFilmCurvePoint(curve, 0), (FilmCurve{curve[0], curve[2]}));
    EXPECT_EQ(RemoveFilmCurvePoint(more, 9), (FilmCurve{more[0], more[1], more[3]}));
    EXPECT_TRUE(RemoveFilmCurvePoint({curve[0], curve[2]}, 1).empty());
    EXPECT_TRUE(InsertFilmCurvePoint({Point(0, 0), Point(5, 0)}, {}, {}).empty());
}

}  // namespace
}  // namespace qm
