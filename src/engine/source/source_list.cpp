#include "engine/source/source_list.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <optional>
#include <span>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/app_folders.h"
#include "engine/base/file_names.h"
#include "engine/base/folders.h"
#include "engine/base/four_char_code.h"
#include "engine/frames/stored_work.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/session_stores.h"
#include "engine/source/device_names.h"
#include "engine/source/preview_files.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr FourCharCode kRecentImageType = MakeFourCharCode("RTI4");
constexpr size_t kPathFieldSize = 256;  // longer paths make longer records
constexpr int32_t kPictureFileModel = 4;
constexpr int kOpenImageText = 1007;
constexpr size_t kOpenImageWidth = 16;
constexpr int kNamesakeQuestion = 60110, kToBeOpened = 60111;  // texts

struct RecentImage {
    std::string name;
    std::string path;
};

// Oldest first. A picture's place, counted from 1, is also that of its entry in the source list.
std::vector<RecentImage> LoadRecentImages() {
    std::vector<std::pair<int32_t, RecentImage>> found;
    for (int i = 1; i <= CountResources(gPreferenceFile, kRecentImageType); ++i) {
        const std::optional<int32_t> id =
            GetResourceIdByIndex(gPreferenceFile, kRecentImageType, i);
        if (!id) continue;
        const auto data = ViewResource(gPreferenceFile, kRecentImageType, *id);
        const auto name = GetResourceName(gPreferenceFile, kRecentImageType, *id);
        if (!data || !name) continue;
        const std::string path(data->begin(), std::ranges::find(*data, uint8_t{0}));
        if (!path.empty()) found.push_back({*id, {*name, path}});
    }
    std::ranges::sort(found, {}, &std::pair<int32_t, RecentImage>::first);
    std::vector<RecentImage> images;
    for (auto& [id, image] : found) images.push_back(std::move(image));
    return images;
}

bool StoreRecentImages(const std::vector<RecentImage>& images) {
    StoreBatch batch(gPreferenceFile);
    RemoveResourceRange(gPreferenceFile, kRecentImageType, 0, 0);
    int32_t id = 0;
    for (const RecentImage& image : images) {
        std::vector<uint8_t> data(image.path.begin(), image.path.end());
        data.resize(std::max(kPathFieldSize, data.size() + 1));
        if (!AddResource(gPreferenceFile, kRecentImageType, ++id, data, image.name)) return false;
    }
    return batch.Commit();
}

SourceListEntry MakeEntry(size_t index, std::string_view product) {
    SourceListEntry entry;
    entry.index = static_cast<int16_t>(index);
    entry.deviceModel = kPictureFileModel;
    entry.vendor = "TARNIK  ";
    entry.product = product;
    ReadDeviceNameTable(entry);
    return entry;
}

// Stores and previews are found by the name of the current source, so each one becomes that for a
// moment.
template <class Work>
void WithSource(const SourceListEntry& entry, const Work& work) {
    SourceList only{{entry}, entry.bus, entry.index};
    std::swap(only, gSourceList);
    work();
    std::swap(only, gSourceList);
}

std::string FindStore(const RecentImage& image) {
    std::string path;
    WithSource(MakeEntry(1, image.name), [&path] {
        const std::optional<std::string> folder = CreatePrefsFolder();
        if (folder) path = *folder + GetDevicePrefFileName(CurrentDeviceName());
    });
    return path;
}

void DeletePreviewsOf(const RecentImage& image) {
    WithSource(MakeEntry(1, image.name), [] { DeleteAllPreviewFiles(true, true); });
}

void DeleteFilesOf(const RecentImage& image) {
    DeletePreviewsOf(image);
    const std::string store = FindStore(image);
    // An open store would come back with its next change.
    if (gSessionFile.Path() == store) gSessionFile.Close();
    unlink(store.c_str());
}

bool HasWork(const RecentImage& image) {
    const std::string path = FindStore(image);
    if (gSessionFile.Path() == path) return HoldsWork(gSessionFile);
    ResourceFile store;
    return store.OpenReadOnly(path) && HoldsWork(store);
}

// The store has the name of the picture, so only one of two namesakes can have it.
bool MayReplace(const RecentImage& listed, const std::string& path) {
    if (!HasWork(listed)) return true;
    const std::string question = LoadString(kNamesakeQuestion) + "\n" + listed.path;
    const std::string wanted = LoadString(kToBeOpened) + "\n" + path;
    constexpr int kReplace = 2;
    return RunCustomAlert(0, AlertIcon::Question, question, wanted, AlertButtons::CancelReplace) ==
           kReplace;
}

// The file is gone, and not merely on a disk that isn't there now. Such a disk may leave the empty
// folder behind in which it appears.
bool IsGone(const RecentImage& image) {
    return !GetFileStatus(image.path) && !ListFolder(RemovePathFileName(image.path)).empty();
}

