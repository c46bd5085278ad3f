// Lends the person's session to other pictures: jobs, hot folders and printing make finished images
// of files that aren't open, with the same functions as for the one that is.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/bytes/four_char_code.h"
#include "engine/base/session_value.h"
#include "engine/image/image_error.h"
#include "engine/session/picture_choices.h"

namespace qm {

class SessionView;

// While it lives, everything that belongs to the session may be changed: the current image, frames,
// preferences, colours, undo points. At its end all of that is again as the person left it, with
// the preview, and no window has heard of anything. What is written into the store of a borrowed
// picture ends with the loan. Loans may lie inside each other.
//
// Belongs to the thread of the windows. Keep the main window busy meanwhile, so that it neither
// draws nor stores what isn't the person's.
class LentSession {
 public:
    // `kShown`: windows hear of everything, so that a person can work with the other picture. At
    // the end the caller tells them.
    enum Visibility { kHidden, kShown };
    explicit LentSession(Visibility visibility = kHidden);
    ~LentSession();
    LentSession(const LentSession&) = delete;
    LentSession& operator=(const LentSession&) = delete;

    // Makes a file the current image, without a question and without a place in the list of
    // pictures used last. It has one frame, as new pictures get it. Red eyes and cloned areas come
    // from the picture's own store, if it has one. After an error the session is as it was before
    // the call. `isUnattended`: nobody can say whether a scan that has changed is still the picture
    // of its store, so it counts as another one.
    ImageError Open(const std::string& path, bool isUnattended = false);
    // Stores a record that was made for the borrowed picture, such as corrected red eyes, in the
    // picture's own store, so that it outlives the loan. False for pictures that have none, since
    // nobody has opened them, and when it can't be written.
    bool KeepRecord(FourCharCode type, std::string_view name);
    // What the person has open; empty without a picture.
    const std::string& OwnPicture() const;

 private:
    void TakeOwnPreferences(bool isOwnPicture) const;

    const SharedChoices m_forOthers = ChoicesForNewPictures();
    std::optional<SessionAside> m_person;
    SessionView& m_windows;
    std::unique_ptr<SessionView> m_view;
};

}  // namespace qm
