/*
 * Checks that ToDisplayColor leaves a colour alone in mode 0 and gives the expected display colour
 * in modes 1 and 2. The settings it reads are global, so the test changes them and puts them back.
 */
#include "engine/preview/display_colors.h"

#include <gtest/gtest.h>

#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/settings/general_settings.h"
#include "support/data_home.h"

namespace qm {
namespace {

TEST(DisplayColors, AreConvertedUnlessThePersonWantsNone) {
    const test::DataHome home;
    const GeneralSettings saved = gGeneralSettings;
    // The expected values hold for the default working space, so it is pinned here.
    StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
    const COLORREF working = RGB(160, 180, 90);
    WritableGeneralSettings().cmsInternalToMonitor = 0;
    EXPECT_EQ(ToDisplayColor(working), working);
    for (const uint8_t mode : {1, 2}) {  // by ICM, automatic
        WritableGeneralSettings().cmsInternalToMonitor = mode;
        const COLORREF shown = ToDisplayColor(working);
        // worked out by hand from the primaries of both spaces
        EXPECT_NEAR(GetRValue(shown), 152, 2) << int(mode);
        EXPECT_NEAR(GetGValue(shown), 181, 2) << int(mode);
        EXPECT_NEAR(GetBValue(shown), 83, 2) << int(mode);
    }
    // EXPECT_ goes on after a failure, so this is reached; a failing ASSERT_ above would skip it.
    WritableGeneralSettings() = saved;
}

}  // namespace
}  // namespace qm
