#include "windows/print/printer_settings.h"

#include "engine/base/alerts.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"
#include "windows/print/print_texts.h"

namespace qm {
namespace {

constexpr FourCharCode kPrinterType = MakeFourCharCode("POPr");
constexpr int32_t kPrinterId = 130;  // other systems kept theirs below it

}  // namespace

Printer LoadPrinter() {
    Printer printer;
    if (const auto settings = ViewResource(gPreferenceFile, kPrinterType, kPrinterId))
        printer.LoadSettings(*settings);
    return printer;
}

void SavePrinter(const Printer& printer) {
    if (!printer.Name().empty())
        AddResource(gPreferenceFile, kPrinterType, kPrinterId, printer.SaveSettings(), "");
}

LayoutPaper PaperOf(const Printer& printer) {
    const PagePoint size = printer.PaperSize();
    if (size.x <= 0 || size.y <= 0) return {};
    constexpr PaperMargins kUsualMargins = {5, 5, 5, 5};  // nobody tells them without a printer
    const PaperMargins margins = printer.Name().empty() ? kUsualMargins : printer.Margins();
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

void ShowPrintError(HWND owner, const Printer& printer) {
    RunCustomAlert(static_cast<uintptr_t>(owner.Param()), AlertIcon::Error,
                   LoadString(kNotPrintedText), printer.ErrorText(), AlertButtons::Ok);
}

}  // namespace qm
