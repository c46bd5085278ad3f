#include "engine/session/session_settings.h"

#include "engine/base/error_log.h"
#include "engine/color/color_transform_set.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/frame_upgrade.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/frames/stored_work.h"
#include "engine/frames/view_records.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/selective/color_presets.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/picture_choices.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/session_view.h"

namespace qm {
namespace {

// Brings both stores to what this version expects, before anything is read from them.
void PrepareStores() {
    constexpr int32_t kStoreVersion = 66205;
    const bool isPrepared = !gPreferenceFile.IsOpen() ||
                            (InstallColorPresets(gPreferenceFile) && InstallBuiltInFilmProfiles() &&
                             MoveDeviceRecords(gSessionFile, gPreferenceFile) &&
                             (ReadVersionNumber(gPreferenceFile) == kStoreVersion ||
                              WriteVersionNumber(gPreferenceFile, kStoreVersion)));
    const bool isConverted = ConvertOldRecords(gPreferenceFile, gSessionFile, gGeneralSettings,
                                               gFrameSource.hasInfrared);
    if (!isPrepared) GetErrorLog().WriteErrorLog("SessionSettings PrepareStores failed");
    if (!isConverted) GetErrorLog().WriteErrorLog("SessionSettings ConvertOldRecords failed");
}

}  // namespace

void InitSessionSettings(const PreferenceContext& context, const FrameSettings* source) {
    WritableToolPreferences() = {};
    LoadGeneralPreferences(context);
    UseChoicesOfPicture(gSessionFile);
    SetupColorTransforms();
    PrepareStores();
    LoadScannerFamily(gFrameSource.filmFamilyCode);

    const PreviewGeometry& image = gFrameSource.preview;
    FrameSettings& whole = WritableWholeImageFrame();
    whole = {};
    InitFrameSettings(whole, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    LoadCameraDevelopValues(whole);
    LoadCameraDevelopPreset();
    FrameSettings& newFrame = WritableDefaultFrameSettings();
    if (source) {
        newFrame = *source;
        ResetFrameRect(newFrame, image.imageWidth, image.imageHeight);
    } else {
        newFrame = {};
        LoadDefaultFrameSettings(newFrame);
    }
    FitStoredFrames(gSessionFile, DescribeFramedPicture());
    LoadFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind), gDefaultFrameSettings,
                  gFrameSource, gGeneralSettings.saveFileToFile);
    KeepStoredFilmBases();
    SelectTonesOfCurrentFrame();
    ForgetFrameSnapshots();
    TheSessionView().SettingsChanged();
    TheSessionView().FrameListChanged();
}

bool SaveSessionSettings(const OriginalKind& next, const PreferenceContext& context) {
    {
        ResourceBatch preferences(gPreferenceFile);
        ResourceBatch session(gSessionFile);
        if (!SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind)) ||
            !SaveGeneralPreferences(context) || !SaveDialogPositions(gPreferenceFile) ||
            !SaveTransparencyFlag(gSessionFile, next.transparent) ||
            !SaveUseOption(gSessionFile, next) || !KeepChoicesOfPicture(gSessionFile) ||
            !preferences.Commit() || !session.Commit()) {
            return false;
        }
    }
    SetOriginalKind(next);
    InitSessionSettings(context);
    RefreshPreviewFromStore();
    return true;
}

bool LoadDefaultFrameSettings(FrameSettings& frame) {
    const FrameSource& source = gFrameSource;
    const int32_t set = gGeneralSettings.internalDefaultSettingRsrcId;
    if (set != 0 && LoadSettingsSet(gPreferenceFile, set, frame, GeometryFrom::kSet, source)) {
        ResetFrameRect(frame, source.preview.imageWidth, source.preview.imageHeight);
    } else {
        InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, source);
    }
    return LoadCameraDevelopValues(frame);
}

}  // namespace qm
