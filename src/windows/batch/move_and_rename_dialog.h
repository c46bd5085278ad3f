// The dialog in which people say how files are renamed and where they go, and the run that it
// starts. The light table opens it for selected pictures; the import from memory cards edits its
// settings with it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/batch/move_and_rename.h"
#include "platform/window.h"

namespace qm {

struct MoveAndRenameTask {
    std::vector<std::string> files;
    std::vector<std::string> albums;  // folders with their closing "/"
    std::string chosenAlbum;          // one of them; empty: the first
    std::string targetFolder;         // in place of an album
    MoveAndRenameSettings settings;
    // Asked before files lose their place or name. False when they may not, which the person has
    // been told.
    std::function<bool(const std::vector<std::string>& files)> mayTakeAway = {};
};

// Asks and carries it out. What failed is told to the person. Nothing in `done` when they cancelled
// the dialog, or the files must stay.
MoveAndRenameResult RunMoveAndRename(HWND owner, MoveAndRenameTask task);
// Only edits the settings; the target is chosen elsewhere. False when the person cancelled.
bool RunMoveAndRenameDialog(HWND owner, const std::vector<std::string>& examples,
                            MoveAndRenameSettings& settings);

}  // namespace qm
