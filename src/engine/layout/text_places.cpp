#include "engine/layout/text_places.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

constexpr double kGap = 0.5;       // between a picture and its caption
constexpr double kInset = 1;       // around the text of a text frame
constexpr double kLeastWidth = 5;  // where the paper ends beside the frame

}  // namespace

const FrameTextBlock& TextBlockOf(const LayoutFrame& frame, FrameText which) {
    return which == FrameText::kInner ? frame.innerText : frame.outerText;
}
FrameTextBlock& TextBlockOf(LayoutFrame& frame, FrameText which) {
    return which == FrameText::kInner ? frame.innerText : frame.outerText;
}

TextPlace PlaceText(const LayoutFrame& frame, FrameText which, const LayoutPaper& paper,
                    const MeasureText& measure) {
    const FrameTextBlock& block = TextBlockOf(frame, which);
    const DoubleRect rect = UprightRect(frame);
    if (frame.isTextFrame) {
        const DoubleRect inside{rect.x + kInset, rect.y + kInset,
                                std::max(0.0, rect.width - 2 * kInset),
                                std::max(0.0, rect.height - 2 * kInset)};
        return {inside, measure(block.text, inside.width).height};
    }
    const bool isInner = which == FrameText::kInner;
    const double right = rect.x + rect.width;
    const double bottom = rect.y + rect.height;
    const bool isBeside =
        block.position == TextPosition::kLeft || block.position == TextPosition::kRight;
    double width = rect.width;
    if (isBeside && !isInner) {
        width =
            std::max(kLeastWidth,
                     (block.position == TextPosition::kLeft ? rect.x : paper.width - right) - kGap);
    }
    const TextSize size = measure(block.text, width);
    if (isBeside) width = std::min(width, size.width);
    DoubleRect place{rect.x, rect.y, width, size.height};
    switch (block.position) {
        case TextPosition::kLeft:
            if (!isInner) place.x = rect.x - kGap - width;
            break;
        case TextPosition::kRight:
            place.x = isInner ? right - width : right + kGap;
            break;
        case TextPosition::kTop:
            if (!isInner) place.y = rect.y - kGap - size.height;
            break;
        case TextPosition::kBottom:
            place.y = isInner ? bottom - size.height : bottom + kGap;
            break;
    }
    if (isBeside) place.y = rect.y + (rect.height - size.height) / 2;
    return {place, size.height};
}

DoubleRect BoundsOfText(const LayoutFrame& frame, const TextPlace& place) {
    const double angle = UprightAngle(frame);
    const DoublePoint middle =
        TurnAbout(GetRectCenter(place.rect), GetRectCenter(frame.pageRectMm), angle);
    return BoundsOfTurned(CenterOn(place.rect, {middle.x, middle.y, 0, 0}), angle);
}

}  // namespace qm
