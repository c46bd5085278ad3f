// A person at the control palette: every field and list, and what the frame's record holds
// afterwards.
#include "dialogs/palette.h"

#include <cmath>

#include "dialogs/delete_resources.h"
#include "dialogs/densitometer_page.h"
#include "dialogs/frame_page.h"
#include "dialogs/general_page.h"
#include "dialogs/name.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/output_types.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/orientation.h"
#include "engine/preview/preview.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/image_types.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_view.h"
#include "engine/source/source_session.h"
#include "palette_session.h"
#include "support/alert_list.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/main/commands.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/palette/palette_menu.h"

namespace qm {
using namespace dialogs::frame_page;
namespace {

namespace densitometer = dialogs::densitometer_page;
namespace general = dialogs::general_page;

// Plays a person at the control palette by sending clicks, keys and list choices to its windows,
// then compares the fields' text with the current frame and the general settings. A typed number
// reaches the frame at once, while wrong text stays in its field until the correction timer fires,
// the focus moves on or a flush is asked for. Tests that change scales free the pixels first.
// Dialogs and menus block, so their answers are set up before the click that opens them.
class PaletteTest : public PaletteSession {
 protected:
    // So that the scale changes the number of pixels.
    void FreePixels() {
        // The click toggles the lock, so this may run only while the lock is on, as it is in a new
        // frame; a second call would lock the pixels again and fail the check below.
        test::Click(Item(kPixelLock));
        ASSERT_EQ(CurrentFrame().lockPixelDimension, 0);
    }
    // A click with the right button on "Process", where entries for colours have these numbers.
    static constexpr int kFirstColors = 10100;
    // The menu function gets only the palette, so the cursor has to stand on the button first, in
    // screen coordinates. An entry of 0 picks nothing.
    static void AnswerProcessMenu(int entry) {
        POINT middle{10, 10};
        MapWindowPoints(GetDlgItem(GetControlPalette(), kProcessCommand), nullptr, &middle, 1);
        test::MoveCursor(middle);
        test::AnswerMenu(entry);
        ShowPalettePopupMenu(GetControlPalette());
    }
    static void WaitForCorrection(int id) {
        // Fired by hand instead of waiting two seconds. The timer belongs to the page that holds
        // the field, not to the field or the palette.
        test::FireTimer(GetParent(Item(id)), kCorrectionTimer);
    }
};

TEST_F(PaletteTest, PictureAndButtonOpenTheSoftProof) {
    SelectPaletteTab(PalettePage::kGeneral);
    int opened = 0;
    for (const int item : {int{kSoftProofCommand}, general::kSoftProofPicture}) {
        // The click below returns only after the dialog has closed, so what closes it must be in
        // place before.
        test::WhenModal([&](HWND dialog) {
            ++opened;
            SendMessage(dialog, WM_COMMAND, IDCANCEL);
        });
        test::Click(Item(item));
    }
    EXPECT_EQ(opened, 2);
}

TEST_F(PaletteTest, KodachromeIsAKindOfFilmOnceItIsCalibrated) {
    SelectPaletteTab(PalettePage::kGeneral);
    const auto count = [] {
        return ComboGetCount(GetParent(Item(general::kFilmList)), general::kFilmList);
    };
    StoreText(WritableGeneralSettings().cmsProfileScanT, "film.icc");
    StoreText(WritableGeneralSettings().cmsProfileKodachrome, "kodachrome.icc");
    TheSessionView().SettingsChanged();
    // Both profiles are stored, but the third entry also needs a transparent original and a
    // profile as the input, which follow below.
    EXPECT_EQ(count(), 2);
    WritableOriginalKind().transparent = true;
    WritableGeneralSettings().cmsInputToInternal = kProfileInput;
    TheSessionView().SettingsChanged();
    ASSERT_EQ(count(), 3);
    // Asks the transform that is really in use, not the setting, so this also shows that the
    // choice has rebuilt it.
    const auto usedProfile = [] { return gCurrentImage.profile.transform->GetSource().GetPath(); };
    Choose(general::kFilmList, 3);
    EXPECT_EQ(gGeneralSettings.internalKodachrome, 1);
    EXPECT_EQ(usedProfile(), "kodachrome.icc");
    Choose(general::kFilmList, 1);
    EXPECT_EQ(gGeneralSettings.internalKodachrome, 0);
    EXPECT_EQ(usedProfile(), "film.icc");
}

// On a preview that is smaller than the file it would look much too strong.
TEST_F(PaletteTest, SharpeningShowsAsFarAsTheFileIsNoLarger) {
    test::TestPicture edge(600, 300, 3, 8);
    // Samples lie three to a pixel, so i / 3 % 600 is the column: sample 899 is in column 299 and
    // gets 80, sample 900 is in column 300 and gets 160. The edge runs down the middle.
    for (size_t i = 0; i < edge.samples.size(); ++i) edge.samples[i] = i / 3 % 600 < 300 ? 80 : 160;
    const std::string file = m_home.Folder().File("edge.tif");
    test::WriteTiff(file, edge);
    ASSERT_TRUE(BorrowImage(file));
    // As large as the picture, so that at 100 % the file and the preview have the same number of
    // pixels.
    SetPreviewSize({600, 300});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    FreePixels();
    ChooseSharpenMode(CurrentFrame(), SharpenMode::Usm);
    CurrentFrame().usmIntensity = 300;
    // Column 300 is the first on the bright side of the edge. Unsharpened it keeps its 160;
    // sharpening overshoots there and changes it.
    const auto isSharp = [] { return GetDibRows(PreviewDisplay()).At(300, 150, 1) != 160; };
    // With free pixels 50 % makes a file of 300 x 150, smaller than the preview, and 200 % one of
    // 1200 x 600, which is larger. Going back to 100 % shows that the sharpening returns.
    for (const auto& [scale, isSeen] : {std::pair{"50", true}, {"200", false}, {"100", true}}) {
        Type(kWidthScale, scale);
        EXPECT_EQ(isSharp(), isSeen) << scale;
    }
}

TEST_F(PaletteTest, TypedNumbersReachTheFrame) {
    FreePixels();
    const FrameSettings& frame = CurrentFrame();
    Type(kWidthScale, "50");
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
    // Only the width was typed; the height follows as long as equal scales are switched on.
    EXPECT_FLOAT_EQ(frame.scaleY, 50);
    EXPECT_EQ(Text(kOutputWidth), "1.0");
    // 2 x 1 inches at 50 % leave 300 x 150 pixels of three bytes, 135000 bytes or 0.13 MB.
    EXPECT_EQ(Text(kMegabytes), "0.13");
    Type(kOutputHeight, "1");
    // The frame is 1 inch high, so an output height of 1 inch means 100 %.
    EXPECT_FLOAT_EQ(frame.scaleY, 100);
    Type(kOriginalWidth, "1.5");
    EXPECT_DOUBLE_EQ(frame.frameRect.width, 1.5);
    // A comma counts as a decimal point too.
    Type(kOriginalHeight, "0,5");
    EXPECT_DOUBLE_EQ(frame.frameRect.height, 0.5);
    Type(kResolution, "150");
    EXPECT_EQ(frame.inputResolution, 150);
    // The ruling is the resolution divided by the Q factor, which is still 1 here.
    EXPECT_EQ(Text(kRuling), "150");
    Type(kQFactor, "1.5");
    // A new Q factor keeps the ruling and moves the resolution: 150 x 1.5 = 225. A new ruling
    // keeps the factor: 100 x 1.5 = 150.
    EXPECT_EQ(frame.inputResolution, 225);
    Type(kRuling, "100");
    EXPECT_EQ(frame.inputResolution, 150);
    EXPECT_EQ(frame.outputResolution, 100);
    EXPECT_EQ(Text(kResolution), "150");
}

// The frame passes through other widths, and Enter belongs to the number.
TEST_F(PaletteTest, AsksAboutClonedPixelsOnceANumberIsComplete) {
    ASSERT_TRUE(OpenPictureStore());
    const FrameSettings& frame = CurrentFrame();
    // Recorded for the frame's present rectangle, so that another width puts the cloned pixels at
    // stake.
    ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = frame.frameRect}));
    // With this answer the cloned pixels stay and the frame gets its old width back, as the last
    // two checks show.
    m_alerts.answer = 2;
    Type(kOriginalWidth, "1.5");
    test::Pump(300);
    EXPECT_TRUE(m_alerts.texts.empty());
    // Enter completes the number, and only then does the question come.
    test::Type(Item(kOriginalWidth), "\n");
    test::Pump(300);
    EXPECT_EQ(m_alerts.texts.size(), 1);
    EXPECT_TRUE(HasCloning(frame));
    EXPECT_DOUBLE_EQ(frame.frameRect.width, 2);
}

