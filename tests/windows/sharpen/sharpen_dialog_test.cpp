#include "windows/sharpen/sharpen_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/preview/sharpen_patch.h"
#include "engine/sharpen/usm_presets.h"
#include "engine/source/preview_orientation.h"
#include "platform/controls.h"
#include "support/printed_page.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kBefore = 1210, kAfter = 1209, kPickPatch = 1206, kMonochrome = 1213;
constexpr int kReset = 3;

// Each pixel says where it is.
test::TestPicture MakeMap() {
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

void OpenDialog(const test::PreviewWindow& preview, SharpenMode mode,
                const std::function<void(HWND)>& act) {
    ChooseSharpenMode(CurrentFrame(), mode);
    bool hasRun = false;
    test::WhenModal([&](HWND dialog) {
        SetWindowPos(dialog, nullptr, 720, 0, 0, 0, SWP_NOSIZE);  // beside the preview
        act(dialog);
        hasRun = true;
        if (IsWindow(dialog)) test::Click(GetDlgItem(dialog, IDOK));
    });
    RunSharpenDialog(preview.Window());
    EXPECT_TRUE(hasRun);
}

void TypeNumber(HWND dialog, int item, const char* text) {
    FocusItemAndSelect(dialog, item);
    test::Type(GetDlgItem(dialog, item), text);
}

// Some values are folded away at first.
void Unfold(HWND dialog, int item) {
    const int button = IsWindowVisible(GetDlgItem(dialog, 1538)) ? 1538 : 1537;
    if (!IsWindowVisible(GetDlgItem(dialog, item))) test::Click(GetDlgItem(dialog, button));
}

std::vector<size_t> ChangedBytes(const FrameSettings& a, const FrameSettings& b) {
    std::vector<size_t> places;
    const auto* const first = reinterpret_cast<const uint8_t*>(&a);
    const auto* const second = reinterpret_cast<const uint8_t*>(&b);
    for (size_t i = 0; i < sizeof(FrameSettings); ++i) {
        if (first[i] != second[i]) places.push_back(i);
    }
    return places;
}

TEST(SharpenDialog, EachFieldSetsItsOwnValue) {
    const test::PreviewWindow preview(MakeMap());
    const struct {
        SharpenMode mode;
        int item;
        const char* typed;
        size_t offset;
        int stored;
    } cases[] = {{SharpenMode::Usm, 1207, "77", offsetof(FrameSettings, usmIntensity), 77},
                 {SharpenMode::Usm, 1037, "4.5", offsetof(FrameSettings, usmThreshold), 45},
                 {SharpenMode::Usm, 1042, "33", offsetof(FrameSettings, usmOversharpen), 33},
                 {SharpenMode::Usm, 1038, "30", offsetof(FrameSettings, usmSharpenUpTo), 30},
                 {SharpenMode::Usm, 1039, "61", offsetof(FrameSettings, usmLightContour), 61},
                 {SharpenMode::Usm, 1040, "62", offsetof(FrameSettings, usmDarkContour), 62},
                 {SharpenMode::Grain, 1211, "63", offsetof(FrameSettings, grainIntensity), 63},
                 {SharpenMode::Grain, 1041, "64", offsetof(FrameSettings, grainThreshold), 64},
                 {SharpenMode::Descreen, 1208, "66", offsetof(FrameSettings, screenFrequency), 66}};
    for (const auto& [mode, item, typed, offset, stored] : cases) {
        OpenDialog(preview, mode, [&](HWND dialog) {
            Unfold(dialog, item);
            FrameSettings before = CurrentFrame();
            TypeNumber(dialog, item, typed);
            if (mode == SharpenMode::Descreen) {
                EXPECT_GT(CurrentFrame().screenFrequencyNorm, 0) << "it was chosen";
                before.screenFrequencyNorm = CurrentFrame().screenFrequencyNorm;
            }
            EXPECT_EQ(ChangedBytes(before, CurrentFrame()), std::vector<size_t>{offset}) << item;
            EXPECT_EQ(reinterpret_cast<const uint8_t*>(&CurrentFrame())[offset], stored) << item;
        });
    }
    // On negatives the tones run the other way.
    WritableGeneralSettings().internalNegative = 1;
    OpenDialog(preview, SharpenMode::Usm, [&](HWND dialog) {
        Unfold(dialog, 1038);
        EXPECT_EQ(GetItemText(dialog, 1038), "70");
        TypeNumber(dialog, 1038, "80");
        EXPECT_EQ(CurrentFrame().usmSharpenUpTo, 20);
    });
}

TEST(SharpenDialog, CancelTakesEverythingBack) {
    const test::PreviewWindow preview(MakeMap());
    for (const SharpenMode mode :
         {SharpenMode::Usm, SharpenMode::UsmDescreen, SharpenMode::Grain}) {
        ChooseSharpenMode(CurrentFrame(), mode);
        const FrameSettings frame = CurrentFrame();
        const GeneralSettings settings = gGeneralSettings;
        OpenDialog(preview, mode, [&](HWND dialog) {
            for (const int item : {1214, 1215, 1534, 1486, 1213, 1490, 1203, 1537}) {
                if (IsWindowVisible(GetDlgItem(dialog, item)))
                    test::Click(GetDlgItem(dialog, item));
            }
            TypeNumber(dialog, mode == SharpenMode::Grain ? 1211 : 1207, "88");
            EXPECT_NE(ChangedBytes(frame, CurrentFrame()).size(), 0U);
            test::Click(GetDlgItem(dialog, IDCANCEL));
        });
        EXPECT_EQ(ChangedBytes(frame, CurrentFrame()), std::vector<size_t>());
        EXPECT_EQ(std::memcmp(&settings, &gGeneralSettings, sizeof(settings)), 0);
    }
}

// The place that a pixel of the picture shows, by the colours of `MakeMap`.
POINT PlaceShownAt(HWND dialog, int item, POINT point) {
    const COLORREF color = test::PixelOf(GetDlgItem(dialog, item), point);
    return {GetRValue(color) * 640 / 255, GetGValue(color) * 500 / 255};
}

TEST(SharpenDialog, ShowsThePlaceThatWasClicked) {
    for (const int rotation : {0, 1}) {
        const test::PreviewWindow preview(MakeMap());
        SetPreviewOrientation({.mirrorH = rotation != 0, .rotation = rotation});
        UpdateFrameSource();
        OpenDialog(preview, SharpenMode::Usm, [&](HWND dialog) {
            EXPECT_EQ(test::PixelOf(GetDlgItem(dialog, kAfter), {20, 20}), RGB(255, 255, 255));
            for (const POINT click : {POINT{200, 250}, POINT{2, 2}}) {
                test::Click(GetDlgItem(dialog, kPickPatch));
                test::Click(PreviewItem(), click);
                const DoublePoint wanted = PreviewPointToImage(GetPreviewGeometry(), click, true);
                RECT client;
                GetItemClientRect(dialog, kBefore, &client);
                const POINT middle{client.right / 2, client.bottom / 2};
                const POINT shown = PlaceShownAt(dialog, kBefore, middle);
                const bool isCorner = click.x < 10;
                EXPECT_NEAR(shown.x, isCorner ? shown.x : wanted.x * 300, 5);
                EXPECT_NEAR(shown.y, isCorner ? shown.y : wanted.y * 300, 5);
                EXPECT_NE(test::PixelOf(GetDlgItem(dialog, kBefore), {3, 3}), RGB(255, 255, 255));
            }
        });
        SetPreviewOrientation({});
    }
}

TEST(SharpenDialog, MeasuresTheScreenOfThePatch) {
    // The picture claims 300 pixels per inch, so that is 133 lines there.
    const test::TestPicture print = test::PrintTint(700, 560, 3, 8, {133, 300}, 0.4);
    const test::PreviewWindow preview(print);
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        EXPECT_EQ(CurrentFrame().screenFrequency, 133);
        TypeNumber(dialog, 1208, "60");
        test::Click(GetDlgItem(dialog, kPickPatch));
        test::Click(PreviewItem(), {300, 250});
        const int16_t resolution = CurrentFrame().inputResolution;
        test::Click(GetDlgItem(dialog, kMonochrome));
        EXPECT_NEAR(CurrentFrame().screenFrequency, 133, 4);
        EXPECT_EQ(CurrentFrame().inputResolution, resolution);
        test::Click(GetDlgItem(dialog, kReset));
        EXPECT_EQ(CurrentFrame().screenFrequency, 133);
        TypeNumber(dialog, 1208, "60");
    });
    // Edges are kept at another resolution of the scan.
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        constexpr int kRetainEdges = 1214;
        test::Click(GetDlgItem(dialog, kPickPatch));
        test::Click(PreviewItem(), {300, 250});
        test::Click(GetDlgItem(dialog, kMonochrome));
        EXPECT_NEAR(CurrentFrame().screenFrequency, 133, 4);
        test::Click(GetDlgItem(dialog, kRetainEdges));
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_EQ(CurrentFrame().screenFrequency, 60);
}

