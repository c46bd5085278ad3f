// Gives files new names from a template and leaves them where they are, or copies or moves them
// into a folder under these names. The light table does it with selected pictures and with those of
// memory cards. Files of one folder that differ in their extension only keep one name between them.
// Nothing is ever replaced. Files that stay where they are may get each other's names.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"

namespace qm {

enum class FileAction { kLeave = 0, kMove = 1, kCopy = 2 };

struct MoveAndRenameSettings {
    std::string nameTemplate;  // see `file_name_template.h`; up to one character keeps the names
    FileAction action = FileAction::kLeave;
    // Not stored. A file whose copy lies in the folder already isn't copied a second time.
    bool passesOverCopies = false;
};

// As stored settings have it.
inline constexpr size_t kMoveAndRenameRecordSize = 1028;
std::array<uint8_t, kMoveAndRenameRecordSize> EncodeMoveAndRename(
    const MoveAndRenameSettings& settings);
std::optional<MoveAndRenameSettings> DecodeMoveAndRename(std::span<const uint8_t> bytes);

// The new names; in another folder, as far as no file is in the way. Empty for those that no file
// can have: they would leave their folder, be too long, or begin with ".".
std::vector<std::string> PreviewNewNames(const std::vector<std::string>& files,
                                         const MoveAndRenameSettings& settings);

struct MoveAndRenameResult {
    std::vector<RenamedFile> done;    // also those that had their new name already
    std::vector<std::string> failed;  // as they were
    bool wasCancelled = false;
};
struct MoveAndRenameStep {
    const std::string& file;
    const std::string& newPath;  // once the file has arrived
    int64_t done;                // hundredths of a file
    int64_t total;
};
// Companion files come along. `step` answers false to stop. `folder` doesn't matter when the files
// are left in theirs; else it is made when missing.
MoveAndRenameResult MoveAndRename(const std::vector<std::string>& files,
                                  const MoveAndRenameSettings& settings, const std::string& folder,
                                  const std::function<bool(const MoveAndRenameStep&)>& step);

}  // namespace qm
