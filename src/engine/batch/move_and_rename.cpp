#include "engine/batch/move_and_rename.h"

#include <algorithm>
#include <set>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/name_spelling.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/companion_files.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/photographs.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr size_t kTemplateSize = 1024;

std::string EffectiveTemplate(const std::string& nameTemplate) {
    return nameTemplate.size() > 1 ? nameTemplate : "%oN99";
}

// Builds names that files can have.
class NewNames {
 public:
    explicit NewNames(const std::string& nameTemplate)
        : m_builder(EffectiveTemplate(nameTemplate)) {}

    // Empty when the template gives the file no proper name.
    std::string Next(const std::string& file) {
        const std::string old = ExtractPathFileName(file);
        const int64_t before = m_builder.FirstIndex();
        std::string name = m_builder.Build(old, SplitPath(file).folder);
        m_countsOn = m_builder.FirstIndex() != before;
        if (name.ends_with('.')) name.pop_back();
        const bool isHidden = name.starts_with('.') && !old.starts_with('.');
        return IsPlainFileName(name) && !isHidden ? name : std::string();
    }
    // Whether the next name for the same file will be another one.
    bool CountsOn() const { return m_countsOn; }

 private:
    RenameNameBuilder m_builder;
    bool m_countsOn = false;
};

std::string FirstName(const std::string& file, const PhotographFiles& photograph, NewNames& names) {
    return photograph.newName.empty() ? names.Next(file)
                                      : photograph.newName + SplitPath(file).extension;
}

std::vector<std::string> NameAll(const std::vector<std::string>& files, NewNames& names) {
    Photographs photographs(files);
    std::vector<std::string> result;
    for (const std::string& file : files) {
        PhotographFiles& photograph = photographs.Of(file);
        result.push_back(FirstName(file, photograph, names));
        photograph.newName = SplitPath(result.back()).name;
    }
    return result;
}

// Without extension, of the files in the folder that aren't to be renamed. Beside a file of another
// kind a new number would make two photographs look like one.
std::set<std::string> ListTakenNames(const std::string& folder,
                                     const std::vector<std::string>& files) {
    const std::set<std::string> own(files.begin(), files.end());
    std::set<std::string> names;
    for (const FolderEntry& entry : ListFolder(folder)) {
        if (!own.contains(folder + entry.name))
            names.insert(ToUpperAscii(SplitPath(entry.name).name));
    }
    return names;
}

// Whether each file finds its new name free when they are renamed one after the other.
bool AreFreeInTurn(const std::vector<RenamedFile>& series) {
    std::set<std::string> before;
    for (const RenamedFile& file : series) before.insert(file.from);
    std::set<std::string> taken = before;
    return std::ranges::all_of(series, [&](const RenamedFile& file) {
        if (file.to == file.from) return true;
        if (!before.contains(file.to) && GetFileStatus(file.to)) return false;
        taken.erase(file.from);
        return taken.insert(file.to).second;
    });
}

// A series that moves on by some numbers ("IMG_1" to "IMG_9" become "IMG_2" to "IMG_10") must begin
// at its end. Empty when it needn't, or when that doesn't help.
std::vector<RenamedFile> RenameFromTheEnd(const std::vector<std::string>& files, NewNames& names) {
    const std::vector<std::string> newNames = NameAll(files, names);
    std::vector<RenamedFile> series;
    for (size_t i = 0; i < files.size(); ++i)
        series.push_back({files[i], SplitPath(files[i]).folder + newNames[i]});
    if (AreFreeInTurn(series)) return {};
    std::ranges::reverse(series);
    return AreFreeInTurn(series) ? series : std::vector<RenamedFile>();
}

}  // namespace

std::array<uint8_t, kMoveAndRenameRecordSize> EncodeMoveAndRename(
    const MoveAndRenameSettings& settings) {
    std::array<uint8_t, kMoveAndRenameRecordSize> record{};
    std::ranges::copy(CutText(settings.nameTemplate, kTemplateSize - 1), record.begin());
    WriteField(std::span<uint8_t>(record), kTemplateSize, static_cast<int32_t>(settings.action));
    return record;
}

