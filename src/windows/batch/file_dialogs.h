// Asks for files and folders with the desktop's own dialogs. The program's other windows are held
// back meanwhile.
#pragma once

#include <cstdint>
#include <string>

#include "platform/services.h"

namespace qm {

// Each answers an empty path when the person cancelled.
std::string ChooseFileToOpen(FileDialog dialog);
// `dialog` gets the chosen filter.
std::string ChooseFileToSave(FileDialog& dialog);
// Ends with "/".
std::string BrowseForFolder(HWND owner, std::string_view title, const std::string& folder);

// A picture that the program can read.
std::string ChooseImageFile(HWND owner, const std::string& folder);

// "117K", "2.5M".
std::string FormatFileSize(int64_t bytes);

}  // namespace qm
