// Camera raw pictures in a session: their development belongs to them like frames.
#include <algorithm>

#include "engine/base/files/atomic_file.h"
#include "engine/preview/preview.h"
#include "engine/source/current_image.h"
#include "engine/source/raw_development.h"
#include "main_session.h"
#include "support/raw_fixture.h"
#include "windows/main/commands.h"
#include "windows/raw/picture_settings.h"

namespace qm {
namespace {

// Opens a camera raw picture made by the test, changes its exposure and checks that the value
// outlasts a cancelled file dialog and a visit to another picture. The exposure is read from the
// global gRawDevelopEngine, so it must be right there again once the picture is back.
TEST_F(MainWindowTest, ARawPictureKeepsItsDevelopment) {
    test::DngFile dng;
    dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
    dng.neutral = {0.6, 1, 0.7};
    dng.sensor = test::SensorSamples(302, 202);
    std::ranges::fill(dng.sensor.samples, uint16_t{1000});
    const std::string raw = m_home.Folder().File("a.dng"), other = CopySample("b.jpg");
    ASSERT_TRUE(SaveFileAtomically(raw, test::MakeDng(dng)));
    RunSession([&](HWND) {
        // The handle of the panel for plain pictures, kept to show that this window is gone once
        // the raw picture has its own form.
        const HWND plainPanel = PictureSettingsWindow();
        EXPECT_TRUE(plainPanel);
        ASSERT_EQ(OpenPicture(raw), SwitchResult::kSwitched);
        ASSERT_TRUE(gCurrentImage.isRawCameraKnown);
        EXPECT_FALSE(IsWindow(plainPanel));  // there is another form for it
        EXPECT_TRUE(PictureSettingsWindow());
        gRawDevelopEngine.settings.exposure = 1.5;
        RefreshPreviewFromStore();

        test::AnswerFile({});  // the person cancels
        // A cancelled choice still counts as a handled command and leaves the development alone.
        EXPECT_TRUE(RunCommand(kOpenImageCommand));
        EXPECT_EQ(gRawDevelopEngine.settings.exposure, 1.5);
        ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
        EXPECT_FALSE(gCurrentImage.isRawCameraKnown);
        ASSERT_EQ(OpenPicture(raw), SwitchResult::kSwitched);
        EXPECT_EQ(gRawDevelopEngine.settings.exposure, 1.5);
    });
}

}  // namespace
}  // namespace qm
