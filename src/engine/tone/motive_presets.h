// Motives tell the automatic levels what kind of picture a frame shows: eleven built-in ones and
// those that people store. The control palette and the motive dialog list, save and remove them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/frames/tone_channel_block.h"
#include "engine/settings/resource_file.h"

namespace qm {

struct FrameSettings;

constexpr FourCharCode kMotiveType = MakeFourCharCode("ITOM");

// Stored as it stands. A value counts only when its flag is set.
struct MotivePreset {
    int16_t contrast = 0;
    int16_t brightness = 0;
    int16_t highlights = 0;
    int16_t shadows = 0;
    uint8_t useContrast = 0;
    uint8_t useBrightness = 0;
    uint8_t useHighlights = 0;
    uint8_t useShadows = 0;
    uint8_t preserveCast = 0;
    uint8_t preserveHighlightCast = 0;
    uint8_t preserveShadowCast = 0;
    uint8_t reserved15 = 0;
};
static_assert(sizeof(MotivePreset) == 16);

// The index that frames store: built-in motives, "user defined..." and from 12 on the stored ones.
enum Motive : uint8_t {
    kStandardMotive,
    kLandscapeMotive,
    kSkinTonesMotive,
    kGoldTonesMotive,
    kTechnicMotive,
    kEveningMotive,
    kSnowMotive,
    kNightMotive,
    kHighlightShadowCastMotive,
    kHighlightCastMotive,
    kShadowCastMotive,
    kUserDefinedMotive,
    kFirstStoredMotive,
};
constexpr int kLastStoredMotive = 139;

// None for "user defined..." and for motives that aren't stored.
std::optional<MotivePreset> GetMotivePreset(const ResourceFile& store, int motive);
// Names of the stored motives, from kFirstStoredMotive on.
std::vector<std::string> GetStoredMotiveNames(const ResourceFile& store);

// Equal flags, and equal values where they are used.
bool MotivePresetsEqual(const MotivePreset& a, const MotivePreset& b);
// Whether the used values are those of the tone blocks `first` .. `last` of the frame.
bool MotivePresetMatchesTones(const MotivePreset& preset, const FrameSettings& frame, int first,
                              int last);

enum class MotiveSaveResult { Saved, NameTaken, Failed };
// What becomes of a motive of that name.
enum class SameName { kKeep, kReplace };
// Nothing is saved when all 128 places are taken.
MotiveSaveResult SaveUserMotivePreset(ResourceFile& store, const MotivePreset& preset,
                                      const std::string& name, SameName sameName = SameName::kKeep);
// The motives behind it move up by one.
bool RemoveUserMotivePreset(ResourceFile& store, int motive);

// Which parts of a colour cast the automatic levels keep.
struct CastChoice {
    bool keepAll = false;
    bool keepHighlights = false;
    bool keepShadows = false;
    bool operator==(const CastChoice&) const = default;
};
// `keepByDefault` is the preference for motives that don't decide it themselves.
CastChoice GetImageTypeFlags(const ResourceFile& store, int motive, bool keepByDefault);

}  // namespace qm
