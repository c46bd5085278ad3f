// What stands at the foot of a page while the soft proof is on: the media wedge, and above it a
// legend that tells how the proof was made. The page view and the printer both draw it.
#pragma once

#include <string>

#include "engine/layout/page_layout.h"
#include "platform/printing.h"

namespace qm {

// Nothing without a soft proof. On the screen the wedge has the colours of the process, on paper
// those of the proof printer.
void DrawProofFoot(PageCanvas& canvas, const PageLayout& layout, int page,
                   const DoubleRect& printable, const std::string& printer, bool isOnScreen);

}  // namespace qm
