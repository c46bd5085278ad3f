// Which store is that of a picture's file? The whole decision.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/frames/picture_record.h"

namespace qm {

struct KnownStore {
    std::string name;
    // What it notes of its picture. When that is nothing, or can't be read, its path is the store's
    // name, which was that of the file.
    PictureIdentity picture;
    bool holdsWork = true;
    int64_t modified = 0;
};

enum class Finding {
    kOwn,
    kMoved,
    kCopied,   // from the picture of that store
    kEdited,   // the same photograph with another content
    kUnknown,  // an edited scan, or the next one of its name: only the person can know
    kNew
};
struct FoundStore {
    Finding finding = Finding::kNew;
    const KnownStore* store = nullptr;
    // The one without work that was made when a person said that this is another picture.
    const KnownStore* untouched = nullptr;
};
// `stores` begin with those that hold work, and of these with the one used last.
FoundStore FindStore(const std::vector<KnownStore>& stores, const PictureIdentity& file);

// A disk may appear at two places, and may not tell capitals from small letters. A second name in
// the same folder is a picture of its own.
bool IsNotedPlace(const std::string& noted, const std::string& path);

}  // namespace qm
