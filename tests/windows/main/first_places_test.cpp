// Where the windows stand before a person has moved any. Runs once for each screen of the list in
// CMakeLists.txt.
#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "dialogs/negative.h"
#include "dialogs/palette.h"
#include "dialogs/pipettes.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/view_records.h"
#include "engine/preview/preview.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/fixed_pipettes.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "platform/services.h"
#include "platform/test_waiting.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/lighttable/light_table.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/preview/preview_area.h"
#include "windows/raw/picture_settings.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

RECT PlaceOf(HWND window) {
    RECT place{};
    GetWindowRect(window, &place);
    return place;
}

RECT ToolsPlace() {
    RECT place{};
    GetToolsRect(&place);
    return place;
}

// The part of the main window's monitor that the taskbar and other docked bars leave free.
RECT WorkArea() {
    MONITORINFO monitor;
    GetMonitorInfo(MonitorFromWindow(GetMainWindow()), &monitor);
    return monitor.rcWork;
}

// A rectangle is inside if clipping takes nothing away: one from 0 to 100 in an area from 0 to 80
// is cut to 80 and so differs. Touching edges are still inside.
bool IsInside(const RECT& place, const RECT& area) {
    RECT common = place;
    ClipRect(common, area);
    return common == place;
}

// Gives a null handle if none of the program's own windows has this dialog number, so callers
// assert before they use it.
HWND FindOwnWindow(int dialog) {
    const std::vector<HWND> windows = CollectOwnWindows();
    const auto found = std::ranges::find(windows, dialog, GetDialogId);
    return found == windows.end() ? HWND() : *found;
}

void ExpectAllOnScreen() {
    for (const HWND window : CollectOwnWindows()) {
        if (!IsWindowVisible(window)) continue;
        EXPECT_TRUE(IsInside(PlaceOf(window), WorkArea())) << GetWindowText(window);
    }
}

// The window may cover neither the tools nor the picture. It says nothing about other windows,
// which callers compare themselves.
void ExpectClear(HWND window) {
    const RECT place = PlaceOf(window);
    EXPECT_FALSE(DoRectsMeet(place, ToolsPlace())) << GetWindowText(window);
    EXPECT_FALSE(DoRectsMeet(place, PlaceOf(PreviewItem()))) << GetWindowText(window);
}

// What must hold whenever the palette shows its general page: all on the screen, the palette and
// the picture settings clear of tools and picture, and these two clear of each other.
void ExpectUsualPlaces() {
    ExpectAllOnScreen();
    for (const HWND window : {GetControlPalette(), PictureSettingsWindow()}) ExpectClear(window);
    EXPECT_FALSE(DoRectsMeet(PlaceOf(GetControlPalette()), PlaceOf(PictureSettingsWindow())));
}

// Skips the tests on a desktop whose right edge is below 1366, where there is no room for all
// windows side by side; 1366 itself still runs.
struct FirstPlaces : MainWindowTest {
    void SetUp() override {
        constexpr int kSmallest = 1366;
        RECT desktop{};
        GetDesktopRect(&desktop);
        if (desktop.right < kSmallest) GTEST_SKIP() << "for the screens that people have";
    }
};