TEST_F(PaletteTest, AsksAboutClonedPixelsInFrontOfNoOtherDialog) {
    ASSERT_TRUE(OpenPictureStore());
    ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = CurrentFrame().frameRect}));
    m_alerts.answer = 2;
    Type(kOriginalWidth, "1.5");
    test::WhenModal([&](HWND dialog) {
        // The number is complete, as the focus has gone elsewhere, but the question has to wait
        // while a dialog is open. It comes after the dialog has closed.
        test::Pump(300);
        EXPECT_TRUE(m_alerts.texts.empty());
        SendMessage(dialog, WM_COMMAND, IDCANCEL);
    });
    test::Click(GetDlgItem(GetControlPalette(), kOptionsCommand));
    test::Pump(300);
    EXPECT_EQ(m_alerts.texts.size(), 1);
}

TEST_F(PaletteTest, DigitsOnTheWayToANumberLeaveNothingBehind) {
    FreePixels();
    const FrameSettings& frame = CurrentFrame();
    Type(kWidthScale, "20");
    Type(kResolution, "3");
    // The output may not fall below 5 dpi, 10 % of 50. At 300 dpi a scale of 20 % is far above
    // that, but not at the resolution that a lone 3 stands for.
    EXPECT_GT(frame.scaleX, 20) << "so small a resolution needs larger scales";
    // The field now reads 300, and the scale that the 3 had pushed up is back at 20.
    test::Type(Item(kResolution), "00");
    EXPECT_EQ(frame.inputResolution, 300);
    EXPECT_FLOAT_EQ(frame.scaleX, 20);
    // What others change meanwhile stays.
    CurrentFrame().scaleX = CurrentFrame().scaleY = 30;
    test::Type(Item(kResolution), "0");
    EXPECT_EQ(frame.inputResolution, 3000);
    // Had the scale from before the typing been put back blindly, this would be 20 again.
    EXPECT_FLOAT_EQ(frame.scaleX, 30);

    const HWND page = GetParent(Item(kResolutionSlider));
    // Dragging passes through positions just as typing passes through digits: a scale raised at
    // the first step must not remain further up.
    for (const int step : {1, 100}) {
        SetTrackbarPos(page, kResolutionSlider, step);
        SendMessage(page, WM_HSCROLL, TB_THUMBTRACK, Item(kResolutionSlider).Param());
    }
    EXPECT_FLOAT_EQ(frame.scaleX, 30);
}

