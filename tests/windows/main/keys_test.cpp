// Which window a key is for, in the real main window: a click brings others to the front.
#include <algorithm>
#include <vector>

#include "dialogs/frame_page.h"
#include "dialogs/light_table.h"
#include "dialogs/negative.h"
#include "dialogs/page_window.h"
#include "engine/frames/frame_source.h"
#include "engine/layout/layout_records.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "platform/test_waiting.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/layout/layout_window.h"
#include "windows/lighttable/light_table.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/main/commands.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/raw/picture_settings.h"

namespace qm {
namespace {

using KeysTest = MainWindowTest;

// The first top-level window with this dialog id is returned, or null when none has it. The film
// test asserts on that before it types into the window.
HWND WindowOf(int dialog) {
    for (const HWND window : TopLevelWindows()) {
        if (GetDialogId(window) == dialog) return window;
    }
    return {};
}

TEST_F(KeysTest, BesideTheNavigatorTheyAreForTheToolThatIsOpen) {
    RunSession([](HWND) {
        // The frame is smaller than the picture, so that a select-all reaching the main window
        // would visibly enlarge it.
        PlaceFrame(CurrentFrame(), {0.2, 0.2, 0.5, 0.5});
        ForgetFrameSnapshots();
        ZoomToCurrentFrame();
        const HWND panel = PictureSettingsWindow();
        // Fired by hand, so that the panel has caught up with the new frame before the tool opens.
        test::FireTimer(panel, kFollowTimer);
        const FrameSettings before = CurrentFrame();
        test::WhenModal([&](HWND tool) {
            // A window procedure is a plain function pointer, so the lambda can capture nothing.
            // The counter and the old procedure are therefore static, and both are set again on
            // entry.
            static int undone;
            static WNDPROC procedure;
            undone = 0;
            procedure = SubclassWindow(
                tool, [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
                    if (message == WM_COMMAND && LOWORD(wParam) == kUndoCommand) ++undone;
                    // The undo command is counted and still passed on. Without this call the tool
                    // would not receive the Cancel that ends it below either.
                    return CallWindowProc(procedure, window, message, wParam, lParam);
                });
            // Opening a modal tool disables other windows for a while; keys are typed once the
            // panel can take them again.
            ASSERT_TRUE(test::PumpUntil([panel] { return IsWindowEnabled(panel); }));
            test::Key(panel, 'A', MK_CONTROL);
            EXPECT_EQ(CurrentFrame().frameRect, before.frameRect) << "cloned pixels would move";
            test::Key(panel, 'Z', MK_CONTROL);
            EXPECT_EQ(undone, 1);
            test::Key(panel, 'Q', MK_CONTROL);
            EXPECT_FALSE(IsMainDialogEnding());
            // Cloning runs modally, so RunCommand below returns when the tool is cancelled.
            SendCommand(tool, IDCANCEL);
        });
        RunCommand(kCloningCommand);
    });
}

TEST_F(KeysTest, BesideTheFilmTheyAreForTheMainWindow) {
    RunSession([](HWND) {
        SetNegativeMode(true);
        test::Pump();
        const HWND film = WindowOf(dialogs::negative::kDialog);
        ASSERT_TRUE(film);
        PlaceFrame(CurrentFrame(), {0.2, 0.2, 0.5, 0.5});
        test::Key(film, 'A', MK_CONTROL);
        // Ctrl+A widens the frame from 0.5 to the whole preview, and Ctrl+Z brings back 0.5, both
        // typed into the film's window.
        EXPECT_NEAR(CurrentFrame().frameRect.width, gFrameSource.preview.imageWidth, 1e-6);
        test::Key(film, 'Z', MK_CONTROL);
        EXPECT_NEAR(CurrentFrame().frameRect.width, 0.5, 1e-6);
        bool isToolOpen = false;
        // Registered before the key is typed, because the key itself opens the modal tool and
        // waits for its end.
        test::WhenModal([&](HWND tool) {
            isToolOpen = true;
            SendCommand(tool, IDCANCEL);
        });
        test::Key(film, '4', MK_CONTROL | MK_ALT);
        EXPECT_TRUE(isToolOpen);
    });
}

// The tab is selected first, so that the frame page is the one shown. The search runs through the
// palette's child windows by control id; the id must belong to a field of that page.
HWND FieldOfFramePage(int field) {
    SelectPaletteTab(PalettePage::kFrame);
    const std::vector<HWND> items = ChildWindows(GetControlPalette());
    return *std::ranges::find(items, field, GetDlgCtrlID);
}

TEST_F(KeysTest, InAFieldOnlyThoseForTextsAreForIt) {
    RunSession([](HWND) {
        PlaceFrame(CurrentFrame(), {0.2, 0.2, 0.5, 0.5});
        const HWND name = FieldOfFramePage(dialogs::frame_page::kName);
        test::Type(name, "first");
        // Ctrl+A selects the text in the field, so "second" replaces "first" instead of following
        // it. Had the main window taken the key, the frame's width would no longer be 0.5.
        test::Key(name, 'A', MK_CONTROL);
        test::Type(name, "second");
        EXPECT_EQ(GetWindowText(name), "second");
        EXPECT_NEAR(CurrentFrame().frameRect.width, 0.5, 1e-6);

        const HWND resolution = FieldOfFramePage(dialogs::frame_page::kResolution);
        test::Key(resolution, 'A', MK_CONTROL);
        test::Type(resolution, "0");
        // Ctrl+J belongs to the main window and opens the jobs, but the field must first give up
        // the 0 that was typed.
        test::Key(resolution, 'J', MK_CONTROL);
        EXPECT_TRUE(GetJobWindow());
        EXPECT_NE(GetWindowText(resolution), "0") << "it is corrected before anything else happens";
    });
    // Quitting needs a session of its own, since nothing else can be tried once the main dialog is
    // ending.
    RunSession([](HWND) {
        test::Key(FieldOfFramePage(dialogs::frame_page::kName), 'Q', MK_CONTROL);
        EXPECT_TRUE(IsMainDialogEnding());
    });
}

// Not for the tabs, whose pages the arrows would turn.
TEST_F(KeysTest, OnTheLightTableTheyAreForThePictures) {
    RunSession([](HWND) {
        ToggleLightTable();
        test::Pump();
        const HWND table = GetLightTableWindow()->Window();
        EXPECT_EQ(GetFocus(), GetDlgItem(table, dialogs::light_table::kOverview));
    });
}

TEST_F(KeysTest, ThePageLayoutHasItsOwn) {
    RunSession([](HWND) {
        bool wasShown = false;
        test::WhenModal([&](HWND) {
            const HWND window = WindowOf(dialogs::page_window::kDialog);
            // Read before F7 switches the templates, as the value to compare with. The window is
            // then cancelled, and the switch must still be found in the preference file.
            wasShown = PageLayout().templatesShown;
            test::Key(GetDlgItem(window, dialogs::page_window::kPage), VK_F7);
            SendCommand(window, IDCANCEL);
        });
        OpenPageLayoutWindow({}, {});
        const auto stored = LoadStoredLayout(gPreferenceFile);
        ASSERT_TRUE(stored);
        EXPECT_NE(stored->templatesShown, wasShown);
    });
}

}  // namespace
}  // namespace qm
