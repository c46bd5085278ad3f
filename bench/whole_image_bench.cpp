// Corrections that hold a whole image: a picture of a camera with 24 megapixels, and a scan of 100
// with 16 bits. "check" changes when a pixel does. The memory is that of the process, so ask for
// one benchmark at a time with --benchmark_filter.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <string>
#include <utility>

#include "engine/base/threads/parallel.h"
#include "engine/frames/dust_settings.h"
#include "engine/image/progress_image.h"
#include "engine/image/spooled_rows.h"
#include "engine/image/turned_rows.h"
#include "engine/retouch/dust/visible_removal.h"
#include "engine/sharpen/descreening.h"
#include "engine/tone/contrast_optimisation.h"

namespace qm {
namespace {

// Handed to the corrections too, so their temporary rows and the input images share one disk.
const std::string kFolder = std::filesystem::temp_directory_path();

struct Form {
    int32_t width, height;
    int bytes;
};
// The "form" argument is an index into this list, so its order is part of each benchmark's name.
// With three planes the images take 72 MB and 600 MB.
constexpr Form kForms[] = {{6000, 4000, 1}, {10000, 10000, 2}};

// Waves of a screen on smooth tones.
template <class Sample>
void Fill(const Rows<Sample>& rows) {
    // Minus one wraps to the largest value of an unsigned sample, 255 or 65535. A signed sample
    // type would break this.
    constexpr double kMost = Sample(-1);
    std::vector<double> across(rows.width);
    for (size_t x = 0; x < across.size(); ++x) {
        const auto place = static_cast<double>(x);
        // The part that depends on x alone is worked out once for all rows and planes. The first
        // wave repeats about every 4.5 pixels, the second about every 1885.
        across[x] = 0.15 * std::sin(place * 1.4) + 0.1 * std::sin(place / 300);
    }
    // Each task writes only its own rows and merely reads `across`, so the tasks need no lock.
    ParallelRows(rows.count, [&](int64_t first, int64_t last) {
        for (auto y = static_cast<int32_t>(first); y < last; ++y) {
            for (int plane = 0; plane < rows.planes; ++plane) {
                // The amplitudes here and in `across` add up to 0.5 around a middle of 0.5. The
                // sum therefore stays within 0 ... 1 and needs no clamp before it becomes a
                // sample. The plane shifts the phase, so that the channels differ.
                const double down =
                    0.5 + 0.15 * std::sin(y * 1.4 + plane) + 0.1 * std::sin(y / 200.0);
                Sample* const to = rows.Row(y, plane);
                for (size_t x = 0; x < across.size(); ++x)
                    to[x] = static_cast<Sample>((down + across[x]) * kMost);
            }
        }
    });
}

SpooledRows MakeImage(const Form& form) {
    SpooledRows rows =
        std::move(*SpooledRows::Create(form.width, form.height, 3, form.bytes, kFolder));
    // The sample type has to agree with the bytes per sample that the rows were created with.
    if (form.bytes == 2) {
        Fill(rows.All<uint16_t>());
    } else {
        Fill(rows.All<uint8_t>());
    }
    return rows;
}

double PeakMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives this in kilobytes. It is a high-water mark that never falls, so making the input
    // and all earlier rounds count as well.
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

// Call this with the timer paused, for it reads every byte of the image. Each round overwrites the
// counters, so the last one is what gets shown.
void Report(benchmark::State& state, const SpooledRows& result) {
    uint32_t check = 0;
    const uint8_t* const bytes = result.RowData(0);
    // The order of the bytes matters: 1, 2 gives 33, but 2, 1 gives 63. Overflow wraps, as it may
    // for unsigned numbers. The loop takes the rows as one block that ends where the row after the
    // last would begin.
    for (const uint8_t* p = bytes; p < result.RowData(result.Count()); ++p) check = check * 31 + *p;
    state.counters["check"] = check;
    state.counters["peak MB"] = PeakMegabytes();
}

// Arguments: the form, whether edges and text are kept, and the image's size in per cent.
void Descreen(benchmark::State& state) {
    const Form& form = kForms[state.range(0)];
    const auto percent = static_cast<int32_t>(state.range(2));
    DescreenSettings settings{.scanResolution = 600,
                              .outputResolution = 6.0 * percent,
                              .window = 25,
                              .retainsEdges = state.range(1) != 0,
                              .retainsText = state.range(1) != 0,
                              .sensitivity = 50,
                              .adaptation = 50};
    settings.SetRuling(133);
    for (auto _ : state) {
        state.PauseTiming();
        // `RemoveScreen` takes the scan over, so every round needs a new one. It is filled while
        // the timer stands still.
        SpooledRows scan = MakeImage(form);
        state.ResumeTiming();
        const auto [image, error] =
            RemoveScreen(std::move(scan), {form.width * percent / 100, form.height * percent / 100},
                         settings, kFolder);
        state.PauseTiming();
        if (!image) return state.SkipWithError("no image");
        Report(state, *image);
        state.ResumeTiming();
    }
}
// Six runs: both forms with and without kept edges at half size, then the small form alone at 75
// and 100 per cent. The CPU time is that of the whole process, so the work of other threads is
// counted too.
BENCHMARK(Descreen)
    ->ArgNames({"form", "keeps edges", "percent"})
    ->ArgsProduct({{0, 1}, {0, 1}, {50}})
    ->Args({0, 0, 75})
    ->Args({0, 0, 100})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(3);

void OptimiseContrast(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        // A new image for each round, since the one handed to the correction is also the one
        // reported. Reusing it would let one round work on the result of the round before.
        const SpooledRows image = MakeImage(kForms[state.range(0)]);
        state.ResumeTiming();
        ApplyContrastOptimisation(image, {});
        state.PauseTiming();
        Report(state, image);
        state.ResumeTiming();
    }
}
BENCHMARK(OptimiseContrast)
    ->ArgName("form")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(3);

void RemoveDust(benchmark::State& state) {
    DustSettings settings;
    SetDefaultDustSettings(settings, 1, false);
    for (auto _ : state) {
        state.PauseTiming();
        const SpooledRows image = MakeImage(kForms[state.range(0)]);
        state.ResumeTiming();
        PassProgress progress;
        const VisibleRemoval removal{.settings = settings, .temporaryFolder = kFolder};
        // Picks the sample type by the same rule as `MakeImage`.
        if (image.BytesPerSample() == 2) {
            RemoveVisibleDefects(image.All<uint16_t>(), removal, progress);
        } else {
            RemoveVisibleDefects(image.All<uint8_t>(), removal, progress);
        }
        state.PauseTiming();
        Report(state, image);
        state.ResumeTiming();
    }
}
BENCHMARK(RemoveDust)
    ->ArgName("form")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(3);

// The same rows over and over.
class RepeatedRows : public FinishedRows {
 public:
    // Only 256 rows are held, whatever the height. For the large form that is about 15 MB instead
    // of 600, so the peak tells more about the turning than about its source.
    explicit RepeatedRows(const Form& form)
        : m_format{form.width, form.height, PixelKind::Rgb, 8 * form.bytes},
          m_pictures({form.width, form.height}, 3, {}),
          m_rows(MakeImage({form.width, 256, form.bytes})) {}

