// A session with a picture of 600 x 300 pixels at 300 dpi, one frame on it and the control palette,
// without a display.
#pragma once

#include <gtest/gtest.h>

#include "dialogs/palette.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/session_frames.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/main/palette/palette.h"

namespace qm {

class PaletteSession : public testing::Test {
 protected:
    PaletteSession() {
        OpenPreferenceFile();
        const std::string file = m_home.Folder().File("picture.tif");
        test::WriteTiff(file, test::TestPicture(600, 300, 3, 8));
        BorrowImage(file);
        UpdateFrameSource();
        WritableDefaultFrameSettings() = {};
        InitFrameSettings(WritableDefaultFrameSettings(), FrameDefaults::kPreferences,
                          gGeneralSettings, gFrameSource);
        gFrameList = {gDefaultFrameSettings};
        ForgetFrameSnapshots();
        EXPECT_TRUE(CreateControlPalette());
        SelectPaletteTab(PalettePage::kFrame);
    }
    ~PaletteSession() override {
        CloseControlPalette();
        test::EndSession();
    }

    // On whichever page it is.
    static HWND Item(int id) {
        for (HWND child : ChildWindows(GetControlPalette())) {
            if (GetDlgCtrlID(child) == id && IsWindowVisible(child)) return child;
        }
        return nullptr;
    }
    static std::string Text(int id) { return GetWindowText(Item(id)); }

    // As a page of the palette or, on a large screen its first place, as a window of its own.
    static bool IsDensitometerDocked() {
        return CountTabs(GetControlPalette(), dialogs::palette::kTabs) == 3;
    }
    static void DockDensitometer(bool isDocked) {
        if (IsDensitometerDocked() != isDocked) ToggleDensitometerWindow();
        test::Pump();
        EXPECT_EQ(IsDensitometerDocked(), isDocked);
    }

    // In place of what the field shows.
    static void Type(int id, const char* text) {
        SetFocus(Item(id));
        SendMessage(Item(id), EM_SETSEL, 0, -1);
        if (*text == 0) test::Key(Item(id), VK_DELETE);
        test::Type(Item(id), text);
    }
    // As a person picks an entry, counted from 1.
    static void Choose(int id, int entry) {
        SetFocus(Item(id));
        SendMessage(Item(id), CB_SETCURSEL, static_cast<uintptr_t>(entry - 1));
        SendMessage(GetParent(Item(id)), WM_COMMAND,
                    static_cast<uintptr_t>(MAKELONG(id, CBN_SELCHANGE)), Item(id).Param());
    }

    test::DataHome m_home;
    test::AlertList m_alerts;
};

}  // namespace qm
