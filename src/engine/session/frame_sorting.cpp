#include "engine/session/frame_sorting.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

struct Shown {
    FrameList::iterator frame;
    RECT place;
    // Twice the centre, in the order of rows and inside a row.
    int64_t row = 0;
    int64_t column = 0;
};

// Rows are as frames lie: a new one begins where a frame lies more than half of the average height
// below the first of a row.
void SortIntoRows(std::vector<Shown>& frames, double averageHeight) {
    std::ranges::stable_sort(frames, {}, &Shown::row);
    for (auto first = frames.begin(); first != frames.end();) {
        const auto next = std::find_if(first, frames.end(), [&](const Shown& frame) {
            return double(frame.row - first->row) > averageHeight;
        });
        std::ranges::stable_sort(first, next, {}, &Shown::column);
        first = next;
    }
}

}  // namespace

void SortFrames(FrameList& frames, FrameOrder order, const PreviewGeometry& preview) {
    if (frames.size() < 2) return;
    // Of equal frames the later one comes first, as when all change places.
    frames.reverse();
    if (order == FrameOrder::kInverse) return;

    std::vector<Shown> shown;
    double width = 0;
    double height = 0;
    for (auto frame = frames.begin(); frame != frames.end(); ++frame) {
        const RECT place = ImageRectToPreviewRect(preview, frame->frameRect);
        const int64_t x = int64_t{place.left} + place.right;
        const int64_t y = int64_t{place.top} + place.bottom;
        width += double(GetRectWidth(place)) / double(frames.size());
        height += double(GetRectHeight(place)) / double(frames.size());
        Shown& added = shown.emplace_back(Shown{frame, place, y, x});
        if (order == FrameOrder::kRowsFromRight) added.column = -x;
        if (order == FrameOrder::kColumnsFromTop || order == FrameOrder::kColumnsFromBottom) {
            added.row = x;
            added.column = order == FrameOrder::kColumnsFromTop ? y : -y;
        }
    }
    if (order == FrameOrder::kLargestFirst) {
        std::ranges::stable_sort(shown, std::greater<>(), [](const Shown& frame) {
            return int64_t{1} * GetRectWidth(frame.place) * GetRectHeight(frame.place);
        });
    } else {
        const bool areColumns =
            order == FrameOrder::kColumnsFromTop || order == FrameOrder::kColumnsFromBottom;
        SortIntoRows(shown, areColumns ? width : height);
    }
    for (const Shown& next : shown) frames.splice(frames.end(), frames, next.frame);
}

}  // namespace qm
