/*
 * Tries each path in the trash first, without a question, and then asks once about those the trash
 * didn't take; a yes deletes them for good. Before both steps a path is compared with its
 * `SeenFiles` record, so that one changed meanwhile is left alone. Paths that couldn't be deleted
 * are named in one warning and answered together with those the person chose to keep. The
 * remaining functions turn text numbers and paths into questions and messages.
 */
#include "windows/kit/notices/trash.h"

#include <unistd.h>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_with_files.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/notices/alert_dialogs.h"

namespace qm {
namespace {

constexpr int kDeleteForGood = 61901, kNotDeleted = 61905, kChangedPictures = 61910,
              kNothingDropped = 62820, kLeftOut = 62643;

bool CanBeDeleted(const std::string& path) {
    // Removing a name changes the folder that holds it, so the rights of that folder decide, not
    // those of the file.
    return access((RemovePathFileName(path) + "/").c_str(), W_OK | X_OK) == 0;
}

bool DeleteForGood(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    // A link to a folder must go to `unlink`; deleting it as a tree could reach the files behind
    // it.
    const bool isTree = status && status->isFolder && !status->isLink;
    return isTree ? DeleteFolderTree(path) : unlink(path.c_str()) == 0;
}

void ShowWithReason(int textId, const std::vector<std::string>& paths, const std::string& reason) {
    ShowWarning(TextWithFileNames(textId, paths) + (reason.empty() ? "" : "\n\n" + reason));
}

bool AskAboutFiles(HWND owner, int textId, const std::vector<std::string>& paths) {
    return Confirm(owner, TextWithFileNames(textId, paths));
}

}  // namespace

std::vector<std::string> MoveFilesToTrash(HWND owner, const std::vector<std::string>& paths) {
    return MoveFilesToTrash(owner, paths, SeenFiles(paths));
}

std::vector<std::string> MoveFilesToTrash(HWND owner, const std::vector<std::string>& paths,
                                          const SeenFiles& seen) {
    std::vector<std::string> kept, failed;
    for (const std::string& path : paths) {
        // `failed` is never offered for deletion; `kept` holds only what the question below is
        // about.
        if (!seen.IsSame(path) || !CanBeDeleted(path)) {
            failed.push_back(path);
        } else if (!MoveToTrash(path)) {
            kept.push_back(path);
        }
    }
    if (!kept.empty() && AskAboutFiles(owner, kDeleteForGood, kept)) {
        // Compared again, since files can change while the question is open. What the person
        // declines stays in `kept` and gets no warning.
        std::erase_if(kept, [&](const std::string& path) {
            return seen.IsSame(path) && DeleteForGood(path);
        });
        failed.insert(failed.end(), kept.begin(), kept.end());
        kept.clear();
    }
    if (!failed.empty())
        ShowWithReason(kNotDeleted, failed,
                       DescribeWriteObstacle(RemovePathFileName(failed.front()), 0));
    kept.insert(kept.end(), failed.begin(), failed.end());
    return kept;
}

bool MayUseChangedPictures(HWND owner, const std::vector<std::string>& paths) {
    return paths.empty() || AskAboutFiles(owner, kChangedPictures, paths);
}

void ShowNotCopied(int textId, const std::vector<std::string>& files, const std::string& folder,
                   bool isMove) {
    if (!files.empty()) ShowWithReason(textId, files, DescribeCopyObstacle(files, folder, isMove));
}

void ShowLeftOut(const std::vector<std::string>& paths) {
    if (!paths.empty()) ShowWarning(TextWithFileNames(kLeftOut, paths));
}

void ShowNothingDropped() { ShowWarning(kNothingDropped); }

void ShowNotOpened(int textId, const std::string& path) {
    const std::string unreadable = DescribeCopyObstacle({path}, "");
    ShowError(unreadable.empty() ? LoadString(textId) : unreadable);
}

}  // namespace qm
