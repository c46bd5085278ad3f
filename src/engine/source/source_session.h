// Starts the session's work with an entry of the source list, which is a picture used lately, with
// another one, or with the sample picture of the very first start.
#pragma once

#include <cstdint>
#include <string>

#include "engine/settings/original_kind.h"
#include "engine/settings/resource_file.h"
#include "engine/source/picture_identity.h"
#include "engine/source/source_list.h"

namespace qm {

// Beside the places in the list, an entry's `index` can ask for this.
constexpr int16_t kOpenSampleImage = -2;

struct SourceStartOptions {
    // Of the picture to open, which needn't be listed. Empty: what the entry says.
    std::string path = {};
    // Whether the person may be asked for the picture's colour profile and whether it keeps its
    // frames, and told that these lie elsewhere now.
    bool mayAsk = false;
};

enum class SourceStart { kFailed, kStarted };
// After a failure the list has no current entry. `gCurrentImage.needsPreview` tells whether the
// image is new.
SourceStart SourceStartSession(const SourceListEntry& entry, const SourceStartOptions& options);

// The kind of original of a picture, by its store. New pictures have the kind that the session
// works with at the moment, and their stores keep that.
OriginalKind ReadKindOfPicture(ResourceFile& store);

// Positive, negative or Kodachrome: the preferences say what is in force, and each picture's store
// keeps it for the next time. Where it isn't stored yet, what is in force stays.
void UseFilmOfPicture(const ResourceFile& store);
bool KeepFilmOfPicture(ResourceFile& store);

// Opens the store of the current image, or a copy; false as from `OpenSessionFile`.
bool OpenPictureStore();

// Whether the current image's path still leads to the photograph of the open store. On a second
// memory card it is another one. What can't be read now hasn't changed.
SamePhotograph CompareOpenPicture();

// The picture that comes with the program, copied into the user's data folder on first use; empty
// when that fails.
std::string GetSampleImagePath();

}  // namespace qm
