#include "engine/session/frame_output.h"

#include <algorithm>
#include <span>

#include "engine/base/files/folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/embed_profile.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/image/image_error.h"
#include "engine/pipeline/dust_pass.h"
#include "engine/pipeline/multiscan.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_job.h"
#include "engine/tone/final_tone.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kMaskMissing = 60106, kProfileMissing = 60109, kPictureChanged = 60366;  // texts

// Of the corrections that will be carried out: without its mask one would be left out.
bool HasAllMasks(const ImageJob& job) {
    const auto isThere = [](const auto& part) {
        const std::string name = LoadText(part.maskName);
        return name.empty() || FindMaskIdByName(kMaskType, name).has_value();
    };
    const FrameSettings& frame = job.frame;
    const bool hasLayers = job.IsColor() && !IsUnprocessed(job.frame);
    const int layers =
        hasLayers ? std::clamp<int>(frame.colorLayerCount, 0, kMaximumColorLayers) : 0;
    return std::ranges::all_of(
               std::span(frame.colorLayers).first(layers),
               [&](const auto& layer) { return layer.enabled == 0 || isThere(layer); }) &&
           std::ranges::all_of(MakeDustPlan(job).sets, isThere);
}

RowsTurn MakeTurn(const ImageJob& job, int index, int count) {
    const FrameSettings& frame = job.frame;
    return {
        .orientation = GetFrameOrientation(frame),
        .fineRotation = frame.fineRotation,
        .frame = GetOutputScale(frame).SizeOf(frame.unrotatedRect),
        .box = {job.outputWidth, job.outputHeight},
        .aspect = frame.scaleY > 0 ? double{frame.scaleX} / frame.scaleY : 1,
        .temporaryFolder = job.temporaryFolder,
        .itemIndex = index,
        .itemCount = count,
    };
}

}  // namespace

FrameSettings FrameOutput::Prepare(FrameSettings frame) {
    m_isAdjusted = MeasureNewFilmBase(frame) && RunAutoAdjust(frame);
    return frame;
}

FrameOutput::FrameOutput(const FrameSettings& frame, int index, int count)
    : m_job(MakeImageJob(Prepare(frame), ImagePurpose::Output)),
      m_image(m_job),
      m_turn(MakeTurn(m_job, index, count)) {
    // The preview goes on with the film base of its own frame.
    if (HasPreview() && !gFrameList.empty()) MeasureNewFilmBasePairs(gFrameList.front());
}

std::string FrameOutput::Start() {
    // Other programs save while a batch runs, and another memory card may be there.
    if (IsCurrentImageChanged()) return LoadString(kPictureChanged);
    // Nothing that is read from a file can be scanned again.
    if (!m_isAdjusted || IsMultiscanScan(m_job.frame, gFrameSource))
        return GetImageErrorReason(kImageFileError);
    if (!HasAllMasks(m_job)) return LoadString(kMaskMissing);
    if (const std::string missing = LoadProfile(); !missing.empty())
        return LoadString(kProfileMissing) + "\n" + missing;
    if (std::string problem = m_image.Start(); !problem.empty()) return problem;
    if (!TakesInfraredAlong(m_job.frame)) return {};
    m_infrared.emplace(m_job);
    const ImageError error = m_infrared->Start();
    return error == kNoImageError ? std::string() : GetImageErrorText(m_job.source.path, error);
}

// Answers its path when it can't be read now, and the file would lack it.
std::string FrameOutput::LoadProfile() {
    if (!m_job.settings.cmsEmbedProfile || m_job.frame.bitsPerChannel == 1) return {};
    const EmbedProfileContext context = MakeEmbedProfileContext(m_job.frame);
    std::vector<uint8_t> bytes = LoadProfileForEmbedding(m_job.settings, context);
    if (const ColorProfile chosen = AssignEmbedProfile(m_job.settings, context);
        bytes.empty() && chosen.IsFile() && !IsMissing(chosen.GetPath())) {
        // Some files hold no profile at all, and never did.
        const std::vector<uint8_t> now = chosen.GetProfileBytes();
        return !now.empty() && !IccProfile::Parse(now) ? std::string() : chosen.GetPath();
    }
    // The profile of a grey picture is none for its unprocessed RGB image, nor the other way round.
    const auto profile = IccProfile::Parse(bytes);
    const bool isGrey = GetFinalImageFormat(m_job).kind == PixelKind::Grey;
    if (profile && (profile->header.colorSpace == kGreySpace) == isGrey)
        m_profile = std::move(bytes);
    return {};
}

double FrameOutput::Gamma() const {
    const bool keepsGamma = IsUnprocessed(m_job.frame) && !m_job.settings.generalGammaForHDR;
    return keepsGamma ? GetSourceGamma(m_job)
                      : GetCurrentGamma(m_job.settings, DescribeTonePicture(m_job.source));
}

int GetColorModeStringId(const FinalImageFormat& format) {
    constexpr int kFirstName = 16100;  // in the order of the kinds
    constexpr int kCmykName = 16103;
    constexpr int kLabName = 16104;
    switch (format.kind) {
        case PixelKind::Cmyk:
            return kCmykName;
        case PixelKind::Lab:
            return kLabName;
        default:
            return kFirstName + static_cast<int>(format.kind);
    }
}

}  // namespace qm
