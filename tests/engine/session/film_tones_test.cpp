/*
 * Checks that the tones of the frames are kept apart for negative and positive film. Choose sets
 * the kind of film and calls SwitchTonesOfFilm, which puts away the tones of the film left behind
 * and brings back those kept for the new one. The shadow point of red stands for the tones.
 * Frames, current image and settings are shared by the whole session, so the fixture ends it after
 * each test.
 */
#include "engine/session/film_tones.h"

#include <gtest/gtest.h>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "support/session_end.h"

namespace qm {
namespace {

class FilmTones : public testing::Test {
 protected:
    FilmTones() {
        WritableCurrentImage().path = "/scans/strip.jpg";
        gFrameList.resize(2);
        // The frames need different places, because tones are found again by the place of a frame.
        gFrameList.back().frameRect = {2, 0, 1, 1};
        SetShadows(10, 20);
    }
    ~FilmTones() override { test::EndSession(); }

    static int16_t& Shadow(FrameSettings& frame) { return frame.toneBlocks[kRedTone].shadowPoint; }
    static void SetShadows(int16_t current, int16_t other) {
        Shadow(gFrameList.front()) = current;
        Shadow(gFrameList.back()) = other;
    }
    static bool Choose(bool isNegative) {
        WritableGeneralSettings().internalNegative = isNegative;
        return SwitchTonesOfFilm();
    }
};

TEST_F(FilmTones, ComeBackWithTheFilm) {
    EXPECT_FALSE(Choose(true));
    SetShadows(60, 70);
    // Swaps the two frames, so the tones must follow the frame and not its position in the list.
    MoveFrameToFront(gFrameList, 2);
    EXPECT_TRUE(Choose(false));
    EXPECT_EQ(Shadow(gFrameList.front()), 20);
    EXPECT_EQ(Shadow(gFrameList.back()), 10);
    EXPECT_TRUE(Choose(true));
    EXPECT_EQ(Shadow(gFrameList.front()), 70);
    EXPECT_EQ(Shadow(gFrameList.back()), 60);
}

TEST_F(FilmTones, BelongToTheirPictureAndFrame) {
    Choose(true);
    gFrameList.front().frameRect = {0, 3, 1, 1};  // another part of the picture
    SetShadows(60, 70);
    // One frame gets its 20 back, yet the result is false, because the moved one has nothing kept
    // and stays at 60.
    EXPECT_FALSE(Choose(false));
    EXPECT_EQ(Shadow(gFrameList.front()), 60);
    EXPECT_EQ(Shadow(gFrameList.back()), 20);
    WritableCurrentImage().path = "/scans/print.jpg";
    EXPECT_FALSE(Choose(true));
    EXPECT_EQ(Shadow(gFrameList.back()), 20);
}

// The film also changes without a switch: pictures remember theirs.
TEST_F(FilmTones, OfThePositiveAreNoneForTheNegative) {
    Choose(true);
    WritableGeneralSettings().internalNegative = 0;
    SetShadows(10, 20);
    EXPECT_FALSE(Choose(true));
}

TEST_F(FilmTones, StayWhileAnotherPictureIsWorkedOn) {
    Choose(true);
    SetShadows(60, 70);
    {
        // The switch made for the other picture inside this block must not disturb the tones kept
        // for the first.
        const SessionAside person;
        WritableCurrentImage().path = "/scans/print.jpg";
        Choose(false);
    }
    EXPECT_TRUE(Choose(false));
    EXPECT_EQ(Shadow(gFrameList.front()), 10);
}

}  // namespace
}  // namespace qm
