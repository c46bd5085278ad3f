// `FrameSettings` holds every setting of one frame: its place on the image, sizes, corrections and
// names. Nearly every room reads it; frame lists, settings sets and snapshots store it byte by
// byte, so its layout is a file format. Ranges called `reservedN` have no known content: they are
// zero in new records and are kept when a record is copied or stored.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/dust_settings.h"
#include "engine/frames/selective_color_layer.h"
#include "engine/frames/tone_channel_block.h"

namespace qm {

constexpr int32_t kFrameSettingsVersion = 8;
constexpr int32_t kColorImageKind = 2;  // any other kind has a single channel
constexpr int kMaximumDustSets = 4;
constexpr int kMaximumColorLayers = 4;

// Indices into `FrameSettings::toneBlocks`.
enum ToneBlockIndex { kMasterTone = 0, kRedTone = 1, kGreenTone = 2, kBlueTone = 3 };

// What `filmMask` holds before anyone has measured the film: the usual base of negatives is taken.
constexpr std::array<float, 8> kUnmeasuredFilmMask{0, 1, 0, 1, 0, 1, 0, 1};

struct FrameSettings {
    int32_t version = 0;

    // Six-colour correction: the length counts from `saturation` up to `reserved92`.
    int32_t sixColorLength = 0;
    std::array<uint8_t, 6> saturation{};  // of red, green, blue, cyan, magenta, yellow
    std::array<uint8_t, 6> saturationCompanion{};
    std::array<int16_t, 36> sixColorTable{};  // 6 x 6, row by row
    std::array<uint8_t, 4> reserved92{};
    std::array<uint8_t, 766> reserved96{};

    // Step and percentage with which a device or the preview acquires the area.
    int16_t deviceResolutionX = 0;  // pixels per inch
    int16_t deviceResolutionY = 0;
    uint8_t devicePercentByteX = 0;
    uint8_t devicePercentByteY = 0;
    std::array<uint8_t, 4> reserved868{};

    uint16_t outputWidth = 0;  // pixels
    uint16_t outputHeight = 0;
    std::array<uint8_t, 4> reserved876{};
    DoubleRect frameRect;          // inches from the top-left corner of the image's full extent
    double qFactor = 0;            // inputResolution / outputResolution
    int16_t outputResolution = 0;  // screen ruling of a printed result, lines per inch
    int16_t inputResolution = 0;   // of the finished image, pixels per inch
    uint16_t legacyScaleX = 0;     // percent, in records of older versions
    uint16_t legacyScaleY = 0;

    uint8_t bitsPerChannel = 0;  // 1, 8 or 16
    std::array<uint8_t, 3> reserved929{};
    int32_t imageKind = 0;  // kColorImageKind, else one channel
    uint8_t halftoneMode = 0;
    uint8_t halftoneCompanion1 = 0;
    uint8_t halftoneCompanion2 = 0;
    uint8_t reserved939 = 0;

    uint8_t sharpenMode = 0;     // 0 off; the other codes choose sharpening, smoothing, descreening
    int8_t usmThreshold = 0;     // tenths of an 8-bit level
    int16_t usmIntensity = 0;    // 0..500
    int16_t usmSharpenUpTo = 0;  // percent, as the samples are stored
    std::array<uint8_t, 2> reserved946{};
    uint8_t usmShadowsSoft = 0;
    uint8_t draftQuality = 0;
    std::array<uint8_t, 2> reserved950{};

    std::array<ToneChannelBlock, 4> toneBlocks;  // master, red, green, blue
    std::array<uint8_t, 9> colorMatrix{};        // 3 x 3
    uint8_t invert = 0;

    // What the control window found out about the record, for its tool buttons.
    uint8_t selectiveColorChanged = 0;
    uint8_t curvesChanged = 0;
    uint8_t rangesChanged = 0;

    uint8_t focusMode = 0;  // 0 off, 1 centre, 2 `focusPoint`, 3 and 4 by hand
    std::array<uint8_t, 2> reserved1446{};
    DoubleRect focusPoint;  // in the units of frameRect
    uint8_t mirrorH = 0;
    uint8_t mirrorV = 0;
    int16_t rotation = 0;  // quarter turns clockwise, 0..3
    uint8_t autoExposure = 0;
    uint8_t globalColorChanged = 0;  // another finding for the tool buttons
    uint8_t usmMatrix = 0;           // 0: 3x3, 1: 5x5, 2: 7x7
    uint8_t imageType = 0;           // 0..10 built-in motive, 11 user defined, from 12 a stored one
    int16_t usmLightContour = 0;     // percent
    int16_t usmDarkContour = 0;
    int16_t devicePercentX = 0;
    int16_t devicePercentY = 0;
    int32_t pixelOriginX = 0;  // of the area, in device pixels
    int32_t pixelOriginY = 0;

