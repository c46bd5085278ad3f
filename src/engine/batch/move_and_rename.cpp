#include "engine/batch/move_and_rename.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <system_error>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/companion_files.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/photographs.h"
#include "engine/batch/series_order.h"
#include "engine/formats/file_kinds.h"
#include "engine/source/picture_identity.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr size_t kTemplateSize = 1024;

// Builds names that files can have.
class NewNames {
 public:
    explicit NewNames(const std::string& nameTemplate)
        : m_builder(nameTemplate.size() > 1 ? nameTemplate : "") {}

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
    // After `wanted` was found taken, and `number` names after it.
    std::string NextFree(const std::string& file, const std::string& wanted, int64_t number) {
        return m_countsOn ? Next(file) : std::to_string(number) + "_" + wanted;
    }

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

// Their paths in capitals, which many disks don't tell apart.
using Paths = std::set<std::string>;

// What lies beside the files of a series and isn't one of them. Other photographs are also there
// without their extension.
Paths ListOtherFiles(const std::vector<std::string>& files) {
    Paths own, folders, others;
    for (const std::string& file : files) {
        own.insert(ToUpperAscii(file));
        folders.insert(SplitPath(file).folder);
        // It goes along.
        if (HasFileExtension(file, "raw"))
            own.insert(ToUpperAscii(GetPhotographKey(file)) + ".JPG");
    }
    for (const std::string& folder : folders) {
        std::error_code error;
        std::filesystem::directory_iterator entry(folder, error);
        for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
            const std::string path = ToUpperAscii(folder + entry->path().filename().string());
            if (own.contains(path)) continue;
            others.insert(path);
            const FileKind kind = ImageFileKindByName(path);
            if (kind == FileKind::kJpeg || kind == FileKind::kCameraRaw)
                others.insert(GetPhotographKey(path));
        }
    }
    return others;
}

// For files that stay in their folders. What others of the series leave is free.
std::vector<std::string> NameSeries(const std::vector<std::string>& files, NewNames& names) {
    Paths taken = ListOtherFiles(files);
    Photographs photographs(files);
    std::map<std::string, int64_t> numbers;  // the next ones, since thousands may want one name
    std::vector<std::string> result;
    for (const std::string& file : files) {
        const std::string folder = SplitPath(file).folder;
        PhotographFiles& photograph = photographs.Of(file);
        const auto isTaken = [&](const std::string& name) {
            // A new number beside it would make two photographs look like one.
            const std::string key = GetPhotographKey(folder + name);
            const bool isNumberTaken = names.CountsOn() && key != GetPhotographKey(file) &&
                                       taken.contains(ToUpperAscii(key));
            return isNumberTaken || photographs.IsKeptForOthers(file, name) ||
                   std::ranges::any_of(photograph.waiting, [&](const std::string& other) {
                       return taken.contains(ToUpperAscii(folder + SplitPath(name).name +
                                                          SplitPath(other).extension));
                   });
        };
        const std::string wanted = FirstName(file, photograph, names);
        std::string name = wanted;
        int64_t& number = numbers[folder + wanted];
        while (!name.empty() && isTaken(name)) name = names.NextFree(file, wanted, number++);
        taken.insert(ToUpperAscii(folder + name));
        photographs.Leave(file, name.empty() ? name : folder + name);
        result.push_back(name);
    }
    return result;
}

std::vector<SeriesStep> PlanSeries(const std::vector<std::string>& files, NewNames& names) {
    const std::vector<std::string> newNames = NameSeries(files, names);
    std::vector<RenamedFile> series;
    for (size_t i = 0; i < files.size(); ++i) {
        const std::string folder = newNames[i].empty() ? "" : SplitPath(files[i]).folder;
        series.push_back({files[i], folder + newNames[i]});
    }
    return OrderSeries(series);
}

// A JPEG file that is listed itself doesn't go along with its raw file a second time.
Companions CompanionsOf(const std::string& file, const std::vector<std::string>& files) {
    const auto isItsJpeg = [&](const std::string& other) {
        return HasFileExtension(other, "jpg") && GetPhotographKey(other) == GetPhotographKey(file);
    };
    const bool isListed = HasFileExtension(file, "raw") && std::ranges::any_of(files, isItsJpeg);
    return isListed ? Companions::kThumbnails : Companions::kThumbnailsAndJpegs;
}

// Brings one file after the other to its new name.
class FileMover {
 public:
    FileMover(const std::vector<std::string>& files, const MoveAndRenameSettings& settings,
              const std::string& folder, const std::function<bool(const MoveAndRenameStep&)>& step)
        : m_files(files),
          m_count(std::ssize(files)),
          m_action(settings.action),
          m_step(step),
          m_names(settings.nameTemplate) {
        if (m_action == FileAction::kLeave) {
            m_series = PlanSeries(files, m_names);
            return;
        }
        for (const std::string& file : files) m_series.push_back({file, {}});
        m_target = folder.ends_with('/') ? folder : folder + "/";
        m_photographs = Photographs(files);
        m_taken = ListTakenNames(m_target, files);
    }

