#include "engine/pipeline/final_image.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <optional>
#include <utility>

#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/proof_tables.h"
#include "engine/color/separation_table.h"
#include "engine/color/working_lab.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_orientation.h"
#include "engine/image/image_info.h"
#include "engine/image/progress.h"
#include "engine/pipeline/descreen_scan.h"
#include "engine/pipeline/dust_pass.h"
#include "engine/pipeline/grey_rows.h"
#include "engine/pipeline/retouch_pass.h"
#include "engine/pipeline/strip_resampler.h"
#include "engine/settings/general_settings.h"
#include "engine/sharpen/descreening.h"
#include "engine/tone/contrast_optimisation.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/gamma_tables.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kSeparationNotAvailable = 60100;  // texts
constexpr int kImageTooLarge = 60101;
constexpr int kRedEyesMissing = 60105;
constexpr int kScanTooLarge = 248;
constexpr int kDescreeningText = 12;
constexpr int kCloningMissing = 60107;
constexpr int kInfraredMissing = 60108;
constexpr int kColorProfileMissing = 60109;
constexpr int32_t kRowsTogether = 100;

std::optional<std::string> FindMissingInputProfile(const ImageJob& job) {
    if (job.settings.internalNegative) return {};
    if (!job.missingInputProfile.empty()) return job.missingInputProfile;
    if (job.settings.cmsInputToInternal != kProfileInput || job.assignedTransform) return {};
    const ColorProfileChoice choice = GetColorProfileChoice(job.settings);
    const ColorProfile input(choice.Input(job.source.isTransparent));
    const bool isConverted =
        !job.transforms || job.transforms->InputTransform(job.source.isTransparent);
    const bool isThere =
        !input.IsValid() || (input.Open() && (choice.working.empty() || isConverted));
    return isThere ? std::nullopt : std::optional(input.GetPath());
}

// Path of one that is gone or damaged, and without which the image would have other colours, or
// greys, than the profile in its file says.
std::optional<std::string> FindMissingProfile(const ImageJob& job) {
    const auto isThere = [](const ColorProfile& profile) {
        return !profile.IsValid() || profile.Open();
    };
    if (!job.IsColor()) {
        const ColorProfile grey(LoadText(job.settings.cmsProfileGrey));
        if (!grey.IsValid() || job.frame.bitsPerChannel == 1) return {};
        if (!isThere(grey)) return grey.GetPath();
        if (job.source.info.info.channels >= 3) return FindMissingInputProfile(job);
        const bool isConverted = job.settings.internalNegative || job.missingInputProfile.empty();
        return isConverted ? std::nullopt : std::optional(job.missingInputProfile);
    }
    const ColorProfile working(LoadText(job.settings.cmsProfileInternal));
    if (!isThere(working)) return working.GetPath();
    if (const auto input = FindMissingInputProfile(job)) return input;
    const bool hasOutput = job.settings.cmsInternalToOutput != kProfileOutput ||
                           (job.transforms && job.transforms->workingToOutput);
    return hasOutput ? std::nullopt : std::optional(LoadText(job.settings.cmsProfilePrinter));
}

PixelKind FindPixelKind(const ImageJob& job) {
    if (!job.IsColor()) return job.frame.bitsPerChannel == 1 ? PixelKind::LineArt : PixelKind::Grey;
    if (IsUnprocessed(job.frame)) return PixelKind::Rgb;
    switch (job.settings.cmsInternalToOutput) {
        case kProfileOutput:
            if (!job.transforms || !job.transforms->workingToOutput) return PixelKind::Rgb;
            switch (job.transforms->workingToOutput->DestinationPlanes()) {
                case 1:
                    return PixelKind::Grey;
                case 4:
                    return PixelKind::Cmyk;
                default:
                    return PixelKind::Rgb;
            }
        case kSeparationOutput:
        case kProofOutput:
            return PixelKind::Cmyk;
        case kLabOutput:
            return PixelKind::Lab;
        default:
            return PixelKind::Rgb;
    }
}

bool OptimisesContrast(const ImageJob& job) {
    return job.frame.contrastOptimisationOn && job.frame.bitsPerChannel >= 8 &&
           !IsUnprocessed(job.frame);
}

bool NeedsWholeImage(const ImageJob& job) {
    constexpr int64_t kLargestBand = int64_t{1} << 26;  // bytes
    const RowRange redEyes = FindRedEyeRows(job);
    const int64_t band = int64_t{redEyes.last - redEyes.first} * job.outputWidth * 3 *
                         (job.frame.bitsPerChannel == 16 ? 2 : 1);
    return job.descreenResolution > 0 || HasClonedPixels(job) || OptimisesContrast(job) ||
           NeedsDustPass(job) || band > kLargestBand;
}

