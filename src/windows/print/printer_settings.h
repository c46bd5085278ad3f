// The printer and the paper of the page layout, as they were chosen last, and those of single
// prints and contact sheets, which leave these alone.
#pragma once

#include <string>

#include "engine/layout/page_layout.h"
#include "platform/printing.h"

namespace qm {

// The default printer when that one is gone.
Printer LoadPrinter();
void SavePrinter(const Printer& printer);
// Asks for the printer of a single print or a contact sheet. Until the program ends the next one
// begins with what was chosen. False when the person cancelled.
bool ChoosePrinter(HWND owner, Printer& printer, PrintRange* range = nullptr);
// Without a printer A4 with margins of 5 mm.
LayoutPaper PaperOf(const Printer& printer);
std::string DescribeMedia(const Printer& printer);  // "A4, Portrait"

// Tells why a document wasn't printed: with a reason, or with what printer and disk say.
void ShowNotPrinted(HWND owner, const std::string& reason);
void ShowPrintError(HWND owner, const Printer& printer);

}  // namespace qm
