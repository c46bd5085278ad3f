// Frame sets: named copies of a whole frame list, which the control palette saves, imports and
// applies again. They live in the application's store, one type for each kind of original.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/frames/frame_list.h"

namespace qm {

// In the order of the store.
std::vector<std::string> ListFrameSets(const ResourceFile& store, FourCharCode type);
// Nothing when the record is damaged or of another version.
std::optional<FrameList> ReadFrameSet(const ResourceFile& store, FourCharCode type, int32_t id);

// What the person is asked to accept or change.
std::string ProposeFrameSetName(const ResourceFile& store, FourCharCode type);
// Replaces a set of the same name: ask first. Answers its id, nothing when it couldn't be stored.
std::optional<int32_t> SaveFrameSet(ResourceFile& store, FourCharCode type, const std::string& name,
                                    const FrameList& frames);

// Copies every sound set of the type out of another store file, which stays as it is. Sets whose
// name is taken get their new id behind it. Answers how many, nothing when the file is no store or
// the sets couldn't be saved.
std::optional<int> ImportFrameSets(ResourceFile& store, FourCharCode type, const std::string& path);

}  // namespace qm
