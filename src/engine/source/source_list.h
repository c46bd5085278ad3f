// The list of image sources that a person chooses from: "Open image..." and the images used last.
// Which picture is which, and where its work is, says `picture_stores.h`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/bytes/pstring.h"
#include "engine/base/files/file_moves.h"

namespace qm {

// Also stored as it is, as the record of the source used last.
struct SourceListEntry {
    int16_t bus = 0;
    int16_t index = 0;  // place in the list
    int32_t deviceModel = 0;
    uint8_t deviceType = 0;
    PString<64> vendor;
    PString<63> product;  // an image's file name
    uint8_t reserved136[4] = {};
};
static_assert(sizeof(SourceListEntry) == 140);
static_assert(offsetof(SourceListEntry, vendor) == 9);
static_assert(offsetof(SourceListEntry, product) == 73);

constexpr int16_t kNoSource = -1;  // as the current index

struct SourceList {
    std::vector<SourceListEntry> entries;
    // The source in use, by the two numbers of its entry.
    int16_t currentBus = 0;
    int16_t currentIndex = 0;

    // Null when no entry has these numbers.
    const SourceListEntry* Current() const;
};
extern const SourceList& gSourceList;
SourceList& WritableSourceList();
// Of the source in use, as its store and previews are named; "???" when the list doesn't have it.
// Not for people: the name of a picture may have a number.
std::string GetCurrentDeviceName();

// Entry 0 is "Open image...", the others are the pictures used last, the newest at the end; their
// paths are kept in the application's store. Pictures whose files are gone leave the list.
void BuildSourceList();
// Previews go with a picture's place in the list, and its store when nobody has worked on it. So
// there is one more until the newest is shown: call this then.
constexpr int kMostRecentImages = 6;
void DropOldestImages();
// For work that begins the application's store anew: the list comes back, since without it nobody
// finds the stores of the pictures. Answers what the work does, and false when that fails.
bool KeepRecentImages(const std::function<bool()>& work);
// The file of an entry; empty for "Open image..." and places beyond the end.
std::string GetRecentImagePath(int index);
// The entries as people see them: pictures under the names of their files, and those of one name
// with their folders.
std::vector<std::string> ListSourceNames();

struct ListedImage {
    int16_t index = 0;  // 0: the store couldn't take it
    bool wasListed = false;
    bool wasAsked = false;  // as from `TakePictureStore`
};
// Makes a picture the newest of the list, under the name of its store.
ListedImage AddRecentImage(const std::string& path, bool mayAsk = false);
void RemoveRecentImage(int index);
// Pictures stay in the list when they are renamed or moved, and all keep their stores. For
// `FollowRenamedFiles`, which does the same for the current image.
void RenameRecentImages(std::span<const RenamedFile> renamed);
// A list with this picture alone, as the source in use: for work that borrows it.
SourceList ListPictureAlone(const std::string& path);
// Whether the current image is in the list under the name of the source in use.
bool IsCurrentImageListed();
// The entry of a picture; 0 when there is none.
int16_t FindSourceListEntry(const std::string& path);
// Deletes the previews of all pictures in the list.
void SourceDeleteAllSourcePreviews();
// The picture that comes with the program, in the user's data folder.
std::string SamplePicturePath();
// A number that is stored with settings and written files; 0 without an image.
int32_t SourceGetDeviceModel();

}  // namespace qm
