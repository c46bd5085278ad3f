#include "engine/pipeline/dust_pass.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "engine/base/math/table_math.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/image_job.h"
#include "engine/image/progress.h"
#include "engine/image/spooled_rows.h"
#include "engine/pipeline/infrared_channel.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/retouch/dust/infrared_noise.h"
#include "engine/retouch/dust/visible_removal.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/gamma_tables.h"
#include "engine/tone/gradation_tables.h"
#include "platform/base/region.h"

namespace qm {
namespace {

constexpr int kRemovingDustText = 16038;
constexpr int32_t kLevels = 65536;

// From the values of a table back to its entries. Those of negatives fall.
std::vector<uint16_t> InvertTable(std::vector<uint16_t> table) {
    const bool falls = table.front() > table.back();
    if (falls) std::ranges::reverse(table);
    std::vector<uint16_t> identity(table.size());
    FillLinearTable16(identity, kLevels);
    std::vector<uint16_t> inverse(table.size());
    ComposeWithInverse16(inverse, identity, table, kLevels);
    if (falls) {
        for (uint16_t& value : inverse) value = static_cast<uint16_t>(kLevels - 1 - value);
    }
    return inverse;
}

template <class Sample>
class DustRun {
 public:
    DustRun(const ImageJob& job, const DustPlan& plan, SpooledRows& image)
        : m_job(job), m_plan(plan), m_image(image.All<Sample>()) {}

    ImageError Run() {
        if (m_plan.usesInfrared) {
            if (const ImageError error = PrepareInfrared(); error != kNoImageError) return error;
            m_prepared = kPreparation;
        }
        const auto count = static_cast<int>(m_plan.sets.size());
        for (int index = 0; index < count; ++index) {
            const DustSettings& set = m_plan.sets[index];
            const DustArea area = FindDustArea(m_job, set);
            if (area.isMissing) continue;
            ImageError error = kNoImageError;
            if (set.generalRemoval || set.scratchRemoval) {
                PassProgress progress(StepSets(), VisibleStageWeights(set), index, count);
                error = RemoveVisibleDefects(m_image,
                                             {.settings = set,
                                              .area = area.region.get(),
                                              .isTurned = GetFrameOrientation(m_job.frame).swapAxes,
                                              .temporaryFolder = m_job.temporaryFolder},
                                             progress);
            } else if (set.infraredRemoval && m_plan.usesInfrared) {
                PassProgress progress(StepSets(), InfraredStageWeights(), index, count);
                error = RemoveByInfrared(set, area.region.get(), progress);
            }
            if (error != kNoImageError) return error;
        }
        return kNoImageError;
    }

 private:
    // Of the run: reading the infrared channel and finding out how it lies.
    static constexpr double kPreparation = 0.2;

    PassProgress::Report StepSets() const {
        return [prepared = m_prepared](double fraction) {
            return StepProgressTo(prepared + (1 - prepared) * fraction);
        };
    }

    ImageError PrepareInfrared() {
        PassProgress progress(
            [](double fraction) { return StepProgressTo(kPreparation * fraction); }, {70, 30});
        if (const ImageError error = ReadInfraredPlane(m_job, progress, m_infrared);
            error != kNoImageError) {
            return error;
        }
        SetProgressMessage(kRemovingDustText);
        progress.BeginStage(1);
        m_picture = DescribeInfraredPicture(m_job);
        const InfraredOffsetRequest request{
            .range = GetOffsetSearchRange(m_picture.scanner, m_job.source.scan.MovedAlongRows()),
            .resolution = m_picture.resolution,
            .isNegative = m_picture.isNegative};
        m_offset =
            EstimateInfraredOffset<Sample>(m_image, m_infrared->All<Sample>(), request, progress)
                .value_or(InfraredOffset{});
        return IsProgressAborted() ? kImageCancelled : kNoImageError;
    }

    ImageError RemoveByInfrared(const DustSettings& set, const Region* area,
                                PassProgress& progress) {
        // The correction changes the channel, and each set begins with a fresh one.
        std::optional<SpooledRows> copy;
        if (m_plan.sets.size() > 1) {
            copy = SpooledRows::Create(m_infrared->Width(), m_infrared->Count(), 1, sizeof(Sample),
                                       m_job.temporaryFolder);
            if (!copy) return kOutOfMemoryError;
            std::memcpy(copy->RowData(0), m_infrared->RowData(0),
                        sizeof(Sample) * size_t{1} * copy->Width() * copy->Count());
        }
        const Rows<Sample> infrared = (copy ? *copy : *m_infrared).template All<Sample>();
        InfraredRemoval removal{.picture = &m_picture,
                                .area = area,
                                .offset = m_offset,
                                .model = FitInfraredModel<Sample>(m_image, infrared, m_offset),
                                .strength = {set.infraredDetection, set.infraredDefectSize},
                                .temporaryFolder = m_job.temporaryFolder};
        if (m_plan.isAutomatic) {
            double noise = 0;
            if (!MeasureInfraredNoise<Sample>(infrared, progress, noise)) return kImageCancelled;
            removal.strength = ChooseInfraredStrength(
                noise, m_picture.scanner, m_picture.resolution, IsGrainy(m_picture, removal.model));
        }
        return RemoveInfraredDefects(m_image, infrared, removal, progress);
    }

