#include "engine/tone/final_tone.h"

#include "engine/base/math/table_math.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/grey_calibration.h"
#include "engine/frames/image_job.h"
#include "engine/image/transfer_function.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/gamma_tables.h"
#include "engine/tone/gradation_tables.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int32_t kLevels = 65536;
constexpr int kFilmProfileMissing = 60901;  // texts
constexpr int kCalibrationMissing = 60902;

std::shared_ptr<const IcmTransform> FindInputTransform(const ImageJob& job,
                                                       const FinalToneInput& input) {
    const int mode = job.settings.cmsInputToInternal;
    if (mode != kProfileInput && mode != kEmbeddedInput) return nullptr;
    if (IsUnprocessed(job.frame) && !input.usesModelProfiles) return nullptr;
    if (input.pictureTransform) return input.pictureTransform;
    if (mode == kProfileInput && job.transforms) {
        return job.transforms->InputTransform(input.picture.transparent);
    }
    return nullptr;
}

std::shared_ptr<const BakedGrid> BakeGrid(const IcmTransform& transform) {
    auto nodes = MakeIdentityGrid<uint16_t>();
    if (!transform.TranslateIcmBits<uint16_t, uint16_t>(nodes.AsRow(), nodes.AsRow())) {
        return nullptr;
    }
    return std::make_shared<BakedGrid>(nodes);
}

// Builds the tables of all channels of one chain.
class ChainBuilder {
 public:
    ChainBuilder(const ImageJob& job, const FinalToneInput& input, ToneChain& chain)
        : m_job(job),
          m_context(MakeToneContext(job, input.picture)),
          m_baseGamma(GetSourceGamma(job)),
          m_isWide(job.frame.bitsPerChannel == 16),
          m_keepsTones(m_isWide &&
                       (job.frame.hdrOutput != 0 || job.purpose == ImagePurpose::Preview)),
          m_chain(chain) {}

    void Build() {
        const int channels = m_job.IsColor() ? 3 : 1;
        const bool converts = m_chain.transform || m_chain.grid;
        if (converts) m_chain.input.resize(channels);
        if (m_isWide && !m_keepsTones) m_chain.tones16.resize(channels);
        if (!m_isWide) m_chain.tones8.resize(channels);
        ParallelRows(channels, [&](int64_t first, int64_t last) {
            for (int64_t i = first; i < last; ++i) BuildChannel(static_cast<int>(i), converts);
        });
        if (m_chain.grid) {
            m_chain.afterGrid.resize(kLevels);
            BuildGammaTable(m_chain.afterGrid, kLevels, m_baseGamma / m_context.gamma,
                            m_context.limitGammaSlope);
        }
    }

 private:
    void BuildChannel(int index, bool converts) {
        if (converts) m_chain.input[index] = BuildInputTable(index);
        const int channel = m_job.IsColor() ? index + 1 : 0;
        const ToneChannelBlock& block = m_job.frame.toneBlocks[channel];
        ToneContext context = m_context;
        // The grey curves of a calibration are a part of the tones; profiles come apart.
        if (context.inputToInternal != kCalibratedInput) context.inputToInternal = kPlainInput;
        context.inputProfileInEffect = converts;
        const bool useFilm = !context.negativeFromNikon;
        if (m_chain.tones16.empty() && m_chain.tones8.empty()) return;
        std::vector<uint16_t> table =
            context.negative && useFilm
                ? BuildNegativeTable16(block, m_job.frame, channel, kLevels, m_baseGamma, context)
                : BuildToneTable16(block, m_job.frame, channel, context,
                                   {.useFilm = useFilm, .gammaDivisor = m_baseGamma});
        // The transform already needed the input gamma, so the tones must not apply it again.
        if (m_chain.transform) ApplyInverseInPlace16(table, m_chain.input[index], kLevels);
        if (!m_chain.tones8.empty()) m_chain.tones8[index] = ReduceToBytes(table);
        if (!m_chain.tones16.empty()) m_chain.tones16[index] = std::move(table);
    }

    std::vector<uint16_t> BuildInputTable(int index) const {
        std::vector<uint16_t> table(kLevels);
        const double gamma = m_context.gamma / m_baseGamma;
        const auto& readTransfer = m_context.picture.readTransferFunction;
        if (!m_context.negative && readTransfer && readTransfer(table, kLevels, index))
            return table;
        BuildGammaTable(table, kLevels, gamma, m_context.limitGammaSlope);
        return table;
    }

    const ImageJob& m_job;
    ToneContext m_context;
    double m_baseGamma;
    bool m_isWide;
    bool m_keepsTones;
    ToneChain& m_chain;
};

}  // namespace

TonePicture DescribeTonePicture(const JobSource& source) {
    TonePicture picture;
    picture.transparent = source.isTransparent;
    picture.fromCamera = source.isCameraRaw;
    picture.cameraRaw = source.isRawCameraKnown;
    picture.fullToneRange = source.isDeep;
    picture.adjustRawGamma = source.adjustRawGamma;
    if (source.transferFunction) {
        picture.readTransferFunction = [values = source.transferFunction, info = source.info.info](
                                           std::span<uint16_t> table, int32_t range, int channel) {
            return SourceReadTransferFunction(*values, info, table, range, channel);
        };
    }
    return picture;
}

ToneContext MakeToneContext(const ImageJob& job, const TonePicture& picture) {
    ToneContext context = MakeToneContext(job.settings, picture);
    if (context.negative) context.film = job.film;
    return context;
}

ToneContext MakeToneContext(const ImageJob& job) {
    return MakeToneContext(job, DescribeTonePicture(job.source));
}

double GetSourceGamma(const ImageJob& job) {
    if (job.source.isRawCameraKnown || (job.source.gamma <= 0 && job.source.isCameraRaw))
        return 1.0;
    const double gamma = job.source.gamma > 0 ? job.source.gamma : job.settings.generalGamma48Bit;
    return gamma > 0 ? gamma : 1.0;
}

std::string FindToneObstacle(const ImageJob& job) {
    const bool isNegative = job.settings.internalNegative != 0;
    if (isNegative && job.frame.filmProfileId != 0 && !job.film) {
        return LoadString(kFilmProfileMissing);
    }
    // The grey curves may still be those of another calibration.
    if (!isNegative && job.settings.cmsInputToInternal == kCalibratedInput &&
        (!job.calibration || GetGreyCalibrationPoints(256, 256, 0).empty())) {
        return LoadString(kCalibrationMissing);
    }
    return {};
}

ToneChain PrepareFinalToneTables(const ImageJob& job, const FinalToneInput& input) {
    ToneChain chain;
    if (job.IsColor()) {
        chain.transform = FindInputTransform(job, input);
        if (chain.transform && input.usesModelProfiles) {
            chain.grid = BakeGrid(*chain.transform);
            if (chain.grid) chain.transform = nullptr;
        }
    }
    ChainBuilder(job, input, chain).Build();
    return chain;
}

}  // namespace qm
