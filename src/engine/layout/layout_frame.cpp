#include "engine/layout/layout_frame.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/base/math/matrix.h"

namespace qm {
namespace {

constexpr double kMmPerCm = 10;
constexpr int32_t kItalicBit = 0x20000;
constexpr int32_t kBoldBit = 0x40000;

DoubleRect Moved(const DoubleRect& rect, double dx, double dy) {
    return {rect.x + dx, rect.y + dy, rect.width, rect.height};
}

// Mirrors `inner` inside `outer`.
void MirrorInside(DoubleRect& inner, const DoubleRect& outer, bool mirrorH, bool mirrorV) {
    if (mirrorH) inner.x = 2 * outer.x + outer.width - inner.x - inner.width;
    if (mirrorV) inner.y = 2 * outer.y + outer.height - inner.y - inner.height;
}

// Where the whole picture lies when its frame changes from `oldFrame` to `newFrame`. It keeps its
// proportions and covers the frame, or is stretched with it.
DoubleRect MapPictureRect(bool keepProportions, const DoubleRect& oldFrame,
                          const DoubleRect& oldPicture, const DoubleRect& newFrame) {
    if (oldFrame.width <= 0 || oldFrame.height <= 0) return newFrame;
    const double scaleX = newFrame.width / oldFrame.width;
    const double scaleY = newFrame.height / oldFrame.height;
    if (!keepProportions) {
        return {newFrame.x - (oldFrame.x - oldPicture.x) * scaleX,
                newFrame.y - (oldFrame.y - oldPicture.y) * scaleY, oldPicture.width * scaleX,
                oldPicture.height * scaleY};
    }
    if (oldFrame == oldPicture) return newFrame;
    const double scale = (scaleX + scaleY) / 2;
    const DoublePoint center = GetRectCenter(newFrame);
    const DoublePoint oldCenter = GetRectCenter(oldFrame);
    return Cover({center.x - (oldCenter.x - oldPicture.x) * scale,
                  center.y - (oldCenter.y - oldPicture.y) * scale, oldPicture.width * scale,
                  oldPicture.height * scale},
                 newFrame);
}

}  // namespace

int32_t StyleBits(const TextStyle& style) {
    return (style.bold ? kBoldBit : 0) | (style.italic ? kItalicBit : 0);
}

void SetStyleBits(TextStyle& style, int32_t bits) {
    style.bold = (bits & kBoldBit) != 0;
    style.italic = (bits & kItalicBit) != 0;
}

RichText MakeRichText(std::string_view text, const TextStyle& style) {
    const RichFormat format{.face = style.faceName,
                            .points = static_cast<double>(style.pointSize),
                            .bold = style.bold,
                            .italic = style.italic,
                            .underline = style.underline,
                            .color = style.color};
    RichText result;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        std::string_view line = text.substr(start, end - start);
        if (line.ends_with('\r')) line.remove_suffix(1);
        result.paragraphs.push_back({RichAlign::kLeft, {{std::string(line), format}}});
        start = end + 1;
    }
    return result;
}

FrameSize InitialFrameSize(SIZE pixels, double pictureResolution, const SizeDefaults& defaults) {
    if (pixels.cx <= 0 || pixels.cy <= 0) pixels = {1, 1};
    const double aspect = static_cast<double>(pixels.cx) / pixels.cy;
    const bool isPortrait = pixels.cx < pixels.cy;
    double width = 0;  // cm
    double height = 0;
    switch (defaults.mode) {
        case SizeMode::kLongSide:
            (isPortrait ? height : width) = defaults.longSide;
            break;
        case SizeMode::kShortSide:
            (isPortrait ? width : height) = defaults.shortSide;
            break;
        case SizeMode::kExactSize: {
            const auto [smaller, larger] = std::minmax(defaults.longSide, defaults.shortSide);
            width = isPortrait ? smaller : larger;
            height = isPortrait ? larger : smaller;
            break;
        }
        case SizeMode::kOriginalSize:
        case SizeMode::kResolution: {
            const double resolution =
                defaults.mode == SizeMode::kResolution ? defaults.resolution : pictureResolution;
            width = pixels.cx / (resolution > 0 ? resolution : 300) * kMmPerInch / kMmPerCm;
            break;
        }
    }
    if (width == 0) width = height * aspect;
    if (height == 0) height = width / aspect;
    const DoubleRect frame{0, 0, width * kMmPerCm, height * kMmPerCm};
    return {frame,
            defaults.mode == SizeMode::kExactSize ? ExtendRectToAspect(frame, aspect) : frame};
}

LayoutFrame MakePictureFrame(const PlacedPicture& picture, const SizeDefaults& defaults) {
    LayoutFrame frame;
    const FrameSize size = InitialFrameSize(picture.pixels, picture.resolution, defaults);
    frame.pageRectMm = size.frame;
    frame.pictureRectMm = size.picture;
    frame.picturePath = picture.path;
    frame.frameLabel = picture.path;
    frame.pictureSize = picture.pixels;
    frame.timeTaken = picture.identity.taken;
    frame.pixelSample = picture.identity.sample;
    frame.croppingMode = defaults.mode == SizeMode::kExactSize;
    frame.uprightTurns = QuarterTurnsOf(picture.upright);
    frame.angle = 90 * frame.uprightTurns;
    frame.isMirroredH = picture.upright.mirrorX && !picture.upright.mirrorY;
    frame.isMirroredV = picture.upright.mirrorY && !picture.upright.mirrorX;
    return frame;
}

