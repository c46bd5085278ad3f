// Basic mode as a person uses it, and what happens with other companion libraries.
#include "windows/main/companion/basic_mode.h"

#include "dialogs/basic.h"
#include "dialogs/palette.h"
#include "dialogs/picture_settings.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_source.h"
#include "engine/session/frame_numbers.h"
#include "engine/session/frame_output.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "other_companion.h"
#include "platform/base/files.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/main/commands.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/palette/palette.h"
#include "windows/raw/picture_settings.h"

namespace qm {
using namespace dialogs::basic;
using dialogs::palette::kModeList;
namespace {

double ScaleOf(FrameNumber side) {
    return GetFrameNumber(CurrentFrame(), side, CurrentFrameNumbers());
}

// Start and Read answer with a text that is empty on success. Up to 64 rows are taken at a time
// until a block has none or an error comes. Callers compare the result byte by byte.
std::vector<uint8_t> ReadFinishedImage() {
    FrameOutput output(CurrentFrame());
    EXPECT_EQ(output.Start(), "");
    std::vector<uint8_t> image;
    for (RowBlock rows; output.Image().Read(64, rows).empty() && rows.Count() > 0;) {
        image.insert(image.end(), rows.Data(), rows.Data() + rows.Count() * rows.RowBytes());
    }
    return image;
}

// CB_SETCURSEL doesn't notify the parent, so the message a person's choice would cause is sent by
// hand. Pump then handles what was posted.
void Choose(HWND dialog, int list, int entry) {
    SendDlgItemMessage(dialog, list, CB_SETCURSEL, static_cast<uintptr_t>(entry));
    SendMessage(dialog, WM_COMMAND, MAKELONG(list, CBN_SELCHANGE));
    test::Pump();
}

// The handler that answers OK has to be in place before the choice, because the question is modal
// and Choose doesn't return until it is closed.
void SwitchToBasic() {
    test::WhenModal([](HWND question) { test::Click(GetDlgItem(question, IDOK)); });
    Choose(GetControlPalette(), kModeList, 0);
}

// Each test loads a companion library before its first session, changes the mode through the real
// controls and then looks at the current frame, the windows or the finished image.
class BasicModeTest : public MainWindowTest {
 protected:
    // Sessions within one test share the loaded library, so it is replaced only here, before the
    // next test can meet it.
    ~BasicModeTest() override { LoadCompanionLibrary("none"); }

