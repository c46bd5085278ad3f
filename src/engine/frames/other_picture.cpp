#include "engine/frames/other_picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/retouching.h"
#include "engine/frames/settings_sets.h"
#include "engine/frames/stored_work.h"

namespace qm {
namespace {

bool IsUpright(const ShownPicture& shown) {
    const FramedPicture& picture = shown.picture;
    return shown.orientation.swapAxes ? picture.width > picture.height
                                      : picture.height > picture.width;
}

// To where people see the same part when the pixels lie as those of `now`.
void TurnPlace(const ShownPicture& before, const ShownPicture& now, FrameSettings& frame) {
    constexpr double kUnit = 30'000;  // parts of an inch: finer than pixels, and few enough
    const auto toUnits = [](const DoubleRect& rect) {
        const auto round = [](double inches) {
            return static_cast<int32_t>(std::lround(inches * kUnit));
        };
        return RECT{round(rect.x), round(rect.y), round(rect.x + rect.width),
                    round(rect.y + rect.height)};
    };
    for (DoubleRect* const place :
         {&frame.frameRect, &frame.unrotatedRect, &frame.rotationBaseRect}) {
        RECT rect = toUnits(*place);
        MirrorRectInBounds(rect, toUnits(WholeOf(before.picture)), before.orientation);
        UnmirrorRectInBounds(rect, toUnits(WholeOf(now.picture)), now.orientation);
        *place = {rect.left / kUnit, rect.top / kUnit, (rect.right - rect.left) / kUnit,
                  (rect.bottom - rect.top) / kUnit};
    }
    const auto isMirrored = [](Orientation one) { return one.mirrorX != one.mirrorY; };
    if (isMirrored(before.orientation) != isMirrored(now.orientation))
        frame.fineRotation = -frame.fineRotation;
    if (before.orientation.swapAxes == now.orientation.swapAxes) return;
    std::swap(frame.scaleX, frame.scaleY);
    std::swap(frame.outputWidth, frame.outputHeight);
    std::swap(frame.deviceResolutionX, frame.deviceResolutionY);
}

double LongSide(const FramedPicture& picture) {
    const DoubleRect whole = WholeOf(picture);
    return std::max(whole.width, whole.height);
}

// The part is measured along the longer side, since cameras differ in proportions, too.
void FitToSamePart(FrameSettings& frame, const FramedPicture& before,
                   const FramedPicture& picture) {
    const bool isWhole = IsAroundWhole(frame, before);
    const double density = frame.scaleX / 100 * frame.inputResolution / before.xResolution;
    const double factor = LongSide(picture) / LongSide(before);
    StretchFrame(frame, factor, factor);
    if (isWhole) ResetFrameRect(frame, WholeOf(picture).width, WholeOf(picture).height);
    // Who took all pixels wants all of this picture's.
    if (std::abs(density - 1) < 0.001)
        frame.scaleX = frame.scaleY = 100.0f * picture.xResolution / frame.inputResolution;
}

}  // namespace

FrameList BringToPicture(FrameList frames, const FramedPicture& madeOn, const FrameSource& source) {
    const Orientation before = GetFrameOrientation(frames.front());
    // Where some frames were turned by themselves, nobody knows how their picture stood.
    const bool stoodAlike =
        std::ranges::count(frames, before, GetFrameOrientation) == std::ssize(frames);
    const Orientation now = stoodAlike ? ReduceOrientation(source.orientation) : before;
    FitPlaces(frames, {madeOn, before}, {source.picture, now});
    for (FrameSettings& frame : frames) {
        if (stoodAlike) SetFrameOrientation(frame, source.orientation);
        KeepNameAndRetouching({}, frame);
        ForgetFilmMeasurements(frame);
        FitToChannels(frame, source);
        RepairStoredFrame(frame, source);
        KeepSourcePixels(frame, source);
    }
    return frames;
}

void KeepNameAndRetouching(const FrameSettings& own, FrameSettings& settings) {
    settings.hasOwnName = own.hasOwnName;
    settings.outputName = own.outputName;
    KeepRetouching(own, settings);
}

void KeepPlace(const FrameSettings& own, FrameSettings& settings) {
    SetFrameOrientation(settings, GetFrameOrientationChoice(own));
    settings.frameRect = own.frameRect;
    settings.unrotatedRect = own.unrotatedRect;
    settings.rotationBaseRect = own.rotationBaseRect;
    settings.fineRotation = own.fineRotation;
    StraightenWhereNeeded(settings);
}

void FitPlaces(FrameList& frames, ShownPicture madeOn, const ShownPicture& now) {
    if (!IsKnown(madeOn.picture) || !IsKnown(now.picture)) return;
    const bool areInchesReal = HasRealInches(madeOn.picture) && HasRealInches(now.picture);
    if (!areInchesReal && madeOn.orientation != now.orientation &&
        IsUpright(madeOn) == IsUpright(now)) {
        ShownPicture turned{madeOn.picture, now.orientation};
        if (madeOn.orientation.swapAxes != now.orientation.swapAxes) {
            std::swap(turned.picture.width, turned.picture.height);
            std::swap(turned.picture.xResolution, turned.picture.yResolution);
        }
        for (FrameSettings& frame : frames) TurnPlace(madeOn, turned, frame);
        madeOn = turned;
    }
    const FramedPicture &before = madeOn.picture, &picture = now.picture;
    if (before.width == picture.width && before.height == picture.height)
        return FitFrames(frames, before, picture);
    for (FrameSettings& frame : frames) {
        if (!areInchesReal) {
            FitToSamePart(frame, before, picture);
        } else if (IsAroundWhole(frame, before)) {
            ResetFrameRect(frame, WholeOf(picture).width, WholeOf(picture).height);
        }
    }
}

}  // namespace qm
