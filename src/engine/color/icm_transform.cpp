/*
 * Converts colours between two ICC profiles, with Little CMS to link them and a ColorPipeline to
 * do the arithmetic. CreateIcmTransform registers TakePipeline as a plugin, lets the library build
 * a transform, keeps the pipeline compiled from it and throws the library's objects away.
 * TranslateIcmBits then runs that pipeline over rows in blocks of floats, and ConvertColors uses
 * it to convert rows in place. CheckIcmBitmapBits goes another way: it has the library itself run
 * a proofing transform to find colours outside the gamut of the destination.
 */
#include "engine/color/icm_transform.h"

#include <lcms2.h>
#include <lcms2_plugin.h>

#include <algorithm>
#include <array>
#include <limits>
#include <string_view>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/threads/vector_code.h"
#include "engine/color/color_pipeline.h"
#include "engine/color/pixel_layout.h"
#include "engine/image/fetch_ahead.h"

namespace qm {
namespace {

using Context = std::unique_ptr<std::remove_pointer_t<cmsContext>, decltype(&cmsDeleteContext)>;

// The library's profile handle is a plain void pointer, so the closing has to be named here.
// unique_ptr doesn't call this for null.
struct ProfileCloser {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using OpenProfile = std::unique_ptr<void, ProfileCloser>;

// Profiles may bring chains of floating-point steps beside their usual tables. Hardly any does, and
// the library would work for hours on a forged one. By another name it doesn't find them.
void HideFloatChains(std::span<uint8_t> profile) {
    constexpr size_t kFirstTag = 132;
    constexpr size_t kTagSize = 12;
    // The subspans below aren't checked against the length. They rely on IccProfile::Parse having
    // accepted the same bytes, which proves that the whole table lies within them.
    const uint32_t count = ReadField<uint32_t>(profile, 128, std::endian::big).value_or(0);
    for (size_t i = 0; i < count; ++i) {
        const std::span<uint8_t> tag = profile.subspan(kFirstTag + i * kTagSize, kTagSize);
        const std::string_view name(reinterpret_cast<const char*>(tag.data()), 3);
        // Comparing three characters catches the numbered variants together: D2B0 becomes x2B0.
        // The length of the name stays, so no offset in the profile changes.
        if (name == "D2B" || name == "B2D") tag[0] = 'x';
    }
}

// Null when the bytes aren't a usable profile.
OpenProfile OpenForTransform(cmsContext context, const ColorProfile& location) {
    std::vector<uint8_t> bytes = location.GetProfileBytes();
    // Only the verdict counts here, and the parsed profile is dropped. The two calls below change
    // the bytes in place and need this check first.
    if (!IccProfile::Parse(bytes)) return nullptr;
    ReplaceCameraClass(bytes);
    HideFloatChains(bytes);
    // The library makes its own copy of the memory when it opens a profile for reading, so the
    // local vector may go.
    return OpenProfile(cmsOpenProfileFromMemTHR(context, bytes.data(),
                                                static_cast<cmsUInt32Number>(bytes.size())));
}

// The library wants a function for its transform, but CreateIcmTransform deletes that transform
// without running it.
void ConvertNothing(_cmstransform_struct*, const void*, void*, cmsUInt32Number, cmsUInt32Number,
                    const cmsStride*) {}

// The library calls this when it has linked two profiles and looks for someone to run the result.
cmsBool TakePipeline(_cmsTransform2Fn* convert, void**, _cmsFreeUserDataFn*, cmsPipeline** chain,
                     cmsUInt32Number*, cmsUInt32Number*, cmsUInt32Number*) {
    // The user data of the context is the address of the local `pipeline` in CreateIcmTransform.
    // That is how the result gets out of this callback.
    auto* pipeline = static_cast<std::unique_ptr<const ColorPipeline>*>(
        cmsGetContextUserData(cmsGetPipelineContextID(*chain)));
    *pipeline = ColorPipeline::Compile(*chain);
    *convert = ConvertNothing;
    // Tells the library that the chain is taken, so it looks for no other way to run it. If
    // Compile gave null, CreateIcmTransform notices it by the empty pointer.
    return TRUE;
}

// Interleaved samples of the given size, with as many channels as the colour space of the profile
// has and no extra ones.
cmsUInt32Number DescribeFormat(cmsHPROFILE profile, int sampleBytes) {
    const cmsColorSpaceSignature space = cmsGetColorSpace(profile);
    return COLORSPACE_SH(_cmsLCMScolorSpace(space)) | CHANNELS_SH(cmsChannelsOf(space)) |
           BYTES_SH(sampleBytes);
}

// The sample that stands for 1. Lab in 16 bits is coded as in profiles of version 2.
template <class Sample>
float GetFullSample(bool isLab) {
    // For 16-bit Lab, 65280 is read as 1.0 and 1.0 is written as 65280. In 8 bits Lab has no
    // special case and 255 stands for 1.
    return sizeof(Sample) == 2 && isLab ? 65280.0f : float{std::numeric_limits<Sample>::max()};
}

template <class In>
QM_WIDE_VECTORS void ReadSamples(const In* source, ptrdiff_t step, float scale, int32_t count,
                                 float* __restrict values) {
    for (int32_t x = 0; x < count; ++x) values[x] = static_cast<float>(source[x * step]) * scale;
}

template <class Sample>
QM_WIDE_VECTORS void StoreUnits(const float* __restrict units, Sample* __restrict samples,
                                ptrdiff_t step, int32_t count, float scale) {
    const auto convert = [scale](float unit) {
        return static_cast<Sample>(
            static_cast<int32_t>(std::min(std::max(0.0f, unit), 1.0f) * scale + 0.5f));
    };
    // The same loop twice: without a stride the compiler can store whole vectors at once.
    if (step == 1) {
        for (int32_t x = 0; x < count; ++x) samples[x] = convert(units[x]);
    } else {
        for (int32_t x = 0; x < count; ++x) samples[x * step] = convert(units[x]);
    }
}

}  // namespace

// What is left of the two profiles once they are closed: the compiled pipeline and the facts
// needed to check and scale samples.
struct IcmTransform::State {
    std::unique_ptr<const ColorPipeline> pipeline;
    int sourcePlanes = 0;
    int destinationPlanes = 0;
    bool isSourceLab = false;
    bool isDestinationLab = false;
};

IcmTransform::IcmTransform(std::unique_ptr<State> state) : m_state(std::move(state)) {}
IcmTransform::~IcmTransform() = default;

int IcmTransform::SourcePlanes() const { return m_state->sourcePlanes; }
int IcmTransform::DestinationPlanes() const { return m_state->destinationPlanes; }

// Answers false, with nothing written, when the planes don't match the two colour spaces. If the
// sizes differ, the smaller width and the smaller number of rows are converted.
template <class In, class Out>
bool IcmTransform::TranslateIcmBits(const Rows<const In>& in, const Rows<Out>& out) const {
    const int32_t sourcePlanes = m_state->sourcePlanes;
    const int32_t destinationPlanes = m_state->destinationPlanes;
    if (in.planes != sourcePlanes || out.planes != destinationPlanes) return false;

    [[maybe_unused]] const float inScale = 1 / GetFullSample<In>(m_state->isSourceLab);
    const float outScale = GetFullSample<Out>(m_state->isDestinationLab);
    const int32_t width = std::min(in.width, out.width);
    // Carries the source channels into the pipeline and the results out of it. A block is read
    // completely before any of it is stored, which lets ConvertColors pass the same memory as
    // input and output.
    ColorPipeline::Block block;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t left = 0; left < width; left += ColorPipeline::kBlockPixels) {
            const int32_t count = std::min(ColorPipeline::kBlockPixels, width - left);
            FetchAhead(in, row, left + 2 * count, count);
            FetchAhead(out, row, left + 2 * count, count);
            // Bytes go to the pipeline as they are; wider samples are first scaled to units, one
            // plane at a time.
            if constexpr (sizeof(In) == 1) {
                m_state->pipeline->EvaluateBytes(CutRow(in, row, left, count), block);
            } else {
                for (int32_t plane = 0; plane < sourcePlanes; ++plane) {
                    ReadSamples(&in.At(left, row, plane), in.pixelStep, inScale, count,
                                block[plane].data());
                }
                m_state->pipeline->Evaluate(block, count);
            }
            for (int32_t plane = 0; plane < destinationPlanes; ++plane) {
                StoreUnits(block[plane].data(), &out.At(left, row, plane), out.pixelStep, count,
                           outScale);
            }
        }
    }
    return true;
}
template bool IcmTransform::TranslateIcmBits(const Rows<const uint8_t>&,
                                             const Rows<uint8_t>&) const;
