// What the buttons, menu entries and keys of the control palette do with the current frame. They
// stand in the table of commands.
#pragma once

namespace qm {

// The area of the current frame fills the preview, or the whole picture again.
void ToggleFrameZoom();
// Automatic levels; with Alt takes them back.
void AdjustFrameAutomatically();
// Clicks on the preview set shadow, highlight or middle until it is called again.
void TogglePipettes();
// Takes back the last change of the current frame, or brings it again.
void UndoFrameChange();
void SelectWholeImage();
// Deletes the current frame; the last one gets its first settings again, after a question.
void DeleteFrameByKey();
// Takes back the corrections of the current frame; with `all` also its place and the other frames.
void ResetCorrections(bool all);

}  // namespace qm
