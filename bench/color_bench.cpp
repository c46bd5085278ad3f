// Colour conversions in megapixels a second, on one thread and on all.
#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"
#include "engine/color/lab_converter.h"
#include "engine/color/pixel_layout.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "row_bench.h"

namespace qm::bench {
namespace {

template <class Sample>
void Convert(benchmark::State& state, const ColorProfile& source, const ColorProfile& destination) {
    const auto transform = CreateIcmTransform(source, destination, kPerceptual);
    if (!transform) {
        state.SkipWithError("a profile isn't installed");
        return;
    }
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        // The picture has three planes; four go to rows of their own, which are made only once.
        thread_local std::vector<Sample> inks;
        Rows<Sample> target = out;
        if (transform->DestinationPlanes() == 4) {
            inks.resize(std::max(inks.size(), size_t{4} * in.width * in.count));
            target = PlanarRows(inks.data(), in.width, in.count, 4);
        }
        transform->TranslateIcmBits(in, target);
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
                    ColorProfile("/usr/share/color/icc/ghostscript/default_cmyk.icc"));
}

template <class Sample>
void RgbToLabProfile(benchmark::State& state) {
    Convert<Sample>(state, GetStandardProfile(StandardSpace::kSrgb), GetLabProfile());
}

void RgbToLab8(benchmark::State& state) {
    const LabConverter converter({}, 1.8);
    Run<uint8_t>(state, [&](const Rows<const uint8_t>& in, const Rows<uint8_t>& out) {
        converter.ConvertRgb8ToLab8(in, out, false);
    });
}

void RgbToLab16(benchmark::State& state) {
    const LabConverter converter({}, 1.8);
    Run<uint16_t>(state, [&](const Rows<const uint16_t>& in, const Rows<uint16_t>& out) {
        converter.ConvertRgb16ToLab16(in, out, false);
    });
}

template <class Sample>
void Interleave(benchmark::State& state) {
    Run<Sample>(state, [](const Rows<const Sample>& in, const Rows<Sample>& out) {
        CopyChannels(in, InterleavedRows(out.data, out.width, out.count, 3));
    });
}

QM_BENCH(Interleave<uint8_t>);
QM_BENCH(Interleave<uint16_t>);
QM_BENCH(RgbToRgb<uint8_t>);
QM_BENCH(RgbToRgb<uint16_t>);
QM_BENCH(RgbToCmyk<uint8_t>);
QM_BENCH(RgbToCmyk<uint16_t>);
QM_BENCH(RgbToLabProfile<uint16_t>);
QM_BENCH(RgbToLab8);
QM_BENCH(RgbToLab16);

}  // namespace
}  // namespace qm::bench
