#include "engine/source/profile_choice.h"

#include <string>
#include <utility>

#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/profile_origins.h"
#include "engine/source/source_list.h"

namespace qm {
namespace {

// Given in a second run of the program, which writes to no store before its picture is open.
struct WaitingAnswers {
    std::string picture;
    std::vector<ProfileAnswer> answers;
} gWaiting;

}  // namespace

bool IsBorrowedSession() {
    const auto isCopy = [](const ResourceFile& store) {
        return store.IsOpen() && !store.IsStored();
    };
    return isCopy(gPreferenceFile) || isCopy(gSessionFile);
}

std::vector<ProfileAnswer> LoadProfileAnswers() {
    // A picture's store is opened after the picture.
    return LoadProfileAnswers(gSessionFile.IsOpen() ? gSessionFile
                                                    : ReadSessionFile(GetCurrentDeviceName()));
}

void KeepProfileAnswers(const std::vector<ProfileAnswer>& answers) {
    if (gSessionFile.IsOpen()) {
        StoreProfileAnswers(gSessionFile, answers);
    } else if (IsBorrowedSession()) {
        gWaiting = {gCurrentImage.path, answers};
    } else if (ResourceFile store; store.Open(GetStorePath(GetCurrentDeviceName()))) {
        StoreProfileAnswers(store, answers);
    }
}

void KeepWaitingAnswers() {
    const WaitingAnswers waiting = std::exchange(gWaiting, {});
    if (!waiting.answers.empty() && waiting.picture == gCurrentImage.path)
        StoreProfileAnswers(gSessionFile, waiting.answers);
}

ProfileChoice::ProfileChoice()
    : m_assignment(gCurrentImage.profile),
      m_answers(LoadProfileAnswers()),
      m_origins(ReadProfileOrigins()) {}

bool ProfileChoice::IsPresent() const {
    const ImageProfileAssignment& now = gCurrentImage.profile;
    const auto source = [](const ImageProfileAssignment& assignment) {
        return assignment.transform ? assignment.transform->GetSource() : ColorProfile();
    };
    return now.kind == m_assignment.kind && source(now) == source(m_assignment);
}

void ProfileChoice::BringBack() const {
    WritableCurrentImage().profile = m_assignment;
    UseAssignedProfile();
    if (m_answers != LoadProfileAnswers()) KeepProfileAnswers(m_answers);
    BringBackProfileOrigins(m_origins);
    WriteCurrentImageXml();
}

}  // namespace qm