TEST(SharpenDialog, KeepsTheRulingWhereNoScreenIsFound) {
    test::TestPicture even(700, 560, 1, 8);
    std::ranges::fill(even.samples, uint16_t{100});
    const test::PreviewWindow preview(even);
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kPickPatch));
        test::Click(PreviewItem(), {300, 250});
        TypeNumber(dialog, 1208, "60");
        test::Click(GetDlgItem(dialog, kMonochrome));
        EXPECT_EQ(CurrentFrame().screenFrequency, 60);
        EXPECT_FALSE(IsItemChecked(dialog, kMonochrome));
    });
}

TEST(SharpenDialog, KnowsWhatWasPrinted) {
    constexpr int kPrints = 1205, kMagazine = 3, kArtPrint = 4;
    for (const int resolution : {150, 300, 600}) {
        SCOPED_TRACE(resolution);
        const test::PreviewWindow preview(MakeMap(), resolution);
        WritableGeneralSettings().generalQFactor = 2;
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
            EXPECT_EQ(ComboGetSelection(dialog, kPrints), kMagazine) << "nobody has chosen yet";
            ComboSelect(dialog, kPrints, kArtPrint);
            SendMessage(dialog, WM_COMMAND, MAKELONG(kPrints, CBN_SELCHANGE));
        });
        OpenDialog(preview, SharpenMode::Descreen,
                   [&](HWND dialog) { EXPECT_EQ(ComboGetSelection(dialog, kPrints), kArtPrint); });
    }
}

