#include "windows/kit/places/free_places.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(FreePlaces, LieWhereTheyCoverLeast) {
    const RECT room{0, 40, 1000, 800};
    const NeededArea palette{{0, 40, 300, 400}, 3}, tools{{310, 40, 350, 800}, 3};
    const struct {
        SIZE window;
        RECT picture;
        POINT expected;
    } cases[] = {
        {{300, 300}, {350, 40, 1000, 800}, {10, 400}},   // the only room, below the palette
        {{300, 300}, {350, 40, 700, 800}, {700, 270}},   // beside the picture, level with it
        {{500, 100}, {350, 40, 1000, 700}, {425, 700}},  // below it
        {{400, 500}, {350, 40, 1000, 800}, {0, 300}},    // over all three, and little of each
        {{2000, 900}, {350, 40, 1000, 800}, {0, 40}},    // larger than the room: its beginning
    };
    for (const auto& [window, picture, expected] : cases) {
        const NeededArea needed[] = {palette, tools, {picture, 2}};
        EXPECT_EQ(FindWindowPlace(window, room, needed, {675, 420}), expected)
            << window.cx << " x " << window.cy;
    }
}

}  // namespace
}  // namespace qm
