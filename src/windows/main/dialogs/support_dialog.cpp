#include "windows/main/dialogs/support_dialog.h"

#include <filesystem>

#include "dialogs/support.h"
#include "engine/base/alerts.h"
#include "engine/base/files/system_folders.h"
#include "engine/frames/frame_list.h"
#include "engine/session/host_identity.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/support/preference_files.h"
#include "engine/support/support_log.h"
#include "platform/base/string_table.h"
#include "platform/dialog.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {
using namespace dialogs::support;
namespace {

class SupportDialog : public DialogPanelBase {
 public:
    SupportDialog() : DialogPanelBase(nullptr, kDialog) {}

 private:
    enum Text { kDeleted = 62680, kNotDeleted, kCopied, kNotCopied };

    // A key that is pressed too soon must delete nothing.
    bool OnInitDialog() override {
        SetFocus(GetDlgItem(m_window, kContinue));
        return false;
    }

    // Also behind a button that has just been pressed, which it would press again.
    bool OnKey(const KeyInput& key) override {
        if (!key.IsPress(VK_RETURN)) return false;
        return m_done = true;
    }

    void Tell(bool isDone, const std::string& text) const {
        MessageBox(m_window, text, LoadString(isDone ? kNoteTitle : kErrorTitle),
                   isDone ? MB_ICONINFORMATION : MB_ICONERROR);
    }

    bool OnCommand(int control, int) override {
        switch (control) {
            case kDeletePreferences: {
                const bool isDone = DeletePreferenceFiles();
                Tell(isDone, LoadString(isDone ? kDeleted : kNotDeleted));
                return true;
            }
            case kCopyToDesktop: {
                const bool isDone = CopyToDesktop();
                Tell(isDone, LoadString(isDone ? kCopied : kNotCopied) + "\n\n" + SupportFolder());
                return true;
            }
            case kContinue:
                return m_done = true;
            default:
                return false;
        }
    }

    // Not everybody has a desktop folder.
    static std::string SupportFolder() {
        std::optional<std::string> parent = GetDesktopFolder();
        if (!parent) parent = GetPicturesFolder();
        return parent.value_or("/") + "QM_Support_Files/";
    }

    // The session hasn't begun yet, so its frames are still where they are kept.
    static FrameList StoredFrames() {
        UpdateFrameSource();
        FrameList frames;
        const FourCharCode type = GetFrameListType(ReadOriginalKind(gSessionFile, {}));
        if (!LoadFrameList(frames, gSessionFile, type, {}, gFrameSource)) frames.clear();
        return frames;
    }

    static bool CopyToDesktop() {
        const std::string folder = SupportFolder();
        std::error_code error;
        std::filesystem::create_directories(folder, error);
        if (error || !CopyPreferenceFiles(folder)) return false;
        SupportLog log(folder);
        log.WriteSupportLog(GetHostSignature(), true);
        log.WriteSettings(StoredFrames());
        const bool isWritten = log.IsOpen();
        log.CloseSupportLog();
        return isWritten;
    }
};

}  // namespace

void RunSupportDialog() { SupportDialog().Run(); }

}  // namespace qm
