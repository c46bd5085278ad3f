// The menus of the main window that find frames on the original and put them into an order.
#pragma once

namespace qm {

// Asks what to look for, at the mouse.
void ChooseFramesToFind();
// For jobs, without a question: pictures of any size. Then the first frame is adjusted, if asked.
void FindFramesOfJob();
void FindAndAdjustFramesOfJob();

// Asks for an order, at the mouse.
void ChooseFrameOrder();

}  // namespace qm