TEST_F(FirstPlaces, LeaveToolsAndPictureFree) {
    constexpr int kDesktopIsSlow = 400;  // ms
    RunSession([](HWND main) {
        ExpectUsualPlaces();
        // Below pages that need more room there may be none for the panel.
        for (const PalettePage page : {PalettePage::kFrame, PalettePage::kDensitometer}) {
            SelectPaletteTab(page);
            ExpectAllOnScreen();
            ExpectClear(GetControlPalette());
            EXPECT_FALSE(
                DoRectsMeet(PlaceOf(GetControlPalette()), PlaceOf(PictureSettingsWindow())))
                << "\"Open\", \"Process\" and \"Quit\" can't be pressed";
        }
        // Going back from the pages that need more room must bring back the full set of rules, not
        // just the weaker ones of the loop.
        SelectPaletteTab(PalettePage::kGeneral);
        ExpectUsualPlaces();

        const RECT usual = PlaceOf(main);
        for (const int state : {SW_SHOWMAXIMIZED, SW_RESTORE}) {
            SCOPED_TRACE(state);
            ShowWindow(main, state);
            // Both sides are compared, so one condition serves both states: after maximising it
            // waits until the place differs from the usual one, after restoring until it is the
            // same again.
            EXPECT_TRUE(
                test::PumpUntil([&] { return (PlaceOf(main) == usual) == (state == SW_RESTORE); }));
            // Later messages of the desktop may still move things after the size has changed, so
            // the places are checked only when these have come in.
            test::Pump(kDesktopIsSlow);
            // Stands for the end of a drag, which the windows get when a person has moved or sized
            // the main window.
            SendMessage(main, WM_EXITSIZEMOVE);
            ExpectUsualPlaces();
        }
    });
}

TEST_F(FirstPlaces, ToolsDontHideBehindThePaletteOfAnotherScale) {
    RunSession([](HWND) {
        const RECT palette = PlaceOf(GetControlPalette());
        // This point is 60 pixels inside the upper right corner of the palette. If the next
        // session took it over as it stands, the window put there would overlap the palette.
        WritableDialogPositions()[0] = {palette.right - 60, palette.top + 60};
    });
    RunSession([](HWND) { ExpectUsualPlaces(); });
}

TEST_F(FirstPlaces, CountAsChosenOnNoScreen) {
    RunSession([](HWND) {
        // Places found by the program must not be marked as known, or they would pass for a
        // person's choice.
        for (int slot = 0; slot < kDialogSlots; ++slot)
            EXPECT_FALSE(IsDialogPlaceKnown(static_cast<DialogPlace>(slot))) << slot;
    });
}

TEST_F(FirstPlaces, WhatUnfoldsAtTheLowerEdgeKeepsItsButtonsOnTheScreen) {
    RunSession([](HWND) {
        const HWND palette = GetControlPalette();
        const HWND fold = GetDlgItem(palette, dialogs::palette::kCollapse);
        // The first click folds the palette, so the height measured next is the folded one.
        test::Click(fold);
        const int height = GetRectHeight(PlaceOf(palette));
        // Puts the lower edge of the folded palette on that of the work area: with a bottom of
        // 1040 and a height of 200 the top is 840. Unfolding downwards from there would leave the
        // screen.
        SetWindowPos(palette, nullptr, 20, WorkArea().bottom - height, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER);
        test::Click(fold);
        EXPECT_GT(GetRectHeight(PlaceOf(palette)), height);
        EXPECT_TRUE(IsInside(PlaceOf(palette), WorkArea()));
    });
}

TEST_F(FirstPlaces, AWindowThatUnfoldsGoesBackToItsPlace) {
    RunSession([](HWND) {
        SetNegativeMode(true);
        const HWND film = FindOwnWindow(dialogs::negative::kDialog);
        ASSERT_TRUE(film);
        const RECT folded = PlaceOf(film);
        const HWND more = GetDlgItem(film, dialogs::negative::kMore);
        test::Click(more);
        EXPECT_TRUE(IsInside(PlaceOf(film), WorkArea()));
        // Unfolding may have moved the window, but that was not the person's doing and must not be
        // recorded as a choice.
        EXPECT_FALSE(IsDialogPlaceKnown(DialogPlace::kNegative));
        test::Click(more);
        // Compares the whole rectangle, so both place and size have to come back.
        EXPECT_EQ(PlaceOf(film), folded);
        SetNegativeMode(false);
    });
}

TEST_F(FirstPlaces, MeasuringPointsLeaveTheToolsFreeHoweverManyThereAre) {
    RunSession([](HWND) {
        // The dialog is opened again after each new point, so its place is checked with one, two,
        // three and four of them.
        for (const int x : {10, 40, 70, 100}) {
            AddFixedPipette(GetPreviewGeometry(), {x, 10});
            OpenFixedPipetteDialog();
            const HWND window = FindOwnWindow(dialogs::pipettes::kDialog);
            ASSERT_TRUE(window);
            EXPECT_FALSE(DoRectsMeet(PlaceOf(window), ToolsPlace()));
            EXPECT_FALSE(DoRectsMeet(PlaceOf(window), PlaceOf(GetControlPalette())));
        }
        ClearFixedPipettes();
        OpenFixedPipetteDialog();
    });
}

