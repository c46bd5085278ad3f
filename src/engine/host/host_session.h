// A session lasts from the host's Start to its Finish. The steps of an acquisition: choosing the
// image source, running the main window, delivering one frame or a batch of frames.
#pragma once

#include <string>

#include "engine/frames/image_job.h"
#include "engine/session/acquire_record.h"

namespace qm {

// The steps, as the entry point calls them. Those that can fail answer a `HostResult`, after a
// message to the person.
void HandlePrepare(AcquireRecord& record);
void HandleAbout();
HostResult HandleStart(AcquireRecord& record);
HostResult HandleContinue(AcquireRecord& record);
void HandleFinish(AcquireRecord& record);
void HandleFinalize(AcquireRecord& record);

// Why the host got no image although the person wanted one, as they were told; empty when the last
// Start ended as it should. Hosts themselves only learn that there is none.
const std::string& GetDeliveryProblem();
void ReportDeliveryProblem(const std::string& problem);

// Of the tones of the image that is being delivered; 0 without one. Its profile may have another.
double GetDeliveredGamma();
// What the image that is being delivered is made of; null without one.
const ImageJob* GetDeliveredJob();

// Gives up what a session holds: the running image, colour transforms, the open stores. Does
// nothing without one.
void EndSession();

// Lets the next session begin with the image source in use.
bool SaveImageSourceChoice();
// Stores all that the next session begins with: source, orientation, frames, places of dialogs and
// preferences. Tells the person when that fails.
bool SaveSession();
// The same before the main window closes. When it fails, the person can stay, make room on the disk
// and try again; then it answers false.
bool SaveSessionBeforeExit();

}  // namespace qm
