#include "engine/batch/output_names.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <span>
#include <system_error>

#include "engine/base/files/file_names.h"
#include "engine/base/text/name_order.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/file_name_template.h"
#include "engine/formats/output_options.h"
#include "engine/frames/frame_source.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/rename_follower.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr FourCharCode kLocationType = MakeFourCharCode("TIFL");
constexpr FourCharCode kBaseNameType = MakeFourCharCode("BaSN");
constexpr FourCharCode kBatchCounterType = MakeFourCharCode("NBat");
constexpr FourCharCode kPlainFolderType = MakeFourCharCode("OuFo");
constexpr int32_t kLocationId = 16000;
constexpr int32_t kBaseNameId = 128;
constexpr int32_t kPlainFolderId = 128;
constexpr int32_t kBatchCounterId = 1;

constexpr int kFirstUnnamedSave = 1;
int gUnnamedSaveCounter = kFirstUnnamedSave;
// With a full disk the preferences can't take the place that was chosen last.
std::string gUnstoredLocation;

// A frame has room for the beginning of a long name only. `whole` may be the name that it was made
// from.
std::string CompleteName(const std::string& name, const std::string& whole) {
    decltype(FrameSettings::outputName) stored{};
    StoreText(stored, whole);
    return LoadText(stored) == name ? whole : name;
}

std::string LoadFrameName(const FrameSettings& frame) {
    return CompleteName(LoadText(frame.outputName), SplitPath(gFrameSource.displayName).name);
}

// The frame's own name for its file, if it has one that can be a file's name.
std::optional<std::string> OwnName(const FrameSettings& frame) {
    const std::string name = LoadFrameName(frame);
    if (!frame.hasOwnName || !IsPlainFileName(name)) return std::nullopt;
    const PathPieces pieces = SplitPath(name);
    return ExtensionToOutputType(pieces.extension) ? pieces.name : name;
}

// An album may get another name.
const RenameFollower kOutputFolders([](const RenamedPaths& renamed) {
    const std::string place = ReadOutputLocation().value_or("");
    if (const std::string now = renamed.FollowFolderOf(place); now != place)
        WriteOutputLocation(now);
    const std::string plain = ReadPlainOutputFolder();
    if (const std::string now = renamed.Follow(plain); now != plain) WritePlainOutputFolder(now);
});

int FinalIndex(const OutputNameRequest& request, const GeneralSettings& settings) {
    int index = request.index;
    if (settings.generalAppendImageNoBatch && request.sourceNumbersImages && request.imageNumber) {
        index = *request.imageNumber + 1;
    }
    const int offset = static_cast<int16_t>(settings.saveFileSaveFileExtID);
    return settings.saveFileResetFileExtID ? index : index + offset;
}

std::string OutputName(const std::string& baseName, const OutputNameRequest& request,
                       const FrameSettings& frame, const GeneralSettings& settings) {
    if (request.index == 0) return "~QMTemp";
    const bool isBatch = settings.saveFileBatch != 0;
    const bool ignoresFrameName =
        isBatch && (settings.saveFileIgnoreFrameNames || request.sourceNumbersImages);
    if (const auto own = OwnName(frame); own && !ignoresFrameName) {
        return isBatch ? *own : CompleteName(*own, baseName);
    }
    if (!isBatch) return baseName;
    BatchNamingOptions options = GetBatchNamingOptions(settings);
    options.name = baseName;
    return BuildNameFromTemplate(FinalIndex(request, settings), options);
}

template <class... Values>
std::string Format(const char* format, Values... values) {
    char text[32];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

std::span<const uint8_t> TextWithEnd(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1};
}

