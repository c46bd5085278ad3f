/*
 * Decides once, in the constructor, how the samples of a job become toned colour or grey, and then
 * applies that to rows. Tones come either from a chain for deep pictures, which runs inside
 * `Convert`, or from byte tables, which have to be applied before it. Grey is either one channel
 * of the file or a mix of all three, and for the mix the job is treated as one in colour.
 * `ApplyAll` does the whole path for rows that hold all three channels. The conversions only read
 * the members, so the choices stay as the constructor made them.
 */
#include "engine/pipeline/input_tones.h"

#include "engine/base/math/table_math.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/pixel_layout.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/gradation_tables.h"

namespace qm {
namespace {

// The numbers are cast straight to `GreySource`, and less 1 they are the channel of the file:
// green is 2 and reads channel 1.
enum ColorFilter { kWhiteFilter = 0, kRedFilter = 1, kGreenFilter = 2, kBlueFilter = 3 };

constexpr int32_t kLevels = 65536;

// What pictures of 8 bits are taken to carry.
constexpr double kEncodedGamma = 2.2;

bool IsIdentity(const std::vector<uint8_t>& table) {
    for (size_t i = 0; i < table.size(); ++i) {
        if (table[i] != i) return false;
    }
    // A table of 65536 entries never gets here, since a byte can't equal index 256. The size check
    // turns down empty and short tables.
    return table.size() == 256;
}

// Grey has the tones of its profile, or of the working space when it gets none.
bool MatchesGrey(const ImageJob& job) {
    if (job.settings.internalNegative || IsUnprocessed(job.frame)) return false;
    return job.greyTransform || job.assignedTransform;
}

}  // namespace

InputTones::InputTones(const ImageJob& imageJob) : m_isGrey(!imageJob.IsColor()) {
    // A copy, because the fields below are rewritten to steer the choice of tones.
    ImageJob job = imageJob;
    const int bits = job.frame.bitsPerChannel;
    const bool isNegative = job.settings.internalNegative != 0;
    const int filter = job.settings.specialColourFilter;
    // A filter on a positive picture rules out mixing, except for camera raw outside the preview.
    const bool mayMix = filter == kWhiteFilter || isNegative ||
                        (job.source.isCameraRaw && job.purpose != ImagePurpose::Preview);
    // A filter needs only its own channel, but profiles need all three.
    const bool matchesGrey = MatchesGrey(job);
    m_greyFromColor = m_isGrey && bits >= 8 && (mayMix || matchesGrey);
    if (m_isGrey) {
        m_greyConversion =
            job.greyConversion
                ? job.greyConversion
                : std::make_shared<GreyConversion>(GreyConversionSettings{.mode = 0});
    }
    if (m_greyFromColor) {
        for (int channel = kRedTone; channel <= kBlueTone; ++channel) {
            job.frame.toneBlocks[channel] = job.frame.toneBlocks[kMasterTone];
        }
        // From here on the copy counts as colour, so three channels are read and toned. `m_isGrey`
        // was taken from the job as it came, so `Planes` still gives 1.
        job.frame.imageKind = kColorImageKind;
        if (!mayMix || !m_greyConversion->IsActive())
            m_greySource = static_cast<GreySource>(filter);
        if (matchesGrey) {
            m_greyTransform = job.greyTransform;
            // A deep picture gets this transform through its tone chain below; setting it here too
            // would match its colours twice.
            if (!job.source.isDeep) m_colorTransform = job.assignedTransform;
        }
    }
    // A negative's colours are turned by its film curves, which know no input profile.
    if (isNegative) job.settings.cmsInputToInternal = 1;
    m_frame = job.frame;

    if (job.IsColor()) {
        m_channels = {0, 1, 2};
    } else {
        // Line art without a filter: green holds most of the lightness.
        m_greySource = filter == kWhiteFilter ? GreySource::Green : static_cast<GreySource>(filter);
        m_channels = {static_cast<int>(m_greySource) - 1};
    }

    const int mode = job.settings.cmsInputToInternal;
    const bool keepsSamples = job.frame.hdrOutput != 0 || job.purpose == ImagePurpose::Preview;
    // There are three outcomes. The chain serves deep pictures, tables serve those that aren't
    // deep or whose frame has fewer than 16 bits, and a deep picture with 16 bits that fails this
    // test gets neither, so its samples keep their tones.
    if (job.source.isDeep &&
        (job.IsColor() ? mode >= 1 && mode <= 4 : bits == 16 && !keepsSamples)) {
        FinalToneInput input;
        input.picture = DescribeTonePicture(job.source);
        input.pictureTransform = job.assignedTransform;
        m_deepTones = PrepareFinalToneTables(job, input);
    } else if (!job.source.isDeep || bits != 16) {
        BuildSourceToneTables(job);
    }
}

void InputTones::BuildSourceToneTables(const ImageJob& job) {
    const ToneContext context = MakeToneContext(job);
    const FrameSettings& frame = job.frame;
    const bool isDeep = job.source.isDeep;
    const bool useFilm = !context.negativeFromNikon;
    m_tables.resize(m_channels.size());
    // One byte for each flag, not a `vector<bool>`, whose packed bits would make the threads below
    // write to the same memory. Both vectors have their full size before the threads start.
    m_isNeutral.resize(m_channels.size());
    const auto build = [&](size_t plane) {
        // Block 0 is the master's and serves grey; planes 0 to 2 of a colour picture use blocks 1
        // to 3.
        const int channel = job.IsColor() ? static_cast<int>(plane) + 1 : 0;
        const ToneChannelBlock& block = frame.toneBlocks[channel];
        std::vector<uint8_t>& table = m_tables[plane];
        // The table is indexed with samples of the file, so its length follows their depth, while
        // its results are bytes either way.
        const int32_t length = isDeep ? kLevels : 256;
        const double gamma = isDeep ? GetSourceGamma(job) : kEncodedGamma;
        table =
            context.negative && useFilm
                ? ReduceToBytes(BuildNegativeTable16(block, frame, channel, length, gamma, context))
                : BuildByteToneTable(block, frame, channel, context,
                                     {.length = length, .useFilm = useFilm, .gammaDivisor = gamma});
        if (frame.invert && frame.bitsPerChannel == 1) InvertBytes(table);
        m_isNeutral[plane] = IsIdentity(table);
    };
    ParallelRows(static_cast<int64_t>(m_tables.size()), [&](int64_t first, int64_t last) {
        for (int64_t plane = first; plane < last; ++plane) build(static_cast<size_t>(plane));
    });
}

// Works in place, one plane at a time, so that planes with a neutral table cost nothing. Without
// tables, as with the tone chain, it changes nothing.
void InputTones::ApplyTables(const Rows<uint8_t>& rows) const {
    for (size_t plane = 0; plane < m_tables.size(); ++plane) {
        if (m_isNeutral[plane]) continue;
        Rows<uint8_t> samples = rows;
        samples.data += static_cast<ptrdiff_t>(plane) * rows.planeStep;
        samples.planes = 1;
        ApplyChannelTables<uint8_t, uint8_t>({&m_tables[plane], 1}, samples, samples);
    }
}

template <class Sample>
void InputTones::MakeGrey(const Rows<const Sample>& color, const Rows<Sample>& grey) const {
    ConvertRgbLinesToGray(color, m_greySource, *m_greyConversion, grey);
    if (!m_greyTransform) return;
    // The transform wants three colours. A plane step of 0 lets all three planes show the same
    // grey row, so no copies are needed, and the result goes back over that row.
    Rows<Sample> equalColors = grey;
    equalColors.planes = 3;
    equalColors.planeStep = 0;
    m_greyTransform->TranslateIcmBits<Sample, Sample>(equalColors, grey);
}

template <class In, class Out>
bool InputTones::Convert(const Rows<const In>& in, const Rows<Out>& out) const {
    std::vector<Out> samples;
    Rows<const Out> toned;
    if constexpr (sizeof(In) == 2) {
        if (m_deepTones) {
            // With nothing to mix, the chain writes straight into the caller's rows.
            if (!m_greyFromColor) return m_deepTones->Apply(in, out);
            // Starting with a `size_t` keeps the whole product from overflowing 32 bits.
            samples.resize(size_t{3} * in.width * in.count);
            const Rows<Out> work = PlanarRows(samples.data(), in.width, in.count, 3);
            if (!m_deepTones->Apply(in, work)) return false;
            toned = work;
        }
    }
    if constexpr (sizeof(In) == sizeof(Out)) {
        // Empty `samples` mean that no chain has run, so the rows already have their tones or need
        // none.
        if (samples.empty()) toned = in;
        // Never set together with `m_deepTones`, as the constructor gives it only to pictures that
        // aren't deep. Otherwise the copy of `in` would overwrite what the chain has made.
        if (m_colorTransform) {
            samples.resize(size_t{3} * in.width * in.count);
            const Rows<Out> work = PlanarRows(samples.data(), in.width, in.count, 3);
            // `ConvertColors` works in place, and `in` may not be changed.
            CopyChannels<Out>(in, work);
            if (!ConvertColors(*m_colorTransform, work)) return false;
            toned = work;
        }
    }
    // Colours of 8 bits lack what the tones of a deep picture need.
    if (!toned.data || !m_greyConversion) return false;
    MakeGrey(toned, out);
    return true;
}

template <class In, class Out>
bool InputTones::ApplyAll(const Rows<const In>& in, const Rows<Out>& out) const {
    Rows<const In> channels = in;
    // Enough because the wanted channels lie side by side: either all three from 0 on, or a single
    // one, such as channel 2 behind a blue filter.
    channels.data += m_channels.front() * in.planeStep;
    channels.planes = static_cast<int32_t>(m_channels.size());
    if (m_deepTones) return Convert(channels, out);
    // The tables hold bytes, so without the chain there is no way to 16 bits.
    if constexpr (sizeof(Out) == 2) {
        return false;
    } else {
        if (!m_greyFromColor) return ApplyChannelTables<In, uint8_t>(m_tables, channels, out);

        std::vector<uint8_t> samples(size_t{3} * in.width * in.count);
        const Rows<uint8_t> toned = PlanarRows(samples.data(), in.width, in.count, 3);
        if (!ApplyChannelTables<In, uint8_t>(m_tables, channels, toned)) return false;
        return Convert<uint8_t, uint8_t>(toned, out);
    }
}

// The templates are defined in this file, so other files can link only to the combinations listed
// here. None leads from 8 to 16 bits.
template bool InputTones::Convert(const Rows<const uint8_t>&, const Rows<uint8_t>&) const;
template bool InputTones::Convert(const Rows<const uint16_t>&, const Rows<uint8_t>&) const;
template bool InputTones::Convert(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;
template bool InputTones::ApplyAll(const Rows<const uint8_t>&, const Rows<uint8_t>&) const;
template bool InputTones::ApplyAll(const Rows<const uint16_t>&, const Rows<uint8_t>&) const;
template bool InputTones::ApplyAll(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

}  // namespace qm
