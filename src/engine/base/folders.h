// Work on whole folders and trees, and the opening of the program's own store files. Used by the
// record store, the albums, the light table and the file cache.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/files.h"

namespace qm {

bool IsFolder(const std::string& path);
// A path that ends in "/" exists when that folder has something in it.
bool CheckPathExists(const std::string& path);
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

// Depths count the folder itself: 1 looks only into it, 0 has no limit.
int64_t GetFolderSize(const std::string& folder, int depth);
// Upper and lower case are the same, as for companion files that a camera names "IMG_1.THM".
std::optional<std::string> FindFileInTree(const std::string& folder, const std::string& name,
                                          int depth);
// Its name, without the path.
std::optional<std::string> FindFirstSubfolder(const std::string& folder);

}  // namespace qm