int QuarterTurnsOf(Orientation upright) {
    // A picture that is mirrored both ways stands on its head.
    return (upright.swapAxes ? 1 : 0) + (upright.mirrorX && upright.mirrorY ? 2 : 0);
}

DoubleRect RestorePictureRect(const DoubleRect& frame, const DoubleRect& storedFrame,
                              const DoubleRect& storedPicture) {
    if (storedPicture == storedFrame || storedPicture.width <= 0 || storedPicture.height <= 0)
        return frame;
    return MapPictureRect(false, storedFrame, storedPicture, frame);
}

DoubleRect ExtendRectToAspect(const DoubleRect& rect, double aspect) {
    DoubleRect result = rect;
    if (aspect <= 0 || rect.height <= 0) return result;
    if (aspect < rect.width / rect.height)
        result.height = rect.width / aspect;
    else
        result.width = rect.height * aspect;
    return CenterOn(result, rect);
}

DoubleRect FitInto(const DoubleRect& rect, const DoubleRect& bounds) {
    if (rect.width <= 0 || rect.height <= 0) return CenterOn(rect, bounds);
    const double scale = std::min(bounds.width / rect.width, bounds.height / rect.height);
    return CenterOn({rect.x, rect.y, rect.width * scale, rect.height * scale}, bounds);
}

DoubleRect CenterOn(const DoubleRect& rect, const DoubleRect& bounds) {
    const DoublePoint center = GetRectCenter(bounds);
    return {center.x - rect.width / 2, center.y - rect.height / 2, rect.width, rect.height};
}

DoubleRect Cover(const DoubleRect& rect, const DoubleRect& part) {
    const double left = std::min(rect.x, part.x);
    const double top = std::min(rect.y, part.y);
    return {left, top, std::max(rect.x + rect.width, part.x + part.width) - left,
            std::max(rect.y + rect.height, part.y + part.height) - top};
}

DoubleRect SwapSides(const DoubleRect& rect) {
    return CenterOn({0, 0, rect.height, rect.width}, rect);
}

DoublePoint TurnAbout(DoublePoint point, DoublePoint center, double angle) {
    return RotatePoint2D(point, angle * std::numbers::pi / 180, center);
}

DoubleRect BoundsOfTurned(const DoubleRect& rect, double angle) {
    const double radians = angle * std::numbers::pi / 180;
    const double cosine = std::abs(std::cos(radians));
    const double sine = std::abs(std::sin(radians));
    return CenterOn(
        {0, 0, rect.width * cosine + rect.height * sine, rect.width * sine + rect.height * cosine},
        rect);
}

DoubleRect UprightRect(const LayoutFrame& frame) {
    return frame.uprightTurns % 2 != 0 ? SwapSides(frame.pageRectMm) : frame.pageRectMm;
}

double UprightAngle(const LayoutFrame& frame) {
    return NormalizeAngle(frame.angle - 90 * frame.uprightTurns);
}

void SetFrameRect(LayoutFrame& frame, const DoubleRect& rect) {
    constexpr double kSameScale = 1e-6;
    const DoubleRect oldFrame = std::exchange(frame.pageRectMm, rect);
    const DoubleRect oldPicture = std::exchange(frame.pictureRectMm, rect);
    if (!frame.IsPicture()) return;
    const bool isStretched = std::abs(rect.width * oldFrame.height - rect.height * oldFrame.width) >
                             kSameScale * rect.width * oldFrame.height;
    if (frame.croppingMode && isStretched && oldPicture.width > 0 && oldPicture.height > 0) {
        frame.pictureRectMm = ExtendRectToAspect(rect, oldPicture.width / oldPicture.height);
    } else {
        frame.pictureRectMm = MapPictureRect(!frame.croppingMode, oldFrame, oldPicture, rect);
    }
}

void Offset(LayoutFrame& frame, double dx, double dy) {
    frame.pageRectMm = Moved(frame.pageRectMm, dx, dy);
    frame.pictureRectMm = Moved(frame.pictureRectMm, dx, dy);
}

void Turn(LayoutFrame& frame, int quarterTurns, bool mirrorH, bool mirrorV) {
    frame.angle = NormalizeAngle(frame.angle + quarterTurns * 90);
    MirrorInside(frame.pictureRectMm, frame.pageRectMm, mirrorH, mirrorV);
    frame.isMirroredH ^= mirrorH;
    frame.isMirroredV ^= mirrorV;
}

double NormalizeAngle(double degrees) {
    if (!std::isfinite(degrees)) return 0;
    const double angle = std::fmod(degrees, 360);
    return angle < 0 ? angle + 360 : angle;
}

}  // namespace qm
