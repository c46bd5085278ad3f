#include "engine/session/dust_preview.h"

#include <algorithm>
#include <cstring>

#include "engine/base/threads/parallel.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/selection_masks.h"
#include "engine/image/progress.h"
#include "engine/pipeline/final_image.h"
#include "engine/pipeline/infrared_channel.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/dust_suggestion.h"
#include "engine/retouch/dust/infrared_noise.h"
#include "engine/retouch/dust/visible_removal.h"
#include "engine/source/session_job.h"
#include "platform/base/region.h"

namespace qm {
namespace {

constexpr int32_t kRowsTogether = 100;
constexpr int kReadingText = 16053;

// The same part of the picture, as it would be without any correction.
FrameSettings WithoutCorrections(const FrameSettings& frame) {
    using F = FrameSettings;
    FrameSettings plain;
    const auto keep = [&](auto... members) { ((plain.*members = frame.*members), ...); };
    keep(&F::frameRect, &F::unrotatedRect, &F::fineRotation, &F::mirrorH, &F::mirrorV,
         &F::rotation);
    keep(&F::imageKind, &F::scaleX, &F::scaleY, &F::inputResolution, &F::outputResolution,
         &F::qFactor, &F::lockPixelDimension);
    keep(&F::filmMask, &F::filmMaskByHand, &F::filmProfileId, &F::filmProfilePosition,
         &F::filmFamilyCode);
    return plain;
}

// The frame without what comes after the removal of dust, in the colours of the working space.
ImageJob MakePictureJob(FrameSettings frame) {
    frame = GetFrameForDust(frame);
    if (IsUnprocessed(frame)) frame = WithoutCorrections(frame);
    frame.dustMode = 0;
    frame.sharpenMode = 0;
    frame.descreenAfterScan = 0;
    frame.hdrOutput = 0;
    frame.hdrInfrared = 0;
    frame.bitsPerChannel = 8;
    ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
    job.settings.cmsInternalToOutput = kRgbOutput;
    return job;
}

PackedDib MakeDib(const Rows<const uint8_t>& rows) {
    PackedDib dib = CreateDib({rows.width, rows.count}, 24);
    if (!dib) return dib;
    const Rows<uint8_t> pixels = GetDibRows(dib);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t plane = 0; plane < 3; ++plane) {
            const uint8_t* samples = rows.Row(y, rows.planes == 3 ? plane : 0);
            for (int32_t x = 0; x < rows.width; ++x) pixels.At(x, y, plane) = samples[x];
        }
    }
    return dib;
}

// Defects are red and what was rejected green. The marks show a little of the picture, but dark
// dust has to be seen too: they are at least as bright as `darkest`.
void MarkDefects(PackedDib& dib, const Rows<const uint8_t>& labels, int darkest) {
    const Rows<uint8_t> pixels = GetDibRows(dib);
    for (int32_t y = 0; y < labels.count; ++y) {
        for (int32_t x = 0; x < labels.width; ++x) {
            const uint8_t label = labels.At(x, y);
            if (label == kCleanPixel) continue;
            const int mean = (pixels.At(x, y, 0) + pixels.At(x, y, 1) + pixels.At(x, y, 2)) / 3;
            const auto level = static_cast<uint8_t>(std::max(mean, darkest));
            pixels.At(x, y, 0) = label == kDefectPixel ? level : 0;
            pixels.At(x, y, 1) = label == kDefectPixel ? 0 : level;
            pixels.At(x, y, 2) = 0;
        }
    }
}

SpooledRows* CopyPart(const SpooledRows& image, const RECT& part, std::optional<SpooledRows>& copy,
                      const std::string& folder) {
    const int32_t width = part.right - part.left;
    const int32_t height = part.bottom - part.top;
    copy = SpooledRows::Create(width, height, image.Planes(), 1, folder);
    if (!copy) return nullptr;
    const Rows<uint8_t> from = image.Tile<uint8_t>(part.left, part.top, width, height);
    const Rows<uint8_t> to = copy->All<uint8_t>();
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t plane = 0; plane < image.Planes(); ++plane) {
            std::memcpy(to.Row(y, plane), from.Row(y, plane), static_cast<size_t>(width));
        }
    }
    return &*copy;
}

}  // namespace

// A part of the picture with enough around it for all sets.
struct DustPreview::Work {
    RECT area;
    Rows<uint8_t> image;
    std::optional<SpooledRows>& infrared;
    Rows<uint8_t> labels;
};

