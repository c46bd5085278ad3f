/*
 * Checks the size that a batch entry reports, in megabytes and as text, when its frame is turned a
 * little or by a quarter.
 */
#include "windows/batch/jobs/job_lines.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_orientation.h"

namespace qm {
namespace {

TEST(JobLines, ATurnedFrameIsAsLargeAsItsFileAndNotAsTheBoxAroundIt) {
    JobEntry entry;
    entry.settings.extras.isRgbOutput = true;
    FrameSettings& frame = entry.Frame();
    frame.imageKind = kColorImageKind;
    frame.bitsPerChannel = 8;
    frame.inputResolution = 1024;
    frame.scaleX = 50;
    frame.scaleY = 100;
    frame.fineRotation = 0.3;
    frame.unrotatedRect = {1, 1, 2, 1};
    frame.frameRect = {0.9, 0.7, 2.2, 1.6};
    // 2 * 1024 * 0.5 by 1 * 1024 pixels in 3 channels of one byte make 3 MB; the box of 2.2 by 1.6
    // would give 5.28.
    EXPECT_NEAR(GetEntryMegabytes(entry), 3, 1e-6);
}

TEST(JobLines, AnUprightPictureIsHigherThanWide) {
    JobEntry entry;
    FrameSettings& frame = entry.Frame();
    frame.scaleX = frame.scaleY = 100;
    frame.unrotatedRect = {0, 0, 7, 5};
    EXPECT_TRUE(DescribeEntrySize(entry).starts_with("7.0 x 5.0 "));
    SetFrameOrientation(frame, {.rotation = 1});
    EXPECT_TRUE(DescribeEntrySize(entry).starts_with("5.0 x 7.0 "));
}

}  // namespace
}  // namespace qm
