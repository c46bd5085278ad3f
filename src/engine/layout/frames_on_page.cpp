#include "engine/layout/frames_on_page.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

constexpr double kRowsOfPaper = 40;  // places within one of them count as side by side

// The place in the stack of the next frame of the page in one direction, or of `from` itself.
size_t NeighbourInStack(const PageLayout& layout, size_t from, int step) {
    for (size_t i = from + static_cast<size_t>(step); i < layout.frames.size();
         i += static_cast<size_t>(step)) {
        if (layout.frames[i].page == layout.frames[from].page && !layout.frames[i].IsSlot())
            return i;
    }
    return from;
}

void ForSelected(PageLayout& layout, int page, auto action) {
    for (const uint32_t number : SelectedOnPage(layout, page)) {
        if (LayoutFrame* const frame = layout.FindFrame(number)) action(*frame);
    }
}

// A picture in a place and the place itself may both be selected; they move once.
bool MovesWithPartner(const PageLayout& layout, const LayoutFrame& frame) {
    const LayoutFrame* const partner = layout.LinkedFrameOf(frame);
    return frame.IsSlot() && partner && partner->isSelected;
}

double AspectOf(const LayoutFrame& frame) {
    if (frame.pictureSize.cx > 0 && frame.pictureSize.cy > 0)
        return static_cast<double>(frame.pictureSize.cx) / frame.pictureSize.cy;
    const DoubleRect& picture = frame.pictureRectMm;
    return picture.height > 0 ? picture.width / picture.height : 1;
}

// What is seen stays where it is.
void TurnAxes(LayoutFrame& frame, int quarterTurns) {
    frame.angle = NormalizeAngle(frame.angle + 90 * quarterTurns);
    const DoublePoint old = GetRectCenter(frame.pictureRectMm);
    const DoublePoint now = TurnAbout(old, GetRectCenter(frame.pageRectMm), -90 * quarterTurns);
    frame.pictureRectMm.x += now.x - old.x;
    frame.pictureRectMm.y += now.y - old.y;
    if (quarterTurns % 2 == 0) return;
    frame.pageRectMm = SwapSides(frame.pageRectMm);
    frame.pictureRectMm = SwapSides(frame.pictureRectMm);
    std::swap(frame.pictureSize.cx, frame.pictureSize.cy);
    std::swap(frame.isMirroredH, frame.isMirroredV);
}

bool IsOfKind(const LayoutFrame& frame, FrameKind kind) {
    switch (kind) {
        case FrameKind::kAll:
            return true;
        case FrameKind::kContent:
            return !frame.IsSlot();
        case FrameKind::kPictures:
            return frame.IsPicture();
        case FrameKind::kTexts:
            return frame.isTextFrame;
        case FrameKind::kSlots:
            return frame.IsSlot();
        case FrameKind::kFreeSlots:
            return frame.IsSlot() && frame.linkedLayer == 0;
    }
    return false;
}

}  // namespace

std::vector<uint32_t> FramesOnPage(const PageLayout& layout, int page, FrameKind kind) {
    std::vector<uint32_t> numbers;
    for (const LayoutFrame& frame : layout.frames) {
        if (frame.page == page && IsOfKind(frame, kind)) numbers.push_back(frame.layerNumber);
    }
    return numbers;
}

std::vector<uint32_t> SelectedOnPage(const PageLayout& layout, int page, FrameKind kind) {
    std::vector<uint32_t> numbers = FramesOnPage(layout, page, kind);
    std::erase_if(numbers, [&](uint32_t n) { return !layout.FindFrame(n)->isSelected; });
    return numbers;
}

std::vector<uint32_t> SlotsInReadingOrder(const PageLayout& layout, int page, double paperHeight,
                                          FrameKind kind) {
    std::vector<uint32_t> slots = FramesOnPage(layout, page, kind);
    const double factor = std::trunc(paperHeight / kRowsOfPaper);
    std::ranges::stable_sort(slots, {}, [&](uint32_t number) {
        const LayoutFrame& slot = *layout.FindFrame(number);
        const DoubleRect seen = BoundsOfTurned(slot.pageRectMm, slot.angle);
        return seen.y * factor + seen.x;
    });
    return slots;
}

