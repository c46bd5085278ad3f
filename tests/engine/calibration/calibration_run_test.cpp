/*
 * Plays calibrations for pictures that differ in their model tag, and checks that each model gets
 * its own profile name and gets it again later. The proposal takes no picture as argument, so it
 * depends on the global current image being set first.
 */
#include "engine/calibration/calibration_run.h"

#include <gtest/gtest.h>

#include "engine/color/profile_folders.h"
#include "engine/formats/tiff_types.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/profile_origins.h"
#include "support/data_home.h"
#include "support/tagged_picture.h"

namespace qm {
namespace {

// Its pictures would get the colours of another one.
TEST(CalibrationRun, ProposesNoProfileOfAnotherDevice) {
    const test::DataHome home;
    ASSERT_TRUE(gPreferenceFile.Open(home.Folder().File("store")));
    const auto calibrate = [&](const std::string& model) {
        TiffDirectory tags;
        tags.SetTagText(kTagModel, model);
        const std::string picture = home.Folder().File(model + ".tif");
        test::WriteTaggedPicture(picture, tags, 9, 9);
        WritableCurrentImage().path = picture;
        const std::string name = ProposeCalibrationFile(false);
        const std::string profile = GetIcmColorDirectory() + name;
        SaveFileAtomically(profile, std::vector<uint8_t>(9));
        UseProfileForOrigin(profile, picture);
        return name;
    };
    const std::string first = calibrate("first"), second = calibrate("second");
    EXPECT_EQ(first, "QM_R (DCS).icc");
    EXPECT_NE(second, first);
    // By now both profiles exist and are tied to their pictures, so a repeated model must return
    // to its own name, not to a fresh one.
    EXPECT_EQ(calibrate("first"), first);
    EXPECT_EQ(calibrate("second"), second);
    // Both globals outlive the test, while the store's folder goes with home.
    WritableCurrentImage() = {};
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm
