// Colour conversions in megapixels a second, on one thread and on all.
#include <fstream>

#include "engine/base/files/temp_files.h"
#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"
#include "engine/color/lab_converter.h"
#include "engine/color/pixel_layout.h"
#include "engine/color/profile_writer.h"
#include "engine/color/proof_tables.h"
#include "engine/color/separation_table.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_lab.h"
#include "engine/image/row_block.h"
#include "engine/settings/general_settings.h"
#include "row_bench.h"

namespace qm::bench {
namespace {

// Times conversions between colour spaces, each handed to Run as a lambda that takes source rows
// and result rows. Transforms, converters and tables are built before Run, which keeps their
// construction out of the measured work. Lambdas that yield four inks write to the buffer of
// MakeInkRows, as the result rows have no room for a fourth plane.
constexpr char kInkProfile[] = "/usr/share/color/icc/ghostscript/default_cmyk.icc";

// The picture has three planes; four go to rows of their own, which are made only once.
template <class Sample>
Rows<Sample> MakeInkRows(const Rows<Sample>& like) {
    // One buffer a thread keeps callers on different threads from writing over each other, and it
    // outlives the call, so the returned rows stay valid until the same thread asks for a larger
    // block.
    thread_local std::vector<Sample> inks;
    // The buffer only grows: a block of 6000 x 10 needs 240,000 samples, and a later one of 6000 x
    // 5 leaves it at that size. Starting with size_t keeps the product from overflowing int.
    inks.resize(std::max(inks.size(), size_t{4} * like.width * like.count));
    return PlanarRows(inks.data(), like.width, like.count, 4);
}

template <class Sample>
void Convert(benchmark::State& state, const ColorProfile& source, const ColorProfile& destination) {
    const auto transform = CreateIcmTransform(source, destination, kPerceptual);
    // Without a transform the benchmark is reported as skipped, as the lambda below uses it
    // unchecked.
    if (!transform) {
        state.SkipWithError("a profile isn't installed");
        return;
    }
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        // The destination decides where the result goes: four planes need the ink rows, three fit
        // the given ones.
        transform->TranslateIcmBits(in,
                                    transform->DestinationPlanes() == 4 ? MakeInkRows(out) : out);
    });
}

template <class Sample>
void RgbToRgb(benchmark::State& state) {
    Convert<Sample>(state, GetStandardProfile(StandardSpace::kWideRgb),
                    GetStandardProfile(StandardSpace::kSrgb));
}

template <class Sample>
void RgbToCmyk(benchmark::State& state) {
    Convert<Sample>(state, GetStandardProfile(StandardSpace::kSrgb),
                    ColorProfile(std::string(kInkProfile)));
}

// Separation as finished images have it, by way of Lab.
template <class Sample>
void RgbByProofTables(benchmark::State& state) {
    const auto tables = ProofTables::FromProfile(kInkProfile, kPerceptual);
    if (!tables) return state.SkipWithError("a profile isn't installed");
    const WorkingLab toLab(GeneralSettings{});
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        // The block belongs to one call, so no two threads share it, and its allocation is part of
        // the measured work. Lab is held in 16 bits for both sample types, hence two bytes a
        // sample.
        RowBlock lab;
        lab.Reset(in.width, in.count, 3, 2);
        toLab.ConvertForTables(in, lab.As<uint16_t>());
        // Reads what ConvertForTables has just stored, so the two calls can't change places.
        tables->Separate<Sample>(lab.As<uint16_t>(), MakeInkRows(out));
    });
}

template <class Sample>
void RgbBySeparationTable(benchmark::State& state) {
    const std::string path = EnsureTempFolder().value_or("") + "inks.tab";
    // The temporary stream is closed at the end of this statement, so the whole file is written
    // before Load opens it.
    std::ofstream(path) << std::string(200'000, 'x');
    const auto table = SeparationTable::Load(path);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        table->Separate(in, MakeInkRows(out));
    });
}

template <class Sample>
void RgbToLabProfile(benchmark::State& state) {
    Convert<Sample>(state, GetStandardProfile(StandardSpace::kSrgb), GetLabProfile());
}

void RgbToLab8(benchmark::State& state) {
    const LabConverter converter({}, 1.8);
    Run<uint8_t>(state, [&](const Rows<const uint8_t>& in, const Rows<uint8_t>& out) {
        converter.ConvertRgb8ToLab8(in, out);
    });
}

void RgbToLab16(benchmark::State& state) {
    const LabConverter converter({}, 1.8);
    Run<uint16_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint16_t>& out) {
        converter.ConvertRgb16ToLab16(in, out);
    });
}

template <class Sample>
void Interleave(benchmark::State& state) {
    Run<Sample>(state, [](const Rows<const Sample>& in, const Rows<Sample>& out) {
        // Addresses the result's memory as interleaved pixels, so the three source planes have to
        // be woven together.
        CopyChannels(in, InterleavedRows(out.data, out.width, out.count, 3));
    });
}

QM_BENCH(Interleave<uint8_t>);
QM_BENCH(Interleave<uint16_t>);
QM_BENCH(RgbToRgb<uint8_t>);
QM_BENCH(RgbToRgb<uint16_t>);
QM_BENCH(RgbToCmyk<uint8_t>);
QM_BENCH(RgbToCmyk<uint16_t>);
QM_BENCH(RgbByProofTables<uint8_t>);
QM_BENCH(RgbByProofTables<uint16_t>);
QM_BENCH(RgbBySeparationTable<uint8_t>);
QM_BENCH(RgbBySeparationTable<uint16_t>);
QM_BENCH(RgbToLabProfile<uint16_t>);
QM_BENCH(RgbToLab8);
QM_BENCH(RgbToLab16);

}  // namespace
}  // namespace qm::bench