uint32_t FirstFreeSlot(const PageLayout& layout, int page, double paperHeight) {
    const auto slots = SlotsInReadingOrder(layout, page, paperHeight, FrameKind::kFreeSlots);
    for (const uint32_t slot : slots) {
        if (layout.FindFrame(slot)->isSelected) return slot;
    }
    return slots.empty() ? 0 : slots.front();
}

void SelectAllOnPage(PageLayout& layout, int page) {
    for (LayoutFrame& frame : layout.frames) {
        if (frame.page == page) frame.isSelected = true;
    }
}

void UnselectAll(PageLayout& layout) {
    for (LayoutFrame& frame : layout.frames) frame.isSelected = false;
}

void DeleteSelectedOnPage(PageLayout& layout, int page) {
    for (const uint32_t frame : SelectedOnPage(layout, page)) RemoveFrame(layout, frame);
}

void DeleteAllOnPage(PageLayout& layout, int page) {
    for (const uint32_t frame : FramesOnPage(layout, page)) RemoveFrame(layout, frame);
}

void DeleteTemplateFrames(PageLayout& layout, int page) {
    for (const uint32_t number : FramesOnPage(layout, page)) {
        if (layout.FindFrame(number)->isTemplateFrame) RemoveFrame(layout, number);
    }
}

void MoveInStack(PageLayout& layout, uint32_t number, StackMove move) {
    const LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return;
    const int step = move == StackMove::kForward || move == StackMove::kToFront ? 1 : -1;
    const bool repeats = move == StackMove::kToFront || move == StackMove::kToBack;
    auto at = static_cast<size_t>(frame - layout.frames.data());
    do {
        const size_t next = NeighbourInStack(layout, at, step);
        if (next == at) break;
        std::swap(layout.frames[at], layout.frames[next]);
        at = next;
    } while (repeats);
    KeepTemplatesUnderPictures(layout);
}

void CentreSelectedFrames(PageLayout& layout, int page, const DoubleRect& printable) {
    const DoublePoint center = GetRectCenter(printable);
    ForSelected(layout, page, [&](LayoutFrame& frame) {
        if (MovesWithPartner(layout, frame)) return;
        const DoublePoint old = GetRectCenter(frame.pageRectMm);
        OffsetWithPartner(layout, frame.layerNumber, center.x - old.x, center.y - old.y);
    });
}

void FitSelectedFrames(PageLayout& layout, int page, const DoubleRect& printable) {
    constexpr double kLeast = 0.01;  // mm
    ForSelected(layout, page, [&](LayoutFrame& frame) {
        if (MovesWithPartner(layout, frame)) return;
        const DoubleRect& rect = frame.pageRectMm;
        const DoubleRect seen = BoundsOfTurned(rect, frame.angle);
        if (seen.width <= kLeast || seen.height <= kLeast) return;
        const double scale = std::min(printable.width / seen.width, printable.height / seen.height);
        SetRectWithPartner(layout, frame.layerNumber,
                           CenterOn({0, 0, rect.width * scale, rect.height * scale}, printable));
    });
}

void ToggleCroppingMode(PageLayout& layout, int page) {
    ForSelected(layout, page, [](LayoutFrame& frame) { frame.croppingMode = !frame.croppingMode; });
}

void NudgeSelectedFrames(PageLayout& layout, int page, double dx, double dy) {
    ForSelected(layout, page, [&](LayoutFrame& frame) {
        if (!MovesWithPartner(layout, frame)) OffsetWithPartner(layout, frame.layerNumber, dx, dy);
    });
}

void TurnSelectedFrames(PageLayout& layout, int page, int quarterTurns, bool mirrorH, bool mirrorV,
                        const SlotFitting& fitting, bool turnsSlots) {
    for (const uint32_t number : SelectedOnPage(layout, page)) {
        LayoutFrame& frame = *layout.FindFrame(number);
        LayoutFrame* const partner = layout.LinkedFrameOf(frame);
        if (frame.IsSlot() && partner) continue;
        // People mirror what they see, also in a frame that lies on its side.
        const bool isOnSide = std::lround(frame.angle / 90) % 2 != 0;
        Turn(frame, quarterTurns, isOnSide ? mirrorV : mirrorH, isOnSide ? mirrorH : mirrorV);
        if (!partner || quarterTurns % 2 == 0) continue;
        if (turnsSlots)
            partner->angle = frame.angle;
        else
            ReplaceFramePicture(layout, partner->layerNumber, number,
                                {.rotatesToFit = false, .cropsToFill = fitting.cropsToFill});
    }
}