TEST_F(PaletteTest, WrongInputIsCorrectedTwoSecondsLater) {
    // The limits follow from 300 dpi and a frame of 2 x 1 inches. The smallest scale is 5 / 300,
    // shown as 1.7 %; the largest is 3000 / 300 or 1000 %, which makes the height of 1 inch 10.0.
    // Text without a number brings back the value from before, and "7x" keeps its leading digits.
    const struct {
        int field;
        const char* typed;
        const char* corrected;
    } cases[] = {
        {kResolution, "5000", "3000"},  {kResolution, "", "300"},      {kResolution, "abc", "300"},
        {kResolution, "0", "5"},        {kOriginalWidth, "99", "2.0"}, {kOriginalWidth, "-", "2.0"},
        {kOriginalHeight, "0", "0.1"},  {kWidthScale, "-5", "1.7"},  // 10 % of 50 dpi
        {kOutputHeight, "999", "10.0"},                              // 200 % of 1500 dpi
        {kQFactor, "9", "2.5"},         {kRuling, "99999", "3000"},    {kRuling, "7x", "7"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(std::to_string(test.field) + " typed \"" + test.typed + "\"");
        // Every case starts from the default frame, or the correction of one would be the starting
        // value of the next. The pixels are freed in the record itself, so the palette has to be
        // told.
        CurrentFrame() = gDefaultFrameSettings;
        CurrentFrame().lockPixelDimension = 0;
        TheSessionView().FrameChanged();
        Type(test.field, test.typed);
        // Until then it stands as it was typed.
        EXPECT_EQ(Text(test.field), test.typed);
        WaitForCorrection(test.field);
        EXPECT_EQ(Text(test.field), test.corrected);
        // True means that nothing was left to correct.
        EXPECT_TRUE(FlushPendingFieldCorrection());
    }
}

TEST_F(PaletteTest, CorrectionsLeaveOtherFieldsAlone) {
    FreePixels();
    Type(kResolution, "5000");
    // False says that the field held a wrong number. The flush has corrected it at once, without
    // the timer.
    EXPECT_FALSE(FlushPendingFieldCorrection());
    EXPECT_EQ(Text(kResolution), "3000");
    Type(kResolution, "5000");
    // Whoever goes on to the next field keeps the focus there.
    SetFocus(Item(kQFactor));
    // Moving the focus corrects the field as well, and doing so must not pull the focus back.
    EXPECT_EQ(Text(kResolution), "3000");
    EXPECT_EQ(GetFocus(), Item(kQFactor));
    // An empty field shows its value again.
    Type(kQFactor, "");
    SetFocus(Item(kRuling));
    EXPECT_EQ(Text(kQFactor), "1.0");
}

TEST_F(PaletteTest, TurnedPicturesHaveTheirWidthInTheUpperRow) {
    // A quarter turn: the picture of 2 x 1 inches now stands upright and looks 1 inch wide.
    SetPreviewOrientation({.rotation = 1});
    TheSessionView().OrientationChanged();
    EXPECT_EQ(Text(kOriginalWidth), "1.0");
    Type(kOriginalWidth, "0.5");
    // The frame is kept in the coordinates of the unturned picture, so the width a person sees is
    // its height.
    EXPECT_DOUBLE_EQ(CurrentFrame().frameRect.height, 0.5);
    SetPreviewOrientation({});
}

TEST_F(PaletteTest, UndoTakesBackWhatWasTypedInAField) {
    FreePixels();
    Type(kWidthScale, "50");
    RunCommand(kUndoCommand);
    EXPECT_EQ(Text(kWidthScale), "100.0");
    // There is a single step back, so a second undo takes back the first.
    RunCommand(kUndoCommand);
    EXPECT_EQ(Text(kWidthScale), "50.0");
    // What is typed from now on is another change.
    Type(kWidthScale, "25");
    RunCommand(kUndoCommand);
    // Back to 50 and not to 100: the undo has closed the earlier typing, and the new number is a
    // step of its own.
    EXPECT_EQ(Text(kWidthScale), "50.0");
}

TEST_F(PaletteTest, FramesGetNamesOfTheirOwn) {
    EXPECT_EQ(Text(kName), "untitled frame");
    Type(kName, "Harbour");
    const FrameSettings& frame = CurrentFrame();
    EXPECT_EQ(LoadText(frame.outputName), "Harbour");
    EXPECT_EQ(frame.hasOwnName, 1);
    // Leaving the field ends this entry, so that Harbour is the name to which a later refusal
    // returns.
    SetFocus(Item(kResolution));

    FrameSettings other = frame;
    StoreText(other.outputName, "Beach");
    gFrameList.push_back(other);
    Type(kName, "Beach");
    // Letter by letter the frame passes through "Beac", which is free. When the whole name turns
    // out to be taken, it returns to the name from before the typing, not to the last free one.
    EXPECT_EQ(LoadText(frame.outputName), "Harbour");  // and not "Beac"
    WaitForCorrection(kName);
    EXPECT_EQ(Text(kName), "Harbour");
    EXPECT_EQ(LatestNews(), "The name is already in use. Please choose a different name.");
    Type(kName, "Beach 2");
    EXPECT_EQ(LoadText(frame.outputName), "Beach 2");

    Type(kName, "");
    // An empty field gives up the own name, and the default name shows again once the focus has
    // left.
    EXPECT_EQ(frame.hasOwnName, 0);
    SetFocus(Item(kResolution));
    EXPECT_EQ(Text(kName), "untitled frame");
}

TEST_F(PaletteTest, BatchesThatIgnoreNamesLeaveThemToSingleFiles) {
    // Places in the list of the general page, counted from 1 as Choose expects.
    constexpr int kFile = 3, kBatchToFiles = 4;
    Type(kName, "Harbour");
    WritableGeneralSettings().saveFileIgnoreFrameNames = 1;
    // Item finds visible controls only, so the page with the list has to be in front for the
    // choice and the frame page again for the checks.
    const auto chooseMode = [](int mode) {
        SelectPaletteTab(PalettePage::kGeneral);
        Choose(general::kProcessList, mode);
        SelectPaletteTab(PalettePage::kFrame);
    };
    chooseMode(kBatchToFiles);
    EXPECT_FALSE(IsWindowEnabled(Item(kName)));
    chooseMode(kFile);
    EXPECT_TRUE(IsWindowEnabled(Item(kName)));
    EXPECT_EQ(Text(kName), "Harbour");
}

TEST_F(PaletteTest, SwitchesUnitsAndLocks) {
    FreePixels();
    test::Click(Item(kWidthUnit));
    // 2 inches are 5.08 cm. The ruling follows the same switch, from inches to centimetres.
    EXPECT_EQ(Text(kOriginalWidth), "5.1");
    EXPECT_EQ(Text(kRulingUnit), "lpcm");
    // Three further clicks lead to pixels, and the one after that starts over with inches.
    for (int i = 0; i < 3; ++i) test::Click(Item(kWidthUnit));
    EXPECT_EQ(Text(kWidthUnit), "pixel");
    EXPECT_EQ(Text(kOriginalWidth), "600");
    test::Click(Item(kPixelLock));
    // Locked pixels fix the size of the output, so its field cannot be typed in.
    EXPECT_FALSE(IsWindowEnabled(Item(kOutputWidth)));
    test::Click(Item(kPixelLock));
    test::Click(Item(kWidthUnit));
    test::Click(Item(kResolutionUnit));
    // 300 dpi divided by 2.54 is 118 per centimetre.
    EXPECT_EQ(Text(kResolution), "118");
    test::Click(Item(kResolutionUnit));

    // Switched off here, so that the width can be scaled alone and the height stays at 100 %.
    test::Click(Item(kEqualScales));
    Type(kWidthScale, "50");
    EXPECT_FLOAT_EQ(CurrentFrame().scaleY, 100);
    test::Click(Item(kWidthLock));
    EXPECT_FALSE(IsWindowEnabled(Item(kWidthScale)));
    EXPECT_TRUE(IsWindowEnabled(Item(kHeightScale)));
    Type(kOriginalWidth, "1");
    // The output was 2 inches at 50 %, so 1 inch. The lock holds that, and halving the original
    // raises the scale instead.
    EXPECT_EQ(Text(kOutputWidth), "1.0");
}

TEST_F(PaletteTest, ShowsATypedNumberInTheUnitThatIsChosenNext) {
    FreePixels();
    Type(kOriginalWidth, "1");
    test::Click(Item(kWidthUnit));
    EXPECT_EQ(Text(kOriginalWidth), "2.5");
    // The field shows 2.54 rounded to 2.5, but the record must not take the rounded text back, or
    // the frame would shrink with every change of units.
    EXPECT_DOUBLE_EQ(CurrentFrame().frameRect.width, 1);
    Type(kResolution, "300");
    test::Click(Item(kResolutionUnit));
    EXPECT_EQ(Text(kResolution), "118");
}

// Pictures are renamed on the light table, which hides all other windows.
TEST_F(PaletteTest, ShowsWhatHasChangedWhileItWasHidden) {
    ShowControlPalette(false);
    CurrentFrame().hasOwnName = 1;
    StoreText(CurrentFrame().outputName, "Harbour");
    // Comes while the palette is hidden, so it has to catch up when it is shown again.
    TheSessionView().SettingsChanged();
    ShowControlPalette(true);
    EXPECT_EQ(Text(kName), "Harbour");
}

TEST_F(PaletteTest, OffersResolutionsForPrinting) {
    FreePixels();
    // A factor other than 1, so that the check below can tell that the menu sets it back.
    Type(kQFactor, "1.5");
    constexpr int kFor300 = 10555;
    test::AnswerMenu(kFor300);
    test::Click(Item(kResolutionMenu));
    const FrameSettings& frame = CurrentFrame();
    EXPECT_EQ(frame.inputResolution, 300);
    EXPECT_EQ(frame.outputResolution, 300);
    EXPECT_EQ(frame.qFactor, 1);

    // One step behind the last one is twice as much.
    const auto steps = static_cast<int>(gCurrentImage.resolutionSteps.size());
    // Positions count from 1, so the number of steps is the last one and the next lies just behind
    // it.
    SetTrackbarPos(GetParent(Item(kResolutionSlider)), kResolutionSlider, steps + 1);
    SendMessage(GetParent(Item(kResolutionSlider)), WM_HSCROLL, TB_THUMBTRACK,
                Item(kResolutionSlider).Param());
    EXPECT_EQ(frame.inputResolution, 2 * gCurrentImage.resolutionSteps.back());
}

TEST_F(PaletteTest, AClickOnTheSliderKeepsAResolutionBetweenItsSteps) {
    FreePixels();
    // Both lie between two steps. The slider can stand only on a step, so reading its position
    // after a mere click would replace the typed number.
    for (const char* typed : {"72", "2999"}) {
        Type(kResolution, typed);
        SetFocus(Item(kResolutionSlider));
        SendMessage(GetParent(Item(kResolutionSlider)), WM_HSCROLL, TB_THUMBPOSITION,
                    Item(kResolutionSlider).Param());
        EXPECT_EQ(std::to_string(CurrentFrame().inputResolution), typed);
    }
}

// Its wheel turns while the cursor still stands in the field.
TEST_F(PaletteTest, TheResolutionSliderKeepsWhatWasJustTyped) {
    FreePixels();
    Type(kWidthScale, "50");
    const HWND page = GetParent(Item(kResolutionSlider));
    const FrameSettings typed = CurrentFrame();
    SetTrackbarPos(page, kResolutionSlider, GetTrackbarPos(page, kResolutionSlider) + 1);
    // A turn of the wheel arrives as a line message followed by the end of tracking. The slider
    // was moved by hand above, as the messages alone do not move it.
    for (const int code : {TB_LINEUP, TB_ENDTRACK})
        SendMessage(page, WM_HSCROLL, static_cast<uintptr_t>(code),
                    Item(kResolutionSlider).Param());
    EXPECT_NE(CurrentFrame().inputResolution, typed.inputResolution);
    EXPECT_FLOAT_EQ(CurrentFrame().scaleX, 50);
    // The typed scale and the slider are separate steps: undo takes back only the resolution.
    RunCommand(kUndoCommand);
    EXPECT_EQ(CurrentFrame().inputResolution, typed.inputResolution);
    EXPECT_FLOAT_EQ(CurrentFrame().scaleX, 50);
}

TEST_F(PaletteTest, ListsChangeTheFrame) {
    const FrameSettings& frame = CurrentFrame();
    Choose(kTypeList, 2);
    EXPECT_EQ(GetImageType(frame), ImageType::kGrey8);
    Choose(kFilterList, 2);
    EXPECT_EQ(frame.sharpenMode, 12);
    EXPECT_EQ(frame.usmIntensity, 70);  // the strongest of seven levels
    Choose(kMotiveList, 2);
    // Choosing a motive must not count as giving the frame a name.
    EXPECT_EQ(frame.hasOwnName, 0);
    // "user defined..." opens a dialog; who chooses none keeps the motive.
    const FrameSettings before = frame;
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDCANCEL)); });
    Choose(kMotiveList, 12);
    EXPECT_EQ(frame, before);
}

