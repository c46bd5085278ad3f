// Prints the pages of a layout, or writes them as a PDF file.
#pragma once

#include <string>

#include "engine/layout/layout_records.h"
#include "platform/printing.h"

namespace qm {

// Asks for printer and pages first. Pictures that can't be read are named before anything is
// printed. False when the person gave up or nothing came out, which they were told.
bool PrintLayoutPages(HWND owner, const PageLayout& layout, const LayoutPrefs& prefs,
                      Printer& printer);
// On the paper of the printer, in sRGB; needs none.
bool PrintLayoutAsPdf(HWND owner, const PageLayout& layout, const LayoutPrefs& prefs,
                      Printer& printer);

}  // namespace qm