std::string DustPreview::Read(const FrameSettings& frame) {
    m_image.reset();
    m_infrared.reset();
    m_model.reset();
    m_noise.reset();
    m_offset = {};
    m_job = MakePictureJob(frame);

    const ProgressScope progress(kReadingText);
    FinalImage image(m_job);
    if (std::string problem = image.Start(); !problem.empty()) {
        return IsProgressAborted() ? std::string() : problem;
    }
    std::optional<SpooledRows> picture = SpooledRows::Create(
        m_job.outputWidth, m_job.outputHeight, image.Format().Planes(), 1, m_job.temporaryFolder);
    if (!picture) return GetImageErrorText(m_job.source.path, kOutOfMemoryError);
    RowBlock rows;
    for (int32_t row = 0; row < m_job.outputHeight; row += rows.Count()) {
        if (std::string problem = image.Read(kRowsTogether, rows); !problem.empty()) return problem;
        if (rows.Count() == 0) return GetImageErrorText(m_job.source.path, kImageFileError);
        std::memcpy(picture->RowData(row), rows.Data(),
                    rows.RowBytes() * static_cast<size_t>(rows.Count()));
        if (StepProgress(row, m_job.outputHeight)) return {};
    }
    if (m_job.source.HasInfrared()) {
        PassProgress reading(StepProgressTo, {70, 30});
        const ImageError error = ReadInfraredPlane(m_job, reading, m_infrared);
        if (error != kNoImageError) {
            m_infrared.reset();
            return error == kImageCancelled ? std::string()
                                            : GetImageErrorText(m_job.source.path, error);
        }
        m_picture = DescribeInfraredPicture(m_job);
        reading.BeginStage(1);
        m_offset = EstimateInfraredOffset<uint8_t>(
                       picture->All<uint8_t>(), m_infrared->All<uint8_t>(),
                       {.range = GetOffsetSearchRange(m_picture.scanner,
                                                      m_job.source.scan.MovedAlongRows()),
                        .resolution = m_picture.resolution,
                        .isNegative = m_picture.isNegative},
                       reading)
                       .value_or(InfraredOffset{});
        if (IsProgressAborted()) {
            m_infrared.reset();
            return {};
        }
    }
    m_image = std::move(picture);
    return {};
}

SIZE DustPreview::Size() const {
    return m_image ? SIZE{m_image->Width(), m_image->Count()} : SIZE{};
}

RECT DustPreview::WholeSource() const {
    const RECT& frame = m_job.frameArea;
    return {-frame.left, -frame.top, m_job.wholeSize.cx - frame.left,
            m_job.wholeSize.cy - frame.top};
}

const InfraredModel& DustPreview::Model() {
    if (!m_model) {
        m_model = FitInfraredModel<uint8_t>(m_image->All<uint8_t>(), m_infrared->All<uint8_t>(),
                                            m_offset);
    }
    return *m_model;
}

InfraredStrength DustPreview::SuggestStrength() {
    if (!m_infrared) return {};
    if (!m_noise) {
        double noise = 0;
        MeasureInfraredNoise<uint8_t>(m_infrared->All<uint8_t>(), {}, noise);
        m_noise = noise;
    }
    return ChooseInfraredStrength(*m_noise, m_picture.scanner, m_picture.resolution,
                                  IsGrainy(m_picture, Model()));
}

void DustPreview::SuggestValues(const RECT& part, DustSettings& settings) const {
    SuggestDustSettings(
        m_image->Tile<uint8_t>(part.left, part.top, part.right - part.left, part.bottom - part.top),
        Resolution(), settings);
}

ImageError DustPreview::RunSet(const DustSettings& set, bool isMarked, const Work& work) {
    DustArea area = FindDustArea(m_job, set);
    if (area.isMissing) return kNoImageError;
    if (area.region) {
        Region region = *area.region;
        region.Offset(-work.area.left, -work.area.top);
        region &= Region(RECT{0, 0, work.image.width, work.image.count});
        if (region.IsEmpty()) return kNoImageError;
        area.region = std::make_shared<const Region>(std::move(region));
    }
    PassProgress progress;
    if (set.generalRemoval || set.scratchRemoval) {
        const VisibleRemoval removal{.settings = set,
                                     .area = area.region.get(),
                                     .isTurned = GetFrameOrientation(m_job.frame).swapAxes,
                                     .temporaryFolder = m_job.temporaryFolder};
        return isMarked ? FindVisibleDefects<uint8_t>(work.image, removal, work.labels, progress)
                        : RemoveVisibleDefects(work.image, removal, progress);
    }
    if (!set.infraredRemoval || !m_infrared) return kNoImageError;
    SpooledRows* infrared = CopyPart(*m_infrared, work.area, work.infrared, m_job.temporaryFolder);
    if (!infrared) return kOutOfMemoryError;
    const InfraredRemoval removal{.picture = &m_picture,
                                  .area = area.region.get(),
                                  .offset = m_offset,
                                  .model = Model(),
                                  .strength = {set.infraredDetection, set.infraredDefectSize},
                                  .temporaryFolder = m_job.temporaryFolder};
    const Rows<uint8_t> channel = infrared->All<uint8_t>();
    return isMarked
               ? FindInfraredDefects<uint8_t>(work.image, channel, removal, work.labels, progress)
               : RemoveInfraredDefects(work.image, channel, removal, progress);
}

