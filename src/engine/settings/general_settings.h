// `GeneralSettings` is the one record of application-wide preferences: units, gammas, thresholds,
// colour management, output and batch choices. The Options dialog edits it, nearly every room reads
// it. Its bytes are stored as they are in named option sets, so the layout is fixed; a field is
// named after its key in the preferences document, and a comment says what it does where the key
// doesn't. What a number can be stands in the row of its key, in `preferences_document.cpp`.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace qm {

// How the colours of pictures come into the working space, in `cmsInputToInternal`.
enum InputColorMode : uint16_t {
    kPlainInput = 1,    // as they are
    kProfileInput = 2,  // by the profile that the person has chosen for prints or film
    kCalibratedInput = 3,
    kEmbeddedInput = 4,  // by the profile in the picture's file
};
// What colours finished images have, in `cmsInternalToOutput`.
enum OutputColorMode : uint16_t {
    kRgbOutput = 1,         // those of the working space
    kProfileOutput = 2,     // those of the output profile
    kSeparationOutput = 3,  // inks, by the tables of a separation
    kLabOutput = 4,
    kProofOutput = 5,  // inks, by those of a proof
};

// Film base of negatives of 8 bits until the person or a measurement sets another one: low and high
// of master, red, green and blue.
constexpr std::array<uint8_t, 8> kDefaultFilmBase{20, 120, 30, 170, 20, 120, 16, 100};

