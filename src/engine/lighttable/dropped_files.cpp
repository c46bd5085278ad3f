#include "engine/lighttable/dropped_files.h"

#include <unistd.h>

#include <optional>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/batch/companion_files.h"
#include "engine/image/progress.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kCopyingFiles = 16048;

}  // namespace

DroppedFiles CopyDroppedFiles(const std::vector<std::string>& files, const std::string& folder,
                              bool isMove) {
    constexpr int64_t kStepsOfFile = 1000;
    const std::string start = folder.ends_with('/') ? folder : folder + "/";
    const int count = static_cast<int>(files.size());
    DroppedFiles result;
    Photographs photographs(files);
    const ProgressScope scope(kCopyingFiles);
    for (int i = 0; i < count && !result.wasCancelled; ++i) {
        const std::string& source = files[i];
        const auto step = [&](int64_t done, int64_t size) {
            const int64_t part = size > 0 ? done * kStepsOfFile / size : kStepsOfFile;
            result.wasCancelled =
                StepProgress(i * kStepsOfFile + part, count * kStepsOfFile, i + 1, count);
            return !result.wasCancelled;
        };
        if (!step(0, 1)) break;
        const auto status = GetFileStatus(source);
        const bool isLink = status && status->isLink;
        const std::string file = isLink ? ResolveShellLink(source).value_or("") : source;
        if (!status || !status->isRegularFile || file.empty()) {
            result.failed.push_back(source);
            continue;
        }
        if (isMove && AreSameFile(SplitPath(source).folder, start)) continue;
        const std::optional<std::string> target = TransferPictureIntoFolder(
            file, folder, isMove && !isLink, step, photographs.Of(source));
        photographs.Leave(source, target.value_or(""));
        if (target && isMove && isLink && unlink(source.c_str()) != 0) {
            // What can't be taken away wasn't moved; two pictures would surprise the person.
            unlink(target->c_str());
            result.failed.push_back(source);
        } else if (target) {
            result.arrived.push_back({source, *target});
        } else if (!result.wasCancelled) {
            result.failed.push_back(source);
        }
    }
    return result;
}

}  // namespace qm