    uint8_t hasOwnName = 0;
    uint8_t lockPixelDimension = 0;  // the output keeps the pixel dimensions of the source
    int16_t focusCompanion = 0;
    std::array<char, 48> outputName{};  // ends with NUL
    int16_t focusValue = 0;
    uint8_t dustMode = 0;             // 0 off, 1 from the visible image, 4 and 5 infrared
    uint8_t multiScanLevel = 0;       // 0 off, else an index into the table of pass counts
    int32_t devicePercentFixedX = 0;  // 16.16
    int32_t devicePercentFixedY = 0;
    int16_t grainIntensity = 0;  // percent of blend
    int16_t grainThreshold = 0;
    int16_t grainExtra = 0;
    uint16_t filmProfileId = 0;     // 0: none
    float filmProfilePosition = 0;  // 0..1
    float scaleX = 0;               // percent
    float scaleY = 0;
    std::array<int16_t, 6> globalColorValues{};  // one for each hue
    uint8_t grainDissolver = 0;
    std::array<uint8_t, 9> reserved1601{};
    uint8_t luminanceSmoothing = 0;              // 0..100, camera raw only
    int8_t pictureExposure = 0;                  // -50..50
    int32_t selectiveKind = 0;                   // a SelectiveKind
    std::array<int16_t, 72> twelveColorTable{};  // 12 x 6, range by range
    std::array<char, 64> maskName{};             // ends with NUL; empty: no selection mask
    int16_t screenFrequency = 0;                 // of a printed original, lines per inch
    std::array<uint8_t, 2> reserved1826{};

    // Values of tone block b and base point k (1..5) stand at [b * kGlobalColorStep + k - 1].
    static constexpr int kGlobalColorStep = 7;
    std::array<int16_t, 28> globalColorOffsets{};
    std::array<int16_t, 26> globalColorBase{};
    std::array<uint8_t, 2> reserved1936{};
    uint8_t globalColorChannels = 0;  // 1 red, 2 green, 4 blue; 0 is read as 7
    uint8_t colorCastRemoval = 0;
    int16_t pictureTemperature = 0;  // -50..50
    std::array<uint8_t, 10> reserved1942{};
    std::array<DoublePoint, 4> measuringPoints{};  // fractions of the full extent; (0, 0) is unset

    std::array<float, 8> filmMask{};  // four (low, high) pairs of the negative-film conversion
    uint8_t filmMaskByHand = 0;
    uint8_t hdrOutput = 0;  // delivered as unprocessed data; only with 16 bits per channel
    std::array<uint8_t, 26> reserved2050{};

    int16_t colorLayerCount = 0;    // 0 or less counts as 1
    int16_t colorLayerCurrent = 0;  // 1-based
    std::array<SelectiveColorLayer, kMaximumColorLayers> colorLayers{};
    std::array<uint8_t, 452> reserved4000{};

    std::array<char, 64> redEyeName{};  // ends with NUL; entry name of the red-eye regions
    uint8_t redEyeDetection = 0;        // percent
    uint8_t redEyeDarkness = 0;         // percent
    std::array<uint8_t, 6> reserved4518{};
    int8_t pictureSaturation = 0;                // -50..50
    uint8_t colorNoiseReduction = 0;             // 0..100, camera raw only
    int16_t usmOversharpen = 0;                  // percent
    std::array<DoublePoint, 4> targetCorners{};  // of the calibration target, in image units
    uint8_t cloningOn = 0;
    std::array<uint8_t, 3> reserved4593{};
    int32_t cloningRecordId = 0;  // 0: none
    uint8_t contrastOptimisationOn = 0;
    uint8_t contrastStrength = 0;     // percent
    uint8_t contrastShadowWidth = 0;  // percent
    uint8_t contrastSaturation = 0;
    std::array<char, 4> filmFamilyCode{};  // the four characters in reverse order

