#include "engine/calibration/calibration_run.h"

#include <algorithm>
#include <cmath>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/calibration/printed_chart.h"
#include "engine/calibration/target_barcode.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/profile_folders.h"
#include "engine/color/profile_inspection.h"
#include "engine/color/profile_writer.h"
#include "engine/color/working_space.h"
#include "engine/detect/frame_detector.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_picture.h"
#include "engine/session/frame_presets.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/profile_origins.h"
#include "engine/source/session_job.h"
#include "engine/source/session_view.h"
#include "engine/tone/final_tone.h"

namespace qm {
namespace {

// Between inches on the image and pixels of the preview's bitmaps.
DoubleQuad ToPixels(const DoubleQuad& quad, SIZE size) {
    const DoubleRect shown = GetPreviewGeometry().VisiblePart();
    DoubleQuad pixels;
    for (size_t i = 0; i < quad.size(); ++i) {
        pixels[i] = {(quad[i].x - shown.x) / shown.width * size.cx,
                     (quad[i].y - shown.y) / shown.height * size.cy};
    }
    return pixels;
}

DoubleQuad ToInches(const DoubleQuad& quad, SIZE size) {
    const DoubleRect shown = GetPreviewGeometry().VisiblePart();
    DoubleQuad inches;
    for (size_t i = 0; i < quad.size(); ++i) {
        inches[i] = {shown.x + quad[i].x / size.cx * shown.width,
                     shown.y + quad[i].y / size.cy * shown.height};
    }
    return inches;
}

std::optional<DoubleQuad> FindQuad(const Rows<const uint8_t>& picture, FrameSearch search,
                                   const QuadList& given) {
    constexpr double kCmPerInch = 2.54;
    const DoubleRect shown = GetPreviewGeometry().VisiblePart();
    const double scale = GetOriginalScale() * kCmPerInch;
    const QuadList found =
        DetectFramesAndTargets(picture, shown.width * scale, shown.height * scale, search, given,
                               GetWorkingSpace(gGeneralSettings));
    if (found.empty() ||
        found == QuadList{MakeQuadFromRect({0, 0, picture.width - 1, picture.count - 1})})
        return std::nullopt;
    DoubleQuad quad;
    for (size_t i = 0; i < quad.size(); ++i)
        quad[i] = {static_cast<double>(found[0][i].x), static_cast<double>(found[0][i].y)};
    return quad;
}

// The pixels of the preview with 16 bits, as the gradation gets them, or with `isFromFile` as the
// file has them.
std::unique_ptr<RegionBuffer16> TakePicture(bool isFromFile) {
    const auto take = [](const auto& rows, int factor) {
        const RECT bounds{0, 0, rows.width, rows.count};
        auto region = std::make_unique<RegionBuffer16>(bounds, 3);
        if (!region->IsValid()) return region;
        region->SetPhysicalRect(
            {0, 0, static_cast<double>(rows.width), static_cast<double>(rows.count)});
        for (int32_t y = 0; y < rows.count; ++y) {
            for (int32_t x = 0; x < rows.width; ++x) {
                for (int plane = 0; plane < 3; ++plane)
                    region->Samples().At(x, y, plane) =
                        static_cast<uint16_t>(rows.At(x, y, plane) * factor);
            }
        }
        return region;
    };
    const RowBlock& file = CurrentPreviewPicture().rows;
    if (isFromFile && file.SampleBytes() == 2) return take(file.As<uint16_t>(), 1);
    return take(GetDibRows(PreviewBase()), 257);
}

void MakeLinear(TargetMeasurement& measurement, double gamma) {
    for (MeasuredPatch& patch : measurement.colours) {
        for (double& value : patch.color) value = std::pow(value, gamma);
    }
}

// How the levels of the greys follow their light: the slope of the one over the other, as
// logarithms. Nothing when there are too few.
std::optional<double> FindGamma(const TargetMeasurement& measurement) {
    double count = 0, levels = 0, lights = 0, squares = 0, products = 0;
    for (const MeasuredPatch& grey : measurement.greys) {
        if (!grey.reference || grey.color[1] <= 0 || grey.reference->xyz[1] <= 0) continue;
        const double level = std::log(grey.color[1]), light = std::log(grey.reference->xyz[1]);
        ++count;
        levels += level;
        lights += light;
        squares += level * level;
        products += level * light;
    }
    const double spread = count * squares - levels * levels;
    if (!(spread > 0)) return std::nullopt;
    return (count * products - levels * lights) / spread;
}

}  // namespace

DoubleQuad GetTargetQuad(const FrameSettings& frame) {
    if (!IsQuadZero(frame.targetCorners)) return frame.targetCorners;
    // Not so near to the edge that its corners couldn't be seized.
    constexpr double kMargin = 0.05;
    const PreviewGeometry preview = GetPreviewGeometry();
    const double left = std::max(frame.frameRect.x, kMargin);
    const double top = std::max(frame.frameRect.y, kMargin);
    const double right =
        std::min(frame.frameRect.x + frame.frameRect.width, preview.imageWidth - kMargin);
    const double bottom =
        std::min(frame.frameRect.y + frame.frameRect.height, preview.imageHeight - kMargin);
    const DoubleQuad corners =
        QuadFromRect({left, top, std::max(right - left, kMargin), std::max(bottom - top, kMargin)});
    // The target stands upright on the preview, however that is turned and mirrored.
    const POINT middle = ImagePointToPreview(preview, QuadCentroid(corners));
    DoubleQuad upright;
    for (const DoublePoint& corner : corners) {
        const POINT shown = ImagePointToPreview(preview, corner);
        const bool isRight = shown.x > middle.x;
        const size_t slot = shown.y > middle.y ? (isRight ? 2 : 3) : (isRight ? 1 : 0);
        upright[slot] = corner;
    }
    return upright;
}

void SetTargetQuad(FrameSettings& frame, const DoubleQuad& quad) { frame.targetCorners = quad; }

std::optional<DoubleQuad> FindIt8Target() {
    if (IsPreviewZoomed() && ZoomPreviewOut() != PreviewResult::kDone) return std::nullopt;
    const Rows<const uint8_t> picture = GetDibRows(PreviewBase());
    if (!picture.data) return std::nullopt;
    const bool isFilm = gOriginalKind.transparent;
    const auto rough = FindQuad(
        picture, isFilm ? FrameSearch::kTransparentTarget : FrameSearch::kReflectiveTarget, {});
    if (!rough) return std::nullopt;
    PointList given;
    for (const DoublePoint& corner : *rough)
        given.push_back({static_cast<int32_t>(corner.x), static_cast<int32_t>(corner.y)});
    const auto fine = FindQuad(
        picture,
        isFilm ? FrameSearch::kTransparentTargetEdges : FrameSearch::kReflectiveTargetEdges,
        {given});
    return ToInches(fine ? *fine : *rough, {picture.width, picture.count});
}

TargetView::TargetView(const DoubleQuad& quad) : m_wasWhole(!IsPreviewZoomed()) {
    m_before = GetPreviewGeometry().visible;
    ZoomPreviewTo(QuadBounds(quad), ZoomMargin::kSmall);
}

TargetView::~TargetView() {
    RunGuarded("TargetView", [this] {
        if (m_wasWhole || !m_before) {
            ZoomPreviewOut();
        } else {
            ZoomPreviewTo(*m_before, ZoomMargin::kNone);
        }
    });
}

std::string ReadBarcodeOfTarget(const DoubleQuad& quad, bool isCameraTarget) {
    const Rows<const uint8_t> picture = GetDibRows(PreviewBase());
    if (!picture.data) return {};
    return ReadTargetBarcode(picture, ToPixels(quad, {picture.width, picture.count}),
                             isCameraTarget);
}

std::optional<DeviceModel> CalibrateDevice(const DoubleQuad& quad,
                                           const It8ReferenceData& reference, bool isCameraTarget,
                                           const AskToContinue& ask, CalibrationProblem& problem) {
    constexpr int kNoGreyScale = 1729;  // text
    const auto picture = TakePicture(isCameraTarget);
    if (!picture->IsValid()) return std::nullopt;
    const RECT& bounds = picture->Bounds();
    TargetMeasurement measurement;
    if (!MeasureIt8Target(*picture, ToPixels(quad, {bounds.right, bounds.bottom}), {isCameraTarget},
                          reference, measurement))
        return std::nullopt;
    const bool limitsSlope = gGeneralSettings.specialLimitGammaslope != 0;
    const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Preview);
    // Profiles get levels that were brought to it, whatever the file has.
    const double gamma = GetCurrentGamma(job.settings, DescribeTonePicture(job.source));
    if (!isCameraTarget) {
        if (!IsPlausibleTarget(measurement, limitsSlope)) return std::nullopt;
        // Those of 8 bits stay as they are, and may have any.
        const auto own = gCurrentImage.isDeep ? std::nullopt : FindGamma(measurement);
        return FitScannerModel(measurement, own ? std::clamp(*own, 1.0, 3.0) : gamma, limitsSlope);
    }
    MakeLinear(measurement, GetSourceGamma(job));
    const CameraTargetResult result = PrepareCameraTarget(
        measurement, GetWorkingColorants(LoadText(gGeneralSettings.cmsProfileInternal)),
        gCurrentImage.isCameraRaw, ask);
    if (result == CameraTargetResult::kNoGreyScale) problem.textId = kNoGreyScale;
    if (result != CameraTargetResult::kDone) return std::nullopt;
    return FitCameraModel(measurement, gamma);
}

