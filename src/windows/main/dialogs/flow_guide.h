// The work-flow assistant: a small window that leads through one picture, from opening it to the
// finished file. Each step opens the tool that a person would open for it; the steps can also be
// taken one by one, or left out.
#pragma once

#include "platform/window.h"

namespace qm {

void ToggleFlowGuide();
// When the main window begins: if the person wants it then.
void OpenFlowGuideAtStart();
void CloseFlowGuide();
HWND GetFlowGuideWindow();  // null while there is none

// Whether a step waits until the person is done with it, as with drawing the frame.
bool IsFlowGuideWaiting();
void ResumeFlowGuide();
// After a picture was opened or read again, or couldn't be opened.
void FlowGuideImageRead();
void ResetFlowGuide();

}  // namespace qm