    // The tests expect two pages in standard mode and one in basic mode.
    static int CountSettingsPages() {
        return CountTabs(PictureSettingsWindow(), dialogs::picture_settings::kTabs);
    }
    // Takes a scale in percent. TBM_SETPOS moves the slider silently, and the WM_HSCROLL with
    // TB_ENDTRACK tells the window that the drag is over.
    static void SlideTo(int scale) {
        const HWND basic = GetBasicWindow();
        SendDlgItemMessage(basic, kScaleSlider, TBM_SETPOS, 1, intptr_t{scale});
        SendMessage(basic, WM_HSCROLL, TB_ENDTRACK, GetDlgItem(basic, kScaleSlider).Param());
        test::Pump();
    }
    // 150 pixels per inch, half the size, "Auto Sharpen".
    static void SetInBasicWindow() {
        const HWND basic = GetBasicWindow();
        Choose(basic, kResolutionList, 1);
        SlideTo(50);
        Choose(basic, kFilterList, 4);
    }
};

TEST_F(BasicModeTest, SetsTheFrameAndSurvivesARestart) {
    LoadCompanionLibrary();
    const std::string other = CopySample("b.jpg");
    RunSession([&](HWND) {
        // Set before the switch, so that the check for NoFilter below shows the switch itself
        // clearing it.
        CurrentFrame().sharpenMode = static_cast<uint8_t>(SharpenMode::Usm);
        SwitchToBasic();
        ASSERT_TRUE(GetBasicWindow());
        EXPECT_FALSE(IsWindowVisible(GetControlPalette()));
        EXPECT_EQ(CountSettingsPages(), 1);
        RunCommand(kAssistantKeyCommand);
        EXPECT_FALSE(GetFlowGuideWindow()) << "its steps lead to the palette";
        EXPECT_EQ(CurrentFrame().sharpenMode, static_cast<uint8_t>(SharpenMode::NoFilter))
            << "what the window can't show must not act";

        SetInBasicWindow();
        EXPECT_EQ(CurrentFrame().inputResolution, 150);
        EXPECT_EQ(ScaleOf(FrameNumber::kScaleX), 50);
        EXPECT_EQ(ScaleOf(FrameNumber::kScaleY), 50);
        EXPECT_EQ(CurrentFrame().sharpenMode, static_cast<uint8_t>(SharpenMode::AutoSharpen));
        // Takes back one step, and sharpening was the last thing SetInBasicWindow chose.
        test::Key(GetDlgItem(GetBasicWindow(), kScaleSlider), 'Z', MK_CONTROL);
        EXPECT_EQ(CurrentFrame().sharpenMode, static_cast<uint8_t>(SharpenMode::NoFilter));

        // A quarter of 4 x 2.67 inches, the smallest, while the slider is dragged.
        SendDlgItemMessage(GetBasicWindow(), kScaleSlider, TBM_SETPOS, 1, intptr_t{1});
        // TB_THUMBTRACK stands for a drag that is still going on, so the size has to follow before
        // the slider is let go. Position 1 lies below the slider's range and ends at 25 percent.
        SendMessage(GetBasicWindow(), WM_HSCROLL, TB_THUMBTRACK);
        EXPECT_EQ(GetWindowText(GetDlgItem(GetBasicWindow(), kOutputSize)), "1.00 × 0.67");

        ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
        EXPECT_TRUE(IsWindowVisible(GetBasicWindow()));
    });
    // The second session finds basic mode still on without another switch, and the button then
    // leads back to the palette and its two pages.
    RunSession([&](HWND) {
        ASSERT_TRUE(GetBasicWindow());
        EXPECT_FALSE(IsWindowVisible(GetControlPalette()));
        test::Click(GetDlgItem(GetBasicWindow(), kStandard));
        test::Pump();
        EXPECT_FALSE(GetBasicWindow());
        EXPECT_TRUE(IsWindowVisible(GetControlPalette()));
        EXPECT_EQ(CountSettingsPages(), 2);
    });
}

// Its window stands for the palette.
TEST_F(BasicModeTest, ClosingItsWindowByAKeyEndsTheSession) {
    LoadCompanionLibrary();
    RunSession([&](HWND) {
        SwitchToBasic();
        test::Key(GetBasicWindow(), 'W', MK_CONTROL);
        EXPECT_TRUE(IsMainDialogEnding());
    });
}

TEST_F(BasicModeTest, ShowsTheSizeOfAStraightenedImage) {
    LoadCompanionLibrary();
    RunSession([&](HWND) {
        FrameSettings& frame = CurrentFrame();
        frame.unrotatedRect = {1, 0.5, 2, 1.5};
        frame.fineRotation = 0.2f;
        // frameRect is derived from the other two fields, so all three agree. The size shown must
        // be the 2 by 1.5 of the rectangle before its rotation.
        frame.frameRect = RotateFrameRect(frame.unrotatedRect, frame.fineRotation);
        SwitchToBasic();
        EXPECT_EQ(GetWindowText(GetDlgItem(GetBasicWindow(), kOutputSize)), "2.0 × 1.5");
    });
}

TEST_F(BasicModeTest, GivesBothSidesOneScale) {
    LoadCompanionLibrary();
    RunSession([&](HWND) {
        CurrentFrame().lockPixelDimension = 0;
        // The two scales differ, and the switch has to settle on their mean: (40 + 80) / 2 = 60.
        CurrentFrame().scaleX = 40;
        CurrentFrame().scaleY = 80;
        SwitchToBasic();
        EXPECT_FLOAT_EQ(CurrentFrame().scaleX, 60);
        EXPECT_FLOAT_EQ(CurrentFrame().scaleY, 60);
    });
}

TEST_F(BasicModeTest, KeepsAScaleThatItsSliderLacks) {
    LoadCompanionLibrary();
    RunSession([&](HWND) {
        CurrentFrame().lockPixelDimension = 0;
        CurrentFrame().scaleX = CurrentFrame().scaleY = 36.4F;
        SwitchToBasic();
        // 4 inches at 36.4 percent are 1.456, shown as 1.46, and 2.67 are 0.97.
        EXPECT_EQ(GetWindowText(GetDlgItem(GetBasicWindow(), kOutputSize)), "1.46 × 0.97");
        // The slider only has whole positions. Letting it go without having moved it must not
        // write its rounded position over the 36.4.
        SendMessage(GetBasicWindow(), WM_HSCROLL, TB_ENDTRACK);
        test::Pump();
        EXPECT_FLOAT_EQ(CurrentFrame().scaleX, 36.4F);
    });
}

// Of the finished image.
int32_t PixelsAcross() {
    // The width is known once the output has started, so no rows are read.
    FrameOutput output(CurrentFrame());
    EXPECT_EQ(output.Start(), "");
    return output.Image().Format().width;
}

// 72 dpi once made giants of them, and small ones of what noted more.
TEST_F(BasicModeTest, PhotographsKeepTheirPixelsWhateverResolutionTheyNote) {
    LoadCompanionLibrary();
    for (const uint16_t noted : {72, 180, 350}) {
        SCOPED_TRACE(noted);
        const std::string path = CopySample(std::to_string(noted) + ".jpg");
        std::vector<uint8_t> file = *ReadWholeFile(path);
        // The values for across and down stand at 14 and 16, two bytes each with the high byte
        // first: 180 becomes 00 B4. They are written before the picture is opened.
        constexpr size_t kDensities = 14;  // in the first bytes of such files
        for (const size_t side : {0, 2})
            WriteField(std::span(file), kDensities + side, noted, std::endian::big);
        ASSERT_TRUE(SaveFileAtomically(path, file));
        RunSession([&](HWND) {
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            test::Pump();
            // Makes sure the patched value was really read, or the rest would prove nothing about
            // it.
            ASSERT_EQ(GetSourceXResolution(), noted);
            // Set by hand, after opening and before the switch. UpdateFrameSource then brings the
            // frame's source up to date with it.
            WritableCurrentImage().isPhotograph = true;
            UpdateFrameSource();
            SwitchToBasic();
            EXPECT_EQ(PixelsAcross(), 1200);
            const HWND basic = GetBasicWindow();
            EXPECT_EQ(GetWindowText(GetDlgItem(basic, kOutputSize)), "4.0 × 2.7");
            // The picture is 4 inches wide, so the entries for 72, 150 and 300 pixels per inch
            // give 288, 600 and 1200 pixels, whatever the file notes.
            for (const auto& [entry, pixels] : {std::pair(0, 288), {1, 600}, {2, 1200}}) {
                Choose(basic, kResolutionList, entry);
                EXPECT_EQ(PixelsAcross(), pixels);
            }
            // What was chosen stays, also at the ends of the slider.
            Choose(basic, kResolutionList, 0);
            // 25 and 400 are the slider's ends. 100 comes last, because the 1200 pixels expected
            // below need the full size.
            for (const int scale : {25, 400, 100}) {
                SlideTo(scale);
                EXPECT_EQ(CurrentFrame().inputResolution, 72);
            }
            Choose(basic, kResolutionList, 2);
            EXPECT_EQ(PixelsAcross(), 1200);
            test::Click(GetDlgItem(basic, kStandard));
            test::Pump();
            // Put back so that SwitchToBasic begins the next round under the same conditions.
            WritableGeneralSettings().dontWarnOvrwrSetForBasic = 0;
        });
    }
}

// The film of the last picture comes along, and the new one is adjusted at once.
TEST_F(BasicModeTest, APrintAfterANegativeIsAdjustedAsAPrint) {
    LoadCompanionLibrary();
    const std::string film = CopySample("film.jpg"), print = CopySample("print.jpg");
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(film), SwitchResult::kSwitched);
        SwitchToBasic();
        Choose(GetBasicWindow(), kOriginalList, 1);
        ASSERT_EQ(OpenPicture(print), SwitchResult::kSwitched);
        test::Pump();
        // The second picture has taken over the negative setting. Without that, choosing entry 0
        // would change nothing and the test would be empty.
        ASSERT_TRUE(gGeneralSettings.internalNegative);
        Choose(GetBasicWindow(), kOriginalList, 0);
        ASSERT_FALSE(gGeneralSettings.internalNegative);
        // Taken before the button is clicked. If the click changes no byte, choosing the original
        // had already adjusted the image.
        const auto chosen = ReadFinishedImage();
        test::Click(GetDlgItem(GetBasicWindow(), kAdjust));
        test::Pump();
        EXPECT_TRUE(ReadFinishedImage() == chosen);
    });
}