    int16_t dustSetCount = 0;    // 1..4
    int16_t dustSetCurrent = 0;  // 1..dustSetCount
    std::array<DustSettings, kMaximumDustSets> dustSets{};
    std::array<uint8_t, 4> reserved5236{};

    uint8_t descreenAfterScan = 0;
    uint8_t descreenSmallWindow = 0;
    std::array<uint8_t, 6> reserved5242{};
    double screenFrequencyNorm = 0;  // screen ruling per scan pixel / 1.25
    uint8_t sharpenAfterDescreen = 0;
    uint8_t descreenAutomatic = 0;
    std::array<uint8_t, 2> reserved5258{};
    int32_t descreenDialogResolution = 0;
    int32_t descreenWindow = 0;  // 17, 21, 25 or 33
    std::array<uint8_t, 4> reserved5268{};
    float descreenSensitivity = 0;  // 1..100
    float descreenAdaptation = 0;   // 1..100
    uint8_t retainEdges = 0;
    uint8_t retainText = 0;
    std::array<uint8_t, 2> reserved5282{};

    std::array<float, 3> filmChannelFactors{};  // of the negative-film conversion
    int32_t filmColorCastRemoval = 0;
    uint8_t multiExposure = 0;  // 0 off, 1 two exposures, 2 four exposures
    std::array<uint8_t, 139> reserved5301{};
    double pixelAreaFactorX = 0;
    double pixelAreaFactorY = 0;
    DoubleRect unrotatedRect;     // the frame before its fine rotation
    DoubleRect rotationBaseRect;  // where a rotation by hand starts
    float fineRotation = 0;       // radians, anticlockwise on the unmirrored image
    uint8_t hdrInfrared = 0;      // HDR output carries the infrared channel
    uint8_t savedDustMode = 0;    // dustMode before hdrInfrared was set
    int16_t sixColorMode = 0;     // 0 or 1
    std::array<uint8_t, 8> reserved5528{};