    const ImageJob& m_job;
    const DustPlan& m_plan;
    const Rows<Sample> m_image;
    double m_prepared = 0;  // so much of the run was done before the first set
    std::optional<SpooledRows> m_infrared;
    InfraredPicture m_picture;
    InfraredOffset m_offset;
};

InfraredTones BuildInfraredToneTables(const ImageJob& job) {
    const FrameSettings& frame = job.frame;
    const ToneContext context = MakeToneContext(job);
    InfraredTones tones;
    for (int channel = 0; channel < 3; ++channel) {
        const auto i = static_cast<size_t>(channel);
        std::vector<uint16_t>& toSamples = tones.toSamples[i];
        if (!IsUnprocessed(job.frame)) {
            // The gradation alone: the infrared channel has a gamma like the samples.
            const int tone = job.IsColor() ? channel + 1 : 0;
            const ToneChannelBlock& block = frame.toneBlocks[static_cast<size_t>(tone)];
            const bool turnsNegative = context.negative && !context.negativeFromNikon;
            toSamples = turnsNegative
                            ? BuildNegativeTable16(block, frame, tone, kLevels, context.gamma,
                                                   context, GetSourceGamma(job))
                            : BuildToneTable16(block, frame, tone, context,
                                               {.useFilm = false, .gammaDivisor = context.gamma});
        } else {
            toSamples.resize(kLevels);
            const double gamma = job.settings.generalGammaForHDR ? context.gamma : 1;
            BuildGammaTable(toSamples, kLevels, gamma);
        }
        tones.toLevels[i] = InvertTable(toSamples);
    }
    return tones;
}

}  // namespace

DustPlan MakeDustPlan(const ImageJob& job) {
    const uint8_t mode = job.frame.dustMode;
    const bool wantsInfrared = mode == kInfraredDust || mode == kAutomaticInfraredDust;
    if (job.frame.bitsPerChannel < 8 || (mode != kVisibleDust && !wantsInfrared)) return {};
    DustPlan plan{.usesInfrared = wantsInfrared && job.source.HasInfrared(),
                  .isAutomatic = mode == kAutomaticInfraredDust};
    if (plan.isAutomatic) {
        SetDefaultDustSettings(plan.sets.emplace_back(), 1, plan.usesInfrared);
    } else {
        plan.sets = PrepareDustSets(job.frame, job.settings.internalDSCExpertModeOn != 0,
                                    plan.usesInfrared);
    }
    // Unprocessed images keep what the source gave them, but for defects that it found itself.
    // Those that take the channel along leave them to whoever opens the file.
    const bool isUnprocessed = IsUnprocessed(job.frame);
    std::erase_if(plan.sets, [&](const DustSettings& set) {
        if (isUnprocessed && (job.frame.hdrInfrared || !set.infraredRemoval)) return true;
        return !set.generalRemoval && !set.scratchRemoval && !set.infraredRemoval;
    });
    plan.usesInfrared =
        plan.usesInfrared && std::ranges::any_of(plan.sets, [](const DustSettings& set) {
            return set.infraredRemoval != 0;
        });
    return plan;
}

DustArea FindDustArea(const ImageJob& job, const DustSettings& settings) {
    if (settings.maskName[0] == 0) return {};
    const auto mask = job.masks.find(settings.maskName.data());
    if (mask == job.masks.end() || !mask->second) return {.isMissing = true};
    Region region = *mask->second;
    region.Offset(-job.frameArea.left, -job.frameArea.top);
    region &= Region(RECT{0, 0, job.outputWidth, job.outputHeight});
    if (region.IsEmpty()) return {.isMissing = true};
    return {.region = std::make_shared<const Region>(std::move(region))};
}

int32_t GetImageResolution(const ImageJob& job) {
    return static_cast<int32_t>(job.frame.scaleX * job.frame.inputResolution / 100);
}

InfraredPicture DescribeInfraredPicture(const ImageJob& job) {
    const bool isUnprocessed = IsUnprocessed(job.frame);
    const ToneContext context = MakeToneContext(job);
    return {.scanner = {job.source.scan.deviceFamily, job.source.scan.deviceModel},
            .resolution = GetImageResolution(job),
            .isNegative = job.settings.internalNegative != 0,
            .isUnprocessed = isUnprocessed,
            .hidesPicture = job.settings.internalKodachrome != 0,
            .gamma = isUnprocessed && !job.settings.generalGammaForHDR ? context.gamma : 0,
            .tones = BuildInfraredToneTables(job)};
}

bool NeedsDustPass(const ImageJob& job) { return !MakeDustPlan(job).sets.empty(); }

ImageError RemoveDust(const ImageJob& job, SpooledRows& image) {
    const DustPlan plan = MakeDustPlan(job);
    const ProgressScope progress(kRemovingDustText);
    return image.BytesPerSample() == 2 ? DustRun<uint16_t>(job, plan, image).Run()
                                       : DustRun<uint8_t>(job, plan, image).Run();
}

}  // namespace qm
