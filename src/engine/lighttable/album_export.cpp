#include "engine/lighttable/album_export.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <unordered_map>

#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/name_order.h"
#include "engine/batch/companion_files.h"
#include "engine/source/picture_identity.h"
#include "engine/source/picture_stores.h"
#include "platform/base/files.h"

namespace qm {
namespace {

std::string TargetOf(const std::string& picture, const std::string& folder) {
    return (folder.ends_with('/') ? folder : folder + "/") + ExtractPathFileName(picture);
}

// Cameras without a clock give all pictures the same time.
bool IsUntouchedCopy(const std::string& file, const std::string& copy) {
    const FileMark first = GetFileMark(file), second = GetFileMark(copy);
    return first.size == second.size && std::abs(first.modified - second.modified) <= kRoughTime &&
           HaveSameContent(IdentifyPicture(file), IdentifyPicture(copy));
}

// A link of the name is replaced, not the picture that it leads to.
bool CopyReplacing(const std::string& from, const std::string& to, const CopyProgress& progress) {
    const std::optional<FileStatus> status = GetFileStatus(to);
    if (status && !status->isLink && AreSameFile(from, to)) return true;
    if (CopyFile(from, to, progress) == MoveResult::Done) return true;
    if (IsFolder(to) && !(status && status->isLink)) return false;
    const std::string whole =
        MakeUniqueFileName(SplitPath(to).folder + ".qm_export",
                           [](auto& path) { return GetFileStatus(path).has_value(); });
    if (CopyFile(from, whole, progress) != MoveResult::Done) return false;
    if (std::rename(whole.c_str(), to.c_str()) == 0) return true;
    unlink(whole.c_str());
    return false;
}

}  // namespace

std::vector<bool> MarkDuplicateNames(const std::vector<std::string>& names) {
    std::unordered_map<std::wstring, size_t> first;
    std::vector<bool> isDuplicate(names.size());
    for (size_t i = 0; i < names.size(); ++i) {
        const auto [known, isNew] = first.try_emplace(FoldName(names[i]), i);
        if (!isNew) isDuplicate[i] = isDuplicate[known->second] = true;
    }
    return isDuplicate;
}

std::vector<std::string> FindChangedCopies(const std::vector<std::string>& pictures,
                                           const std::string& folder,
                                           const ProgressReport& progress) {
    const auto isChanged = [&](const std::string& file) {
        const std::string copy = TargetOf(file, folder);
        return !IsMissing(copy) && !AreSameFile(file, copy) && !IsUntouchedCopy(file, copy);
    };
    std::vector<std::string> changed;
    int64_t done = 0;
    for (const std::string& picture : pictures) {
        if (progress && !progress(done++, std::ssize(pictures))) break;
        const std::optional<std::string> companion = FindCompanion(picture);
        if (isChanged(picture) || (companion && isChanged(*companion))) changed.push_back(picture);
    }
    return changed;
}

std::vector<std::string> FindNamesakes(const std::vector<std::string>& pictures,
                                       const std::string& folder, const ProgressReport& progress) {
    std::vector<std::string> namesakes;
    int64_t done = 0;
    for (const std::string& picture : pictures) {
        if (progress && !progress(done++, std::ssize(pictures))) break;
        const std::string target = TargetOf(picture, folder);
        if (GetFileStatus(target) &&
            ComparePhotographs(IdentifyPicture(target), IdentifyPicture(picture)) !=
                SamePhotograph::kYes)
            namesakes.push_back(picture);
    }
    return namesakes;
}

ExportResult ExportPictures(const std::vector<std::string>& pictures, const std::string& folder,
                            const ProgressReport& progress) {
    constexpr int64_t kStepsOfFile = 1000;
    const int64_t total = static_cast<int64_t>(pictures.size()) * kStepsOfFile;
    int64_t before = 0;
    ExportResult result;
    for (const std::string& picture : pictures) {
        const auto step = [&](int64_t done, int64_t size) {
            const int64_t part = size > 0 ? done * kStepsOfFile / size : kStepsOfFile;
            result.wasCancelled = result.wasCancelled || !progress(before + part, total);
            return !result.wasCancelled;
        };
        if (!step(0, 1)) break;
        const std::optional<std::string> companion = FindCompanion(picture);
        const std::string target = TargetOf(picture, folder);
        const bool isCopy = !AreSameFile(picture, target);
        const bool isDone =
            CopyReplacing(picture, target, step) &&
            (!companion || CopyReplacing(*companion, TargetOf(*companion, folder), {}));
        if (result.wasCancelled) break;
        if (!isDone) result.failed.push_back(picture);
        if (isDone && isCopy) {
            CopyPictureWork(picture, target);
            result.copied.push_back(picture);
        }
        before += kStepsOfFile;
    }
    return result;
}

}  // namespace qm
