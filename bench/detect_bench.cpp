// The searches for frames in seconds a megapixel of the scan, on one thread and on all.
#include <benchmark/benchmark.h>

#include "engine/base/threads/parallel.h"
#include "engine/detect/film_detector.h"
#include "engine/detect/frame_detector.h"
#include "support/scan_scene.h"

namespace qm::bench {
namespace {

// Times two searches for frames on scans that are drawn, not loaded: DetectFramesAndTargets on
// prints and a film strip, DetectFilmFrames on the same strip and a slide. Each benchmark hands
// its scene and a lambda with the search to Run. Run renders the scan once and limits the threads
// before it starts the timed loop.
constexpr test::SceneColor kLight{254, 254, 254};

// An A4 scan of prints at 150 ppi.
test::ScanScene MakePrints() {
    // About 1240 x 1754 pixels, or 2.2 megapixels.
    test::ScanScene scene(210, 297, 150, {245, 245, 245});
    int seed = 0;
    // Positions are centres in millimetres: the first print reaches from 18 to 98 across and from
    // 20 to 140 down before it is tilted. Each print gets a seed of its own, 1 to 4.
    for (const test::Placed& print : {test::Placed{58, 80, 80, 120, 3},
                                      {157, 60, 80, 60, -3},
                                      {157, 150, 70, 90},
                                      {66, 228, 90, 75, 1}})
        scene.DrawPicture(print, {20, 20, 20}, {200, 200, 200}, ++seed);
    return scene;
}

test::ScanScene MakeStrip() {
    test::ScanScene scene(260, 60, 300, kLight);
    scene.DrawStrip({130, 30, 230, 35, 1}, 6, {225, 150, 105}, {60, 30, 20}, {200, 130, 90});
    return scene;
}

test::ScanScene MakeSlide() {
    test::ScanScene scene(50, 50, 1200, {12, 12, 12});
    scene.DrawPicture({25, 25, 35, 23, 1}, {60, 60, 60}, {230, 230, 230}, 3);
    return scene;
}

template <class Search>
void Run(benchmark::State& state, const test::ScanScene& scene, Search search) {
    // Owns the samples that the rows below point into, so it has to live until the loop ends.
    const RowBlock scan = scene.Scan();
    const Rows<const uint8_t> pixels = scan.As<uint8_t>();
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(search(scene, pixels));
    // The rate is inverted to give seconds a megapixel: 10 passes over 2.2 megapixels in 4.4 s are
    // 5 a second, shown as 0.2. Starting with 1e-6 makes the whole product a double.
    state.counters["s/MP"] =
        benchmark::Counter(1e-6 * pixels.width * pixels.count * double(state.iterations()),
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void Prints(benchmark::State& state) {
    Run(state, MakePrints(), [](const test::ScanScene& scene, const Rows<const uint8_t>& pixels) {
        return DetectFramesAndTargets(pixels, scene.WidthCm(), scene.HeightCm(),
                                      FrameSearch::kReflective);
    });
}

void Strip(benchmark::State& state) {
    Run(state, MakeStrip(), [](const test::ScanScene& scene, const Rows<const uint8_t>& pixels) {
        return DetectFramesAndTargets(pixels, scene.WidthCm(), scene.HeightCm(),
                                      FrameSearch::kTransparent);
    });
}

void StripInHolder(benchmark::State& state) {
    Run(state, MakeStrip(), [](const test::ScanScene&, const Rows<const uint8_t>& pixels) {
        // The resolution must be the one MakeStrip draws with, and the area is the whole scan.
        return DetectFilmFrames(pixels,
                                {300, {0, 0, pixels.width, pixels.count}, {{36, 24}}, true, true});
    });
}

void SlideByEdges(benchmark::State& state) {
    Run(state, MakeSlide(), [](const test::ScanScene&, const Rows<const uint8_t>& pixels) {
        // Resolution and frame size repeat those of MakeSlide; the last two fields, which
        // StripInHolder sets, keep their defaults.
        return DetectFilmFrames(pixels, {1200, {0, 0, pixels.width, pixels.count}, {{35, 23}}});
    });
}

// The argument is the thread limit that Run reads. Real time is needed because the CPU time of the
// calling thread leaves out work done on others.
BENCHMARK(Prints)->Arg(1)->Arg(8)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Strip)->Arg(1)->Arg(8)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(StripInHolder)->Arg(1)->Arg(8)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SlideByEdges)->Arg(1)->Arg(8)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qm::bench
