// Shows the picture under the mouse larger, or what its camera noted.
#pragma once

#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/formats/file_thumbnail.h"
#include "engine/lighttable/exif_rows.h"
#include "engine/lighttable/thumbnail_worker.h"
#include "engine/lighttable/zoom_image.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/panes/pane_control.h"

namespace qm {

// As stored.
enum class MagnifierMode { kHalf = 5, kWhole = 6, kFit = 7, kExif = 8 };

class MagnifierPane : public PaneControl {
 public:
    // `described` gets the size of the shown picture as a text, or an empty one.
    MagnifierPane(HWND parent, int item, std::shared_ptr<WindowTasks> tasks,
                  std::function<void(const std::string&)> described);

    MagnifierMode GetMode() const { return m_mode; }
    void SetMode(MagnifierMode mode);
    // `point` counts from the corner of the picture's place. Null: nothing is shown.
    void ShowPicture(const PictureItem* picture, POINT point);
    // The pixels around a place of a large picture, which is given as parts of the turned picture.
    void ShowPart(const ZoomImage& image, Orientation orientation, double x, double y);
    void StopReading() { m_worker.Stop(); }
    // The file has changed.
    void Forget(const std::string& path);

 protected:
    void DrawContent(HDC dc) override;

 private:
    struct Details {
        std::string path;
        std::shared_ptr<const PackedDib> picture;
        std::optional<ImageFileSize> size;
        std::vector<ExifRow> notes;
    };
    const Details* FindDetails(const std::string& path) const;
    void TakeDetails(Details details);
    void Describe() const;
    RECT PlaceOf(SIZE picture, const RECT& content) const;

    MagnifierMode m_mode = MagnifierMode::kFit;
    std::function<void(const std::string&)> m_described;

    std::string m_path;  // empty: none
    std::shared_ptr<const PackedDib> m_thumbnail;
    Orientation m_orientation;
    PackedDib m_part;             // shown in place of all else
    double m_x = 0.5, m_y = 0.5;  // what is looked at, as parts of the upright picture

    std::list<Details> m_details;  // of the last pictures, the newest first
    ThumbnailWorker m_worker;      // ends first
};

}  // namespace qm
