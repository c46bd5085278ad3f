#include "windows/kit/notices/progress_window.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <memory>
#include <utility>

#include "dialogs/progress.h"
#include "dialogs/status.h"
#include "engine/base/geometry/rects.h"
#include "engine/image/progress.h"
#include "platform/front.h"
#include "platform/gdi.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_places.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::progress;
namespace {

std::vector<HWND> gOtherWindows;  // that the mouse may reach

bool IsMouse(const MSG& message) {
    return message.message >= WM_MOUSEMOVE && message.message <= WM_MOUSEWHEEL;
}

// Nothing but painting happens until the work is done; a new window needs a moment to appear.
void LetWindowsPaint(std::chrono::milliseconds time = {}) {
    const auto end = std::chrono::steady_clock::now() + time;
    do {
        TakeMessages([](const MSG&) { return Take::Keep; });
    } while (std::chrono::steady_clock::now() < end);
}
constexpr std::chrono::milliseconds kTimeToAppear{40};

class ProgressWindow : public DialogPanelBase {
 public:
    // Over a window of its own choice, or the main window.
    explicit ProgressWindow(HWND over)
        : DialogPanelBase(over ? over : GetFrontWindow(), kDialog),
          m_over(over ? over : GetMainWindow()) {}

    void ShowLevel(const ProgressLevel& level, const std::string& text) {
        SetItemTextIfChanged(m_window, kMessage, text);
        EnableItem(m_window, kCancel, level.cancellable);
        if (level.compact != m_isCompact) {
            m_isCompact = level.compact;
            Arrange();
        }
        LetWindowsPaint();
    }

    void ShowFraction(double fraction, const std::string& counter) {
        ShowProgress(m_window, kBar,
                     static_cast<int>(std::lround(std::clamp(fraction, 0.0, 1.0) * 100)));
        SetItemTextIfChanged(m_window, kCounter, counter);
        LetWindowsPaint();
    }

    // The picture item keeps what is drawn.
    void ShowImage(const uint32_t* pixels, int width, int height) {
        const bool hasImage = pixels && width > 0 && height > 0;
        if (hasImage && !m_showsImage) {
            m_showsImage = true;
            Arrange();
        }
        RECT area;
        GetItemClientRect(m_window, kPicture, &area);
        const DrawingContext dc(GetDlgItem(m_window, kPicture));
        FillItem(m_window, kPicture, GetSysColor(COLOR_BTNFACE), dc);
        if (!hasImage) return;
        const PackedDib picture = CreateDib({width, height});
        if (!picture) return;
        std::memcpy(GetDibBits(picture), pixels, sizeof(*pixels) * width * height);
        DrawWorkingDib(dc, picture, area);
    }

    bool TakeCancelled() { return std::exchange(m_isCancelled, false); }

 private:
    bool OnInitDialog() override {
        ShowProgress(m_window, kBar, 0);
        m_places.CollectControlRects(m_window);
        m_margin = m_places.GetRect(kMessage).left;
        Arrange();
        return false;  // the focus stays where the person works
    }
    void PlaceWindow() override {
        CenterWindowOnWindow(m_window, m_over);
        for (const HWND other : gOtherWindows) MakeRoomFor(other);
    }
    // What the mouse may reach shouldn't lie below this window.
    void MakeRoomFor(HWND other) {
        RECT own, taken;
        const bool isHidden = IsWindowVisible(other) && GetWindowRect(m_window, &own) &&
                              GetWindowRect(other, &taken) && DoRectsMeet(own, taken);
        if (!isHidden) return;
        const POINT place = FindPlaceBeside(m_window, other, 0);
        MoveItemToRect(
            m_window, 0,
            {place.x, place.y, place.x + own.right - own.left, place.y + own.bottom - own.top});
    }
    bool OnCommand(int control, int) override {
        m_isCancelled = control == kCancel || control == IDCANCEL;
        return true;
    }
    void Arrange() {
        m_places.Reset();
        if (m_isCompact) m_places.MarkHidden(kCounter);
        if (m_isCompact || !m_showsImage) {
            m_places.MarkHidden(kPictureText);
            m_places.MarkHidden(kPicture);
        }
        m_places.Apply(m_window);
        FitWindowToChildren(m_window, m_margin, Fit::kHeight);
    }

