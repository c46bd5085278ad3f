// What the buttons, menu entries and keys of the control palette do with the current frame. They
// stand in the table of commands.
#pragma once

namespace qm {

// The area of the current frame fills the preview, or the whole picture again.
void ToggleFrameZoom();
// Automatic levels; with Alt takes them back.
void AdjustFrameAutomatically();
// The same after a change that needs it. Undo takes back both together.
void AdjustFrameToChange();
// The tool for single colours, or for grey frames that for turning colours into grey.
void CorrectSelectively();
// Clicks on the preview set shadow, highlight or middle until it is called again. Called twice with
// the neutral one it shows what that has set; with Alt it takes back the set points.
void TogglePipettes();
// Escape: clicks on the preview are for its frames again.
void PutPreviewToolDown();
// Which of them: by the place of the mouse on the button, from the top left to the bottom right.
// 0: the mouse is elsewhere, or there is nothing to choose.
int PipetteCursorUnderMouse();

// The tools for the tones of the current frame.
void OpenHistogram();
void OpenGradation();
void OpenGlobalColors();
void OpenExpertSettings();

// Takes back the last change of the current frame, or brings it again.
void UndoFrameChange();
void SelectWholeImage();
// The preferences. With Alt it takes back the corrections of the current frame, with Shift also its
// place and the other frames.
void OpenOptions();

}  // namespace qm