template bool IcmTransform::TranslateIcmBits(const Rows<const uint8_t>&,
                                             const Rows<uint16_t>&) const;
template bool IcmTransform::TranslateIcmBits(const Rows<const uint16_t>&,
                                             const Rows<uint8_t>&) const;
template bool IcmTransform::TranslateIcmBits(const Rows<const uint16_t>&,
                                             const Rows<uint16_t>&) const;

template <class Sample>
bool ConvertColors(const IcmTransform& transform, const Rows<Sample>& rows) {
    // Two views of the same memory that differ only in how many planes they show. The rows need
    // room for the larger of the two counts.
    Rows<Sample> from = rows;
    Rows<Sample> to = rows;
    from.planes = transform.SourcePlanes();
    to.planes = transform.DestinationPlanes();
    if (from.planes > rows.planes || to.planes > rows.planes ||
        !transform.TranslateIcmBits<Sample, Sample>(from, to)) {
        return false;
    }
    // A result of several planes is finished here, and planes of `rows` beyond it keep their old
    // values.
    if (to.planes > 1 || rows.planes == 1) return true;
    // A single grey plane is spread over the rest. With a planeStep of 0 each plane of `to` is
    // plane 0 again, so in rows of 3 planes, planes 1 and 2 become copies of it.
    Rows<Sample> others = rows;
    others.data += rows.planeStep;
    to.planes = others.planes = rows.planes - 1;
    to.planeStep = 0;
    CopyChannels<Sample>(to, others);
    return true;
}
template bool ConvertColors(const IcmTransform&, const Rows<uint8_t>&);
template bool ConvertColors(const IcmTransform&, const Rows<uint16_t>&);

