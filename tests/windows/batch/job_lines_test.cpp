#include "windows/batch/jobs/job_lines.h"

#include <gtest/gtest.h>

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
    EXPECT_NEAR(GetEntryMegabytes(entry), 3, 1e-6);
}

}  // namespace
}  // namespace qm
