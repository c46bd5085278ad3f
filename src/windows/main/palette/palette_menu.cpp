#include "windows/main/palette/palette_menu.h"

#include <string>
#include <vector>

#include "engine/base/session_value.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/embed_profile.h"
#include "engine/color/working_space.h"
#include "engine/preview/preview.h"
#include "engine/session/chosen_files.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/commands.h"
#include "windows/main/main_busy.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/palette/palette.h"

namespace qm {
namespace {

// Commands of the menu, of which each list has one for each entry.
constexpr int kFirstPicture = 10000, kFirstSpace = 10100;

void AddPictures(PopupMenu& menu, const std::vector<SourceListEntry>& pictures) {
    const std::vector<std::string> names = ListSourceNames();
    for (size_t i = 0; i < pictures.size(); ++i) {
        const bool isCurrent = gSourceList.Current() == &gSourceList.entries[i];
        menu.Add(kFirstPicture + static_cast<int>(i), names[i], {.isChecked = isCurrent});
    }
}

// The colours of the output; those that can't be had now are grey.
void AddOutputSpaces(PopupMenu& menu) {
    constexpr int kRgbText = 814, kProfileText = 815, kLabText = 817;
    const auto transforms = CurrentColorTransforms();
    const bool takesAll = !IsHostPicturePublisher();
    const bool hasProfile = takesAll && transforms && transforms->workingToOutput;
    if (gGeneralSettings.cmsInternalToOutput == kProfileOutput && !hasProfile)
        SetOutputColors(WritableGeneralSettings(), kRgbOutput);
    const auto add = [&](int space, int text, bool isOffered) {
        const bool isChosen = gGeneralSettings.cmsInternalToOutput == space;
        menu.Add(kFirstSpace + space, text, {.isEnabled = isOffered, .isChecked = isChosen});
    };
    add(kRgbOutput, kRgbText, true);
    add(kProfileOutput, kProfileText, hasProfile);
    add(kLabOutput, kLabText, takesAll);
}

void ChooseOutputSpace(int space) {
    SetOutputColors(WritableGeneralSettings(), static_cast<uint16_t>(space));
    if (space == kLabOutput) LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    if (HasPreview()) RefreshPreviewFromStore();
    TheSessionView().SettingsChanged();
    // Those of a job's entry aren't the person's.
    if (IsSessionLent()) return;
    ForgetChosenFiles(ChosenFiles::kOutputColors);
    SaveGeneralPreferences(HostPreferenceContext());
}

}  // namespace

bool AsksForPaletteMenu(const MouseInput& mouse) {
    return mouse.isRightButton && mouse.kind == MouseInput::Release &&
           GetWindowType(mouse.control) != WindowType::Edit;
}

void ShowPalettePopupMenu(HWND window) {
    constexpr int kMaximiseText = 1022;
    const POINT cursor = GetCursorPos();
    std::vector<SourceListEntry> pictures;
    // An entry of a job has its own one.
    if (!IsEditingJobEntry()) pictures = gSourceList.entries;
    PopupMenu menu;
    AddPictures(menu, pictures);
    if (IsPointInItem(GetControlPalette(), kProcessCommand, cursor)) {
        if (!pictures.empty()) menu.AddLine();
        AddOutputSpaces(menu);
    }
    if (IsPointInItem(GetMainWindow(), kPreviewItem, cursor)) {
        if (!pictures.empty()) menu.AddLine();
        menu.Add(kMaximisePreviewCommand, kMaximiseText);
    }
    const int chosen = menu.Choose(window, cursor);
    if (chosen == 0 || MainBusyState() != MainBusy::kIdle) return;
    FlushPendingFieldCorrection();
    if (chosen == kMaximisePreviewCommand) {
        RunCommand(chosen);
    } else if (chosen >= kFirstSpace) {
        ChooseOutputSpace(chosen - kFirstSpace);
    } else {
        const auto picture = static_cast<size_t>(chosen - kFirstPicture);
        if (gSourceList.Current() != &gSourceList.entries[picture])
            SwitchMode({.path = GetRecentImagePath(pictures[picture].index)});
    }
}

}  // namespace qm
