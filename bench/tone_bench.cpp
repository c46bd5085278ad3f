// The tone stages in megapixels a second, on one thread and on all.
#include <algorithm>
#include <limits>

#include "engine/color/color_matrix.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/image_job.h"
#include "engine/image/spooled_rows.h"
#include "engine/raw/camera_color.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/contrast_optimisation.h"
#include "engine/tone/final_tone.h"
#include "row_bench.h"

namespace qm::bench {
namespace {

// Measures stages that change tones and colours, from a single matrix to the whole chain that
// PrepareFinalToneTables builds. The benchmarks that go through Run prepare their matrix, tables
// or chain first and pass a lambda that applies it to a part of the rows; the threads share what
// was prepared and nothing of its making is timed. PrepareTables and AdaptiveContrast have loops
// of their own, the one because the making is what it times, the other because its stage takes a
// whole image.
template <class Sample>
void SaturationMatrix(benchmark::State& state) {
    const Matrix3x3 matrix = BuildSaturationMatrix(1.3);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplyColorMatrix(matrix, in, out);
    });
}

void RgbToLab(benchmark::State& state) {
    // MakePicture only casts the tones to float, so the samples keep the 16-bit scale up to 65535
    // instead of ending at 1; the 65535 given here fits that.
    const ColorMatrix matrix(
        {{{0.6097f, 0.3111f, 0.0195f}, {0.2053f, 0.6257f, 0.0609f}, {0.1492f, 0.0632f, 0.7446f}}},
        65535, 100);
    Run<float>(state, [&](const Rows<const float>& in, const Rows<float>& out) {
        matrix.ConvertRgbToLab(in, out);
    });
}

// In half of the picture highlights fade.
const CameraColor kCamera{.matrix = {1.5, -0.3, -0.2, -0.25, 1.4, -0.15, 0.05, -0.45, 1.4}};

void CameraMatrix(benchmark::State& state) {
    Run<uint16_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint16_t>& out) {
        ApplyCameraMatrixLine16(kCamera, in, out);
    });
}

void CameraMatrixWithTables(benchmark::State& state) {
    // A copy, so that kCamera stays without these tables for the other camera benchmarks.
    CameraColor color = kCamera;
    // Three different gammas give three different tables, one for each channel.
    for (const double gamma : {0.95, 1.0, 1.05}) {
        color.neutral.push_back(NewGammaTable(16, 16, gamma, false));
    }
    Run<uint16_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint16_t>& out) {
        ApplyCameraMatrixLine16(color, in, out);
    });
}

void CameraMatrixByGreen(benchmark::State& state) {
    Run<uint16_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint16_t>& out) {
        ApplyCameraMatrix16(kCamera, in, out);
    });
}

void CameraRowsToBytes(benchmark::State& state) {
    // Source and output differ in depth, so the copy that Run compares with moves the mean of
    // both: 18,000 samples at 1.5 bytes, or 27,000 bytes a row.
    Run<uint16_t, uint8_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint8_t>& out) {
        DevelopRowsToBytes(kCamera, in, out);
    });
}

template <class Sample>
void ToneTables(benchmark::State& state) {
    // One entry for each possible sample, 256 or 65536. The conversion to size_t comes before the
    // 1 is added, so the sum can't overflow.
    std::vector<Sample> table(size_t{std::numeric_limits<Sample>::max()} + 1);
    // The curve isn't monotonic, because the cast wraps: for bytes, 16 gives 16, but 64 gives 256
    // and thus 0.
    for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<Sample>(i * i >> 4);
    // Three separate copies, so each channel looks up its own memory although the values are
    // equal.
    const std::vector<std::vector<Sample>> tables(3, table);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplyChannelTables<Sample, Sample>(tables, in, out);
    });
}

ImageJob MakeJob(int bits) {
    ImageJob job;
    job.frame.imageKind = kColorImageKind;
    job.frame.bitsPerChannel = static_cast<uint8_t>(bits);
    job.settings.cmsInputToInternal = 1;
    return job;
}

