/*
 * Builds the chain of tables that takes combined lines to their output: a gamma table and a colour
 * transform where needed, and a tone table for each channel. Where the gamma table is used, the
 * tone tables allow for it, so a change to one needs a change to the other. Unprocessed frames get
 * the gamma table but no curves and no transform.
 */
#include "engine/tone/line_transform.h"

#include "engine/base/math/table_math.h"
#include "engine/tone/gamma_tables.h"
#include "engine/tone/gradation_tables.h"

namespace qm {
namespace {
constexpr int32_t kLevels = 65536;
}

std::optional<ToneChain> SetupLineTransform(const LineTransformSettings& settings) {
    const FrameSettings& frame = settings.frame;
    // Written this way round so that a gamma of NaN fails too.
    if (!(settings.inputGamma > 0) || !(settings.outputGamma > 0)) return std::nullopt;
    const int channels = frame.imageKind == kColorImageKind ? 3 : 1;
    const bool isRawData = IsUnprocessed(frame);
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
    // Behind the gamma table the samples already carry the output gamma, so the tone table has a
    // gamma of 1 left to apply. Without it, an output of 2.2 and an input of 1.8 leave about 1.22.
    const double divisor = changesGamma ? settings.outputGamma : settings.inputGamma;
    for (int i = 0; i < channels; ++i) {
        const int channel = channels == 3 ? i + 1 : 0;
        const ToneChannelBlock& block = frame.toneBlocks[channel];
        if (isRawData) {
            if (settings.outputBits == 16) break;  // the samples stay
            std::vector<uint8_t> table(kLevels);
            FillLinearBytes(table);
            chain.tones8.emplace_back(std::move(table));
            continue;
        }
        std::vector<uint16_t> table;
        // The sample gamma is taken out inside the negative's table, so a gamma table in front has
        // to be cancelled there.
        if (negative) {
            table =
                BuildNegativeTable16(block, frame, channel, kLevels, settings.inputGamma, context);
            // It starts from the samples as they were.
            if (changesGamma) ApplyInverseInPlace16(table, chain.input[0], kLevels);
        } else {
            table = BuildToneTable16(block, frame, channel, context, {.gammaDivisor = divisor});
        }
        if (settings.outputBits == 16) {
            chain.tones16.push_back(std::move(table));
        } else {
            chain.tones8.emplace_back(ReduceToBytes(table));
        }
    }
    return chain;
}

}  // namespace qm
