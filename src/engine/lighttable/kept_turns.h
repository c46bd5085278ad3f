// Turns that people give pictures on the light table and that their files can't take. They are kept
// here until the picture is opened, by whichever run of the program. Albums keep those of their own
// pictures in their files; all others have one file.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/renamed_paths.h"
#include "engine/lighttable/picture_item.h"

namespace qm {

using TurnsByPath = std::map<std::string, WaitingTurn>;

// Of the pictures in one folder (without a closing "/"), unless their files have changed since.
TurnsByPath ReadKeptTurns(const std::string& folder);
std::optional<WaitingTurn> FindKeptTurn(const std::string& path);
// Without a turn the picture stands as its file says. `SaveKeptTurns` writes all such changes; what
// can't be written yet counts for this run, and is tried again the next time.
void KeepTurn(const std::string& path, const std::optional<WaitingTurn>& turn);
void SaveKeptTurns();
// For a picture that is opened: how to stand, unless it has been told so before.
std::optional<Orientation> TakeKeptTurn(const std::string& path);

// After it has happened to files or folders. Albums take care of what leaves them.
void RenameKeptTurns(const RenamedPaths& renamed);
void CopyKeptTurns(const RenamedPaths& copied);

}  // namespace qm
