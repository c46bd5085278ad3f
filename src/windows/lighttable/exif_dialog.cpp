#include "windows/lighttable/exif_dialog.h"

#include <algorithm>
#include <memory>

#include "dialogs/exif_info.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"
#include "windows/lighttable/exif_list.h"

namespace qm {
using namespace dialogs::exif_info;
namespace {

class ExifInfoDialog : public DialogPanelBase {
 public:
    ExifInfoDialog(HWND owner, const std::vector<std::string>& files)
        : DialogPanelBase(owner, kDialog), m_files(files) {
        RememberPlace(DialogPlace::kPictureInfo, FirstPlace::kOwner);
    }

 private:
    bool OnInitDialog() override {
        m_list = std::make_unique<ExifListPane>(m_window, kList);
        m_list->SetScrollBarIds(kBar);
        SetArrowsRange(m_window, kArrows, 1, static_cast<int>(m_files.size()));
        SetArrowsValue(m_window, kArrows, 1);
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
        ShowFile(GetArrowsValue(m_window, kArrows) - 1);
        return true;
    }
    void OnSized(int) override {
        if (m_list) ShowPath();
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