// The other descreening filters open their dialog, which says it.
TEST_F(PaletteTest, SaysWhereAutomaticDescreeningHasNoEffect) {
    constexpr int kAutomaticDescreening = 13;
    // The alerts add up over the loop, so the resolution without a warning has to come first.
    for (const int resolution : {300, 72}) {
        WritableCurrentImage().info.info.xResolution = resolution;
        Choose(kFilterList, kAutomaticDescreening);
        EXPECT_EQ(GetSharpenMode(CurrentFrame()), SharpenMode::AutoDescreen);
        EXPECT_EQ(m_alerts.texts.size(), resolution == 72 ? 1 : 0);
    }
}

TEST_F(PaletteTest, MarksTheSelectiveToolWhileItChangesTheImage) {
    // Returns the handle of the button's bitmap. The palette updates its buttons only after it is
    // told of the change and the messages have run, hence both calls before asking.
    const auto picture = [] {
        TheSessionView().FrameChanged();
        test::Pump();
        return SendMessage(Item(kSelectiveColorsCommand), BM_GETIMAGE, IMAGE_BITMAP);
    };
    const auto plain = picture();
    // Any layer counts, not only the one that was edited last.
    FrameSettings& frame = CurrentFrame();
    frame.colorLayerCount = 2;
    frame.colorLayers[1] = frame.colorLayers[0];
    // Only the second layer departs from neutral; the first stays as it was.
    frame.colorLayers[1].sixColorTable[3] = 20;
    const auto marked = picture();
    EXPECT_NE(marked, plain);

    // For grey frames the tool is the conversion to grey.
    frame.imageKind = 0;
    // The edited layer is still there, but a grey frame does not go by it.
    EXPECT_EQ(picture(), plain);
    WritableGreyConversionSettings().mode = kWeightedGrey;
    // The conversion is worked out from the settings in advance, so it has to be prepared again
    // after they change.
    PrepareGreyConversion();
    EXPECT_NE(picture(), plain);
    WritableGreyConversionSettings() = {};
    PrepareGreyConversion();
}

