#include "engine/layout/page_layout.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace qm {
namespace {

constexpr double kFarthest = 10'000;  // mm, of guides and the grid
// A wide panorama at a low resolution is that large.
constexpr double kLargestFrame = 1'000'000;  // mm

bool IsPlace(const DoubleRect& rect) {
    const auto isNear = [](double value) { return std::abs(value) <= kLargestFrame; };
    return isNear(rect.x) && isNear(rect.y) && isNear(rect.width) && isNear(rect.height) &&
           rect.width > 0 && rect.height > 0;
}

auto Find(auto& frames, uint32_t layerNumber) {
    return layerNumber == 0 ? frames.end()
                            : std::ranges::find(frames, layerNumber, &LayoutFrame::layerNumber);
}

uint32_t NextLayerNumber(const PageLayout& layout) {
    if (layout.frames.empty()) return 1;
    const auto [smallest, largest] =
        std::ranges::minmax_element(layout.frames, {}, &LayoutFrame::layerNumber);
    return smallest->layerNumber > 1 ? smallest->layerNumber - 1 : largest->layerNumber + 1;
}

}  // namespace

void KeepTemplatesUnderPictures(PageLayout& layout) {
    std::vector<uint32_t> pictures;
    for (const LayoutFrame& frame : layout.frames) {
        if (!frame.IsSlot() && frame.linkedLayer != 0) pictures.push_back(frame.layerNumber);
    }
    for (const uint32_t number : pictures) {
        const auto picture = Find(layout.frames, number);
        const auto slot = Find(layout.frames, picture->linkedLayer);
        if (slot == layout.frames.end()) continue;
        if (slot < picture)
            std::rotate(slot, slot + 1, picture);
        else
            std::rotate(picture, slot, slot + 1);
    }
}

LayoutFrame* PageLayout::FindFrame(uint32_t layerNumber) {
    const auto frame = Find(frames, layerNumber);
    return frame == frames.end() ? nullptr : &*frame;
}

const LayoutFrame* PageLayout::FindFrame(uint32_t layerNumber) const {
    const auto frame = Find(frames, layerNumber);
    return frame == frames.end() ? nullptr : &*frame;
}

LayoutFrame* PageLayout::LinkedFrameOf(const LayoutFrame& frame) {
    return FindFrame(frame.linkedLayer);
}

const LayoutFrame* PageLayout::LinkedFrameOf(const LayoutFrame& frame) const {
    return FindFrame(frame.linkedLayer);
}

void MakeSound(PageLayout& layout) {
    layout.pageCount = std::clamp(layout.pageCount, 1, kMaxPages);
    layout.currentPage = std::clamp(layout.currentPage, 1, layout.pageCount);
    const auto isOnPage = [&](const auto& item) {
        return item.page >= 1 && item.page <= layout.pageCount;
    };

    std::vector<LayoutFrame> frames;
    std::set<uint32_t> numbers = {0};
    std::vector<size_t> counts(static_cast<size_t>(layout.pageCount) + 1);
    bool isNumbered = true;
    for (LayoutFrame& frame : std::exchange(layout.frames, {})) {
        if (!isOnPage(frame) || !IsPlace(frame.pageRectMm) ||
            ++counts[frame.page] > kMaxFramesOnPage)
            continue;
        // Nobody can be linked to a frame without a number of its own.
        if (!numbers.insert(frame.layerNumber).second) {
            frame.layerNumber = frame.linkedLayer = 0;
            isNumbered = false;
        }
        frame.angle = NormalizeAngle(frame.angle);
        frame.pictureRectMm = frame.IsPicture() && IsPlace(frame.pictureRectMm)
                                  ? Cover(frame.pictureRectMm, frame.pageRectMm)
                                  : frame.pageRectMm;
        frames.push_back(std::move(frame));
    }
    layout.frames = std::move(frames);
    for (LayoutFrame& frame : layout.frames) {
        const LayoutFrame* const partner = layout.LinkedFrameOf(frame);
        if (!partner || partner->linkedLayer != frame.layerNumber ||
            partner->IsSlot() == frame.IsSlot() || partner->page != frame.page)
            frame.linkedLayer = 0;
    }
    if (!isNumbered) RenumberLayers(layout);

    std::erase_if(layout.guides, [&](const PageGuide& guide) {
        return !isOnPage(guide) || !(std::abs(guide.position) <= kFarthest);
    });
    GridSettings& grid = layout.grid;
    const auto isLength = [](double value) { return std::abs(value) <= kFarthest; };
    if ((grid.mode != GridSpacing::kDistance && grid.mode != GridSpacing::kPointsPerUnit) ||
        grid.unit < LayoutUnit::kMm || grid.unit > LayoutUnit::kInch || !isLength(grid.offsetX) ||
        !isLength(grid.offsetY) || !isLength(grid.spacingX) || !isLength(grid.spacingY))
        grid = {};
}

