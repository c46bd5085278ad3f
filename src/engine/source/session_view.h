// What the engine tells the windows about the person's session. The windows install a `SessionView`
// at start-up; tests and hosts without windows leave it out or put in their own.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/base/types.h"

namespace qm {

struct ProfileQuestion;

class SessionView {
 public:
    virtual ~SessionView() = default;

    // Something changed that controls or the preview show:
    virtual void FrameChanged() { SessionChanged(); }        // settings of the current frame
    virtual void FrameListChanged() { SessionChanged(); }    // or another frame became current
    virtual void ImageChanged() { SessionChanged(); }        // another source image, or none
    virtual void OrientationChanged() { SessionChanged(); }  // the preview is turned or mirrored
    virtual void SettingsChanged() { SessionChanged(); }     // general preferences
    // any of these that isn't answered by itself.
    virtual void SessionChanged() {}
    // Pixels of `PreviewDisplay()` are new in this rectangle: they are to be drawn.
    virtual void PreviewChanged(const RECT&) {}
    // The program has written these pictures, and they are complete.
    virtual void PicturesSaved(const std::vector<std::string>&) {}

    // Asks which colour profile the image gets. False when nobody answered.
    virtual bool ChooseImageProfile(ProfileQuestion&) { return false; }

    // For a file that has changed since somebody worked on it, and may be the edited picture or
    // another one of its name: whether it keeps the frames. False when nobody answered.
    virtual bool KeepsFrames(const std::string& /*path*/) { return false; }

    // Whether windows can be opened here.
    virtual bool HasDisplay() { return false; }
    // Whether the person holds the keys that ask for help with the program.
    virtual bool IsSupportWanted() { return false; }
    // Before the main window, for a person who asked for it.
    virtual void OfferSupport() {}
    // Runs the main window until the person is done. True: produce the frames; false: cancelled.
    virtual bool RunMainWindow() { return false; }
    // Who starts the program once more gets this run, as long as the answer lives. Null when there
    // is another one that does so.
    virtual std::shared_ptr<void> AnswerSecondStarts() { return nullptr; }
    // Closes it as the person would. May be called from any thread; false when it isn't open.
    virtual bool CloseMainWindow() { return false; }
    // Ends all windows at once and asks nobody: the person is logging out. What they have done is
    // kept. As above.
    virtual bool EndProgram() { return false; }
    // Whether the person holds the key that lets an unfinished batch of frames go on.
    virtual bool KeepsFrameBatch() { return false; }
    virtual void FrameBatchEnded() {}

    // As a splash the window stays open while the program starts; else the person closes it.
    virtual void ShowAbout(bool /*asSplash*/) {}
    virtual void CloseSplash() {}
};

// The view of this session; never null.
SessionView& TheSessionView();
// Answers the view that was installed before; null installs one that does nothing.
SessionView* InstallSessionView(SessionView* view);

}  // namespace qm
