#include "engine/source/picture_stores.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <utility>

#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/stored_work.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/resource_content.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/store_migration.h"
#include "engine/source/picture_identity.h"
#include "engine/source/picture_look.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"

namespace qm {
namespace {

struct KnownStore {
    std::string name;
    PictureIdentity picture;  // empty when the store doesn't say whose it is, or can't be read
    int64_t modified = 0;

    bool IsNameless() const { return picture.path.empty() && picture.formerPaths.empty(); }
};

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

// People may have thousands, so what was read counts as long as the file is the same one.
std::vector<KnownStore> ReadStores() {
    struct Known {
        FileStatus file;
        PictureIdentity picture;
    };
    static std::map<std::string, Known> read;
    static std::mutex lock;  // pictures are also copied on other threads
    const std::scoped_lock held(lock);
    std::vector<KnownStore> stores;
    const std::string folder = CreatePrefsFolder().value_or("");
    for (const auto& [file, status] : ListFolder(folder)) {
        const std::optional<std::string> name = NameOfStoreFile(file);
        if (!name) continue;
        Known& known = read[folder + file];
        if (known.file.inode != status.inode || known.file.modified != status.modified ||
            known.file.size != status.size) {
            ResourceFile store;
            const bool isRead = store.OpenReadOnly(folder + file);
            known = {isRead ? status : FileStatus(), LoadPictureIdentity(store)};
        }
        stores.push_back({*name, known.picture, status.modified});
    }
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

bool IsNamedAfter(const std::string& name, const std::string& file) {
    int number = 1;
    const size_t bracket = name.rfind(" (");
    if (bracket != std::string::npos)
        std::from_chars(name.data() + bracket + 2, name.data() + name.size(), number);
    return name == NumberName(file, 1) || name == NumberName(file, std::max(number, 1));
}

// Scans have no time that would tell them apart, but the store of the other one knows its content.
bool HasLostPlaceToOther(const PictureIdentity& recorded, const std::vector<KnownStore>& stores) {
    const PictureIdentity there = IdentifyPicture(recorded.path);
    return !HaveSameContent(recorded, there) &&
           std::ranges::any_of(stores, [&](const KnownStore& store) {
               return HaveSameContent(store.picture, there);
           });
}

// A file of the recorded name lies beside the picture, but it is another one's.
bool IsBesideOther(const PictureIdentity& recorded, const PictureIdentity& picture,
                   const std::vector<KnownStore>& stores) {
    const std::string beside = SplitPath(picture.path).folder + ExtractPathFileName(recorded.path);
    return !IsAtItsPlace(recorded) && std::ranges::any_of(stores, [&](const KnownStore& store) {
        return store.picture.path == beside;
    });
}

// Pictures of a series may have one time. When another program has closed a gap in their numbers,
// only the content tells whose work is meant. While a picture and its backup are both there, each
// has its own.
bool BelongsToOther(const PictureIdentity& recorded, const PictureIdentity& picture,
                    const std::vector<KnownStore>& stores) {
    const auto isRenamed = [&](const PictureIdentity& other) {
        return RemovePathFileName(other.path) == RemovePathFileName(picture.path) &&
               (other.path == picture.path || IsMissing(other.path) ||
                HasLostPlaceToOther(other, stores));
    };
    const auto holdsWork = [](const std::string& name) {
        ResourceFile file;
        return file.OpenReadOnly(GetStorePath(name)) && HoldsWork(file);
    };
    return !HaveSameContent(recorded, picture) &&
           std::ranges::any_of(stores, [&](const KnownStore& store) {
               return HaveSameContent(store.picture, picture) && isRenamed(store.picture) &&
                      holdsWork(store.name);
           });
}

Likeness CompareWithStore(const KnownStore& store, const PictureIdentity& picture,
                          const std::vector<KnownStore>& stores) {
    if (store.IsNameless()) {
        const bool hasName = IsNamedAfter(store.name, ExtractPathFileName(picture.path));
        return hasName ? Likeness::kNameOnly : Likeness::kNone;
    }
    const Likeness likeness = ComparePictures(store.picture, picture);
    if (likeness >= Likeness::kFormerPlace && BelongsToOther(store.picture, picture, stores))
        return Likeness::kPlaceOnly;
    if (likeness != Likeness::kNone || !HaveSameContent(store.picture, picture) ||
        (!HasLostPlaceToOther(store.picture, stores) &&
         !IsBesideOther(store.picture, picture, stores)))
        return likeness;
    PictureIdentity homeless = store.picture;
    homeless.path.clear();
    return ComparePictures(homeless, picture);
}

size_t CountCommonNames(const std::filesystem::path& a, const std::filesystem::path& b) {
    const std::vector<std::string> one(a.begin(), a.end()), other(b.begin(), b.end());
    const auto start = std::ranges::mismatch(one, other);
    const auto end = std::mismatch(one.rbegin(), std::make_reverse_iterator(start.in1),
                                   other.rbegin(), std::make_reverse_iterator(start.in2));
    return static_cast<size_t>(start.in1 - one.begin() + (end.first - one.rbegin()));
}

// Copies of one picture may all have moved. The nearest is meant, or the one with the latest work.
const KnownStore& ChooseStore(const std::vector<const KnownStore*>& stores,
                              const PictureIdentity& picture) {
    return **std::ranges::max_element(stores, {}, [&](const KnownStore* store) {
        return std::pair(CountCommonNames(store->picture.path, picture.path), store->modified);
    });
}

std::string FindStoreName(const std::vector<KnownStore>& stores, const PictureIdentity& picture) {
    std::map<Likeness, std::vector<const KnownStore*>> found;
    for (const KnownStore& store : stores) {
        const Likeness likeness = CompareWithStore(store, picture, stores);
        if (likeness != Likeness::kNone) found[likeness].push_back(&store);
    }
    return found.empty() ? std::string() : ChooseStore(found.rbegin()->second, picture).name;
}

bool HoldsWorkInStore(const std::string& name) {
    if (name.empty()) return false;
    const std::string file = GetStorePath(name);
    if (gSessionFile.Path() == file) return HoldsWork(gSessionFile);
    ResourceFile store;
    return !store.OpenReadOnly(file) || HoldsWork(store);
}

// Of a picture that was at a place where another one is now. The file may come back there.
void LosePlace(PictureIdentity& picture) {
    picture.formerPaths.push_back(std::exchange(picture.path, {}));
}

// A copy gets the work on its original only once. The untouched frame is unlike any other, so that
// the store stays when the person begins afresh.
bool PutWorkInto(ResourceFile& store, const ResourceContent& work, const PictureIdentity& picture) {
    ResourceBatch batch(store);
    *batch.Content() = work;
    return RememberUntouchedFrame(store, {}) && StorePictureIdentity(store, picture) &&
           batch.Commit();
}

// Nobody finds it before it is whole, and it takes no other store's name.
bool MakeStoreWith(const ResourceContent& content, const std::string& path,
                   const PictureIdentity& picture) {
    static std::atomic<int> count = 0;
    const std::string unnamed = CreatePrefsFolder().value_or("") + ".qm_store_" +
                                std::to_string(getpid()) + "_" + std::to_string(++count);
    ResourceFile store;
    bool isWhole = store.Open(unnamed);  // on a full disk there is an empty file now
    isWhole = isWhole && PutWorkInto(store, content, picture);
    const std::string file = ExtractPathFileName(path);
    MoveSessionFileToPrefs(NumberName(file, 1));
    for (int number = 1; isWhole; ++number) {
        const RenameResult result =
            RenameWithoutReplacing(unnamed, GetStorePath(NumberName(file, number)));
        if (result == RenameResult::Done) return true;
        isWhole = result == RenameResult::NameTaken;
    }
    unlink(unnamed.c_str());
    return false;
}

// Works on the store, also when it is the one of the session. False when another run has it.
template <class Work>
bool WithStore(const std::string& path, const Work& work) {
    if (gSessionFile.Path() == path) return gSessionFile.IsStored() && work(gSessionFile);
    ResourceFile store;
    return store.Open(path) && store.IsSound() && work(store);
}

// The old place counts, too: the disk of it may come back.
bool RememberNewPlace(ResourceFile& store, PictureIdentity picture) {
    const PictureIdentity before = LoadPictureIdentity(store);
    // It isn't there now, or can't be read: what is known of its content stays.
    if (picture.sample == 0 && !before.path.empty()) return true;
    if (before.sample != 0 && !HaveSameContent(before, picture)) {
        // Another program has edited it, or a scan that looks much the same has got the name of an
        // earlier one, which lies in an archive now. Nobody can tell, so both have the work.
        PictureIdentity earlier = before;
        LosePlace(earlier);
        if (before.taken.empty() && HoldsWork(store) &&
            !MakeStoreWith(*store.Content(), picture.path, earlier))
            GetErrorLog().WriteErrorLog("RememberNewPlace failed: " + before.path);
        ForgetStoredFilmMeasurements(store);
    }
    if (picture.taken.size() < before.taken.size()) picture.taken = before.taken;
    if (picture.taken.empty())
        picture.look = HaveSameContent(before, picture) && !before.look.IsEmpty()
                           ? before.look
                           : ReadPictureLook(picture.path);
    picture.formerPaths = before.formerPaths;
    picture.formerPaths.push_back(before.path);
    std::erase(picture.formerPaths, picture.path);
    std::erase(picture.formerPaths, "");
    return StorePictureIdentity(store, picture);
}

std::mutex gCopiesLock;
std::vector<std::string> gCopiesWithoutWork;
std::string gPlaceOfOpenPicture;  // where it was found again; empty: nowhere

// Another program has moved a picture that is copied now. When the copy's disk is away later, both
// are equal files, and only their places tell whose store this is. Copies are made on any thread,
// so the open picture's is told later.
void FollowMovedPicture(const KnownStore& known, const std::string& path) {
    const PictureIdentity picture = IdentifyPicture(path);
    if (known.IsNameless() || known.picture.path == picture.path || IsAtItsPlace(known.picture))
        return;
    const std::string file = GetStorePath(known.name);
    if (gSessionFile.Path() == file) {
        const std::scoped_lock held(gCopiesLock);
        gPlaceOfOpenPicture = path;
        return;
    }
    ResourceFile store;
    if (store.Open(file) && store.IsSound()) RememberNewPlace(store, picture);
}

// For the new store of a picture that another program has copied into another folder, such as a
// backup: the work comes along, as it does with copies that this program makes. Who gives a copy
// another name may want another version of it.
void TakeWorkOfSamePicture(ResourceFile& store) {
    if (HoldsWork(store)) return;
    const PictureIdentity picture = IdentifyPicture(LoadPictureIdentity(store).path);
    const std::vector<KnownStore> stores = ReadStores();
    std::vector<const KnownStore*> found;
    for (const KnownStore& other : stores) {
        const bool hasName =
            ExtractPathFileName(other.picture.path) == ExtractPathFileName(picture.path);
        if (hasName && GetStorePath(other.name) != store.Path() &&
            HaveSameContent(other.picture, picture) && HoldsWorkInStore(other.name))
            found.push_back(&other);
    }
    ResourceFile source;
    if (found.empty() || !source.OpenReadOnly(GetStorePath(ChooseStore(found, picture).name)))
        return;
    if (!PutWorkInto(store, *source.Content(), picture))
        GetErrorLog().WriteErrorLog("TakeWorkOfSamePicture failed: " + picture.path);
}

// It keeps its work, and is found again in its archive.
void TakePlaceOfEarlierScan(const std::string& place) {
    for (const KnownStore& store : ReadStores()) {
        PictureIdentity earlier = store.picture;
        if (earlier.path != place || earlier.look.IsEmpty()) continue;
        LosePlace(earlier);
        WithStore(GetStorePath(store.name),
                  [&](ResourceFile& file) { return StorePictureIdentity(file, earlier); });
    }
}

// Its own, where no store knows it.
PictureLook FindLook(const PictureIdentity& noted) {
    for (const KnownStore& store : ReadStores()) {
        if (HaveSameContent(store.picture, noted) && !store.picture.look.IsEmpty())
            return store.picture.look;
    }
    return noted.look;
}

void DeletePictureStore(const std::string& file) {
    // What is still done with the open picture ends with its session.
    if (gSessionFile.Path() == file) gSessionFile.OpenCopy(gSessionFile);
    unlink(file.c_str());
}

}  // namespace

std::string GetStorePath(const std::string& name) {
    return CreatePrefsFolder().value_or("") + GetDevicePrefFileName(name);
}

std::vector<std::string> ListPictureStores() {
    std::vector<std::string> paths;
    for (const KnownStore& store : ReadStores()) paths.push_back(GetStorePath(store.name));
    return paths;
}

std::string FindStoreName(const PictureIdentity& picture) {
    return FindStoreName(ReadStores(), picture);
}

std::string FindPictureStore(const std::string& path) {
    const std::string name = FindStoreName(IdentifyPicture(path));
    return name.empty() ? name : GetStorePath(name);
}

bool MayBeNotedPicture(PictureIdentity noted, const std::string& path) {
    const PictureIdentity there = IdentifyPicture(path);
    noted.path = there.path;  // looks are compared at one place only
    if (noted.taken.empty() && !HaveSameContent(noted, there)) noted.look = FindLook(noted);
    return MayBeOnePicture(noted, there);
}

bool IsNotedPictureTurned(const PictureIdentity& noted, const std::string& path) {
    return noted.taken.empty() && !HaveSameContent(noted, IdentifyPicture(path)) &&
           ShowsPictureTurned(FindLook(noted), path);
}

bool HoldsPictureWork(const std::string& path) {
    return HoldsWorkInStore(FindStoreName(IdentifyPicture(path)));
}

bool HoldsAnyPictureWork(std::span<const std::string> paths) {
    const std::vector<KnownStore> stores = ReadStores();
    // To identify a picture, its file must be read.
    std::set<std::string> names;
    for (const KnownStore& store : stores) {
        names.insert({store.name, ExtractPathFileName(store.picture.path)});
        for (const std::string& path : store.picture.formerPaths)
            names.insert(ExtractPathFileName(path));
    }
    return std::ranges::any_of(paths, [&](const std::string& path) {
        return names.contains(ExtractPathFileName(path)) &&
               HoldsWorkInStore(FindStoreName(stores, IdentifyPicture(path)));
    });
}

std::string CreatePictureStore(const std::string& path, std::span<const std::string> taken) {
    TakePlaceOfEarlierScan(FollowFolderLinks(path));
    const std::string file = ExtractPathFileName(path);
    MoveSessionFileToPrefs(NumberName(file, 1));
    for (int number = 1;; ++number) {
        const std::string name = NumberName(file, number);
        if (std::ranges::find(taken, name) != taken.end()) continue;
        ResourceFile store;
        const bool isOpen = store.Open(GetStorePath(name));
        if (isOpen && ClaimPictureStore(store, path)) {
            TakeWorkOfSamePicture(store);
            return name;
        }
        // Where it can't be made, the session works with a copy, and the person is told. One that
        // is there belongs to a namesake, which another run has open.
        const std::optional<FileStatus> status = GetFileStatus(GetStorePath(name));
        if (!isOpen && (!status || status->size == 0)) return name;
    }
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

bool ClaimPictureStore(ResourceFile& store, const std::string& path) {
    const PictureIdentity picture = IdentifyPicture(path);
    const KnownStore before{{}, LoadPictureIdentity(store)};
    if (!before.IsNameless() && CompareWithStore(before, picture, ReadStores()) == Likeness::kNone)
        return false;
    RememberNewPlace(store, picture);
    return true;
}

void MovePictureStore(const std::string& from, const std::string& to) {
    const std::string store = FindPictureStore(from);
    const std::string replaced = FindStoreName(IdentifyPicture(to));
    if (store.empty() || store == GetStorePath(replaced) || HoldsPictureWork(to)) return;
    if (!replaced.empty()) DeleteUntouchedStore(replaced);
    WithStore(store,
              [&](ResourceFile& file) { return RememberNewPlace(file, IdentifyPicture(to)); });
}

void FollowPicturesOfStores(std::span<const RenamedFile> renamed) {
    // Links are followed once, since there may be thousands of stores and of files.
    FolderLinks links;
    std::vector<RenamedFile> moves;
    for (const auto& [from, to] : renamed) moves.push_back({links.Follow(from), links.Follow(to)});
    const auto follow = [&](const std::string& path) {
        const auto move = std::ranges::find_if(
            moves, [&](const RenamedFile& file) { return IsPathInside(path, file.from); });
        return move == moves.end() ? path : move->to + path.substr(move->from.size());
    };
    const auto isTakenOver = [&](const std::string& path) {
        return std::ranges::any_of(
            moves, [&](const RenamedFile& file) { return IsPathInside(path, file.to); });
    };
    for (const KnownStore& store : ReadStores()) {
        PictureIdentity picture = store.picture;
        const std::string before = FollowFolderLinks(picture.path);
        picture.path = follow(before);
        // Another memory card may have had its picture there.
        const bool hasMoved = picture.path != before && IsAtItsPlace(picture);
        if (hasMoved) {
            for (std::string& path : picture.formerPaths) path = follow(path);
        } else if (isTakenOver(before)) {
            // Renaming replaces no file, so this picture had gone before.
            picture.path = before;
            LosePlace(picture);
        } else {
            // Its backup was opened last, while its disk was away.
            const auto former = std::ranges::find_if(picture.formerPaths, [&](const auto& path) {
                return follow(path) != path &&
                       HaveSameContent(picture, IdentifyPicture(follow(path)));
            });
            if (former == picture.formerPaths.end()) continue;
            *former = follow(*former);
            picture.path = before;
        }
        // One that another run has open will be known again by its file.
        WithStore(GetStorePath(store.name),
                  [&](ResourceFile& file) { return StorePictureIdentity(file, picture); });
    }
}

void CopyPictureWork(const std::string& from, const std::string& to) {
    std::vector<KnownStore> stores = ReadStores();
    const std::string place = FollowFolderLinks(to);
    std::string inUse;
    for (KnownStore& store : stores) {
        if (store.picture.path != place) {
            // Where another program has moved the folder and renamed the picture in it, the copy
            // that gets the old name isn't that picture.
            const std::string& before = store.picture.path;
            if (ExtractPathFileName(before) == ExtractPathFileName(place) && !GetFileStatus(before))
                LosePlace(store.picture);
            continue;
        }
        LosePlace(store.picture);
        ResourceFile file;
        const bool isFree = file.Open(GetStorePath(store.name)) && file.IsSound();
        if (!isFree || !StorePictureIdentity(file, store.picture)) inUse = store.name;
    }
    if (stores.empty()) return;
    const std::string name = FindStoreName(stores, IdentifyPicture(from));
    ResourceFile source;
    if (name.empty() || !source.OpenReadOnly(GetStorePath(name)) || !HoldsWork(source)) return;
    if (name != inUse) FollowMovedPicture({name, LoadPictureIdentity(source)}, from);
    // A picture that was moved while it was open, and comes back as a copy: whoever has its store
    // goes on with the copy.
    const std::string& user = name == inUse ? from : to;
    if (MakeStoreWith(*source.Content(), user, IdentifyPicture(user))) return;
    GetErrorLog().WriteErrorLog("CopyPictureWork failed: " + to);
    const std::scoped_lock held(gCopiesLock);
    gCopiesWithoutWork.push_back(to);
}

void FollowOpenPicture() {
    const std::string path = [] {
        const std::scoped_lock held(gCopiesLock);
        return std::exchange(gPlaceOfOpenPicture, {});
    }();
    if (path.empty()) return;
    const PictureIdentity picture = IdentifyPicture(path);
    if (HaveSameContent(LoadPictureIdentity(gSessionFile), picture))
        RememberNewPlace(gSessionFile, picture);
}

std::vector<std::string> TakeCopiesWithoutWork() {
    const std::scoped_lock held(gCopiesLock);
    return std::exchange(gCopiesWithoutWork, {});
}

void TellOldStoresTheirPictures(const std::map<std::string, std::string>& paths) {
    for (const auto& [name, before, modified] : ReadStores()) {
        if (before.size != 0) continue;
        const auto listed = paths.find(name);
        const bool isListed = listed != paths.end() && !GetFileStatus(before.path);
        const std::string path = isListed ? listed->second : before.path;
        if (path.empty()) continue;
        // A later file may be that of another memory card.
        const auto file = GetFileStatus(path), store = GetFileStatus(GetStorePath(name));
        const bool isSure = file && store && file->modified < store->modified;
        PictureIdentity picture = isSure ? IdentifyPicture(path) : before;
        picture.path = FollowFolderLinks(path);
        picture.formerPaths = before.formerPaths;
        if (picture == before) continue;
        WithStore(GetStorePath(name),
                  [&](ResourceFile& own) { return StorePictureIdentity(own, picture); });
    }
}

void DeleteUntouchedStore(const std::string& name) {
    const std::string path = GetStorePath(name);
    ResourceFile store;
    if (gSessionFile.Path() != path && store.Open(path) && store.IsSound() && !HoldsWork(store))
        unlink(path.c_str());
}

std::vector<std::string> FindStoresOf(const std::vector<std::string>& paths) {
    std::vector<std::string> chosen;
    for (const std::string& path : paths) chosen.push_back(FollowFolderLinks(path));
    std::vector<std::string> stores;
    for (const KnownStore& store : ReadStores()) {
        const std::string place = FollowFolderLinks(store.picture.path);
        const bool isChosen = std::ranges::any_of(
            chosen, [&](const std::string& path) { return IsPathInside(place, path); });
        if (isChosen && IsAtItsPlace(store.picture)) stores.push_back(GetStorePath(store.name));
    }
    return stores;
}

void DeleteStoresWithoutPictures(const std::vector<std::string>& stores) {
    const std::vector<KnownStore> known = ReadStores();
    // A disk that isn't there now may leave the empty folder behind in which it appears. A copy
    // that lies there has a store of its own.
    const auto mayExist = [&](const std::string& path) {
        const bool isOther = std::ranges::any_of(
            known, [&](const KnownStore& store) { return store.picture.path == path; });
        return !isOther && (!IsMissing(path) || ListFolder(RemovePathFileName(path)).empty());
    };
    for (const std::string& file : stores) {
        ResourceFile store;
        if (!store.OpenReadOnly(file)) continue;
        PictureIdentity picture = LoadPictureIdentity(store);
        if (!IsMissing(picture.path)) continue;
        // The same photograph may lie elsewhere, too, and then the work is only that one's.
        const auto other = std::ranges::find_if(picture.formerPaths, mayExist);
        if (other == picture.formerPaths.end()) {
            DeletePictureStore(file);
            continue;
        }
        picture.path = *other;
        picture.formerPaths.erase(other);
        WithStore(file, [&](ResourceFile& own) { return StorePictureIdentity(own, picture); });
    }
}

}  // namespace qm
