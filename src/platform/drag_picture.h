// Drag and drop of something that other programs can take as a picture.
#pragma once

#include "platform/gdi.h"
#include "platform/transfer.h"

namespace qm {

// `DoDragDrop` that also offers a picture. It is made only when somebody takes it, and deleted
// here; null when it can't be made.
unsigned DragWithPicture(HWND source, const TransferData& data, unsigned allowed,
                         std::function<HBITMAP()> makePicture);

}  // namespace qm
