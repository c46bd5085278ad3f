#include "engine/frames/cloning_record.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "engine/base/bytes/byte_fields.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/resource_file.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr int32_t kFirstId = 128;  // smaller ones mean that there is no record
constexpr int32_t kLastId = 32766;
constexpr size_t kStampBytes = 24;

void AppendRect(std::vector<uint8_t>& data, const DoubleRect& rect) {
    for (const double value : {rect.x, rect.y, rect.width, rect.height}) AppendField(data, value);
}

DoubleRect ReadRect(FieldReader& reader) {
    DoubleRect rect;
    for (double* value : {&rect.x, &rect.y, &rect.width, &rect.height}) {
        *value = reader.Read<double>();
    }
    return rect;
}

template <class Size>
void AppendSize(std::vector<uint8_t>& data, const CloneBrush& brush) {
    constexpr int32_t kLargest = std::numeric_limits<Size>::max();
    AppendField(data, static_cast<Size>(std::clamp(brush.height, 0, kLargest)));
    AppendField(data, static_cast<Size>(std::clamp(brush.width, 0, kLargest)));
    AppendField(data, static_cast<uint8_t>(brush.matchesColor));
    AppendField(data, static_cast<uint8_t>(brush.matchesTexture));
    AppendField(data, brush.opacity);
    AppendField(data, brush.softness);
}

// Without the shape.
template <class Size>
CloneBrush ReadBrush(FieldReader& reader) {
    CloneBrush brush;
    brush.height = reader.Read<Size>();
    brush.width = reader.Read<Size>();
    brush.matchesColor = reader.Read<uint8_t>() != 0;
    brush.matchesTexture = reader.Read<uint8_t>() != 0;
    brush.opacity = std::min<uint8_t>(reader.Read<uint8_t>(), 100);
    brush.softness = std::max<uint8_t>(reader.Read<uint8_t>(), 1);
    return brush;
}

void AppendStroke(std::vector<uint8_t>& data, const CloneStroke& stroke) {
    const auto count = static_cast<int32_t>(stroke.stamps.size());
    AppendSize<int16_t>(data, stroke.brush);
    AppendField(data, stroke.brush.shape);
    AppendField(data, uint8_t{0});
    AppendField(data, count);
    AppendField(data, count);
    AppendField(data, uint64_t{0});
    for (const CloneStamp& stamp : stroke.stamps) {
        for (const int32_t value :
             {stamp.target.x, stamp.target.y, stamp.source.x, stamp.source.y}) {
            AppendField(data, value);
        }
        for (const int16_t offset : stamp.offsets) AppendField(data, offset);
        AppendField(data, int16_t{0});
    }
}

// False when the stroke is damaged.
bool ReadStroke(FieldReader& reader, CloneStroke& stroke) {
    stroke.brush = ReadBrush<int16_t>(reader);
    stroke.brush.shape = reader.Read<uint8_t>();
    reader.Skip(1);
    const auto count = reader.Read<int32_t>();
    reader.Skip(12);
    if (reader.Failed() || count < 0 || size_t(count) > reader.Left() / kStampBytes) return false;
    if (stroke.brush.shape < 1 || stroke.brush.shape > kCloneShapes) return false;
    if (stroke.brush.width < 0 || stroke.brush.height < 0) return false;
    stroke.stamps.resize(count);
    for (CloneStamp& stamp : stroke.stamps) {
        for (int32_t* value : {&stamp.target.x, &stamp.target.y, &stamp.source.x, &stamp.source.y})
            *value = reader.Read<int32_t>();
        for (int16_t& offset : stamp.offsets) offset = reader.Read<int16_t>();
        reader.Skip(2);
    }
    return true;
}

int32_t Round(double value, int32_t largest) {
    const double limit = largest;
    return static_cast<int32_t>(std::lround(std::clamp(value, -limit, limit)));
}

int32_t Stretch(int32_t value, double factor, int32_t largest) {
    return Round(value * factor, largest);
}

bool IsPlace(const DoubleRect& rect) {
    return std::isfinite(rect.x) && std::isfinite(rect.y) && std::isfinite(rect.width) &&
           std::isfinite(rect.height) && rect.width > 0 && rect.height > 0;
}

// Its strokes stay on the same pixels of the picture.
void FollowFrame(Cloning& cloning, const DoubleRect& frame) {
    if (!IsPlace(cloning.frameRect) || !IsPlace(frame)) return;
    const double x = std::round((cloning.frameRect.x - frame.x) * kCloneUnitsPerInch);
    const double y = std::round((cloning.frameRect.y - frame.y) * kCloneUnitsPerInch);
    cloning.frameRect = frame;
    if (x == 0 && y == 0) return;
    constexpr int32_t kFarthest = std::numeric_limits<int32_t>::max();
    for (CloneStroke& stroke : cloning.strokes) {
        for (CloneStamp& stamp : stroke.stamps) {
            for (POINT* place : {&stamp.target, &stamp.source})
                *place = {Round(place->x + x, kFarthest), Round(place->y + y, kFarthest)};
        }
    }
}

}  // namespace

