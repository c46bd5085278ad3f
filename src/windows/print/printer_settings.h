// The printer and the paper of the page layout, as they were chosen last. Single prints and contact
// sheets begin with the usual printer each time and leave these alone.
#pragma once

#include <string>

#include "engine/layout/page_layout.h"
#include "platform/printing.h"

namespace qm {

// The default printer when that one is gone.
Printer LoadPrinter();
void SavePrinter(const Printer& printer);
// Without a printer A4 with margins of 5 mm.
LayoutPaper PaperOf(const Printer& printer);
std::string DescribeMedia(const Printer& printer);  // "A4, Portrait"

// Tells why a document wasn't printed: with a reason, or with what printer and disk say.
void ShowNotPrinted(HWND owner, const std::string& reason);
void ShowPrintError(HWND owner, const Printer& printer);

}  // namespace qm
