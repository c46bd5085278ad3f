// The colour profile of the current image as a person has chosen it, with all that is remembered of
// the choice for the next time.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/frames/picture_record.h"
#include "engine/source/image_profile.h"

namespace qm {

// Other runs of the program and edited entries of jobs work with copies of the stores. What is kept
// for the person's next session isn't theirs.
bool IsBorrowedSession();

// What the person has answered for the current image, the latest first. None: they haven't been
// asked.
std::vector<ProfileAnswer> LoadProfileAnswers();
void KeepProfileAnswers(const std::vector<ProfileAnswer>& answers);
// Those that were given before the picture's store was opened.
void KeepWaitingAnswers();

// For whoever may give up another choice.
class ProfileChoice {
 public:
    ProfileChoice();
    bool IsPresent() const;
    void BringBack() const;

 private:
    ImageProfileAssignment m_assignment;
    std::vector<ProfileAnswer> m_answers;
    std::vector<uint8_t> m_origins;
};

}  // namespace qm
