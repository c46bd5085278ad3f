/*
 * Draws the parts of a layout frame on a canvas that is measured in millimetres. Each drawing
 * function turns the canvas for its own part through a TurnedWithFrame and leaves it unturned, so
 * they can be called one after another in any combination; what comes later lies on top. The row
 * functions give access to the memory of a bitmap, so that pictures can be written into it before
 * they are drawn.
 */
#include "windows/print/page_drawing.h"

#include "engine/base/geometry/rects.h"
#include "platform/rich_text.h"

namespace qm {
namespace {

constexpr double kPointsPerMm = 72 / kMmPerInch;
constexpr double kPerMm = 10;  // borders are measured in tenths
constexpr COLORREF kMissingPictureColor = RGB(221, 221, 221);

// Everything of a frame is turned about its middle.
class TurnedWithFrame {
 public:
    TurnedWithFrame(PageCanvas& canvas, const LayoutFrame& frame)
        : TurnedWithFrame(canvas, frame, frame.angle) {}
    TurnedWithFrame(PageCanvas& canvas, const LayoutFrame& frame, double angle) : m_canvas(canvas) {
        const DoublePoint centre = GetRectCenter(frame.pageRectMm);
        canvas.TurnAbout(angle, {centre.x, centre.y});
    }
    // Goes back to no turn, not to the one before. Two of these mustn't be nested: the end of the
    // inner one would also undo the outer one.
    ~TurnedWithFrame() { m_canvas.TurnAbout(0, {}); }
    TurnedWithFrame(const TurnedWithFrame&) = delete;
    TurnedWithFrame& operator=(const TurnedWithFrame&) = delete;

 private:
    PageCanvas& m_canvas;
};

}  // namespace

TextSize MeasureTextMm(const RichText& text, double width) {
    // Rich text is measured in points: a width of 100 mm goes in as 100 * 72 / 25.4 = 283.5, and
    // the result is turned back into millimetres.
    const RichTextSize size = MeasureRichText(text, width * kPointsPerMm);
    return {size.width / kPointsPerMm, size.height / kPointsPerMm};
}

void DrawFrameBorders(PageCanvas& canvas, const LayoutFrame& frame) {
    const TurnedWithFrame turned(canvas, frame);
    const DoubleRect& rect = frame.pageRectMm;
    for (const ImageFrame& border : frame.borders) {
        if (!border.on || border.size <= 0) continue;
        // A distance of 20 is 2 mm on each side, so a frame 50 mm wide gets an outline of 54. The
        // colours have 16 bits a channel, of which the upper 8 are used: 65535 becomes 255.
        const double distance = border.distance / kPerMm;
        canvas.DrawOutline({rect.x - distance, rect.y - distance, rect.width + 2 * distance,
                            rect.height + 2 * distance},
                           border.size / kPerMm,
                           RGB(border.red >> 8, border.green >> 8, border.blue >> 8));
    }
}

void DrawFrameTexts(PageCanvas& canvas, const LayoutFrame& frame, const LayoutPaper& paper) {
    // Texts take the angle from UprightAngle and not the frame's own, so they can stand at another
    // angle than picture and borders.
    const TurnedWithFrame turned(canvas, frame, UprightAngle(frame));
    for (const FrameText which : {FrameText::kOuter, FrameText::kInner}) {
        const FrameTextBlock& block = TextBlockOf(frame, which);
        // A text frame has only its outer block drawn, even if the inner one is filled.
        if (block.IsEmpty() || (frame.isTextFrame && which == FrameText::kInner)) continue;
        canvas.DrawRichText(PlaceText(frame, which, paper, MeasureTextMm).rect, block.text);
    }
}

void DrawFramePart(PageCanvas& canvas, const LayoutFrame& frame, HBITMAP part) {
    const TurnedWithFrame turned(canvas, frame);
    canvas.DrawBitmap(part, frame.pageRectMm, frame.pageRectMm, frame.isMirroredH,
                      frame.isMirroredV);
}

Rows<uint8_t> BitmapRows(HBITMAP bitmap) {
    const BitmapPixels pixels = GetBitmapPixels(bitmap);
    if (!pixels.rows) return {};
    constexpr int kBytes = 4;  // blue, green, red, unused
    // Starts at the third byte, red, and steps back one byte for each plane, which gives red,
    // green, blue at bytes 2, 1, 0. The row step is counted in pixels and becomes bytes here.
    return {reinterpret_cast<uint8_t*>(pixels.rows) + 2,
            pixels.width,
            pixels.height,
            3,
            ptrdiff_t{pixels.rowStep} * kBytes,
            kBytes,
            -1};
}

// The source sets the size, so the target must be at least as large. Each side has its own pixel
// step, which lets packed pixels of 3 bytes go into a bitmap with 4. A target without memory is
// left alone.
void CopyRows(const Rows<const uint8_t>& from, const Rows<uint8_t>& to) {
    for (int32_t y = 0; to.data && y < from.count; ++y) {
        for (int32_t plane = 0; plane < 3; ++plane) {
            const uint8_t* const in = from.Row(y, plane);
            uint8_t* const out = to.Row(y, plane);
            for (int32_t x = 0; x < from.width; ++x) out[x * to.pixelStep] = in[x * from.pixelStep];
        }
    }
}

void DrawPageFrame(PageCanvas& canvas, const LayoutFrame& frame, const LayoutPaper& paper,
                   HBITMAP picture) {
    if (frame.IsPicture()) {
        const TurnedWithFrame turned(canvas, frame);
        if (picture)
            canvas.DrawBitmap(picture, frame.pictureRectMm, frame.pageRectMm, frame.isMirroredH,
                              frame.isMirroredV);
        else
            canvas.FillRect(frame.pageRectMm, kMissingPictureColor);
    }
    // The turn for the picture has ended with its block, as the next two calls set their own.
    DrawFrameBorders(canvas, frame);
    DrawFrameTexts(canvas, frame, paper);
}

}  // namespace qm
