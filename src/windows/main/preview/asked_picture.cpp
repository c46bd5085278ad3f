#include "windows/main/preview/asked_picture.h"

#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/source/session_view.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/palette/palette.h"
#include "windows/main/window_titles.h"

namespace qm {

AskedPicture::AskedPicture(const std::string& path) {
    if (!GetMainWindow()) return;
    // The other windows tell of the open picture as long as it has a preview.
    FreePreviewBuffers();
    WritableFrameSource().preview.visible.reset();
    TheSessionView().ImageChanged();
    RECT room{};
    GetClientRect(PreviewItem(), &room);
    m_thumbnail = GetThumbnailForFile(path, {room.right, room.bottom});
    ReplacePreview([this] { Paint(); });
    ShowPalettePages(false);
    ShowWindowTitles(path);
}

AskedPicture::~AskedPicture() {
    if (!GetMainWindow()) return;
    ReplacePreview({});
    ShowPalettePages(true);
    ShowWindowTitles();
}

void AskedPicture::Paint() const {
    FillItem(GetMainWindow(), kPreviewItem, GetSysColor(COLOR_APPWORKSPACE));
    const PackedDib& picture = m_thumbnail.picture;
    if (!picture) return;
    RECT room{};
    GetClientRect(PreviewItem(), &room);
    const DrawingContext dc(PreviewItem());
    DrawThumbnail(dc, picture, room, m_thumbnail.upright);
}

}  // namespace qm
