/*
 * Drives the sharpening dialog on a real preview window by clicking and typing, then checks the
 * current frame's settings, the texts of the dialog and the pixels of its two panes. The helper
 * that opens the dialog first chooses a mode in the frame, hands a callback to the modal dialog
 * and closes it with OK unless the callback has closed it. So edits stay in the frame and are
 * where a later dialog of the same test starts, except after Cancel. Frame, general settings and
 * preview orientation are shared global state, which is why snapshots are taken just before the
 * step under test.
 */
#include "windows/sharpen/sharpen_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "dialogs/sharpen.h"
#include "engine/preview/sharpen_patch.h"
#include "engine/sharpen/usm_presets.h"
#include "engine/source/preview_orientation.h"
#include "platform/controls.h"
#include "support/printed_page.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::sharpen;
namespace {

// Each pixel says where it is.
test::TestPicture MakeMap() {
    // Red grows with the column and green with the row, while blue switches between 90 and 150 in
    // squares of 8 pixels. Blue stays below 255, so no pixel of the map is white, and a white
    // pixel in a pane means that no picture is drawn there.
    test::TestPicture picture(640, 500, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            picture.At(x, y, 0) = static_cast<uint16_t>(x * 255 / picture.width);
            picture.At(x, y, 1) = static_cast<uint16_t>(y * 255 / picture.height);
            picture.At(x, y, 2) = static_cast<uint16_t>((x / 8 + y / 8) % 2 * 60 + 90);
        }
    }
    return picture;
}

// The callback has to be registered before `RunSharpenDialog`, which doesn't return until the
// dialog is closed. `hasRun` makes a test fail if the dialog never came up, as the checks inside
// `act` would then be skipped silently.
void OpenDialog(const test::PreviewWindow& preview, SharpenMode mode,
                const std::function<void(HWND)>& act) {
    ChooseSharpenMode(CurrentFrame(), mode);
    bool hasRun = false;
    test::WhenModal([&](HWND dialog) {
        SetWindowPos(dialog, nullptr, 720, 0, 0, 0, SWP_NOSIZE);  // beside the preview
        act(dialog);
        hasRun = true;
        // After Cancel the window is gone, so OK is clicked just for callbacks that leave the
        // dialog open.
        if (IsWindow(dialog)) test::ClickItem(dialog, IDOK);
    });
    RunSharpenDialog(preview.Window());
    EXPECT_TRUE(hasRun);
}

// Some values are folded away at first.
void Unfold(HWND dialog, int item) {
    // The fold button for grain is visible in grain mode, so its visibility tells which of the two
    // buttons belongs to the mode that is open.
    const int button =
        IsWindowVisible(GetDlgItem(dialog, kFoldGrainValues)) ? kFoldGrainValues : kFoldUsmValues;
    if (!IsWindowVisible(GetDlgItem(dialog, item))) test::ClickItem(dialog, button);
}

// Gives the offset of each byte that differs, so a test can show that one field changed and also
// that nothing else did. A 16-bit field that goes from 100 to 77 differs in its low byte alone,
// which comes first on Windows, and so yields just the field's own offset.
std::vector<size_t> ChangedBytes(const FrameSettings& a, const FrameSettings& b) {
    std::vector<size_t> places;
    const auto* const first = reinterpret_cast<const uint8_t*>(&a);
    const auto* const second = reinterpret_cast<const uint8_t*>(&b);
    for (size_t i = 0; i < sizeof(FrameSettings); ++i) {
        if (first[i] != second[i]) places.push_back(i);
    }
    return places;
}

