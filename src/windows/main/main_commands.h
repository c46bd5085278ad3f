// What the buttons of the main window do. They stand in the table of commands (commands.cpp), where
// everyone else calls them.
#pragma once

#include <string>

namespace qm {

// Guides and movies that are installed.
void ShowQuickHelp();
void ShowIntroduction();
std::string GetIntroductionKey();  // of the movie, in the help catalogue

// Lets the person choose another picture.
void ChooseImage();
// The same, but with Alt, or while the preview is zoomed, it reads the preview anew instead.
void OpenImage();
// Reads the preview of an image that has none yet.
void ReadNewImage();
// Writes the frames to files, or closes the main window and delivers them to the host.
void ProcessFrames();
void PrintFrame();
// While an entry of a job is edited: gives the window back.
void QuitMainWindow();
// No button leads there; people start the program for them alone.
void OpenHotFolderWindow();
void RunHotFolders();  // without a main window

// Clockwise, with Shift the other way.
void RotatePreview();
// These look at which half of their icon was clicked: left-right and top-bottom, brightest and
// darkest.
void MirrorPreviewByClick();
// On the icon's left half, with Shift. Without it the main window shows the place while the icon is
// held down. The right half asks for an order of the frames.
void UseExtremePointsIcon();
// The last frame gets its first settings again, after a question.
void DeleteFrame();
// One frame with default settings takes the place of all others. Undo brings them back.
void StartAfresh();
void OptimiseContrast();
void CorrectRedEyes();
void ClonePixels();
// Makes the finished image of the current frame and shows it alone on the screen.
void ShowFrameOnFullScreen();
// Goes on to the next way of removing dust that the picture allows.
void SwitchDustMode();
// The values for it.
void CorrectDust();
void MakeCalibration();

// Cloned pixels lie where the frame was when they were painted. Asks once whether they go when it
// has been moved or resized; else it goes back. For a timer, and before an image is made.
void GuardClonedPixels();

}  // namespace qm
