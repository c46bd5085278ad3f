// Deleting files and folders of the person: everything goes to the trash of the desktop, from where
// it can be taken back.
#pragma once

#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "platform/window.h"

namespace qm {

// What has no trash, as on some memory cards and network disks, is deleted for good if the person
// says so. Links are deleted, not what they lead to. Answers the paths that are still there; the
// person has been told why.
std::vector<std::string> MoveFilesToTrash(HWND owner, const std::vector<std::string>& paths);
// The same, after a question about them: what isn't as it was `seen` before that stays.
std::vector<std::string> MoveFilesToTrash(HWND owner, const std::vector<std::string>& paths,
                                          const SeenFiles& seen);

// Where nobody can know whether pictures were edited or others have got their names since a person
// chose them for a job or a page: whether they are wanted as they are now. True without any.
bool MayUseChangedPictures(HWND owner, const std::vector<std::string>& paths);

// After copying or moving: warns of files that couldn't be brought into the folder, and says why.
void ShowNotCopied(int textId, const std::vector<std::string>& files, const std::string& folder,
                   bool isMove = false);
// When only the pictures were taken along: names the others, which people may believe to be safe.
void ShowLeftOut(const std::vector<std::string>& paths);
// When files were dropped and none of them has a path: a drag from the trash, a camera or a
// browser.
void ShowNothingDropped();
// For a chosen file: that it can't be read now, else the text, which says what is wrong with it.
void ShowNotOpened(int textId, const std::string& path);

}  // namespace qm