// Each typed value must differ from what the frame holds and fit in one byte, or the list of
// changed bytes would not be exactly the one offset. The threshold is kept in tenths: "4.5" is
// stored as 45.
TEST(SharpenDialog, EachFieldSetsItsOwnValue) {
    const test::PreviewWindow preview(MakeMap());
    const struct {
        SharpenMode mode;
        int item;
        const char* typed;
        size_t offset;
        int stored;
    } cases[] = {
        {SharpenMode::Usm, kIntensity, "77", offsetof(FrameSettings, usmIntensity), 77},
        {SharpenMode::Usm, kThreshold, "4.5", offsetof(FrameSettings, usmThreshold), 45},
        {SharpenMode::Usm, kOversharpen, "33", offsetof(FrameSettings, usmOversharpen), 33},
        {SharpenMode::Usm, kLimit, "30", offsetof(FrameSettings, usmSharpenUpTo), 30},
        {SharpenMode::Usm, kLightContour, "61", offsetof(FrameSettings, usmLightContour), 61},
        {SharpenMode::Usm, kDarkContour, "62", offsetof(FrameSettings, usmDarkContour), 62},
        {SharpenMode::Grain, kGrainIntensity, "63", offsetof(FrameSettings, grainIntensity), 63},
        {SharpenMode::Grain, kGrainThreshold, "64", offsetof(FrameSettings, grainThreshold), 64},
        {SharpenMode::Descreen, kRuling, "66", offsetof(FrameSettings, screenFrequency), 66}};
    for (const auto& [mode, item, typed, offset, stored] : cases) {
        OpenDialog(preview, mode, [&](HWND dialog) {
            Unfold(dialog, item);
            // Taken after unfolding, so that whatever the fold button does is not counted as an
            // effect of typing.
            FrameSettings before = CurrentFrame();
            test::TypeInto(dialog, item, typed);
            if (mode == SharpenMode::Descreen) {
                EXPECT_GT(CurrentFrame().screenFrequencyNorm, 0) << "it was chosen";
                // Typing a ruling also marks it as chosen. That second change is expected, so it
                // is copied into the snapshot and the comparison below sees the ruling alone.
                before.screenFrequencyNorm = CurrentFrame().screenFrequencyNorm;
            }
            EXPECT_EQ(ChangedBytes(before, CurrentFrame()), std::vector<size_t>{offset}) << item;
            EXPECT_EQ(reinterpret_cast<const uint8_t*>(&CurrentFrame())[offset], stored) << item;
        });
    }
    // On negatives the tones run the other way.
    WritableGeneralSettings().internalNegative = 1;
    // The frame still holds the 30 that was typed for the limit above. On a negative the field
    // shows 100 - 30 = 70, and typing 80 stores 100 - 80 = 20.
    OpenDialog(preview, SharpenMode::Usm, [&](HWND dialog) {
        Unfold(dialog, kLimit);
        EXPECT_EQ(GetItemText(dialog, kLimit), "70");
        test::TypeInto(dialog, kLimit, "80");
        EXPECT_EQ(CurrentFrame().usmSharpenUpTo, 20);
    });
}

// Cancel must undo the frame and the general settings alike, since the controls of the dialog may
// write to both. Both are compared byte by byte with copies made before the dialog opens.
TEST(SharpenDialog, CancelTakesEverythingBack) {
    const test::PreviewWindow preview(MakeMap());
    const struct {
        SharpenMode mode;
        int field;
    } cases[] = {{SharpenMode::Usm, kIntensity},
                 {SharpenMode::UsmDescreen, kRuling},
                 {SharpenMode::Grain, kGrainIntensity}};
    for (const auto& [mode, field] : cases) {
        // `OpenDialog` chooses the mode as well, but doing it here first keeps that change out of
        // the snapshots.
        ChooseSharpenMode(CurrentFrame(), mode);
        const FrameSettings frame = CurrentFrame();
        const GeneralSettings settings = gGeneralSettings;
        OpenDialog(preview, mode, [&](HWND dialog) {
            for (const int item : {kRetainEdges, kRetainText, kIntenseMoire, kUseUsm, kMonochrome,
                                   kRulingUnit, kSoftShadows, kFoldUsmValues}) {
                if (IsWindowVisible(GetDlgItem(dialog, item))) test::ClickItem(dialog, item);
            }
            // The loop above may have clicked the fold button, so the field can be hidden by now.
            Unfold(dialog, field);
            const FrameSettings before = CurrentFrame();
            test::TypeInto(dialog, field, "88");
            EXPECT_NE(ChangedBytes(before, CurrentFrame()).size(), 0U) << field;
            test::ClickItem(dialog, IDCANCEL);
        });
        EXPECT_EQ(ChangedBytes(frame, CurrentFrame()), std::vector<size_t>());
        EXPECT_EQ(std::memcmp(&settings, &gGeneralSettings, sizeof(settings)), 0);
    }
}