bool ReplaceFramePicture(PageLayout& layout, uint32_t slotNumber, uint32_t pictureNumber,
                         const SlotFitting& fitting) {
    LayoutFrame* const slot = layout.FindFrame(slotNumber);
    LayoutFrame* const picture = layout.FindFrame(pictureNumber);
    if (!slot || !slot->IsSlot() || !picture || !picture->IsPicture()) return false;
    // The picture lies straight in its place, turned as near as possible to how it stood, so that
    // nobody hangs upside down.
    int quarters = static_cast<int>(std::lround((picture->angle - slot->angle) / 90));
    const DoubleRect place = quarters % 2 ? SwapSides(slot->pageRectMm) : slot->pageRectMm;
    if (fitting.rotatesToFit && !SameOrientation(picture->pictureRectMm, place)) ++quarters;
    // Both have the same axes from now on. The place looks as before.
    if (quarters % 2) slot->pageRectMm = slot->pictureRectMm = SwapSides(slot->pageRectMm);
    slot->angle = picture->angle = NormalizeAngle(slot->angle + quarters * 90);
    if (fitting.cropsToFill) {
        picture->pageRectMm = slot->pageRectMm;
        picture->pictureRectMm = ExtendRectToAspect(slot->pageRectMm, AspectOf(*picture));
    } else {
        picture->pageRectMm = picture->pictureRectMm =
            FitInto(picture->pictureRectMm, slot->pageRectMm);
    }
    picture->page = slot->page;
    LinkFrames(layout, pictureNumber, slotNumber);
    return true;
}

bool TakePictureSize(PageLayout& layout, uint32_t picture, SIZE pixels) {
    constexpr double kSameShape = 0.01;  // a smaller copy has rounded sides
    LayoutFrame* const frame = layout.FindFrame(picture);
    if (!frame || !frame->IsPicture() || pixels.cx <= 0 || pixels.cy <= 0) return false;
    const auto isSame = [](double ratio) { return std::abs(ratio - 1) < kSameShape; };
    const double before = AspectOf(*frame);
    frame->pictureSize = pixels;
    const double now = AspectOf(*frame);
    const DoubleRect& old = frame->pictureRectMm;
    if (isSame(now / before) || old.width <= 0 || old.height <= 0) return false;
    const double shown = old.width / old.height;
    if (isSame(now / shown)) return false;       // only the noted size was another one
    const double aspect = shown * now / before;  // a person may have stretched it
    if (old != frame->pageRectMm || frame->croppingMode) {
        frame->pictureRectMm = ExtendRectToAspect(frame->pageRectMm, aspect);
    } else {
        const LayoutFrame* const slot = layout.LinkedFrameOf(*frame);
        frame->pageRectMm = frame->pictureRectMm =
            FitInto({0, 0, aspect, 1}, slot ? slot->pageRectMm : frame->pageRectMm);
    }
    return true;
}

bool TakeUprightTurns(PageLayout& layout, uint32_t picture, int uprightTurns) {
    LayoutFrame* const frame = layout.FindFrame(picture);
    if (!frame || !frame->IsPicture() || frame->uprightTurns == uprightTurns) return false;
    const int change = uprightTurns - std::exchange(frame->uprightTurns, uprightTurns);
    TurnAxes(*frame, change);
    if (LayoutFrame* const slot = layout.LinkedFrameOf(*frame)) TurnAxes(*slot, change);
    return true;
}