TEST_F(PaletteTest, AutoAdjustShowsWhatItDoesWithColorCasts) {
    const auto picture = [] {
        TheSessionView().FrameChanged();
        test::Pump();
        return SendMessage(Item(kAutoAdjustCommand), BM_GETIMAGE, IMAGE_BITMAP);
    };
    WritableGeneralSettings().autoNoColourCaseRemove = 0;
    const auto removes = picture();
    WritableGeneralSettings().autoNoColourCaseRemove = 1;
    EXPECT_NE(picture(), removes);
}

TEST_F(PaletteTest, SettingsSetsAreSavedChosenAndRecognised) {
    // Makes the frame differ from the defaults, so that the set can be recognised by its type
    // later on.
    Choose(kTypeList, 2);
    test::WhenModal([](HWND dialog) {
        SetItemText(dialog, dialogs::name::kName, "Grey prints");
        test::Click(GetDlgItem(dialog, IDOK));
    });
    Choose(kSetList, 2);
    EXPECT_EQ(Text(kSetList), "Grey prints");
    const auto set = FindResourceByName(gPreferenceFile, kSettingsSetType, "Grey prints");
    // Makes this the set with which new frames begin, which must keep it from being deleted.
    WritableGeneralSettings().internalDefaultSettingRsrcId = set.value_or(0);
    test::WhenModal([](HWND list) {
        // A list of its own for the alerts inside this dialog, so that exactly one can be counted
        // here.
        test::AlertList alerts;
        test::Key(GetDlgItem(list, dialogs::delete_resources::kList), 'A', MK_CONTROL);
        test::Click(GetDlgItem(list, dialogs::delete_resources::kDelete));
        EXPECT_EQ(alerts.texts.size(), 1u) << "new frames begin with it";
        test::Click(GetDlgItem(list, dialogs::delete_resources::kClose));
    });
    // The last entry but one opens the list for deleting.
    Choose(kSetList, ComboGetCount(GetControlPalette(), kSetList) - 1);
    WritableGeneralSettings().internalDefaultSettingRsrcId = 0;
    FrameSettings fitted = CurrentFrame();
    // The set is fitted to a picture of 600 pixels at 100 dpi, 6 inches wide instead of 2, so the
    // frame becomes three times as wide.
    EXPECT_TRUE(LoadSettingsSet(gPreferenceFile, set.value_or(0), fitted, GeometryFrom::kSet,
                                {.picture = {600, 300, 100, 100}}));
    EXPECT_EQ(fitted.frameRect.width, 3 * CurrentFrame().frameRect.width);
    Choose(kTypeList, 1);
    // The frame no longer matches any set, so the list stops showing a name.
    EXPECT_EQ(Text(kSetList), "Save...");
    const DoubleRect place = {0.5, 0, 1, 1};
    CurrentFrame().frameRect = CurrentFrame().unrotatedRect = place;
    Choose(kSetList, 1);
    EXPECT_EQ(GetImageType(CurrentFrame()), ImageType::kGrey8);
    // Chosen from the list, a set brings its type but leaves the frame where it is.
    EXPECT_EQ(CurrentFrame().frameRect, place);
}

