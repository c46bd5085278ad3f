// Settings sets: named copies of one frame's settings, which people apply to other frames.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/stored_work.h"
#include "engine/settings/resource_file.h"

namespace qm {

struct FrameSettings;

constexpr FourCharCode kSettingsSetType = MakeFourCharCode("Set1");
// Under the id of its set: the `FramedPicture` on which the set was made.
constexpr FourCharCode kPictureOfSetType = MakeFourCharCode("SPic");

// What `filmChannelFactors` holds before anyone has measured the film.
constexpr std::array<float, 3> kUnmeasuredFilmFactors{1, 1, 1};
// For settings that go to another picture, whose film is measured anew.
void ForgetFilmMeasurements(FrameSettings& frame);

// In the order of the store.
std::vector<std::string> ListSettingsSets(const ResourceFile& store);
// What the person is asked to accept or change.
std::string ProposeSettingsSetName(const ResourceFile& store);
// Replaces a set of the same name: ask first. Answers its id, nothing when it couldn't be stored.
std::optional<int32_t> SaveSettingsSet(ResourceFile& store, const std::string& name,
                                       const FrameSettings& frame,
                                       const FramedPicture& picture = {});

enum class GeometryFrom { kSet, kFrame };
// Brings the set's settings to the picture (`other_picture.h`). The frame keeps its name and
// retouching, and with `kFrame` its place. False, and the frame unchanged, when the set is missing,
// damaged or of another version.
bool LoadSettingsSet(const ResourceFile& store, int32_t id, FrameSettings& frame,
                     GeometryFrom geometry, const FrameSource& source);
// The picture on which a set was made; zeros for sets of earlier versions.
FramedPicture ReadPictureOfSettingsSet(const ResourceFile& store, int32_t id);

}  // namespace qm