// Alt takes the automatic adjustment back. Nothing follows when it is released.
TEST_F(BasicModeTest, KeepsTheNamesOfButtonsWhileAltIsHeld) {
    LoadCompanionLibrary();
    RunSession([&](HWND) {
        SwitchToBasic();
        const HWND basic = GetBasicWindow(), open = GetDlgItem(basic, kOpen);
        const std::string name = GetWindowText(open);
        test::HoldKey(basic, VK_ALT);
        // The palette is hidden but still exists. If the basic window took over this name while
        // Alt is down, its own button would read "Preview" at the end.
        SetDlgItemText(GetControlPalette(), kOpenImageCommand, "Preview");  // as its timer does
        test::Click(GetDlgItem(basic, kAdjust));
        test::Pump();
        test::ReleaseKey(VK_ALT);
        test::Pump();
        EXPECT_EQ(GetWindowText(open), name);
    });
}

TEST_F(BasicModeTest, SaysWhatItsFirstButtonDoesInAZoomedPreview) {
    LoadCompanionLibrary();
    RunSession([&](HWND) {
        SwitchToBasic();
        const HWND open = GetDlgItem(GetBasicWindow(), kOpen);
        const std::string name = GetWindowText(open);
        ZoomToCurrentFrame();
        test::Pump();
        // The wording isn't fixed here, only that it changes with the zoom and returns afterwards.
        EXPECT_NE(GetWindowText(open), name);
        LeaveZoomIfZoomed();
        test::Pump();
        EXPECT_EQ(GetWindowText(open), name);
    });
}