// A store may be there without its picture in the list: another run has opened it meanwhile, or a
// job needs it.
bool MayReplaceLeftStore(const std::string& name, const std::string& path) {
    const std::string left = FindStore({name, path});
    ResourceFile store;
    if (!gPreferenceFile.IsStored() || !store.OpenReadOnly(left)) return true;
    const RecentImage former{name, PictureOfStore(store)};
    const bool isInUse = !OpenFileExclusively(left, FileAccess::Read);
    if (former.path.empty() || former.path == path || AreSameFile(former.path, path) || isInUse)
        return true;
    if (!IsGone(former) && !MayReplace(former, path)) return false;
    DeleteFilesOf(former);
    return true;
}

// Takes the images out that `isUnwanted` chooses. Their files go only after the list is stored
// without them, and with `keepsNeeded` the stores that somebody needs stay.
template <class Choice>
void RemoveImages(std::vector<RecentImage>& images, const Choice& isUnwanted,
                  bool keepsNeeded = false) {
    std::vector<RecentImage> kept;
    std::vector<RecentImage> removed;
    for (RecentImage& image : images) {
        const bool remove = isUnwanted(std::as_const(image));
        (remove ? removed : kept).push_back(std::move(image));
    }
    images = std::move(kept);
    if (removed.empty() || !StoreRecentImages(images)) return;
    // The other run may be at work with them.
    if (!gPreferenceFile.IsStored()) return;
    for (const RecentImage& image : removed) {
        const bool isNeeded = keepsNeeded && gIsStoreNeeded && gIsStoreNeeded(image.path);
        isNeeded ? DeletePreviewsOf(image) : DeleteFilesOf(image);
    }
}

int16_t FindEntryByName(const std::string& fileName) {
    const PString<63> name(fileName);
    for (const SourceListEntry& entry : gSourceList.entries) {
        if (entry.index > 0 && entry.product == name) return entry.index;
    }
    return 0;
}

// Gives a picture's store the name that the picture has now. False when it must keep its own.
bool RenameStore(const RecentImage& image, const std::string& name) {
    // Another run may be at work with the list, or with the store alone.
    if (!gPreferenceFile.IsStored()) return false;
    const std::string from = FindStore(image), to = FindStore({name, {}});
    if (from != to && GetFileStatus(to)) return false;  // another picture's frames
    const bool isOpen = gSessionFile.Path() == from;
    if (isOpen && !gSessionFile.IsStored()) return false;
    if (!isOpen && GetFileStatus(from) && !OpenFileExclusively(from, FileAccess::Read))
        return false;
    if (isOpen) gSessionFile.Close();
    const bool isDone = std::rename(from.c_str(), to.c_str()) == 0 || !GetFileStatus(from);
    if (isOpen) {
        WithSource(MakeEntry(1, isDone ? name : image.name),
                   [] { OpenSessionFile(CurrentDeviceName()); });
    }
    // They are made again under the new name.
    if (isDone) DeletePreviewsOf(image);
    return isDone;
}

void TrimRecentImages(std::vector<RecentImage>& images, size_t most) {
    size_t surplus = images.size() > most ? images.size() - most : 0;
    RemoveImages(images, [&](const RecentImage&) { return surplus > 0 && surplus--; }, true);
}

}  // namespace

SourceList gSourceList;
std::function<bool(const std::string& path)> gIsStoreNeeded;

const SourceListEntry* SourceList::Current() const {
    const auto found = std::ranges::find_if(entries, [&](const SourceListEntry& entry) {
        return entry.bus == currentBus && entry.index == currentIndex;
    });
    return found == entries.end() ? nullptr : &*found;
}

std::string CurrentDeviceName() {
    const SourceListEntry* device = gSourceList.Current();
    return device ? FormatDeviceName(*device, {}) : "???";
}

void BuildSourceList() {
    std::vector<RecentImage> images = LoadRecentImages();
    RemoveImages(images, IsGone);
    TrimRecentImages(images, kMostRecentImages + 1);
    images = LoadRecentImages();  // a full disk may have kept some

    // The current source stays the current one, wherever it now stands.
    std::optional<SourceListEntry> current;
    if (gSourceList.currentIndex > 0 && gSourceList.Current()) current = *gSourceList.Current();
    std::string openImage = LoadString(kOpenImageText);
    openImage.resize(std::max(openImage.size(), kOpenImageWidth), ' ');
    gSourceList.entries = {MakeEntry(0, openImage)};
    for (const RecentImage& image : images) {
        gSourceList.entries.push_back(MakeEntry(gSourceList.entries.size(), image.name));
    }
    if (current) {
        const int16_t index = FindEntryByName(current->product.Text());
        gSourceList.currentIndex = index > 0 ? index : kNoSource;
    }
}

bool KeepRecentImages(const std::function<bool()>& work) {
    const std::vector<RecentImage> images = LoadRecentImages();
    const bool isDone = work();
    return StoreRecentImages(images) && isDone;
}

