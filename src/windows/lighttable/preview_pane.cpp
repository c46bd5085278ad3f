#include "windows/lighttable/preview_pane.h"

#include <algorithm>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "windows/kit/drawing/draw_dib.h"

namespace qm {

PreviewPane::PreviewPane(HWND parent, int item, const std::shared_ptr<WindowTasks>& tasks,
                         MagnifierPane& magnifier, Loaded loaded)
    : PaneControl(parent, item, PaneKind::kPreview, PaneBorder::kRaised),
      m_magnifier(magnifier),
      m_loader(tasks,
               [this, loaded = std::move(loaded)] {
                   if (!m_loader.Get(m_path)) return;
                   Redraw();
                   loaded(m_path);
               }),
      m_worker(FetchThumbnail,
               [this, tasks](const ThumbnailRequest& request, const LoadedThumbnail& loaded) {
                   tasks->Post([this, path = request.path, picture = loaded.picture] {
                       if (path != m_path || !picture) return;
                       m_thumbnail = picture;
                       Redraw();
                   });
               }) {}

void PreviewPane::ShowPicture(const PictureItem* picture) {
    constexpr int kSide = 512;
    const std::string path = picture ? picture->path : "";
    const Orientation orientation = picture ? picture->GetOrientation() : Orientation();
    if (picture) m_loader.Load(path);  // the reading may have been stopped
    if (path == m_path && orientation == m_orientation) return;
    const bool isNew = path != m_path;
    m_path = path;
    m_orientation = orientation;
    m_fitted = {};
    if (isNew) {
        m_thumbnail = picture ? picture->GetThumbnail() : nullptr;
        if (picture) {
            m_worker.Want({{.path = path, .firstPath = {}, .side = kSide * Scale()}});
        } else {
            m_loader.Stop();
        }
    }
    Redraw();
}

void PreviewPane::Forget(const std::string& path) {
    if (path == m_path) ShowPicture(nullptr);
}

void PreviewPane::SetBackground(COLORREF color) {
    m_background = color;
    Redraw();
}

RECT PreviewPane::PictureRect() const {
    const std::shared_ptr<const ZoomImage> image = m_loader.Get(m_path);
    SIZE size = image         ? image->Size()
                : m_thumbnail ? SIZE{GetDibWidth(*m_thumbnail), GetDibHeight(*m_thumbnail)}
                              : SIZE{1, 1};
    if (m_orientation.swapAxes) std::swap(size.cx, size.cy);
    constexpr int kMargin = 6;
    RECT room = GetContentRect();
    ShrinkRect(room, kMargin * Scale(), kMargin * Scale());
    room.right = std::max(room.right, room.left + 1);
    room.bottom = std::max(room.bottom, room.top + 1);
    return FitPictureInRect(size, room);
}

void PreviewPane::DrawContent(HDC dc) {
    if (m_path.empty()) return;
    const RECT place = PictureRect();
    SIZE size{GetRectWidth(place), GetRectHeight(place)};
    if (m_orientation.swapAxes) std::swap(size.cx, size.cy);
    if (const std::shared_ptr<const ZoomImage> image = m_loader.Get(m_path)) {
        if (!m_fitted || GetDibWidth(m_fitted) != size.cx) m_fitted = image->CopyReduced(size);
    }
    if (m_fitted) {
        DrawOrientedDib(dc, m_fitted, GetDibRect(m_fitted), place, m_orientation);
    } else if (m_thumbnail) {
        DrawThumbnail(dc, *m_thumbnail, place, m_orientation);
    }
}

void PreviewPane::ShowLoupe(POINT onItem) const {
    const RECT place = PictureRect();
    const std::shared_ptr<const ZoomImage> image = m_loader.Get(m_path);
    if (!image || onItem.x < place.left || onItem.x >= place.right || onItem.y < place.top ||
        onItem.y >= place.bottom) {
        m_magnifier.ShowPicture(nullptr, {});
        return;
    }
    m_magnifier.ShowPart(*image, m_orientation, double(onItem.x - place.left) / GetRectWidth(place),
                         double(onItem.y - place.top) / GetRectHeight(place));
}

bool PreviewPane::OnMouseMove(POINT point) {
    MapWindowPoints(GetParentWindow(), Item(), &point, 1);
    ShowLoupe(point);
    return false;
}

}  // namespace qm