SharpenStage MakeSharpenStage(const ImageJob& job) {
    // Line art has no half-tones to sharpen.
    if (job.frame.bitsPerChannel == 1) return SharpenStage({});
    return SharpenStage(SharpenSettings::FromJob(job), FindPixelKind(job) == PixelKind::Lab);
}

}  // namespace

FinalImageFormat GetFinalImageFormat(const ImageJob& job) {
    return {job.outputWidth, job.outputHeight, FindPixelKind(job), job.frame.bitsPerChannel};
}

std::string FindOutputObstacle(const ImageJob& job) {
    if (std::max(job.outputWidth, job.outputHeight) > kLargestOutputSide)
        return LoadString(kImageTooLarge);
    if (std::string obstacle = FindToneObstacle(job); !obstacle.empty()) return obstacle;
    const FrameSettings& frame = job.frame;
    if (IsUnprocessed(job.frame))
        return frame.hdrInfrared != 0 && !job.source.HasInfrared() ? LoadString(kInfraredMissing)
                                                                   : std::string();
    if (frame.bitsPerChannel >= 8) {
        if (HasCloning(frame) && !job.cloning) return LoadString(kCloningMissing);
        if (job.descreenResolution > 0 && IsScanTooLarge(MakeScanJob(job)))
            return LoadString(kScanTooLarge);
        if (job.IsColor() && frame.redEyeName[0] != 0 && !job.redEyes)
            return LoadString(kRedEyesMissing);
    }
    const int colors = job.IsColor() ? job.settings.cmsInternalToOutput : int{kRgbOutput};
    const bool hasTables = job.proofTables && job.proofTables->CanSeparate();
    if ((colors == kSeparationOutput && !job.separationTable) ||
        (colors == kProofOutput && !hasTables))
        return LoadString(kSeparationNotAvailable);
    const std::optional<std::string> profile = FindMissingProfile(job);
    return profile ? LoadString(kColorProfileMissing) + "\n" + *profile : std::string();
}

// From the working space to what is delivered. Constant once made, used by many threads.
class FinalImage::OutputColors {
 public:
    explicit OutputColors(const ImageJob& job) {
        if (!job.IsColor() || IsUnprocessed(job.frame)) return;
        const int colors = job.settings.cmsInternalToOutput;
        if (FindPixelKind(job) == PixelKind::Lab) {
            m_lab.emplace(job.settings);
        } else if (colors == kProofOutput) {
            m_lab.emplace(job.settings);
            m_proofTables = job.proofTables;
        } else if (colors == kSeparationOutput) {
            m_separationTable = job.separationTable;
        } else if (job.settings.cmsInternalToOutput == kProfileOutput && job.transforms) {
            m_transform = job.transforms->workingToOutput;
        }
    }

    bool Converts() const { return m_lab || m_transform || m_separationTable; }
    template <class Sample>
    bool Convert(const Rows<const Sample>& in, const Rows<Sample>& out) const {
        if (m_separationTable) {
            m_separationTable->Separate(in, out);
            return true;
        }
        if (m_proofTables) {
            RowBlock lab;
            lab.Reset(in.width, in.count, 3, 2);
            if (!m_lab->ConvertForTables(in, lab.As<uint16_t>())) return false;
            m_proofTables->Separate<Sample>(lab.As<uint16_t>(), out);
            return true;
        }
        return m_lab ? m_lab->Convert(in, out)
                     : m_transform->TranslateIcmBits<Sample, Sample>(in, out);
    }

 private:
    std::optional<WorkingLab> m_lab;
    std::shared_ptr<const IcmTransform> m_transform;
    std::shared_ptr<const ProofTables> m_proofTables;  // of the Lab image
    std::shared_ptr<const SeparationTable> m_separationTable;
};