std::optional<MoveAndRenameSettings> DecodeMoveAndRename(std::span<const uint8_t> bytes) {
    if (bytes.size() != kMoveAndRenameRecordSize) return std::nullopt;
    MoveAndRenameSettings settings;
    settings.nameTemplate = LoadText({reinterpret_cast<const char*>(bytes.data()), kTemplateSize});
    const int32_t action = ReadField<int32_t>(bytes, kTemplateSize).value_or(0);
    settings.action = static_cast<FileAction>(std::clamp(action, 0, 2));
    return settings;
}

std::vector<std::string> PreviewNewNames(const std::vector<std::string>& files,
                                         const std::string& nameTemplate) {
    NewNames names(nameTemplate);
    return NameAll(files, names);
}

MoveAndRenameResult MoveAndRename(const std::vector<std::string>& files,
                                  const MoveAndRenameSettings& settings, const std::string& folder,
                                  const std::function<bool(const MoveAndRenameStep&)>& step) {
    constexpr int64_t kStepsOfFile = 100;
    const bool staysInFolder = settings.action == FileAction::kLeave;
    const int64_t total = static_cast<int64_t>(files.size()) * kStepsOfFile;
    MoveAndRenameResult result;
    if (!staysInFolder &&
        (!folder.starts_with('/') || IsDiskAway(folder) || !CreateFolderPath(folder))) {
        result.failed = files;
        return result;
    }
    const std::string target = folder.ends_with('/') ? folder : folder + "/";
    NewNames names(settings.nameTemplate);
    std::vector<RenamedFile> series;
    if (staysInFolder) series = RenameFromTheEnd(files, names);
    Photographs photographs(series.empty() ? files : std::vector<std::string>());
    if (series.empty()) {
        names = NewNames(settings.nameTemplate);
        for (const std::string& file : files) series.push_back({file, {}});  // named in its turn
    }
    std::set<std::string> taken;
    if (!staysInFolder) taken = ListTakenNames(target, files);
    int64_t before = 0;

    // A JPEG file that is listed itself doesn't go along with its raw file a second time.
    const auto companionsOf = [&](const std::string& file) {
        const PathPieces raw = SplitPath(file);
        const bool isListed =
            HasFileExtension(file, "raw") && std::ranges::any_of(files, [&](const auto& other) {
                const PathPieces pieces = SplitPath(other);
                return pieces.folder == raw.folder && EqualsIgnoringCase(pieces.name, raw.name) &&
                       EqualsIgnoringCase(pieces.extension, ".jpg");
            });
        return isListed ? Companions::kThumbnails : Companions::kThumbnailsAndJpegs;
    };

    // Answers the new path, empty when there is none.
    const auto bring = [&](const std::string& file, const std::string& given) -> std::string {
        PhotographFiles& photograph = photographs.Of(file);
        const std::string wanted =
            given.empty() ? FirstName(file, photograph, names) : ExtractPathFileName(given);
        const std::string start = staysInFolder ? SplitPath(file).folder : target;
        const CopyProgress progress = [&](int64_t done, int64_t size) {
            const int64_t part = size > 0 ? done * kStepsOfFile / size : kStepsOfFile;
            result.wasCancelled = !step({file, {}, before + part, total});
            return !result.wasCancelled;
        };
        std::string name = wanted;
        for (int64_t number = 0; !name.empty(); ++number) {
            const std::string path = start + name;
            const bool isMove = settings.action != FileAction::kCopy;
            const bool isTaken =
                names.CountsOn() && taken.contains(ToUpperAscii(SplitPath(name).name));
            MoveResult moved = MoveResult::NameTaken;
            if (isMove && path == file) {
                moved = MoveResult::Done;
            } else if (!isTaken && IsFreeForAll(photograph, path)) {
                moved = TransferPicture(file, path, isMove, progress, companionsOf(file));
            }
            if (moved == MoveResult::Done) {
                photographs.Leave(file, path);
                return path;
            }
            if (moved == MoveResult::Failed) break;
            name = names.CountsOn() ? names.Next(file) : std::to_string(number) + "_" + wanted;
            if (!IsPlainFileName(name)) break;
        }
        return {};
    };

    for (const auto& [file, given] : series) {
        if (!step({file, {}, before, total})) {
            result.wasCancelled = true;
            break;
        }
        const std::string path = bring(file, given);
        if (result.wasCancelled && path.empty()) break;
        before += kStepsOfFile;
        if (path.empty()) {
            result.failed.push_back(file);
        } else {
            result.done.push_back({file, path});
            step({file, path, before, total});
        }
    }
    return result;
}

}  // namespace qm
