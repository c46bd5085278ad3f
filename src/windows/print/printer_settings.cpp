#include "windows/print/printer_settings.h"

#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/print/print_texts.h"

namespace qm {
namespace {

constexpr FourCharCode kPrinterType = MakeFourCharCode("POPr");
constexpr int32_t kPrinterId = 130;  // other systems kept theirs below it
// The paper of people who have no printer and make PDF files. It has a record of its own, so that
// the printer is still known after a day on which it couldn't be reached.
constexpr int32_t kPaperId = 131;

// The printer that a person has chosen can't be reached now, and the usual one stands in for it.
bool IsStandIn(const Printer& printer) {
    const auto chosen = ViewResource(gPreferenceFile, kPrinterType, kPrinterId);
    return chosen && !Printer().LoadSettings(*chosen) &&
           printer.SaveSettings() == Printer().SaveSettings();
}

}  // namespace

Printer LoadPrinter() {
    Printer printer;
    for (const int32_t id : {kPrinterId, kPaperId}) {
        const auto settings = ViewResource(gPreferenceFile, kPrinterType, id);
        if (settings && printer.LoadSettings(*settings)) break;
    }
    return printer;
}

void SavePrinter(const Printer& printer) {
    const int32_t id = printer.Name().empty() ? kPaperId : kPrinterId;
    if (id == kPrinterId && IsStandIn(printer)) return;
    AddResource(gPreferenceFile, kPrinterType, id, printer.SaveSettings(), "");
}

bool ChoosePrinter(HWND owner, Printer& printer, PrintRange* range) {
    static std::vector<uint8_t> s_chosen;
    printer.LoadSettings(s_chosen);
    if (!printer.RunPrintDialog(owner, range)) return false;
    s_chosen = printer.SaveSettings();
    return true;
}

LayoutPaper PaperOf(const Printer& printer) {
    const PagePoint size = printer.PaperSize();
    if (size.x <= 0 || size.y <= 0) return {};
    const PaperMargins margins = printer.Margins();
    return {size.x,
            size.y,
            {margins.left, margins.top, size.x - margins.left - margins.right,
             size.y - margins.top - margins.bottom}};
}

std::string DescribeMedia(const Printer& printer) {
    const std::string orientation =
        LoadString(printer.IsLandscape() ? kLandscapeText : kPortraitText);
    const std::string paper = printer.PaperName();
    return paper.empty() ? orientation : paper + ", " + orientation;
}

void ShowNotPrinted(HWND owner, const std::string& reason) {
    RunCustomAlert(owner, AlertIcon::Error, LoadString(kNotPrintedText), reason, AlertButtons::Ok);
}

void ShowPrintError(HWND owner, const Printer& printer) {
    std::string reason = printer.ErrorText();
    if (reason.empty() && !printer.IsValid()) reason = LoadString(kNoPrinterText);
    ShowNotPrinted(owner, reason);
}

}  // namespace qm
