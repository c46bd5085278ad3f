#include "engine/preview/sharpen_patch.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/preview/developed_picture.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/quiet_picture.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/descreening.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_files.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/source_list.h"

namespace qm {
namespace {

constexpr FourCharCode kPatchPlaceType = MakeFourCharCode("MUSM");
constexpr FourCharCode kPatchFrameType = MakeFourCharCode("Parm");
constexpr int32_t kPatchPlaceId = 128;

// In pixels at output size.
struct PatchPlace {
    RECT patch;
    RECT image;
};
static_assert(sizeof(PatchPlace) == 32);

// One side of the patch: `pixels` from `first` on, around `centre` and inside the image.
void PlaceSide(double centre, double pixelsPerInch, double extent, int32_t& pixels, int32_t& first,
               int32_t& whole) {
    whole = static_cast<int32_t>(std::max(std::floor(extent * pixelsPerInch), 1.0));
    pixels = std::clamp(pixels, 1, whole);
    first = static_cast<int32_t>(
        std::clamp(centre * pixelsPerInch - pixels / 2.0, 0.0, double{1} * (whole - pixels)));
}

// The same with its surroundings; answers how many of them lie before it.
int32_t WidenSide(int32_t margin, int32_t whole, int32_t& pixels, int32_t& first) {
    const int32_t start = std::max(first - margin, 0);
    const int32_t end = std::min(first + pixels + margin, whole);
    const int32_t before = first - start;
    first = start;
    pixels = end - start;
    return before;
}

DoubleRect ToInches(POINT corner, SIZE size, const OutputScale& scale) {
    DoubleRect area{corner.x / scale.x, corner.y / scale.y, size.cx / scale.x, size.cy / scale.y};
    area.width = std::min(area.width, gCurrentImage.width);
    area.height = std::min(area.height, gCurrentImage.height);
    return area;
}

// The scan of a patch has many times its pixels where the output is small. The patch then shows
// less, so that it can still be filtered while somebody moves a slider.
int32_t LimitPatchSide(int32_t pixels, double outputResolution, int32_t scanResolution) {
    constexpr double kLongestScanSide = 4000;  // pixels
    return std::min(pixels,
                    static_cast<int32_t>(kLongestScanSide * outputResolution / scanResolution) + 1);
}

FrameSettings WithoutFilter(FrameSettings frame) {
    frame.sharpenMode = static_cast<uint8_t>(SharpenMode::NoFilter);
    return frame;
}

int32_t FindScanResolution(FrameSettings frame) {
    return PrepareDescreenScan(frame, GetScanLimits(gCurrentImage));
}

}  // namespace

ImageError SharpenPatch::Read(const DoublePoint& centre, SIZE size, const FrameSettings& frame) {
    *this = {};
    const OutputScale scale = GetOutputScale(frame);
    if (!(scale.x > 0) || !(scale.y > 0)) return kImageFileError;
    const int32_t resolution = FindScanResolution(frame);
    if (resolution != 0) {
        size.cx = LimitPatchSide(size.cx, scale.x, resolution);
        size.cy = LimitPatchSide(size.cy, scale.y, resolution);
    }
    POINT corner;
    SIZE whole;
    PlaceSide(centre.x, scale.x, gCurrentImage.width, size.cx, corner.x, whole.cx);
    PlaceSide(centre.y, scale.y, gCurrentImage.height, size.cy, corner.y, whole.cy);
    PreviewPicture picture;
    ImageError error = ReadDevelopedPicture(ToInches(corner, size, scale), size, picture);
    if (error != kNoImageError) return error;
    TakeNoiseOut(picture, frame);

    if (resolution != 0) {
        constexpr double kFilterReach = 32;  // pixels of the scan
        const auto marginOf = [&](double outputResolution) {
            return static_cast<int32_t>(kFilterReach * outputResolution / resolution) + 5;
        };
        const SIZE patch = size;
        const int32_t left = WidenSide(marginOf(scale.x), whole.cx, size.cx, corner.x);
        const int32_t top = WidenSide(marginOf(scale.y), whole.cy, size.cy, corner.y);
        const SIZE scan{static_cast<int32_t>(std::lround(size.cx * resolution / scale.x)),
                        static_cast<int32_t>(std::lround(size.cy * resolution / scale.y))};
        error = ReadDevelopedPicture(ToInches(corner, size, scale), scan, m_scan);
        if (error != kNoImageError) {
            *this = {};
            return error;
        }
        TakeNoiseOut(m_scan, frame);
        m_scanResolution = resolution;
        m_scanImage = size;
        m_place = {left, top, left + patch.cx, top + patch.cy};
    }
    m_picture = std::move(picture);
    return kNoImageError;
}

bool SharpenPatch::IsReadFor(const FrameSettings& frame) const {
    return m_scanResolution == FindScanResolution(frame);
}

PackedDib SharpenPatch::Render(const FrameSettings& frame, bool filters) const {
    if (!m_picture) return {};
    FrameSettings settings = filters ? frame : WithoutFilter(frame);
    const bool descreens = PrepareDescreenScan(settings, GetScanLimits(gCurrentImage)) != 0;
    return descreens ? RenderDescreened(settings) : RenderPreviewPicture(m_picture, settings);
}

PackedDib SharpenPatch::RenderDescreened(const FrameSettings& frame) const {
    if (m_scanResolution == 0) return {};
    PreviewFrame preview(m_scan, frame);
    preview.Descreen(DescreenSettings::FromFrame(frame, m_scanResolution), m_scanImage);
    RowBlock pixels;
    if (!preview.Render({0, 0, m_scan.Width(), m_scan.Height()}, pixels)) return {};
    PackedDib dib = CreateDib({m_place.right - m_place.left, m_place.bottom - m_place.top});
    if (dib) {
        PackPreviewRows(CutRows(std::as_const(pixels).As<uint8_t>(), m_place), GetDibRows(dib));
    }
    return dib;
}

std::optional<int> SharpenPatch::MeasureRuling(const FrameSettings& frame) const {
    if (m_scanResolution == 0) return std::nullopt;
    RowBlock pixels;
    const PreviewFrame preview(m_scan, WithoutFilter(frame));
    if (!preview.Render({0, 0, m_scan.Width(), m_scan.Height()}, pixels)) return std::nullopt;
    const auto scan = SpooledRows::Create(pixels.Width(), pixels.Count(), pixels.Planes(), 1, "");
    if (!scan) return std::nullopt;
    std::memcpy(scan->RowData(0), pixels.Data(),
                pixels.RowBytes() * static_cast<size_t>(pixels.Count()));
    DescreenSettings settings{.scanResolution = m_scanResolution};
    if (!::qm::MeasureRuling(*scan, settings)) return std::nullopt;
    return static_cast<int>(std::lround(settings.ruling));
}

std::optional<DoublePoint> LoadPatchCentre() {
    PatchPlace place;
    if (!ReadResourceRecord(gSessionFile, kPatchPlaceType, kPatchPlaceId, place))
        return std::nullopt;
    const auto centre = [](int32_t first, int32_t end, int32_t whole, double extent) {
        return (double{1} * first + end) / 2 / whole * extent;
    };
    const RECT& patch = place.patch;
    if (place.image.right < 1 || place.image.bottom < 1 || patch.left < 0 || patch.top < 0 ||
        patch.right > place.image.right || patch.bottom > place.image.bottom ||
        IsRectEmpty(patch)) {
        return std::nullopt;
    }
    return DoublePoint{centre(patch.left, patch.right, place.image.right, gCurrentImage.width),
                       centre(patch.top, patch.bottom, place.image.bottom, gCurrentImage.height)};
}

void SavePatchPlace(const SharpenPatch& patch, const FrameSettings& frame) {
    const OutputScale scale = GetOutputScale(frame);
    const auto toPixels = [&](const DoubleRect& area) {
        return RECT{static_cast<int32_t>(std::lround(area.x * scale.x)),
                    static_cast<int32_t>(std::lround(area.y * scale.y)),
                    static_cast<int32_t>(std::lround((area.x + area.width) * scale.x)),
                    static_cast<int32_t>(std::lround((area.y + area.height) * scale.y))};
    };
    const PatchPlace place{toPixels(patch.Area()),
                           toPixels({0, 0, gCurrentImage.width, gCurrentImage.height})};
    // Without them the next dialog begins without a patch, which is no loss worth a message.
    AddResource(gSessionFile, kPatchPlaceType, kPatchPlaceId, RecordBytes(place), "");
    const std::string name =
        GetSharpenTempFileName(GetCurrentDeviceName(), CurrentFileNameMode(), DescreensScan(frame));
    SaveNamedResource(gSessionFile, kPatchFrameType, RecordBytes(frame), name);
}

}  // namespace qm