TEST_F(FirstPlaces, TheLightTableOpensAsItWasLeft) {
    RunSession([](HWND) {
        const auto open = [] {
            ShowLightTable();
            test::Pump();
            return GetLightTableWindow()->Window();
        };
        const auto size = [](HWND window) {
            return SIZE{GetRectWidth(PlaceOf(window)), GetRectHeight(PlaceOf(window))};
        };
        HWND window = open();
        // No window can be this small, so it stops at its least size, which is measured next.
        ResizeWindow(window, 1, 1);
        const SIZE least = size(window);
        EXPECT_GT(least.cx, 700);
        // A fifth more than the least, such as 864 for 720, so that a remembered size can be told
        // from a table that merely opened at its minimum.
        const SIZE left{least.cx * 6 / 5, least.cy * 6 / 5};
        ResizeWindow(window, left.cx, left.cy);
        // Tells the table that a drag has ended, as resizing by a call doesn't.
        SendMessage(window, WM_EXITSIZEMOVE);
        // The last round matters most: it shows that closing the maximised table didn't overwrite
        // the usual size.
        for (const bool isMaximized : {false, true, false}) {
            SCOPED_TRACE(isMaximized);
            ShowWindow(window, isMaximized ? SW_SHOWMAXIMIZED : SW_RESTORE);
            test::Pump();
            DestroyLightTable();
            // The old handle died with the table, so the next round must work with the new one.
            window = open();
            EXPECT_EQ(IsZoomed(window), isMaximized);
            if (!isMaximized) {
                EXPECT_NEAR(size(window).cx, left.cx, 1);
                EXPECT_NEAR(size(window).cy, left.cy, 1);
            }
        }
    });
}

TEST_F(FirstPlaces, AMaximisedMainWindowKeepsItsUsualSize) {
    const std::string other = CopySample("other.jpg");
    RunSession([&](HWND window) {
        const PreviewView view = CurrentPreviewView();
        // Reads the width from the preference file each time it is called; 0 means that nothing is
        // stored for this view and shape.
        const auto stored = [&view] {
            const std::optional<PreviewSize> size = ReadPreviewSize(gPreferenceFile, view, 3, 2);
            return size ? size->width : 0;
        };
        SaveMainWindowSize(view);
        const int usual = stored();
        EXPECT_GT(usual, 0);
        ShowWindow(window, SW_SHOWMAXIMIZED);
        test::Pump();
        // Opening another picture is the moment when the size of the maximised window could
        // replace the stored one.
        SwitchMode({.path = other});
        EXPECT_EQ(stored(), usual);
    });
}

TEST_F(FirstPlaces, ChosenPlacesStay) {
    const auto moveTo = [](HWND window, POINT place) {
        SetWindowPos(window, nullptr, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    };
    POINT panel{};
    RunSession([&](HWND) {
        const RECT area = WorkArea();
        // Leaves 30 pixels to the right of the panel: in an area that ends at 1920, a panel 400
        // wide starts at 1490.
        panel = {area.right - GetRectWidth(PlaceOf(PictureSettingsWindow())) - 30, 90};
        moveTo(PictureSettingsWindow(), panel);
        // Changing the page rearranges the windows, but a panel that was moved by hand has to
        // stay.
        SelectPaletteTab(PalettePage::kFrame);
        EXPECT_EQ(PlaceOf(PictureSettingsWindow()).left, panel.x);
    });
    RunSession([&](HWND) {
        const RECT place = PlaceOf(PictureSettingsWindow());
        EXPECT_EQ((POINT{place.left, place.top}), panel);
    });
}

}  // namespace
}  // namespace qm
