// One element on a page of the page layout: a picture or a text, with its place, captions and
// borders. All lengths are millimetres from the top left corner of the paper. Windows and printers
// derive their pixels from them and never write them back, so a zoom changes no size.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/picture_record.h"
#include "engine/image/orientation.h"
#include "engine/settings/template_document.h"
#include "platform/base/rich_text.h"

namespace qm {

constexpr double kMmPerInch = 25.4;

// A border line around a picture; the layout and its templates keep five for each frame.
using ImageFrame = TemplateBorder;
constexpr ImageFrame kResetBorder{.red = 50000, .green = 10000, .blue = 10000};

// The format with which new texts begin.
struct TextStyle {
    int pointSize = 8;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeout = false;
    std::string faceName = "Arial";
    COLORREF color = 0;
    int forcedHeight = 0;  // pixels, in place of the size in points; only kept
    bool operator==(const TextStyle&) const = default;
};

// Bold and italic as stored records and documents have them.
int32_t StyleBits(const TextStyle& style);
void SetStyleBits(TextStyle& style, int32_t bits);

// A text in one format; lines become paragraphs.
RichText MakeRichText(std::string_view text = {}, const TextStyle& style = {.pointSize = 10});

// The edge of the frame at which a text stands.
enum class TextPosition { kLeft = 1, kRight, kTop, kBottom };
enum class TextAlignment { kLeft = 1, kCenter, kRight };

struct FrameTextBlock {
    RichText text = MakeRichText();  // what is drawn
    std::string plainText;           // as typed, with its fields; kept with the frame
    TextPosition position = TextPosition::kBottom;
    TextAlignment alignment = TextAlignment::kCenter;
    // How the text stands: mirrored, then turned clockwise by quarters (0 to 3).
    bool isMirroredH = false;
    bool isMirroredV = false;
    int quarterTurns = 0;
    TextStyle style;

    bool IsEmpty() const { return PlainText(text).empty(); }
    bool operator==(const FrameTextBlock&) const = default;
};

struct LayoutFrame {
    // Names the frame within its layout; 0 before it is appended to one.
    uint32_t layerNumber = 0;
    // A picture and the template frame that it fills name each other here. 0: none.
    uint32_t linkedLayer = 0;
    int page = 1;

    // The frame on the page, and where the whole picture would lie: only what is inside the frame
    // shows. Both as they stand before `angle` turns them clockwise about the middle of the frame.
    DoubleRect pageRectMm;
    DoubleRect pictureRectMm;
    double angle = 0;  // degrees, 0 up to 360
    // The quarters of `angle` (0 to 3) that only set a picture upright whose camera lay on its
    // side. For people such a frame isn't turned: see `UprightRect`.
    int uprightTurns = 0;

    std::string picturePath;
    std::string displayPath;  // where the picture lay, if this is an exported copy; else empty
    // What tells the picture from others that get its path (`layout/frame_pictures.h`): when it was
    // taken, and a sample of its pixels.
    std::string timeTaken;
    uint64_t pixelSample = 0;
    std::string frameLabel;
    // Pixels of the picture as it lies in its file. How its camera held it is part of the angle and
    // the mirrors, so nobody turns it by its orientation tag again.
    SIZE pictureSize;
    bool isMirroredH = false;
    bool isMirroredV = false;
    bool croppingMode = false;  // resizing cuts the picture instead of scaling it

    bool isTextFrame = false;      // shows `outerText` inside itself and has no picture
    bool isTemplateFrame = false;  // placed by a template: an empty place, or a text to fill in
    bool showOverflowMark = true;
    FrameTextBlock outerText;  // the caption
    FrameTextBlock innerText;
    std::array<ImageFrame, 5> borders = {kResetBorder, kResetBorder, kResetBorder, kResetBorder,
                                         kResetBorder};

    bool isSelectable = true;
    bool isSelected = false;
    bool isHighlighted = false;  // inside a rubber band

    // An empty place for a picture.
    bool IsSlot() const { return isTemplateFrame && !isTextFrame; }
    bool IsPicture() const { return !isTemplateFrame && !isTextFrame; }
    bool operator==(const LayoutFrame&) const = default;
};

// --- Where pictures lie in their frames -----------------------------------------------------

// How large new frames become; `LayoutPrefs` keeps it.
enum class SizeMode {
    kLongSide = 0,
    kShortSide = 1,
    kExactSize = 2,
    kOriginalSize = 4,
    kResolution = 5
};
struct SizeDefaults {
    SizeMode mode = SizeMode::kLongSide;
    double longSide = 15;     // cm
    double shortSide = 10;    // cm
    double resolution = 300;  // dots per inch, for `kResolution`
    bool operator==(const SizeDefaults&) const = default;
};

// Frame and picture of a new frame for a picture, with their corner at 0, 0.
struct FrameSize {
    DoubleRect frame;
    DoubleRect picture;
};
FrameSize InitialFrameSize(SIZE picturePixels, double pictureResolution,
                           const SizeDefaults& defaults);

// A frame for a picture with its corner at 0, 0. `upright` is what its orientation tag asks for.
struct PlacedPicture {
    std::string path;
    SIZE pixels;  // as it lies in the file
    double resolution = 300;
    Orientation upright;
    PictureIdentity identity = {};
};
LayoutFrame MakePictureFrame(const PlacedPicture& picture, const SizeDefaults& defaults);
int QuarterTurnsOf(Orientation upright);  // clockwise, 0 to 3, without its mirrors

// The picture's place from a stored pair of rectangles, in whatever unit they are.
DoubleRect RestorePictureRect(const DoubleRect& frame, const DoubleRect& storedFrame,
                              const DoubleRect& storedPicture);
// Extends a rectangle on both sides until its width is `aspect` times its height.
DoubleRect ExtendRectToAspect(const DoubleRect& rect, double aspect);
// Scales and moves `rect` until it just fits into `bounds`, in its middle.
DoubleRect FitInto(const DoubleRect& rect, const DoubleRect& bounds);
DoubleRect CenterOn(const DoubleRect& rect, const DoubleRect& bounds);
DoubleRect Cover(const DoubleRect& rect, const DoubleRect& part);  // grows until it covers `part`
DoubleRect SwapSides(const DoubleRect& rect);  // exchanges width and height about the middle
// The smallest upright rectangle around one that is turned about its middle.
DoubleRect BoundsOfTurned(const DoubleRect& rect, double angle);
DoublePoint TurnAbout(DoublePoint point, DoublePoint center, double angle);

// What people take for the frame's sides, and how far they see it turned. Its texts stand so.
DoubleRect UprightRect(const LayoutFrame& frame);
double UprightAngle(const LayoutFrame& frame);

// Gives the frame another place and size; the picture follows by the frame's cropping mode.
void SetFrameRect(LayoutFrame& frame, const DoubleRect& rect);
void Offset(LayoutFrame& frame, double dx, double dy);
// Turns by quarters clockwise, then mirrors what is seen in the frame's own axes.
void Turn(LayoutFrame& frame, int quarterTurns, bool mirrorH, bool mirrorV);
double NormalizeAngle(double degrees);  // 0 up to 360

}  // namespace qm
