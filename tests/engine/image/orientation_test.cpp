/*
 * Checks the orientation arithmetic pixel by pixel against a plain simulation, then with
 * rectangles, then through the preview's current choice and its stored form. An OrientationChoice
 * mirrors after its turns, while an Orientation mirrors the source first and then turns it
 * clockwise if swapAxes is set; ReduceOrientation and ChooseOrientation convert between the two.
 * The last two tests share the global preview state, so each sets it before relying on it.
 */
#include "engine/image/orientation.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/base/bytes/four_char_code.h"
#include "engine/image/orientation_choice.h"
#include "engine/settings/session_stores.h"
#include "engine/source/preview_orientation.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Follows the person's choice step by step: turn clockwise, then mirror the turned picture.
POINT TurnThenMirror(POINT point, int width, int height, const OrientationChoice& choice) {
    for (int turn = 0; turn < choice.rotation; ++turn) {
        // The new x needs the height from before this turn, so the swap comes after. In a 5 by 3
        // picture, (0, 0) goes to (2, 0), the top right of the 3 by 5 result.
        point = {height - 1 - point.y, point.x};
        std::swap(width, height);
    }
    if (choice.mirrorH) point.x = width - 1 - point.x;
    if (choice.mirrorV) point.y = height - 1 - point.y;
    return point;
}

TEST(Orientation, BringsEachPixelWhereTheChoiceBringsItAndBack) {
    constexpr RECT kBounds{10, 20, 15, 23};  // 5 by 3, not at the origin
    for (int code = 0; code < 16; ++code) {
        // The 16 codes give only eight distinct orientations, because mirroring both ways equals
        // two turns; different choices may therefore reduce to the same value.
        const OrientationChoice choice{(code & 8) != 0, (code & 4) != 0, code & 3};
        const Orientation orientation = ReduceOrientation(choice);
        for (int y = 0; y < 3; ++y) {
            for (int x = 0; x < 5; ++x) {
                const POINT source{10 + x, 20 + y};
                POINT shown = source;
                MirrorPointInBounds(shown, kBounds, orientation);
                const POINT expected = TurnThenMirror({x, y}, 5, 3, choice);
                EXPECT_EQ(shown, (POINT{10 + expected.x, 20 + expected.y}))
                    << "orientation " << code << ", pixel " << x << ", " << y;
                UnmirrorPointInBounds(shown, kBounds, orientation);
                EXPECT_EQ(shown, source);
                // The way back is an orientation of the displayed picture.
                const bool swap = orientation.swapAxes;
                // A turned picture keeps its top left corner but is 3 wide and 5 high, so its
                // bounds end at 13 and 25.
                POINT back{10 + expected.x, 20 + expected.y};
                MirrorPointInBounds(back, {10, 20, swap ? 13 : 15, swap ? 25 : 23},
                                    InverseOrientation(orientation));
                EXPECT_EQ(back, source);
            }
        }
    }
}

// Two mirrors are expressed as a half turn. {true, false, true} becomes a horizontal mirror with
// three turns, though a vertical mirror with one turn would look the same.
TEST(Orientation, SaysATurnAsAPersonWouldChooseIt) {
    const struct {
        Orientation orientation;
        OrientationChoice choice;
    } cases[] = {{{}, {}},
                 {{true, false, false}, {true, false, 0}},
                 {{true, true, false}, {false, false, 2}},
                 {{false, false, true}, {false, false, 1}},
                 {{true, false, true}, {true, false, 3}},
                 {{true, true, true}, {false, false, 3}}};
    for (const auto& [orientation, choice] : cases) {
        EXPECT_EQ(ChooseOrientation(orientation), choice);
        EXPECT_EQ(ReduceOrientation(choice), orientation);
    }
}

TEST(Orientation, KeepsTheShapeOfRectangles) {
    constexpr RECT kBounds{0, 0, 100, 60};
    RECT rect{10, 5, 40, 15};
    MirrorRectInBounds(rect, kBounds, {false, false, true});
    // Right and bottom are exclusive, so no 1 is subtracted: left is 60 - 15 = 45 and right 60 - 5
    // = 55, while the old x range 10 to 40 becomes the y range.
    EXPECT_EQ(rect, (RECT{45, 10, 55, 40}));
    UnmirrorRectInBounds(rect, kBounds, {false, false, true});
    EXPECT_EQ(rect, (RECT{10, 5, 40, 15}));
}