std::string ProposeCalibrationFile(bool isKodachrome) {
    const char* const original = !gOriginalKind.transparent ? "R" : isKodachrome ? "K" : "T";
    const std::string path = GetIcmColorDirectory() + "QM_" + original + " (DCS).icc";
    const auto isOfOther = [](const std::string& profile) {
        return !IsMissing(profile) &&
               FindProfileFit(profile, gCurrentImage.path) != ProfileFit::kOwn;
    };
    return ExtractPathFileName(MakeNamesakeFileName(path, isOfOther));
}

bool SaveCalibrationProfile(const DeviceModel& model, const std::string& path) {
    const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Preview);
    return WriteCalibrationProfile(
        {.grid = model.grid,
         .gridNodes = DeviceModel::kGridNodes,
         .isLab = model.isLab,
         .gamma = GetCurrentGamma(job.settings, DescribeTonePicture(job.source)),
         .curves = model.curves,
         .transparentOriginal = gOriginalKind.transparent},
        path);
}

void UseCalibrationProfile(const std::string& path, bool isKodachrome) {
    GeneralSettings& settings = WritableGeneralSettings();
    if (!gOriginalKind.transparent) {  // whatever the target is made of
        StoreText(settings.cmsProfileScanR, path);
        StoreText(settings.cmsLastCalibReflective, path);
    } else if (isKodachrome) {
        StoreText(settings.cmsProfileKodachrome, path);
    } else {
        StoreText(settings.cmsProfileScanT, path);
        StoreText(settings.cmsLastCalibTransperancy, path);
    }
    if (gOriginalKind.transparent) settings.internalKodachrome = isKodachrome;
    UseProfileForOrigin(path, gCurrentImage.path);
    if (settings.cmsProfileInternal[0] != 0) {
        settings.cmsInputToInternal = kProfileInput;
        AnswerWithInputProfile();
        AssignImageProfile();
    }
    SetupColorTransforms();
    TheSessionView().SettingsChanged();
    RefreshPreviewFromStore();
}

