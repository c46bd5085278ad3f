// The numbers of a frame that people read and type: its size on the original, its scales, the size
// of the finished image and its resolution. Each of them follows from the others; what is typed is
// brought into the limits of the picture and carried into the frame's record. The control palette
// shows and takes them.
#pragma once

#include <optional>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/stored_work.h"

namespace qm {

enum class FrameNumber {
    kOriginalWidth,
    kOriginalHeight,
    kScaleX,
    kScaleY,
    kOutputWidth,
    kOutputHeight,
    kResolution,
    kScreenRuling,
    kQFactor,  // resolution for each line of the screen ruling
};

// What the numbers depend on beside the frame.
struct FrameNumberContext {
    int lengthUnit = 0;      // a unit code of settings/units.h
    int resolutionUnit = 0;  // 0: per inch, 1: per centimetre
    int screenUnit = 0;      // likewise
    bool equalScales = true;
    // The output keeps this size when the frame gets another one on the original.
    bool keepsOutputWidth = false;
    bool keepsOutputHeight = false;

    double imageWidth = 0;  // inches
    double imageHeight = 0;
    DoubleRect area;           // in which frames can lie: what a zoomed preview shows, or the image
    int sourceResolution = 0;  // of the picture, pixels per inch
    int lowestStep = 1;        // resolutions that are offered, pixels per inch
    int highestStep = 1;
    int smallestScale = 10;  // percent
    int largestScale = 100;
};
// For the current image, the preferences and the preview of this session.
FrameNumberContext CurrentFrameNumbers();

// In the units of the context. Lengths in pixels, resolutions and rulings are whole numbers, all
// others are shown with one decimal.
double GetFrameNumber(const FrameSettings& frame, FrameNumber number,
                      const FrameNumberContext& context);
int GetFrameNumberDecimals(FrameNumber number, const FrameNumberContext& context);

// Gives the frame the number as near to the typed one as the picture allows, together with all that
// follows from it. False when that isn't what was typed.
bool SetFrameNumber(FrameSettings& frame, FrameNumber number, double typed,
                    const FrameNumberContext& context);

// Pixels per inch, chosen from a list or with a slider.
void SetFrameResolution(FrameSettings& frame, int resolution, const FrameNumberContext& context);
// The picture's own in place of that of a settings set, which was made on another picture. Scans
// stay as large in print. People who measure in pixels get as many as before, and so do
// photographs, whose inches mean nothing.
void TakeResolutionOf(const FramedPicture& picture, const FramedPicture& madeOn,
                      FrameSettings& frame);
// The resolution of a printing purpose, with one pixel for each line of the screen.
void SetPrintResolution(FrameSettings& frame, int resolution, const FrameNumberContext& context);
// Brings the scales into the limits that the frame's resolution leaves; when the frame keeps the
// pixels of the picture they follow from the resolution.
void RecomputeFrameScale(FrameSettings& frame, const FrameNumberContext& context);
// For a frame that keeps the pixels of the picture: its resolution gives way, and both scales come
// as near to `wanted` (percent) as a whole resolution allows. Answers the scale within the limits.
float ScaleWithPixels(FrameSettings& frame, float wanted, const FrameNumberContext& context);
// Both scales into the range that the frame's resolution leaves them.
void ClampFrameScale(FrameSettings& frame, const FrameNumberContext& context);

// Follows a person who types a number or moves a slider. Each key begins again from the numbers
// that the frame had before: on the way to 300 dpi, 3 dpi must not leave other scales behind.
class NumberEdit {
 public:
    template <class Change>
    auto Apply(FrameSettings& frame, const Change& change) {
        if (!m_after || Numbers(frame) != *m_after) m_before = Numbers(frame);
        m_before.PutInto(frame);
        const auto answer = change(frame);
        m_after = Numbers(frame);
        return answer;
    }
    void End() { m_after.reset(); }

 private:
    // All that the functions above change.
    struct Numbers {
        Numbers() = default;
        explicit Numbers(const FrameSettings& frame);
        void PutInto(FrameSettings& frame) const;
        bool operator==(const Numbers&) const = default;

        DoubleRect place, unrotated, rotationBase;
        float scaleX = 0, scaleY = 0;
        int16_t resolution = 0, ruling = 0;
        double qFactor = 0;
    };
    Numbers m_before;
    std::optional<Numbers> m_after;  // nothing changed them since
};

// Of the finished image in memory.
double GetFrameMegabytes(const FrameSettings& frame);

}  // namespace qm