namespace {

// Runs `body(rows, firstRow)` on parts of the block on all processors, with its kind of samples.
// False when one of them answered false.
template <class Body>
bool ForParts(RowBlock& block, const Body& body) {
    std::atomic<bool> isDone = true;
    ParallelRows(
        block.Count(),
        [&](int64_t first, int64_t last) {
            const auto top = static_cast<int32_t>(first);
            const auto number = static_cast<int32_t>(last - first);
            const bool isPartDone = block.SampleBytes() == 2
                                        ? body(block.As<uint16_t>().Part(top, number), top)
                                        : body(block.As<uint8_t>().Part(top, number), top);
            if (!isPartDone) isDone = false;
        },
        4);
    return isDone;
}

template <class Sample>
void Reduce(const Rows<const Sample>& large, const Rows<Sample>& image, bool useKernels) {
    StripResampler<Sample> resampler({.planes = image.planes,
                                      .sourceWidth = large.width,
                                      .sourceHeight = large.count,
                                      .outputWidth = image.width,
                                      .outputHeight = image.count,
                                      .useKernels = useKernels});
    for (int32_t row = 0; row < image.count; row += kRowsTogether) {
        const int32_t count = std::min(kRowsTogether, image.count - row);
        const int32_t added = resampler.AddedRows();
        const int32_t needed = resampler.SourceRowsNeeded(row + count);
        if (needed > added) resampler.AddRows(large.Part(added, needed - added));
        resampler.TakeRows(image.Part(row, count));
    }
}

// Unprocessed data may be linear, which would look dark while the image is made.
std::vector<uint8_t> BuildDisplayTable(const ImageJob& job) {
    constexpr int32_t kLevels = 256;
    std::vector<uint16_t> levels(kLevels);
    const double gamma = GetCurrentGamma(job.settings, DescribeTonePicture(job.source));
    BuildGammaTable(levels, kLevels, gamma / GetSourceGamma(job));
    return {levels.begin(), levels.end()};
}

}  // namespace

FinalImage::FinalImage(const ImageJob& job)
    : m_job(job),
      m_scanJob(MakeScanJob(job)),
      m_format(GetFinalImageFormat(job)),
      m_source(m_scanJob),
      m_pictures({job.outputWidth, job.outputHeight}, job.IsColor() ? 3 : 1,
                 GetFrameOrientation(job.frame)),
      m_sharpen(MakeSharpenStage(job)),
      m_window(m_sharpen.ContextRows(), job.outputHeight) {
    if (IsUnprocessed(job.frame) && !job.settings.generalGammaForHDR) {
        m_pictures.SetDisplayTable(BuildDisplayTable(job));
    }
}

FinalImage::~FinalImage() = default;

std::string FinalImage::Start() {
    if (std::string obstacle = FindOutputObstacle(m_job); !obstacle.empty()) return obstacle;
    m_corrections.emplace(m_scanJob);
    m_outputColors = std::make_unique<OutputColors>(m_job);
    if (m_job.cleanedJob) return ReduceCleanedImage();
    ImageError error = m_source.Start();
    if (error == kNoImageError && NeedsWholeImage(m_job)) {
        error = RunPasses();
    } else if (HasRedEyes(m_job)) {
        m_redEyeRows = FindRedEyeRows(m_job);
    }
    return error == kNoImageError ? std::string() : GetImageErrorText(m_job.source.path, error);
}

std::string FinalImage::ReduceCleanedImage() {
    FinalImage cleaned(*m_job.cleanedJob);
    if (std::string problem = cleaned.Start(); !problem.empty()) return problem;
    const SpooledRows& large = *cleaned.m_spooled;
    m_spooled = SpooledRows::Create(m_job.outputWidth, m_job.outputHeight, large.Planes(),
                                    large.BytesPerSample(), m_job.temporaryFolder);
    if (!m_spooled) return GetImageErrorText(m_job.source.path, kOutOfMemoryError);
    const bool useKernels = m_job.settings.generalInterpolation != 0;
    if (large.BytesPerSample() == 2) {
        Reduce<uint16_t>(large.All<uint16_t>(), m_spooled->All<uint16_t>(), useKernels);
    } else {
        Reduce<uint8_t>(large.All<uint8_t>(), m_spooled->All<uint8_t>(), useKernels);
    }
    return {};
}

