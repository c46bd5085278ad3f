// The cloned pixels of a frame: strokes of a brush, whose stamps copy patches of the picture to
// other places. They are stored as numbers in the picture's store ("PCLF") and painted again into
// every image and preview (retouch/cloning/).
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/bytes/four_char_code.h"
#include "engine/base/geometry/double_rect.h"
#include "platform/base/types.h"

namespace qm {

struct FrameSettings;

constexpr FourCharCode kCloningType = MakeFourCharCode("PCLF");
// Places and brushes of stamps are counted in these, from the corner of the frame on the unturned
// image.
constexpr int32_t kCloneUnitsPerInch = 1200;
constexpr int32_t kLargestCloneBrush = 32767;  // units

constexpr int kCloneShapes = 15;  // numbered from 1 on

// The corners of a patch and of the place that it is copied to.
struct CloneStamp {
    POINT target;
    POINT source;
    std::array<int16_t, 3> offsets{};  // added to its red, green and blue, in levels of 8 bits

    bool operator==(const CloneStamp&) const = default;
};

struct CloneBrush {
    int32_t width = 0;
    int32_t height = 0;
    uint8_t shape = 3;
    uint8_t opacity = 100;  // percent
    uint8_t softness = 24;  // tenths; only shape 4 has it
    bool matchesColor = false;
    bool matchesTexture = false;

    bool operator==(const CloneBrush&) const = default;
};

// What one drag has painted.
struct CloneStroke {
    CloneBrush brush;
    std::vector<CloneStamp> stamps;

    bool operator==(const CloneStroke&) const = default;
};

struct Cloning {
    // Of the frame, when it was retouched, and of the whole image, in inches.
    DoubleRect frameRect;
    DoubleRect imageRect;
    // As the person has left it, in pixels of the preview and in inches.
    CloneBrush lastBrush;
    float lastWidth = 0;
    float lastHeight = 0;
    std::vector<CloneStroke> strokes;

    bool operator==(const Cloning&) const = default;
};

std::vector<uint8_t> WriteCloningRecord(const Cloning& cloning);
// A damaged record answers the strokes before the damage, or nothing when it has no whole header.
std::optional<Cloning> ReadCloningRecord(std::span<const uint8_t> data);

// --- The records of frames -------------------------------------------------------------------

bool HasCloning(const FrameSettings& frame);
// Nothing when the frame has none, or its record is missing. The strokes lie where they were
// painted on the picture, wherever the frame has gone since.
std::optional<Cloning> LoadCloning(const FrameSettings& frame);
// Where the frame was when it was retouched. Nothing when its record is missing or damaged.
std::optional<DoubleRect> FindClonedFrame(const FrameSettings& frame);
// The frame gets a new record. False, and the frame unchanged, when there is no room in the store.
bool StoreCloning(FrameSettings& frame, const Cloning& cloning);
// The record stays, for Undo; `RemoveUnusedFrameRecords` deletes it one day.
void ForgetCloning(FrameSettings& frame);

// The picture has got other inches: a patch lies so many times as far from the frame's corner.
void StretchCloning(Cloning& cloning, double factorX, double factorY);

}  // namespace qm
