#include "engine/layout/picture_placing.h"

#include <vector>

namespace qm {
namespace {

// What frames and captions of a page cover. Turned frames count with all that surrounds them.
std::vector<DoubleRect> CoveredPlaces(const PageLayout& layout, const PlacingRules& rules) {
    std::vector<DoubleRect> places;
    for (const LayoutFrame& frame : layout.frames) {
        if (frame.page != layout.currentPage) continue;
        places.push_back(BoundsOfTurned(frame.pageRectMm, frame.angle));
        if (frame.isTextFrame || frame.outerText.IsEmpty() || !rules.measure) continue;
        places.push_back(
            BoundsOfText(frame, PlaceText(frame, FrameText::kOuter, rules.paper, rules.measure)));
    }
    return places;
}

void MoveBoundsTo(LayoutFrame& frame, DoublePoint corner) {
    const DoubleRect bounds = BoundsOfTurned(frame.pageRectMm, frame.angle);
    Offset(frame, corner.x - bounds.x, corner.y - bounds.y);
}

}  // namespace

uint32_t PicturePlacer::PlacePicture(const PlacedPicture& picture, const Options& options) {
    return PlaceFrame(MakePictureFrame(picture, m_rules.size), options);
}

uint32_t PicturePlacer::PlaceSlot(double width, double height, const TextStyle& style) {
    LayoutFrame slot;
    slot.isTemplateFrame = true;
    slot.pageRectMm = slot.pictureRectMm = {0, 0, width, height};
    slot.outerText.style = style;
    return PlaceFrame(std::move(slot), {.usesSlots = false});
}

uint32_t PicturePlacer::PlaceFrame(LayoutFrame frame, const Options& options) {
    if (IsCancelled()) return 0;
    frame.page = m_layout.currentPage;
    uint32_t placed = 0;
    if (FillSlot(frame, options, placed)) return placed;
    if (options.isDropped) return AppendFrame(m_layout, std::move(frame));
    if (FindFreePlace(frame, options.mayTurn)) return AppendFrame(m_layout, std::move(frame));
    if (!m_answer) m_answer = m_rules.askForSpace ? m_rules.askForSpace() : SpaceAnswer::kOverlap;
    if (m_answer == SpaceAnswer::kCancel) return 0;
    if (m_answer == SpaceAnswer::kNewPage && m_rules.addPage) {
        m_rules.addPage();
        frame.page = m_layout.currentPage;
        const Options onNewPage{.usesSlots = options.usesSlots, .mayTurn = options.mayTurn};
        if (FillSlot(frame, onNewPage, placed)) return placed;
        if (FindFreePlace(frame, options.mayTurn)) return AppendFrame(m_layout, std::move(frame));
    }
    // Also a picture that is larger than any page.
    MoveBoundsTo(frame, {m_rules.paper.printable.x, m_rules.paper.printable.y});
    return AppendFrame(m_layout, std::move(frame));
}

bool PicturePlacer::FillSlot(LayoutFrame& frame, const Options& options, uint32_t& placed) {
    if (!frame.IsPicture() || !options.usesSlots) return false;
    const uint32_t slot = options.slot != 0
                              ? options.slot
                              : FirstFreeSlot(m_layout, m_layout.currentPage, m_rules.paper.height);
    if (!m_layout.FindFrame(slot)) return false;
    placed = AppendFrame(m_layout, std::move(frame));
    MoveIntoSlot(m_layout, placed, slot, m_rules.slotFitting);
    return true;
}

bool PicturePlacer::FindFreePlace(LayoutFrame& frame, bool mayTurn) const {
    const std::vector<DoubleRect> covered = CoveredPlaces(m_layout, m_rules);
    for (const bool isTurned : {false, true}) {
        if (isTurned && !mayTurn) break;
        const double angle = frame.angle + (isTurned ? 90 : 0);
        const std::optional<DoublePoint> place = SearchFreeRect(
            m_rules.paper.printable, covered, BoundsOfTurned(frame.pageRectMm, angle), {},
            m_rules.minimumBorder.cx, m_rules.minimumBorder.cy);
        if (!place) continue;
        frame.angle = NormalizeAngle(angle);
        MoveBoundsTo(frame, *place);
        return true;
    }
    return false;
}

void MoveIntoSlot(PageLayout& layout, uint32_t picture, uint32_t slot, const SlotFitting& fitting) {
    const LayoutFrame* const moved = layout.FindFrame(picture);
    const LayoutFrame* const place = layout.FindFrame(slot);
    if (!moved || !place || !place->IsSlot() || moved->linkedLayer == slot) return;
    const uint32_t left = moved->linkedLayer;
    const uint32_t displaced = place->linkedLayer;
    UnlinkFrame(layout, picture);
    UnlinkFrame(layout, slot);
    ReplaceFramePicture(layout, slot, picture, fitting);
    if (displaced == 0) return;
    if (left == 0) {
        RemoveFrame(layout, displaced);
    } else {
        ReplaceFramePicture(layout, left, displaced, fitting);
    }
}

void MoveFrameToPage(PageLayout& layout, uint32_t number, int page) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame || frame->page == page) return;
    LayoutFrame* const partner = layout.LinkedFrameOf(*frame);
    uint32_t seen = number;
    if (frame->IsSlot() && partner) {
        partner->page = page;
        seen = partner->layerNumber;
    } else {
        UnlinkFrame(layout, number);
    }
    frame->page = page;
    MoveInStack(layout, seen, StackMove::kToFront);  // else what is there could hide it
}

}  // namespace qm
