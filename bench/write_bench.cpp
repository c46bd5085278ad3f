// Writers of image files: how long a finished image of 24 megapixels keeps them busy. The rows come
// from memory, the files go to the folder for temporary files.
#include <benchmark/benchmark.h>

#include <cstring>

#include "engine/base/files/temp_files.h"
#include "engine/formats/image_writer.h"

namespace qm {
namespace {

// Three bytes for a pixel make rows of 18,000 bytes and an image of 72,000,000.
constexpr FinalImageFormat kFormat{6000, 4000, PixelKind::Rgb, 8};

class MemoryRows : public FinishedRows {
 public:
    explicit MemoryRows(const std::vector<uint8_t>& samples)
        : m_samples(samples), m_pictures({kFormat.width, kFormat.height}, 3, {}) {}
    const FinalImageFormat& Format() const override { return kFormat; }
    const ProgressImage& Pictures() const override { return m_pictures; }
    std::string Read(int32_t count, RowBlock& rows) override {
        // After the last row the count becomes 0, which tells the writer that the image has ended.
        rows.Reset(kFormat.width, std::min(count, kFormat.height - m_next), 3, 1);
        std::memcpy(rows.Data(), &m_samples[m_next * rows.RowBytes()],
                    rows.Count() * rows.RowBytes());
        m_next += rows.Count();
        return {};
    }

 private:
    // Not a copy: the samples must outlive this object. `Write` keeps them outside its loop.
    const std::vector<uint8_t>& m_samples;
    ProgressImage m_pictures;
    int32_t m_next = 0;
};

void Write(benchmark::State& state, WriterKind kind, Orientation orientation) {
    // The one byte more lets the last, empty `Read` take the address of element 72,000,000.
    std::vector<uint8_t> samples(size_t{3} * kFormat.width * kFormat.height + 1);
    for (size_t i = 0; i < samples.size(); ++i) {
        // A ramp of 0 ... 199 that repeats three times in a row, plus an uneven 0 ... 7. The sum
        // is at most 206 and fits into a byte.
        samples[i] = static_cast<uint8_t>(i % 6000 / 30 + i * 2654435761 % 8192 / 1024);
    }
    WriteRequest request;
    request.path = EnsureTempFolder().value_or("") + "written";
    request.turn.temporaryFolder = EnsureTempFolder().value_or("");
    request.turn.orientation = orientation;
    for (auto _ : state) {
        // New for each round, as the position in the rows doesn't rewind.
        MemoryRows rows(samples);
        const WriteResult result = CreateImageWriter(kind)->Write(rows, request);
        if (result.outcome != WriteResult::kWritten) state.SkipWithError(result.problem.c_str());
    }
    // 24 megapixels for each round. The flag multiplies by the rounds and divides by the time: 10
    // rounds in 2 seconds show 120.
    state.counters["MP/s"] = benchmark::Counter(kFormat.width * 1e-6 * kFormat.height,
                                                benchmark::Counter::kIsIterationInvariantRate);
}

BENCHMARK_CAPTURE(Write, tiff, WriterKind::Tiff, Orientation{})->UseRealTime();
// The same writer as above, so the difference between the two is the price of turning.
BENCHMARK_CAPTURE(Write, tiff_turned, WriterKind::Tiff, Orientation{false, true, true})
    ->UseRealTime();
BENCHMARK_CAPTURE(Write, jpeg, WriterKind::Jpeg, Orientation{})->UseRealTime();
BENCHMARK_CAPTURE(Write, eps, WriterKind::Eps, Orientation{})->UseRealTime();
BENCHMARK_CAPTURE(Write, pdf, WriterKind::Pdf, Orientation{})->UseRealTime();

}  // namespace
}  // namespace qm
