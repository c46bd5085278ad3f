/*
 * Reads several passes over an original into spooled rows and joins them when finished rows are
 * asked for. `ScanStart` has to succeed first; after that `ScanLines` may ask for strips in any
 * order, since joining only reads the passes. Passes with rising exposure are brought to the
 * brightness of the first one while they are read, so that `JoinExposures` can compare and blend
 * their values directly.
 */
#include "engine/pipeline/multiscan.h"

#include <algorithm>
#include <array>

#include "engine/base/threads/parallel.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/frame_source.h"
#include "engine/image/progress.h"

namespace qm {
namespace {

constexpr int kMostPasses = 16;
constexpr int32_t kRowsTogether = 64;
constexpr int kScanningText = 16025;

constexpr int kSaturated = 62000;  // samples above may have lost their shape
// Lies above every limit in `kRanges`, so a sample marked with it is passed over when exposures
// are joined.
constexpr uint16_t kUnusable = 65535;

// A pass counts alone below `sure` and not at all from `limit` on; between them it fades. Scaling
// can mix usable and unusable samples there.
struct PassRange {
    int sure;
    int limit;
};
// Halfway between the highest value that a usable sample has after scaling and `kUnusable`. For
// exposure 2 these are 31000 and 65535, which gives 48268.
constexpr int FindLimit(int exposure) { return 65535 - (65535 - kSaturated / exposure) / 2; }
// Entry k belongs to pass k. The ranges are 43101 to 48268, 40518 to 43101 and 20259 to 40518.
// Entry 0 is never looked up, because the first pass is the last resort.
constexpr std::array<PassRange, 4> kRanges{
    {{0, 0},
     {std::max(FindLimit(2) / 2, FindLimit(3)), FindLimit(2)},
     {std::max(FindLimit(3) / 2, FindLimit(4)), FindLimit(3)},
     {FindLimit(4) / 2, FindLimit(4)}}};

uint16_t Fade(uint16_t value, uint16_t darker, PassRange range) {
    if (value < range.sure) return value;
    // The weight falls evenly from 1 at `sure` to 0 at `limit`. In the last range a value of 30389
    // has a weight of about 0.5, so with a darker value of 30000 the result is 30194. Callers pass
    // only values below the limit, which keeps the weight above 0.
    const double part = double(range.limit - value) / std::max(range.limit - range.sure, 1);
    return static_cast<uint16_t>(value * part + darker * (1 - part));
}

// Brings a pass to the brightness of the first one.
void ScaleExposure(const Rows<uint16_t>& rows, int pass) {
    const auto exposure = static_cast<uint16_t>(pass + 1);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t plane = 0; plane < rows.planes; ++plane) {
            uint16_t* const row = rows.Row(y, plane);
            // Saturation has to be tested before dividing, since afterwards the value would look
            // usable. In the pass with twice the exposure 50000 becomes 25000, but 62001 becomes
            // 65535.
            for (int32_t x = 0; x < rows.width; ++x)
                row[x] = row[x] > kSaturated ? kUnusable : row[x] / exposure;
        }
    }
}

}  // namespace

bool IsMultiscanScan(const FrameSettings& frame, const FrameSource& source) {
    return frame.bitsPerChannel >= 8 && ((source.canMultiScan && frame.multiScanLevel != 0) ||
                                         (source.canMultiExpose && frame.multiExposure != 0));
}

uint16_t JoinExposures(std::span<const uint16_t> passes) {
    if (passes.size() == 2) {
        // The second of two has the range of the last of four.
        return passes[1] < kRanges[3].limit ? Fade(passes[1], passes[0], kRanges[3]) : passes[0];
    }
    // Goes from the brightest pass down and stops at the first one below its limit. For 20000,
    // 20500, 65535, 65535 the last two are passed over, and 20500 counts alone as it is below
    // 43101. There must be at least one value, or the size less 1 would wrap.
    for (size_t k = std::min(passes.size(), kRanges.size()) - 1; k > 0; --k)
        if (passes[k] < kRanges[k].limit) return Fade(passes[k], passes[k - 1], kRanges[k]);
    return passes[0];
}

