#include "windows/lighttable/exif_dialog.h"

#include <algorithm>
#include <memory>

#include "windows/kit/dialog_items.h"
#include "windows/kit/dialog_panel.h"
#include "windows/kit/drawing.h"
#include "windows/kit/window_places.h"
#include "windows/lighttable/exif_list.h"

namespace qm {
namespace {

class ExifInfoDialog : public DialogPanelBase {
 public:
    ExifInfoDialog(HWND owner, const std::vector<std::string>& files)
        : DialogPanelBase(owner, 1587, true), m_files(files) {
        RememberPlace(kPlaceSlot, FirstPlace::kOwner);
    }

 private:
    static constexpr int kPlaceSlot = 38;
    enum Item { kBar = 1405, kArrows = 1406, kList = 1407, kPosition = 1409, kPath = 1410 };

    bool OnInitDialog() override {
        m_list = std::make_unique<ExifListPane>(m_window, kList);
        m_list->SetScrollBarIds(kBar);
        SendDlgItemMessage(m_window, kArrows, UDM_SETRANGE32, 1,
                           static_cast<intptr_t>(m_files.size()));
        SendDlgItemMessage(m_window, kArrows, UDM_SETPOS, 0, intptr_t{1});
        EnableItem(m_window, kArrows, m_files.size() > 1);
        return true;
    }
    void OnInitDone() override { ShowFile(0); }
    bool OnCommand(int control, int) override {
        if (control == IDOK) m_done = true;
        return m_done;
    }
    bool OnScroll(int control, int code) override {
        if (control != kArrows) {
            return m_list->HandleScrollMessage(code, GetDlgItem(m_window, control));
        }
        ShowFile(static_cast<int>(SendDlgItemMessage(m_window, kArrows, UDM_GETPOS)) - 1);
        return true;
    }
    intptr_t OnMessage(unsigned message, uintptr_t, intptr_t) override {
        if (message == WM_SIZE && m_list) ShowPath();
        return 0;
    }
    bool OnDestroy() override {
        m_list = nullptr;
        return true;
    }

    void ShowFile(int n) {
        m_shown = std::clamp(n, 0, static_cast<int>(m_files.size()) - 1);
        SetItemText(m_window, kPosition,
                    "#" + std::to_string(m_shown + 1) + "/#" + std::to_string(m_files.size()));
        ShowPath();
        m_list->ShowFile(File());
    }
    void ShowPath() { SetItemText(m_window, kPath, CompactPathForItem(m_window, kPath, File())); }
    const std::string& File() const { return m_files[m_shown]; }

    const std::vector<std::string>& m_files;
    int m_shown = 0;
    std::unique_ptr<ExifListPane> m_list;
};

}  // namespace

void RunExifDialog(HWND owner, const std::vector<std::string>& files) {
    if (!files.empty()) ExifInfoDialog(owner, files).Run();
}

}  // namespace qm
