#include "engine/pipeline/retouch_pass.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/retouching.h"
#include "engine/image/progress.h"
#include "engine/image/row_block.h"
#include "engine/image/row_views.h"
#include "engine/retouch/cloning/clone_painter.h"
#include "engine/sharpen/red_eye_filter.h"
#include "platform/base/region.h"

namespace qm {
namespace {

constexpr int kCloningText = 43100;

template <class Sample>
bool Paint(const ImageJob& job, const Rows<Sample>& rows) {
    const DoubleRect& frame = job.frame.frameRect;
    const ClonePiece<Sample> piece{rows, {0, 0}};
    return PaintStrokes<Sample>({&piece, 1}, PlaceCloning(frame, frame, {rows.width, rows.count}),
                                job.cloning->strokes, StepProgressTo);
}

RedEyeFilter MakeRedEyeFilter(const ImageJob& job) {
    return {RedEyeSettings::FromFrame(job.frame),
            {job.redEyes, 0},
            job.transforms ? job.transforms->workingToSrgb : nullptr};
}

}  // namespace

bool HasClonedPixels(const ImageJob& job) {
    return job.cloning && !job.cloning->strokes.empty() && CanBeRetouched(job.frame);
}

bool HasRedEyes(const ImageJob& job) {
    return job.redEyes && !job.redEyes->IsEmpty() && job.IsColor() && CanBeRetouched(job.frame);
}

ImageError PaintClonedPixels(const ImageJob& job, SpooledRows& image) {
    const ProgressScope progress(kCloningText);
    const bool isDone = image.BytesPerSample() == 2 ? Paint(job, image.All<uint16_t>())
                                                    : Paint(job, image.All<uint8_t>());
    return isDone ? kNoImageError : kImageCancelled;
}

RowRange FindRedEyeRows(const ImageJob& job) {
    if (!HasRedEyes(job)) return {};
    const RECT& area = job.frameArea;
    const RECT changed = MakeRedEyeFilter(job).AffectedRect(
        {area.left, area.top, area.left + job.outputWidth, area.top + job.outputHeight});
    if (IsRectEmpty(changed)) return {};
    return {changed.top - area.top, changed.bottom - area.top};
}

template <class Sample>
void RemoveRedEyes(const ImageJob& job, const Rows<Sample>& rows, PixelPlace place) {
    const RedEyeFilter filter = MakeRedEyeFilter(job);
    const RECT all{place.x, place.y, place.x + rows.width, place.y + rows.count};
    RECT part = filter.AffectedRect(all);
    if (IsRectEmpty(part)) return;
    part = {part.left - place.x, part.top - place.y, part.right - place.x, part.bottom - place.y};
    // The filter looks at pixels around those that it changes.
    const Rows<Sample> changed = CutRows(rows, part);
    RowBlock copy;
    copy.Reset(changed.width, changed.count, changed.planes, sizeof(Sample));
    const Rows<Sample> before = copy.As<Sample>();
    for (int32_t y = 0; y < changed.count; ++y) {
        for (int32_t plane = 0; plane < changed.planes; ++plane) {
            std::copy_n(changed.Row(y, plane), changed.width, before.Row(y, plane));
        }
    }
    filter.Apply<Sample>(before, 0, changed, {place.x + part.left, place.y + part.top});
}

template void RemoveRedEyes(const ImageJob&, const Rows<uint8_t>&, PixelPlace);
template void RemoveRedEyes(const ImageJob&, const Rows<uint16_t>&, PixelPlace);

}  // namespace qm