TEST_F(PaletteTest, OffersOnlyColorsOfTheOutputThatCanBeHad) {
    WritableGeneralSettings().cmsInternalToOutput = kProfileOutput;  // there is none
    // Picks nothing: opening the menu is enough to replace an output that has no profile by RGB.
    AnswerProcessMenu(0);
    EXPECT_EQ(gGeneralSettings.cmsInternalToOutput, kRgbOutput);
    // The entries are numbered by the value of the setting, counted from kFirstColors.
    AnswerProcessMenu(kFirstColors + kLabOutput);
    EXPECT_EQ(gGeneralSettings.cmsInternalToOutput, kLabOutput);
}

// Also on the next day, and for hot folders, which go by what is stored.
TEST_F(PaletteTest, OffersAllTypesAgainAfterTheWayBackFromCmyk) {
    const auto offersPdf = [] {
        // 0 means that there is no objection to the type.
        return CheckOutputTypeForFrame(OutputType::Pdf, CurrentFrame(), gGeneralSettings) == 0;
    };
    WritableGeneralSettings().cmsInternalToOutput = kLabOutput;
    WritableGeneralSettings().generalColourModelRGBModel = 0;  // as inks leave it
    ASSERT_TRUE(SaveGeneralPreferences(HostPreferenceContext()));
    ASSERT_FALSE(offersPdf());
    AnswerProcessMenu(kFirstColors + kRgbOutput);
    EXPECT_TRUE(offersPdf());
    // Wipes the settings in memory, so that what is loaded next can only come from the stored
    // preferences. Without storing, the choice from the menu would be lost here.
    WritableGeneralSettings() = {};
    LoadGeneralPreferences(HostPreferenceContext());
    EXPECT_EQ(gGeneralSettings.cmsInternalToOutput, kRgbOutput);
    EXPECT_TRUE(offersPdf());
}

