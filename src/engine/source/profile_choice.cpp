#include "engine/source/profile_choice.h"

#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/profile_origins.h"
#include "engine/source/source_list.h"

namespace qm {
namespace {

std::optional<ProfileAnswer> LoadKeptAnswer() {
    ResourceFile store;
    const bool isThere = store.OpenReadOnly(GetStorePath(GetCurrentDeviceName()));
    return isThere ? LoadProfileAnswer(store) : std::nullopt;
}

}  // namespace

bool IsBorrowedSession() {
    const auto isCopy = [](const ResourceFile& store) {
        return store.IsOpen() && !store.IsStored();
    };
    return isCopy(gPreferenceFile) || isCopy(gSessionFile);
}

void KeepProfileAnswer(const std::optional<ProfileAnswer>& answer) {
    if (IsBorrowedSession()) return;
    const std::string path = GetStorePath(GetCurrentDeviceName());
    ResourceFile store = gSessionFile.Path() == path ? gSessionFile : ResourceFile();
    if (store.IsOpen() || store.Open(path)) StoreProfileAnswer(store, answer);
}

ProfileChoice::ProfileChoice()
    : m_assignment(gCurrentImage.profile),
      m_answer(LoadKeptAnswer()),
      m_origins(ReadProfileOrigins()) {}

bool ProfileChoice::IsPresent() const {
    return gCurrentImage.profile.transform == m_assignment.transform;
}

void ProfileChoice::BringBack() const {
    WritableCurrentImage().profile = m_assignment;
    UseAssignedProfile();
    if (m_answer != LoadKeptAnswer()) KeepProfileAnswer(m_answer);
    BringBackProfileOrigins(m_origins);
    WriteCurrentImageXml();
}

}  // namespace qm
