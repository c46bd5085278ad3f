/*
 * Counts strongly red pixels inside two pupils of a photo, first without a red-eye mask named in
 * the frame and then with it, and demands that the second count falls below a tenth of the first.
 * The setup leaves the profiles and the mask record in the shared session, and each count runs a
 * complete output job on top of that state.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/selection_masks.h"
#include "engine/pipeline/final_image.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/session_job.h"
#include "support/delivered_picture.h"
#include "support/session_end.h"
#include "support/shared_pictures.h"

namespace qm {
namespace {

class RealRedEyes : public test::DeliveryTest {
 protected:
    // A derived destructor runs before its base's, so the session ends while the base fixture
    // still exists.
    ~RealRedEyes() override { test::EndSession(); }
};

// With the profile that most pictures have, in the working space that new users get.
TEST_F(RealRedEyes, LoseTheirRed) {
    const std::filesystem::path path = test::SharedPictures("retouch") / "red_eyes.jpg";
    if (!exists(path)) GTEST_SKIP() << "no real pictures here";
    constexpr RECT kPupils[] = {{70, 70, 96, 92}, {216, 17, 246, 46}};
    constexpr int32_t kWidth = 311, kHeight = 136;
    OpenPreferenceFile();
    const std::string working = File("working.icc");
    ASSERT_TRUE(
        SaveFileAtomically(working, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes()));
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    WritableGeneralSettings().cmsInputToInternal = kEmbeddedInput;
    ASSERT_TRUE(BorrowImage(path));
    SetAssignedInputProfile(GetStandardProfile(StandardSpace::kSrgb), ImageProfileKind::kFile);
    const SelectionMask marks{Region(kPupils[0]) | Region(kPupils[1]), {0, 0, kWidth, kHeight}};
    ASSERT_TRUE(gSessionFile.Open(File("session.prf")));
    ASSERT_TRUE(WriteMaskRecord(kRedEyeType, 1, NameRedEyes(1), marks));

    // The image arrives in the wide working space, so it is converted to sRGB before fixed
    // thresholds can judge it.
    const auto toSrgb = CreateIcmTransform(ColorProfile(working),
                                           GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(toSrgb);
    const auto countRed = [&](const FrameSettings& frame) {
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        FinalImage image(job);
        // EXPECT, not ASSERT: a fatal assertion returns without a value, which a lambda returning
        // int can't do.
        EXPECT_EQ(image.Start(), "");
        RowBlock rows;
        EXPECT_EQ(image.Read(kHeight, rows), "");
        EXPECT_TRUE(ConvertColors(*toSrgb, rows.As<uint8_t>()));
        int count = 0;
        for (const RECT& pupil : kPupils) {
            for (int32_t y = pupil.top; y < pupil.bottom; ++y) {
                for (int32_t x = pupil.left; x < pupil.right; ++x) {
                    const int red = rows.As<uint8_t>().At(x, y, 0);
                    // Red must be more than twice the green: 120 against 59 counts, 120 against 60
                    // doesn't.
                    count += red > 60 && red > 2 * rows.As<uint8_t>().At(x, y, 1);
                }
            }
        }
        return count;
    };
    const test::TestPicture picture(kWidth, kHeight, 3, 8);
    FrameSettings frame = WholeFrame(picture, gCurrentImage.info.info.xResolution);
    const int before = countRed(frame);
    // The mask record was there for the first count too; only the name in the frame changes.
    StoreText(frame.redEyeName, NameRedEyes(1));
    // The rectangles hold 26 * 22 + 30 * 29 = 1442 pixels.
    EXPECT_GT(before, 200);
    EXPECT_LT(countRed(frame), before / 10);
}

}  // namespace
}  // namespace qm
