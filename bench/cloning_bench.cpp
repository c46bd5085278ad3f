// Cloned pixels on a preview: painting 5,000 stored stamps again, as undo does, and one more.
#include <random>

#include "engine/retouch/cloning/clone_painter.h"
#include "row_bench.h"

namespace qm::bench {
namespace {

// Times PaintStrokes over a three-plane preview of random bytes, with one stroke of 40 x 40
// stamps. Retouched builds the samples and the stroke before the timed loop, and the argument is
// the number of stamps. Each pass paints the same stroke over what the pass before left in the
// samples.
constexpr int32_t kPreviewWidth = 1600, kPreviewHeight = 1000;

struct Retouched {
    explicit Retouched(size_t stamps) : samples(size_t{3} * kPreviewWidth * kPreviewHeight) {
        // The seed is fixed, so each run gets the same picture and the same stamps.
        std::minstd_rand random(1);
        for (uint8_t& sample : samples) sample = static_cast<uint8_t>(random());
        // Gives x from 0 to 1559 and y from 0 to 959, so a 40-pixel square that starts there ends
        // inside the preview.
        const auto place = [&] {
            return POINT{static_cast<int32_t>(random() % (kPreviewWidth - 40)),
                         static_cast<int32_t>(random() % (kPreviewHeight - 40))};
        };
        stroke.brush = {.width = 40, .height = 40};
        for (size_t i = 0; i < stamps; ++i) stroke.stamps.push_back({place(), place()});
    }

    std::vector<uint8_t> samples;
    CloneStroke stroke;
};

void PaintStamps(benchmark::State& state) {
    Retouched picture(static_cast<size_t>(state.range(0)));
    const ClonePiece<uint8_t> piece{
        PlanarRows(picture.samples.data(), kPreviewWidth, kPreviewHeight, 3), {0, 0}};
    // A unit is a pixel.
    const DoubleRect inches{0, 0, double(kPreviewWidth) / kCloneUnitsPerInch,
                            double(kPreviewHeight) / kCloneUnitsPerInch};
    const ClonePlace place = PlaceCloning(inches, inches, {kPreviewWidth, kPreviewHeight});
    for (auto _ : state) {
        PaintStrokes<uint8_t>({&piece, 1}, place, {&picture.stroke, 1});
    }
}
BENCHMARK(PaintStamps)->Arg(1)->Arg(5000)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qm::bench