TEST_F(PaletteTest, LeavingFileOutputEndsUnprocessedImages) {
    SelectPaletteTab(PalettePage::kGeneral);
    WritableGeneralSettings().saveFileToFile = 1;
    gFrameList.push_back(gDefaultFrameSettings);
    // Both frames get it, since leaving file output has to reach the whole list and not just the
    // current frame.
    for (FrameSettings& frame : gFrameList) frame.bitsPerChannel = 16, frame.hdrOutput = 1;
    Choose(general::kProcessList, 2);
    EXPECT_EQ(gGeneralSettings.saveFileBatch, 1);
    EXPECT_EQ(gGeneralSettings.saveFileToFile, 0);
    for (const FrameSettings& frame : gFrameList) EXPECT_EQ(frame.hdrOutput, 0);
}

TEST_F(PaletteTest, DensitometerDocksAndTheNextSessionRemembersIt) {
    // Ends docked, which the clicks on the densitometer's page below rely on.
    for (const bool isDocked : {false, true}) {
        DockDensitometer(isDocked);
        CloseControlPalette();
        CreateControlPalette();
        EXPECT_EQ(IsDensitometerDocked(), isDocked);
    }

    SelectPaletteTab(PalettePage::kDensitometer);
    FrameSettings& frame = CurrentFrame();
    test::Click(Item(densitometer::kMirrorV));
    EXPECT_EQ(frame.mirrorV, 1);
    test::Click(Item(densitometer::kMirrorH));  // both together are half a turn
    EXPECT_EQ(frame.mirrorH + frame.mirrorV, 0);
    // Rotation counts quarter turns: 2 for the half turn, and 3 after one more.
    EXPECT_EQ(frame.rotation, 2);
    test::Click(Item(densitometer::kRotate));
    EXPECT_EQ(frame.rotation, 3);

    test::Click(Item(densitometer::kDock));
    test::Pump();
    EXPECT_FALSE(IsDensitometerDocked());
    // With its page gone from the palette, the frame page has come to the front.
    EXPECT_TRUE(Item(kResolution));
}