std::vector<std::array<float, 3>> MeasureChartInFrame(int columns, int rows, int patches) {
    const std::string scanner = LoadText(gGeneralSettings.cmsProfileScanR);
    const std::string path =
        scanner.empty() ? LoadText(gGeneralSettings.cmsProfileInternal) : scanner;
    const auto profile = ColorProfile(path).Open();
    const auto toLab = CreateTransformToLab(path, GetColorProfileChoice(gGeneralSettings).intent);
    if (!CurrentPreviewPicture().IsDeep() || !profile || !toLab) return {};
    const auto picture = TakePicture(true);
    if (!picture->IsValid()) return {};
    picture->SetPhysicalRect(GetPreviewGeometry().VisiblePart());

    const FrameSettings& frame = CurrentFrame();
    const ImageJob job = MakeImageJob(frame, ImagePurpose::Preview);
    const double gammaInForce = GetCurrentGamma(job.settings, DescribeTonePicture(job.source));
    return MeasurePatchLabValues(
        *picture,
        {.frame = frame.unrotatedRect,
         .angle = frame.fineRotation,
         .columns = columns,
         .rows = rows,
         .patches = patches},
        GetSourceGamma(job) / double{GetProfileGamma(*profile).value_or(gammaInForce)}, *toLab);
}

}  // namespace qm
