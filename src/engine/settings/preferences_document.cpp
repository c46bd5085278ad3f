#include "engine/settings/preferences_document.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "engine/settings/pref_record.h"

namespace qm {
namespace {

constexpr PrefKey<GeneralSettings> kGeneralKeys[] = {
    Key<&GeneralSettings::generalColourModelRGB, Flag>("General_Colour_Model_RGB"),
    Key<&GeneralSettings::generalMeasureUnits, int8_t>("General_Measure_Units"),
    Key<&GeneralSettings::generalMeasureUnitsI, int8_t>("General_Measure_Units_I"),
    Key<&GeneralSettings::generalMeasureUnitsA, int8_t>("General_Measure_Units_A"),
    Key<&GeneralSettings::generalColourModel, int32_t>("General_Colour_Model"),
    Key<&GeneralSettings::generalColourModelRGBModel, Flag>("General_Colour_Model_RGBModel"),
    Key<&GeneralSettings::generalAppendImageNoBatch, Flag>("General_Append_ImageNo_Batch"),
    Key<&GeneralSettings::generalDensioRadius, int16_t>("General_Densio_Radius"),
    Key<&GeneralSettings::generalInterpolation, Flag>("General_Interpolation"),
    Key<&GeneralSettings::generalPreviewLight, int16_t>("General_Preview_Light"),
    Key<&GeneralSettings::generalScratchDisk, Text>("General_Scratch_Disk"),
    Key<&GeneralSettings::generalGammaR, double>("General_Gamma_R"),
    Key<&GeneralSettings::generalGammaT, double>("General_Gamma_T"),
    Key<&GeneralSettings::generalGammaForHDR, Flag>("General_GammaForHDR"),
    Key<&GeneralSettings::generalGammaDC, double>("General_Gamma_DC"),
    Key<&GeneralSettings::generalGamma48Bit, double>("General_Gamma_48Bit"),
    Key<&GeneralSettings::generalQFactor, double>("General_Q_Factor"),
    Key<&GeneralSettings::generalReopenQM, Flag>("General_Reopen_QM"),
    Key<&GeneralSettings::generalOpenKWTStart, Flag>("General_Open_KWT_Start"),
    Key<&GeneralSettings::generalLaunchViewer, Flag>("General_Launch_Viewer"),
    Key<&GeneralSettings::generalNoRealtime, Flag>("General_No_Realtime"),
    Key<&GeneralSettings::generalSizeSoftMask, double>("General_Size_SoftMask"),
    Key<&GeneralSettings::generalKeepSetting, Flag>("General_Keep_Setting"),
    Key<&GeneralSettings::generalLargePrescan, int32_t>("General_Large_Prescan"),
};
constexpr PrefKey<GeneralSettings> kAutoKeys[] = {
    Key<&GeneralSettings::autoUseLevelThrWhite, Flag>("Auto_Use_Level_Thr_White"),
    Key<&GeneralSettings::autoUseLevelThrBlack, Flag>("Auto_Use_Level_Thr_Black"),
    Key<&GeneralSettings::autoThresholdWhite, int8_t>("Auto_Threshold_White"),
    Key<&GeneralSettings::autoThresholdBlack, int8_t>("Auto_Threshold_Black"),
    Key<&GeneralSettings::autoThresholdWhiteDC, int8_t>("Auto_Threshold_White_DC"),
    Key<&GeneralSettings::autoThresholdBlackDC, int8_t>("Auto_Threshold_Black_DC"),
    Key<&GeneralSettings::autoLight, int16_t>("Auto_Light"),
    Key<&GeneralSettings::autoShadow, int16_t>("Auto_Shadow"),
    Key<&GeneralSettings::autoHighlightOffset, int16_t>("Auto_Highlight_Offset"),
    Key<&GeneralSettings::autoShadowOffset, int16_t>("Auto_Shadow_Offset"),
    Key<&GeneralSettings::autoNoColourCaseRemove, Flag>("Auto_No_ColourCase_Remove"),
    Key<&GeneralSettings::autoColourCaseRemove, Flag>("Auto_ColourCase_Remove"),
    Key<&GeneralSettings::autoAutoFrameInset, Flag>("Auto_AutoFrame_Inset"),
    Key<&GeneralSettings::autoMiddleFactorLight, float>("Auto_MiddleFactor_Light"),
    Key<&GeneralSettings::autoMiddleFactorShadow, float>("Auto_MiddleFactor_Shadow"),
    Key<&GeneralSettings::autoContrast, Flag>("Auto_Contrast"),
    Key<&GeneralSettings::autoWithADF, Flag>("Auto_With_ADF"),
    Key<&GeneralSettings::autoFrameWithADF, Flag>("AutoFrame_With_ADF"),
    Key<&GeneralSettings::autoUseACR, Flag>("Auto_Use_ACR"),
    Key<&GeneralSettings::autoMidKepFixedUse, Flag>("Auto_MidKep_Fixed_Use"),
    Key<&GeneralSettings::autoMidKepFixedVal, Flag>("Auto_MidKep_Fixed_Val"),
    Key<&GeneralSettings::autoContrastTransp, Flag>("Auto_Contrast_Transp"),
    Key<&GeneralSettings::autoFilterPreviewMoire, Flag>("Auto_Filter_Preview_Moire"),
    Key<&GeneralSettings::autoLampOffActive, Flag>("Auto_Lamp_Off_Active"),
    Key<&GeneralSettings::autoLampOffMin, Flag>("Auto_Lamp_Off_Min"),
    Key<&GeneralSettings::specialNegAutoHighlight, float>("Special_NegAuto_Highlight"),
};
constexpr PrefKey<GeneralSettings> kInternalKeys[] = {
    Key<&GeneralSettings::internalNegative, Flag>("Internal_Negative"),
    Key<&GeneralSettings::internalNegativeNikon, Flag>("Internal_Negative_Nikon"),
    Key<&GeneralSettings::internalKodachrome, Flag>("Internal_Kodachrome"),
    Key<&GeneralSettings::internalShowRotate, Flag>("Internal_ShowRotate"),
    Key<&GeneralSettings::internalCalibration, Flag>("Internal_Calibration"),
    Key<&GeneralSettings::internalUnsharpPrevMonochrome, Flag>("Internal_unsharpPrevMonochrome"),
    Key<&GeneralSettings::internalProplock, Flag>("Internal_Proplock"),
    Key<&GeneralSettings::internalTarget, int16_t>("Internal_Target"),
    Key<&GeneralSettings::internalRange, int16_t>("Internal_Range"),
    Key<&GeneralSettings::internalMatrix, int8_t>("Internal_Matrix"),
    Key<&GeneralSettings::internalSaturation, int8_t>("Internal_Saturation"),
    Key<&GeneralSettings::internalCMTypeUsed, int32_t>("Internal_CM_Type_Used"),
    Key<&GeneralSettings::internalCM6Matrix, int8_t>("Internal_CM6Matrix"),
    Key<&GeneralSettings::internalCM12Matrix, int16_t>("Internal_CM12Matrix"),
    Key<&GeneralSettings::internalFixPipColMod, int32_t>("Internal_fixPipColMod"),
    Key<&GeneralSettings::internalShowCM6ETs, Flag>("Internal_Show_CM6ETs"),
    Key<&GeneralSettings::internalLock, Flag>("Internal_Lock"),
    Key<&GeneralSettings::internalMaxAdfScans, int32_t>("Internal_MaxAdfScans"),
    Key<&GeneralSettings::internalCarrierIndex, int16_t>("Internal_CarrierIndex"),
    Key<&GeneralSettings::internalDefaultSettingRsrcId, int32_t>("Internal_defaultSettingRsrcId"),
    Key<&GeneralSettings::internalSaveOptRsrcId, int32_t>("Internal_saveOptRsrcId"),
    Key<&GeneralSettings::internalPreviewOffsetTop, float>("Internal_previewOffsetTop"),
    Key<&GeneralSettings::internalPreviewOffsetBot, float>("Internal_previewOffsetBot"),
    Key<&GeneralSettings::internalMultiLevelHisto, int16_t>("Internal_multiLevelHisto"),
    Key<&GeneralSettings::internalIPLXOffsetX, int16_t>("Internal_iPLX_OffsetX"),
    Key<&GeneralSettings::internalIPLXOffsetY, int16_t>("Internal_iPLX_OffsetY"),
    Key<&GeneralSettings::internalCMYKPreviewGMColor, uint32_t>("Internal_CMYK_Preview_GM_Color"),
    Key<&GeneralSettings::internalMaskMode, Flag>("Internal_Mask_Mode"),
    Key<&GeneralSettings::internalRedEyeMaskMode, Flag>("Internal_RedEye_Mask_Mode"),
    Key<&GeneralSettings::internalDSCExpertModeOn, Flag>("Internal_DSC_Expert_Mode_On"),
    Key<&GeneralSettings::internalDSCDisplayMode, int32_t>("Internal_DSC_Display_Mode"),
    Key<&GeneralSettings::internalAutoSatStrength, int8_t>("Internal_autoSatStrength"),
};
constexpr PrefKey<GeneralSettings> kExposureKeys[] = {
    Key<&GeneralSettings::exposureFactor, float>("Exposure_Factor"),
    Key<&GeneralSettings::exposureRed, uint16_t>("Exposure_Red"),
    Key<&GeneralSettings::exposureGreen, uint16_t>("Exposure_Green"),
    Key<&GeneralSettings::exposureBlue, uint16_t>("Exposure_Blue"),
    Key<&GeneralSettings::exposureCalibrated, Flag>("Exposure_Calibrated"),
    Key<&GeneralSettings::exposureLastPrescanFactor, float>("Exposure_Last_Prescan_Factor"),
    Key<&GeneralSettings::exposureKodakDCSExposure, int16_t>("Exposure_KodakDCS_Exposure"),
    Key<&GeneralSettings::exposureKodakDCSLightSrc, int16_t>("Exposure_KodakDCS_LightSrc"),
    Key<&GeneralSettings::exposureKodakDCSLook, int16_t>("Exposure_KodakDCS_Look"),
};
constexpr PrefKey<GeneralSettings> kSaveFileKeys[] = {
    Key<&GeneralSettings::saveFileFromAlbum, Flag>("SaveFile_From_Album"),
    Key<&GeneralSettings::saveFileToAlbum, Flag>("SaveFile_To_Album"),
    Key<&GeneralSettings::saveFileBatch, Flag>("SaveFile_Batch"),
    Key<&GeneralSettings::saveFileToFile, Flag>("SaveFile_To_File"),
    Key<&GeneralSettings::saveFileFileFormat, int32_t>("SaveFile_FileFormat"),
    Key<&GeneralSettings::saveFileResetFileExtID, Flag>("SaveFile_Reset_FileExt_ID"),
    Key<&GeneralSettings::saveFileSaveFileExtID, int16_t>("SaveFile_Save_FileExt_ID"),
    Key<&GeneralSettings::saveFileDoPadding, Flag>("SaveFile_Do_Padding"),
    Key<&GeneralSettings::saveFileIgnoreFrameNames, Flag>("SaveFile_Ignore_Frame_Names"),
    Key<&GeneralSettings::saveFileBatchSaved, Flag>("SaveFile_Batch_Saved"),
    Key<&GeneralSettings::saveFileToFileSaved, Flag>("SaveFile_ToFile_Saved"),
};
constexpr PrefKey<GeneralSettings> kDontWarnKeys[] = {
    Key<&GeneralSettings::dontWarnSyncWithHost, Flag>("DontWarn_Sync_With_Host"),
    Key<&GeneralSettings::dontWarnNoRedEye, Flag>("DontWarn_No_Red_Eye"),
    Key<&GeneralSettings::dontWarnMultiScan, Flag>("DontWarn_MultiScan"),
    Key<&GeneralSettings::dontWarnMultiExposureSS120, Flag>("DontWarn_MultiExposureSS120"),
    Key<&GeneralSettings::dontWarnAutoOverview, Flag>("DontWarn_Auto_Overview"),
    Key<&GeneralSettings::dontWarnConfirmPrint, Flag>("DontWarn_Confirm_Print"),
    Key<&GeneralSettings::dontWarnNoLeafrow, Flag>("DontWarn_No_Leafrow"),
    Key<&GeneralSettings::dontWarnOvrwrSetForBasic, Flag>("DontWarn_OvrwrSet_ForBasic"),
    Key<&GeneralSettings::autoIT8Calib, Flag>("AutoIT8Calib"),
    Key<&GeneralSettings::customICCNameInIT8Calib, Flag>("CustomICCNameInIT8Calib"),
    Key<&GeneralSettings::dontWarnUntestMultExpos, Flag>("DontWarn_UntestMultExpos"),
};
constexpr PrefKey<GeneralSettings> kCMSKeys[] = {
    Key<&GeneralSettings::cmsProfileScanR, Text>("CMS_Profile_Scan_R"),
    Key<&GeneralSettings::cmsProfileScanT, Text>("CMS_Profile_Scan_T"),
    Key<&GeneralSettings::cmsProfileKodachrome, Text>("CMS_Profile_Kodachrome"),
    Key<&GeneralSettings::cmsProfileInternal, Text>("CMS_Profile_Internal"),
    Key<&GeneralSettings::cmsProfileGrey, Text>("CMS_Profile_Grey"),
    Key<&GeneralSettings::cmsProfilePrinter, Text>("CMS_Profile_Printer"),
    Key<&GeneralSettings::cmsRenderingIntent, uint32_t>("CMS_Rendering_Intent"),
    Key<&GeneralSettings::cmsEmbedProfile, Flag>("CMS_Embed_Profile"),
    Key<&GeneralSettings::cmsPlugPlayCMYK, Text>("CMS_Plug_Play_CMYK"),
    Key<&GeneralSettings::cmsInputToInternal, int16_t>("CMS_Input_to_Internal"),
    Key<&GeneralSettings::cmsInternalToMonitor, int8_t>("CMS_Internal_to_Monitor"),
    Key<&GeneralSettings::cmsInternalToOutput, int16_t>("CMS_Internal_to_Output"),
    Key<&GeneralSettings::cmsHueshade, Flag>("CMS_Hueshade"),
    Key<&GeneralSettings::cmsCMYKTab, Text>("CMS_CMYK_Tab"),
    Key<&GeneralSettings::cmsLastCalibReflective, Text>("CMS_Last_Calib_Reflective"),
    Key<&GeneralSettings::cmsLastCalibTransperancy, Text>("CMS_Last_Calib_Transperancy"),
    Key<&GeneralSettings::cmsScannerCalibForKelvo, Flag>("CMS_Scanner_Calib_For_Kelvo"),
    Key<&GeneralSettings::cmsIndividualProfile, Text>("CMS_Individual_Profile"),
};
constexpr PrefKey<GeneralSettings> kSpecialKeys[] = {
    Key<&GeneralSettings::specialHalfToning, Flag>("Special_Half_Toning"),
    Key<&GeneralSettings::specialColourFilter, Flag>("Special_Colour_Filter"),
    Key<&GeneralSettings::specialAperture, int32_t>("Special_Aperture"),
    Key<&GeneralSettings::specialFastPrescan, Flag>("Special_Fast_Prescan"),
    Key<&GeneralSettings::specialFastScan, Flag>("Special_Fast_Scan"),
    Key<&GeneralSettings::specialPrescanMonochrome, Flag>("Special_Prescan_Monochrome"),
    Key<&GeneralSettings::specialSuperfineScan, Flag>("Special_Superfine_Scan"),
    Key<&GeneralSettings::specialFastFireWire, Flag>("Special_Fast_FireWire"),
    Key<&GeneralSettings::specialLimitGammaslope, Flag>("Special_Limit_Gammaslope"),
    Key<&GeneralSettings::specialFSPreviewType, int32_t>("Special_FS_Preview_Type"),
    Key<&GeneralSettings::specialFastADFScan, Flag>("Special_Fast_ADF_Scan"),
    Key<&GeneralSettings::specialAutoOnADF, Flag>("Special_Auto_On_ADF"),
    Key<&GeneralSettings::specialIgnoreFocusErr, Flag>("Special_Ignore_Focus_Err"),
    Key<&GeneralSettings::specialAFPrescanOff, Flag>("Special_AF_Prescan_Off"),
    Key<&GeneralSettings::specialLampLighnessMain, int16_t>("Special_Lamp_Lighness_Main"),
    Key<&GeneralSettings::specialLampLighnessRed, int16_t>("Special_Lamp_Lighness_Red"),
    Key<&GeneralSettings::specialLampLighnessGreen, int16_t>("Special_Lamp_Lighness_Green"),
    Key<&GeneralSettings::specialLampLighnessBlue, int16_t>("Special_Lamp_Lighness_Blue"),
    Key<&GeneralSettings::specialTovekGainCali, Text>("Special_Tovek_Gain_Cali"),
    Key<&GeneralSettings::specialAlbumFolder, Text>("Special_Album_Folder"),
    Key<&GeneralSettings::specialMaxCacheSize, int32_t>("Special_Max_CacheSize"),
    Key<&GeneralSettings::specialUseHiReQQ, Flag>("Special_Use_HiReQQ"),
    Key<&GeneralSettings::specialIsNotFirstLaunch, Flag>("Special_isNotFirstLaunch"),
    Key<&GeneralSettings::specialDetectOrientation, Flag>("Special_Detect_Orientation"),
    Key<&GeneralSettings::specialLandscapeBatchID, int32_t>("Special_Landscape_BatchID"),
    Key<&GeneralSettings::specialPortraitBatchID, int32_t>("Special_Portrait_BatchID"),
    Key<&GeneralSettings::specialIPLXIRGammaPositive, double>("Special_iPLX_IR_GammaPositive"),
    Key<&GeneralSettings::specialIPLXIRGammaNegative, double>("Special_iPLX_IR_GammaNegative"),
    Key<&GeneralSettings::specialPreferredProfileKindMismatch, int32_t>(
        "Special_preferredProfileKind_mismatch"),
    Key<&GeneralSettings::specialPreferredProfileKindMissing, int32_t>(
        "Special_preferredProfileKind_missing"),
    Key<&GeneralSettings::specialPreferredProfilePath, Text>("Special_preferredProfile_path"),
    Key<&GeneralSettings::specialCmPoliciesAskMissing, Flag>("Special_cmPolicies_askMissing"),
    Key<&GeneralSettings::specialCmPoliciesAskMismatch, Flag>("Special_cmPolicies_askMismatch"),
    Key<&GeneralSettings::internalFilmStripOffset, double>("Internal_FilmStripOffset"),
    Key<&GeneralSettings::internalIsInQMSVCMode, Flag>("Internal_IsInQMSVCMode"),
    Key<&GeneralSettings::internalHolderType, int16_t>("Internal_holderType"),
    Key<&GeneralSettings::internalFrameColor, uint32_t>("Internal_frameColor"),
    Key<&GeneralSettings::internalFindFrameInset, int16_t>("Internal_findFrameInset"),
};

struct PrefGroup {
    std::string_view name;
    std::span<const PrefKey<GeneralSettings>> keys;
};
constexpr PrefGroup kGroups[] = {
    {"Opt_General", kGeneralKeys},   {"Opt_Auto", kAutoKeys},
    {"Opt_Internal", kInternalKeys}, {"Opt_Exposure", kExposureKeys},
    {"Opt_SaveFile", kSaveFileKeys}, {"Opt_DontWarn", kDontWarnKeys},
    {"Opt_CMS", kCMSKeys},           {"Opt_Special", kSpecialKeys},
};

constexpr std::string_view kRootName = "Preferences";
constexpr std::string_view kOptionsName = "Prefs_Options";

}  // namespace

PrefResult writePreferences(PrefDocument& document, const GeneralSettings& settings) {
    document.root = PrefNode(kRootName);
    addPrefChild(document.root, kOptionsName);
    PrefNode& options = document.root.Last();
    for (const PrefGroup& group : kGroups) {
        PrefResult result = addPrefChild(options, group.name);
        if (result == PrefResult::Done) {
            result = WritePrefRecord(group.keys, settings, options.Last());
        }
        if (result != PrefResult::Done) return result;
    }
    return PrefResult::Done;
}

void readPreferences(const PrefDocument& document, GeneralSettings& settings) {
    if (document.root.Name() != kRootName) return;
    PrefKeyCounts counts;  // for the whole document, in which groups may repeat
    for (const PrefNode& options : document.root.Children()) {
        if (options.Name() != kOptionsName) continue;
        for (const PrefNode& parent : options.Children()) {
            const auto* group = std::ranges::find(kGroups, parent.Name(), &PrefGroup::name);
            if (group == std::end(kGroups)) continue;
            for (const PrefNode& node : parent.Children()) {
                ReadPrefElement(group->keys, node, settings, counts);
            }
        }
    }
}

}  // namespace qm