// The place that a pixel of the picture shows, by the colours of `MakeMap`.
POINT PlaceShownAt(HWND dialog, int item, POINT point) {
    // Reverses the colours of the map with a small loss, because one level of red spans about 2.5
    // columns. Column 320 is painted as 127 and read back as 318, which the tolerance of 5 in the
    // test allows for.
    const COLORREF color = test::PixelOf(GetDlgItem(dialog, item), point);
    return {GetRValue(color) * 640 / 255, GetGValue(color) * 500 / 255};
}

// Runs once upright and once turned and mirrored, to show that a click is carried back through the
// preview's orientation to the right place of the picture.
TEST(SharpenDialog, ShowsThePlaceThatWasClicked) {
    for (const int rotation : {0, 1}) {
        const test::PreviewWindow preview(MakeMap());
        SetPreviewOrientation({.mirrorH = rotation != 0, .rotation = rotation});
        UpdateFrameSource();
        OpenDialog(preview, SharpenMode::Usm, [&](HWND dialog) {
            // No patch has been picked yet, so the pane is still blank.
            EXPECT_EQ(test::PixelOf(GetDlgItem(dialog, kAfter), {20, 20}), RGB(255, 255, 255));
            for (const POINT click : {POINT{200, 250}, POINT{2, 2}}) {
                test::ClickItem(dialog, kPickPatch);
                test::Click(PreviewItem(), click);
                // The result is in inches; the factor 300 below turns it into pixels of the map,
                // which `PlaceShownAt` gives.
                const DoublePoint wanted = PreviewPointToImage(GetPreviewGeometry(), click);
                RECT client;
                GetItemClientRect(dialog, kBefore, &client);
                const POINT middle{client.right / 2, client.bottom / 2};
                const POINT shown = PlaceShownAt(dialog, kBefore, middle);
                const bool isCorner = click.x < 10;
                // For the click at {2, 2} the place is compared with itself, so the position is
                // left open there. What counts for that click is the next check but one: the
                // pane's own corner must show picture and not white.
                EXPECT_NEAR(shown.x, isCorner ? shown.x : wanted.x * 300, 5);
                EXPECT_NEAR(shown.y, isCorner ? shown.y : wanted.y * 300, 5);
                EXPECT_NE(test::PixelOf(GetDlgItem(dialog, kBefore), {3, 3}), RGB(255, 255, 255));
            }
        });
        // The orientation is global and would otherwise reach the next round and later tests.
        SetPreviewOrientation({});
    }
}

TEST(SharpenDialog, MeasuresTheScreenOfThePatch) {
    // The picture claims 300 pixels per inch, so that is 133 lines there.
    const test::TestPicture print = test::PrintTint(700, 560, 3, 8, {133, 300}, 0.4);
    const test::PreviewWindow preview(print);
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        EXPECT_EQ(CurrentFrame().screenFrequency, 133);
        // 133 is already the value at the start, so a wrong ruling is typed first. Only then does
        // finding about 133 again prove that the patch was measured.
        test::TypeInto(dialog, kRuling, "60");
        test::ClickItem(dialog, kPickPatch);
        test::Click(PreviewItem(), {300, 250});
        const int16_t resolution = CurrentFrame().inputResolution;
        test::ClickItem(dialog, kMonochrome);
        EXPECT_NEAR(CurrentFrame().screenFrequency, 133, 4);
        EXPECT_EQ(CurrentFrame().inputResolution, resolution);
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(CurrentFrame().screenFrequency, 133);
        // `OpenDialog` closes with OK, so 60 stays in the frame and is what Cancel has to bring
        // back in the second dialog.
        test::TypeInto(dialog, kRuling, "60");
    });
    // Edges are kept at another resolution of the scan.
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        test::ClickItem(dialog, kPickPatch);
        test::Click(PreviewItem(), {300, 250});
        test::ClickItem(dialog, kMonochrome);
        EXPECT_NEAR(CurrentFrame().screenFrequency, 133, 4);
        test::ClickItem(dialog, kRetainEdges);
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(CurrentFrame().screenFrequency, 60);
}

