#include "engine/tone/gradation_presets.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/math/spline.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/preset_import.h"
#include "engine/tone/tone_curve.h"

namespace qm {
namespace {

constexpr int32_t kCurveVersion = 1;
constexpr int kTopLevel = 255;

bool HaveSameCurve(const ToneChannelBlock& a, const ToneChannelBlock& b) {
    return a.inputs == b.inputs && a.outputs == b.outputs && a.contrast == b.contrast &&
           a.brightness == b.brightness && a.middle == b.middle &&
           a.highlightContrast == b.highlightContrast && a.shadowContrast == b.shadowContrast &&
           a.greyBalance == b.greyBalance;
}

// --- Curve files ----------------------------------------------------------------------------

constexpr size_t kFileBytes = 1024;  // more of them is never looked at
constexpr int kMostPoints = 98;

struct CurvePoint {
    uint16_t input;
    uint16_t output;
};

std::optional<std::vector<CurvePoint>> ReadPoints(FieldReader& words) {
    const int count = words.Read<uint16_t>();
    if (count < 1 || count > kMostPoints) return std::nullopt;
    std::vector<CurvePoint> points;
    for (int i = 0; i < count; ++i) {
        const auto output = words.Read<uint16_t>();
        const auto input = words.Read<uint16_t>();
        if (input > kTopLevel || output > kTopLevel) return std::nullopt;
        points.push_back({input, output});
    }
    if (words.Failed()) return std::nullopt;
    std::ranges::sort(points, {}, &CurvePoint::input);
    // A curve has one output for each input.
    const auto twice = std::ranges::adjacent_find(points, {}, &CurvePoint::input);
    if (twice != points.end()) return std::nullopt;
    return points;
}

// The curve is level before its first point and behind its last one.
CurveFile::Table BuildCurveTable(const std::vector<CurvePoint>& points) {
    const CurvePoint first = points.front(), last = points.back();
    std::vector<uint16_t> inputs, outputs;
    const auto add = [&](const CurvePoint& point) {
        inputs.push_back(point.input);
        outputs.push_back(point.output);
    };
    if (first.input > 0) add({0, first.output});
    std::ranges::for_each(points, add);
    if (last.input < kTopLevel) add({kTopLevel, last.output});
    CurveFile::Table table;
    BuildSplineTable(inputs, outputs, table);
    std::fill_n(table.begin(), first.input, static_cast<uint8_t>(first.output));
    std::fill(table.begin() + last.input, table.end(), static_cast<uint8_t>(last.output));
    return table;
}

}  // namespace

std::optional<GradationPreset> ReadGradationPreset(std::span<const uint8_t> record) {
    GradationPreset preset;
    if (!RecordFromBytes(record, preset) || preset[0].curveVersion != kCurveVersion)
        return std::nullopt;
    return preset;
}

void ApplyGradationPreset(const GradationPreset& preset, FrameSettings& frame) {
    for (size_t channel = 0; channel < preset.size(); ++channel) {
        const ToneChannelBlock old = std::exchange(frame.toneBlocks[channel], preset[channel]);
        ToneChannelBlock& block = frame.toneBlocks[channel];
        for (uint16_t& input : block.inputs) {
            input =
                static_cast<uint16_t>(std::clamp<int>(static_cast<int16_t>(input), 0, kTopLevel));
        }
        block.shadowPoint = old.shadowPoint;
        block.highlightPoint = old.highlightPoint;
        block.minimumOutput = old.minimumOutput;
        block.maximumOutput = old.maximumOutput;
        block.gamma = old.gamma;
        block.compressionShadow = old.compressionShadow;
        block.compressionHighlight = old.compressionHighlight;
    }
    frame.globalColorOffsets = {};  // the balance went with the old curves
    // Neutral points that lay nowhere on this picture get a place, without which they are
    // forgotten.
    StoreToneCurvePoints(LoadToneCurvePoints(frame), frame);
    RepairFrameValues(frame);
}

bool HasGradation(const FrameSettings& frame, const GradationPreset& preset, uint8_t channels) {
    FrameSettings loaded = frame;
    ApplyGradationPreset(preset, loaded);
    for (size_t channel = 0; channel < preset.size(); ++channel) {
        if ((channels >> channel & 1) != 0 &&
            !HaveSameCurve(loaded.toneBlocks[channel], frame.toneBlocks[channel]))
            return false;
    }
    return true;
}

std::optional<int> ImportGradationPresets(const ResourceFile& source, ResourceFile& store,
                                          const GradationPreset& curves) {
    const auto convert =
        [&](std::span<const uint8_t> record) -> std::optional<std::vector<uint8_t>> {
        if (ReadField<int32_t>(record, 0) != kCurveVersion) return std::nullopt;
        const std::span<const uint8_t> own = RecordBytes(curves);
        std::vector<uint8_t> preset(own.begin(), own.end());
        // Each quarter is a channel, whatever length its program version gave it.
        const size_t quarter = record.size() / curves.size();
        for (size_t channel = 0; channel < curves.size(); ++channel) {
            std::memcpy(preset.data() + channel * sizeof(ToneChannelBlock),
                        record.data() + channel * quarter,
                        std::min(quarter, sizeof(ToneChannelBlock)));
        }
        return preset;
    };
    return ImportPresets(source, store, {.type = kGradationPresetType, .convert = convert});
}

std::optional<CurveFile> ParseCurveFile(std::span<const uint8_t> file) {
    constexpr int kFourCurves = 1, kCurves = 5;  // version and number that say so
    FieldReader words(file.first(std::min(file.size(), kFileBytes)), std::endian::big);
    const auto version = words.Read<uint16_t>();
    const auto number = words.Read<uint16_t>();
    const auto composite = ReadPoints(words);
    if (!composite) return std::nullopt;
    CurveFile curves{.composite = BuildCurveTable(*composite), .colors = {}};
    if (version != kFourCurves || number != kCurves) return curves;
    for (CurveFile::Table& table : curves.colors.emplace()) {
        const auto points = ReadPoints(words);
        if (!points) return std::nullopt;
        table = BuildCurveTable(*points);
    }
    return curves;
}

void ApplyCurveFile(const CurveFile& curves, FrameSettings& frame) {
    const auto masterInputs = frame.toneBlocks[kMasterTone].inputs;
    frame.globalColorOffsets = {};
    for (size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
        ToneChannelBlock& block = frame.toneBlocks[channel];
        block.contrast = block.brightness = block.middle = 0;
        block.highlightContrast = block.shadowContrast = 0;
        const auto& inputs = curves.colors ? block.inputs : masterInputs;
        for (size_t point = 0; point < inputs.size(); ++point) {
            // Places may lie outside, below 0 too.
            auto level = static_cast<size_t>(
                std::clamp<int>(static_cast<int16_t>(inputs[point]), 0, kTopLevel));
            if (curves.colors && channel != kMasterTone)
                level = (*curves.colors)[channel - 1][level];
            block.outputs[point] = curves.composite[level];
        }
    }
}

}  // namespace qm
