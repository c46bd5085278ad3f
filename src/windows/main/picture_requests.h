// What a person does with a second start of the program while this run is open
// (engine/host/open_request.h): it comes to the front, and opens the picture that was given.
#pragma once

#include "engine/host/open_request.h"

namespace qm {

// Lives on the thread of the windows. Requests that are left at its end are refused.
class PictureRequests {
 public:
    PictureRequests();
    ~PictureRequests();
    PictureRequests(const PictureRequests&) = delete;
    PictureRequests& operator=(const PictureRequests&) = delete;

    // False when another one does, in this run or another.
    bool IsListening() const { return m_listener.IsListening(); }

 private:
    OpenRequestListener m_listener;
};

// Pictures wait until nobody works with the one that is open: under a dialog, in a drag or during
// an output it must stay.
bool IsRequestedPictureNext();
// Opens the one that waits longest, if it still may.
void ShowRequestedPicture();

}  // namespace qm
