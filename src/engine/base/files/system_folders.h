// Where the program itself lies, and the folders that the desktop gives each user. Paths have their
// closing "/".
#pragma once

#include <optional>
#include <string>

namespace qm {

// The library that holds the engine, and its folder.
std::string GetModulePath();
std::string GetModuleFolder();

// For data of this user's programs; nothing when the user has no home.
std::optional<std::string> GetUserDataFolder();
std::optional<std::string> GetDesktopFolder();
// The pictures folder, made when missing; without one the documents folder, else the home folder.
std::optional<std::string> GetPicturesFolder();

// Where a link in the file system leads in the end; nothing when its target is missing.
std::optional<std::string> ResolveShellLink(const std::string& path);

}  // namespace qm
