#include "engine/batch/companion_files.h"

#include <unistd.h>

#include <cerrno>
#include <string_view>

#include "engine/base/files/file_names.h"
#include "engine/base/files/name_spelling.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/files/system_folders.h"
#include "engine/source/picture_stores.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

// Other programs may take a free name before the file gets it.
constexpr int kMostNames = 100;

std::string_view CompanionExtension(const std::string& picture, Companions companions) {
    for (const std::string_view raw : {"crw", "mrw", "orf"}) {
        if (HasFileExtension(picture, raw)) return ".thm";
    }
    const bool wantsJpeg = companions == Companions::kThumbnailsAndJpegs;
    return wantsJpeg && HasFileExtension(picture, "raw") ? ".jpg" : "";
}

std::optional<std::string> Find(const std::string& picture, Companions companions) {
    const std::string_view extension = CompanionExtension(picture, companions);
    if (extension.empty()) return std::nullopt;
    const PathPieces pieces = SplitPath(picture);
    std::optional<std::string> found;
    for (const FolderEntry& entry : ListFolder(pieces.folder)) {
        const PathPieces other = SplitPath(entry.name);
        if (!entry.status.isRegularFile || !EqualsIgnoringCase(other.extension, extension))
            continue;
        if (other.name == pieces.name) return pieces.folder + entry.name;
        if (EqualsIgnoringCase(other.name, pieces.name)) found = pieces.folder + entry.name;
    }
    return found;
}

// Where the companion goes when the picture goes to `picture`.
std::string FollowingPath(const std::string& companion, const std::string& picture) {
    const PathPieces pieces = SplitPath(picture);
    return pieces.folder + pieces.name + SplitPath(companion).extension;
}

// From another folder a link may need another path to its picture.
MoveResult MoveLink(const std::string& from, const std::string& to) {
    const std::optional<std::string> picture = ResolveShellLink(from);
    if (!picture) return MoveFile(from, to);
    if (symlink(picture->c_str(), to.c_str()) != 0) {
        // Memory cards can't hold links; there the picture itself arrives.
        return errno == EEXIST ? MoveResult::NameTaken : MoveFile(from, to);
    }
    if (unlink(from.c_str()) == 0) return MoveResult::Done;
    unlink(to.c_str());
    return MoveResult::Failed;
}

MoveResult Transfer(const std::string& from, const std::string& to, bool isMove,
                    const CopyProgress& progress) {
    const std::optional<FileStatus> status = GetFileStatus(from);
    const bool staysInFolder = SplitPath(from).folder == SplitPath(to).folder;
    if (isMove && status && status->isLink && !staysInFolder) return MoveLink(from, to);
    return isMove ? MoveFile(from, to, progress) : CopyFile(from, to, progress);
}

MoveResult TransferWithCompanion(const std::string& from, const std::string& to, bool isMove,
                                 const CopyProgress& progress, Companions companions) {
    const std::optional<std::string> companion = Find(from, companions);
    if (!companion) return Transfer(from, to, isMove, progress);
    if (GetFileStatus(to) && !(isMove && IsOtherSpelling(from, to))) return MoveResult::NameTaken;
    const std::string beside = FollowingPath(*companion, to);
    const bool isNamed = isMove && beside == *companion;  // its capitals were others
    if (isNamed) return Transfer(from, to, isMove, progress);
    // First the small file: it is easily brought back. A disk that was pulled out gives nothing
    // back, so what goes to another one stays until its picture has arrived.
    const bool isMoved = isMove && AreOnOneDisk(*companion, SplitPath(beside).folder);
    const FileMark copied = GetFileMark(*companion);
    const MoveResult result = Transfer(*companion, beside, isMoved, {});
    if (result != MoveResult::Done) return result;
    const MoveResult main = Transfer(from, to, isMove, progress);
    const bool isDone = main == MoveResult::Done;
    if (isMoved && !isDone) MoveFile(beside, *companion);
    if (!isMoved && !isDone) unlink(beside.c_str());
    // Another program may have changed it meanwhile.
    const bool isCopied = !isMoved && GetFileMark(*companion) == copied;
    if (isMove && isDone && isCopied) unlink(companion->c_str());
    return main;
}

}  // namespace

std::optional<std::string> FindCompanion(const std::string& picture) {
    return Find(picture, Companions::kThumbnails);
}

MoveResult TransferPicture(const std::string& from, const std::string& to, bool isMove,
                           const CopyProgress& progress, Companions companions) {
    const MoveResult result = TransferWithCompanion(from, to, isMove, progress, companions);
    if (result == MoveResult::Done && !isMove) CopyPictureWork(from, to);
    return result;
}

std::optional<std::string> TransferPictureIntoFolder(const std::string& from,
                                                     const std::string& folder, bool isMove,
                                                     const CopyProgress& progress,
                                                     const PhotographFiles& photograph) {
    const std::optional<std::string> companion = FindCompanion(from);
    const auto isTaken = [&](const std::string& path) {
        return GetFileStatus(path) || !IsFreeForAll(photograph, path) ||
               (companion && GetFileStatus(FollowingPath(*companion, path)));
    };
    const PathPieces pieces = SplitPath(from);
    const bool isRenamed =
        !photograph.newName.empty() && !EqualsIgnoringCase(photograph.newName, pieces.name);
    const std::string wanted = (folder.ends_with('/') ? folder : folder + "/") +
                               (isRenamed ? photograph.newName : pieces.name) + pieces.extension;
    for (int attempt = 0; attempt < kMostNames; ++attempt) {
        const std::string target = MakeNamesakeFileName(wanted, isTaken);
        const MoveResult result = TransferPicture(from, target, isMove, progress);
        if (result == MoveResult::Done) return target;
        if (result != MoveResult::NameTaken) return std::nullopt;
    }
    return std::nullopt;
}

}  // namespace qm