std::vector<uint8_t> WriteCloningRecord(const Cloning& cloning) {
    std::vector<uint8_t> data;
    AppendField(data, static_cast<int32_t>(cloning.strokes.size()));
    AppendRect(data, cloning.frameRect);
    AppendRect(data, cloning.imageRect);
    AppendField(data, kCloneUnitsPerInch);
    AppendSize<uint16_t>(data, cloning.lastBrush);
    AppendField(data, uint16_t{cloning.lastBrush.shape});
    AppendField(data, cloning.lastWidth);
    AppendField(data, cloning.lastHeight);
    for (const CloneStroke& stroke : cloning.strokes) AppendStroke(data, stroke);
    return data;
}

std::optional<Cloning> ReadCloningRecord(std::span<const uint8_t> data) {
    FieldReader reader(data);
    Cloning cloning;
    const auto count = reader.Read<int32_t>();
    cloning.frameRect = ReadRect(reader);
    cloning.imageRect = ReadRect(reader);
    reader.Skip(sizeof(kCloneUnitsPerInch));
    cloning.lastBrush = ReadBrush<uint16_t>(reader);
    const auto shape = reader.Read<uint16_t>();
    cloning.lastBrush.shape = static_cast<uint8_t>(std::clamp<int>(shape, 1, kCloneShapes));
    cloning.lastWidth = reader.Read<float>();
    cloning.lastHeight = reader.Read<float>();
    if (reader.Failed()) return std::nullopt;
    for (int32_t i = 0; i < count; ++i) {
        CloneStroke stroke;
        if (!ReadStroke(reader, stroke)) break;
        cloning.strokes.push_back(std::move(stroke));
    }
    return cloning;
}

bool HasCloning(const FrameSettings& frame) { return frame.cloningRecordId >= kFirstId; }

std::optional<Cloning> LoadCloning(const FrameSettings& frame) {
    if (!HasCloning(frame)) return std::nullopt;
    const auto data = ViewResource(gSessionFile, kCloningType, frame.cloningRecordId);
    std::optional<Cloning> cloning = data ? ReadCloningRecord(*data) : std::nullopt;
    if (cloning) FollowFrame(*cloning, frame.frameRect);
    return cloning;
}

std::optional<DoubleRect> FindClonedFrame(const FrameSettings& frame) {
    if (!HasCloning(frame)) return std::nullopt;
    const auto data = ViewResource(gSessionFile, kCloningType, frame.cloningRecordId);
    if (!data) return std::nullopt;
    FieldReader reader(*data);
    reader.Skip(sizeof(int32_t));
    const DoubleRect rect = ReadRect(reader);
    return IsPlace(rect) && !reader.Failed() ? std::optional(rect) : std::nullopt;
}

bool StoreCloning(FrameSettings& frame, const Cloning& cloning) {
    // Always a record of its own: Undo may bring back a frame that names the old one.
    const auto id = FindFreeResourceId(gSessionFile, kCloningType, kFirstId, kLastId + 1);
    if (!id || !AddResource(gSessionFile, kCloningType, *id, WriteCloningRecord(cloning),
                            "PixelCloning_" + std::to_string(*id))) {
        return false;
    }
    frame.cloningRecordId = *id;
    frame.cloningOn = 1;
    return true;
}

void ForgetCloning(FrameSettings& frame) {
    frame.cloningRecordId = 0;
    frame.cloningOn = 0;
}

void StretchCloning(Cloning& cloning, double factorX, double factorY) {
    constexpr int32_t kFarthest = std::numeric_limits<int32_t>::max();
    for (DoubleRect* rect : {&cloning.frameRect, &cloning.imageRect}) {
        *rect = {rect->x * factorX, rect->y * factorY, rect->width * factorX,
                 rect->height * factorY};
    }
    cloning.lastWidth = static_cast<float>(cloning.lastWidth * factorX);
    cloning.lastHeight = static_cast<float>(cloning.lastHeight * factorY);
    for (CloneStroke& stroke : cloning.strokes) {
        CloneBrush& brush = stroke.brush;
        brush.width = std::max(1, Stretch(brush.width, factorX, kLargestCloneBrush));
        brush.height = std::max(1, Stretch(brush.height, factorY, kLargestCloneBrush));
        for (CloneStamp& stamp : stroke.stamps) {
            for (POINT* place : {&stamp.target, &stamp.source}) {
                *place = {Stretch(place->x, factorX, kFarthest),
                          Stretch(place->y, factorY, kFarthest)};
            }
        }
    }
}

}  // namespace qm