ImageError FinalImage::RunPasses() {
    std::optional<SpooledRows> image =
        SpooledRows::Create(m_source.Width(), m_source.Height(), m_source.Planes(),
                            m_source.SampleBytes(), m_job.temporaryFolder);
    if (!image) return kOutOfMemoryError;
    RowBlock rows;
    for (int32_t row = 0; row < m_source.Height(); row += rows.Count()) {
        if (const ImageError error = ReadCorrected(kRowsTogether, rows); error != kNoImageError)
            return error;
        if (StepProgress(row, m_source.Height())) return kImageCancelled;
        CorrectColors(row, rows);
        std::memcpy(image->RowData(row), rows.Data(), rows.RowBytes() * rows.Count());
    }
    if (m_job.descreenResolution > 0) {
        const ProgressScope progress(kDescreeningText);
        auto [descreened, error] =
            RemoveScreen(std::move(*image), {m_job.outputWidth, m_job.outputHeight},
                         DescreenSettings::FromFrame(m_job.frame, m_job.descreenResolution),
                         m_job.temporaryFolder);
        if (error != kNoImageError) return error;
        image = std::move(descreened);
    }
    if (HasClonedPixels(m_job)) {
        if (const ImageError error = PaintClonedPixels(m_job, *image); error != kNoImageError)
            return error;
    }
    if (OptimisesContrast(m_job)) {
        ApplyContrastOptimisation(*image, GetContrastSettings(m_job.frame));
    }
    if (HasRedEyes(m_job)) {
        const PixelPlace place{m_job.frameArea.left, m_job.frameArea.top};
        if (image->BytesPerSample() == 2) {
            RemoveRedEyes(m_job, image->All<uint16_t>(), place);
        } else {
            RemoveRedEyes(m_job, image->All<uint8_t>(), place);
        }
    }
    if (NeedsDustPass(m_job)) {
        if (const ImageError error = RemoveDust(m_job, *image); error != kNoImageError)
            return error;
    }
    m_spooled = std::move(image);
    return kNoImageError;
}

ImageError FinalImage::ReadSpooled(int32_t count, RowBlock& rows) {
    count = std::min(count, m_spooled->Count() - m_spooledRowsRead);
    rows.Reset(m_spooled->Width(), count, m_spooled->Planes(), m_spooled->BytesPerSample());
    std::memcpy(rows.Data(), m_spooled->RowData(m_spooledRowsRead), rows.RowBytes() * count);
    m_spooledRowsRead += count;
    return kNoImageError;
}

ImageError FinalImage::ReadWithColors(int32_t count, RowBlock& rows) {
    if (const ImageError error = ReadCorrected(count, rows); error != kNoImageError) return error;
    CorrectColors(m_rowsWithColors, rows);
    m_rowsWithColors += rows.Count();
    return kNoImageError;
}

ImageError FinalImage::ReadRedEyeBand() {
    const auto [first, last] = *m_redEyeRows;
    m_redEyeBand.Reset(m_source.Width(), last - first, m_source.Planes(), m_source.SampleBytes());
    RowBlock part;
    for (int32_t row = 0; row < last - first; row += part.Count()) {
        const ImageError error = ReadWithColors(std::min(kRowsTogether, last - first - row), part);
        if (error != kNoImageError) return error;
        if (part.Count() == 0) return kImageFileError;
        std::memcpy(m_redEyeBand.Data() + row * part.RowBytes(), part.Data(),
                    part.RowBytes() * static_cast<size_t>(part.Count()));
    }
    const PixelPlace place{m_job.frameArea.left, m_job.frameArea.top + first};
    if (m_redEyeBand.SampleBytes() == 2) {
        RemoveRedEyes(m_job, m_redEyeBand.As<uint16_t>(), place);
    } else {
        RemoveRedEyes(m_job, m_redEyeBand.As<uint8_t>(), place);
    }
    return kNoImageError;
}

ImageError FinalImage::ReadWithoutRedEyes(int32_t count, RowBlock& rows) {
    const auto [first, last] = *m_redEyeRows;
    count = std::min(count, m_source.Height() - m_retouchedRowsRead);
    const int32_t end = m_retouchedRowsRead + count;
    if (first == last || end <= first || m_retouchedRowsRead >= last) {
        m_retouchedRowsRead = end;
        return ReadWithColors(count, rows);
    }
    rows.Reset(m_source.Width(), count, m_source.Planes(), m_source.SampleBytes());
    const size_t rowBytes = rows.RowBytes();
    RowBlock part;
    for (uint8_t* to = rows.Data(); m_retouchedRowsRead < end;) {
        const int32_t row = m_retouchedRowsRead;
        const uint8_t* from = nullptr;
        int32_t number = 0;
        if (row >= first && row < last) {
            if (m_redEyeBand.Count() == 0) {
                if (const ImageError error = ReadRedEyeBand(); error != kNoImageError) return error;
            }
            from = m_redEyeBand.Data() + size_t{1} * (row - first) * rowBytes;
            number = std::min(end, last) - row;
        } else {
            const ImageError error =
                ReadWithColors((row < first ? std::min(end, first) : end) - row, part);
            if (error != kNoImageError) return error;
            if (part.Count() == 0) return kImageFileError;
            from = part.Data();
            number = part.Count();
        }
        std::memcpy(to, from, rowBytes * static_cast<size_t>(number));
        to += rowBytes * static_cast<size_t>(number);
        m_retouchedRowsRead += number;
    }
    return kNoImageError;
}

