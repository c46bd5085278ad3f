#include "windows/kit/presets/preset_files.h"

#include "engine/base/files/app_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/settings/session_stores.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
namespace {

constexpr int kNotSaved = 60370, kNoPresetFile = 60371, kOwnFile = 60372;
constexpr int kChooseTitle = 409, kFilterName = 405, kFilterPattern = 406, kAllFiles = 60333;

}  // namespace

std::optional<int32_t> SavePreset(HWND owner, ResourceFile& store, const NewPreset& preset) {
    const auto name = PromptForName(owner, preset.name, preset.promptId);
    if (!name) return std::nullopt;
    if (FindResourceByName(store, preset.type, *name) && !ConfirmReplacing(owner, *name)) {
        return std::nullopt;
    }
    const auto id = SaveNamedResource(store, preset.type, preset.data, *name);
    if (!id) ShowError(TextWithWriteObstacle(kNotSaved, store.Path()));
    return id;
}

ResourceFile ChoosePresetStore(HWND owner) {
    FileDialog dialog{.owner = owner,
                      .title = LoadString(kChooseTitle),
                      .folder = CreatePrefsFolder().value_or(""),
                      .filters = {{LoadString(kFilterName), LoadString(kFilterPattern)},
                                  // The stores of film profiles have no extension.
                                  {LoadString(kAllFiles), "*"}}};
    const std::vector<std::string> chosen = ChooseFiles(dialog);
    ResourceFile store;
    if (chosen.empty()) return store;
    if (AreSameFile(chosen[0], gPreferenceFile.Path()) ||
        AreSameFile(chosen[0], gSessionFile.Path())) {
        ShowError(owner, kOwnFile);
    } else if (!store.OpenReadOnly(chosen[0]) || !store.IsSound()) {
        store.Close();
        ShowNotOpened(kNoPresetFile, chosen[0]);
    }
    return store;
}

}  // namespace qm
