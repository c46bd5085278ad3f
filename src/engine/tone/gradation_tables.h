// Turns the gradation settings of a frame into look-up tables: for the preview, for curve drawing
// and for the final image. Channel 0 is the master, 1-3 are red, green and blue.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/tone/tone_context.h"

namespace qm {

struct FrameSettings;
struct ToneChannelBlock;

// The byte gradation table of one channel. A length up to 256 gives 256 entries, a longer one as
// many input levels as asked.
std::vector<uint8_t> BuildFrameGradationTables(const ToneChannelBlock& block,
                                               const FrameSettings& frame, int channel,
                                               int32_t length, const ToneContext& context);

// The 256-entry table of the frame's own block without that channel's grey-balance correction.
std::vector<uint8_t> BuildChannelGradationTable(const FrameSettings& frame, int channel,
                                                const ToneContext& context);

// The bare curve through the seven tone points, for drawing.
std::vector<uint8_t> BuildCurveDisplayTable(const ToneChannelBlock& block, int32_t length);

struct ToneTableOptions {
    int32_t length = 65536;
    bool useFilm = true;      // false leaves a negative unturned
    double gammaDivisor = 1;  // the gamma that the samples already carry; 0 or less counts as 1
};
// The tone table composed with the gamma curve, with entries of 65536 levels. Where the frame asks
// for an inverted picture, the curve gets it so; line art is inverted by the caller when it is
// finished.
std::vector<uint16_t> BuildToneTable16(const ToneChannelBlock& block, const FrameSettings& frame,
                                       int channel, const ToneContext& context,
                                       const ToneTableOptions& options = {});

// Turns a negative whose samples carry `sampleGamma`, as the film mask of the frame does unless
// `maskGamma` names another one. Film curves start from light, so the gamma is taken out before
// them. The table has `length` entries of 65536 levels.
std::vector<uint16_t> BuildNegativeTable16(const ToneChannelBlock& block,
                                           const FrameSettings& frame, int channel, int32_t length,
                                           double sampleGamma, const ToneContext& context,
                                           double maskGamma = 0);

// 65536 levels as bytes.
std::vector<uint8_t> ReduceToBytes(const std::vector<uint16_t>& table);

// `BuildToneTable16` reduced to bytes. For a gamma other than the one in force change
// `context.gamma`.
std::vector<uint8_t> BuildByteToneTable(const ToneChannelBlock& block, const FrameSettings& frame,
                                        int channel, const ToneContext& context,
                                        const ToneTableOptions& options = {});

}  // namespace qm
