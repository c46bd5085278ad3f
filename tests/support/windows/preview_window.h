// A session with an open picture and a main window that shows its preview, for tests of tools that
// work on it.
#pragma once

#include <gtest/gtest.h>

#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"

namespace qm::test {

// The preview has a pixel for each of the picture, whose single frame covers it.
class PreviewWindow {
 public:
    // InstallSessionView gets the address of m_view, which is declared before m_oldView and so is
    // already constructed here.
    explicit PreviewWindow(const TestPicture& picture, int resolution = 300)
        : m_oldView(InstallSessionView(&m_view)) {
        OpenPreferenceFile();
        const std::string path = m_home.Folder().File("picture.tif");
        WriteTiff(path, picture, resolution);
        EXPECT_TRUE(SourceOpenImage(path));
        SetPreviewSize({picture.width, picture.height});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        // Both rectangles cover the whole preview, so the frame cuts nothing off.
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {
            0, 0, gFrameSource.preview.imageWidth, gFrameSource.preview.imageHeight};
        EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
        m_window = CreateDialogParam(AddTemplate("dialog 90900 \"Preview\"\n  picture 1047 8x8\n"),
                                     nullptr, nullptr);
        SetPreviewWindow(m_window);
        // The window is 20 larger than the picture each way and the item starts at 10, 10. The
        // item leaves its 8x8 of the template for the picture's size, so that a point in it is the
        // same point of the picture.
        MoveWindow(m_window, 0, 0, picture.width + 20, picture.height + 20);
        MoveWindow(PreviewItem(), 10, 10, picture.width, picture.height);
        ShowWindow(m_window, SW_SHOW);
        // Draws once by hand, so that ColorAt() finds the picture before a change is reported.
        DrawDib(PreviewDisplay(), PreviewItem(), 0);
    }
    ~PreviewWindow() {
        // The preview lets go of the window before it is destroyed. The old view comes back last,
        // while m_view still exists: members go only after this body.
        SetPreviewWindow(nullptr);
        DestroyWindow(m_window);
        test::EndSession();
        ResetMasterTone();
        InstallSessionView(m_oldView);
    }
    PreviewWindow(const PreviewWindow&) = delete;
    PreviewWindow& operator=(const PreviewWindow&) = delete;

    HWND Window() const { return m_window; }
    // The point counts from the corner of the preview item, not of the window.
    COLORREF ColorAt(POINT point) const { return PixelOf(PreviewItem(), point); }

 private:
    // Puts only the reported area on the screen again, as pixels outside it keep what was drawn
    // before.
    struct View : SessionView {
        void PreviewChanged(const RECT& area) override {
            DrawDibRect(PreviewDisplay(), PreviewItem(), 0, area);
        }
    };
    DataHome m_home;
    View m_view;
    SessionView* m_oldView;
    HWND m_window;
};

}  // namespace qm::test
