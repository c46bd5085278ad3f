#include "engine/support/preference_files.h"

#include <filesystem>
#include <vector>

#include "engine/base/file_names.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/session_stores.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"

namespace qm {
namespace {

// Each store with the document that belongs to it.
std::vector<std::string> ListPreferenceFiles() {
    std::vector<std::string> files;
    for (const ResourceFile* store : {&gPreferenceFile, &gSessionFile}) {
        if (!store->IsOpen()) continue;
        files.push_back(store->Path());
        files.push_back(makePreferenceFileName(*store, "DFLT"));
    }
    return files;
}

}  // namespace

bool DeletePreferenceFiles() {
    if (!gPreferenceFile.IsStored()) return false;
    const std::vector<std::string> files = ListPreferenceFiles();
    const bool hasSession = gSessionFile.IsOpen();
    gSessionFile.Close();
    bool isDone = KeepRecentImages([&files] {
        gPreferenceFile.Close();
        bool areGone = true;
        for (const std::string& file : files) {
            std::error_code error;
            std::filesystem::remove(file, error);
            areGone &= !error;
        }
        return OpenPreferenceFile() && areGone;
    });
    if (hasSession) isDone &= OpenPictureStore();
    LoadGeneralPreferences(HostPreferenceContext());
    return isDone;
}

bool CopyPreferenceFiles(const std::string& folder) {
    bool isDone = true;
    for (const std::string& file : ListPreferenceFiles()) {
        std::error_code error;
        if (!std::filesystem::exists(file, error)) continue;
        std::filesystem::copy_file(file, folder + ExtractPathFileName(file),
                                   std::filesystem::copy_options::overwrite_existing, error);
        isDone &= !error;
    }
    return isDone;
}

}  // namespace qm
