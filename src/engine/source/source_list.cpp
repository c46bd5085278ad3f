#include "engine/source/source_list.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/bytes/four_char_code.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/renamed_paths.h"
#include "engine/base/session_value.h"
#include "engine/frames/selection_masks.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/device_names.h"
#include "engine/source/picture_stores.h"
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

SourceList gSources;

struct RecentImage {
    std::string name;  // of its store, its previews and its entry
    std::string path;
    bool operator==(const RecentImage&) const = default;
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
    ResourceBatch batch(gPreferenceFile);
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
    std::swap(only, gSources);
    work();
    std::swap(only, gSources);
}

void DeletePreviewsOf(const RecentImage& image) {
    WithSource(MakeEntry(1, image.name), DeleteAllPreviewFiles);
}

// The file is gone, and not merely on a disk that isn't there now. Such a disk may leave the empty
// folder behind in which it appears. The open picture stays whatever happens to its file.
bool IsGone(const RecentImage& image) {
    return IsMissing(image.path) && !ListFolder(RemovePathFileName(image.path)).empty() &&
           gSessionFile.Path() != GetStorePath(image.name);
}

// Takes the images out that `isUnwanted` chooses. What nobody has worked on goes with them, but
// only after the list is stored without them.
template <class Choice>
void RemoveImages(std::vector<RecentImage>& images, const Choice& isUnwanted) {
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
        DeletePreviewsOf(image);
        DeleteUntouchedStore(image.name);
    }
}

int16_t FindEntryByName(const std::string& fileName) {
    const PString<63> name(fileName);
    for (const SourceListEntry& entry : gSourceList.entries) {
        if (entry.index > 0 && entry.product == name) return entry.index;
    }
    return 0;
}

// For a picture that has another file name now. Answers whether that changed anything.
bool NameAfterPicture(RecentImage& image) {
    const std::string name = RenamePictureStore(image.name, image.path);
    if (name == image.name) return false;
    DeletePreviewsOf(image);  // they are made again under the new name
    const int16_t index = FindEntryByName(image.name);
    if (index > 0) gSources.entries[index] = MakeEntry(index, name);
    image.name = name;
    return true;
}

// With a full disk they may have no stores.
std::vector<std::string> NamesOfOthers(const std::vector<RecentImage>& images,
                                       const std::string& path) {
    std::vector<std::string> names;
    for (const RecentImage& image : images) {
        if (image.path != path) names.push_back(image.name);
    }
    return names;
}

// The sample picture takes nobody's place: it goes first, and doesn't count while it is the newest.
void TrimRecentImages(std::vector<RecentImage>& images, size_t most) {
    if (images.size() <= most) return;
    const std::string sample = SamplePicturePath();
    if (images.back().path == sample) ++most;
    const std::string newest = images.back().name;
    RemoveImages(images, [&](const RecentImage& image) {
        return image.path == sample && image.name != newest;
    });
    size_t surplus = images.size() > most ? images.size() - most : 0;
    RemoveImages(images, [&](const RecentImage&) { return surplus > 0 && surplus--; });
}

}  // namespace

const SourceList& gSourceList = gSources;
const SessionValue kSourceListValue(gSources);
SourceList& WritableSourceList() { return gSources; }

const SourceListEntry* SourceList::Current() const {
    const auto found = std::ranges::find_if(entries, [&](const SourceListEntry& entry) {
        return entry.bus == currentBus && entry.index == currentIndex;
    });
    return found == entries.end() ? nullptr : &*found;
}

