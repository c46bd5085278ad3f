#include "engine/frames/mask_drawing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "engine/base/geometry/rects.h"
#include "engine/frames/given_numbers.h"

namespace qm {
namespace {

constexpr int kSmallestDrag = 5;  // pixels in one direction
constexpr int kBrushSide = 8;

// The rows of a disc: cells of an 8 x 8 square that are at most 4 away from its point (4, 4).
constexpr std::array<RECT, kBrushSide> kBrushRows{{{4, 0, 5, 1},
                                                   {2, 1, 7, 2},
                                                   {1, 2, 8, 3},
                                                   {1, 3, 8, 4},
                                                   {0, 4, 8, 5},
                                                   {1, 5, 8, 6},
                                                   {1, 6, 8, 7},
                                                   {2, 7, 7, 8}}};

RECT AtOrigin(const RECT& rect) { return {0, 0, GetRectWidth(rect), GetRectHeight(rect)}; }

std::optional<int32_t> NumberNewMask(FourCharCode type) {
    ResourceFile& store = GetMaskStore(type);
    if (type != kMaskType) return FindFreeResourceId(store, type, kLowestRedEyeId, INT32_MAX);
    const int32_t id = ProposeNumber(store, type, 1);
    return RememberNumber(store, type, id) ? std::optional(id) : std::nullopt;
}

}  // namespace

Region PolygonRegionFromPoints(std::span<const POINT> points) {
    if (points.size() < 3) return {};
    return Region::FromPolygon(points, Region::FillRule::kWinding);
}

Region RectangleSelection(POINT from, POINT to) {
    if (std::abs(to.x - from.x) <= kSmallestDrag && std::abs(to.y - from.y) <= kSmallestDrag) {
        return {};
    }
    return Region(RECT{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x),
                       std::max(from.y, to.y)});
}

BrushStroke::BrushStroke(POINT start, const RECT& bounds) : m_last(start), m_bounds(bounds) {
    LineTo(start);
}

void BrushStroke::LineTo(POINT point) {
    const int steps = std::max(std::abs(point.x - m_last.x), std::abs(point.y - m_last.y));
    std::vector<RECT> rects;
    rects.reserve(static_cast<size_t>(steps + 1) * kBrushRows.size());
    for (int step = 0; step <= steps; ++step) {
        const double share = steps == 0 ? 0 : double(step) / steps;
        const int x = m_last.x + static_cast<int>((point.x - m_last.x) * share) - kBrushSide / 2;
        const int y = m_last.y + static_cast<int>((point.y - m_last.y) * share) - kBrushSide / 2;
        for (const RECT& row : kBrushRows) {
            rects.push_back({row.left + x, row.top + y, row.right + x, row.bottom + y});
        }
    }
    m_area |= Region::FromRects(rects) & Region(m_bounds);
    m_last = point;
}

std::optional<std::string> StoreDrawnMask(FourCharCode type, const std::string& name,
                                          const Region& area, const RECT& shownRect,
                                          Orientation orientation, MaskChange change) {
    const auto id = name.empty() ? std::nullopt : FindMaskIdByName(type, name);
    RECT image = AtOrigin(shownRect);
    SelectionMask mask{area, image};
    mask.region.Offset(-shownRect.left, -shownRect.top);
    if (id && change != MaskChange::kReplace) {
        // In the finer pixels of the two, so that a small preview doesn't coarsen the mask.
        if (const auto before = ReadMaskRegion(type, name)) {
            RECT finer = AtOrigin(before->imageRect);
            if (orientation.swapAxes) SwapRectSize(finer);
            if (GetRectWidth(finer) > GetRectWidth(image)) {
                ScaleRegionToRect(mask.region, image, finer);
                mask.imageRect = image = finer;
            }
        }
        Region old = LoadMaskForPreview(type, name, image, orientation).value_or(Region());
        mask.region = change == MaskChange::kAdd ? old | mask.region : old - mask.region;
    }
    mask.region &= Region(image);
    OrientMaskRegion(mask.region, mask.imageRect, InverseOrientation(orientation));

    const auto place = id ? id : NumberNewMask(type);
    if (!place || (name.empty() && type != kRedEyeType)) return {};
    const std::string stored = name.empty() ? NameRedEyes(*place) : name;
    if (!WriteMaskRecord(type, *place, stored, mask)) return {};
    return stored;
}

bool MoveStoredMask(FourCharCode type, const std::string& name, const RECT& shownRect,
                    Orientation orientation, POINT offset) {
    const auto id = FindMaskIdByName(type, name);
    auto mask = ReadMaskRegion(type, name);
    if (!id || !mask) return false;
    // In the pixels of the record, so that a small preview doesn't coarsen the mask.
    RECT moved{offset.x, offset.y, offset.x, offset.y};
    RECT zero{};
    RECT source = AtOrigin(shownRect);
    if (orientation.swapAxes) SwapRectSize(source);
    if (GetRectWidth(source) <= 0 || GetRectHeight(source) <= 0) return false;
    UnmirrorRectInBounds(moved, source, orientation);
    UnmirrorRectInBounds(zero, source, orientation);
    const auto scale = [](int32_t way, int32_t from, int32_t to) {
        return static_cast<int32_t>(std::lround(double(way) * to / from));
    };
    const RECT box = mask->region.Bounds();
    const RECT& image = mask->imageRect;
    const int32_t dx = scale(moved.left - zero.left, GetRectWidth(source), GetRectWidth(image));
    const int32_t dy = scale(moved.top - zero.top, GetRectHeight(source), GetRectHeight(image));
    mask->region.Offset(std::clamp(dx, image.left - box.left,
                                   std::max(image.left - box.left, image.right - box.right)),
                        std::clamp(dy, image.top - box.top,
                                   std::max(image.top - box.top, image.bottom - box.bottom)));
    return WriteMaskRecord(type, *id, name, *mask);
}

}  // namespace qm
