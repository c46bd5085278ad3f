#include "engine/retouch/dust/infrared_removal.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/threads/parallel.h"
#include "engine/image/spooled_rows.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/infrared_noise.h"
#include "engine/retouch/dust/infrared_repair.h"
#include "platform/base/region.h"

namespace qm {
namespace {

enum Stage : size_t {
    kMeasureStage,  // the caller's, who finds out the strength
    kPictureStage,
    kBlurStage,
    kShadeStage,
    kRepairStage,
    kFillStage
};

// Along rows, or with `isDown` along columns.
template <class Sample>
bool BlurInfraredLines(const Rows<Sample>& infrared, double blur, bool isDown,
                       const PassProgress& progress) {
    const auto radius = static_cast<int32_t>(std::ceil(blur));
    const std::vector<double> weights = MakeGaussianWeights(radius, blur);
    const int32_t lines = isDown ? infrared.width : infrared.count;
    const int32_t length = isDown ? infrared.count : infrared.width;
    const ptrdiff_t lineStep = isDown ? 1 : infrared.rowStep;
    const ptrdiff_t step = isDown ? infrared.rowStep : 1;
    return progress.ForRows(
        lines, length,
        [&](int64_t first, int64_t last) {
            std::vector<Sample> before(length);
            for (int64_t line = first; line < last; ++line) {
                Sample* samples = infrared.data + line * lineStep;
                for (int32_t i = 0; i < length; ++i) {
                    before[i] = samples[i * step];
                }
                for (int32_t i = 0; i < length; ++i) {
                    double sum = 0;
                    for (int32_t tap = -radius; tap <= radius; ++tap) {
                        sum += weights[tap + radius] * before[std::clamp(i + tap, 0, length - 1)];
                    }
                    // Sums of equal samples may end a little below them.
                    samples[i * step] = static_cast<Sample>(sum + 1e-6);
                }
            }
        },
        16);
}

void ExcludeOutside(const Rows<uint8_t>& states, const Region* area) {
    if (!area) return;
    for (int32_t y = 0; y < states.count; ++y) {
        uint8_t* row = states.Row(y);
        std::fill(row, row + states.width, uint8_t{kOutsideArea});
        for (const RECT& span : area->Spans(y)) {
            const int32_t left = std::clamp(span.left, 0, states.width);
            std::fill(row + left, row + std::clamp(span.right, left, states.width),
                      uint8_t{kCleanFilm});
        }
    }
}

// Everything but the filling. Without `image` only `states` tells what would be done.
template <class Sample>
ImageError RunInfraredCorrection(const Rows<const Sample>& original, const Rows<Sample>* image,
                                 const Rows<Sample>& infrared, const InfraredRemoval& removal,
                                 const Rows<uint8_t>& states, PassProgress& progress) {
    const InfraredPicture& picture = *removal.picture;
    const std::optional<SpooledRows> deficits =
        SpooledRows::Create(original.width, original.count, 1, 1, removal.temporaryFolder);
    if (!deficits) return kOutOfMemoryError;

    progress.BeginStage(kPictureStage);
    if (!IsGrainy(picture, removal.model) &&
        !RemoveInfraredCrosstalk(original, infrared, removal.offset, removal.model, progress)) {
        return kImageCancelled;
    }
    progress.BeginStage(kBlurStage);
    const double blur = GetInfraredBlur(picture.scanner, picture.resolution);
    if (blur > 0 && !(BlurInfraredLines(infrared, blur, false, progress) &&
                      BlurInfraredLines(infrared, blur, true, progress))) {
        return kImageCancelled;
    }
    const InfraredRepair<Sample> repair(removal, infrared, states, deficits->All<uint8_t>());
    ExcludeOutside(states, removal.area);
    repair.ExcludeDarkBorders();
    progress.BeginStage(kShadeStage);
    if (!repair.FindShades(original, progress)) return kImageCancelled;
    progress.BeginStage(kRepairStage);
    if (!repair.Repair(original, image, progress)) return kImageCancelled;
    repair.ExtendHidden();
    return kNoImageError;
}

}  // namespace

bool IsGrainy(const InfraredPicture& picture, const InfraredModel& model) {
    return picture.hidesPicture || IsInfraredGrainy(model, picture.scanner);
}

std::vector<double> InfraredStageWeights() { return {5, 15, 5, 40, 30, 10}; }

int32_t InfraredContext(const InfraredPicture& picture, const InfraredStrength& strength) {
    // A repair looks at deficits around it, and these at the film around them, perhaps blurred.
    const double radius = ComputeInfraredThresholds(strength, picture.resolution, false).radius;
    const double blur = GetInfraredBlur(picture.scanner, picture.resolution);
    return static_cast<int32_t>(2 * std::ceil(2 * radius + 1) + std::ceil(blur));
}

template <class Sample>
ImageError FindInfraredDefects(const Rows<const Sample>& image, const Rows<Sample>& infrared,
                               const InfraredRemoval& removal, const Rows<uint8_t>& labels,
                               PassProgress& progress) {
    const ImageError error =
        RunInfraredCorrection<Sample>(image, nullptr, infrared, removal, labels, progress);
    if (error != kNoImageError) return error;
    for (int32_t y = 0; y < labels.count; ++y) {
        for (int32_t x = 0; x < labels.width; ++x) {
            uint8_t& label = labels.At(x, y);
            const bool isDefect = NeedsFilling(label) || label == kAveraged || label == kBrightened;
            label = isDefect ? kDefectPixel : kCleanPixel;
        }
    }
    return kNoImageError;
}

template <class Sample>
ImageError RemoveInfraredDefects(const Rows<Sample>& image, const Rows<Sample>& infrared,
                                 const InfraredRemoval& removal, PassProgress& progress) {
    const std::optional<SpooledRows> map =
        SpooledRows::Create(image.width, image.count, 1, 1, removal.temporaryFolder);
    const std::optional<SpooledRows> copy = SpooledRows::Create(
        image.width, image.count, image.planes, sizeof(Sample), removal.temporaryFolder);
    if (!map || !copy) return kOutOfMemoryError;
    const Rows<Sample> original = copy->All<Sample>();
    ParallelRows(
        image.count,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                for (int32_t plane = 0; plane < image.planes; ++plane) {
                    std::copy_n(image.Row(y, plane), image.width, original.Row(y, plane));
                }
            }
        },
        64);
    const Rows<uint8_t> states = map->All<uint8_t>();
    const ImageError error =
        RunInfraredCorrection<Sample>(original, &image, infrared, removal, states, progress);
    if (error != kNoImageError) return error;
    progress.BeginStage(kFillStage);
    return FillHiddenPixels(image, states, progress) ? kNoImageError : kImageCancelled;
}

template ImageError FindInfraredDefects(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                        const InfraredRemoval&, const Rows<uint8_t>&,
                                        PassProgress&);
template ImageError FindInfraredDefects(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                        const InfraredRemoval&, const Rows<uint8_t>&,
                                        PassProgress&);
template ImageError RemoveInfraredDefects(const Rows<uint8_t>&, const Rows<uint8_t>&,
                                          const InfraredRemoval&, PassProgress&);
template ImageError RemoveInfraredDefects(const Rows<uint16_t>&, const Rows<uint16_t>&,
                                          const InfraredRemoval&, PassProgress&);

}  // namespace qm