// A new record holds the defaults that don't depend on the session; `LoadGeneralPreferences` sets
// the others. Flags are 0 or 1, texts end with a zero byte inside their field. Bytes named
// `reservedN` (N is their offset) are carried along unchanged.
struct GeneralSettings {
    double generalQFactor = 1.0;
    uint8_t specialHalfToning = 0;
    uint8_t reserved9[1] = {};
    uint8_t reserved10 = 1;
    uint8_t specialFastScan = 0;
    uint8_t specialFastPrescan = 0;
    uint8_t reserved13[3] = {};
    double generalGammaT = 2.2;  // of film
    double generalGammaR = 2.2;  // of prints
    // Of new frames: output at the shadow point and at the highlight point.
    uint16_t internalTarget[2] = {0, 255};
    uint8_t autoThresholdWhite = 2;
    uint8_t generalColourModelRGB = 1;
    uint8_t generalMeasureUnits = 0;   // of lengths; codes in settings/units.h
    uint8_t generalMeasureUnitsI = 0;  // of resolutions: 0 per inch, 1 per centimetre
    uint8_t generalMeasureUnitsA = 0;  // of screen rulings, likewise
    uint8_t reserved41[1] = {};
    uint16_t autoLight = 2;
    uint16_t autoShadow = 2;
    int8_t internalMatrix[9] = {36, -2, -2, -2, 36, -2, -2, -2, 36};
    int8_t internalSaturation[6] = {};
    int8_t internalCM6Matrix[36] = {};
    uint8_t specialColourFilter = 0;  // grey from colours: 0 all, 1 red, 2 green, 3 blue
    uint8_t reserved98 = 1;
    uint8_t reserved99[1] = {};
    uint8_t reserved100[264] = {};
    uint8_t reserved364[264] = {};
    int32_t generalColourModel = 0;
    // The width of the output stays when a frame is resized. `internalProplock` is the height's.
    uint8_t outputWidthLock = 0;
    uint8_t generalColourModelRGBModel = 1;
    char cmsCMYKTab[256] = {};
    uint16_t generalDensioRadius = 1;
    uint16_t specialLampLighnessRed = 0;
    uint16_t specialLampLighnessGreen = 0;
    uint16_t specialLampLighnessBlue = 0;
    uint8_t internalNegative = 0;
    uint8_t reserved899[1] = {};
    uint8_t reserved900[264] = {};
    uint8_t cmsHueshade = 0;
    uint8_t internalShowRotate = 0;
    uint8_t reserved1166[2] = {};
    float autoMiddleFactorLight = 0;
    float autoMiddleFactorShadow = 0;
    uint8_t internalCalibration = 0;
    uint8_t specialPrescanMonochrome = 0;  // shows the colour filter; 2: in place of white
    uint8_t internalUnsharpPrevMonochrome = 0;
    uint8_t autoMidKepFixedVal = 50;
    uint8_t autoWithADF = 0;   // adjusts the frames of a batch automatically
    uint8_t internalLock = 1;  // both scales of a frame change together
    uint8_t autoThresholdBlack = 0;
    uint8_t autoMidKepFixedUse = 0;
    int32_t specialAperture = 0;
    int32_t internalMaxAdfScans = 9999;
    uint8_t reserved1192[264] = {};
    uint16_t cmsInputToInternal = 4;
    uint16_t cmsInternalToOutput = 1;
    uint16_t internalCarrierIndex = 1;
    uint16_t internalRange[2] = {0, 255};  // of new frames: output at input 0 and 255
    // Low and high value each: master, red, green, blue.
    uint8_t filmBasePairs[8] = {};
    uint8_t reserved1474[2] = {};
    // Belongs to colour management.
    int32_t workingSpace[9] = {};
    char cmsPlugPlayCMYK[260] = {};
    uint16_t exposureRed = 10;
    uint16_t exposureGreen = 10;
    uint16_t exposureBlue = 10;
    uint8_t reserved1778[2] = {};
    float exposureFactor = 1.0f;
    char specialTovekGainCali[32] = {};
    uint8_t reserved1816[4] = {};
    float exposureLastPrescanFactor = 1.0f;
    uint8_t exposureCalibrated = 0;
    uint8_t reserved1825[2] = {};
    uint8_t autoContrast = 0;
    uint8_t autoUseLevelThrWhite = 0;
    uint8_t autoUseLevelThrBlack = 0;
    uint8_t cmsInternalToMonitor = 0;
    uint8_t cmsEmbedProfile = 1;
    int32_t internalDefaultSettingRsrcId = 0;  // settings set that new frames begin with; 0: none
    char cmsIndividualProfile[64] = {};
    uint8_t generalReopenQM = 1;  // the main window opens again after a delivery
    uint8_t dontWarnSyncWithHost = 0;
    uint16_t specialLampLighnessMain = 0;
    uint8_t reserved1904[4] = {};
    int32_t internalFixPipColMod[4] = {};
    uint8_t generalInterpolation = 1;  // scales with sinc and cubic kernels, not linearly
    uint8_t autoFilterPreviewMoire = 1;
    uint8_t autoContrastTransp = 0;
    uint8_t internalNegativeNikon = 0;
    int32_t cmsRenderingIntent = 0;
    uint8_t autoAutoFrameInset = 10;  // percent of a frame that measurements leave out
    uint8_t dontWarnOvrwrSetForBasic = 0;
    uint8_t dontWarnUntestMultExpos = 0;
    uint8_t autoFrameWithADF = 0;
    uint8_t saveFileFromAlbum = 0;
    uint8_t saveFileToAlbum = 0;
    uint8_t saveFileBatchSaved = 0;
    uint8_t saveFileToFileSaved = 0;
    uint8_t reserved1940[520] = {};
    float specialNegAutoHighlight = 0.00016f;
    int32_t internalCMTypeUsed = 1;
    int16_t internalCM12Matrix[72] = {};
    char cmsProfileScanR[260] = {};
    char cmsProfileScanT[260] = {};
    char cmsProfileInternal[260] = {};
    char cmsProfilePrinter[260] = {};
    // Travels in a record of its own, not in the document.
    uint8_t saveFileBatch = 0;
    uint8_t saveFileToFile = 0;
    uint8_t reserved3654[2] = {};
    int32_t saveFileFileFormat = 0;
    uint8_t saveFileResetFileExtID = 1;  // numbers of files begin anew in each batch
    uint8_t reserved3661[1] = {};
    uint16_t saveFileSaveFileExtID = 0;  // files numbered so far, where they go on
    uint8_t specialLimitGammaslope = 0;
    uint8_t reserved3665[1] = {};
    uint16_t internalMultiLevelHisto = 0;
    float internalPreviewOffsetTop = 0;
    float internalPreviewOffsetBot = 0;
    char generalScratchDisk[256] = {};
    int32_t generalLargePrescan = 1;
    uint8_t autoColourCaseRemove = 100;
    uint8_t generalNoRealtime = 0;  // the preview waits until a slider is released
    uint8_t specialFastADFScan = 0;
    uint8_t internalAutoSatStrength = 0;
    uint8_t reserved3940[4] = {};
    uint32_t internalCMYKPreviewGMColor = 0;
    uint8_t internalProplock = 0;  // see `outputWidthLock`
    uint8_t internalMaskMode = 1;
    uint8_t internalRedEyeMaskMode = 4;
    uint8_t reserved3951[1] = {};
    uint8_t specialAutoOnADF = 1;
    uint8_t generalGammaForHDR = 0;  // unprocessed images get the gamma in force
    uint8_t specialFastFireWire = 0;
    uint8_t specialIgnoreFocusErr = 0;
    uint8_t specialSuperfineScan = 0;
    uint8_t reserved3957[3] = {};
    double generalGamma48Bit = 2.2;  // that samples of 16 bits are taken to have
    uint16_t exposureKodakDCSExposure = 0;
    uint16_t exposureKodakDCSLightSrc = 1;
    uint16_t exposureKodakDCSLook = 1;
    uint8_t autoUseACR = 0;  // automatic adjustment also sets the saturation
    uint8_t dontWarnAutoOverview = 0;
    char cmsProfileGrey[260] = {};
    uint8_t reserved4236[4] = {};
    double generalSizeSoftMask = 0.0;
    uint8_t internalDSCExpertModeOn = 0;
    uint8_t reserved4249[3] = {};
    int32_t internalDSCDisplayMode = 1;
    uint8_t internalShowCM6ETs = 0;
    uint8_t reserved4257[7] = {};
    int32_t internalSaveOptRsrcId = 0;  // option set that was saved or applied last
    uint8_t reserved4268[4] = {};
    uint8_t generalOpenKWTStart = 1;
    uint8_t reserved4273[7] = {};
    uint8_t dontWarnNoRedEye = 0;
    uint8_t reserved4281[7] = {};
    uint8_t specialAFPrescanOff = 0;
    uint8_t autoNoColourCaseRemove = 1;  // automatic adjustment keeps colour casts
    uint8_t reserved4290[6] = {};
    char cmsLastCalibReflective[256] = {};
    char cmsLastCalibTransperancy[256] = {};
    uint8_t generalLaunchViewer = 0;
    uint8_t reserved4809[7] = {};
    uint8_t dontWarnMultiScan = 0;
    // Automatic adjustment when an image is opened.
    uint8_t autoAdjustOnOpen = 0;
    uint8_t reserved4818[6] = {};
    char specialAlbumFolder[256] = {};
    int32_t specialMaxCacheSize = 1000;
    uint8_t reserved5084[4] = {};
    int32_t specialFSPreviewType = 2;
    uint8_t generalKeepSetting = 0;
    uint8_t reserved5093[3] = {};
    uint16_t autoHighlightOffset = 0;
    uint16_t autoShadowOffset = 0;
    uint8_t reserved5100[4] = {};
    uint8_t generalAppendImageNoBatch = 0;
    uint8_t reserved5105[7] = {};
    uint16_t generalPreviewLight = 2;
    uint8_t cmsScannerCalibForKelvo = 1;
    uint8_t reserved5115[5] = {};
    int16_t internalIPLXOffsetX = 0;
    int16_t internalIPLXOffsetY = 0;
    uint8_t reserved5124 = 1;
    uint8_t reserved5125[3] = {};
    uint8_t specialDetectOrientation = 1;
    uint8_t dontWarnConfirmPrint = 0;
    uint8_t reserved5130[6] = {};
    int32_t specialLandscapeBatchID = 1;
    int32_t specialPortraitBatchID = 1;
    uint8_t autoLampOffActive = 0;
    uint8_t autoLampOffMin = 15;
    uint8_t reserved5146[6] = {};
    uint8_t specialUseHiReQQ = 1;
    uint8_t specialIsNotFirstLaunch = 0;
    uint8_t reserved5154[6] = {};
    uint8_t autoThresholdWhiteDC = 6;
    uint8_t autoThresholdBlackDC = 1;
    uint8_t reserved5162[6] = {};
    double specialIPLXIRGammaPositive = 2.2;
    double specialIPLXIRGammaNegative = 2.2;
    uint8_t saveFileDoPadding = 1;
    uint8_t saveFileIgnoreFrameNames = 0;
    uint8_t autoIT8Calib = 1;
    uint8_t customICCNameInIT8Calib = 1;
    uint8_t reserved5188[4] = {};
    double generalGammaDC = 2.2;  // of camera pictures
    int32_t specialPreferredProfileKindMismatch = 1;
    int32_t specialPreferredProfileKindMissing = 0;
    char specialPreferredProfilePath[260] = {};
    uint8_t specialCmPoliciesAskMissing = 1;
    uint8_t specialCmPoliciesAskMismatch = 1;
    uint8_t reserved5470[2] = {};
    double internalFilmStripOffset = 0.0;
    uint8_t internalKodachrome = 0;
    char cmsProfileKodachrome[260] = {};
    uint8_t reserved5741[2] = {};
    uint8_t dontWarnMultiExposureSS120 = 0;
    uint8_t internalIsInQMSVCMode = 0;
    uint8_t reserved5745[1] = {};
    uint16_t internalHolderType = 0;
    int32_t internalFrameColor = 255;
    int16_t internalFindFrameInset = 0;
    uint8_t reserved5754[2] = {};
    // Values of the current image, kept by the image source, the file formats and dust removal.
    uint8_t currentImage[85] = {};
    uint8_t dontWarnNoLeafrow = 0;
    uint8_t reserved5842[6] = {};
};
static_assert(sizeof(GeneralSettings) == 5848);
static_assert(std::is_trivially_copyable_v<GeneralSettings>);
static_assert(offsetof(GeneralSettings, generalGammaT) == 16);
static_assert(offsetof(GeneralSettings, internalTarget) == 32);
static_assert(offsetof(GeneralSettings, internalMatrix) == 46);
static_assert(offsetof(GeneralSettings, generalColourModel) == 628);
static_assert(offsetof(GeneralSettings, cmsCMYKTab) == 634);
static_assert(offsetof(GeneralSettings, internalNegative) == 898);
static_assert(offsetof(GeneralSettings, autoMiddleFactorLight) == 1168);
static_assert(offsetof(GeneralSettings, cmsInputToInternal) == 1456);
static_assert(offsetof(GeneralSettings, filmBasePairs) == 1466);
static_assert(offsetof(GeneralSettings, workingSpace) == 1476);
static_assert(offsetof(GeneralSettings, exposureRed) == 1772);
static_assert(offsetof(GeneralSettings, internalDefaultSettingRsrcId) == 1832);
static_assert(offsetof(GeneralSettings, specialNegAutoHighlight) == 2460);
static_assert(offsetof(GeneralSettings, cmsProfileScanR) == 2612);
static_assert(offsetof(GeneralSettings, saveFileBatch) == 3652);
static_assert(offsetof(GeneralSettings, generalScratchDisk) == 3676);
static_assert(offsetof(GeneralSettings, generalGamma48Bit) == 3960);
static_assert(offsetof(GeneralSettings, cmsProfileGrey) == 3976);
static_assert(offsetof(GeneralSettings, generalSizeSoftMask) == 4240);
static_assert(offsetof(GeneralSettings, cmsLastCalibReflective) == 4296);
static_assert(offsetof(GeneralSettings, specialAlbumFolder) == 4824);
static_assert(offsetof(GeneralSettings, specialMaxCacheSize) == 5080);
static_assert(offsetof(GeneralSettings, generalPreviewLight) == 5112);
static_assert(offsetof(GeneralSettings, specialIPLXIRGammaPositive) == 5168);
static_assert(offsetof(GeneralSettings, generalGammaDC) == 5192);
static_assert(offsetof(GeneralSettings, specialPreferredProfilePath) == 5208);
static_assert(offsetof(GeneralSettings, internalKodachrome) == 5480);
static_assert(offsetof(GeneralSettings, cmsProfileKodachrome) == 5481);
static_assert(offsetof(GeneralSettings, internalFrameColor) == 5748);
static_assert(offsetof(GeneralSettings, currentImage) == 5756);
static_assert(offsetof(GeneralSettings, dontWarnNoLeafrow) == 5841);

// The preferences of this session, and the same for those who change them.
extern const GeneralSettings& gGeneralSettings;
GeneralSettings& WritableGeneralSettings();

}  // namespace qm
