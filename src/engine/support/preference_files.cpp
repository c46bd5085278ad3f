#include "engine/support/preference_files.h"

#include <filesystem>
#include <functional>
#include <set>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/picture_record.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/layout/layout_records.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/option_sets.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/resource_content.h"
#include "engine/settings/session_stores.h"
#include "engine/source/source_list.h"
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

// Removes all other records.
void KeepRecords(ResourceContent& store, const std::function<bool(const ResourceEntry&)>& isKept) {
    for (const ResourceEntry& record : store.Slots()) {
        if (record.data && !isKept(record)) store.Remove(record.type, record.id);
    }
}

// What the frames of other pictures, jobs and hot folders go on naming stays. Something else would
// take its name or number. The pages of the page layout are work, too.
bool KeepUsedPreferences() {
    const RecordsInUse settings = FindRecordsInUse(&Use::settingsSet);
    const RecordsInUse options = FindRecordsInUse(&Use::optionSet);
    // One step: on a full disk, or when the program ends meanwhile, nobody may lose a mask.
    ResourceBatch batch(gPreferenceFile);
    for (const FourCharCode type : {kSettingsSetType, kOptionSetType})
        RememberNumber(gPreferenceFile, type, NextResourceIdFrom(gPreferenceFile, type, 0) - 1);
    const bool isKept = KeepRecentImages([&] {
        KeepRecords(*batch.Content(), [&](const ResourceEntry& record) {
            return record.type == kMaskType || record.type == kMotiveType ||
                   record.type == kGivenNumberType || record.type == kLayoutType ||
                   ((record.type == kSettingsSetType || record.type == kPictureOfSetType) &&
                    settings.Contains(record.id)) ||
                   (record.type == kOptionSetType && options.Contains(record.id));
        });
        return true;
    });
    return isKept && batch.Commit();
}

// Jobs need what was drawn on the picture, without its frames.
bool KeepRetouchingOfJobs() {
    std::set<int32_t> cloned;
    std::set<std::string> redEyes;
    const std::string unreadable = VisitUses(kSavedJobs, [&](const Use& use) {
        cloned.insert(use.frame->cloningRecordId);
        redEyes.insert(LoadText(use.frame->redEyeName));
    });
    ResourceBatch batch(gSessionFile);
    const PictureIdentity picture = LoadPictureIdentity(gSessionFile);
    KeepRecords(*batch.Content(), [&](const ResourceEntry& record) {
        return (record.type == kCloningType &&
                (!unreadable.empty() || cloned.contains(record.id))) ||
               (record.type == kRedEyeType &&
                (!unreadable.empty() || redEyes.contains(record.name)));
    });
    return StorePictureIdentity(gSessionFile, picture) && batch.Commit();
}

bool DeleteDocument(const ResourceFile& store) {
    std::error_code error;
    std::filesystem::remove(makePreferenceFileName(store, "DFLT"), error);
    return !error;
}

}  // namespace

bool DeletePreferenceFiles() {
    if (!gPreferenceFile.IsStored() || !KeepUsedPreferences()) return false;
    bool isDone = DeleteDocument(gPreferenceFile);
    if (gSessionFile.IsStored()) isDone &= KeepRetouchingOfJobs() && DeleteDocument(gSessionFile);
    LoadGeneralPreferences(HostPreferenceContext());
    return isDone;
}

bool CopyPreferenceFiles(const std::string& folder) {
    bool isDone = true;
    for (const std::string& file : ListPreferenceFiles()) {
        if (!IsMissing(file))
            isDone &= CopyFileReportingProgress(file, folder + ExtractPathFileName(file), {});
    }
    return isDone;
}

}  // namespace qm