    const FinalImageFormat& Format() const override { return m_format; }
    std::string Read(int32_t count, RowBlock& rows) override {
        // The least of what is asked for, what is held and what is left. With 4000 rows and
        // requests for 256, fifteen full blocks are followed by one of 160 and then by an empty
        // one, which marks the end.
        count = std::min({count, m_rows.Count(), m_format.height - m_read});
        // Must come before the copy, which takes its row size and its destination from the block.
        rows.Reset(m_format.width, count, 3, m_rows.BytesPerSample());
        std::copy_n(m_rows.RowData(0), rows.RowBytes() * static_cast<size_t>(count), rows.Data());
        m_read += count;
        return {};
    }
    const ProgressImage& Pictures() const override { return m_pictures; }

 private:
    FinalImageFormat m_format;
    ProgressImage m_pictures;
    SpooledRows m_rows;
    // Never goes back, so an object can be read through once; `Straighten` makes a new one for
    // each round.
    int32_t m_read = 0;
};

// A frame that stands askew by three degrees.
void Straighten(benchmark::State& state) {
    const Form& form = kForms[state.range(0)];
    // 0.05 radians are about 2.9 degrees. At 92 per cent the small frame is 5520 x 3680 and needs
    // about 5697 x 3951 once turned, which still fits into 6000 x 4000.
    const RowsTurn turn{.fineRotation = 0.05F,
                        .frame = {form.width * 92 / 100, form.height * 92 / 100},
                        .box = {form.width, form.height},
                        .temporaryFolder = kFolder};
    for (auto _ : state) {
        state.PauseTiming();
        RepeatedRows source(form);
        state.ResumeTiming();
        TurnedRows image(source, turn);
        RowBlock rows;
        uint32_t check = 0;
        // An error text or an empty block ends the loop; `Read` has to run first, as it sets the
        // count. Only one byte from the middle of each block's first row enters the check, which
        // keeps its cost out of the measured time.
        while (image.Read(256, rows).empty() && rows.Count() > 0)
            check = check * 31 + rows.Data()[rows.RowBytes() / 2];
        state.counters["check"] = check;
    }
    state.counters["peak MB"] = PeakMegabytes();
}
BENCHMARK(Straighten)
    ->ArgName("form")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(3);

}  // namespace
}  // namespace qm
