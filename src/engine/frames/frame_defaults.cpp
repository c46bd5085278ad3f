#include "engine/frames/frame_defaults.h"

#include <algorithm>
#include <limits>

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_orientation.h"
#include "engine/settings/preferences_document.h"

namespace qm {
namespace {

constexpr int kScreenResolution = 152;  // dots per inch, while no image says otherwise
constexpr int kDeviceResolution = 200;  // pixels per inch
constexpr int32_t kFixedHundred = 100 << 16;

int16_t ToInt16(double value) {
    return static_cast<int16_t>(
        std::clamp(value, 0.0, double(std::numeric_limits<int16_t>::max())));
}

void SetResolutions(FrameSettings& frame, const GeneralSettings& settings,
                    const FrameSource& source) {
    frame.qFactor = settings.generalQFactor > 0 ? settings.generalQFactor : 1;
    frame.outputResolution = kScreenResolution;
    frame.inputResolution = ToInt16(frame.qFactor * kScreenResolution);
    if (source.xResolution > 0) {
        frame.inputResolution = ToInt16(source.xResolution);
        frame.outputResolution = ToInt16(frame.inputResolution / frame.qFactor + 0.5);
    }
    frame.screenFrequency = 0;  // nobody has said what was printed
    frame.screenFrequencyNorm = 0;
    frame.scaleX = 100;
    if (source.xResolution > 0 && frame.inputResolution > 0)
        frame.scaleX = static_cast<float>(source.xResolution * 100.0 / frame.inputResolution);
    frame.scaleY = frame.scaleX;
}

void SetToneBlocks(FrameSettings& frame, bool neutral, const GeneralSettings& settings) {
    for (ToneChannelBlock& block : frame.toneBlocks) {
        const auto reserved = block.reserved80;
        block = {};
        block.reserved80 = reserved;
        if (neutral) continue;
        block.minimumOutput = static_cast<int16_t>(settings.internalTarget[0]);
        block.maximumOutput = static_cast<int16_t>(settings.internalTarget[1]);
        block.compressionShadow = static_cast<int16_t>(settings.internalRange[0]);
        block.compressionHighlight = static_cast<int16_t>(settings.internalRange[1]);
    }
}

void SetColorCorrections(FrameSettings& frame, bool neutral, const GeneralSettings& settings) {
    frame.sixColorLength =
        offsetof(FrameSettings, reserved96) - offsetof(FrameSettings, saturation);
    for (size_t i = 0; i < frame.saturation.size(); ++i)
        frame.saturation[i] = neutral ? 0 : static_cast<uint8_t>(settings.internalSaturation[i]);
    frame.saturationCompanion = {};
    std::ranges::copy(settings.internalCM6Matrix, frame.sixColorTable.begin());
    std::ranges::copy(settings.internalCM12Matrix, frame.twelveColorTable.begin());
    std::ranges::transform(settings.internalMatrix, frame.colorMatrix.begin(),
                           [](int8_t value) { return static_cast<uint8_t>(value); });
    frame.selectiveKind = settings.internalCMTypeUsed;
    frame.maskName = {};
    frame.colorLayerCount = 1;
    frame.colorLayerCurrent = 1;
    frame.colorLayers = {};
    frame.colorLayers[0].enabled = 1;
    frame.colorLayers[0].form = kSixColors;

    frame.globalColorValues = {};
    for (size_t block = 0; block < frame.toneBlocks.size(); ++block)
        std::fill_n(frame.globalColorOffsets.begin() +
                        static_cast<ptrdiff_t>(block * FrameSettings::kGlobalColorStep),
                    5, int16_t{0});
    frame.globalColorChannels = 7;
    frame.colorCastRemoval = UsableNumber(settings, &GeneralSettings::autoColourCaseRemove);
    frame.measuringPoints = {};
}

void SetSharpening(FrameSettings& frame) {
    frame.sharpenMode = 0;
    frame.usmThreshold = 10;
    frame.usmIntensity = 15;
    frame.usmSharpenUpTo = 100;
    frame.usmShadowsSoft = 0;
    frame.usmMatrix = 0;
    frame.usmLightContour = 50;
    frame.usmDarkContour = 50;
    frame.usmOversharpen = 20;
    frame.grainIntensity = 50;
    frame.grainThreshold = 15;
    frame.descreenAfterScan = 0;
    frame.descreenSmallWindow = 1;
    frame.sharpenAfterDescreen = 0;
    frame.descreenAutomatic = 0;
    frame.descreenSensitivity = 50;
    frame.descreenAdaptation = 50;
    frame.retainEdges = 0;
    frame.retainText = 0;
}

// What a device is told about the area. Neutral settings leave it alone.
void SetDeviceFields(FrameSettings& frame, const FrameSource& source) {
    frame.deviceResolutionX = frame.deviceResolutionY = kDeviceResolution;
    frame.devicePercentByteX = frame.devicePercentByteY = 100;
    frame.devicePercentX = frame.devicePercentY = 100;
    frame.devicePercentFixedX = frame.devicePercentFixedY = kFixedHundred;
    frame.focusMode = source.offersAutoFocus;
    frame.focusCompanion = 0;
    const RECT& area = source.preview.area;
    const int32_t x = area.left + (area.right - area.left) / 2;
    const int32_t y = area.top + (area.bottom - area.top) / 2;
    frame.focusPoint = PreviewRectToImageRect(source.preview.Unturned(), {x, y, x + 1, y + 1});
    frame.autoExposure = source.offersAutoExposure ? source.autoExposureDefault : 0;
}

}  // namespace

std::array<char, 4> StoredFilmFamilyCode(const std::string& code) {
    std::array<char, 4> stored{};
    std::copy_n(code.begin(), std::min<size_t>(code.size(), 4), stored.begin());
    std::ranges::reverse(stored);
    return stored;
}

void InitFrameSettings(FrameSettings& frame, FrameDefaults defaults,
                       const GeneralSettings& settings, const FrameSource& source) {
    const bool neutral = defaults == FrameDefaults::kNeutral;
    frame.version = kFrameSettingsVersion;
    SetResolutions(frame, settings, source);
    ResetFrameRect(frame, source.preview.imageWidth, source.preview.imageHeight);
    SetFrameOrientation(frame, source.orientation);
    if (!neutral) SetDeviceFields(frame, source);

    frame.bitsPerChannel = 8;
    frame.imageKind = kColorImageKind;
    frame.halftoneMode = settings.specialHalfToning;
    frame.halftoneCompanion1 = 0;
    frame.halftoneCompanion2 = 3;
    frame.draftQuality = neutral ? settings.specialFastPrescan : settings.specialFastScan;
    frame.invert = 0;
    frame.imageType = 0;
    frame.hasOwnName = 0;
    frame.lockPixelDimension = 1;
    frame.outputName = {};
    frame.multiScanLevel = 0;
    frame.multiExposure = 0;
    frame.hdrOutput = frame.hdrInfrared = 0;
    frame.sixColorMode = 0;
    frame.grainDissolver = source.grainDissolver;

    SetToneBlocks(frame, neutral, settings);
    SetColorCorrections(frame, neutral, settings);
    SetSharpening(frame);

    frame.luminanceSmoothing = 0;
    frame.colorNoiseReduction = 0;
    frame.pictureExposure = 0;
    frame.pictureTemperature = 0;
    frame.pictureSaturation = 0;

    frame.redEyeName = {};
    frame.redEyeDetection = 25;
    frame.redEyeDarkness = 30;
    frame.cloningOn = 0;
    frame.cloningRecordId = 0;
    frame.contrastOptimisationOn = 0;
    frame.contrastStrength = 50;
    frame.contrastShadowWidth = 25;
    frame.contrastSaturation = 25;

    frame.filmMask = kUnmeasuredFilmMask;
    frame.filmMaskByHand = 0;
    frame.filmProfileId = 0;
    frame.filmProfilePosition = 0.5f;
    frame.filmFamilyCode = StoredFilmFamilyCode(source.filmFamilyCode);
    frame.filmChannelFactors = {1, 1, 1};
    frame.filmColorCastRemoval = 1;

    frame.dustMode = 0;
    ResetFrameDustSets(frame, source.hasInfrared);
    std::fill_n(frame.reserved5301.begin(), 137, uint8_t{0});
}

}  // namespace qm
