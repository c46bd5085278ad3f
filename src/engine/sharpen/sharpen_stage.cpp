/*
 * Runs the unsharp or the grain filter over a strip of rows in parallel. The constructor reduces
 * the mode to a number of context rows, where 0 means that there is nothing to do, and `Apply`
 * relies on that number. `Apply` first separates interleaved pixels into planes, then hands a row
 * filter to `FilterRows`, which calls it where enough neighbouring rows exist.
 */
#include "engine/sharpen/sharpen_stage.h"

#include <algorithm>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/image/oriented_rows.h"
#include "engine/sharpen/grain_rows.h"
#include "engine/sharpen/unsharp_rows.h"

namespace qm {
namespace {

constexpr int kRowsPerTask = 4;

// Gives a view of one plane on the same memory; no samples are copied.
template <class Sample>
Rows<Sample> PlaneOf(Rows<Sample> rows, int plane) {
    rows.data += plane * rows.planeStep;
    rows.planes = 1;
    return rows;
}

// Calls `filter(row, outRow, scratch)` for each row that has its context, and copies the others.
template <class Scratch, class Sample, class Filter>
void FilterRows(const Rows<const Sample>& in, int32_t firstRow, const Rows<Sample>& out,
                int contextRows, const Filter& filter) {
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            // Scratch memory belongs to one task, so rows filtered at the same time do not
            // overwrite each other's intermediate values.
            Scratch scratch;
            for (int32_t y = int32_t(first); y < last; ++y) {
                const int32_t row = firstRow + y;
                // With 10 input rows and 3 context rows, rows 3 to 6 are filtered; row 7 would
                // need row 10, which does not exist.
                if (row >= contextRows && row + contextRows < in.count) {
                    filter(row, y, scratch);
                    continue;
                }
                for (int plane = 0; plane < in.planes; ++plane) {
                    std::copy_n(in.Row(row, plane), in.width, out.Row(y, plane));
                }
            }
        },
        kRowsPerTask);
}

}  // namespace

SharpenStage::SharpenStage(const SharpenSettings& settings, bool isLab)
    : m_settings(settings), m_isLab(isLab), m_contextRows(0) {
    const SharpenMode mode = settings.mode;
    const bool isUsm =
        mode == SharpenMode::Usm || mode == SharpenMode::UsmDescreen || IsAutoSharpenMode(mode);
    // A radius of 0 would switch the filter off, as `IsNeutral` looks at this number alone. Modes
    // that match neither test keep 0, and so does grain on Lab pictures or with a threshold of 0.
    if (isUsm) m_contextRows = settings.radius;
    if (IsGrainMode(mode) && !isLab && settings.grainThreshold > 0) m_contextRows = 3;
}

template <class Sample>
void SharpenStage::Apply(const Rows<const Sample>& in, int32_t firstRow,
                         const Rows<Sample>& out) const {
    if (IsNeutral()) {
        CopyRows(in.Part(firstRow, out.count), out);
        return;
    }
    // The filters want the pixels of a plane side by side.
    if (in.pixelStep != 1 || out.pixelStep != 1) {
        const auto planar = [&](std::vector<Sample>& memory, int32_t count) {
            memory.resize(size_t(in.width) * count * in.planes);
            return PlanarRows(memory.data(), in.width, count, in.planes);
        };
        // These own the memory behind the two views, so they must live until the result is copied
        // out. The context rows are converted too, which keeps `firstRow` valid for the inner
        // call.
        std::vector<Sample> source;
        std::vector<Sample> result;
        const Rows<Sample> planarIn = planar(source, in.count);
        const Rows<Sample> planarOut = planar(result, out.count);
        CopyRows(in, planarIn);
        // The template argument is spelled out because `Rows<Sample>` has to be converted to
        // `Rows<const Sample>`, which deduction would not do.
        Apply<Sample>(planarIn, firstRow, planarOut);
        CopyRows<Sample>(planarOut, out);
        return;
    }
    if (IsGrainMode(m_settings.mode)) {
        // Levels of 8 bits as levels of the samples, squared.
        const double square = sizeof(Sample) == 1 ? 1 : in.planes == 1 ? 65025 : 65536;
        // The threshold goes in squared: 15 becomes 225 for 8-bit samples and 65536 * 225 =
        // 14,745,600 for 16-bit samples in three planes.
        const GrainFilter filter(square * m_settings.grainThreshold * m_settings.grainThreshold,
                                 m_settings.grainIntensity);
        FilterRows<GrainFilter::Scratch>(
            in, firstRow, out, m_contextRows, [&](int32_t row, int32_t outRow, auto& scratch) {
                for (int plane = 0; plane < in.planes; ++plane) {
                    filter.FilterRow(in, row, plane, out.Row(outRow, plane), scratch);
                }
            });
        return;
    }
    // A Lab picture of three planes makes three groups of one plane, each masked by itself.
    // Otherwise a single group gives the mask all planes of a row at once.
    const int groups = m_isLab ? in.planes : 1;
    const UnsharpMask<Sample> filter(m_settings, in.planes / groups);
    using Scratch = typename UnsharpMask<Sample>::Scratch;
    FilterRows<Scratch>(
        in, firstRow, out, m_contextRows, [&](int32_t row, int32_t outRow, auto& scratch) {
            if (groups == 1) {
                filter.FilterRow(in, row, out, outRow, scratch);
                return;
            }
            for (int plane = 0; plane < groups; ++plane) {
                filter.FilterRow(PlaneOf(in, plane), row, PlaneOf(out, plane), outRow, scratch);
            }
        });
}

template void SharpenStage::Apply(const Rows<const uint8_t>&, int32_t, const Rows<uint8_t>&) const;
template void SharpenStage::Apply(const Rows<const uint16_t>&, int32_t,
                                  const Rows<uint16_t>&) const;

}  // namespace qm
