/*
 * Keeps the shared gRawDevelopEngine in step with the current image and gives jobs their copy of
 * its result. StartRawDevelopment resets the engine and decides isRawCameraKnown, so it has to run
 * before the others for each new image. The two white balance functions change the engine's
 * settings, measuring a small picture from the file where needed. AddRawDevelopment takes
 * snapshots: later changes of the settings don't reach a job that is already made.
 */
#include "engine/source/raw_development.h"

#include <memory>

#include "engine/color/lab_converter.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/small_picture.h"
#include "engine/frames/image_job.h"
#include "engine/raw/white_balance.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

SmallPicture ReadCurrentPicture() {
    constexpr SIZE kMeasuredSize{500, 500};
    const auto reader = OpenImageFile(gCurrentImage.path);
    ImageFileInfo info;
    if (!reader || !reader->IsOpen() || reader->ReadImageInfo(&info) != kNoImageError) return {};
    return ReadSmallPicture(*reader, info.info, kMeasuredSize);
}

}  // namespace

void StartRawDevelopment() {
    gRawDevelopEngine = {};
    // Without camera colours no profile is even looked for, and the engine stays as it was reset.
    WritableCurrentImage().isRawCameraKnown =
        gCurrentImage.raw.keepsCameraColors &&
        gRawDevelopEngine.SelectCameraProfile(gCurrentImage.raw);
    if (gCurrentImage.isRawCameraKnown) {
        ApplyAsShotWhiteBalance();
    } else {
        gRawDevelopEngine.settings.brightness = gRawDevelopEngine.settings.contrast = 0;
    }
}

void ApplyAsShotWhiteBalance() {
    if (!gRawDevelopEngine.HasProfile()) return;
    std::optional<SmallPicture> picture;  // read when it is needed
    BalanceAsShot(gRawDevelopEngine, [&](const AverageOptions& options) {
        // Balancing may measure more than once with different options; the file is still read at
        // most once.
        if (!picture) picture = ReadCurrentPicture();
        return std::optional(MeasureChannelAverages(picture->AsRows(), options));
    });
    RawDevelopSettings& settings = gRawDevelopEngine.settings;
    settings.lightSource = settings.shownLight = kAsShotLight;
}

void ApplyAutomaticWhiteBalance() {
    if (!gRawDevelopEngine.HasProfile()) return;
    SmallPicture picture = ReadCurrentPicture();
    const int passes = HasChangingNeutral(gRawDevelopEngine.Camera()) ? 2 : 1;
    const auto measure = [&](const AverageOptions& options) {
        return std::optional(MeasureChannelAverages(picture.AsRows(), options));
    };
    // The balance is kept only when measuring succeeded.
    if (BalanceByMeasuring(gRawDevelopEngine, measure, passes))
        KeepAutomaticBalance(gRawDevelopEngine);
}

const Matrix3x3& GetXyzToWorkingMatrix() {
    // Tables of a converter take longer than a slider may.
    static std::optional<WorkingSpace> known;
    static Matrix3x3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
    const WorkingSpace space = GetWorkingSpace(gGeneralSettings);
    // The matrix is computed again only when the preferences name another working space. Callers
    // hold a reference to this static, so its numbers change under them then.
    if (known == space) return matrix;
    known = space;
    const LabConverter converter(space, 1);
    Matrix3x3 toXyz{};
    // Each primary alone at full strength gives one column: green, c = 1, fills elements 1, 4 and
    // 7. The inverse then leads from XYZ back to the working space.
    for (size_t c = 0; c < 3; ++c) {
        Vector3 primary{};
        primary[c] = 1;
        const Vector3 xyz = converter.RgbToXyz(primary);
        for (size_t row = 0; row < 3; ++row) toXyz[3 * row + c] = xyz[row];
    }
    if (const auto inverse = InvertMatrix3x3(toXyz)) matrix = *inverse;
    return matrix;
}

void AddRawDevelopment(JobSource& source) {
    source.isRawCameraKnown = gCurrentImage.isRawCameraKnown;
    if (!source.isRawCameraKnown) return;
    source.cameraColor = std::make_shared<const CameraColor>(
        gRawDevelopEngine.MakeCameraColor(GetXyzToWorkingMatrix()));
    source.rawExposure = gRawDevelopEngine.settings.exposure;
    // The settings are captured by value. The curve function wants the highest value, not the
    // count: a range of 256 passes 255.
    source.adjustRawGamma = [settings = gRawDevelopEngine.settings](std::span<uint16_t> curve,
                                                                    int32_t range) {
        ApplyRawToneCurve(settings, curve, range - 1);
    };
}

}  // namespace qm
