#include "engine/tone/line_transform.h"

#include "engine/base/table_math.h"
#include "engine/tone/gamma_tables.h"
#include "engine/tone/gradation_tables.h"

namespace qm {
namespace {
constexpr int32_t kLevels = 65536;
}

std::optional<ToneChain> SetupLineTransform(const LineTransformSettings& settings) {
    const FrameSettings& frame = settings.frame;
    if (!(settings.inputGamma > 0) || !(settings.outputGamma > 0)) return std::nullopt;
    const int channels = frame.imageKind == kColorImageKind ? 3 : 1;
    const bool isRawData = frame.bitsPerChannel == 16 && frame.hdrOutput != 0;
    const bool negative = settings.negative && !isRawData;

    ToneChain chain;
    if (channels == 3 && !isRawData) chain.transform = settings.transform;
    const bool changesGamma = isRawData || chain.transform;
    if (changesGamma) {
        std::vector<uint16_t> table(kLevels);
        BuildGammaTable(table, kLevels, settings.outputGamma / settings.inputGamma,
                        settings.context.limitGammaSlope);
        chain.input = {std::move(table)};
    }

    ToneContext context = settings.context;
    context.negative = negative;
    context.gamma = settings.outputGamma;
    // The curve of a negative needs the samples' own gamma, which is then taken out again.
    const bool undoesInput = negative && changesGamma;
    const double divisor =
        undoesInput || !changesGamma ? settings.inputGamma : settings.outputGamma;
    for (int i = 0; i < channels; ++i) {
        const int channel = channels == 3 ? i + 1 : 0;
        const ToneChannelBlock& block = frame.toneBlocks[channel];
        if (settings.outputBits == 16) {
            if (isRawData) break;  // the samples stay
            chain.tones16.push_back(
                BuildToneTable16(block, frame, channel, kLevels, kLevels, true, divisor, context));
            if (undoesInput) ApplyInverseInPlace16(chain.tones16[i], chain.input[0], kLevels);
        } else if (isRawData) {
            std::vector<uint8_t> table(kLevels);
            FillLinearBytes(table);
            chain.tones8.emplace_back(std::move(table));
        } else {
            std::vector<uint8_t> table =
                BuildByteToneTable(block, frame, channel, kLevels, true, divisor, context);
            if (undoesInput) ApplyInverseInPlace8(table, chain.input[0], kLevels);
            chain.tones8.emplace_back(std::move(table));
        }
    }
    return chain;
}

}  // namespace qm
