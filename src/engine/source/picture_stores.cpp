#include "engine/source/picture_stores.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <utility>

#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/base/files/renamed_paths.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/stored_work.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/resource_content.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/store_migration.h"
#include "engine/source/picture_identity.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/source/store_choice.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Nothing for other files in the folder.
std::optional<std::string> NameOfStoreFile(const std::string& file) {
    const std::string example = GetDevicePrefFileName("");
    const size_t name = example.find(')');
    const std::string_view before = std::string_view(example).substr(0, name);
    const std::string_view after = std::string_view(example).substr(name);
    if (file.size() < example.size() || !file.starts_with(before) || !file.ends_with(after))
        return std::nullopt;
    return file.substr(name, file.size() - example.size());
}

// Those with work first, and of these the one used last. People may have thousands, so what was
// read counts as long as the file is the same one.
std::vector<KnownStore> ReadStores() {
    struct Known {
        FileMark file;
        KnownStore store;
    };
    static std::map<std::string, Known> read;
    static std::mutex lock;  // pictures are also copied on other threads
    const std::scoped_lock held(lock);
    std::vector<KnownStore> stores;
    const std::string folder = CreatePrefsFolder().value_or("");
    for (const auto& [file, status] : ListFolder(folder)) {
        const std::optional<std::string> name = NameOfStoreFile(file);
        if (!name || status.size == 0) continue;  // a full disk leaves empty ones
        Known& known = read[file];
        const FileMark mark{status.size, status.modified, status.inode};
        if (known.file != mark) {
            ResourceFile store;
            const bool isRead = store.OpenReadOnly(folder + file);
            known = {
                isRead ? mark : FileMark(),
                {*name, LoadPictureIdentity(store), !isRead || HoldsWork(store), status.modified}};
            PictureIdentity& picture = known.store.picture;
            if (picture.path.empty() && picture.sample == 0) picture.path = *name;
        }
        stores.push_back(known.store);
    }
    std::ranges::sort(stores, std::greater(), [](const KnownStore& store) {
        return std::pair(store.holdsWork, store.modified);
    });
    return stores;
}

// "IMG_1.jpg", "IMG_1 (2).jpg" and so on, as lists and files can have them.
std::string NumberName(const std::string& file, int number) {
    constexpr size_t kLongest = sizeof(SourceListEntry::product) - 1;
    const PathPieces pieces = SplitPath(file);
    const std::string ending =
        " (" + std::to_string(number) + ")" + CutText(pieces.extension, kLongest / 2);
    const std::string name = number == 1 ? CutText(file, kLongest)
                                         : CutText(pieces.name, kLongest - ending.size()) + ending;
    return NameOfStoreFile(GetDevicePrefFileName(name)).value_or(name);
}

// A copy gets the work on its original only once. The untouched frame is unlike any other, so that
// the store stays when the person begins afresh.
bool PutWorkInto(ResourceFile& store, const ResourceContent& work) {
    ResourceBatch batch(store);
    *batch.Content() = work;
    return RememberUntouchedFrame(store, {}) && batch.Commit();
}

// Answers its name, also when it can't be made. Nobody finds it before it is whole, and it takes no
// other store's name.
std::string MakeStore(const PictureIdentity& picture, const std::string& file,
                      const ResourceContent* work, std::span<const std::string> taken = {}) {
    static std::atomic<int> count = 0;
    const std::string unnamed = CreatePrefsFolder().value_or("") + ".qm_store_" +
                                std::to_string(getpid()) + "_" + std::to_string(++count);
    ResourceFile store;
    const bool isWhole = store.Open(unnamed) && (!work || PutWorkInto(store, *work)) &&
                         StorePictureIdentity(store, picture);
    std::string name;
    for (int number = 1;; ++number) {
        name = NumberName(file, number);
        if (std::ranges::find(taken, name) != taken.end()) continue;
        const RenameResult result =
            isWhole ? RenameWithoutReplacing(unnamed, GetStorePath(name)) : RenameResult::Failed;
        if (result == RenameResult::Done) return name;
        if (result != RenameResult::NameTaken && !GetFileStatus(GetStorePath(name))) break;
    }
    unlink(unnamed.c_str());  // on a full disk there is an empty file now
    GetErrorLog().WriteErrorLog("MakeStore failed: " + GetStorePath(name));
    return name;
}

// Works on the store, also when it is the one of the session. False when another run has it.
template <class Work>
bool WithStore(const std::string& name, const Work& work) {
    const std::string path = GetStorePath(name);
    if (gSessionFile.Path() == path) return gSessionFile.IsStored() && work(gSessionFile);
    ResourceFile store;
    return store.Open(path) && store.IsSound() && work(store);
}

