// Asks for files and folders with the desktop's own dialogs. The program's other windows are held
// back meanwhile.
#pragma once

#include <string>

#include "platform/services.h"

namespace qm {

// Each answers an empty path when the person cancelled.
std::string ChooseFileToOpen(FileDialog dialog);
// With a small picture and the size of the selected file.
std::string ChooseFileToOpenWithPreview(FileDialog dialog);
// Asks before an existing file is replaced.
std::string ChooseFileToSave(FileDialog dialog);
// Ends with "/".
std::string BrowseForFolder(HWND owner, std::string_view title, const std::string& folder);

// Lets the person choose a picture that the program can read.
std::string ChooseImageFile(HWND owner, const std::string& folder);

// "117K", "2.5M".
std::string FormatFileSize(int64_t bytes);

}  // namespace qm
