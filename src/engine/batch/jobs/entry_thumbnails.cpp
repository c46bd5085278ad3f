#include "engine/batch/jobs/entry_thumbnails.h"

#include <chrono>
#include <utility>

#include "engine/batch/jobs/entry_session.h"
#include "engine/color/pixel_layout.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/file_kinds.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/image/image_error.h"
#include "engine/image/oriented_rows.h"
#include "engine/preview/film_base.h"
#include "engine/preview/overview_picture.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/preview_picture.h"
#include "engine/proof/soft_proof.h"
#include "engine/session/frame_thumbnail.h"
#include "engine/session/lent_session.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

constexpr SIZE kLargest{kJobThumbnailSide, kJobThumbnailSide};

JobThumbnail Share(PackedDib dib) {
    return dib ? std::make_shared<PackedDib>(std::move(dib)) : nullptr;
}

// A copy of 32 bits a pixel, mirrored and turned.
PackedDib Turn(const PackedDib& picture, Orientation orientation) {
    int32_t width = GetDibWidth(picture), height = GetDibHeight(picture);
    if (orientation.swapAxes) std::swap(width, height);
    PackedDib turned = CreateDib({width, height});
    if (turned) TransformImageRows<uint8_t>(GetDibRows(picture), GetDibRows(turned), orientation);
    return turned;
}

// The preview's pixels before all corrections. Deep ones would be far too dark without tones.
PackedDib CopyPlainPixels() {
    const PreviewPicture& picture = CurrentPreviewPicture();
    if (picture.IsDeep()) return DuplicateDib(PreviewBase());
    PackedDib pixels = CreateDib({picture.Width(), picture.Height()});
    if (pixels) PackPreviewRows(picture.rows.As<uint8_t>(), GetDibRows(pixels));
    return pixels;
}

// For pixels that already have the tones of the preview's base.
void CorrectBase(const PreviewPicture& picture, const FrameSettings& frame,
                 const Rows<uint8_t>& pixels) {
    PreviewFrame corrected(picture, frame);
    for (int32_t y = 0; y < pixels.count; ++y) {
        for (int32_t x = 0; x < pixels.width; ++x) {
            const COLORREF base = RGB(pixels.At(x, y, 0), pixels.At(x, y, 1), pixels.At(x, y, 2));
            const COLORREF color = corrected.Evaluate(base, POINT{x, y});
            pixels.At(x, y, 0) = static_cast<uint8_t>(GetRValue(color));
            pixels.At(x, y, 1) = static_cast<uint8_t>(GetGValue(color));
            pixels.At(x, y, 2) = static_cast<uint8_t>(GetBValue(color));
        }
    }
}

// For a preview that is zoomed so that the frame doesn't lie in it as a whole, or that shows single
// channels, the colours of the output or a print. False for others.
bool RenderThumbnailFromOverview(PreviewGeometry geometry, JobEntry& entry) {
    constexpr SIZE kOverview{600, 600};
    const DoubleRect visible = geometry.VisiblePart();
    const FrameSettings& frame = entry.Frame();
    const DoubleRect& box = frame.frameRect;
    constexpr double kSlack = 1e-6;  // inches
    const bool isShown = box.x >= visible.x - kSlack && box.y >= visible.y - kSlack &&
                         box.x + box.width <= visible.x + visible.width + kSlack &&
                         box.y + box.height <= visible.y + visible.height + kSlack;
    const bool hasOwnColors =
        GetPreviewColors() == PreviewColors{} && !TheSoftProof().IsSoftProofActive();
    OverviewPicture overview;
    if ((isShown && hasOwnColors) || !overview.Read(kOverview)) return false;
    geometry.visible.reset();
    entry.thumbnail =
        Share(MakeFrameThumbnail(overview.RenderPlain(frame), geometry, frame, kLargest));
    entry.corrected = Share(MakeFrameThumbnail(overview.Render(frame), geometry, frame, kLargest));
    return true;
}

// The small picture of a camera raw file has been developed by the camera. The base of deep
// negatives shows them turned already, which those of dropped files aren't.
bool NeedsFile(const JobEntry& entry) {
    if (ImageFileKindByName(entry.path) == FileKind::kCameraRaw) return true;
    return entry.kind == JobEntryKind::kDroppedFile && gGeneralSettings.internalNegative &&
           gCurrentImage.isDeep;
}

