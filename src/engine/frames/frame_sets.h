// Frame sets: named copies of a whole frame list, which the control palette saves and applies
// again. They live in the application's store, one type for each kind of original.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/frames/frame_list.h"
#include "engine/frames/stored_work.h"

namespace qm {

// In the order of the store.
std::vector<std::string> ListFrameSets(const ResourceFile& store, FourCharCode type);
// Nothing when the record is damaged or of another version.
std::optional<FrameList> ReadFrameSet(const ResourceFile& store, FourCharCode type, int32_t id);
std::vector<uint8_t> EncodeFrameSet(const FrameList& frames);

// The picture on which a set was made; zeros for sets of earlier versions.
FramedPicture ReadPictureOfFrameSet(const ResourceFile& store, FourCharCode type, int32_t id);
// For every new set, since a deleted one that had its id may have left another picture.
bool StorePictureOfFrameSet(ResourceFile& store, FourCharCode type, int32_t id,
                            const FramedPicture& picture);

// What the person is asked to accept or change.
std::string ProposeFrameSetName(const ResourceFile& store, FourCharCode type);
// Replaces a set of the same name: ask first. Answers its id, nothing when it couldn't be stored.
std::optional<int32_t> SaveFrameSet(ResourceFile& store, FourCharCode type, const std::string& name,
                                    const FrameList& frames, const FramedPicture& picture = {});

}  // namespace qm
