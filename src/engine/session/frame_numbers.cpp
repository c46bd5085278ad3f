#include "engine/session/frame_numbers.h"

#include <algorithm>
#include <cmath>

#include "engine/base/geometry/double_quad.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/math/matrix.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_source.h"
#include "engine/pipeline/final_image.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/units.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_job.h"

namespace qm {
namespace {

using Context = FrameNumberContext;

constexpr int kLargestResolution = 32767;  // of the stored field
constexpr double kSmallestSide = 0.1;      // inches
constexpr double kSmallestQFactor = 1.0;
constexpr double kLargestQFactor = 2.5;

int Truncate(double value) { return static_cast<int>(value); }
int Round(double value) { return Truncate(value + 0.5); }

double ScaleByUnit(double inches, int unit, double resolution) {
    if (unit == kPixelUnit) return inches * resolution;
    return unit >= 0 && unit < kPixelUnit ? inches * kUnitsPerInch[unit] : 0;
}

double PerInch(int unit) { return kUnitsPerInch[unit == 1 ? 1 : 0]; }

bool IsWidth(FrameNumber number) {
    return number == FrameNumber::kOriginalWidth || number == FrameNumber::kScaleX ||
           number == FrameNumber::kOutputWidth;
}

// --- Limits ---------------------------------------------------------------------------------

// Of resolution times percent.
float LowestProduct(const Context& context) {
    return static_cast<float>(context.lowestStep) * static_cast<float>(context.smallestScale);
}
float HighestProduct(const Context& context) {
    return static_cast<float>(context.highestStep) * static_cast<float>(context.largestScale);
}

struct ResolutionRange {
    int lowest;
    int highest;
};
ResolutionRange GetResolutionRange(const Context& context) {
    const int64_t lowest = (int64_t{context.smallestScale} * context.lowestStep + 99) / 100;
    const int64_t highest = int64_t{context.highestStep} * context.largestScale / 100;
    const int first = static_cast<int>(std::clamp<int64_t>(lowest, 1, kLargestResolution));
    return {first, static_cast<int>(std::clamp<int64_t>(highest, first, kLargestResolution))};
}

int ResolutionOf(const FrameSettings& frame) { return std::max<int>(frame.inputResolution, 1); }
double QFactorOf(const FrameSettings& frame) { return frame.qFactor > 0 ? frame.qFactor : 1; }

int16_t RulingFor(double resolution, const FrameSettings& frame) {
    return static_cast<int16_t>(
        std::clamp(Round(resolution / QFactorOf(frame)), 1, kLargestResolution));
}

float ClampScaleToLimits(float scale, const FrameSettings& frame, const Context& context) {
    const auto resolution = static_cast<float>(ResolutionOf(frame));
    return std::clamp(scale, LowestProduct(context) / resolution,
                      HighestProduct(context) / resolution);
}

// For a scale that takes the other one along: neither may leave the limits.
float ClampProportionalScale(float scale, float current, float other, const FrameSettings& frame,
                             const Context& context) {
    if (!(current > 0) || !(other > 0)) return ClampScaleToLimits(scale, frame, context);
    const auto resolution = static_cast<float>(ResolutionOf(frame));
    const float change = scale / current;
    const float larger = std::max(current, other);
    const float smaller = std::min(current, other);
    if (change > 1 && resolution * larger * change > HighestProduct(context)) {
        return HighestProduct(context) / (resolution * larger) * current;
    }
    if (change < 1 && resolution * smaller * change < LowestProduct(context)) {
        return LowestProduct(context) / (resolution * smaller) * current;
    }
    return scale;
}

// --- Scales ---------------------------------------------------------------------------------

// Answers the scale that was allowed. The other one changes with it when `isLinked`.
float SetScale(FrameSettings& frame, float wanted, bool isWidth, bool isLinked,
               const Context& context) {
    if (frame.lockPixelDimension) return ScaleWithPixels(frame, wanted, context);
    float& scale = isWidth ? frame.scaleX : frame.scaleY;
    float& other = isWidth ? frame.scaleY : frame.scaleX;
    if (!isLinked) return scale = ClampScaleToLimits(wanted, frame, context);
    const float allowed = ClampProportionalScale(wanted, scale, other, frame, context);
    other = scale > 0 ? allowed * other / scale : allowed;
    return scale = allowed;
}

bool ApplyTypedScale(FrameSettings& frame, double typed, bool isWidth, const Context& context) {
    if (context.lengthUnit == kPixelUnit && context.sourceResolution > 0) {
        typed *= static_cast<double>(context.sourceResolution) / ResolutionOf(frame);
    }
    const float allowed =
        SetScale(frame, static_cast<float>(typed), isWidth, context.equalScales, context);
    return std::abs(allowed - typed) <= 0.1;
}

bool ApplyTypedOutputSide(FrameSettings& frame, double typed, bool isWidth,
                          const Context& context) {
    const double side = isWidth ? frame.unrotatedRect.width : frame.unrotatedRect.height;
    if (!(side > 0)) return false;
    // Nobody can ask for a number of pixels and for that of the source at once.
    if (context.lengthUnit == kPixelUnit) frame.lockPixelDimension = 0;
    const auto wanted = static_cast<float>(
        ConvertFromUnit(typed, context.lengthUnit, ResolutionOf(frame)) * 100 / side);
    const float allowed = SetScale(frame, wanted, isWidth, context.equalScales, context);
    return std::abs(allowed - wanted) <= 0.1F;
}

// --- Size on the original -------------------------------------------------------------------

// How far a point can go in a direction before it leaves the area.
double DistanceToEdge(const DoublePoint& from, const DoublePoint& direction,
                      const DoubleRect& area) {
    constexpr double kParallel = 1e-9;
    double distance = 1e9;
    const auto limit = [&](double start, double step, double low, double high) {
        if (step > kParallel) distance = std::min(distance, (high - start) / step);
        if (step < -kParallel) distance = std::min(distance, (low - start) / step);
    };
    limit(from.x, direction.x, area.x, area.x + area.width);
    limit(from.y, direction.y, area.y, area.y + area.height);
    return distance;
}

// A frame that grows out of its top left corner, along its own, perhaps turned, sides.
class GrowingFrame {
 public:
    explicit GrowingFrame(const FrameSettings& frame)
        : m_rect(frame.unrotatedRect),
          m_angle(frame.fineRotation),
          m_corner{m_rect.x, m_rect.y},
          m_across{std::cos(m_angle), -std::sin(m_angle)},
          m_down{std::sin(m_angle), std::cos(m_angle)} {
        if (m_angle != 0) {
            m_corner = RotatePoint2D(m_corner, -m_angle, GetRectCenter(m_rect));
        }
    }

