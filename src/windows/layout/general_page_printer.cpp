// The part of the general page that chooses the printer and its colours.
#include "dialogs/layout_general_page.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/icc_profile.h"
#include "engine/settings/general_settings.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/color/profile_combo.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/layout/general_page.h"
#include "windows/layout/layout_texts.h"
#include "windows/print/printer_settings.h"

namespace qm {
using namespace dialogs::layout_general_page;

void LayoutGeneralPage::ShowPrinter() {
    ComboReset(m_window, kPrinter);
    for (const std::string& name : Printer::Names()) ComboAddString(m_window, kPrinter, name);
    ComboSelectByText(m_window, kPrinter, m_open.printer.Name());
    m_printerSettings[m_open.printer.Name()] = m_open.printer.SaveSettings();
    const bool hasPrinter = ComboGetCount(m_window, kPrinter) > 0;
    EnableItem(m_window, kPrinter, hasPrinter);
    EnableItem(m_window, kProperties, hasPrinter);
    SetItemTextIfChanged(m_window, kMedia, DescribeMedia(m_open.printer));
    if (m_printerProfiles.empty()) ShowProfiles();
}

void LayoutGeneralPage::ShowProfiles() {
    m_printerProfiles = ListProfilesInColorDirectory({kOutputClass, kRgbSpace});
    FillProfileCombo(m_window, kProfile, m_printerProfiles);
    SelectProfileInCombo(m_window, kProfile, m_printerProfiles,
                         FindProfileByName(m_printerProfiles, m_open.prefs.printerProfile));
    for (int text = kPerceptualText; text <= kAbsoluteText; ++text) {
        ComboAddString(m_window, kIntent, LoadString(text));
    }
    ComboSelect(m_window, kIntent, m_open.prefs.intent + 1);
}

// While the pages are proofed, the proof has an intent of its own.
void LayoutGeneralPage::ShowIntent() { EnableItem(m_window, kIntent, !m_open.IsProofed()); }

// Without a working space the pictures aren't converted, so the profile would do nothing.
void LayoutGeneralPage::WarnPrinterProfile() {
    if (m_open.prefs.printerProfile.empty() ||
        LoadText(gGeneralSettings.cmsProfileInternal) != "" || std::exchange(m_hasWarned, true))
        return;
    ShowWarning(m_window, kPrinterProfileText);
}

void LayoutGeneralPage::FollowPrinter() {
    const LayoutPaper before = m_open.paper;
    m_open.TakePrinter();
    ShowPrinter();
    if (m_open.paper != before) m_events.paperChanged();
}

void LayoutGeneralPage::ChangePrinter(const std::function<bool()>& change) {
    if (change()) FollowPrinter();
}

void LayoutGeneralPage::SetUpPage() {
    ChangePrinter([this] { return m_open.printer.RunPageSetup(m_window); });
}

bool LayoutGeneralPage::HandlePrinterCommand(int control, int notification) {
    if (control == kProperties) {
        ChangePrinter([this] { return m_open.printer.RunProperties(m_window); });
        return true;
    }
    if (control != kPrinter && control != kProfile && control != kIntent) return false;
    if (notification != CBN_SELCHANGE) return true;
    if (control == kPrinter) {
        ChangePrinter([this] {
            Printer chosen(GetItemText(m_window, kPrinter));
            if (!chosen.IsValid()) return false;
            chosen.LoadSettings(m_printerSettings[chosen.Name()]);
            const PagePoint paper = m_open.printer.PaperSize();  // the pages are made for it
            if (chosen.PaperSize() != paper) chosen.SetPaperSize(paper);
            m_open.printer = std::move(chosen);
            return true;
        });
        return true;
    }
    m_open.prefs.printerProfile =
        NameProfile(m_printerProfiles, GetSelectedProfile(m_window, kProfile, m_printerProfiles));
    m_open.prefs.intent = ComboGetSelection(m_window, kIntent) - 1;
    if (control == kProfile) WarnPrinterProfile();
    m_events.colorsChanged();
    return true;
}

}  // namespace qm
