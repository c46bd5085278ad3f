// The page of the Picture Settings panel that shows the whole picture while the preview is zoomed,
// with a frame around the part that is seen. The person moves that frame.
#pragma once

#include "dialogs/picture_navigator_page.h"
#include "engine/frames/preview_geometry.h"
#include "engine/preview/overview_picture.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

class NavigatorPage : public DialogPanelBase {
 public:
    explicit NavigatorPage(HWND owner)
        : DialogPanelBase(owner, dialogs::picture_navigator_page::kDialog) {}

    // Reads the picture; false when there is none to show.
    bool Read();
    // After a setting has changed.
    void ShowPicture();
    // After the preview shows another part.
    void ShowView();

 private:
    // Where the picture lies on the item: its geometry begins at the corner.
    struct PicturePlace {
        PreviewGeometry geometry;
        POINT corner;
    };
    bool OnMouse(const MouseInput& mouse) override;
    bool OnSetCursor(HWND control) override;
    PicturePlace Place() const;
    DoublePoint ToImage(POINT onItem) const;
    void DrawView(const DoubleRect& view) const;
    void DragView(POINT pressed);

    OverviewPicture m_picture;
    DoubleRect m_view;  // in inches
};

}  // namespace qm