std::string TextOf(std::span<const uint8_t> bytes) {
    return LoadText({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

}  // namespace

std::string MakeOutputFileName(const std::string& path, const OutputNameRequest& request,
                               const FrameSettings& frame, const GeneralSettings& settings) {
    std::string name = OutputName(SplitPath(path).name, request, frame, settings);
    std::string extension;
    switch (request.writer) {
        case WriterKind::Tiff:
            extension = ".tif";
            break;
        case WriterKind::Jpeg:
            extension = ".jpg";
            break;
        case WriterKind::Raw:
            extension = ".raw";
            break;
        case WriterKind::Pdf:
            extension = request.part < 1 ? ".pdf" : Format(".p%02d", request.part);
            break;
        case WriterKind::Eps:
            if (request.index == 0) {
                extension = Format(".tm%d", request.part);
            } else {
                extension = ".eps";
                if (request.part >= 1 && request.part <= 4) name += "CMYK"[request.part - 1];
            }
            break;
        default:
            return path;  // a number from a job file that names no writer
    }
    return ReplacePathFileName(path, name, extension);
}

TakenNames::TakenNames(const std::string& folder, const std::vector<std::string>& originals) {
    for (const std::string& path : originals) {
        if (SplitPath(path).folder == folder) Add({path});
    }
    // `ListFolder` asks about each file, which takes seconds on a network disk.
    std::error_code error;
    std::filesystem::directory_iterator file(folder, error);
    for (; !error && file != std::filesystem::directory_iterator(); file.increment(error)) {
        const std::string name = file->path().filename().string();
        m_there.emplace(FoldName(name), name);
    }
}

bool TakenNames::HasAny(const std::vector<std::string>& paths) const {
    return std::ranges::any_of(paths, [this](const std::string& path) {
        const std::string name = ExtractPathFileName(path);
        const std::wstring folded = FoldName(name);
        const auto [first, last] = m_there.equal_range(folded);
        return m_given.contains(folded) ||
               std::any_of(first, last, [&](const auto& known) { return known.second != name; });
    });
}

void TakenNames::Add(const std::vector<std::string>& paths) {
    for (const std::string& path : paths) m_given.insert(FoldName(ExtractPathFileName(path)));
}

std::vector<std::string> MakeBatchFileNames(const std::string& path, WriterKind writer,
                                            const FrameList& frames,
                                            const GeneralSettings& settings, bool hasPlates) {
    std::vector<std::string> paths;
    const auto filesOf = [&](const std::string& name) {
        std::vector<std::string> files =
            hasPlates ? GetPlatePaths(name) : std::vector<std::string>();
        files.push_back(name);
        return files;
    };
    // Also for a single file: for "IMG_1.JPG" the save dialog proposes "IMG_1.jpg".
    TakenNames taken(SplitPath(path).folder, {gCurrentImage.path});
    const auto isTaken = [&](const std::string& name) { return taken.HasAny(filesOf(name)); };
    // The picture's name stands for all of it. On one of several files it would break their row.
    FrameList named = frames;
    if (settings.saveFileBatch && frames.size() > 1) ForgetPictureName(named, gFrameSource);
    for (const FrameSettings& frame : named) {
        const OutputNameRequest request{.writer = writer,
                                        .index = static_cast<int>(paths.size()) + 1};
        // Earlier results don't count: the same run gives the same names.
        const std::string name =
            MakeNamesakeFileName(MakeOutputFileName(path, request, frame, settings), isTaken);
        taken.Add(filesOf(name));
        paths.push_back(name);
    }
    return paths;
}

std::vector<std::string> GetPlatePaths(const std::string& path) {
    const PathPieces pieces = SplitPath(path);
    std::vector<std::string> paths;
    for (const char ink : {'C', 'M', 'Y', 'K'})
        paths.push_back(pieces.folder + pieces.name + ink + pieces.extension);
    return paths;
}

bool HasPlateFiles(OutputType type) {
    return type == OutputType::Dcs &&
           LoadOutputOptions<DcsOptions>(gPreferenceFile).isMultiFile != 0;
}

std::optional<std::string> ReadOutputLocation() {
    if (!gUnstoredLocation.empty()) return gUnstoredLocation;
    const std::optional<int32_t> id = GetResourceIdByIndex(gPreferenceFile, kLocationType, 1);
    const auto data = id ? ViewResource(gPreferenceFile, kLocationType, *id) : std::nullopt;
    if (!data) return std::nullopt;
    std::string path = TextOf(*data);
    if (!path.starts_with('/')) return std::nullopt;
    return path;
}

bool WriteOutputLocation(const std::string& path) {
    std::array<char, 256> record{};
    if (path.size() >= record.size()) return false;
    StoreText(record, path);
    const bool isStored = AddResource(gPreferenceFile, kLocationType, kLocationId,
                                      RecordBytes(record), "RororUze Location");
    gUnstoredLocation = isStored ? std::string() : path;
    return true;
}

std::string ReadPlainOutputFolder() {
    const auto data = ViewResource(gPreferenceFile, kPlainFolderType, kPlainFolderId);
    return data ? TextOf(*data) : std::string();
}

void WritePlainOutputFolder(const std::string& folder) {
    AddResource(gPreferenceFile, kPlainFolderType, kPlainFolderId, TextWithEnd(folder), "");
}

std::string ReadBatchBaseName() {
    const auto data = ViewResource(gPreferenceFile, kBaseNameType, kBaseNameId);
    const std::string name = data ? TextOf(*data) : std::string();
    return name.empty() ? LoadString(488) : name;
}

bool WriteBatchBaseName(const std::string& name) {
    return AddResource(gPreferenceFile, kBaseNameType, kBaseNameId, TextWithEnd(name), "");
}

std::string GetDefaultOutputName(const FrameSettings& current, const GeneralSettings& settings) {
    if (settings.saveFileBatch) return ReadBatchBaseName();
    if (current.hasOwnName) {
        const std::string last = SplitPath(ReadOutputLocation().value_or("")).name;
        return CompleteName(LoadFrameName(current), last);
    }
    return LoadString(1601) + std::to_string(gUnnamedSaveCounter);
}

void CountUnnamedSave() { ++gUnnamedSaveCounter; }

void TakeBackUnnamedSave() {
    gUnnamedSaveCounter = std::max(gUnnamedSaveCounter - 1, kFirstUnnamedSave);
}

void ResetBatchCounter() {
    const auto data = ViewResource(gPreferenceFile, kBatchCounterType, kBatchCounterId);
    if (!data || data->size() < 2) return;
    std::vector<uint8_t> record(data->begin(), data->end());
    record[0] = record[1] = 0;
    AddResource(gPreferenceFile, kBatchCounterType, kBatchCounterId, record, "");
}

}  // namespace qm
