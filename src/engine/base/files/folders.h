// Work on whole folders and trees, and the opening of the program's own store files. Used by the
// record store, the albums, the light table and the file cache.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/files.h"

namespace qm {

// Opens the file `name` in the folder of `path` (whose own file name doesn't count), or in the
// product's data folder when `path` is empty. Makes it when missing. Nobody else can open it in
// this way at the same time.
FileHandle OpenFileInFolder(const std::string& name, const std::string& path);
// The same for a file that must be there.
FileHandle OpenExistingFile(const std::string& path);

bool IsFolder(const std::string& path);
// The system says that nothing has this name. A file that it can't look at now, since a network
// disk doesn't answer, isn't missing. Ask this before anything is deleted, replaced or forgotten.
bool IsMissing(const std::string& path);
// A path that ends in "/" exists when that folder has something in it.
bool CheckPathExists(const std::string& path);
// False for a file on an optical disc, which can't be written and may be taken out.
bool IsOffCdrom(const std::string& path);
// Makes every missing folder of the path; true when all are there afterwards.
bool CreateFolderPath(const std::string& path);
// The path of a folder with its closing "/", made when it is missing. Nothing without a parent or
// when that fails.
std::optional<std::string> CreateFolderBelow(const std::optional<std::string>& parent,
                                             const std::string& name);

// Deletes the files directly in the folder and leaves its sub-folders alone.
void DeleteFolderFiles(const std::string& folder);
// Deletes a folder without sub-folders; one that has any stays as it is. Of a link to a folder only
// the link goes. True when it is gone.
bool DeleteFolder(const std::string& folder);
// Deletes the folder and all below it. Links are deleted, not what they lead to.
bool DeleteFolderTree(const std::string& folder);
// Copies everything in `from` into the folder `to`, replacing files of the same name.
bool CopyFolderContents(const std::string& from, const std::string& to);
// Moves the file `name` from the folder of one path to the folder of another.
bool MoveFileToFolder(const std::string& name, const std::string& from, const std::string& to);

// Depths count the folder itself: 1 looks only into it, 0 has no limit.
int64_t GetFolderSize(const std::string& folder, int depth);
// The file that was created first.
std::optional<std::string> FindOldestFile(const std::string& folder, int depth);
// Upper and lower case are the same, as for companion files that a camera names "IMG_1.THM".
std::optional<std::string> FindFileInTree(const std::string& folder, const std::string& name,
                                          int depth);
// Its name, without the path.
std::optional<std::string> FindFirstSubfolder(const std::string& folder);

}  // namespace qm