    // Before all others, since their raw or JPEG files may have to follow them.
    void PassOverCopies() {
        const std::vector<FolderEntry> there = ListFolder(m_target);
        std::erase_if(m_series, [&](const SeriesStep& one) {
            if (m_result.wasCancelled || !Tell(one.file)) {
                m_result.wasCancelled = true;
                return false;
            }
            const std::string copy = FindCopy(one.file, there);
            if (!copy.empty()) m_photographs.Leave(one.file, copy);
            return !copy.empty();
        });
        m_count = std::ssize(m_series);
    }

    MoveAndRenameResult Run() {
        if (m_result.wasCancelled) return m_result;
        std::map<std::string, std::string> aside;  // where files wait for their new names
        for (const SeriesStep& one : m_series) {
            if (!Tell(one.file) && one.mayStop) {
                m_result.wasCancelled = true;
                break;
            }
            std::string& place = aside[one.file];
            std::string path = Bring(one.file, place.empty() ? one.file : place, one.to);
            if (m_result.wasCancelled && path.empty()) break;
            if (path.empty()) path = place;
            if (one.isAside) {
                place = path;
            } else if (path.empty()) {
                m_result.failed.push_back(one.file);
            } else {
                m_result.done.push_back({one.file, path});
                Tell(one.file, path);
            }
        }
        return m_result;
    }

 private:
    // Whatever it is called. Empty: there is none. Cameras without a clock give all pictures the
    // same time, so their pixels count, too, and those taken in the dark have the same pixels.
    // Hidden files were left by a program that was killed, and links may lead to the card itself.
    std::string FindCopy(const std::string& file, const std::vector<FolderEntry>& there) const {
        const FileMark mark = GetFileMark(file);
        const auto copy = std::ranges::find_if(there, [&](const FolderEntry& other) {
            if (other.name.starts_with('.') || other.status.isLink ||
                other.status.size != mark.size ||
                !MayBeSameFile(MarkOf(other.status), mark, kRoughTime))
                return false;
            const PictureIdentity own = IdentifyPicture(file);
            const PictureIdentity its = IdentifyPicture(m_target + other.name);
            return own.taken == its.taken && HaveSameContent(own, its);
        });
        return copy == there.end() ? std::string() : m_target + copy->name;
    }
    // Answers false to stop. `part`: hundredths of this file.
    bool Tell(const std::string& file, const std::string& newPath = {}, int64_t part = 0) const {
        const int64_t before = std::ssize(m_result.done) + std::ssize(m_result.failed);
        return m_step({file, newPath, before * 100 + part, m_count * 100});
    }
    // Answers the new path, empty when there is none. `place`: where the file is now.
    std::string Bring(const std::string& file, const std::string& place, const std::string& to) {
        const std::string folder = m_target.empty() ? SplitPath(file).folder : m_target;
        const std::string wanted =
            to.empty() ? FirstName(file, m_photographs.Of(file), m_names) : ExtractPathFileName(to);
        for (std::string name = wanted; !name.empty();) {
            const MoveResult moved = Transfer(file, place, folder + name);
            if (moved == MoveResult::Done) {
                m_photographs.Leave(file, folder + name);
                return folder + name;
            }
            if (moved == MoveResult::Failed) break;
            name = m_names.NextFree(file, wanted, m_numbers[wanted]++);
            if (!IsPlainFileName(name)) break;
        }
        return {};
    }
    MoveResult Transfer(const std::string& file, const std::string& place, const std::string& to) {
        const bool isMove = m_action != FileAction::kCopy;
        if (isMove && to == place) return MoveResult::Done;
        if ((m_names.CountsOn() && m_taken.contains(ToUpperAscii(SplitPath(to).name))) ||
            m_photographs.IsKeptForOthers(file, ExtractPathFileName(to)) ||
            !IsFreeForAll(m_photographs.Of(file), to))
            return MoveResult::NameTaken;
        const CopyProgress progress = [&](int64_t done, int64_t size) {
            m_result.wasCancelled = !Tell(file, {}, size > 0 ? done * 100 / size : 100);
            return !m_result.wasCancelled;
        };
        return TransferPicture(place, to, isMove, progress, CompanionsOf(file, m_files));
    }

    const std::vector<std::string>& m_files;
    int64_t m_count;  // of those to bring
    const FileAction m_action;
    const std::function<bool(const MoveAndRenameStep&)>& m_step;
    NewNames m_names;
    std::vector<SeriesStep> m_series;
    std::string m_target;  // empty when the files stay in their folders
    Photographs m_photographs;
    std::set<std::string> m_taken;
    std::map<std::string, int64_t> m_numbers;  // the next ones, since thousands may want one name
    MoveAndRenameResult m_result;
};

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
                                         const MoveAndRenameSettings& settings) {
    NewNames names(settings.nameTemplate);
    return settings.action == FileAction::kLeave ? NameSeries(files, names) : NameAll(files, names);
}

MoveAndRenameResult MoveAndRename(const std::vector<std::string>& files,
                                  const MoveAndRenameSettings& settings, const std::string& folder,
                                  const std::function<bool(const MoveAndRenameStep&)>& step) {
    if (settings.action != FileAction::kLeave &&
        (!folder.starts_with('/') || IsDiskAway(folder) || !CreateFolderPath(folder)))
        return {.failed = files};
    FileMover mover(files, settings, folder, step);
    if (settings.passesOverCopies && settings.action == FileAction::kCopy) mover.PassOverCopies();
    return mover.Run();
}

}  // namespace qm
