/*
 * Fills the global settings of a session from the preference and session stores, and writes them
 * back before the session goes on with another original. Loading runs from general to particular:
 * preferences, default frame, frame list, then what depends on the current frame. Saving ends by
 * loading everything again for the new original.
 */
#include "settings/session_settings.h"

#include "color/color_transform_set.h"
#include "frames/frame_defaults.h"
#include "frames/frame_geometry.h"
#include "frames/frame_list.h"
#include "frames/frame_snapshots.h"
#include "frames/frame_upgrade.h"
#include "frames/session_frames.h"
#include "pipeline/preview.h"
#include "pipeline/session_view.h"
#include "raw/develop_presets.h"
#include "settings/session_records.h"
#include "settings/session_stores.h"
#include "settings/view_records.h"
#include "support/error_log.h"
#include "tone/master_tone_record.h"

namespace qm {
namespace {

constexpr uint8_t kMasterChannel = 1;
// 2 + 4 + 8, one bit for each colour, apart from the master's bit.
constexpr uint8_t kColorChannels = 14;  // red, green and blue

}  // namespace

void InitSessionSettings(const FrameSettings* source, const PreferenceContext& context) {
    gToolPreferences = {};
    LoadGeneralPreferences(context);
    SetupColorTransforms();
    if (!ConvertOldRecords(gPreferenceFile, gSessionFile, gGeneralSettings,
                           gFrameSource.hasInfrared)) {
        // A failure is only logged; loading goes on with what the stores hold.
        GetErrorLog().WriteErrorLog("SessionSettings ConvertOldRecords failed");
    }

    const PreviewGeometry& image = gFrameSource.preview;
    gWholeImageFrame = {};
    InitFrameSettings(gWholeImageFrame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    LoadCameraDevelopPreset(gWholeImageFrame);
    if (source) {
        // The frame handed in replaces the stored defaults, but its rectangle is set anew for the
        // size of the present image.
        gDefaultFrameSettings = *source;
        ResetFrameRect(gDefaultFrameSettings, image.imageWidth, image.imageHeight);
    } else {
        gDefaultFrameSettings = {};
        LoadDefaultFrameSettings(gDefaultFrameSettings, true, gGeneralSettings, gFrameSource);
    }
    // Needs the default frame, so that must be complete by now.
    LoadFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind), gDefaultFrameSettings,
                  gFrameSource, gGeneralSettings.saveFileToFile);
    gToneChannelMask =
        CurrentFrame().imageKind == kColorImageKind ? kColorChannels : kMasterChannel;
    SaveFrameSnapshot();  // undo doesn't go back to another picture
    TheSessionView().SettingsChanged();
    TheSessionView().FrameListChanged();
}

bool SaveSessionSettings(const OriginalKind& next, const PreferenceContext& context) {
    {
        StoreBatch preferences(gPreferenceFile);
        StoreBatch session(gSessionFile);
        // The list still belongs to the old original, so `gOriginalKind` may change only after
        // this. The first failure ends the chain, and the commits come last, so neither is reached
        // unless all records were saved.
        if (!SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind)) ||
            !SaveGeneralPreferences(context) || !SaveDialogPositions(gPreferenceFile) ||
            !SaveTransparencyFlag(gSessionFile, next.transparent) ||
            !SaveUseOption(gSessionFile, next) || !preferences.Commit() || !session.Commit()) {
            return false;
        }
    }
    // Must precede the loading, which picks the type of the frame list by it. The block above has
    // ended both batches before the stores are read again.
    gOriginalKind = next;
    InitSessionSettings(nullptr, context);
    RefreshPreviewFromStore();
    return true;
}

}  // namespace qm
