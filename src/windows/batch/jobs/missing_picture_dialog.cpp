#include "windows/batch/jobs/missing_picture_dialog.h"

#include "dialogs/missing_picture.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "platform/base/volumes.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/notices/alert_dialogs.h"

namespace qm {
using namespace dialogs::missing_picture;
namespace {

class MissingPictureDialog : public DialogPanelBase {
 public:
    MissingPictureDialog(HWND owner, std::string path)
        : DialogPanelBase(owner, kDialog), m_path(std::move(path)) {}

    MissingPicture Ask() {
        Run();
        return m_result;
    }

 private:
    static constexpr int kNotFound = 62410, kIsElsewhere = 62497, kLocateFile = 1628,
                         kPathTooLong = 60330, kAllFiles = 60333;  // texts

    bool OnInitDialog() override {
        // Another picture may have taken its place.
        const int text = IsMissing(m_path) ? kNotFound : kIsElsewhere;
        std::string message = FillText(LoadString(text), {ExtractPathFileName(m_path)});
        // Else people take entries out whose pictures will be there again.
        if (IsDiskAway(m_path)) message += "\n" + LoadString(kDiskAwayProblem);
        SetItemText(m_window, kMessage, message);
        SetItemText(m_window, kOldFolder, SplitPath(m_path).folder);
        EnableItem(m_window, kChange, false);
        EnableItem(m_window, kChangeAll, false);
        EnableItem(m_window, kDropAll, IsMissing(m_path));
        MessageBeep();
        return true;
    }

    void Search() {
        const std::string name = ExtractPathFileName(m_path);
        FileDialog dialog{.owner = m_window,
                          .title = LoadString(kLocateFile),
                          .folder = SplitPath(m_path).folder,
                          .filters = {{name, name}, {LoadString(kAllFiles), "*"}}};
        const std::string found = ChooseFileToOpen(std::move(dialog));
        if (found.empty()) return;
        if (found.size() > kLongestJobPath) {  // it would be cut when the job is saved
            ShowWarning(kPathTooLong);
            return;
        }
        m_result.path = found;
        SetItemText(m_window, kNewFolder, SplitPath(found).folder);
        EnableItem(m_window, kChange, true);
        EnableItem(m_window, kChangeAll, true);
        SetFocus(GetDlgItem(m_window, kChange));  // else Enter would search again
    }

    bool OnCommand(int control, int) override {
        const auto answer = [this](MissingPicture::Answer chosen) {
            m_result.answer = chosen;
            return m_done = true;
        };
        switch (control) {
            case kSearch:
                Search();
                return true;
            case kChange:
                return answer(MissingPicture::kChange);
            case kChangeAll:
                return answer(MissingPicture::kChangeAll);
            case kDrop:
                return answer(MissingPicture::kDrop);
            case kDropAll:
                return answer(MissingPicture::kDropAll);
            default:
                return false;
        }
    }

    const std::string m_path;
    MissingPicture m_result;
};

}  // namespace

AskForPicture AskForMissingPictures(HWND owner) {
    return [owner, isStopped = false](const std::string& path) mutable {
        const MissingPicture answer =
            isStopped ? MissingPicture() : MissingPictureDialog(owner, path).Ask();
        isStopped = answer.answer == MissingPicture::kStop;
        return answer;
    };
}

}  // namespace qm