ImageError Multiscan::ScanStart(PassSource& source) {
    const bool isPossible =
        m_settings.passes >= 1 && m_settings.passes <= kMostPasses &&
        (!m_settings.hasExposures || m_settings.passes == 2 || m_settings.passes == 4);
    if (!isPossible) return kImageFileError;
    // Passes with exposures are read with 16 bits whatever `bits` says.
    const bool isWide = m_settings.hasExposures || m_settings.bits == 16;
    const ImageError error = isWide ? ReadPasses<uint16_t>(source) : ReadPasses<uint8_t>(source);
    // Without passes `Finish` gives false, so a scan that broke off can't deliver rows.
    if (error != kNoImageError) m_passes.clear();
    return error;
}

template <class Sample>
ImageError Multiscan::ReadPasses(PassSource& source) {
    // All room is taken before the first pass, so that a full disk shows at once.
    for (int pass = 0; pass < m_settings.passes; ++pass) {
        auto rows = SpooledRows::Create(m_settings.width, m_settings.height, m_settings.planes,
                                        sizeof(Sample), m_settings.temporaryFolder);
        if (!rows) return kDiskFullError;
        m_passes.push_back(std::move(*rows));
    }
    const ProgressScope progress(kScanningText);
    const int64_t total = int64_t{m_settings.height} * m_settings.passes;
    for (int pass = 0; pass < m_settings.passes; ++pass) {
        for (int32_t row = 0; row < m_settings.height; row += kRowsTogether) {
            // The strip is a view of the spooled rows, so the source fills them without a copy.
            const Rows<Sample> rows =
                m_passes[pass].Strip<Sample>(row, std::min(kRowsTogether, m_settings.height - row));
            if (StepProgress(int64_t{m_settings.height} * pass + row, total, pass + 1,
                             m_settings.passes)) {
                return kImageCancelled;
            }
            if (!source.ReadRows(pass, row, rows)) return kImageFileError;
            if constexpr (sizeof(Sample) == 2) {
                // The first pass is the measure for the others and stays as it is.
                if (m_settings.hasExposures && pass > 0) ScaleExposure(rows, pass);
            }
        }
    }
    return kNoImageError;
}

template <class Sample>
void Multiscan::Join(int32_t firstRow, const Rows<Sample>& rows) const {
    ParallelRows(rows.count, [&](int64_t first, int64_t last) {
        // Made inside the body, so that parts running at the same time don't share them.
        std::vector<const Sample*> passes(m_passes.size());
        std::vector<uint16_t> values(m_passes.size());
        for (auto y = static_cast<int32_t>(first); y < last; ++y) {
            for (int32_t plane = 0; plane < rows.planes; ++plane) {
                for (size_t k = 0; k < passes.size(); ++k)
                    passes[k] = m_passes[k].All<Sample>().Row(firstRow + y, plane);
                Sample* const row = rows.Row(y, plane);
                for (int32_t x = 0; x < rows.width; ++x) {
                    uint32_t sum = 0;
                    // Even 16 passes of 65535 add up to only 1048560, far within 32 bits. The
                    // average below drops its fraction.
                    for (size_t k = 0; k < passes.size(); ++k) sum += values[k] = passes[k][x];
                    row[x] = static_cast<Sample>(m_settings.hasExposures
                                                     ? JoinExposures(values)
                                                     : sum / static_cast<uint32_t>(passes.size()));
                }
            }
        }
    });
}

template <class Out>
bool Multiscan::Finish(int32_t firstRow, const Rows<Out>& rows) const {
    // Subtracting from the height, rather than adding to `firstRow`, avoids an overflow with large
    // row numbers.
    if (m_passes.empty() || firstRow < 0 || rows.count > m_settings.height - firstRow ||
        rows.width != m_settings.width || rows.planes != m_settings.planes) {
        return false;
    }
    const bool isWide = m_passes.front().BytesPerSample() == 2;
    if (!m_settings.tones) {
        // Joining keeps the depth of the passes, so without tones only rows of that depth can be
        // filled.
        if (isWide != (sizeof(Out) == 2)) return false;
        Join(firstRow, rows);
        return true;
    }
    if (!isWide) return false;
    std::vector<uint16_t> samples(size_t{1} * rows.width * rows.count * rows.planes);
    const Rows<uint16_t> joined = PlanarRows(samples.data(), rows.width, rows.count, rows.planes);
    Join(firstRow, joined);
    return m_settings.tones->Apply<Out>(joined, rows);
}

bool Multiscan::ScanLines(int32_t firstRow, const Rows<uint8_t>& rows) const {
    return Finish(firstRow, rows);
}
bool Multiscan::ScanLines(int32_t firstRow, const Rows<uint16_t>& rows) const {
    return Finish(firstRow, rows);
}

}  // namespace qm