// Whoever edits a picture may have set the original aside, and the next scan of a name may have
// been taken for the last one: a copy of the work stays with the former content.
bool NotePicture(ResourceFile& store, const PictureIdentity& picture) {
    PictureIdentity before = LoadPictureIdentity(store);
    // It isn't there now, or can't be read: what is known of its content stays.
    if (picture.sample == 0 && !before.path.empty()) return true;
    if (before.sample != 0 && !HaveSameContent(before, picture)) {
        const std::string file = ExtractPathFileName(before.path);
        before.path.clear();
        if (store.IsStored() && HoldsWork(store)) MakeStore(before, file, store.Content());
        ForgetStoredFilmMeasurements(store);
    }
    return StorePictureIdentity(store, picture);
}

// As above, for any thread: the open store is left alone.
bool NoteInClosedStore(const KnownStore& known) {
    ResourceFile store;
    return store.Open(GetStorePath(known.name)) && store.IsSound() &&
           StorePictureIdentity(store, known.picture);
}

// What a person has said of the original isn't work on it, but nobody else knows it.
bool TellsColors(ResourceFile& store) {
    return !LoadProfileAnswers(store).empty() || ReadOriginalKind(store, {}) != OriginalKind() ||
           IsFilmChosen(store) ||
           ReadFilmType(store).value_or(FilmType::kPositive) != FilmType::kPositive;
}

// Where the frames of the picture don't need it, those of jobs do.
bool HoldsRetouching(const ResourceFile& store) {
    return CountResources(store, kCloningType) > 0 || CountResources(store, kRedEyeType) > 0;
}

std::mutex gMovedLock;
std::string gPlaceOfOpenPicture;  // where it was found again; empty: nowhere

}  // namespace

std::string GetStorePath(const std::string& name) {
    return CreatePrefsFolder().value_or("") + GetDevicePrefFileName(name);
}

OpenedStore TakePictureStore(const std::string& path, std::span<const std::string> taken,
                             bool mayAsk) {
    const std::string file = ExtractPathFileName(path);
    MoveSessionFileToPrefs(NumberName(file, 1));
    const PictureIdentity picture = IdentifyPicture(path);
    const std::vector<KnownStore> stores = ReadStores();
    const FoundStore found = FindStore(stores, picture);
    const bool wasAsked = mayAsk && found.finding == Finding::kUnknown;
    const bool isIts = wasAsked
                           ? TheSessionView().KeepsFrames(path)
                           : found.finding == Finding::kOwn || found.finding == Finding::kMoved ||
                                 found.finding == Finding::kEdited;
    if (isIts) {
        WithStore(found.store->name,
                  [&](ResourceFile& store) { return NotePicture(store, picture); });
        return {found.store->name, wasAsked};
    }
    if (found.untouched) return {found.untouched->name, wasAsked};
    ResourceFile original;
    if (found.finding == Finding::kCopied) original.OpenReadOnly(GetStorePath(found.store->name));
    return {MakeStore(picture, file, original.Content(), taken), wasAsked};
}

bool ClaimPictureStore(ResourceFile& store, const std::string& path) {
    const PictureIdentity picture = IdentifyPicture(path);
    const PictureIdentity noted = LoadPictureIdentity(store);
    const bool isNew = noted.path.empty() && noted.sample == 0;
    const bool isHere = IsNotedPlace(noted.path, picture.path) &&
                        ComparePhotographs(noted, picture) != SamePhotograph::kNo;
    if (!isNew && !isHere && !HaveSameContent(noted, picture)) return false;
    NotePicture(store, picture);
    return true;
}

std::string FindStoreName(const std::string& path) {
    const std::vector<KnownStore> stores = ReadStores();
    const FoundStore found = FindStore(stores, IdentifyPicture(path));
    const KnownStore* const store = found.untouched ? found.untouched : found.store;
    return store ? store->name : std::string();
}

std::string FindPictureStore(const std::string& path) {
    const std::string name = FindStoreName(path);
    return name.empty() ? name : GetStorePath(name);
}

bool HoldsPictureWork(const std::string& path) {
    const std::vector<KnownStore> stores = ReadStores();
    const KnownStore* const store = FindStore(stores, IdentifyPicture(path)).store;
    return store && store->holdsWork;
}

bool HoldsAnyPictureWork(std::span<const std::string> paths) {
    const std::vector<KnownStore> stores = ReadStores();
    // To identify a picture, its file must be read.
    std::set<std::string> names;
    for (const KnownStore& store : stores) {
        const std::string& path = store.picture.path;
        if (store.holdsWork) names.insert(ExtractPathFileName(path));
    }
    return std::ranges::any_of(paths, [&](const std::string& path) {
        if (!names.contains(ExtractPathFileName(path))) return false;
        const KnownStore* const store = FindStore(stores, IdentifyPicture(path)).store;
        return store && store->holdsWork;
    });
}