    bool operator==(const FrameSettings&) const = default;
};

static_assert(std::is_trivially_copyable_v<FrameSettings>);
static_assert(sizeof(FrameSettings) == 5536);
static_assert(offsetof(FrameSettings, saturation) == 8);
static_assert(offsetof(FrameSettings, sixColorTable) == 20);
static_assert(offsetof(FrameSettings, reserved96) == 96);
static_assert(offsetof(FrameSettings, deviceResolutionX) == 862);
static_assert(offsetof(FrameSettings, devicePercentByteX) == 866);
static_assert(offsetof(FrameSettings, outputWidth) == 872);
static_assert(offsetof(FrameSettings, frameRect) == 880);
static_assert(offsetof(FrameSettings, qFactor) == 912);
static_assert(offsetof(FrameSettings, outputResolution) == 920);
static_assert(offsetof(FrameSettings, legacyScaleX) == 924);
static_assert(offsetof(FrameSettings, bitsPerChannel) == 928);
static_assert(offsetof(FrameSettings, imageKind) == 932);
static_assert(offsetof(FrameSettings, halftoneMode) == 936);
static_assert(offsetof(FrameSettings, sharpenMode) == 940);
static_assert(offsetof(FrameSettings, usmIntensity) == 942);
static_assert(offsetof(FrameSettings, usmShadowsSoft) == 948);
static_assert(offsetof(FrameSettings, draftQuality) == 949);
static_assert(offsetof(FrameSettings, toneBlocks) == 952);
static_assert(offsetof(FrameSettings, colorMatrix) == 1432);
static_assert(offsetof(FrameSettings, invert) == 1441);
static_assert(offsetof(FrameSettings, focusMode) == 1445);
static_assert(offsetof(FrameSettings, focusPoint) == 1448);
static_assert(offsetof(FrameSettings, mirrorH) == 1480);
static_assert(offsetof(FrameSettings, rotation) == 1482);
static_assert(offsetof(FrameSettings, autoExposure) == 1484);
static_assert(offsetof(FrameSettings, globalColorChanged) == 1485);
static_assert(offsetof(FrameSettings, usmMatrix) == 1486);
static_assert(offsetof(FrameSettings, imageType) == 1487);
static_assert(offsetof(FrameSettings, usmLightContour) == 1488);
static_assert(offsetof(FrameSettings, devicePercentX) == 1492);
static_assert(offsetof(FrameSettings, pixelOriginX) == 1496);
static_assert(offsetof(FrameSettings, hasOwnName) == 1504);
static_assert(offsetof(FrameSettings, focusCompanion) == 1506);
static_assert(offsetof(FrameSettings, outputName) == 1508);
static_assert(offsetof(FrameSettings, focusValue) == 1556);
static_assert(offsetof(FrameSettings, dustMode) == 1558);
static_assert(offsetof(FrameSettings, devicePercentFixedX) == 1560);
static_assert(offsetof(FrameSettings, grainIntensity) == 1568);
static_assert(offsetof(FrameSettings, filmProfileId) == 1574);
static_assert(offsetof(FrameSettings, filmProfilePosition) == 1576);
static_assert(offsetof(FrameSettings, scaleX) == 1580);
static_assert(offsetof(FrameSettings, globalColorValues) == 1588);
static_assert(offsetof(FrameSettings, grainDissolver) == 1600);
static_assert(offsetof(FrameSettings, luminanceSmoothing) == 1610);
static_assert(offsetof(FrameSettings, selectiveKind) == 1612);
static_assert(offsetof(FrameSettings, twelveColorTable) == 1616);
static_assert(offsetof(FrameSettings, maskName) == 1760);
static_assert(offsetof(FrameSettings, screenFrequency) == 1824);
static_assert(offsetof(FrameSettings, globalColorOffsets) == 1828);
static_assert(offsetof(FrameSettings, globalColorBase) == 1884);
static_assert(offsetof(FrameSettings, globalColorChannels) == 1938);
static_assert(offsetof(FrameSettings, pictureTemperature) == 1940);
static_assert(offsetof(FrameSettings, measuringPoints) == 1952);
static_assert(offsetof(FrameSettings, filmMask) == 2016);
static_assert(offsetof(FrameSettings, hdrOutput) == 2049);
static_assert(offsetof(FrameSettings, colorLayerCount) == 2076);
static_assert(offsetof(FrameSettings, colorLayers) == 2080);
static_assert(offsetof(FrameSettings, redEyeName) == 4452);
static_assert(offsetof(FrameSettings, redEyeDetection) == 4516);
static_assert(offsetof(FrameSettings, pictureSaturation) == 4524);
static_assert(offsetof(FrameSettings, usmOversharpen) == 4526);
static_assert(offsetof(FrameSettings, targetCorners) == 4528);
static_assert(offsetof(FrameSettings, cloningOn) == 4592);
static_assert(offsetof(FrameSettings, cloningRecordId) == 4596);
static_assert(offsetof(FrameSettings, contrastOptimisationOn) == 4600);
static_assert(offsetof(FrameSettings, filmFamilyCode) == 4604);
static_assert(offsetof(FrameSettings, dustSetCount) == 4608);
static_assert(offsetof(FrameSettings, dustSets) == 4612);
static_assert(offsetof(FrameSettings, descreenAfterScan) == 5240);
static_assert(offsetof(FrameSettings, screenFrequencyNorm) == 5248);
static_assert(offsetof(FrameSettings, sharpenAfterDescreen) == 5256);
static_assert(offsetof(FrameSettings, descreenDialogResolution) == 5260);
static_assert(offsetof(FrameSettings, descreenWindow) == 5264);
static_assert(offsetof(FrameSettings, descreenSensitivity) == 5272);
static_assert(offsetof(FrameSettings, retainEdges) == 5280);
static_assert(offsetof(FrameSettings, filmChannelFactors) == 5284);
static_assert(offsetof(FrameSettings, filmColorCastRemoval) == 5296);
static_assert(offsetof(FrameSettings, multiExposure) == 5300);
static_assert(offsetof(FrameSettings, pixelAreaFactorX) == 5440);
static_assert(offsetof(FrameSettings, unrotatedRect) == 5456);
static_assert(offsetof(FrameSettings, rotationBaseRect) == 5488);
static_assert(offsetof(FrameSettings, fineRotation) == 5520);
static_assert(offsetof(FrameSettings, hdrInfrared) == 5524);
static_assert(offsetof(FrameSettings, savedDustMode) == 5525);
static_assert(offsetof(FrameSettings, sixColorMode) == 5526);

// Whether other programs are to correct the image: it keeps the samples of its source.
inline bool IsUnprocessed(const FrameSettings& frame) {
    return frame.bitsPerChannel == 16 && frame.hdrOutput != 0;
}

}  // namespace qm