    // The longest side for which the frame stays inside the area.
    double LongestSide(bool isWidth, const DoubleRect& area) const {
        const DoublePoint& along = isWidth ? m_across : m_down;
        const DoublePoint& beside = isWidth ? m_down : m_across;
        const double width = isWidth ? m_rect.height : m_rect.width;
        const DoublePoint second{m_corner.x + beside.x * width, m_corner.y + beside.y * width};
        return std::min(DistanceToEdge(m_corner, along, area), DistanceToEdge(second, along, area));
    }
    void SetSide(bool isWidth, double length) {
        (isWidth ? m_rect.width : m_rect.height) = length;
        PlaceRotatedFrameByCornerD(m_rect, m_corner, kTopLeft, m_angle);
    }
    double Side(bool isWidth) const { return isWidth ? m_rect.width : m_rect.height; }
    const DoubleRect& Rect() const { return m_rect; }

 private:
    DoubleRect m_rect;
    double m_angle;
    DoublePoint m_corner;
    DoublePoint m_across;
    DoublePoint m_down;
};

bool ApplyTypedOriginalSide(FrameSettings& frame, double typed, bool isWidth,
                            const Context& context) {
    const int pixelsPerInch =
        context.sourceResolution > 0 ? context.sourceResolution : ResolutionOf(frame);
    const double wanted = ConvertFromUnit(typed, context.lengthUnit, pixelsPerInch);
    const DoubleRect& area = context.area;
    const DoubleRect allowed{0, 0, area.x + area.width, area.y + area.height};

    GrowingFrame grown(frame);
    const double oldSide = grown.Side(isWidth);
    const double longest = grown.LongestSide(isWidth, allowed);
    // At the edge of the image even the smallest frame doesn't fit; it then keeps its place.
    const double side = std::max(std::min(wanted, longest), std::min(kSmallestSide, longest));
    if (!(side > 0) || !(oldSide > 0)) return false;
    grown.SetSide(isWidth, side);

    const bool keepsSide = isWidth ? context.keepsOutputWidth : context.keepsOutputHeight;
    const bool keepsOther = isWidth ? context.keepsOutputHeight : context.keepsOutputWidth;
    if (keepsSide && keepsOther) {
        const double other = grown.Side(!isWidth) * side / oldSide;
        const double longestOther = grown.LongestSide(!isWidth, allowed);
        grown.SetSide(!isWidth,
                      std::clamp(other, std::min(kSmallestSide, longestOther), longestOther));
    }
    frame.unrotatedRect = grown.Rect();
    frame.frameRect = frame.rotationBaseRect = RotateFrameRect(grown.Rect(), frame.fineRotation);
    if (keepsSide) {
        const float scale = isWidth ? frame.scaleX : frame.scaleY;
        auto kept = static_cast<float>(scale * oldSide / side);
        if (HasScreenFrequency(GetSharpenMode(frame)) && frame.screenFrequency > 0) {
            kept = std::min(kept, 200.0F * frame.screenFrequency / ResolutionOf(frame));
        }
        // Where both sides have grown, both keep their output size.
        SetScale(frame, kept, isWidth, context.equalScales || keepsOther, context);
    }
    const double difference =
        ScaleByUnit(std::abs(side - wanted), context.lengthUnit, pixelsPerInch);
    return difference < (context.lengthUnit == kPixelUnit ? 1 : 0.1);
}

// --- Resolution -----------------------------------------------------------------------------

bool ApplyTypedQFactor(FrameSettings& frame, double typed, const Context& context) {
    double factor = 1;
    if (frame.bitsPerChannel != 1) {
        const double ruling = std::max<int>(frame.outputResolution, 1);
        const auto [smaller, larger] = std::minmax(frame.scaleX, frame.scaleY);
        const double lowest = std::max(
            kSmallestQFactor, LowestProduct(context) / (ruling * std::max(smaller, 1e-3F)));
        const double highest =
            std::min({kLargestQFactor, HighestProduct(context) / (ruling * std::max(larger, 1e-3F)),
                      kLargestResolution / ruling});
        // A little more, since 1.1 * 10 isn't quite 11.
        factor = std::trunc(std::clamp(typed, 0.0, 100.0) * 10 + 1e-6) / 10;
        factor = std::min(std::max(factor, lowest), highest);
    }
    frame.qFactor = factor;
    frame.inputResolution = static_cast<int16_t>(
        std::clamp(Round(frame.outputResolution * factor), 1, kLargestResolution));
    RecomputeFrameScale(frame, context);
    return std::trunc((std::abs(factor - typed) + 0.05) * 10) == 0;
}

// Whether two values look the same as whole numbers of a unit.
bool ShowAlike(double a, double b, double unit) { return Round(a / unit) == Round(b / unit); }

bool ApplyTypedResolution(FrameSettings& frame, double typed, const Context& context) {
    const double unit = PerInch(context.resolutionUnit);
    const double wanted = typed * unit;
    const ResolutionRange range = GetResolutionRange(context);
    const int resolution = std::clamp(Round(wanted), range.lowest, range.highest);
    SetFrameResolution(frame, resolution, context);
    return ShowAlike(wanted, resolution, unit);
}

bool ApplyTypedScreenRuling(FrameSettings& frame, double typed, const Context& context) {
    const double unit = PerInch(context.screenUnit);
    const double wanted = typed * unit;
    const double factor = QFactorOf(frame);
    const ResolutionRange range = GetResolutionRange(context);
    const double lowest = std::ceil(range.lowest / factor);
    const double highest = std::trunc(range.highest / factor);
    const double ruling = std::clamp(std::round(wanted), lowest, std::max(lowest, highest));
    frame.outputResolution = static_cast<int16_t>(ruling);
    frame.inputResolution =
        static_cast<int16_t>(std::clamp(Round(ruling * factor), 1, kLargestResolution));
    RecomputeFrameScale(frame, context);
    return ShowAlike(wanted, ruling, unit);
}

// Whether an inch means the same on both. Sets of earlier versions don't tell on which picture they
// were made: they go by the resolution alone, so that hot folders go on making images of one size.
bool HaveSameInches(const FramedPicture& madeOn, const FramedPicture& picture) {
    if (madeOn == FramedPicture{}) {
        FramedPicture untagged = picture;
        untagged.isPhotograph = false;
        return HasRealInches(untagged);
    }
    const bool isNotedOtherwise =
        madeOn != picture && madeOn.width == picture.width && madeOn.height == picture.height;
    return !isNotedOtherwise && HasRealInches(madeOn) && HasRealInches(picture);
}

}  // namespace

FrameNumberContext CurrentFrameNumbers() {
    const GeneralSettings& settings = gGeneralSettings;
    Context context;
    context.lengthUnit = settings.generalMeasureUnits;
    context.resolutionUnit = settings.generalMeasureUnitsI;
    context.screenUnit = settings.generalMeasureUnitsA;
    context.equalScales = settings.internalLock != 0;
    context.keepsOutputWidth = settings.outputWidthLock != 0;
    context.keepsOutputHeight = settings.internalProplock != 0;
    context.imageWidth = gCurrentImage.width;
    context.imageHeight = gCurrentImage.height;
    context.area = gFrameSource.preview.visible.value_or(
        DoubleRect{0, 0, gCurrentImage.width, gCurrentImage.height});
    context.sourceResolution = GetSourceXResolution();
    if (!gCurrentImage.resolutionSteps.empty()) {
        context.lowestStep = gCurrentImage.resolutionSteps.front();
        context.highestStep = gCurrentImage.resolutionSteps.back();
    }
    context.smallestScale = kMinimumScalePercent;
    context.largestScale = std::max(MaximumScalePercent(gCurrentImage), kMinimumScalePercent);
    return context;
}

double GetFrameNumber(const FrameSettings& frame, FrameNumber number, const Context& context) {
    const int resolution = ResolutionOf(frame);
    const bool isWidth = IsWidth(number);
    const double side = isWidth ? frame.unrotatedRect.width : frame.unrotatedRect.height;
    const double extent = isWidth ? context.imageWidth : context.imageHeight;
    const double scale = isWidth ? frame.scaleX : frame.scaleY;
    const bool inPixels = context.lengthUnit == kPixelUnit;
    const auto length = [&](double factor, double pixelsPerInch) {
        // No part is shown larger than the whole.
        const double inches = std::min(side, extent) * factor;
        const double shown = ScaleByUnit(inches, context.lengthUnit, pixelsPerInch);
        return inPixels ? std::trunc(shown + 0.5) : shown;
    };
    switch (number) {
        case FrameNumber::kOriginalWidth:
        case FrameNumber::kOriginalHeight:
            return length(1, context.sourceResolution > 0 ? context.sourceResolution : resolution);
        case FrameNumber::kOutputWidth:
        case FrameNumber::kOutputHeight:
            if (inPixels) {  // as many as the file gets
                const OutputScale output = GetOutputScale(frame);
                return length(1, isWidth ? output.x : output.y);
            }
            return length(scale / 100, resolution);
        case FrameNumber::kScaleX:
        case FrameNumber::kScaleY:
            // Of the picture's own pixels.
            if (inPixels && context.sourceResolution > 0) {
                return scale * resolution / context.sourceResolution;
            }
            return scale;
        case FrameNumber::kResolution:
            return Round(frame.inputResolution / PerInch(context.resolutionUnit));
        case FrameNumber::kScreenRuling:
            return Round(frame.outputResolution / PerInch(context.screenUnit));
        case FrameNumber::kQFactor:
            return frame.qFactor;
    }
    return 0;
}

int GetFrameNumberDecimals(FrameNumber number, const Context& context) {
    switch (number) {
        case FrameNumber::kResolution:
        case FrameNumber::kScreenRuling:
            return 0;
        case FrameNumber::kScaleX:
        case FrameNumber::kScaleY:
        case FrameNumber::kQFactor:
            return 1;
        default:
            return context.lengthUnit == kPixelUnit ? 0 : 1;
    }
}

bool SetFrameNumber(FrameSettings& frame, FrameNumber number, double typed,
                    const Context& context) {
    // Far beyond all limits, so that nothing below leaves its type.
    typed = std::isfinite(typed) ? std::clamp(typed, -1e7, 1e7) : 0;
    switch (number) {
        case FrameNumber::kOriginalWidth:
        case FrameNumber::kOriginalHeight:
            return ApplyTypedOriginalSide(frame, typed, IsWidth(number), context);
        case FrameNumber::kScaleX:
        case FrameNumber::kScaleY:
            return ApplyTypedScale(frame, typed, IsWidth(number), context);
        case FrameNumber::kOutputWidth:
        case FrameNumber::kOutputHeight:
            return ApplyTypedOutputSide(frame, typed, IsWidth(number), context);
        case FrameNumber::kResolution:
            return ApplyTypedResolution(frame, typed, context);
        case FrameNumber::kScreenRuling:
            return ApplyTypedScreenRuling(frame, typed, context);
        case FrameNumber::kQFactor:
            return ApplyTypedQFactor(frame, typed, context);
    }
    return false;
}

void SetFrameResolution(FrameSettings& frame, int resolution, const Context& context) {
    frame.inputResolution = static_cast<int16_t>(std::clamp(resolution, 1, kLargestResolution));
    frame.outputResolution = RulingFor(frame.inputResolution, frame);
    RecomputeFrameScale(frame, context);
}

void TakeResolutionOf(const FramedPicture& picture, const FramedPicture& madeOn,
                      FrameSettings& frame) {
    if (gGeneralSettings.generalMeasureUnits >= kPixelUnit || !HaveSameInches(madeOn, picture)) {
        const float change = static_cast<float>(ResolutionOf(frame)) / picture.xResolution;
        frame.scaleX *= change;
        frame.scaleY *= change;
    }
    frame.inputResolution = static_cast<int16_t>(picture.xResolution);
    frame.outputResolution = RulingFor(frame.inputResolution, frame);
}

void SetPrintResolution(FrameSettings& frame, int resolution, const Context& context) {
    frame.qFactor = 1;
    SetFrameResolution(frame, resolution, context);
}

void RecomputeFrameScale(FrameSettings& frame, const Context& context) {
    const auto resolution = static_cast<float>(ResolutionOf(frame));
    if (frame.lockPixelDimension) {
        frame.scaleX = frame.scaleY =
            static_cast<float>(context.sourceResolution) * 100 / resolution;
        return;
    }
    const auto [smaller, larger] = std::minmax(frame.scaleX, frame.scaleY);
    const float above = resolution * larger / HighestProduct(context);
    const float below = resolution * smaller / LowestProduct(context);
    const float change = above > 1 ? above : below < 1 && below > 0 ? below : 1;
    frame.scaleX /= change;
    frame.scaleY /= change;
}

float ScaleWithPixels(FrameSettings& frame, float wanted, const Context& context) {
    const ResolutionRange range = GetResolutionRange(context);
    const float pixels = static_cast<float>(std::max(context.sourceResolution, 1)) * 100;
    const float allowed = std::clamp(wanted, pixels / static_cast<float>(range.highest),
                                     pixels / static_cast<float>(range.lowest));
    frame.inputResolution = static_cast<int16_t>(Round(double{pixels} / allowed));
    frame.outputResolution = RulingFor(double{pixels} / allowed, frame);
    // Resolutions are whole numbers. Any other scale would compute all pixels anew.
    frame.scaleX = frame.scaleY = pixels / static_cast<float>(frame.inputResolution);
    return allowed;
}

void ClampFrameScale(FrameSettings& frame, const Context& context) {
    frame.scaleX = ClampScaleToLimits(frame.scaleX, frame, context);
    frame.scaleY = ClampScaleToLimits(frame.scaleY, frame, context);
}

NumberEdit::Numbers::Numbers(const FrameSettings& frame)
    : place(frame.frameRect),
      unrotated(frame.unrotatedRect),
      rotationBase(frame.rotationBaseRect),
      scaleX(frame.scaleX),
      scaleY(frame.scaleY),
      resolution(frame.inputResolution),
      ruling(frame.outputResolution),
      qFactor(frame.qFactor) {}

void NumberEdit::Numbers::PutInto(FrameSettings& frame) const {
    frame.frameRect = place;
    frame.unrotatedRect = unrotated;
    frame.rotationBaseRect = rotationBase;
    frame.scaleX = scaleX;
    frame.scaleY = scaleY;
    frame.inputResolution = resolution;
    frame.outputResolution = ruling;
    frame.qFactor = qFactor;
}

double GetFrameMegabytes(const FrameSettings& frame) {
    const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
    const FinalImageFormat format = GetFinalImageFormat(job);
    const double bytes = 1.0 * format.width * format.height * format.Planes() * format.bits / 8;
    // A turned frame is cut out of the box around it.
    const DoubleRect& box = frame.frameRect;
    const DoubleRect& inner = frame.unrotatedRect;
    const double part = box.width * box.height > 0 && inner.width * inner.height > 0
                            ? inner.width * inner.height / (box.width * box.height)
                            : 1;
    return bytes * part / (1024 * 1024);
}

}  // namespace qm