TEST_F(BasicModeTest, MakesTheSameImageAsStandardMode) {
    LoadCompanionLibrary();
    const std::string a = CopySample("a.jpg"), b = CopySample("b.jpg");
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(a), SwitchResult::kSwitched);
        CurrentFrame().lockPixelDimension = 0;
        // The same resolution, scale and sharpening as in SetInBasicWindow. Whoever changes one
        // place has to change the other.
        SetFrameResolution(CurrentFrame(), 150, CurrentFrameNumbers());
        SetFrameNumber(CurrentFrame(), FrameNumber::kScaleX, 50, CurrentFrameNumbers());
        ChooseSharpenMode(CurrentFrame(), SharpenMode::AutoSharpen);
        const auto standard = ReadFinishedImage();
        // Two empty images would be equal too, so this keeps the comparison below from passing for
        // nothing.
        ASSERT_FALSE(standard.empty());

        // The settings made by hand belong to the first picture, so the second gets its own
        // through the window.
        ASSERT_EQ(OpenPicture(b), SwitchResult::kSwitched);
        SwitchToBasic();
        SetInBasicWindow();
        EXPECT_TRUE(ReadFinishedImage() == standard);
    });
}

TEST_F(BasicModeTest, ShowsThePaletteWithoutAUsableLibrary) {
    LoadCompanionLibrary();
    // Leaves basic mode on for the sessions that follow, which then start with a library that
    // can't provide its window.
    RunSession([&](HWND) { SwitchToBasic(); });
    for (const char* library : {"none", QM_COMPANION_3}) {
        LoadCompanionLibrary(library);
        RunSession([&](HWND) {
            EXPECT_FALSE(GetBasicWindow()) << library;
            EXPECT_TRUE(IsWindowVisible(GetControlPalette())) << library;
            EXPECT_FALSE(IsWindowVisible(GetDlgItem(GetControlPalette(), kModeList))) << library;
        });
    }
}

TEST_F(OtherCompanionTest, IsLeftAloneWhenItThrows) {
    Throw(true);
    RunSession([&](HWND) {
        const CompanionApplication application;
        SwitchToBasic();
        // An exception from the library must not end the session or hide the palette: the switch
        // simply doesn't take place.
        EXPECT_FALSE(IsBasicMode());
        EXPECT_TRUE(IsWindowVisible(GetControlPalette()));
    });
}

TEST_F(OtherCompanionTest, MayCallFromItsOwnThreads) {
    RunSession([&](HWND) {
        SwitchToBasic();
        ASSERT_TRUE(IsBasicMode());
        const struct {
            int code, resolution;
        } resolutions[] = {{kWebResolution, 72}, {kPrintResolution, 150}, {kPhotoResolution, 300}};
        for (const auto& [code, resolution] : resolutions) {
            Send(code);
            EXPECT_EQ(CurrentFrame().inputResolution, resolution);
        }
        // The loop ended at 300. Going back to 150 gives the last check a value that differs from
        // the 72 sent there.
        Send(kPrintResolution);
        Send(kScaleRequest, 5);
        // 5 percent was asked for, and the scale stops at the lower limit of 25.
        EXPECT_EQ(ScaleOf(FrameNumber::kScaleY), 25) << "the smallest one";
        Send(kCentimetreRequest);
        EXPECT_EQ(gGeneralSettings.generalMeasureUnits, 1);
        Send(kInchRequest);
        EXPECT_EQ(gGeneralSettings.generalMeasureUnits, 0);
        Send(kNegativeOriginal);
        EXPECT_TRUE(gGeneralSettings.internalNegative);
        // The code after kPositiveOriginal has to choose a positive as well.
        Send(kPositiveOriginal + 1);
        EXPECT_FALSE(gGeneralSettings.internalNegative);
        // A copy and not a reference, so that it still holds the old state after the unknown codes
        // were sent.
        const FrameSettings frame = CurrentFrame();
        Send(kPlacePanelRequest);
        for (const int unknown : {-1, 12, 99, 150, 9999, 10000}) Send(unknown);
        EXPECT_EQ(CurrentFrame().sharpenMode, frame.sharpenMode);
        Send(kStandardRequest);
        EXPECT_FALSE(IsBasicMode());
        // Once basic mode has been left, a code that worked before must have no effect, and the
        // 150 from above stays.
        Send(kWebResolution);
        EXPECT_EQ(CurrentFrame().inputResolution, 150) << "it isn't asked any more";
    });
}

}  // namespace
}  // namespace qm