void RenumberLayers(PageLayout& layout) {
    std::vector<uint32_t> links;
    for (const LayoutFrame& frame : layout.frames) {
        const auto linked = Find(layout.frames, frame.linkedLayer);
        links.push_back(linked == layout.frames.end()
                            ? 0
                            : static_cast<uint32_t>(linked - layout.frames.begin()) + 1);
    }
    for (size_t i = 0; i < layout.frames.size(); ++i) {
        layout.frames[i].layerNumber = static_cast<uint32_t>(i) + 1;
        layout.frames[i].linkedLayer = links[i];
    }
}

uint32_t AppendFrame(PageLayout& layout, LayoutFrame frame) {
    if (frame.layerNumber == 0 || layout.FindFrame(frame.layerNumber)) {
        if (NextLayerNumber(layout) == 0) RenumberLayers(layout);
        frame.layerNumber = NextLayerNumber(layout);
    }
    const uint32_t number = frame.layerNumber;
    layout.frames.push_back(std::move(frame));
    KeepTemplatesUnderPictures(layout);
    return number;
}

uint32_t DuplicateFrameToPage(PageLayout& layout, uint32_t number, int page) {
    const auto duplicate = [&](const LayoutFrame& frame) {
        LayoutFrame copy = frame;
        copy.layerNumber = 0;
        copy.linkedLayer = 0;
        copy.isSelected = false;
        copy.page = page;
        return AppendFrame(layout, std::move(copy));
    };
    const LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return 0;
    const uint32_t picture = frame->IsSlot() ? frame->linkedLayer : 0;
    const uint32_t copy = duplicate(*frame);
    if (const LayoutFrame* const partner = layout.FindFrame(picture)) {
        LinkFrames(layout, duplicate(*partner), copy);
    }
    return copy;
}

void RemoveFrame(PageLayout& layout, uint32_t number) {
    UnlinkFrame(layout, number);
    std::erase_if(layout.frames,
                  [&](const LayoutFrame& frame) { return frame.layerNumber == number; });
}

void LinkFrames(PageLayout& layout, uint32_t pictureNumber, uint32_t slotNumber) {
    UnlinkFrame(layout, pictureNumber);
    UnlinkFrame(layout, slotNumber);
    LayoutFrame* const picture = layout.FindFrame(pictureNumber);
    LayoutFrame* const slot = layout.FindFrame(slotNumber);
    if (!picture || !slot) return;
    picture->linkedLayer = slotNumber;
    slot->linkedLayer = pictureNumber;
    picture->borders = slot->borders;
    KeepTemplatesUnderPictures(layout);
}

void UnlinkFrame(PageLayout& layout, uint32_t number) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return;
    if (LayoutFrame* const partner = layout.LinkedFrameOf(*frame)) partner->linkedLayer = 0;
    frame->linkedLayer = 0;
}

void OffsetWithPartner(PageLayout& layout, uint32_t number, double dx, double dy) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return;
    Offset(*frame, dx, dy);
    if (LayoutFrame* const partner = layout.LinkedFrameOf(*frame)) Offset(*partner, dx, dy);
}

void SetRectWithPartner(PageLayout& layout, uint32_t number, const DoubleRect& rect) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return;
    const DoubleRect old = frame->pageRectMm;
    SetFrameRect(*frame, rect);
    LayoutFrame* const partner = layout.LinkedFrameOf(*frame);
    if (!partner || old.width <= 0 || old.height <= 0) return;
    const double scaleX = rect.width / old.width;
    const double scaleY = rect.height / old.height;
    const DoubleRect& place = partner->pageRectMm;
    SetFrameRect(*partner,
                 {rect.x + (place.x - old.x) * scaleX, rect.y + (place.y - old.y) * scaleY,
                  place.width * scaleX, place.height * scaleY});
}

void InsertPage(PageLayout& layout, int after) {
    ++layout.pageCount;
    const auto shift = [&](auto& item) {
        if (item.page > after) ++item.page;
    };
    std::ranges::for_each(layout.frames, shift);
    std::ranges::for_each(layout.guides, shift);
}

void DeletePage(PageLayout& layout, int page) {
    for (const LayoutFrame& frame : std::vector(layout.frames)) {
        if (frame.page == page) RemoveFrame(layout, frame.layerNumber);
    }
    std::erase_if(layout.guides, [&](const PageGuide& guide) { return guide.page == page; });
    const auto shift = [&](auto& item) {
        if (item.page > page) --item.page;
    };
    std::ranges::for_each(layout.frames, shift);
    std::ranges::for_each(layout.guides, shift);
    layout.pageCount = std::max(1, layout.pageCount - 1);
    layout.currentPage = std::min(layout.currentPage, layout.pageCount);
}

}  // namespace qm
