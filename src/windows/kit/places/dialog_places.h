// Dialogs open where they stood last time. The table of their places
// (frames/view_records.h) is kept in the application's store.
#pragma once

#include "engine/frames/view_records.h"
#include "platform/window.h"

namespace qm {

// The numbers stand in the store.
enum class DialogPlace {
    kMainWindow = 0,
    kExpert = 1,
    kGradation = 2,
    kOptions = 3,
    kHistogram = 4,
    kMiddleFactors = 6,
    kColorBalance = 7,
    kSelectiveColors = 8,
    kSharpening = 10,
    kJobs = 17,
    kAssistant = 19,
    kOutputSize = 20,
    kPalette = 21,
    kDensitometer = 22,
    kAssistantPreferences = 23,
    kMotive = 25,
    kPipettes = 27,
    kNegative = 28,
    kMultiJob = 29,
    kDeleteResources = 30,
    kMidKep = 31,
    kPictureSettings = 32,
    kDust = 33,
    kGreyConversion = 34,
    kLightTable = 36,
    kSearch = 37,
    kPictureInfo = 38,
    kRedEyes = 39,
    kCalibration = 41,
    kLayoutPanel = 42,
    kCloning = 43,
    kMoveAndRename = 44,
    kContrast = 45,
    kPageWindow = 47,
    kGrid = 48,
    kBorders = 49,
    kCentered = 99,  // in the middle of the screen, each time
};

// At the start of the main window: the stored places or those of a first start, moved to screens
// that exist.
void LoadDialogPositions();
// Where the window stood last, all of it on the screen; its size stays.
void RestoreDialogPosition(HWND window, DialogPlace dialog);
// The same for a dialog that stands in the middle of another window at first.
void RestoreDialogPosition(HWND window, DialogPlace dialog, HWND middle);
// The same for a window that stands clear of the others at first (free_places.h).
void RestoreFreePlace(HWND window, DialogPlace dialog, bool isModal);

// Whether a person has moved the window. One that still stands where the program has put it is
// placed anew when it opens again, as other screens, scales and pictures ask for it.
bool IsDialogPlaceKnown(DialogPlace dialog);
// The program puts it there, whatever a person has chosen before.
void GiveDialogPlace(HWND window, DialogPlace dialog, POINT corner);
// Where the dialog opens next, as if a person had chosen it.
void StoreDialogPosition(DialogPlace dialog, POINT corner);
// The window stands there now.
void RememberDialogPlace(DialogPlace dialog, const WINDOWPOS& moved);

// Remembers the size of the preview in the main window for this kind of view.
void SaveMainWindowSize(const PreviewView& view);

}  // namespace qm