void SnapToNextLine(PageLayout& layout, int page, const LayoutPaper& paper, Direction direction,
                    double leastGridDistance) {
    const bool isHorizontalMove = direction == Direction::kLeft || direction == Direction::kRight;
    const bool isForward = direction == Direction::kRight || direction == Direction::kDown;
    const DoubleRect& area = paper.printable;
    std::vector<double> lines = isHorizontalMove ? std::vector{area.x, area.x + area.width}
                                                 : std::vector{area.y, area.y + area.height};
    if (layout.guidesShown) {
        for (const PageGuide& guide : layout.guides) {
            if (guide.page == page && guide.isHorizontal != isHorizontalMove)
                lines.push_back(guide.position);
        }
    }
    if (layout.grid.isShown) {
        const GridLines grid = GetGridLines(layout.grid, area, leastGridDistance);
        const std::vector<double>& dots = isHorizontalMove ? grid.x : grid.y;
        lines.insert(lines.end(), dots.begin(), dots.end());
    }
    ForSelected(layout, page, [&](LayoutFrame& frame) {
        if (MovesWithPartner(layout, frame)) return;
        constexpr double kSamePlace = 0.001;  // mm
        const DoubleRect& rect = frame.pageRectMm;
        const double start = isHorizontalMove ? rect.x : rect.y;
        const double edge =
            isForward ? start + (isHorizontalMove ? rect.width : rect.height) : start;
        double move =
            isForward ? std::numeric_limits<double>::max() : std::numeric_limits<double>::lowest();
        bool isFound = false;
        for (const double line : lines) {
            const double distance = line - edge;
            const bool isAhead = isForward ? distance > kSamePlace : distance < -kSamePlace;
            if (!isAhead || std::abs(distance) >= std::abs(move)) continue;
            move = distance;
            isFound = true;
        }
        if (!isFound) return;
        OffsetWithPartner(layout, frame.layerNumber, isHorizontalMove ? move : 0,
                          isHorizontalMove ? 0 : move);
    });
}

std::vector<uint32_t> FramesOutside(const PageLayout& layout, const DoubleRect& printable) {
    const auto isOutside = [&](const LayoutFrame& frame) {
        const DoubleRect rect = BoundsOfTurned(frame.pageRectMm, frame.angle);
        return rect.x > printable.x + printable.width || rect.y > printable.y + printable.height ||
               rect.x + rect.width < printable.x || rect.y + rect.height < printable.y;
    };
    std::vector<uint32_t> outside;
    for (const LayoutFrame& frame : layout.frames) {
        const LayoutFrame* const partner = layout.LinkedFrameOf(frame);
        if (isOutside(frame) && (!partner || isOutside(*partner)))
            outside.push_back(frame.layerNumber);
    }
    return outside;
}

void MoveFrameInside(PageLayout& layout, uint32_t number, const DoubleRect& bounds) {
    const LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return;
    // Left and top edges win when the frame is too large.
    const auto shift = [](double start, double length, double from, double room) {
        return std::max(from, std::min(start, from + room - length)) - start;
    };
    const DoubleRect rect = BoundsOfTurned(frame->pageRectMm, frame->angle);
    OffsetWithPartner(layout, number, shift(rect.x, rect.width, bounds.x, bounds.width),
                      shift(rect.y, rect.height, bounds.y, bounds.height));
}

std::optional<DoublePoint> SearchFreeRect(const DoubleRect& area,
                                          std::span<const DoubleRect> obstacles,
                                          const DoubleRect& frame, const DoubleRect& caption,
                                          double marginX, double marginY) {
    constexpr double kTouch = 1e-6;
    // The first free place begins at the edge of the area or just behind an obstacle, for the frame
    // or for its caption.
    const double captionX = caption.x - frame.x;
    const double captionY = caption.y - frame.y;
    const bool hasCaption = caption.width > 0 && caption.height > 0;
    std::vector<double> columns = {area.x};
    std::vector<double> rows = {area.y};
    for (const DoubleRect& obstacle : obstacles) {
        columns.push_back(obstacle.x + obstacle.width + marginX);
        rows.push_back(obstacle.y + obstacle.height + marginY);
        if (!hasCaption) continue;
        columns.push_back(columns.back() - captionX);
        rows.push_back(rows.back() - captionY);
    }
    // Pictures often lie in rows, or all upon each other.
    for (std::vector<double>* const places : {&columns, &rows}) {
        std::ranges::sort(*places);
        places->erase(std::unique(places->begin(), places->end()), places->end());
    }
    const auto isFree = [&](double x, double y, const DoubleRect& rect) {
        const DoubleRect grown{x - marginX + kTouch, y - marginY + kTouch,
                               rect.width + 2 * (marginX - kTouch),
                               rect.height + 2 * (marginY - kTouch)};
        return std::ranges::none_of(
            obstacles, [&](const DoubleRect& other) { return DoRectsMeet(grown, other); });
    };
    for (const double y : rows) {
        if (y < area.y || y + frame.height > area.y + area.height + kTouch) continue;
        for (const double x : columns) {
            if (x < area.x || x + frame.width > area.x + area.width + kTouch) continue;
            if (isFree(x, y, frame) && (!hasCaption || isFree(x + captionX, y + captionY, caption)))
                return DoublePoint{x, y};
        }
    }
    return std::nullopt;
}

}  // namespace qm