PackedDib DustPreview::Draw(const RECT& part, std::span<const DustSettings> sets, DustView view) {
    if (!m_image) return {};
    RECT area = part;
    const bool isPlain = view == DustView::kUncorrected;
    FrameSettings frame = m_job.frame;
    for (size_t i = 0; !isPlain && i < sets.size(); ++i) {
        const bool usesInfrared = sets[i].infraredRemoval && m_infrared;
        const int32_t context =
            usesInfrared ? InfraredContext(
                               m_picture, {sets[i].infraredDetection, sets[i].infraredDefectSize}) +
                               std::max(std::abs(m_offset.x), std::abs(m_offset.y))
                         : VisibleContext(sets[i]);
        area = {area.left - context, area.top - context, area.right + context,
                area.bottom + context};
        frame.dustSets[i] = sets[i];
        frame.dustSetCount = static_cast<int16_t>(i + 1);
    }
    area = {std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, m_image->Width()),
            std::min(area.bottom, m_image->Count())};
    m_job.masks = LoadFrameMasks(frame, m_job.wholeSize);

    std::optional<SpooledRows> image;
    std::optional<SpooledRows> infrared;
    if (!CopyPart(*m_image, area, image, m_job.temporaryFolder)) return {};
    const auto map =
        SpooledRows::Create(image->Width(), image->Count(), 1, 1, m_job.temporaryFolder);
    if (!map) return {};
    const Work work{area, image->All<uint8_t>(), infrared, map->All<uint8_t>()};
    for (size_t i = 0; !isPlain && i < sets.size(); ++i) {
        const bool isMarked = view == DustView::kMarked && i + 1 == sets.size();
        if (RunSet(sets[i], isMarked, work) != kNoImageError) return {};
    }
    const int32_t left = part.left - area.left;
    const int32_t top = part.top - area.top;
    const int32_t width = part.right - part.left;
    const int32_t height = part.bottom - part.top;
    PackedDib dib = MakeDib(image->Tile<uint8_t>(left, top, width, height));
    if (dib && view == DustView::kMarked) {
        constexpr int kDarkestMark = 160;
        constexpr int kFullRed = 255;
        const bool isByInfrared = !sets.empty() && sets.back().infraredRemoval;
        MarkDefects(dib, map->Tile<uint8_t>(left, top, width, height),
                    isByInfrared ? kFullRed : kDarkestMark);
    }
    return dib;
}

PackedDib DustPreview::DrawInfrared(const RECT& part) const {
    if (!m_infrared) return {};
    const Rows<const uint8_t> infrared = m_infrared->All<uint8_t>();
    PackedDib dib = CreateDib({part.right - part.left, part.bottom - part.top}, 24);
    if (!dib) return dib;
    const Rows<uint8_t> pixels = GetDibRows(dib);
    for (int32_t y = 0; y < pixels.count; ++y) {
        const int32_t row = std::clamp(part.top + y - m_offset.y, 0, infrared.count - 1);
        for (int32_t x = 0; x < pixels.width; ++x) {
            const int32_t column = std::clamp(part.left + x - m_offset.x, 0, infrared.width - 1);
            for (int32_t plane = 0; plane < 3; ++plane)
                pixels.At(x, y, plane) = infrared.At(column, row);
        }
    }
    return dib;
}

PackedDib DustPreview::DrawSmall(SIZE size) const {
    if (!m_image || size.cx < 1 || size.cy < 1) return {};
    const Rows<const uint8_t> image = m_image->All<uint8_t>();
    PackedDib dib = CreateDib(size, 24);
    if (!dib) return dib;
    const Rows<uint8_t> pixels = GetDibRows(dib);
    const auto start = [](int32_t i, int32_t small, int32_t large) {
        return static_cast<int32_t>(int64_t{i} * large / small);
    };
    const auto drawRow = [&](int32_t y) {
        const int32_t top = start(y, size.cy, image.count);
        const int32_t bottom = std::max(start(y + 1, size.cy, image.count), top + 1);
        for (int32_t x = 0; x < size.cx; ++x) {
            const int32_t left = start(x, size.cx, image.width);
            const int32_t right = std::max(start(x + 1, size.cx, image.width), left + 1);
            for (int32_t plane = 0; plane < 3; ++plane) {
                int64_t sum = 0;
                for (int32_t row = top; row < bottom; ++row) {
                    const uint8_t* samples = image.Row(row, image.planes == 3 ? plane : 0);
                    for (int32_t column = left; column < right; ++column) sum += samples[column];
                }
                pixels.At(x, y, plane) =
                    static_cast<uint8_t>(sum / (int64_t{bottom - top} * (right - left)));
            }
        }
    };
    ParallelRows(size.cy, [&](int64_t first, int64_t last) {
        for (auto y = static_cast<int32_t>(first); y < last; ++y) drawRow(y);
    });
    return dib;
}

}  // namespace qm