std::shared_ptr<const IcmTransform> CreateIcmTransform(const ColorProfile& source,
                                                       const ColorProfile& destination,
                                                       int32_t intent) {
    // Declared before the context, which holds its address, and so destroyed after it. In the same
    // way the profiles below are closed before their context is deleted.
    std::unique_ptr<const ColorPipeline> pipeline;
    cmsPluginTransform plugin{};
    plugin.base = {cmsPluginMagicNumber, 2080, cmsPluginTransformSig, nullptr};
    plugin.factories.xform = TakePipeline;
    const Context context(cmsCreateContext(&plugin, &pipeline), cmsDeleteContext);

    const OpenProfile from = OpenForTransform(context.get(), source);
    const OpenProfile to = OpenForTransform(context.get(), destination);
    if (!from || !to) return nullptr;
    // The chain doesn't depend on the format of the samples. But for 16 bits from a linear RGB
    // space the library would run it itself and never call us.
    const cmsHTRANSFORM transform =
        cmsCreateTransformTHR(context.get(), from.get(), DescribeFormat(from.get(), 1), to.get(),
                              DescribeFormat(to.get(), 1), static_cast<cmsUInt32Number>(intent), 0);
    // The transform has served its purpose once TakePipeline has run. The chain goes with it, so a
    // compiled pipeline must not point into it.
    if (transform != nullptr) cmsDeleteTransform(transform);
    if (!pipeline) return nullptr;

    // The facts are read while the profiles are still open; both close when this function returns.
    auto state = std::make_unique<IcmTransform::State>();
    state->pipeline = std::move(pipeline);
    state->sourcePlanes = static_cast<int>(cmsChannelsOf(cmsGetColorSpace(from.get())));
    state->destinationPlanes = static_cast<int>(cmsChannelsOf(cmsGetColorSpace(to.get())));
    state->isSourceLab = cmsGetColorSpace(from.get()) == cmsSigLabData;
    state->isDestinationLab = cmsGetColorSpace(to.get()) == cmsSigLabData;
    return std::shared_ptr<const IcmTransform>(new IcmTransform(std::move(state)));
}

