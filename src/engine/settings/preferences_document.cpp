/*
 * Turns GeneralSettings into a tree of named elements and back: the root, one options element
 * below it, then the groups with the elements of their fields. Constant tables drive all of it:
 * kGroups names the groups, and a row in a table of keys ties a field to its element name, its
 * written form and perhaps a range. Writing, reading, repairing and looking up a range walk the
 * same tables, so a new row needs no other code here. Reading stores numbers without looking at
 * their ranges, so RepairSettingRanges has to run afterwards where ranges matter.
 */
#include "engine/settings/preferences_document.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "engine/base/text/text_cut.h"
#include "engine/settings/units.h"

namespace qm {
namespace {

using Settings = GeneralSettings;

// Shared by gamma rows of the general group. Numbers beyond it move to the nearer end, because the
// row names no other choice: 3.7 becomes 3.0 and 0.1 becomes 0.4. A NaN fails both comparisons of
// the repair and ends as 0.4.
constexpr PrefRange kGammas{0.4, 3.0};

// Rows are written in this order but found by name when read, so they can be reordered, while a
// changed name makes existing documents lose that value. The second template argument shapes what
// is written; reading goes by the type of the field. kPixelUnit has to stay the highest unit, or
// the repair puts higher ones back to the default. The range {1, 1} of General_Large_Prescan makes
// the repair turn any other number into 1.
constexpr PrefKey<Settings> kGeneralKeys[] = {
    Key<&Settings::generalColourModelRGB, Flag>("General_Colour_Model_RGB"),
    Key<&Settings::generalMeasureUnits, int8_t>("General_Measure_Units",
                                                {0, kPixelUnit, kElseDefault}),
    Key<&Settings::generalMeasureUnitsI, int8_t>("General_Measure_Units_I", {0, 1, kElseDefault}),
    Key<&Settings::generalMeasureUnitsA, int8_t>("General_Measure_Units_A", {0, 1, kElseDefault}),
    Key<&Settings::generalColourModel, int32_t>("General_Colour_Model"),
    Key<&Settings::generalColourModelRGBModel, Flag>("General_Colour_Model_RGBModel"),
    Key<&Settings::generalAppendImageNoBatch, Flag>("General_Append_ImageNo_Batch"),
    Key<&Settings::generalDensioRadius, int16_t>("General_Densio_Radius"),
    Key<&Settings::generalInterpolation, Flag>("General_Interpolation"),
    Key<&Settings::generalPreviewLight, int16_t>("General_Preview_Light", {1, 3, kElseDefault}),
    Key<&Settings::generalScratchDisk, Text>("General_Scratch_Disk"),
    Key<&Settings::generalGammaR, double>("General_Gamma_R", kGammas),
    Key<&Settings::generalGammaT, double>("General_Gamma_T", kGammas),
    Key<&Settings::generalGammaForHDR, Flag>("General_GammaForHDR", {0, 1, kElseDefault}),
    Key<&Settings::generalGammaDC, double>("General_Gamma_DC", kGammas),
    Key<&Settings::generalGamma48Bit, double>("General_Gamma_48Bit", kGammas),
    Key<&Settings::generalQFactor, double>("General_Q_Factor", {1.0, 2.5}),
    Key<&Settings::generalReopenQM, Flag>("General_Reopen_QM"),
    Key<&Settings::generalOpenKWTStart, Flag>("General_Open_KWT_Start"),
    Key<&Settings::generalLaunchViewer, Flag>("General_Launch_Viewer"),
    Key<&Settings::generalNoRealtime, Flag>("General_No_Realtime"),
    Key<&Settings::generalSizeSoftMask, double>("General_Size_SoftMask", {0.0, 1.0}),
    Key<&Settings::generalKeepSetting, Flag>("General_Keep_Setting"),
    Key<&Settings::generalLargePrescan, int32_t>("General_Large_Prescan", {1, 1}),
};
// Rows with kElseKept leave a stray number stored, and UsableNumber limits it at the time of use:
// an Auto_Threshold_White of 120 survives the repair but is calculated with as 100.
// Auto_MidKep_Fixed_Val has no such mark, so there the repair overwrites 120 with 100. A Flag row
// can carry a range wider than 0 to 1, as Auto_AutoFrame_Inset does with 0 to 80.
constexpr PrefKey<Settings> kAutoKeys[] = {
    Key<&Settings::autoUseLevelThrWhite, Flag>("Auto_Use_Level_Thr_White"),
    Key<&Settings::autoUseLevelThrBlack, Flag>("Auto_Use_Level_Thr_Black"),
    Key<&Settings::autoThresholdWhite, int8_t>("Auto_Threshold_White", {0, 100, kElseKept}),
    Key<&Settings::autoThresholdBlack, int8_t>("Auto_Threshold_Black", {0, 100, kElseKept}),
    Key<&Settings::autoThresholdWhiteDC, int8_t>("Auto_Threshold_White_DC", {0, 100, kElseKept}),
    Key<&Settings::autoThresholdBlackDC, int8_t>("Auto_Threshold_Black_DC", {0, 100, kElseKept}),
    Key<&Settings::autoLight, int16_t>("Auto_Light", {0, 50, kElseKept}),
    Key<&Settings::autoShadow, int16_t>("Auto_Shadow", {0, 50, kElseKept}),
    Key<&Settings::autoHighlightOffset, int16_t>("Auto_Highlight_Offset"),
    Key<&Settings::autoShadowOffset, int16_t>("Auto_Shadow_Offset"),
    Key<&Settings::autoNoColourCaseRemove, Flag>("Auto_No_ColourCase_Remove"),
    Key<&Settings::autoColourCaseRemove, Flag>("Auto_ColourCase_Remove", {0, 100, kElseKept}),
    Key<&Settings::autoAutoFrameInset, Flag>("Auto_AutoFrame_Inset", {0, 80, kElseKept}),
    Key<&Settings::autoMiddleFactorLight, float>("Auto_MiddleFactor_Light"),
    Key<&Settings::autoMiddleFactorShadow, float>("Auto_MiddleFactor_Shadow"),
    Key<&Settings::autoContrast, Flag>("Auto_Contrast"),
    Key<&Settings::autoWithADF, Flag>("Auto_With_ADF"),
    Key<&Settings::autoFrameWithADF, Flag>("AutoFrame_With_ADF"),
    Key<&Settings::autoUseACR, Flag>("Auto_Use_ACR"),
    Key<&Settings::autoMidKepFixedUse, Flag>("Auto_MidKep_Fixed_Use"),
    Key<&Settings::autoMidKepFixedVal, Flag>("Auto_MidKep_Fixed_Val", {0, 100}),
    Key<&Settings::autoContrastTransp, Flag>("Auto_Contrast_Transp"),
    Key<&Settings::autoFilterPreviewMoire, Flag>("Auto_Filter_Preview_Moire"),
    Key<&Settings::autoLampOffActive, Flag>("Auto_Lamp_Off_Active"),
    Key<&Settings::autoLampOffMin, Flag>("Auto_Lamp_Off_Min"),
    Key<&Settings::specialNegAutoHighlight, float>("Special_NegAuto_Highlight"),
};
// An iPLX offset of 60 goes back to its default and not to 50, while an Internal_RedEye_Mask_Mode
// of 0 moves to the nearest end, 1. Some fields whose names begin with "internal" have their rows
// in kSpecialKeys instead. Reading tries an element against the keys of its own group alone, so a
// row moved to another table no longer matches documents written before.
constexpr PrefKey<Settings> kInternalKeys[] = {
    Key<&Settings::internalNegative, Flag>("Internal_Negative"),
    Key<&Settings::internalNegativeNikon, Flag>("Internal_Negative_Nikon"),
    Key<&Settings::internalKodachrome, Flag>("Internal_Kodachrome"),
    Key<&Settings::internalShowRotate, Flag>("Internal_ShowRotate"),
    Key<&Settings::internalCalibration, Flag>("Internal_Calibration"),
    Key<&Settings::internalUnsharpPrevMonochrome, Flag>("Internal_unsharpPrevMonochrome"),
    Key<&Settings::internalProplock, Flag>("Internal_Proplock"),
    Key<&Settings::internalTarget, int16_t>("Internal_Target"),
    Key<&Settings::internalRange, int16_t>("Internal_Range"),
    Key<&Settings::internalMatrix, int8_t>("Internal_Matrix"),
    Key<&Settings::internalSaturation, int8_t>("Internal_Saturation"),
    Key<&Settings::internalCMTypeUsed, int32_t>("Internal_CM_Type_Used"),
    Key<&Settings::internalCM6Matrix, int8_t>("Internal_CM6Matrix"),
    Key<&Settings::internalCM12Matrix, int16_t>("Internal_CM12Matrix"),
    Key<&Settings::internalFixPipColMod, int32_t>("Internal_fixPipColMod"),
    Key<&Settings::internalShowCM6ETs, Flag>("Internal_Show_CM6ETs"),
    Key<&Settings::internalLock, Flag>("Internal_Lock"),
    Key<&Settings::internalMaxAdfScans, int32_t>("Internal_MaxAdfScans"),
    Key<&Settings::internalCarrierIndex, int16_t>("Internal_CarrierIndex"),
    Key<&Settings::internalDefaultSettingRsrcId, int32_t>("Internal_defaultSettingRsrcId"),
    Key<&Settings::internalSaveOptRsrcId, int32_t>("Internal_saveOptRsrcId"),
    Key<&Settings::internalPreviewOffsetTop, float>("Internal_previewOffsetTop"),
    Key<&Settings::internalPreviewOffsetBot, float>("Internal_previewOffsetBot"),
    Key<&Settings::internalMultiLevelHisto, int16_t>("Internal_multiLevelHisto"),
    Key<&Settings::internalIPLXOffsetX, int16_t>("Internal_iPLX_OffsetX", {-50, 50, kElseDefault}),
    Key<&Settings::internalIPLXOffsetY, int16_t>("Internal_iPLX_OffsetY", {-50, 50, kElseDefault}),
    Key<&Settings::internalCMYKPreviewGMColor, uint32_t>("Internal_CMYK_Preview_GM_Color"),
    Key<&Settings::internalMaskMode, Flag>("Internal_Mask_Mode"),
    Key<&Settings::internalRedEyeMaskMode, Flag>("Internal_RedEye_Mask_Mode", {1, 3}),
    Key<&Settings::internalDSCExpertModeOn, Flag>("Internal_DSC_Expert_Mode_On"),
    Key<&Settings::internalDSCDisplayMode, int32_t>("Internal_DSC_Display_Mode"),
    Key<&Settings::internalAutoSatStrength, int8_t>("Internal_autoSatStrength"),
};
// No row has a range, so the repair passes over this group and GetRangeOfField answers 0 to 0 for
// its fields. UsableNumber would turn an exposureFactor of 1.5 into 0; a field needs a range in
// its row before it can be used that way.
constexpr PrefKey<Settings> kExposureKeys[] = {
    Key<&Settings::exposureFactor, float>("Exposure_Factor"),
    Key<&Settings::exposureRed, uint16_t>("Exposure_Red"),
    Key<&Settings::exposureGreen, uint16_t>("Exposure_Green"),
    Key<&Settings::exposureBlue, uint16_t>("Exposure_Blue"),
    Key<&Settings::exposureCalibrated, Flag>("Exposure_Calibrated"),
    Key<&Settings::exposureLastPrescanFactor, float>("Exposure_Last_Prescan_Factor"),
    Key<&Settings::exposureKodakDCSExposure, int16_t>("Exposure_KodakDCS_Exposure"),
    Key<&Settings::exposureKodakDCSLightSrc, int16_t>("Exposure_KodakDCS_LightSrc"),
    Key<&Settings::exposureKodakDCSLook, int16_t>("Exposure_KodakDCS_Look"),
};
// A number is cast to the form of its row before it is written, so the form must hold whatever the
// field can. With int16_t, as for SaveFile_Save_FileExt_ID, a field holding 40000 would be written
// as -25536.
constexpr PrefKey<Settings> kSaveFileKeys[] = {
    Key<&Settings::saveFileFromAlbum, Flag>("SaveFile_From_Album"),
    Key<&Settings::saveFileToAlbum, Flag>("SaveFile_To_Album"),
    Key<&Settings::saveFileBatch, Flag>("SaveFile_Batch"),
    Key<&Settings::saveFileToFile, Flag>("SaveFile_To_File"),
    Key<&Settings::saveFileFileFormat, int32_t>("SaveFile_FileFormat"),
    Key<&Settings::saveFileResetFileExtID, Flag>("SaveFile_Reset_FileExt_ID"),
    Key<&Settings::saveFileSaveFileExtID, int16_t>("SaveFile_Save_FileExt_ID"),
    Key<&Settings::saveFileDoPadding, Flag>("SaveFile_Do_Padding"),
    Key<&Settings::saveFileIgnoreFrameNames, Flag>("SaveFile_Ignore_Frame_Names"),
    Key<&Settings::saveFileBatchSaved, Flag>("SaveFile_Batch_Saved"),
    Key<&Settings::saveFileToFileSaved, Flag>("SaveFile_ToFile_Saved"),
};
// AutoIT8Calib and CustomICCNameInIT8Calib lack the prefix of the other names, yet they belong to
// this group in the document. Under Opt_Auto they would be skipped.
constexpr PrefKey<Settings> kDontWarnKeys[] = {
    Key<&Settings::dontWarnSyncWithHost, Flag>("DontWarn_Sync_With_Host"),
    Key<&Settings::dontWarnNoRedEye, Flag>("DontWarn_No_Red_Eye"),
    Key<&Settings::dontWarnMultiScan, Flag>("DontWarn_MultiScan"),
    Key<&Settings::dontWarnMultiExposureSS120, Flag>("DontWarn_MultiExposureSS120"),
    Key<&Settings::dontWarnAutoOverview, Flag>("DontWarn_Auto_Overview"),
    Key<&Settings::dontWarnConfirmPrint, Flag>("DontWarn_Confirm_Print"),
    Key<&Settings::dontWarnNoLeafrow, Flag>("DontWarn_No_Leafrow"),
    Key<&Settings::dontWarnOvrwrSetForBasic, Flag>("DontWarn_OvrwrSet_ForBasic"),
    Key<&Settings::autoIT8Calib, Flag>("AutoIT8Calib"),
    Key<&Settings::customICCNameInIT8Calib, Flag>("CustomICCNameInIT8Calib"),
    Key<&Settings::dontWarnUntestMultExpos, Flag>("DontWarn_UntestMultExpos"),
};
// A Text element without a value leaves the field as it was, so a text that was emptied before
// saving doesn't empty the field on reading; readPreferences makes an exception for
// cmsProfileInternal. A CMS_Rendering_Intent of 7 returns to the default, not to 3. The bounds
// kRgbOutput and kProofOutput have to enclose all usable outputs, since the repair resets what
// lies outside.
constexpr PrefKey<Settings> kCMSKeys[] = {
    Key<&Settings::cmsProfileScanR, Text>("CMS_Profile_Scan_R"),
    Key<&Settings::cmsProfileScanT, Text>("CMS_Profile_Scan_T"),
    Key<&Settings::cmsProfileKodachrome, Text>("CMS_Profile_Kodachrome"),
    Key<&Settings::cmsProfileInternal, Text>("CMS_Profile_Internal"),
    Key<&Settings::cmsProfileGrey, Text>("CMS_Profile_Grey"),
    Key<&Settings::cmsProfilePrinter, Text>("CMS_Profile_Printer"),
    Key<&Settings::cmsRenderingIntent, uint32_t>("CMS_Rendering_Intent", {0, 3, kElseDefault}),
    Key<&Settings::cmsEmbedProfile, Flag>("CMS_Embed_Profile"),
    Key<&Settings::cmsPlugPlayCMYK, Text>("CMS_Plug_Play_CMYK"),
    Key<&Settings::cmsInputToInternal, int16_t>("CMS_Input_to_Internal"),
    Key<&Settings::cmsInternalToMonitor, int8_t>("CMS_Internal_to_Monitor"),
    Key<&Settings::cmsInternalToOutput, int16_t>("CMS_Internal_to_Output",
                                                 {kRgbOutput, kProofOutput, kElseDefault}),
    Key<&Settings::cmsHueshade, Flag>("CMS_Hueshade"),
    Key<&Settings::cmsCMYKTab, Text>("CMS_CMYK_Tab"),
    Key<&Settings::cmsLastCalibReflective, Text>("CMS_Last_Calib_Reflective"),
    Key<&Settings::cmsLastCalibTransperancy, Text>("CMS_Last_Calib_Transperancy"),
    Key<&Settings::cmsScannerCalibForKelvo, Flag>("CMS_Scanner_Calib_For_Kelvo"),
    Key<&Settings::cmsIndividualProfile, Text>("CMS_Individual_Profile"),
};
// Special_Max_CacheSize moves to the nearest end, so 0 becomes 1 and 800000 becomes 500000.
// Special_FS_Preview_Type allows just 2 and 3 and takes its default for the rest. The two iPLX
// gammas reach lower than kGammas: 0.2 is kept here but would be raised to 0.4 there.
constexpr PrefKey<Settings> kSpecialKeys[] = {
    Key<&Settings::specialHalfToning, Flag>("Special_Half_Toning"),
    Key<&Settings::specialColourFilter, Flag>("Special_Colour_Filter", {0, 3, kElseDefault}),
    Key<&Settings::specialAperture, int32_t>("Special_Aperture"),
    Key<&Settings::specialFastPrescan, Flag>("Special_Fast_Prescan"),
    Key<&Settings::specialFastScan, Flag>("Special_Fast_Scan"),
    Key<&Settings::specialPrescanMonochrome, Flag>("Special_Prescan_Monochrome"),
    Key<&Settings::specialSuperfineScan, Flag>("Special_Superfine_Scan"),
    Key<&Settings::specialFastFireWire, Flag>("Special_Fast_FireWire"),
    Key<&Settings::specialLimitGammaslope, Flag>("Special_Limit_Gammaslope"),
    Key<&Settings::specialFSPreviewType, int32_t>("Special_FS_Preview_Type", {2, 3, kElseDefault}),
    Key<&Settings::specialFastADFScan, Flag>("Special_Fast_ADF_Scan"),
    Key<&Settings::specialAutoOnADF, Flag>("Special_Auto_On_ADF"),
    Key<&Settings::specialIgnoreFocusErr, Flag>("Special_Ignore_Focus_Err"),
    Key<&Settings::specialAFPrescanOff, Flag>("Special_AF_Prescan_Off"),
    Key<&Settings::specialLampLighnessMain, int16_t>("Special_Lamp_Lighness_Main"),
    Key<&Settings::specialLampLighnessRed, int16_t>("Special_Lamp_Lighness_Red"),
    Key<&Settings::specialLampLighnessGreen, int16_t>("Special_Lamp_Lighness_Green"),
    Key<&Settings::specialLampLighnessBlue, int16_t>("Special_Lamp_Lighness_Blue"),
    Key<&Settings::specialTovekGainCali, Text>("Special_Tovek_Gain_Cali"),
    Key<&Settings::specialAlbumFolder, Text>("Special_Album_Folder"),
    Key<&Settings::specialMaxCacheSize, int32_t>("Special_Max_CacheSize", {1, 500000}),
    Key<&Settings::specialUseHiReQQ, Flag>("Special_Use_HiReQQ"),
    Key<&Settings::specialIsNotFirstLaunch, Flag>("Special_isNotFirstLaunch"),
    Key<&Settings::specialDetectOrientation, Flag>("Special_Detect_Orientation"),
    Key<&Settings::specialLandscapeBatchID, int32_t>("Special_Landscape_BatchID"),
    Key<&Settings::specialPortraitBatchID, int32_t>("Special_Portrait_BatchID"),
    Key<&Settings::specialIPLXIRGammaPositive, double>("Special_iPLX_IR_GammaPositive", {0.1, 3.0}),
    Key<&Settings::specialIPLXIRGammaNegative, double>("Special_iPLX_IR_GammaNegative", {0.1, 3.0}),
    Key<&Settings::specialPreferredProfileKindMismatch, int32_t>(
        "Special_preferredProfileKind_mismatch"),
    Key<&Settings::specialPreferredProfileKindMissing, int32_t>(
        "Special_preferredProfileKind_missing"),
    Key<&Settings::specialPreferredProfilePath, Text>("Special_preferredProfile_path"),
    Key<&Settings::specialCmPoliciesAskMissing, Flag>("Special_cmPolicies_askMissing"),
    Key<&Settings::specialCmPoliciesAskMismatch, Flag>("Special_cmPolicies_askMismatch"),
    Key<&Settings::internalFilmStripOffset, double>("Internal_FilmStripOffset"),
    Key<&Settings::internalIsInQMSVCMode, Flag>("Internal_IsInQMSVCMode"),
    Key<&Settings::internalHolderType, int16_t>("Internal_holderType"),
    Key<&Settings::internalFrameColor, uint32_t>("Internal_frameColor"),
    Key<&Settings::internalFindFrameInset, int16_t>("Internal_findFrameInset",
                                                    {-20, 20, kElseKept}),
};

// The span lets tables of different lengths stand in one array. It doesn't own the keys, so they
// must be constants that live as long as the program.
struct PrefGroup {
    std::string_view name;
    std::span<const PrefKey<Settings>> keys;
};
// A table of keys takes effect through its entry here; without one its fields are neither written,
// read nor repaired. The order is that of the written groups and makes no difference to reading.
// If a field had ranges in two groups, GetRangeOfField would answer the one of the earlier group.
constexpr PrefGroup kGroups[] = {
    {"Opt_General", kGeneralKeys},   {"Opt_Auto", kAutoKeys},
    {"Opt_Internal", kInternalKeys}, {"Opt_Exposure", kExposureKeys},
    {"Opt_SaveFile", kSaveFileKeys}, {"Opt_DontWarn", kDontWarnKeys},
    {"Opt_CMS", kCMSKeys},           {"Opt_Special", kSpecialKeys},
};

// Reading compares the root's name with this one to tell a preference document from others, so a
// change would shut out all documents written before.
constexpr std::string_view kRootName = "Preferences";
constexpr std::string_view kOptionsName = "Prefs_Options";

}  // namespace

// Stops at the first result other than Done and passes it on. By then the former tree is gone and
// the groups written so far remain in the document, so the caller must check the result before
// using the tree.
PrefResult writePreferences(PrefDocument& document, const GeneralSettings& settings) {
    document.root = PrefNode(kRootName);
    addPrefChild(document.root, kOptionsName);
    // Last() means the child added most recently, so it is taken before anything else can go into
    // the root.
    PrefNode& options = document.root.Last();
    for (const PrefGroup& group : kGroups) {
        PrefResult result = addPrefChild(options, group.name);
        // The fields are written only once their group element exists; otherwise options.Last()
        // could still be the group before, which would receive the wrong elements.
        if (result == PrefResult::Done) {
            result = WritePrefRecord(group.keys, settings, options.Last());
        }
        if (result != PrefResult::Done) return result;
    }
    return PrefResult::Done;
}

// Elements of unknown groups and unknown names are skipped, and a number that can't be read leaves
// its field alone. Where a single value occurs more than once, even in repeated groups, the last
// one wins. Numbers outside their range get in as they are.
void readPreferences(const PrefDocument& document, GeneralSettings& settings) {
    // This has to come before the profile is cleared below, or a document of another kind would
    // still empty cmsProfileInternal.
    if (document.root.Name() != kRootName) return;
    // Empty texts aren't read, but whoever chose no working profile keeps none.
    if (document.IsWhole()) StoreText(settings.cmsProfileInternal, "");
    // Counts the elements of array keys, to find the index for the next one. If a group stands
    // there twice, with two elements of an array in the first and one in the second, they fill
    // indexes 0, 1 and 2; counting anew for each group would overwrite index 0. The map's names
    // are views of those in the constant tables, so they outlast it.
    PrefKeyCounts counts;  // for the whole document, in which groups may repeat
    for (const PrefNode& options : document.root.Children()) {
        if (options.Name() != kOptionsName) continue;
        for (const PrefNode& parent : options.Children()) {
            // For an array the search gives a plain pointer, which equals the end of kGroups when
            // no group has that name.
            const auto* group = std::ranges::find(kGroups, parent.Name(), &PrefGroup::name);
            if (group == std::end(kGroups)) continue;
            for (const PrefNode& node : parent.Children()) {
                ReadPrefElement(group->keys, node, settings, counts);
            }
        }
    }
}

// Recognises a field by its address inside gGeneralSettings, so the address of the same field in
// another record finds nothing. UsableNumber can still serve any record, because it passes a
// member pointer that GetSettingRange applies to the global one.
PrefRange GetRangeOfField(const void* field) {
    for (const PrefGroup& group : kGroups) {
        for (const PrefKey<Settings>& key : group.keys) {
            // Rows without a range have no field function, so that is tested before the call.
            if (key.field && key.field(gGeneralSettings) == field) return key.range;
        }
    }
    // The empty range runs from 0 to 0 and is also the answer for an unknown address. Clamping
    // with it gives 0 for any number.
    return {};
}

// Each row decides what becomes of a stray number: a General_Q_Factor of 3.2 becomes 2.5, a
// General_Preview_Light of 9 takes the value of a newly made GeneralSettings, and an Auto_Light of
// 70 stays. That default isn't checked against the range, so it has to lie within it.
void RepairSettingRanges(GeneralSettings& settings) {
    for (const PrefGroup& group : kGroups) RepairPrefRecord(group.keys, settings);
}

}  // namespace qm