std::string GetCurrentDeviceName() {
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
    gSources.entries = {MakeEntry(0, openImage)};
    for (const RecentImage& image : images) {
        gSources.entries.push_back(MakeEntry(gSourceList.entries.size(), image.name));
    }
    if (current) {
        const int16_t index = FindEntryByName(current->product.Text());
        gSources.currentIndex = index > 0 ? index : kNoSource;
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
    return images[index - 1].path;
}

std::vector<std::string> ListSourceNames() {
    std::vector<std::string> paths, files;
    for (const SourceListEntry& entry : gSourceList.entries) {
        paths.push_back(GetRecentImagePath(entry.index));
        files.push_back(paths.back().empty() ? FormatDeviceName(entry, {})
                                             : ExtractPathFileName(paths.back()));
    }
    std::vector<std::string> names = files;
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string folder = ExtractPathFileName(RemovePathFileName(paths[i]));
        if (std::ranges::count(files, files[i]) > 1) names[i] += " (" + folder + ")";
    }
    return names;
}

ListedImage AddRecentImage(const std::string& path, bool mayAsk) {
    std::vector<RecentImage> images = LoadRecentImages();
    const OpenedStore store = TakePictureStore(path, NamesOfOthers(images, path), mayAsk);
    RecentImage image{store.name, path};
    const bool wasListed = std::erase_if(images, [&](const RecentImage& other) {
                               return other.name == image.name;
                           }) > 0;
    // Another memory card has its picture there now.
    RemoveImages(images, [&](const RecentImage& other) { return other.path == path; });
    NameAfterPicture(image);
    images.push_back(image);
    if (images != LoadRecentImages() && !StoreRecentImages(images)) {
        constexpr int kNotListed = 60369;  // text
        ShowError(ExtractPathFileName(path) + "\n\n" + TextWithStoreObstacle(kNotListed));
        return {};
    }
    BuildSourceList();
    return {FindEntryByName(image.name), wasListed, store.wasAsked};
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
    FollowPicturesOfStores(renamed);
    const RenamedPaths paths(renamed);
    const std::vector<RecentImage> before = LoadRecentImages();
    std::vector<RecentImage> images = before;
    // Renaming replaces no file, so what was listed under a new path had gone before.
    RemoveImages(images, [&](const RecentImage& image) {
        return paths.Follow(image.path) == image.path &&
               gSessionFile.Path() != GetStorePath(image.name) &&
               std::ranges::any_of(renamed, [&](const RenamedFile& file) {
                   return IsPathInside(image.path, file.to);
               });
    });
    for (RecentImage& image : images) image.path = paths.Follow(image.path);
    // A name may be free only after the next picture has left it.
    for (bool isNamed = true; isNamed;) {
        isNamed = false;
        for (RecentImage& image : images) isNamed |= NameAfterPicture(image);
    }
    if (images == before) return;
    StoreRecentImages(images);
    BuildSourceList();
}

SourceList ListPictureAlone(const std::string& path) {
    const std::string name = FindStoreName(path);
    const SourceListEntry entry = MakeEntry(1, name.empty() ? ExtractPathFileName(path) : name);
    return {{entry}, entry.bus, entry.index};
}

bool IsCurrentImageListed() {
    const RecentImage current{GetCurrentDeviceName(), gCurrentImage.path};
    const std::vector<RecentImage> images = LoadRecentImages();
    return std::ranges::find(images, current) != images.end();
}

int16_t FindSourceListEntry(const std::string& path) {
    for (const SourceListEntry& entry : gSourceList.entries) {
        const std::string listed = GetRecentImagePath(entry.index);
        if (!listed.empty() && (listed == path || AreSameFile(listed, path))) return entry.index;
    }
    return 0;
}

void SourceDeleteAllSourcePreviews() {
    const std::vector<SourceListEntry> entries = gSourceList.entries;
    for (const SourceListEntry& entry : entries) {
        if (entry.index > 0) WithSource(entry, DeleteAllPreviewFiles);
    }
}

std::string SamplePicturePath() { return GetProductDataFolder().value_or("") + "QM_CalImage.jpg"; }

int32_t SourceGetDeviceModel() {
    const SourceListEntry* entry = gSourceList.Current();
    return entry && entry->index > 0 ? entry->deviceModel : 0;
}

}  // namespace qm
