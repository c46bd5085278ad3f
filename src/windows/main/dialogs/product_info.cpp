#include "windows/main/dialogs/product_info.h"

#include "dialogs/product_information.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/product_version.h"
#include "engine/settings/general_settings.h"
#include "engine/support/web_reminders.h"
#include "engine/support/web_services.h"
#include "platform/base/files.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/own_windows.h"

namespace qm {
using namespace dialogs::product_information;
namespace {

class ProductInfoDialog : public DialogPanelBase {
 public:
    ProductInfoDialog(HWND owner, bool comesAgain)
        : DialogPanelBase(owner, kDialog), m_comesAgain(comesAgain) {}

 private:
    bool OnInitDialog() override {
        SetItemText(m_window, kVersion, GetVersionString());
        ShowItemUnlessOffscreen(m_window, kReminder, m_comesAgain);
        // Who presses Enter doesn't go online.
        SetFocus(GetDlgItem(m_window, kClose));
        return false;
    }
    // The program may be about to close, which waits for this dialog.
    bool OnCommand(int control, int) override {
        if (control == kClose) m_done = true;
        if (control == kUpdate) m_done = RunWebUpdate();
        if (control == kFunctions) m_done = RequestAdditionalFunctions();
        return control != IDCANCEL;
    }

    bool m_comesAgain;
};

void ShowFirstMovie() {
    if (gGeneralSettings.specialIsNotFirstLaunch) return;
    WritableGeneralSettings().specialIsNotFirstLaunch = 1;
    const std::string movie = GetProductDataFolder().value_or("") + "FirstLaunchMovie.mov";
    if (GetFileStatus(movie)) OpenDocument(movie);
}

}  // namespace

void ShowProductInfo(HWND owner) {
    IsUpdateReminderDue(Today());  // begins to count if it hasn't
    ProductInfoDialog(owner, false).Run();
}

void ShowStartOffers() {
    if (HasWebServices()) {
        UpdateOwnWindows();
        const Date today = Today();
        if (IsUpdateReminderDue(today)) {
            ProductInfoDialog(GetMainWindow(), true).Run();
            SetUpdateReminder(today);
        }
        ShowWelcomeOnce();
        UpdateOwnWindows();
    }
    ShowFirstMovie();
}

}  // namespace qm
