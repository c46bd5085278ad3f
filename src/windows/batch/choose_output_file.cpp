/*
 * Asks where pictures are to be saved, for a single frame or a whole batch, and stores the answer
 * in settings and preferences. `ChooseOutputFile` repeats the question until the files may be
 * written or the person cancels. Each round goes through one of the two dialogs, then records the
 * location, the frame's name and the file type, because the final check takes no arguments and
 * works from what is stored. A refusal takes the name back before the next round.
 */
#include "windows/batch/choose_output_file.h"

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/output_check.h"
#include "engine/batch/output_names.h"
#include "engine/frames/frame_list.h"
#include "engine/lighttable/albums.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/rename_follower.h"
#include "engine/source/session_job.h"
#include "engine/source/session_view.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "platform/base/volumes.h"
#include "windows/batch/album_fields.h"
#include "windows/batch/file_dialogs.h"
#include "windows/batch/output_settings_dialog.h"
#include "windows/formats/type_options.h"

namespace qm {
namespace {

constexpr int kPathTooLong = 60330, kNoFolder = 62401;  // texts
constexpr int kSaveToAlbum = 62605, kNewAlbum = 7206;
constexpr int kTypeOptions = 60337, kTypeOptionsHint = 60342;

// Empty before the first time.
std::string LastFolder() { return SplitPath(ReadOutputLocation().value_or("")).folder; }

bool IsThere(const std::string& folder) { return GetFileStatus(folder) && !IsDiskAway(folder); }

// Falls back to the pictures folder, then to the root, when the last folder is missing or its disk
// is away.
std::string StartFolder() {
    const std::string folder = LastFolder();
    return IsThere(folder) ? folder : GetPicturesFolder().value_or("/");
}

// ".jpg" for ".JPEG". Empty when no type has that extension.
std::string GetTypeExtension(std::string_view typed) {
    if (EqualsIgnoringCase(typed, ".eps")) return ".eps";  // counts as TIFF elsewhere
    const std::optional<OutputType> type = ExtensionToOutputType(typed);
    // The first extension in a type's list is the one that gets written.
    return type ? std::string(GetOutputTypeInfo(*type).extensions.front()) : std::string();
}

// The name that was typed, without what memory sticks refuse, and with the extension of its type.
std::string FitName(const std::string& path, const std::vector<OutputTypeEntry>& types, int& type) {
    PathPieces pieces = SplitPath(path);
    const std::string extension = GetTypeExtension(pieces.extension);
    // The name follows when a type is chosen, so another extension was typed on purpose.
    const auto named = std::ranges::find(types, "*" + extension, &OutputTypeEntry::pattern);
    // Typing "a.tiff" while JPEG is chosen switches to TIFF, provided that the dialog offers it.
    // `type` changes for the caller too.
    if (named != types.end() && named->pattern != types[type].pattern)
        type = static_cast<int>(named - types.begin());
    // An extension that belongs to no type stays as part of the name: "trip.v2" saved as "*.jpg"
    // becomes "trip.v2.jpg".
    if (!extension.empty()) pieces.extension = {};
    pieces.extension += types[type].pattern.substr(1);
    const std::string typed = pieces.folder + pieces.name + pieces.extension;
    if (GetFileStatus(typed)) return typed;  // the person means that file
    for (std::string* part : {&pieces.name, &pieces.extension}) {
        // The percent sign stays even where it would be refused in name parts.
        std::erase_if(*part, [](char c) { return c != '%' && IsRefusedInNameParts(c); });
    }
    // A name made up of refused characters would leave nothing but the extension.
    if (pieces.name.empty()) pieces.name = "_";
    return pieces.folder + pieces.name + pieces.extension;
}

// What the person chose for the last single file.
struct AlbumChoice {
    bool isOn = false;
    std::string album;
    std::string folder;  // with its closing "/"
};
constexpr FourCharCode kAlbumChoiceType = MakeFourCharCode("SAtS");
constexpr int32_t kAlbumChoiceId = 128;
// The record is one byte for the check box, 64 for the album and 256 for the folder, 321 in all.
// Changing a size makes `LoadAlbumChoice` reject records that are already stored.
constexpr size_t kAlbumNameSize = 64, kFolderSize = 256;

AlbumChoice LoadAlbumChoice() {
    const auto record = ViewResource(gPreferenceFile, kAlbumChoiceType, kAlbumChoiceId);
    // A missing record or one of another length gives the defaults: off, with empty names.
    if (!record || record->size() != 1 + kAlbumNameSize + kFolderSize) return {};
    const std::span text(reinterpret_cast<const char*>(record->data()) + 1, record->size() - 1);
    return {record->front() != 0, LoadText(text.first(kAlbumNameSize)),
            LoadText(text.subspan(kAlbumNameSize))};
}

// Pictures never go to another album than the chosen one by themselves.
AlbumChoice ReadAlbumChoice() {
    AlbumChoice choice = LoadAlbumChoice();
    const auto album = GetFolderOfAlbum(choice.album);
    // When the chosen album can't be reached, the box is switched off and the current album is
    // merely proposed. The ordinary folder is kept.
    if (!album || !IsThere(*album)) choice = {false, GetCurrentAlbumName(), choice.folder};
    if (!IsThere(choice.folder)) choice.folder = StartFolder();
    return choice;
}

void WriteAlbumChoice(const AlbumChoice& choice) {
    // Starts as zeros, so that whatever isn't filled in below stays empty.
    std::array<char, 1 + kAlbumNameSize + kFolderSize> record{};
    const std::span text = std::span(record).subspan(1);
    record[0] = choice.isOn;
    StoreText(text.first(kAlbumNameSize), choice.album);
    // A path that is cut would be another one.
    if (choice.folder.size() < kFolderSize) {
        // A path of 255 bytes still fits with its closing zero; one of 256 is left out, and the
        // next dialog starts from `StartFolder`.
        StoreText(text.subspan(kAlbumNameSize), choice.folder);
    }
    AddResource(gPreferenceFile, kAlbumChoiceType, kAlbumChoiceId, RecordBytes(record),
                "SaveToAlbumSettings");
}

const RenameFollower kAlbumChoice([](const RenamedPaths& renamed) {
    // Uses the record as stored. `ReadAlbumChoice` would replace a folder that is gone from its
    // old place, and the old path is needed to follow the renaming.
    AlbumChoice choice = LoadAlbumChoice();
    // The record holds the album's name, not its path, so the path is looked up, followed and
    // turned back into a name.
    const std::string before = GetFolderOfAlbum(choice.album).value_or("");
    const std::string folder = renamed.Follow(choice.folder), album = renamed.Follow(before);
    // Renaming something else leaves the preferences unwritten.
    if (folder == choice.folder && album == before) return;
    choice.folder = folder;
    if (const auto name = GetAlbumNameOfFolder(RemovePathFileName(album))) choice.album = *name;
    WriteAlbumChoice(choice);
});

// The name of a frame without one is counted from 1 in each session, while the pictures of the last
// one are still there.
std::string ProposeName(const AlbumChoice& choice, const std::string& extension) {
    // Names are checked in the folder where the picture would go: the album's when the box is on,
    // else the ordinary one.
    const auto album = GetFolderOfAlbum(choice.album);
    const std::string folder = choice.isOn && album ? *album : choice.folder;
    const auto propose = [&] {
        return GetDefaultOutputName(CurrentFrame(), gGeneralSettings) + extension;
    };
    while (!CurrentFrame().hasOwnName && GetFileStatus(folder + propose())) CountUnnamedSave();
    return propose();
}

void SaveFormatOptions(const FormatOptions& options) {
    SaveJpegOptions(gPreferenceFile, options.jpeg);
    SaveOutputOptions(gPreferenceFile, options.dcs);
}

// `typed` is the name that the person has typed before; empty the first time.
std::string ChooseSingleFile(HWND owner, const std::vector<OutputTypeEntry>& types, int& type,
                             const std::string& typed) {
    // The dialog works on local copies of the choice and the format options, and they are saved
    // after it was confirmed. Its callbacks refer to `types` and `format`, so it may not outlive
    // this call.
    AlbumChoice choice = ReadAlbumChoice();
    FileDialog dialog{
        .owner = owner,
        .folder = choice.folder,
        .name = typed.empty() ? ProposeName(choice, types[type].pattern.substr(1)) : typed,
        .filter = type,
        .asksToReplace = false};  // `MayWriteChosenFiles` asks
    for (const OutputTypeEntry& entry : types) {
        // Cuts off the pattern in brackets: "JPEG (*.jpg)" becomes "JPEG". A description without
        // brackets stays whole.
        dialog.filters.push_back(
            {entry.description.substr(0, entry.description.find(" (")), entry.pattern});
    }
    dialog.places = {.label = LoadString(kSaveToAlbum),
                     .names = GetAlbumNames(),
                     .chosen = choice.album,
                     .isOn = choice.isOn,
                     .newLabel = LoadString(kNewAlbum),
                     .makeNew = [owner] { return CreateNewAlbum(owner).value_or(""); }};
    FormatOptions format = LoadFormatOptions(gPreferenceFile);
    dialog.options = {
        .label = LoadString(kTypeOptions),
        .hint = LoadString(kTypeOptionsHint),
        .exist = [&](int filter) { return HasTypeOptions(types[filter].type); },
        .show = [&](int filter) { ShowTypeOptions(owner, types[filter].type, format); }};
    std::string path = ChooseFileToSave(dialog);
    if (path.empty()) return {};
    // Takes the folder from the dialog before the album's replaces it in `path`, so the ordinary
    // folder comes back once the box is off.
    choice = {dialog.places->isOn, dialog.places->chosen, SplitPath(path).folder};
    if (const auto album = GetFolderOfAlbum(choice.album); choice.isOn && album) {
        path = *album + ExtractPathFileName(path);
    }
    // `type` serves as an index from here on, so a filter outside the list is brought back into
    // it.
    type = std::clamp(dialog.filter, 0, static_cast<int>(types.size()) - 1);
    SaveFormatOptions(format);
    WriteAlbumChoice(choice);
    // Comes last because a typed extension may still change `type`.
    return FitName(path, types, type);
}

std::string ChooseBatchNames(HWND owner, const std::vector<OutputTypeEntry>& types, int& type) {
    BatchNamingOptions options = GetBatchNamingOptions(gGeneralSettings);
    options.name = GetDefaultOutputName(CurrentFrame(), gGeneralSettings);
    // The batch dialog counts types from 1, the list from 0: type 0 goes in as 1 and is turned
    // back below.
    options.filterIndex = type + 1;
    // Its dialog shows another folder then, where nobody would look for the pictures.
    if (const std::string last = LastFolder(); !last.empty() && !IsThere(last))
        ShowWarning(LoadString(kNoFolder) + "\n" + last);
    FormatOptions format = LoadFormatOptions(gPreferenceFile);
    const auto makeExample = [&](const BatchNamingOptions& chosen) {
        // The example is made with a copy, so trying out names in the dialog leaves the real
        // settings alone. `front` requires at least one frame in the list.
        GeneralSettings settings = gGeneralSettings;
        SetBatchNamingOptions(chosen, settings);
        const WriterKind writer = GetOutputTypeInfo(types[chosen.filterIndex - 1].type).writer;
        return ExtractPathFileName(
            MakeBatchFileNames(chosen.name, writer, gFrameList, settings).front());
    };
    // Cancelling returns before anything is saved.
    if (!RunSaveDialog(owner, types, StartFolder(), makeExample, options, format)) return {};
    SaveFormatOptions(format);
    SetBatchNamingOptions(options, WritableGeneralSettings());
    TheSessionView().SettingsChanged();
    type = options.filterIndex - 1;
    return options.name;
}

// A frame with a name of its own keeps the new one.
void RememberName(const std::string& path) {
    const std::string name = SplitPath(path).name;
    FrameSettings& frame = CurrentFrame();
    // A batch stores its base name, a named frame its new name. For an unnamed frame just the
    // counter moves on, and the typed name isn't kept in the frame.
    if (gGeneralSettings.saveFileBatch) {
        WriteBatchBaseName(name);
    } else if (frame.hasOwnName) {
        StoreText(frame.outputName, name);
        TheSessionView().FrameChanged();
    } else {
        CountUnnamedSave();
    }
}

// The name is another picture's. `before` is the current frame as it was before the choice.
void TakeBackName(const FrameSettings& before) {
    // Mirrors `RememberName`, except that the base name of a batch stays.
    if (gGeneralSettings.saveFileBatch) return;
    if (!before.hasOwnName) return TakeBackUnnamedSave();
    CurrentFrame().outputName = before.outputName;
    TheSessionView().FrameChanged();
}

}  // namespace

bool ChooseOutputFile(HWND owner, std::optional<OutputType> only) {
    // Works on copies, since the loop below overwrites their bit depth. `frames` points into this
    // list, so it may not grow or go away before the types are built.
    FrameList written = gGeneralSettings.saveFileBatch ? gFrameList : FrameList{CurrentFrame()};
    std::vector<const FrameSettings*> frames;
    for (FrameSettings& frame : written) {
        frame.bitsPerChannel = GetFinalBits(frame);
        frames.push_back(&frame);
    }
    const std::vector<OutputTypeEntry> types =
        BuildOutputTypeFilter(false, only, CurrentFrame(), frames, gGeneralSettings);
    if (types.empty()) return false;

    const auto last =
        std::ranges::find(types, static_cast<OutputType>(gGeneralSettings.saveFileFileFormat),
                          &OutputTypeEntry::type);
    // Starts with the type used last, or with the first one if that isn't offered now.
    int type = last == types.end() ? 0 : static_cast<int>(last - types.begin());
    // Copied before the loop, so that each refusal restores the name from before the first
    // attempt.
    const FrameSettings before = CurrentFrame();
    std::string typed;
    while (true) {
        const std::string path = gGeneralSettings.saveFileBatch
                                     ? ChooseBatchNames(owner, types, type)
                                     : ChooseSingleFile(owner, types, type, typed);
        if (path.empty()) return false;
        typed = ExtractPathFileName(path);
        if (!WriteOutputLocation(path)) {
            ShowWarning(kPathTooLong);
            // Nothing has been remembered yet, so there is nothing to take back. In single-file
            // mode the typed name appears again.
            continue;
        }
        // Must precede `MayWriteChosenFiles`, which checks the stored names and type. Neither this
        // step nor its reversal becomes something to undo.
        ChangeWithoutUndo([&path] { RememberName(path); });
        WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(types[type].type);
        if (MayWriteChosenFiles()) return true;
        // The stored location and type remain, so the next dialog opens with the last choice.
        ChangeWithoutUndo([&before] { TakeBackName(before); });
    }
}

}  // namespace qm
