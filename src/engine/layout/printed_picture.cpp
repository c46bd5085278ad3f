#include "engine/layout/printed_picture.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/simple_tiff.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_source.h"
#include "engine/image/image_error.h"
#include "engine/image/oriented_rows.h"
#include "engine/image/progress.h"
#include "engine/pipeline/final_image.h"
#include "engine/proof/soft_proof.h"
#include "engine/session/lent_session.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int32_t kRowsTogether = 100;
constexpr std::string_view kInkFileEnd = " CMYK.tif";

// The part of the picture that shows, as fractions of its sides, as it lies in its file.
DoubleRect ShownPart(const LayoutFrame& frame) {
    const DoubleRect& picture = frame.pictureRectMm;
    const DoubleRect& rect = frame.pageRectMm;
    DoubleRect part{(rect.x - picture.x) / picture.width, (rect.y - picture.y) / picture.height,
                    std::min(1.0, rect.width / picture.width),
                    std::min(1.0, rect.height / picture.height)};
    if (frame.isMirroredH) part.x = 1 - part.x - part.width;
    if (frame.isMirroredV) part.y = 1 - part.y - part.height;
    part.x = std::clamp(part.x, 0.0, 1 - part.width);
    part.y = std::clamp(part.y, 0.0, 1 - part.height);
    return part;
}

// As many pixels as the paper needs, or as the file has.
SIZE ChoosePixels(const DoubleRect& part, const DoubleRect& paper, const PrintQuality& quality) {
    const ImageInfo& info = gCurrentImage.info.info;
    const double width = part.width * info.width;
    const double height = part.height * info.height;
    const double lineArt = info.bitsPerSample == 1 ? 2 : 1;
    const double own = std::max(info.xResolution, info.yResolution);
    const double perInch = std::clamp(own, quality.least, quality.most) * lineArt;
    const double scale = std::min(1.0, std::max(paper.width / kMmPerInch * perInch / width,
                                                paper.height / kMmPerInch * perInch / height));
    return {std::max(1, static_cast<int32_t>(std::lround(width * scale))),
            std::max(1, static_cast<int32_t>(std::lround(height * scale)))};
}

bool IsUnprocessedImage(const std::string& path) {
    TiffDirectory tags;
    return LoadFileTags(tags, path) == kTagsDone && tags.GetMakerNoteValue(kNoteHdrOutput) != 0;
}

// The page shows files as they are: they were finished with the gamma of the options already.
// Unprocessed ones still have that of their source.
void UseGammaOfFile() {
    GeneralSettings& settings = WritableGeneralSettings();
    settings.generalGammaR = settings.generalGammaT = settings.generalGammaDC =
        settings.generalGamma48Bit = GeneralSettings().generalGammaR;
    if (!gCurrentImage.isCameraRaw && !IsUnprocessedImage(gCurrentImage.path))
        WritableCurrentImage().info.gamma = 0;
}

ColorProfile OrSrgb(const ColorProfile& profile) {
    return profile.IsValid() && profile.Open() ? profile : GetStandardProfile(StandardSpace::kSrgb);
}

// Finished rows have three colours, also those of a picture whose own profile is for grey or inks.
ColorProfile ChooseProofSource(const ColorProfile& own) {
    const auto opened = own.Open();
    return opened && opened->header.colorSpace == kRgbSpace
               ? own
               : GetStandardProfile(StandardSpace::kSrgb);
}

// What happens to the colours of finished rows. The road of the image converts them once, from the
// picture's profile to the printer's; raw pictures arrive in the working space, and proofed ones in
// their own colours.
class PrintColors {
 public:
    PrintColors(ImageJob& job, const PrintQuality& quality) {
        const ColorProfile printer = OrSrgb(quality.printer);
        job.settings.cmsInternalToOutput = kRgbOutput;
        job.settings.internalNegative = 0;
        const bool isRaw = job.source.isCameraRaw;
        const ColorProfile& own = gCurrentImage.profile.embedded;
        const ColorProfile source =
            isRaw ? OrSrgb(ColorProfile(LoadText(job.settings.cmsProfileInternal)))
            : own.IsValid() && own.Open() ? own
                                          : OrSrgb(quality.assumed);
        const ColorProfile proofSource = ChooseProofSource(source);
        m_isProofed = quality.isProofed && StartProof(proofSource, quality);
        if (isRaw) {
            if (!m_isProofed) m_transform = CreateIcmTransform(source, printer, quality.intent);
            return;
        }
        job.settings.cmsInputToInternal = kEmbeddedInput;
        job.assignedTransform =
            CreateIcmTransform(source, m_isProofed ? proofSource : printer, quality.intent);
    }
    ~PrintColors() {
        if (!m_isProofed) return;
        RunGuarded("PrintColors", [] { TheSoftProof().FollowWorkingSpace(gGeneralSettings); });
    }
    PrintColors(const PrintColors&) = delete;
    PrintColors& operator=(const PrintColors&) = delete;

    bool IsProofed() const { return m_isProofed; }
    // `inks` may be empty. False when the rows would have other colours than they should.
    bool Convert(const Rows<uint8_t>& rows, const Rows<uint8_t>& inks) const {
        if (m_transform && !ConvertColors(*m_transform, rows)) return false;
        return !m_isProofed ||
               TheSoftProof().ConvertLinesForPrint(rows, rows, inks.data ? &inks : nullptr);
    }

