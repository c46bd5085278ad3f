// The picture files of a folder, listed and sorted. The light table browses folders with it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "platform/base/files.h"

namespace qm {

struct ListedFile {
    std::string name;
    FileMark mark;
};

// Whether the entry of a folder listing is a picture that the program can open. Files whose name
// begins with "." are hidden from people.
bool IsPicture(const std::string& folder, const FolderEntry& entry);

// What was taken with the camera but is no picture for this program, such as a film. People who
// empty the card lose it.
bool IsOtherRecording(const std::string& folder, const FolderEntry& entry);
// Such files, and folders with anything in them. `folder` ends with "/".
std::vector<std::string> ListLeftOut(const std::string& folder);

// Folders don't count, links do when they lead to a picture. `folder` ends with "/".
int CountSupportedFiles(const std::string& folder);
// At most so many, by name.
std::vector<ListedFile> ListSupportedFiles(const std::string& folder, size_t most);
// The file itself where the listed one is a link.
std::string GetListedFilePath(const std::string& folder, const ListedFile& file);

enum class FileOrder {
    kName,
    kSize,  // largest first
    kTime,  // newest first
    kExtension,
};
void SortFileList(std::vector<ListedFile>& files, FileOrder order);

}  // namespace qm
