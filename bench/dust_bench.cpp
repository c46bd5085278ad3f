// Removal of dust from a picture of 24 megapixels with 4,800 specks, from the picture itself and by
// an infrared channel, and the answer of the dialog's view to a moved slider.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "engine/retouch/dust/infrared_removal.h"
#include "engine/retouch/dust/visible_removal.h"
#include "row_bench.h"

namespace qm::bench {
namespace {

// Draws 3 x 3 specks at the same places into a picture and its infrared plane and times their
// removal. RemoveByPicture has only the picture to go by, while RemoveByInfrared estimates an
// offset between the two, fits a model with it and then removes. Both change the samples in place,
// so they restore a dusty copy before each pass with the clock stopped. AnswerSlider instead
// copies a part of the picture into a new buffer in each pass and leaves the Scan as it was.
struct Scan {
    Scan() : samples(MakePicture<uint8_t>()), infrared(size_t{1} * kWidth * kHeight) {
        std::minstd_rand random(1);
        if (std::getenv("QM_BENCH_PICTURE") == nullptr) DrawSoftShapes(random);
        for (uint8_t& sample : infrared) sample = static_cast<uint8_t>(218 + random() % 5);
        const Rows<uint8_t> image = Image();
        for (int i = 0; i < 4800; ++i) {
            const auto x = static_cast<int32_t>(random() % (kWidth - 4));
            const auto y = static_cast<int32_t>(random() % static_cast<uint32_t>(kHeight - 4));
            for (int32_t row = y; row < y + 3; ++row) {
                for (int32_t column = x; column < x + 3; ++column) {
                    for (int plane = 0; plane < 3; ++plane) image.At(column, row, plane) /= 7;
                    Infrared().At(column, row) = 33;
                }
            }
        }
    }
    // The ramps of the other benchmarks jump from row to row, as if there were scratches
    // everywhere.
    void DrawSoftShapes(std::minstd_rand& random) {
        const Rows<uint8_t> image = Image();
        for (int32_t y = 0; y < kHeight; ++y) {
            // The level stays between 68 and 188, and the grain adds at most 3, so the sum fits a
            // byte. The factor depends on the row alone and is computed once for it.
            const double height = 60 * std::cos(y * 0.002);
            for (int plane = 0; plane < 3; ++plane) {
                for (int32_t x = 0; x < kWidth; ++x) {
                    // Adding the plane shifts each wave by one radian, so the three planes differ
                    // and the picture isn't grey.
                    const double level = 128 + height * std::sin(x * 0.003 + plane);
                    image.At(x, y, plane) = static_cast<uint8_t>(level + random() % 4);
                }
            }
        }
    }
    Rows<uint8_t> Image() { return PlanarRows(samples.data(), kWidth, kHeight, 3); }
    Rows<uint8_t> Infrared() { return PlanarRows(infrared.data(), kWidth, kHeight, 1); }

    std::vector<uint8_t> samples;
    std::vector<uint8_t> infrared;
};

DustSettings MakeSettings() {
    DustSettings settings;
    // The defaults come first, so that the two values below replace theirs.
    SetDefaultDustSettings(settings, 1, false);
    settings.defectSize = 6;
    settings.detection = 50;
    return settings;
}

void RemoveByPicture(benchmark::State& state) {
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    Scan scan;
    // Taken after the constructor has drawn the specks. Without it, the second pass would search a
    // picture that is already cleaned.
    const std::vector<uint8_t> dusty = scan.samples;
    for (auto _ : state) {
        state.PauseTiming();
        // Both vectors have the same size, so the assignment reuses the memory and the rows keep
        // their address.
        scan.samples = dusty;
        state.ResumeTiming();
        PassProgress progress;
        RemoveVisibleDefects(scan.Image(), {.settings = MakeSettings()}, progress);
    }
    CountPixels(state);
}
QM_BENCH(RemoveByPicture);

void RemoveByInfrared(benchmark::State& state) {
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    Scan scan;
    // Copies the infrared plane too, so each pass starts from the same pair.
    const Scan dusty = scan;
    InfraredPicture picture{.resolution = 2400};
    // One entry for each 16-bit value, each holding its own index: 1000 becomes 1000 in both
    // directions, so the tables leave tones unchanged.
    std::vector<uint16_t> identity(65536);
    std::iota(identity.begin(), identity.end(), uint16_t{0});
    picture.tones.toLevels.fill(identity);
    picture.tones.toSamples.fill(identity);
    for (auto _ : state) {
        state.PauseTiming();
        scan = dusty;
        state.ResumeTiming();
        // Estimate and fit are inside the timed part, so the result covers the whole chain and not
        // only the removal.
        const auto offset = EstimateInfraredOffset<uint8_t>(
            scan.Image(), scan.Infrared(), {GetOffsetSearchRange({}, false), picture.resolution});
        // If no offset is found, the default one is used. The fit and the removal must get the
        // same offset, or the model would describe other pairs of pixels than those it is applied
        // to.
        const InfraredOffset used = offset.value_or(InfraredOffset{});
        PassProgress progress;
        RemoveInfraredDefects(
            scan.Image(), scan.Infrared(),
            {.picture = &picture,
             .offset = used,
             .model = FitInfraredModel<uint8_t>(scan.Image(), scan.Infrared(), used)},
            progress);
    }
    CountPixels(state);
}
QM_BENCH(RemoveByInfrared);

// Of 1600 x 1000 pixels, in milliseconds.
void AnswerSlider(benchmark::State& state) {
    Scan scan;
    for (auto _ : state) {
        // 160 pixels more than the view each way, which makes 80 on each side if split evenly.
        // Allocating and copying the part count towards the answer.
        std::vector<uint8_t> part(size_t{3} * 1760 * 1160);
        const Rows<uint8_t> view = PlanarRows(part.data(), 1760, 1160, 3);
        for (int32_t y = 0; y < view.count; ++y) {
            for (int plane = 0; plane < 3; ++plane) {
                // Copied row by row, because a row of the part is shorter than one of the picture.
                std::copy_n(scan.Image().Row(y, plane), view.width, view.Row(y, plane));
            }
        }
        PassProgress progress;
        RemoveVisibleDefects(view, {.settings = MakeSettings()}, progress);
    }
}
// Takes no argument and sets no ThreadLimit, unlike the two removals above.
BENCHMARK(AnswerSlider)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qm::bench