std::string FinalImage::Read(int32_t count, RowBlock& rows) {
    const auto read = [&](RowBlock& block) {
        if (m_spooled) return ReadSpooled(count, block);
        return m_redEyeRows ? ReadWithoutRedEyes(count, block) : ReadCorrected(count, block);
    };
    // Lab images are sharpened when they are finished, all others before the selective corrections.
    const ImageError error =
        m_format.kind == PixelKind::Lab
            ? Sharpen(count, rows,
                      [&](RowBlock& block) {
                          const ImageError readError = read(block);
                          return readError != kNoImageError ? readError : Finish(block);
                      })
            : Sharpen(count, rows, read);
    if (error != kNoImageError) return GetImageErrorText(m_job.source.path, error);
    if (m_format.kind != PixelKind::Lab) {
        if (const ImageError finishError = Finish(rows); finishError != kNoImageError) {
            return GetImageErrorText(m_job.source.path, finishError);
        }
    }
    if (m_format.kind == PixelKind::LineArt) PackLines(rows);
    m_rowsRead += rows.Count();
    return {};
}

ImageError FinalImage::ReadCorrected(int32_t count, RowBlock& rows) {
    if (const ImageError error = m_source.Read(count, rows); error != kNoImageError) return error;
    const bool isDone = ForParts(rows, [this](const auto& part, int32_t) {
        return m_corrections->ApplyBeforeSharpening(part);
    });
    return isDone ? kNoImageError : kImageConversionFailed;
}

ImageError FinalImage::Sharpen(int32_t count, RowBlock& rows,
                               const std::function<ImageError(RowBlock&)>& read) {
    if (m_sharpen.IsNeutral()) return read(rows);
    while (m_window.ReadyRows() < count) {
        if (const ImageError error = read(rows); error != kNoImageError) return error;
        if (rows.Count() == 0) break;
        m_window.Add(rows);
    }
    const RowBlock& all = m_window.All();
    const int32_t ready = std::min(count, m_window.ReadyRows());
    rows.Reset(all.Width(), ready, all.Planes(), all.SampleBytes());
    if (ready == 0) return kNoImageError;
    if (all.SampleBytes() == 2) {
        m_sharpen.Apply(all.As<uint16_t>(), m_window.NextRow(), rows.As<uint16_t>());
    } else {
        m_sharpen.Apply(all.As<uint8_t>(), m_window.NextRow(), rows.As<uint8_t>());
    }
    m_window.Advance(ready);
    return kNoImageError;
}

void FinalImage::CorrectColors(int32_t firstRow, RowBlock& rows) const {
    ForParts(rows, [&](const auto& part, int32_t top) {
        m_corrections->ApplyAfterSharpening(
            part, PixelPlace{m_scanJob.frameArea.left, m_scanJob.frameArea.top + firstRow + top});
        return true;
    });
}

ImageError FinalImage::Finish(RowBlock& rows) {
    const int32_t firstRow = m_rowsFinished;
    if (!m_spooled && !m_redEyeRows) CorrectColors(firstRow, rows);
    // The small picture in a file stands in for the image when that is opened again, so it has the
    // same colours where these are red, green and blue.
    const bool showsOutput = m_outputColors->Converts() && m_format.kind == PixelKind::Rgb;
    if (!showsOutput) m_pictures.AddRows(firstRow, rows);
    m_rowsFinished += rows.Count();
    if (!m_outputColors->Converts()) return kNoImageError;

    m_converted.Reset(rows.Width(), rows.Count(), m_format.Planes(), rows.SampleBytes());
    const bool isDone = ForParts(rows, [&](const auto& part, int32_t top) {
        using Sample = std::remove_pointer_t<decltype(part.data)>;
        return m_outputColors->Convert<Sample>(part,
                                               m_converted.As<Sample>().Part(top, part.count));
    });
    if (!isDone) return kImageConversionFailed;
    std::swap(rows, m_converted);
    if (showsOutput) m_pictures.AddRows(firstRow, rows);
    return kNoImageError;
}

void FinalImage::PackLines(RowBlock& rows) const {
    RowBlock packed;
    packed.Reset((rows.Width() + 7) / 8, rows.Count(), 1, 1);
    ConvertGreyToBits<uint8_t>(rows.As<uint8_t>(), packed.Data(), packed.Width());
    std::swap(rows, packed);
}

}  // namespace qm
