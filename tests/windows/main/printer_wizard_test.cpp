// The assistant that profiles printers, as a library that has one uses the program, and that
// library's dialog for hot folders.
#include "windows/main/companion/printer_wizard.h"

#include <cmath>

#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "other_companion.h"
#include "support/tiff_fixture.h"
#include "windows/main/commands.h"

namespace qm {
namespace {

// Plays the part of a companion library that sends requests to the program, and checks what it is
// told back. One test draws a chart of 38 by 27 cells, opens it and compares the measured colours
// with computed ones; another asks about the calibration. The last has the library's hot folder
// dialog come up, and then the program's own after the library throws. The wizard has to be open
// before requests are sent, which Open sees to.
constexpr int kColumns = 38, kRows = 27, kCell = 20, kMargin = 60, kDpi = 72;

// Neutral, so that its lightness can be computed; dark and light ones first.
double PatchLevel(int patch) {
    return patch < 4 ? 0.08 : patch < 8 ? 0.9 : 0.15 + 0.5 * (patch % 10) / 9;
}

void DrawChart(const std::string& path) {
    test::TestPicture picture(kColumns * kCell + 2 * kMargin, kRows * kCell + 2 * kMargin, 3, 16);
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const int column = (x - kMargin) / kCell, row = (y - kMargin) / kCell;
            // The margins are compared by themselves, because the division rounds towards zero: x
            // = 59 gives column 0, as the first cell does.
            const bool isPaper = x < kMargin || y < kMargin || column >= kColumns || row >= kRows;
            const double level = isPaper ? 0.97 : PatchLevel(row * kColumns + column);
            for (int plane = 0; plane < 3; ++plane)
                picture.At(x, y, plane) = static_cast<uint16_t>(level * 65535);
        }
    }
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    test::WriteTiff(path, picture, kDpi);
}

// What the library tells `TakeTold` that it was told.
constexpr int kNotCalibrated = 1000, kIsCalibrated = 1001, kCalibrationEnded = 1002,
              kChartRead = 1003;

class PrinterWizardTest : public OtherCompanionTest {
 protected:
    void Open(HWND main) {
        PostMessage(main, WM_COMMAND, kPrinterWizardCommand);
        test::Pump();
        ASSERT_TRUE(IsPrinterWizardOpen());
    }
};

TEST_F(PrinterWizardTest, GetsTheColoursOfThePrintedChart) {
    const std::string path = m_home.Folder().File("chart.tif");
    DrawChart(path);
    RunSession([&](HWND main) {
        // The preview gets the whole width of a small screen.
        SetWindowPos(main, nullptr, 0, 40, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        StoreText(WritableGeneralSettings().cmsProfileScanR,
                  InstallStandardProfile(StandardSpace::kWideRgb));
        WritableGeneralSettings().generalGamma48Bit = 2.2;
        Open(main);
        Send(kReadChartRequest);
        EXPECT_EQ(TakeTold(), std::vector{kChartRead});
        const DoubleRect& frame = CurrentFrame().frameRect;
        // The frame counts in inches, so times 72 it is in pixels again: its left edge belongs at
        // 60, give or take half a cell.
        EXPECT_NEAR(frame.x * kDpi, kMargin, kCell / 2);
        EXPECT_NEAR(frame.width * kDpi, kColumns * kCell, kCell / 2);

        // The chart has 38 * 27 = 1026 cells, so the last 26 aren't measured.
        constexpr int kPatches = 1000;
        CompanionCommand measure{.code = kMeasureChartRequest};
        measure.chart = {kColumns, kRows, kPatches};
        Send(measure);
        ASSERT_EQ(Colors().size(), size_t{kPatches});
        for (size_t patch = 0; patch < kPatches; ++patch) {
            const double light = std::pow(PatchLevel(static_cast<int>(patch)), 2.2);
            // The CIE lightness has a straight part near black. Level 0.08 gives light 0.0039 and
            // by that part a lightness of 3.5; level 0.9 gives 0.79 and by the cube root 91.4.
            const double lightness = light > 0.008856 ? 116 * std::cbrt(light) - 16 : 903.3 * light;
            // A patch has a few pixels on the small preview of a test; neighbours differ by 5.
            EXPECT_NEAR(Colors()[patch][0], lightness, 3) << patch;
        }

        // An unknown layout is still answered with as many colours as were asked for, all zero.
        measure.chart = {8, 12, 90};
        Send(measure);
        EXPECT_EQ(Colors(), (std::vector<std::array<float, 3>>(90))) << "there is no such chart";
    });
}

TEST_F(PrinterWizardTest, HearsOfTheCalibration) {
    RunSession([&](HWND main) {
        WritableOriginalKind().transparent = true;
        test::AnswerAlert(IDOK);
        PostMessage(main, WM_COMMAND, kPrinterWizardCommand);
        test::Pump();
        EXPECT_FALSE(IsPrinterWizardOpen()) << "film isn't printed on";

        WritableOriginalKind().transparent = false;
        Open(main);
        // The same question is put twice: first before a profile name and its use are set, then
        // after, which gives the two different answers.
        Send(kCalibrationQuestion);
        StoreText(WritableGeneralSettings().cmsLastCalibReflective, "scanner.icc");
        WritableGeneralSettings().cmsInputToInternal = kProfileInput;
        Send(kCalibrationQuestion);
        // Must be set before the request, which opens a dialog that would wait for a person.
        test::WhenModal([](HWND dialog) { PostMessage(dialog, WM_CLOSE); });
        Send(kCalibrateRequest);
        EXPECT_EQ(TakeTold(), (std::vector{kNotCalibrated, kIsCalibrated, kCalibrationEnded}));
    });
}

class OtherHotFoldersTest : public OtherCompanionTest {
 protected:
    // Opens them, and closes them in whatever window they have. Answers its title.
    std::string OpenAndClose(HWND main) {
        std::string title;
        test::WhenModal([&](HWND) {
            // Titles are joined, so a second visible window would spoil the comparison with a
            // single title.
            for (const HWND window : TopLevelWindows()) {
                if (!IsWindowVisible(window)) continue;
                title += GetWindowText(window);
                PostMessage(window, WM_CLOSE);
            }
        });
        PostMessage(main, WM_COMMAND, kHotFoldersCommand);
        test::Pump();
        return title;
    }
};

TEST_F(OtherHotFoldersTest, StandInPlaceOfTheProgramsOwn) {
    RunSession([&](HWND main) {
        EXPECT_EQ(OpenAndClose(main), "Other hot folders");
        // From here the library throws, and the program's own dialog opens instead.
        Throw(true);
        EXPECT_EQ(OpenAndClose(main), "Quillomere Tintcourier");
        EXPECT_TRUE(IsWindowVisible(main));
    });
}

}  // namespace
}  // namespace qm