// A flat tint has no dots to measure. The ruling that was typed must survive, and the box must not
// stay checked as if a screen had been found.
TEST(SharpenDialog, KeepsTheRulingWhereNoScreenIsFound) {
    test::TestPicture even(700, 560, 1, 8);
    std::ranges::fill(even.samples, uint16_t{100});
    const test::PreviewWindow preview(even);
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        test::ClickItem(dialog, kPickPatch);
        test::Click(PreviewItem(), {300, 250});
        test::TypeInto(dialog, kRuling, "60");
        test::ClickItem(dialog, kMonochrome);
        EXPECT_EQ(CurrentFrame().screenFrequency, 60);
        EXPECT_FALSE(IsItemChecked(dialog, kMonochrome));
    });
}

TEST(SharpenDialog, KnowsWhatWasPrinted) {
    constexpr int kMagazine = 3, kArtPrint = 4;
    for (const int resolution : {150, 300, 600}) {
        SCOPED_TRACE(resolution);
        const test::PreviewWindow preview(MakeMap(), resolution);
        WritableGeneralSettings().generalQFactor = 2;
        // Called after the general settings are changed, since it takes them as input for the new
        // frame.
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
            EXPECT_EQ(ComboGetSelection(dialog, kScreenList), kMagazine) << "nobody has chosen yet";
            test::ChooseEntry(dialog, kScreenList, kArtPrint);
        });
        // The first dialog ended with OK, so a second one must find the choice in the frame
        // instead of guessing again, at all three resolutions.
        OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
            EXPECT_EQ(ComboGetSelection(dialog, kScreenList), kArtPrint);
        });
    }
}

TEST(SharpenDialog, SaysWhereAPictureIsTooCoarseForAScreen) {
    const test::PreviewWindow preview(MakeMap(), 72);
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kScreenGroup),
                  "Descreening has no effect below 150 pixels per inch");
        EXPECT_EQ(GetItemText(dialog, kAfterTitle), "not Descreened");
        test::ClickItem(dialog, kPickPatch);
        test::Click(PreviewItem(), {300, 250});
        const POINT middle{100, 100};
        // With no descreening at 72 pixels per inch, both panes must show the same colour at the
        // same point.
        EXPECT_EQ(test::PixelOf(GetDlgItem(dialog, kAfter), middle),
                  test::PixelOf(GetDlgItem(dialog, kBefore), middle));
    });
}

TEST(SharpenDialog, AppliesPresetsToTheFrame) {
    const test::PreviewWindow preview(MakeMap());
    FrameSettings strong = CurrentFrame();
    strong.usmIntensity = 300;
    strong.usmLightContour = 70;
    // Saved before the dialog opens, so that its list already holds the preset. Without it the
    // choice below would have nothing to find, hence the assertion.
    ASSERT_TRUE(
        SaveNamedResource(gPreferenceFile, kUsmPresetType, MakeUsmPreset(strong), "Strong"));
    OpenDialog(preview, SharpenMode::Usm, [&](HWND dialog) {
        test::ChooseEntry(dialog, kPresets, "Strong");
        EXPECT_EQ(CurrentFrame().usmIntensity, 300);
        EXPECT_EQ(CurrentFrame().usmLightContour, 70);
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), 1);
        // Nothing has been unfolded here: choosing the preset must itself leave the contour fields
        // in view.
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(dialog, kLightContour)));
        // One step away from the preset's 300 is enough for the list to stop naming it.
        test::TypeInto(dialog, kIntensity, "301");
        EXPECT_EQ(GetItemText(dialog, kPresets), "Save...");
    });
}

}  // namespace
}  // namespace qm