    const HWND m_over;
    LayoutTable m_places{kMessage, kCounter, kBar, kCancel, kPictureText, kPicture};
    int m_margin = 0;
    bool m_isCompact = false;
    bool m_showsImage = false;
    bool m_isCancelled = false;
};

class ProgressWindows : public ProgressSink {
 public:
    void ShowLevel(const ProgressLevel* level, const std::string& text, uintptr_t owner) override {
        if (!level) {
            m_dialog.reset();
            // Clicks from the time of waiting were meant for windows as they looked then.
            TakeMessages(
                [](const MSG& message) { return IsMouse(message) ? Take::Drop : Take::Keep; });
            return;
        }
        const bool isNew = !m_dialog;
        if (isNew) {
            m_dialog =
                std::make_unique<ProgressWindow>(HWND::FromParam(static_cast<intptr_t>(owner)));
            m_dialog->Open();
        }
        m_dialog->ShowLevel(*level, text);
        if (isNew) LetWindowsPaint(kTimeToAppear);
    }

    void ShowFraction(double fraction, const std::string& counter) override {
        if (m_dialog) m_dialog->ShowFraction(fraction, counter);
    }

    bool PollCancel() override {
        if (IsQuitting()) return true;
        if (!m_dialog) return false;
        const HWND window = m_dialog->Window();
        TakeMessages([window](const MSG& message) {
            const HWND top = GetTopWindow(message.hwnd);
            const bool isEscape = message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE;
            if (top == window) {
                const bool mayPass = IsMouse(message) || isEscape || message.message == WM_CLOSE;
                return mayPass ? Take::Dispatch : Take::Keep;
            }
            const auto other = std::find(gOtherWindows.begin(), gOtherWindows.end(), top);
            return other != gOtherWindows.end() && IsMouse(message) ? Take::Dispatch : Take::Keep;
        });
        return m_dialog->TakeCancelled() || IsStopKeyDown();
    }

    void ShowStatus(const std::string& text) override {
        DestroyWindow(m_status);
        m_status = nullptr;
        if (text.empty()) return;
        m_status = CreateDialogParam(dialogs::status::kDialog, GetMainWindow(), nullptr);
        SetItemText(m_status, dialogs::status::kText, text);
        PlaceAlertItems(m_status, {.texts = {dialogs::status::kText}});
        CenterWindowOnWindow(m_status, GetMainWindow());
        ShowWindow(m_status, SW_SHOWNOACTIVATE);
        LetWindowsPaint(kTimeToAppear);
    }

    void ShowImage(const uint32_t* pixels, int width, int height) override {
        if (m_dialog) m_dialog->ShowImage(pixels, width, height);
    }

    HWND Window() const { return m_dialog ? m_dialog->Window() : HWND(); }

 private:
    std::unique_ptr<ProgressWindow> m_dialog;
    HWND m_status;
};

ProgressWindows gProgressWindows;

}  // namespace

void InstallProgressWindows() { InstallProgressSink(&gProgressWindows); }

bool IsStopKeyDown() {
    return IsKeyDown(VK_CONTROL) && (IsKeyDown(VK_OEM_PERIOD) || IsKeyDown(VK_DECIMAL));
}

ProgressReport LateProgress::Report() {
    return [this](int64_t done, int64_t total) {
        constexpr std::chrono::milliseconds kMoment{500};
        const bool isLate = std::chrono::steady_clock::now() - m_start > kMoment;
        if (isLate && !m_progress) m_progress.emplace(m_owner, m_messageId);
        m_isCancelled = m_progress && StepProgress(done, total);
        return !m_isCancelled;
    };
}

HWND GetProgressWindow() { return gProgressWindows.Window(); }

void LetMouseThroughProgress(HWND window) {
    std::erase_if(gOtherWindows, [](HWND other) { return !IsWindow(other); });
    gOtherWindows.push_back(window);
}

bool PollProgressAbort() {
    if (gProgressWindows.PollCancel()) SetProgressAborted(true);
    return IsProgressAborted();
}

}  // namespace qm
