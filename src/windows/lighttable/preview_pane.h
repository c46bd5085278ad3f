// Shows the selected picture large, in place of the overview or of the album. The magnifier then
// shows its pixels under the mouse.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/lighttable/thumbnail_worker.h"
#include "windows/kit/panes/pane_control.h"
#include "windows/lighttable/magnifier_pane.h"
#include "windows/lighttable/zoom_loader.h"

namespace qm {

class PreviewPane : public PaneControl {
 public:
    // The picture is there at its full size.
    using Loaded = std::function<void(const std::string& path)>;
    PreviewPane(HWND parent, int item, const std::shared_ptr<WindowTasks>& tasks,
                MagnifierPane& magnifier, Loaded loaded);

    // Null: none.
    void ShowPicture(const PictureItem* picture);
    const std::string& Path() const { return m_path; }
    // Its file has changed or is gone.
    void Forget(const std::string& path);
    void SetBackground(COLORREF color);
    // Of the picture that is being read, 0 to 100; -1 when there is none.
    int GetPercent() const { return m_loader.GetPercent(); }
    void StopReading() { m_loader.Stop(); }

 protected:
    void DrawContent(HDC dc) override;
    std::optional<COLORREF> BackgroundColor() const override { return m_background; }
    bool OnMouseMove(POINT point) override;
    void OnMouseLeave() override { m_magnifier.ShowPicture(nullptr, {}); }
    void OnSized() override { m_fitted = {}; }

 private:
    RECT PictureRect() const;  // in the item
    void ShowLoupe(POINT onItem) const;

    MagnifierPane& m_magnifier;
    COLORREF m_background = RGB(255, 255, 255);
    std::string m_path;
    Orientation m_orientation;
    std::shared_ptr<const PackedDib> m_thumbnail;
    PackedDib m_fitted;  // from the picture itself, once that is there
    ZoomLoader m_loader;
    ThumbnailWorker m_worker;
};

}  // namespace qm
