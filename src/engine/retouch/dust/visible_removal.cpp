#include "engine/retouch/dust/visible_removal.h"

#include <algorithm>
#include <optional>

#include "engine/image/spooled_rows.h"
#include "engine/retouch/dust/busy_areas.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/fill_defects.h"
#include "engine/retouch/dust/line_defects.h"
#include "engine/retouch/dust/scratches.h"
#include "platform/base/region.h"

namespace qm {
namespace {

enum Stage : size_t { kLineStage, kBusyStage, kScratchStage, kFillStage };

constexpr int32_t kFullIntensity = 100;  // keeps every defect, however busy the picture is there
constexpr int32_t kFillWindow = 7;

// Side of the square whose variance tells a busy area.
int32_t BusyWindow(int32_t defectSize) {
    constexpr int32_t kSides[] = {16, 26, 30, 40, 50, 60, 70, 78, 86, 92, 100, 106};
    return kSides[std::clamp(defectSize, 1, 12) - 1];
}

// Scratches are filled from near by, so that what runs beside them stays.
int32_t FillWindow(const DustSettings& settings) {
    if (!settings.scratchRemoval) return kFillWindow;
    return settings.scratchWidth <= 3 ? 3 : settings.scratchWidth <= 8 ? 5 : 7;
}

template <class Sample>
ImageError MarkDust(const Rows<const Sample>& image, const VisibleRemoval& removal,
                    const Rows<uint8_t>& labels, PassProgress& progress) {
    const DustSettings& settings = removal.settings;
    const LineDefectSettings lines = LineDefectSettings::From(settings);
    int32_t top = 0;
    int32_t bottom = image.count;
    if (removal.area) {
        const RECT bounds = removal.area->Bounds();
        top = std::clamp(bounds.top - lines.halfWidth, 0, image.count);
        bottom =
            std::clamp(bounds.bottom + lines.halfWidth + 2 * lines.maximumWidth, top, image.count);
    }
    progress.BeginStage(kLineStage);
    if (!MarkLineDefects(image.Part(top, bottom - top), lines, labels.Part(top, bottom - top),
                         progress)) {
        return kImageCancelled;
    }
    ClearLabelsOutsideDustArea(labels, removal.area);
    if (settings.intensity < kFullIntensity) {
        progress.BeginStage(kBusyStage);
        if (!RejectBusyAreas(image, labels, BusyWindow(settings.defectSize), FillWindow(settings),
                             settings.intensity * 256 / 100, progress)) {
            return kImageCancelled;
        }
        DilateLabel(labels, kRejectedPixel, settings.correctionExtension);
    }
    DilateLabel(labels, kDefectPixel, settings.correctionExtension);
    return kNoImageError;
}

}  // namespace

std::vector<double> VisibleStageWeights(const DustSettings& settings) {
    if (!settings.generalRemoval) return {0, 0, 77, 23};
    if (settings.scratchRemoval) return {54, 2, 32, 12};
    if (settings.intensity < kFullIntensity) return {55, 25, 0, 15};
    return {60, 5, 0, 35};
}

int32_t VisibleContext(const DustSettings& settings) {
    int32_t context = 0;
    if (settings.generalRemoval) {
        context = BusyWindow(settings.defectSize) / 2 + 2 * settings.defectSize +
                  settings.correctionExtension;
    }
    if (settings.scratchRemoval) {
        context = std::max(context, settings.scratchLength + 2 * settings.scratchContinuity +
                                        2 * settings.scratchWidth);
    }
    return context + FillWindow(settings);
}

template <class Sample>
ImageError FindVisibleDefects(const Rows<const Sample>& image, const VisibleRemoval& removal,
                              const Rows<uint8_t>& labels, PassProgress& progress) {
    const DustSettings& settings = removal.settings;
    if (removal.area && removal.area->IsEmpty()) return kNoImageError;
    if (settings.generalRemoval) {
        const ImageError error = MarkDust(image, removal, labels, progress);
        if (error != kNoImageError) return error;
    }
    if (settings.scratchRemoval) {
        progress.BeginStage(kScratchStage);
        const std::optional<SpooledRows> found =
            SpooledRows::Create(image.width, image.count, 1, 1, removal.temporaryFolder);
        if (!found) return kOutOfMemoryError;
        if (!MarkScratches(image, ScratchSettings::From(settings, removal.isTurned), removal.area,
                           found->All<uint8_t>(), labels, progress)) {
            return kImageCancelled;
        }
    }
    // Defects have grown beyond the area since they were found.
    ClearLabelsOutsideDustArea(labels, removal.area);
    return kNoImageError;
}

template <class Sample>
ImageError RemoveVisibleDefects(const Rows<Sample>& image, const VisibleRemoval& removal,
                                PassProgress& progress) {
    const std::optional<SpooledRows> map =
        SpooledRows::Create(image.width, image.count, 1, 1, removal.temporaryFolder);
    if (!map) return kOutOfMemoryError;
    const Rows<uint8_t> labels = map->All<uint8_t>();
    if (const ImageError error = FindVisibleDefects<Sample>(image, removal, labels, progress);
        error != kNoImageError) {
        return error;
    }
    progress.BeginStage(kFillStage);
    return FillDefects(image, labels, FillWindow(removal.settings), progress) ? kNoImageError
                                                                              : kImageCancelled;
}

template ImageError FindVisibleDefects(const Rows<const uint8_t>&, const VisibleRemoval&,
                                       const Rows<uint8_t>&, PassProgress&);
template ImageError FindVisibleDefects(const Rows<const uint16_t>&, const VisibleRemoval&,
                                       const Rows<uint8_t>&, PassProgress&);
template ImageError RemoveVisibleDefects(const Rows<uint8_t>&, const VisibleRemoval&,
                                         PassProgress&);
template ImageError RemoveVisibleDefects(const Rows<uint16_t>&, const VisibleRemoval&,
                                         PassProgress&);

}  // namespace qm