 private:
    static bool StartProof(const ColorProfile& source, const PrintQuality& quality) {
        SoftProofSettings& proof = TheSoftProof();
        proof.SetSourceProfile(source);
        proof.SetPrinterProfilePath(quality.printer.GetPath());
        proof.UpdateProofTransforms();
        return proof.CanConvertForPrint();
    }

    bool m_isProofed = false;
    std::shared_ptr<const IcmTransform> m_transform;
};

// By quarters; the page turns pictures by any angle.
Orientation GetPageOrientation(const LayoutFrame& frame) {
    const auto turns = std::lround(frame.angle / 90) % 4;
    const bool isHalfTurned = turns >= 2;
    return {frame.isMirroredH != isHalfTurned, frame.isMirroredV != isHalfTurned, turns % 2 != 0};
}

// The separated picture beside the print, as it stands there.
std::string WriteInks(const LayoutFrame& frame, const PrintQuality& quality,
                      const Rows<const uint8_t>& inks) {
    const std::string path = EnsureUniqueFileName(
        quality.inkFolder + SplitPath(frame.picturePath).name + std::string(kInkFileEnd));
    const ColorProfile process(CreateProoftorchFolder().value_or("") +
                               LoadText(TheSoftProof().Choices().referenceProfile));
    const auto perInch = static_cast<int>(
        std::lround(inks.width / std::max(1.0, frame.pageRectMm.width) * kMmPerInch));
    TiffDirectory tags;
    LoadFileTags(tags, frame.picturePath);
    tags.RemoveTag(kTagColorSpace);
    const bool isWritten = WriteSimpleTiffFile(path, OrientedView(inks, GetPageOrientation(frame)),
                                               perInch, perInch, process.GetProfileBytes(), &tags);
    return isWritten ? path : std::string();
}

}  // namespace

std::string ReadPrintedPicture(LentSession& session, const LayoutFrame& frame,
                               const PrintQuality& quality,
                               const std::function<Rows<uint8_t>(SIZE)>& makeRows,
                               std::vector<std::string>* written) {
    if (const ImageError result = session.Open(frame.picturePath); result != kNoImageError)
        return GetImageErrorReason(result);
    UseGammaOfFile();
    const DoubleRect part = ShownPart(frame);
    const SIZE pixels = ChoosePixels(part, frame.pageRectMm, quality);

    FrameSettings settings{};
    InitFrameSettings(settings, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    settings.imageKind = kColorImageKind;
    settings.bitsPerChannel = 8;
    settings.frameRect = {part.x * gCurrentImage.width, part.y * gCurrentImage.height,
                          part.width * gCurrentImage.width, part.height * gCurrentImage.height};
    settings.unrotatedRect = settings.frameRect;
    ImageJob job = MakeImageJob(settings, ImagePurpose::Output, pixels);
    const PrintColors colors(job, quality);
    // Without its proof the print would look like one all the same.
    if (quality.isProofed && !colors.IsProofed())
        return GetImageErrorText(frame.picturePath, kImageConversionFailed);

    FinalImage image(job);
    if (std::string problem = image.Start(); !problem.empty()) return problem;
    const Rows<uint8_t> target = makeRows(pixels);
    if (!target.data) return GetImageErrorText(frame.picturePath, kOutOfMemoryError);
    const bool keepsInks = colors.IsProofed() && !quality.inkFolder.empty();
    std::vector<uint8_t> inkSamples(keepsInks ? size_t{4} * pixels.cx * pixels.cy : 0);
    const Rows<uint8_t> inks =
        keepsInks ? InterleavedRows(inkSamples.data(), pixels.cx, pixels.cy, 4) : Rows<uint8_t>();
    RowBlock block;
    std::atomic<bool> isConverted = true;
    for (int32_t row = 0; row < pixels.cy; row += block.Count()) {
        if (std::string problem = image.Read(kRowsTogether, block); !problem.empty())
            return problem;
        if (block.Count() == 0) return GetImageErrorText(frame.picturePath, kImageFileError);
        const Rows<uint8_t> read = block.As<uint8_t>();
        ParallelRows(block.Count(), [&](int64_t first, int64_t last) {
            const auto from = static_cast<int32_t>(first);
            const auto number = static_cast<int32_t>(last - first);
            const Rows<uint8_t> rows = read.Part(from, number);
            if (!colors.Convert(rows, keepsInks ? inks.Part(row + from, number) : inks))
                isConverted = false;
            for (int32_t y = 0; y < number; ++y) {
                for (int32_t plane = 0; plane < 3; ++plane) {
                    const uint8_t* const in = rows.Row(y, plane);
                    uint8_t* const out = target.Row(row + from + y, plane);
                    for (int32_t x = 0; x < pixels.cx; ++x) out[x * target.pixelStep] = in[x];
                }
            }
        });
        if (!isConverted) return GetImageErrorText(frame.picturePath, kImageConversionFailed);
        if (StepProgress(row + block.Count(), pixels.cy)) return {};
    }
    if (!keepsInks) return {};
    const std::string path = WriteInks(frame, quality, inks);
    if (path.empty()) {
        const std::string obstacle =
            DescribeWriteObstacle(quality.inkFolder, static_cast<int64_t>(inkSamples.size()));
        return obstacle.empty() ? LoadString(kWriteErrorProblem) : obstacle;
    }
    if (written) written->push_back(path);
    return {};
}

}  // namespace qm