PackedDib RenderFromFile(const FrameSettings& frame) {
    constexpr SIZE kPicture{200, 200};
    OverviewPicture overview;
    if (!overview.Read(kPicture)) return {};
    const PackedDib picture = overview.Render(frame);
    if (!picture) return {};
    const RECT area = GetDibRect(picture);
    const PreviewGeometry whole{area, {}, gCurrentImage.width, gCurrentImage.height, {}};
    return MakeFrameThumbnail(picture, whole, frame, kLargest);
}

PackedDib Correct(const PackedDib& thumbnail, const FrameSettings& frame) {
    const Orientation orientation = GetFrameOrientation(frame);
    const PackedDib lying = Turn(thumbnail, InverseOrientation(orientation));
    if (!lying) return {};
    const Rows<uint8_t> pixels = GetDibRows(lying);
    PreviewPicture picture;
    picture.area = frame.unrotatedRect;
    picture.rows.Reset(pixels.width, pixels.count, 3, 1);
    CopyChannels<uint8_t>(pixels, picture.rows.As<uint8_t>());
    // `CopyPlainPixels` says why their small pictures have tones.
    if (gCurrentImage.isDeep) {
        CorrectBase(picture, frame, pixels);
        return Turn(lying, orientation);
    }
    return Turn(RenderPreviewPicture(picture, frame), orientation);
}

}  // namespace

void RenderThumbnailFromPreview(JobEntry& entry) {
    if (!HasPreview()) return;
    const PreviewGeometry geometry = GetPreviewGeometry();
    const FrameSettings& frame = entry.Frame();
    if (RenderThumbnailFromOverview(geometry, entry)) return;
    entry.thumbnail = Share(MakeFrameThumbnail(CopyPlainPixels(), geometry, frame, kLargest));
    entry.corrected = Share(MakeFrameThumbnail(PreviewDisplay(), geometry, frame, kLargest));
}

void TakeFileThumbnail(const PackedDib& picture, JobEntry& entry) {
    entry.thumbnail = Share(Turn(picture, GetFrameOrientation(entry.Frame())));
    entry.corrected = nullptr;
}

void ReorientThumbnail(Orientation before, JobEntry& entry) {
    const Orientation orientation = GetFrameOrientation(entry.Frame());
    for (JobThumbnail* const thumbnail : {&entry.thumbnail, &entry.corrected}) {
        if (!*thumbnail) continue;
        const PackedDib lying = Turn(**thumbnail, InverseOrientation(before));
        *thumbnail = Share(Turn(lying, orientation));
    }
}

void TurnEntry(JobEntry& entry, const OrientationChoice& choice) {
    const Orientation before = GetFrameOrientation(entry.Frame());
    SetEntryOrientation(entry, choice);
    ReorientThumbnail(before, entry);
    WriteAgain(entry);
}

void RefreshEntries(const std::vector<JobEntry*>& entries, std::chrono::milliseconds time) {
    if (entries.empty()) return;
    const auto end = std::chrono::steady_clock::now() + time;
    LentSession loan;
    for (JobEntry* const entry : entries) {
        if (std::chrono::steady_clock::now() > end) return;
        entry->corrected = entry->thumbnail;
        // Camera raw files would have to be decoded first.
        const bool isQuick =
            entry->HasFile() && (ImageFileKindByName(entry->path) != FileKind::kCameraRaw ||
                                 IsFileInCache(entry->path));
        if (!isQuick || loan.Open(entry->path) != kNoImageError) continue;
        if (MakeEntryCurrent(*entry) != kNoImageError) continue;
        FrameSettings& frame = CurrentFrame();
        // Nobody has seen dropped files.
        if (!MeasureNewFilmBase(frame) || !entry->thumbnail) continue;
        PackedDib dib =
            NeedsFile(*entry) ? RenderFromFile(frame) : Correct(*entry->thumbnail, frame);
        if (dib) entry->corrected = Share(std::move(dib));
    }
}

}  // namespace qm
