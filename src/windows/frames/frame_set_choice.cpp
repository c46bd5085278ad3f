#include "windows/frames/frame_set_choice.h"

#include <algorithm>

#include "dialogs/general_page.h"
#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_sets.h"
#include "engine/frames/frame_source.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_set_import.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/services.h"
#include "windows/frames/frame_mouse.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/presets/name_prompt.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
using namespace dialogs::general_page;
namespace {

enum Text {
    kImportEntry = 13,
    kDeleteEntry = 415,
    kSaveEntry = 14,
    kNameQuestion = 721,
    kOwnFile = 60372,
    kNotSaved = 61001,
    kImportTitle = 706,
    kFrameSetFiles = 707,
    kNotImported = 61002,
    kDeletesCloning = 61005,
};
constexpr int kFixedEntries = 3;

FourCharCode SetType() { return GetFrameSetType(gOriginalKind); }

std::optional<FrameList> ReadSet(const std::string& name) {
    const auto id = FindResourceByName(gPreferenceFile, SetType(), name);
    const auto frames = id ? ReadFrameSet(gPreferenceFile, SetType(), *id) : std::nullopt;
    if (!frames) return {};
    return AsUsedHere(*frames, ReadPictureOfFrameSet(gPreferenceFile, SetType(), *id));
}

void RefillFrameSets(HWND page) {
    FillFrameSetList(page);
    MatchFrameSet(page);
}

void SaveSet(HWND page) {
    const auto name =
        PromptForName(page, ProposeFrameSetName(gPreferenceFile, SetType()), kNameQuestion);
    if (!name) return;
    const bool exists = FindResourceByName(gPreferenceFile, SetType(), *name).has_value();
    if (exists && !ConfirmReplacing(page, *name)) return;
    if (!SaveFrameSet(gPreferenceFile, SetType(), *name, gFrameList, gFrameSource.picture))
        ShowError(TextWithWriteObstacle(kNotSaved, gPreferenceFile.Path()));
}

void ImportSets(HWND page) {
    FileDialog dialog{.owner = page,
                      .title = LoadString(kImportTitle),
                      .folder = CreatePrefsFolder().value_or("/"),
                      .filters = {{LoadString(kFrameSetFiles), "*.prf"}}};
    const std::vector<std::string> files = ChooseFiles(dialog);
    if (files.empty()) return;
    for (const ResourceFile* const own : {&gSessionFile, &gPreferenceFile}) {
        if (AreSameFile(files[0], own->Path())) return ShowError(kOwnFile);
    }
    if (!ImportFrameSets(gPreferenceFile, SetType(), files[0]))
        ShowNotOpened(kNotImported, files[0]);
}

void ApplyFrameSet(HWND page, const std::string& name) {
    auto frames = ReadSet(name);
    if (!frames) return;
    if (std::ranges::any_of(gFrameList, HasCloning) && !Confirm(kDeletesCloning))
        return MatchFrameSet(page);
    if (frames->size() == 1 && gFrameList.size() == 1) {
        frames->front().hasOwnName = gFrameList.front().hasOwnName;
        frames->front().outputName = gFrameList.front().outputName;
    }
    if (!frames->front().hasOwnName) NameAfterPicture(frames->front(), gFrameSource);
    SaveFrameSnapshot();
    gFrameList = std::move(*frames);
    SelectTonesOfCurrentFrame();
    ShowChangedFrames();
}

}  // namespace

void FillFrameSetList(HWND page) {
    ComboReset(page, kFrameSetList);
    for (const std::string& name : ListFrameSets(gPreferenceFile, SetType())) {
        ComboAddString(page, kFrameSetList, name);
    }
    for (int text : {kImportEntry, kDeleteEntry, kSaveEntry}) {
        ComboAddString(page, kFrameSetList, LoadString(text));
    }
    FitComboDroppedWidth(page, kFrameSetList);
}

void HandleFrameSetChoice(HWND page) {
    const int chosen = ComboGetSelection(page, kFrameSetList);
    const int count = ComboGetCount(page, kFrameSetList);
    if (chosen < 1) return;
    if (chosen <= count - kFixedEntries) {
        return ApplyFrameSet(page, ComboGetItemText(page, kFrameSetList, chosen));
    }
    if (chosen == count) {
        SaveSet(page);
    } else if (chosen == count - 1) {
        RunDeleteResourcesDialog(page, {.store = gPreferenceFile, .type = SetType()});
    } else {
        ImportSets(page);
    }
    RefillFrameSets(page);
}

void MatchFrameSet(HWND page) {
    const FrameList current = AsUsedHere(gFrameList);
    for (const std::string& name : ListFrameSets(gPreferenceFile, SetType())) {
        // Sets hold no development, so none says how a camera raw picture looks.
        if (!gFrameSource.isDeveloped && ReadSet(name) == current) {
            ComboSelectByText(page, kFrameSetList, name);
            return;
        }
    }
    // Frames that aren't stored can be saved.
    ComboSelect(page, kFrameSetList, ComboGetCount(page, kFrameSetList));
}

}  // namespace qm