std::string GetRecentImagePath(int index) {
    const std::vector<RecentImage> images = LoadRecentImages();
    if (index < 1 || static_cast<size_t>(index) > images.size()) return {};
    return images[static_cast<size_t>(index) - 1].path;
}

ListedImage AddRecentImage(const std::string& path) {
    std::string name = PString<63>(ExtractPathFileName(path)).Text();
    std::vector<RecentImage> images = LoadRecentImages();
    // Links lead to one picture on several ways.
    const auto listed = std::ranges::find_if(images, [&](const RecentImage& image) {
        return image.path == path || (image.name == name && AreSameFile(image.path, path));
    });
    const bool wasListed = listed != images.end();
    if (wasListed) {
        name = listed->name;
        const bool isUnchanged = listed + 1 == images.end() && listed->path == path;
        listed->path = path;
        std::rotate(listed, listed + 1, images.end());
        if (!isUnchanged) StoreRecentImages(images);
    } else {
        const auto namesake = std::ranges::find(images, name, &RecentImage::name);
        const bool mayReplace = namesake != images.end() ? MayReplace(*namesake, path)
                                                         : MayReplaceLeftStore(name, path);
        if (!mayReplace) return {};
        RemoveImages(images, [&](const RecentImage& image) { return image.name == name; });
        TrimRecentImages(images, kMostRecentImages);
        images.push_back({name, path});
        if (!StoreRecentImages(images)) return {};
    }
    BuildSourceList();
    return {FindEntryByName(name), wasListed};
}

void DropOldestImages() {
    std::vector<RecentImage> images = LoadRecentImages();
    if (images.size() <= kMostRecentImages) return;
    TrimRecentImages(images, kMostRecentImages);
    BuildSourceList();
}

void RemoveRecentImage(int index) {
    std::vector<RecentImage> images = LoadRecentImages();
    int place = 0;
    RemoveImages(images, [&](const RecentImage&) { return ++place == index; });
    BuildSourceList();
}

void RenameRecentImages(std::span<const RenamedFile> renamed) {
    std::vector<RecentImage> images = LoadRecentImages();
    const auto isMoved = [&](const RecentImage& image) {
        return PathAfterRenaming(image.path, renamed) != image.path;
    };
    if (std::ranges::none_of(images, isMoved)) return;
    // Renaming replaces no file, so what was listed under a new path had gone before.
    RemoveImages(images, [&](const RecentImage& image) {
        return !isMoved(image) && gSessionFile.Path() != FindStore(image) &&
               std::ranges::any_of(renamed, [&](const RenamedFile& file) {
                   return IsPathInside(image.path, file.to);
               });
    });
    std::vector<RecentImage*> moved;
    for (RecentImage& image : images) {
        const std::string path = PathAfterRenaming(image.path, renamed);
        if (path == image.path) continue;
        image.path = path;
        moved.push_back(&image);
    }
    // Where one picture gets the name of the next, the next one goes first. Who finds the name
    // taken all the same keeps the old one here.
    for (size_t i = 0; i < moved.size();) {
        RecentImage& image = *moved[i++];
        const std::string name = PString<63>(ExtractPathFileName(image.path)).Text();
        const bool isFree = std::ranges::find(images, name, &RecentImage::name) == images.end();
        if (!isFree || !RenameStore(image, name)) continue;
        const int16_t index = FindEntryByName(image.name);
        if (index > 0) gSourceList.entries[static_cast<size_t>(index)] = MakeEntry(index, name);
        image.name = name;
        i = 0;
    }
    StoreRecentImages(images);
    BuildSourceList();
}

SourceList ListPictureAlone(const std::string& path) {
    const SourceListEntry entry = MakeEntry(1, PString<63>(ExtractPathFileName(path)).Text());
    return {{entry}, entry.bus, entry.index};
}

std::string FindPictureStore(const std::string& path) {
    for (const RecentImage& image : LoadRecentImages()) {
        if (image.path == path || AreSameFile(image.path, path)) return FindStore(image);
    }
    // One that somebody needs outlives its place in the list.
    std::string left = FindStore({PString<63>(ExtractPathFileName(path)).Text(), path});
    ResourceFile store;
    if (!store.OpenReadOnly(left) || PictureOfStore(store) != path) left.clear();
    return left;
}

int16_t FindSourceListEntry(const std::string& path) {
    const std::vector<RecentImage> images = LoadRecentImages();
    const auto found = std::ranges::find(images, path, &RecentImage::path);
    return found == images.end() ? int16_t{0} : FindEntryByName(found->name);
}

void SourceDeleteAllSourcePreviews(bool previews, bool zooms) {
    const std::vector<SourceListEntry> entries = gSourceList.entries;
    for (const SourceListEntry& entry : entries) {
        if (entry.index > 0) WithSource(entry, [&] { DeleteAllPreviewFiles(previews, zooms); });
    }
}

int32_t SourceGetDeviceModel() {
    const SourceListEntry* entry = gSourceList.Current();
    return entry && entry->index > 0 ? entry->deviceModel : 0;
}

}  // namespace qm