TEST(SharpenDialog, SaysWhereAPictureIsTooCoarseForAScreen) {
    constexpr int kAfterTitle = 1536, kScreenGroup = 1500;
    const test::PreviewWindow preview(MakeMap(), 72);
    OpenDialog(preview, SharpenMode::Descreen, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kScreenGroup),
                  "Descreening has no effect below 150 pixels per inch");
        EXPECT_EQ(GetItemText(dialog, kAfterTitle), "not Descreened");
        test::Click(GetDlgItem(dialog, kPickPatch));
        test::Click(PreviewItem(), {300, 250});
        const POINT middle{100, 100};
        EXPECT_EQ(test::PixelOf(GetDlgItem(dialog, kAfter), middle),
                  test::PixelOf(GetDlgItem(dialog, kBefore), middle));
    });
}

TEST(SharpenDialog, AppliesPresetsToTheFrame) {
    const test::PreviewWindow preview(MakeMap());
    FrameSettings strong = CurrentFrame();
    strong.usmIntensity = 300;
    strong.usmLightContour = 70;
    ASSERT_TRUE(
        SaveNamedResource(gPreferenceFile, kUsmPresetType, MakeUsmPreset(strong), "Strong"));
    OpenDialog(preview, SharpenMode::Usm, [&](HWND dialog) {
        constexpr int kPresets = 1030;
        ASSERT_TRUE(ComboSelectByText(dialog, kPresets, "Strong"));
        SendMessage(dialog, WM_COMMAND, MAKELONG(kPresets, CBN_SELCHANGE));
        EXPECT_EQ(CurrentFrame().usmIntensity, 300);
        EXPECT_EQ(CurrentFrame().usmLightContour, 70);
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), 1);
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(dialog, 1039)));
        TypeNumber(dialog, 1207, "301");
        EXPECT_EQ(ComboGetSelection(dialog, kPresets), 3);  // "Save..."
    });
}

}  // namespace
}  // namespace qm
