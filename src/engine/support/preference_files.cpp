#include "engine/support/preference_files.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <iterator>
#include <set>
#include <vector>

#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/option_sets.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/resource_content.h"
#include "engine/settings/session_stores.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "engine/tone/motive_presets.h"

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

using Records = std::vector<ResourceEntry>;

Records TakeRecords(const ResourceFile& store,
                    const std::function<bool(const ResourceEntry&)>& isTaken) {
    Records records;
    if (!store.IsOpen()) return records;
    std::ranges::copy_if(
        store.Content()->Slots(), std::back_inserter(records),
        [&](const ResourceEntry& record) { return record.data && isTaken(record); });
    return records;
}

bool PutRecords(const Records& records, ResourceFile& store) {
    ResourceBatch batch(store);
    for (const ResourceEntry& record : records) {
        if (!AddResource(store, record.type, record.id, *record.data, record.name)) return false;
    }
    return batch.Commit();
}

// What the frames of other pictures, jobs and hot folders go on naming. Something else would take
// its name or number.
Records TakeUsedPreferences() {
    const RecordsInUse settings = FindRecordsInUse(&Use::settingsSet);
    const RecordsInUse options = FindRecordsInUse(&Use::optionSet);
    for (const FourCharCode type : {kSettingsSetType, kOptionSetType})
        RememberNumber(gPreferenceFile, type, NextResourceIdFrom(gPreferenceFile, type, 0) - 1);
    return TakeRecords(gPreferenceFile, [&](const ResourceEntry& record) {
        return record.type == kMaskType || record.type == kMotiveType ||
               record.type == kGivenNumberType ||
               (record.type == kSettingsSetType && settings.Contains(record.id)) ||
               (record.type == kOptionSetType && options.Contains(record.id));
    });
}

// Jobs need what was drawn on the picture, without its frames.
Records TakeRetouchingOfJobs() {
    std::set<int32_t> cloned;
    std::set<std::string> redEyes;
    const std::string unreadable = VisitUses(kSavedJobs, [&](const Use& use) {
        cloned.insert(use.frame->cloningRecordId);
        redEyes.insert(LoadText(use.frame->redEyeName));
    });
    return TakeRecords(gSessionFile, [&](const ResourceEntry& record) {
        return (record.type == kCloningType &&
                (!unreadable.empty() || cloned.contains(record.id))) ||
               (record.type == kRedEyeType &&
                (!unreadable.empty() || redEyes.contains(record.name)));
    });
}

}  // namespace

bool DeletePreferenceFiles() {
    if (!gPreferenceFile.IsStored()) return false;
    const std::vector<std::string> files = ListPreferenceFiles();
    const bool hasSession = gSessionFile.IsOpen();
    const Records preferences = TakeUsedPreferences(), retouching = TakeRetouchingOfJobs();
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
    isDone &= PutRecords(preferences, gPreferenceFile);
    if (hasSession) isDone &= OpenPictureStore() && PutRecords(retouching, gSessionFile);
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