std::vector<std::string> ListPictureStores() {
    std::vector<std::string> paths;
    for (const KnownStore& store : ReadStores()) paths.push_back(GetStorePath(store.name));
    return paths;
}

std::string RenamePictureStore(const std::string& name, const std::string& path) {
    const std::string from = GetStorePath(name);
    for (int number = 1;; ++number) {
        const std::string given = NumberName(ExtractPathFileName(path), number);
        const std::string to = GetStorePath(given);
        if (to == from) return name;
        if (GetFileStatus(to)) continue;
        const bool isOpen = gSessionFile.Path() == from;
        if (isOpen ? !gSessionFile.IsStored() : !OpenFileExclusively(from, FileAccess::Read))
            return name;
        if (isOpen) gSessionFile.Close();
        const bool isDone = RenameWithoutReplacing(from, to) == RenameResult::Done;
        if (isOpen) OpenSessionFile(isDone ? given : name);
        return isDone ? given : name;
    }
}

void FollowPicturesOfStores(std::span<const RenamedFile> renamed) {
    std::vector<RenamedFile> taken;
    for (const auto& [from, to] : renamed) taken.push_back({to, from});
    const RenamedPaths moves(renamed), arrivals(taken);
    std::set<std::string> followed;
    for (const KnownStore& store : ReadStores()) {
        PictureIdentity picture = store.picture;
        const std::string path = moves.Follow(picture.path);
        const bool hasMoved = path != picture.path;
        if (!hasMoved && arrivals.Follow(path) == path) continue;
        const PictureIdentity there = IdentifyPicture(path);
        if (ComparePhotographs(picture, there) == SamePhotograph::kNo) continue;  // another card's
        // Renaming replaces no file, so what was there had gone before. Of two that were at one
        // place, the one used last is meant.
        const bool isIt = hasMoved && followed.insert(there.path).second;
        picture.path = isIt ? there.path : "";
        // One that another run has open will be known again by its file.
        WithStore(store.name,
                  [&](ResourceFile& file) { return StorePictureIdentity(file, picture); });
    }
}

void CopyPictureWork(const std::string& from, const std::string& to) {
    std::vector<KnownStore> stores = ReadStores();
    if (stores.empty()) return;
    const PictureIdentity original = IdentifyPicture(from);
    PictureIdentity copy = IdentifyPicture(to);
    // What was there before has gone, but that of another memory card may come back.
    for (KnownStore& store : stores) {
        if (store.picture.path != copy.path ||
            ComparePhotographs(store.picture, copy) == SamePhotograph::kNo)
            continue;
        store.picture.path.clear();
        NoteInClosedStore(store);
    }
    const FoundStore found = FindStore(stores, original);
    ResourceFile source;
    if (!found.store || !source.OpenReadOnly(GetStorePath(found.store->name)) ||
        (!found.store->holdsWork && !TellsColors(source)))
        return;
    if (found.finding == Finding::kUnknown) {  // the person is asked about the copy, too
        copy = found.store->picture;
        copy.path = FollowFolderLinks(to);
    }
    MakeStore(copy, ExtractPathFileName(to), source.Content());
    // Another program has moved the original: both are equal files, and later only their places
    // tell whose store this is.
    if (found.finding != Finding::kMoved) return;
    if (gSessionFile.Path() != source.Path()) {
        NoteInClosedStore({found.store->name, original});
    } else {
        const std::scoped_lock held(gMovedLock);
        gPlaceOfOpenPicture = from;
    }
}

void FollowOpenPicture() {
    const std::string path = [] {
        const std::scoped_lock held(gMovedLock);
        return std::exchange(gPlaceOfOpenPicture, {});
    }();
    if (path.empty()) return;
    const PictureIdentity picture = IdentifyPicture(path);
    if (HaveSameContent(LoadPictureIdentity(gSessionFile), picture))
        StorePictureIdentity(gSessionFile, picture);
}

void MovePictureStore(const std::string& from, const std::string& to) {
    const std::string name = FindStoreName(from);
    if (name.empty() || HoldsPictureWork(to)) return;
    WithStore(name, [&](ResourceFile& file) { return NotePicture(file, IdentifyPicture(to)); });
}

void DeleteUntouchedStore(const std::string& name) {
    const std::string path = GetStorePath(name);
    ResourceFile store;
    if (gSessionFile.Path() != path && store.Open(path) && store.IsSound() && !HoldsWork(store) &&
        !TellsColors(store) && !HoldsRetouching(store))
        unlink(path.c_str());
}

}  // namespace qm
