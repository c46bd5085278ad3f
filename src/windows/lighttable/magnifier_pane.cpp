/*
 * Draws either an unscaled part of a large image or a picture of the light table, the latter
 * fitted, enlarged around the mouse or replaced by its Exif rows. `ShowPicture` starts with the
 * thumbnail that the item already has and lets the worker load a larger one; size and Exif rows
 * are read along with it. The result is posted as a task to `TakeDetails`, which keeps it in
 * `m_details` and redraws if that picture is still shown. A part set by `ShowPart` takes
 * precedence in `DrawContent` until `ShowPicture` clears it.
 */
#include "windows/lighttable/magnifier_pane.h"

#include <algorithm>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/number_text.h"
#include "platform/resources.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/lighttable/exif_list.h"

namespace qm {
namespace {

// Both the side asked of the worker and the longest edge that `PlaceOf` gives a picture at full
// size, so the two have to change together.
constexpr int kLargest = 512;  // units
constexpr int kSizeText = 62338, kBytesText = 62339;

// The limits belong to the smaller unit: 1024 is still given in bytes, while 1536 becomes 1.5 KB.
std::string BytesAsText(int64_t bytes) {
    constexpr double kKilo = 1024, kMega = kKilo * kKilo;
    if (bytes <= kKilo) return FillText(LoadString(kBytesText), {std::to_string(bytes)});
    return bytes <= kMega ? FormatDecimal(bytes / kKilo, 2) + " KB"
                          : FormatDecimal(bytes / kMega, 2) + " MB";
}

SIZE UprightSize(SIZE size, Orientation orientation) {
    return orientation.swapAxes ? SIZE{size.cy, size.cx} : size;
}
SIZE UprightSize(const PackedDib& picture, Orientation orientation) {
    return UprightSize(SIZE{GetDibWidth(picture), GetDibHeight(picture)}, orientation);
}

}  // namespace

MagnifierPane::MagnifierPane(HWND parent, int item, std::shared_ptr<WindowTasks> tasks,
                             std::function<void(const std::string&)> described)
    : PaneControl(parent, item, PaneKind::kFileInfo, PaneBorder::kRaised),
      m_described(std::move(described)),
      m_worker(LoadThumbnailOfFile, [this, tasks = std::move(tasks)](
                                        const ThumbnailRequest& request, LoadedThumbnail loaded) {
          auto details = std::make_shared<Details>(Details{request.path, std::move(loaded.picture),
                                                           GetImageFileSize(request.path),
                                                           ReadExifRows(request.path, true)});
          tasks->Post([this, details] { TakeDetails(std::move(*details)); });
      }) {}

// Nothing is loaded again, as the kept details hold what each mode draws.
void MagnifierPane::SetMode(MagnifierMode mode) {
    m_mode = mode;
    Redraw();
}

// `x` and `y` are fractions of the upright picture. With 4000 pixels across, a pane 300 wide and
// `x` 0.5, the part begins at 2000 - 150 = 1850.
void MagnifierPane::ShowPart(const ZoomImage& image, Orientation orientation, double x, double y) {
    const RECT content = GetContentRect();
    const SIZE size = image.Size();
    const SIZE turned = UprightSize(size, orientation);
    const int width = std::min(GetRectWidth(content), turned.cx);
    const int height = std::min(GetRectHeight(content), turned.cy);
    const int left = static_cast<int>(x * turned.cx) - width / 2;
    const int top = static_cast<int>(y * turned.cy) - height / 2;
    RECT part{left, top, left + width, top + height};
    // Near an edge the part is shifted rather than cut: at `x` 0 it would begin at -150 and is
    // moved to 0.
    MoveRectInside(part, {0, 0, turned.cx, turned.cy});
    // Up to here the part is measured in the upright picture, but `CopyPart` reads the unturned
    // image. `DrawContent` turns the copy.
    UnmirrorRectInBounds(part, {0, 0, size.cx, size.cy}, orientation);
    m_part = image.CopyPart(part);
    m_orientation = orientation;
    Redraw();
}

void MagnifierPane::ShowPicture(const PictureItem* picture, POINT point) {
    m_part = {};
    if (!picture) {
        m_path.clear();
        m_thumbnail = nullptr;
        Describe();
        Redraw();
        return;
    }
    const bool isNew = m_path != picture->path;
    m_path = picture->path;
    m_thumbnail = picture->GetThumbnail();
    m_orientation = picture->GetOrientation();
    RECT place = picture->pictureRect;
    place = {0, 0, GetRectWidth(place), GetRectHeight(place)};
    // The fractions refer to the picture itself, not to the margins around it in its cell; a point
    // in a margin is clamped to the nearest edge.
    if (m_thumbnail) place = FitPictureInRect(UprightSize(*m_thumbnail, m_orientation), place);
    m_x = std::clamp(double(point.x - place.left) / std::max(GetRectWidth(place), 1), 0.0, 1.0);
    m_y = std::clamp(double(point.y - place.top) / std::max(GetRectHeight(place), 1), 0.0, 1.0);
    if (isNew) {
        Describe();
        if (!FindDetails(m_path)) {
            m_worker.Want({{.path = m_path, .firstPath = {}, .side = kLargest * Scale()}});
        }
    }
    if (isNew || m_mode == MagnifierMode::kHalf || m_mode == MagnifierMode::kWhole) Redraw();
}

// With the path cleared, the next `ShowPicture` takes the same file for a new one and asks for its
// details again.
void MagnifierPane::Forget(const std::string& path) {
    m_details.remove_if([&](const Details& details) { return details.path == path; });
    if (path == m_path) m_path.clear();
}

const MagnifierPane::Details* MagnifierPane::FindDetails(const std::string& path) const {
    const auto found = std::ranges::find(m_details, path, &Details::path);
    return found == m_details.end() ? nullptr : &*found;
}

void MagnifierPane::TakeDetails(Details details) {
    constexpr size_t kKept = 16;
    // Has to be found out before `details` is moved from. Results for a picture that was left
    // meanwhile are kept for its return.
    const bool isShown = details.path == m_path;
    m_details.push_front(std::move(details));
    if (m_details.size() > kKept) m_details.pop_back();
    if (!isShown) return;
    Describe();
    Redraw();
}

// Sends an empty text while the details are still to come or the size couldn't be read.
void MagnifierPane::Describe() const {
    const Details* const details = FindDetails(m_path);
    if (!details || !details->size) return m_described("");
    const SIZE pixels = UprightSize(details->size->pixels, m_orientation);
    m_described(FillText(
        LoadString(kSizeText),
        {std::to_string(pixels.cx), std::to_string(pixels.cy), BytesAsText(details->size->bytes)}));
}

// Larger than the pane where the mouse says which part is seen.
RECT MagnifierPane::PlaceOf(SIZE picture, const RECT& content) const {
    if (m_mode == MagnifierMode::kFit) return FitPictureInRect(picture, content);
    const int edge = (m_mode == MagnifierMode::kHalf ? kLargest / 2 : kLargest) * Scale();
    const int longest = std::max({picture.cx, picture.cy, 1});
    const auto place = [edge, longest](int length, int from, int to, double part) {
        const int size = std::max(length * edge / longest, 1), room = to - from;
        // A larger picture is shifted to bring the mouse's point to the middle, without baring an
        // edge. With size 512 and room 300, part 0.5 starts at 150 - 256 = -106; part 1 would give
        // -362 and stops at -212.
        const int start =
            size <= room ? (room - size) / 2
                         : std::clamp(room / 2 - static_cast<int>(part * size), room - size, 0);
        return std::pair(from + start, from + start + size);
    };
    const auto [left, right] = place(picture.cx, content.left, content.right, m_x);
    const auto [top, bottom] = place(picture.cy, content.top, content.bottom, m_y);
    return {left, top, right, bottom};
}

void MagnifierPane::DrawContent(HDC dc) {
    if (m_part) {
        const SIZE size = UprightSize(m_part, m_orientation);
        RECT place{0, 0, size.cx, size.cy};
        CenterRectOn(place, GetContentRect());
        DrawOrientedDib(dc, m_part, GetDibRect(m_part), place, m_orientation);
        return;
    }
    if (m_path.empty()) return;
    const Details* const details = FindDetails(m_path);
    if (m_mode == MagnifierMode::kExif) {
        if (details) DrawExifRows(dc, details->notes, GetContentRect(), Item());
        return;
    }
    // The smaller thumbnail stands in until the larger one arrives, and also if that couldn't be
    // loaded.
    const auto& picture = details && details->picture ? details->picture : m_thumbnail;
    if (!picture) return;
    const RECT place = PlaceOf(UprightSize(*picture, m_orientation), GetContentRect());
    DrawThumbnail(dc, *picture, place, m_orientation);
}

}  // namespace qm