// Deep rows to finished tones of `Out`, without a colour conversion.
template <class Out>
void FinalTone(benchmark::State& state) {
    // The depth has to follow from `Out`, 8 bits for bytes and 16 for words, since the chain is
    // prepared for one depth and Apply then writes samples of that type.
    const ToneChain chain = PrepareFinalToneTables(MakeJob(8 * sizeof(Out)), {});
    Run<uint16_t, Out>(
        state, [&](const Rows<const uint16_t>& in, const Rows<Out>& out) { chain.Apply(in, out); });
}

// The same through the profile of a scanner, which is baked into a grid of doubles.
ToneChain MakeChainWithGrid(int bits) {
    // Only the input setting differs from MakeJob, and the transform is passed along with it.
    // FinalTone and FinalToneWithGrid therefore differ by what the profile costs.
    ImageJob job = MakeJob(bits);
    job.settings.cmsInputToInternal = kProfileInput;
    return PrepareFinalToneTables(
        job, {.pictureTransform =
                  CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb),
                                     GetStandardProfile(StandardSpace::kWideRgb), kPerceptual),
              .usesModelProfiles = true});
}

template <class Out>
void FinalToneWithGrid(benchmark::State& state) {
    const ToneChain chain = MakeChainWithGrid(8 * sizeof(Out));
    Run<uint16_t, Out>(
        state, [&](const Rows<const uint16_t>& in, const Rows<Out>& out) { chain.Apply(in, out); });
}

// The grid with its table, without the tables before and behind.
void GridOfDoubles(benchmark::State& state) {
    // Not const, as the tables are taken out below. The depth has to be 16, which goes with
    // tones16 and with the 16-bit rows of Run.
    ToneChain chain = MakeChainWithGrid(16);
    chain.input.clear();
    // With both sets of tables empty, the gap to FinalToneWithGrid<uint16_t> is what those tables
    // cost.
    chain.tones16.clear();
    Run<uint16_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint16_t>& out) {
        chain.Apply(in, out);
    });
}

void PrepareTables(benchmark::State& state) {
    // Run isn't used here, so the benchmark limits the threads itself. It sets no rate, because
    // the work is a preparation and not a pass over pixels.
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    const ImageJob job = MakeJob(16);
    for (auto _ : state) benchmark::DoNotOptimize(PrepareFinalToneTables(job, {}));
}

template <class Sample>
void AdaptiveContrast(benchmark::State& state) {
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    const auto image = SpooledRows::Create(kWidth, kHeight, 3, sizeof(Sample), "");
    const std::vector<Sample> picture = MakePicture<Sample>();
    // Copied as one block, plane after plane within each row, just as MakePicture lays the samples
    // out. This happens once, before the loop; the image isn't filled again between iterations.
    std::copy(picture.begin(), picture.end(), image->template All<Sample>().data);
    for (auto _ : state) ApplyContrastOptimisation(*image, {});
    // Without Run there is no comparison with memcpy, so only the megapixels a second are
    // reported.
    CountPixels(state);
}

// QM_BENCH runs each on one and on eight threads and goes by the wall clock; the processor time of
// the calling thread alone would miss the work of the others.
QM_BENCH(SaturationMatrix<uint8_t>);
QM_BENCH(SaturationMatrix<uint16_t>);
QM_BENCH(RgbToLab);
QM_BENCH(ToneTables<uint8_t>);
QM_BENCH(ToneTables<uint16_t>);
QM_BENCH(FinalTone<uint8_t>);
QM_BENCH(FinalTone<uint16_t>);
QM_BENCH(FinalToneWithGrid<uint8_t>);
QM_BENCH(FinalToneWithGrid<uint16_t>);
QM_BENCH(GridOfDoubles);
QM_BENCH(PrepareTables);
QM_BENCH(CameraMatrix);
QM_BENCH(CameraMatrixWithTables);
QM_BENCH(CameraMatrixByGreen);
QM_BENCH(CameraRowsToBytes);
QM_BENCH(AdaptiveContrast<uint8_t>);
QM_BENCH(AdaptiveContrast<uint16_t>);

}  // namespace
}  // namespace qm::bench