TEST(Orientation, PlacesTurnedTextBoxes) {
    // Odd turns exchange the 30 by 10 size. The box also moves: its left becomes the old right for
    // one and two turns, its top the old bottom for two and three.
    const RECT cases[] = {{10, 20, 40, 30}, {40, 20, 50, 50}, {40, 30, 70, 40}, {10, 30, 20, 60}};
    for (int turns = 0; turns < 4; ++turns) {
        RECT rect{10, 20, 40, 30};
        PlaceRectForQuarterTurns(rect, turns);
        EXPECT_EQ(rect, cases[turns]) << turns;
    }
}

TEST(Orientation, TransposesAboutTheMainDiagonal) {
    RECT rect{1, 2, 30, 40};
    TransposeRect(rect);
    EXPECT_EQ(rect, (RECT{2, 1, 40, 30}));
}

TEST(Orientation, TurnsStepByStepAndWrapsRound) {
    SetPreviewOrientation({});
    EXPECT_TRUE(TogglePreviewMirrorH());
    EXPECT_EQ(AdvancePreviewRotation(), 1);
    // The horizontal mirror follows the turn, so in source terms it flips y.
    EXPECT_EQ(CurrentOrientation(), (Orientation{false, true, true}));
    EXPECT_FALSE(OrientationMirrorsX());
    EXPECT_TRUE(OrientationMirrorsY());
    EXPECT_FALSE(TogglePreviewMirrorH());
    for (const int expected : {2, 3, 0}) EXPECT_EQ(AdvancePreviewRotation(), expected);
    EXPECT_TRUE(CurrentOrientation().IsIdentity());
}

TEST(Orientation, IsKeptInTheStoreOfTheDevice) {
    const test::TempFolder folder;
    ASSERT_TRUE(gSessionFile.Open(folder.File("device.prf")));
    SetPreviewOrientation({true, false, 3});
    // An empty store fails to load and also resets the choice set just before.
    EXPECT_FALSE(LoadPreviewOrientation());
    EXPECT_EQ(GetPreviewOrientation(), OrientationChoice{});

    // The first record counts, whatever its id; saving leaves one.
    constexpr FourCharCode kType = MakeFourCharCode("PvOt");
    // Bytes 4 to 6 hold mirrorH, mirrorV and rotation.
    const std::vector<uint8_t> first{1, 0, 0, 0, 0, 1, 2, 0};
    const std::vector<uint8_t> second{1, 0, 0, 0, 1, 1, 1, 0};
    ASSERT_TRUE(AddResource(gSessionFile, kType, 300, first, "a"));
    ASSERT_TRUE(AddResource(gSessionFile, kType, 128, second, "b"));
    EXPECT_TRUE(LoadPreviewOrientation());
    EXPECT_EQ(GetPreviewOrientation(), (OrientationChoice{false, true, 2}));
    EXPECT_TRUE(SavePreviewOrientation());
    EXPECT_EQ(CountResources(gSessionFile, kType), 1);
    const auto data = ViewResource(gSessionFile, kType, 128);
    ASSERT_TRUE(data);
    // The choice is saved as made, not reduced to the equivalent single horizontal mirror.
    EXPECT_EQ(std::vector<uint8_t>(data->begin(), data->end()), first);

    // A different first byte, a rotation outside 0 to 3 and a short record are each refused whole,
    // leaving the identity.
    for (const std::vector<uint8_t>& bad : {std::vector<uint8_t>{2, 0, 0, 0, 1, 1, 1, 0},
                                            {1, 0, 0, 0, 1, 1, 7, 0},
                                            {1, 0, 0, 0, 1}}) {
        ASSERT_TRUE(AddResource(gSessionFile, kType, 128, bad, "bad"));
        EXPECT_FALSE(LoadPreviewOrientation());
        EXPECT_TRUE(CurrentOrientation().IsIdentity());
    }
    // The store is global, so it would otherwise stay open after the folder object is gone.
    gSessionFile.Close();
}

}  // namespace
}  // namespace qm
