// Where the texts of a frame stand on the page: a caption beside its picture, an inner text against
// an edge inside, the text of a text frame in its rectangle. Screen, editor and printer ask here,
// so that lines break alike everywhere. Millimetres of the page.
#pragma once

#include <functional>

#include "engine/layout/page_layout.h"

namespace qm {

struct TextSize {
    double width = 0;
    double height = 0;
};
// How large a text becomes when its lines break at `width`. Fonts are the windows' matter.
using MeasureText = std::function<TextSize(const RichText& text, double width)>;

enum class FrameText { kOuter, kInner };
const FrameTextBlock& TextBlockOf(const LayoutFrame& frame, FrameText which);
FrameTextBlock& TextBlockOf(LayoutFrame& frame, FrameText which);

struct TextPlace {
    // Before it is turned by the frame's `UprightAngle`, about the middle of the frame. Lines break
    // at its width.
    DoubleRect rect;
    double neededHeight = 0;  // in text frames it may be more than there is
};
// Also for an empty text, so that one can be begun there.
TextPlace PlaceText(const LayoutFrame& frame, FrameText which, const LayoutPaper& paper,
                    const MeasureText& measure);
// What the text covers of the page once it is turned.
DoubleRect BoundsOfText(const LayoutFrame& frame, const TextPlace& place);

}  // namespace qm
