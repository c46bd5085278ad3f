/*
 * Edits the dust sets of a frame as a user would and checks what holds afterwards. One test flips
 * the removals of a single set at random and looks at the combination after each flip. The other
 * takes one frame through adding, moving, deleting and resetting, so each step builds on the order
 * and the current set that the calls before it left.
 */
#include "engine/retouch/dust/dust_edits.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

// Whatever a person switches on and off, in any order.
TEST(DustEdits, ASetAlwaysRemovesInWaysThatGoTogether) {
    std::mt19937 random(7);
    for (const bool isExpert : {false, true}) {
        for (const bool usesInfrared : {false, true}) {
            DustSettings set = DefaultDustSet(1, usesInfrared);
            for (int step = 0; step < 200; ++step) {
                const auto removal = static_cast<DustRemoval>(random() % 3);
                const bool isOffered =
                    removal == DustRemoval::kGeneral ||
                    (removal == DustRemoval::kScratches ? isExpert : usesInfrared);
                if (!isOffered) continue;
                SwitchDustRemoval(set, removal, random() % 2, isExpert, usesInfrared);
                EXPECT_FALSE(set.infraredRemoval && (set.generalRemoval || set.scratchRemoval));
                // A removal that isn't on offer doesn't count, so switching off the last usable
                // one must still leave a usable one on.
                EXPECT_TRUE(set.generalRemoval || (isExpert && set.scratchRemoval) ||
                            (usesInfrared && set.infraredRemoval));
            }
        }
    }
}

TEST(DustEdits, SetsKeepTheirOrderAndTheirMasks) {
    FrameSettings frame;
    ResetFrameDustSets(frame, false);
    CurrentDustSet(frame).detection = 11;
    EXPECT_FALSE(DeleteDustSet(frame));
    for (const int detection : {22, 33, 44}) {
        ASSERT_TRUE(AddDustSet(frame, false));
        CurrentDustSet(frame).detection = detection;
    }
    // Four sets are the most, and the last of them can't move further down.
    EXPECT_FALSE(AddDustSet(frame, false));
    EXPECT_FALSE(MoveDustSet(frame, 1));
    // 11, 22, 33, 44 becomes 11, 22, 44, 33 with 44 still current, so deleting it makes 33 the
    // current one.
    ASSERT_TRUE(MoveDustSet(frame, -1));
    ASSERT_TRUE(DeleteDustSet(frame));  // 44
    EXPECT_EQ(CurrentDustSet(frame).detection, 33);
    CurrentDustSet(frame).maskName[0] = 'M';
    ResetDustSet(frame, false);
    EXPECT_EQ(CurrentDustSet(frame).detection, DefaultDustSet(3, false).detection);
    EXPECT_EQ(CurrentDustSet(frame).maskName[0], 'M');
    EXPECT_EQ(frame.dustSets[1].detection, 22);
}

}  // namespace
}  // namespace qm