TEST_F(PaletteTest, CollapsesAndExpandsToTheSameSize) {
    RECT before, collapsed, after;
    GetWindowRect(GetControlPalette(), &before);
    const HWND button = GetDlgItem(GetControlPalette(), dialogs::palette::kCollapse);
    test::Click(button);
    GetWindowRect(GetControlPalette(), &collapsed);
    EXPECT_LT(collapsed.bottom, before.bottom - 200);
    // Item returns null for hidden controls, so this says that the pages are hidden, not
    // destroyed.
    EXPECT_FALSE(Item(kResolution));
    test::Click(button);
    GetWindowRect(GetControlPalette(), &after);
    EXPECT_EQ(after, before);
    EXPECT_TRUE(Item(kResolution));
}

// Nothing that is clicked or typed may end the program or lose frames.
TEST_F(PaletteTest, SurvivesEveryClickAndKey) {
    // A second frame, because the Delete key may remove one and a frame has to remain.
    gFrameList.push_back(gDefaultFrameSettings);
    for (const PalettePage page : {PalettePage::kGeneral, PalettePage::kFrame}) {
        SelectPaletteTab(page);
        for (HWND child : ChildWindows(GetControlPalette())) {
            if (!IsWindowVisible(child) || GetWindowType(child) == WindowType::ComboBox) continue;
            // These open dialogs, which wait: the tools of the palette itself, and the soft
            // proof's.
            const int id = GetDlgCtrlID(child);
            if (GetParent(child) == GetControlPalette()) continue;
            if (id == kSoftProofCommand || id == general::kSoftProofPicture) continue;
            test::Click(child);
            test::Pump();
            // The click may have destroyed the control itself, and no keys can be sent to it then.
            if (!IsWindow(child)) continue;
            // A digit, Escape and Enter, followed by Delete and the right button below.
            test::Type(child, "9\x1b\n");
            test::Key(child, VK_DELETE);
            test::Click(child, {2, 2}, VK_RBUTTON);
        }
    }
    EXPECT_TRUE(IsWindow(GetControlPalette()));
    EXPECT_FALSE(gFrameList.empty());  // Delete took one away
    for (const FrameSettings& frame : gFrameList) {
        EXPECT_GT(frame.frameRect.width * frame.frameRect.height, 0);
        EXPECT_GT(frame.inputResolution, 0);
        // A scale derived by division could end up infinite or not a number, and the comparison
        // alone would let infinity pass.
        EXPECT_TRUE(std::isfinite(frame.scaleX) && frame.scaleX > 0);
    }
}

}  // namespace
}  // namespace qm