bool CheckIcmBitmapBits(const ColorProfile& source, const ColorProfile& destination, int32_t intent,
                        const Rows<const uint16_t>& in, std::span<uint8_t> outOfGamut) {
    // Entries of `outOfGamut` beyond the width of the row aren't touched. All writing happens
    // after both passes, so a false answer leaves the whole span as it was.
    const size_t count = std::min<size_t>(in.width, outOfGamut.size());
    // The library can paint such pixels in one colour. Where two colours give two results, it did.
    std::vector<uint16_t> painted[2];
    for (const uint16_t paint : {0, 65535}) {
        // A context without the plugin of CreateIcmTransform: here the library has to compute the
        // pixels, and with that plugin ConvertNothing would take its place.
        const Context context(cmsCreateContext(nullptr, nullptr), cmsDeleteContext);
        const OpenProfile from = OpenForTransform(context.get(), source);
        const OpenProfile proof = OpenForTransform(context.get(), destination);
        const OpenProfile screen(cmsCreate_sRGBProfileTHR(context.get()));
        if (!from || !proof ||
            cmsChannelsOf(cmsGetColorSpace(from.get())) !=
                static_cast<cmsUInt32Number>(in.planes)) {
            return false;
        }
        // Every channel gets the same alarm value, which is why the comparison at the end can do
        // with the first of the three.
        std::array<cmsUInt16Number, cmsMAXCHANNELS> codes;
        codes.fill(paint);
        cmsSetAlarmCodesTHR(context.get(), codes.data());
        const auto libraryIntent = static_cast<cmsUInt32Number>(intent);
        const cmsHTRANSFORM transform = cmsCreateProofingTransformTHR(
            context.get(), from.get(), DescribeFormat(from.get(), 2), screen.get(), TYPE_RGB_16,
            proof.get(), libraryIntent, libraryIntent, cmsFLAGS_GAMUTCHECK | cmsFLAGS_SOFTPROOFING);
        if (transform == nullptr) return false;
        std::vector<uint16_t> pixels(count * in.planes);
        const auto width = static_cast<int32_t>(count);
        CopyChannels(in, InterleavedRows(pixels.data(), width, 1, in.planes));
        // Rows have 65280 for the top of the range and the library has 65535: 65280 * 257 / 256 =
        // 65535. Samples above 65280 would pass the 16-bit limit and are held at 65535.
        if (cmsGetColorSpace(from.get()) == cmsSigLabData) {
            // From the coding of rows to that of the library.
            for (uint16_t& value : pixels) value = std::min(value * 257 / 256, 65535);
        }
        std::vector<uint16_t>& result = painted[paint == 0 ? 0 : 1];
        result.resize(count * 3);
        cmsDoTransform(transform, pixels.data(), result.data(),
                       static_cast<cmsUInt32Number>(count));
        cmsDeleteTransform(transform);
    }
    // A pixel outside the gamut shows the alarm value, 0 in one pass and 65535 in the other, and
    // is marked 255. One inside gets the same colour in both passes and is marked 0, even if that
    // colour happens to equal an alarm value.
    for (size_t i = 0; i < count; ++i) {
        outOfGamut[i] = painted[0][i * 3] != painted[1][i * 3] ? 255 : 0;
    }
    return true;
}

}  // namespace qm
