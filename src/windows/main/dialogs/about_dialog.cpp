#include "windows/main/dialogs/about_dialog.h"

#include "dialogs/about.h"
#include "dialogs/credits.h"
#include "engine/base/product_version.h"
#include "engine/base/text/text_table.h"
#include "engine/support/web_services.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/notices/splash.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/dialogs/product_info.h"

namespace qm {
namespace {

namespace about = dialogs::about;
namespace credits = dialogs::credits;

// Any click closes it.
class ShortDialog : public DialogPanelBase {
 protected:
    using DialogPanelBase::DialogPanelBase;

    bool OnCommand(int, int) override { return m_done = true; }
    bool OnMouse(const MouseInput& mouse) override {
        if (mouse.control != m_window || !mouse.IsLeft(MouseInput::Press)) return false;
        return m_done = true;
    }
};

class CreditsDialog : public ShortDialog {
 public:
    explicit CreditsDialog(HWND owner) : ShortDialog(owner, credits::kDialog) {}

 private:
    static constexpr unsigned kScrollInterval = 40;            // ms
    static constexpr int kLineHeight = 18, kEntryHeight = 46;  // units

    bool OnInitDialog() override {
        SetItemText(m_window, credits::kProgramName, GetVersionString());
        m_libraries = ReadTextTable("credits.txt", 2);
        SetTimer(m_window, kScrollTimer, kScrollInterval);
        Draw();
        return true;
    }
    bool OnTimer(uintptr_t id) override {
        if (id != kScrollTimer) return false;
        ++m_scrolled;
        Draw();
        return true;
    }

    // From the lower edge to the upper one, and again.
    void Draw() {
        RECT area;
        GetItemClientRect(m_window, credits::kLibraries, &area);
        const int line = UnitsToPixels(m_window, kLineHeight);
        const int entry = UnitsToPixels(m_window, kEntryHeight);
        const int height = static_cast<int>(m_libraries.size()) * entry;
        if (m_scrolled > height + area.bottom) m_scrolled = 0;
        // Who opens it sees the first ones at once.
        int top = area.bottom / 4 - m_scrolled;
        if (top + height < 0) m_scrolled = -area.bottom;
        const HWND picture = GetDlgItem(m_window, credits::kLibraries);
        const DrawingContext dc(picture);
        FillRect(dc, area, GetSysColorBrush(COLOR_WINDOW));
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
        for (const std::vector<std::string>& library : m_libraries) {
            for (size_t i = 0; i < 2; ++i) {
                const int lineTop = top + static_cast<int>(i) * line;
                RECT place{0, lineTop, area.right, lineTop + line};
                DrawText(dc, library[i], &place, DT_CENTER | DT_SINGLELINE | DT_NOPREFIX);
            }
            top += entry;
        }
    }

    std::vector<std::vector<std::string>> m_libraries;
    int m_scrolled = 0;
};

class AboutDialog : public ShortDialog {
 public:
    AboutDialog(HWND owner, bool hasButtons)
        : ShortDialog(owner, about::kDialog), m_hasButtons(hasButtons) {}

 private:
    bool OnInitDialog() override {
        ShowProgramName(m_window);
        const bool offersWeb = m_hasButtons && HasWebServices();
        ShowItemUnlessOffscreen(m_window, about::kCredits, m_hasButtons);
        ShowItemUnlessOffscreen(m_window, about::kWebUpdate, offersWeb);
        ShowItemUnlessOffscreen(m_window, about::kProductInfo, offersWeb);
        SetFocus(GetDlgItem(m_window, IDOK));
        return false;  // keeps that focus
    }
    bool OnCommand(int control, int) override {
        if (control == about::kCredits) CreditsDialog(m_window).Run();
        if (control == about::kWebUpdate) RunWebUpdate();
        if (control == about::kProductInfo) ShowProductInfo(m_window);
        return m_done = true;
    }

    bool m_hasButtons;
};

}  // namespace

void ShowAboutDialog(HWND owner, bool hasButtons) { AboutDialog(owner, hasButtons).Run(); }

}  // namespace qm
