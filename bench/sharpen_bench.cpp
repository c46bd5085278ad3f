// Stages that sharpen or quieten rows, in megapixels a second on one thread and on eight.
#include <benchmark/benchmark.h>

#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/sharpen/adaptive_descreen.h"
#include "engine/sharpen/descreen_kernel.h"
#include "engine/sharpen/noise_reduction_stage.h"
#include "engine/sharpen/old_descreen_filter.h"
#include "engine/sharpen/red_eye_filter.h"
#include "engine/sharpen/screen_detection.h"
#include "engine/sharpen/sharpen_stage.h"

namespace qm {
namespace {

// Times filters on made-up rows of this width and reports megapixels a second. Each benchmark
// first prepares its stage or filter, if it has one, and then gives Measure a lambda. Measure
// limits the threads, makes a source and a destination and calls the lambda once per iteration, so
// neither the preparation nor the filling of the pictures is timed. The number of rows differs
// between benchmarks and enters the rate, so the results can still be compared.
constexpr int32_t kWidth = 6000;

// Rows of a picture with some noise, three planes.
template <class Sample>
struct Picture {
    // `rows` points into the buffer of `samples`. A copy of a Picture would therefore go on
    // viewing the buffer of the original.
    explicit Picture(int32_t count) : samples(size_t{3} * kWidth * count) {
        uint32_t random = 1;
        for (Sample& sample : samples) {
            // A fixed start and unsigned arithmetic that wraps at 32 bits give the same noise in
            // every run. Only the top four bits are used, 0 to 15, so bytes lie between 100 and
            // 115.
            random = random * 1664525 + 1013904223;
            // 257 spreads a byte over the 16-bit range, as 255 * 257 = 65535; here the samples run
            // from 25700 to 29555.
            sample = Sample((100 + (random >> 28)) * (sizeof(Sample) == 2 ? 257 : 1));
        }
        rows = PlanarRows(samples.data(), kWidth, count, 3);
    }
    std::vector<Sample> samples;
    Rows<Sample> rows;
};

// Runs `filter(in, out)` over `count` rows with all threads that the benchmark's argument allows.
template <class Sample, class Filter>
void Measure(benchmark::State& state, int32_t count, const Filter& filter) {
    const ThreadLimit limit(int(state.range(0)));
    const Picture<Sample> in(count);
    // Filled like the source, so its memory has already been touched when the timing starts.
    const Picture<Sample> out(count);
    for (auto _ : state) filter(in.rows, out.rows);
    state.counters["MP/s"] = benchmark::Counter(1e-6 * kWidth * count * double(state.iterations()),
                                                benchmark::Counter::kIsRate);
}

template <class Sample>
void Sharpen(benchmark::State& state) {
    SharpenSettings settings;
    settings.mode = SharpenMode::Usm;
    // The radius is the second argument, 1 or 3; the first is the number of threads, which Measure
    // reads.
    settings.radius = int(state.range(1));
    const SharpenStage stage(settings);
    Measure<Sample>(state, 400,
                    [&](const auto& in, const auto& out) { stage.Apply<Sample>(in, 0, out); });
}
BENCHMARK(Sharpen<uint8_t>)->ArgsProduct({{1, 8}, {1, 3}})->UseRealTime();
BENCHMARK(Sharpen<uint16_t>)->ArgsProduct({{1, 8}, {1, 3}})->UseRealTime();

template <class Sample>
void SmoothGrain(benchmark::State& state) {
    SharpenSettings settings;
    settings.mode = SharpenMode::Grain;
    const SharpenStage stage(settings);
    Measure<Sample>(state, 400,
                    [&](const auto& in, const auto& out) { stage.Apply<Sample>(in, 0, out); });
}
BENCHMARK(SmoothGrain<uint8_t>)->Arg(1)->Arg(8)->UseRealTime();
BENCHMARK(SmoothGrain<uint16_t>)->Arg(1)->Arg(8)->UseRealTime();

void ReduceNoise(benchmark::State& state) {
    const NoiseReductionStage stage(
        {.colorAmount = int(state.range(1)), .luminanceAmount = int(state.range(2))});
    Measure<uint16_t>(state, 200,
                      [&](const auto& in, const auto& out) { stage.Apply(in, 0, out); });
}
// The two products add up to four runs, in which either colour or luminance is at 50 and the other
// at 0. One product over both lists would also measure both together and neither.
BENCHMARK(ReduceNoise)
    ->ArgNames({"threads", "color", "luminance"})
    ->ArgsProduct({{1, 8}, {50}, {0}})
    ->ArgsProduct({{1, 8}, {0}, {50}})
    ->UseRealTime();

template <class Sample>
void CorrectRedEyes(benchmark::State& state) {
    const RedEyeFilter filter({}, {});
    Measure<Sample>(state, 200,
                    [&](const auto& in, const auto& out) { filter.Apply<Sample>(in, 0, out, {}); });
}
BENCHMARK(CorrectRedEyes<uint8_t>)->Arg(1)->Arg(8)->UseRealTime();
BENCHMARK(CorrectRedEyes<uint16_t>)->Arg(1)->Arg(8)->UseRealTime();

// Arguments: threads and size of the window.
template <class Sample>
void Descreen(benchmark::State& state) {
    const int size = int(state.range(1));
    // The same size goes to the kernel and to the filter, and the two have to agree. From 17 to 33
    // the window grows from 289 to 1089 pixels.
    const OldDescreenFilter filter(BuildKernel2D(MakeWindowedKernel(0.3, size, KernelWindow::Hann)),
                                   size);
    Measure<Sample>(state, 100,
                    [&](const auto& in, const auto& out) { filter.Apply<Sample>(in, 0, out); });
}
BENCHMARK(Descreen<uint8_t>)->ArgsProduct({{1, 8}, {17, 33}})->UseRealTime();
BENCHMARK(Descreen<uint16_t>)->ArgsProduct({{1, 8}, {17, 33}})->UseRealTime();

// A page of A4 at 600 pixels per inch: the plain filter, the one that keeps edges and text, and the
// search for the screen.
constexpr int32_t kPageRows = 5800;

void DescreenPage(benchmark::State& state) {
    // The same 0.18 is given to the adaptive filter below as its frequency, so the two page
    // benchmarks deal with the same screen.
    const OldDescreenFilter filter(BuildKernel2D(MakeWindowedKernel(0.18, 17, KernelWindow::Hann)),
                                   17);
    // A page is 34.8 megapixels, and each of Measure's two pictures takes 104.4 million bytes.
    Measure<uint8_t>(state, kPageRows,
                     [&](const auto& in, const auto& out) { filter.Apply<uint8_t>(in, 0, out); });
}
// Iterations(1) stops the library from repeating a page until it has a steady average, so the
// figure comes from a single pass.
BENCHMARK(DescreenPage)->Arg(1)->Arg(8)->UseRealTime()->Iterations(1);

void DescreenPageAdaptively(benchmark::State& state) {
    // Only the source is handed on; the destination that Measure makes stays unused here and in
    // FindScreenOfPage.
    Measure<uint8_t>(state, kPageRows, [&](const auto& in, const auto&) {
        DescreenAdaptively<uint8_t>(in, {.frequency = 0.18, .protectsText = true});
    });
}
BENCHMARK(DescreenPageAdaptively)->Arg(1)->Arg(8)->UseRealTime()->Iterations(1);

void FindScreenOfPage(benchmark::State& state) {
    Measure<uint8_t>(state, kPageRows, [&](const auto& in, const auto&) {
        // Nothing else reads the answer, so without DoNotOptimize the search could be left out by
        // the compiler.
        benchmark::DoNotOptimize(DetectScreen<uint8_t>(in, 600));
    });
}
BENCHMARK(FindScreenOfPage)->Arg(1)->Arg(8)->UseRealTime()->Iterations(1);

}  // namespace
}  // namespace qm
