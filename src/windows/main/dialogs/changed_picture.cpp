#include "windows/main/dialogs/changed_picture.h"

#include <map>

#include "dialogs/changed_picture.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/filled_text.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/main/preview/asked_picture.h"

namespace qm {
using namespace dialogs::changed_picture;
namespace {

struct Answer {
    bool keepsFrames = false;
    bool isForFolder = false;
};

class ChangedPictureDialog : public DialogPanelBase {
 public:
    ChangedPictureDialog(HWND owner, const std::string& path)
        : DialogPanelBase(owner, kDialog), m_path(path) {}
    Answer Ask() {
        Run();
        return m_answer;
    }

 private:
    bool OnInitDialog() override {
        constexpr int kKeepFrames = 60378;
        SetItemText(m_window, kQuestion,
                    FillText(LoadString(kKeepFrames), {ExtractPathFileName(m_path)}));
        return true;
    }
    bool OnCommand(int control, int) override {
        if (control != IDOK && control != IDCANCEL) return true;
        m_answer = {control == IDOK, IsItemChecked(m_window, kForFolder)};
        return m_done = true;
    }

    const std::string& m_path;
    Answer m_answer;
};

}  // namespace

bool AskWhetherToKeepFrames(HWND owner, const std::string& path) {
    struct Given {
        FileMark file;
        bool keepsFrames = false;
    };
    static std::map<std::string, Given> answers;  // by path
    const FileMark file = GetFileMark(path);
    const auto known = answers.find(path);
    if (known != answers.end() && known->second.file == file) return known->second.keepsFrames;
    const AskedPicture shown(path);
    const Answer answer = ChangedPictureDialog(owner, path).Ask();
    answers[path] = {file, answer.keepsFrames};
    if (!answer.isForFolder) return answer.keepsFrames;
    const std::string folder = SplitPath(path).folder;
    for (const FolderEntry& entry : ListFolder(folder)) {
        Given& other = answers[folder + entry.name];
        const FileMark mark = MarkOf(entry.status);
        if (other.file != mark) other = {mark, answer.keepsFrames};
    }
    return answer.keepsFrames;
}

}  // namespace qm
