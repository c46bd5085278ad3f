/*
 * Pins the exact temporary and preference file names built from a source name and a mode,
 * including names that need cleaning or cutting.
 */
#include "engine/settings/device_file_names.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(DeviceFileNames, TellSourcesAndKindsApart) {
    const FileNameMode plain;
    const FileNameMode third{{.furtherKindInUse = true, .furtherKindNumber = 3}, true};
    // Transparent as well, yet the name below has only the O and no T.
    const FileNameMode other{{.transparent = true, .furtherKindInUse = true}};
    const FileNameMode film{{.transparent = true}, true, true};
    EXPECT_EQ(GetPreviewTempFileName("a.tif", third), "QMprev3N (a.tif)");
    EXPECT_EQ(GetZoomTempFileName("a.tif", other), "QMzoomO (a.tif)");
    EXPECT_EQ(GetSharpenTempFileName("a.tif", film, true), "QMdscrTM (a.tif)");
    EXPECT_EQ(GetLargePreviewTempFileName("a.tif", plain), "QMPrevL (a.tif)");
    EXPECT_EQ(GetCalibrationProfileTempName(plain), "QM_R (DCS)");
    EXPECT_EQ(GetCalibrationProfileTempName({.calibrationKind = true}), "QM_K (DCS)");
    // Blanks at the end of the source name are dropped.
    EXPECT_EQ(GetDustTempFileName("a  ", true), "QM_PLX_IR (a)");
}

TEST(DeviceFileNames, AreAlwaysFileNames) {
    // Both slashes and the line break each become an underscore; the dots stay.
    EXPECT_EQ(GetDevicePrefFileName("x/../\ny"),
              "QM (x_.._"
              "_y).prf");
    EXPECT_EQ(GetDevicePrefFileName(""), "QM ().prf");
    // The fixed parts take 4 + 5 characters, so 246 of the 300 letters remain and the ending
    // survives.
    const std::string name = GetDevicePrefFileName(std::string(300, 'a'));
    EXPECT_EQ(name.size(), 255u);
    EXPECT_TRUE(name.ends_with("a).prf"));
}

}  // namespace
}  // namespace qm
