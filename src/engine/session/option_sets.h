// Named sets of options: all general settings under a name, stored as they are. The Options dialog
// saves and applies them, and shows which one is in force.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/session/general_preferences.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/resource_file.h"

namespace qm {

constexpr FourCharCode kOptionSetType = MakeFourCharCode("SOpt");
constexpr int32_t kFirstOptionSetId = 128;

struct OptionSet {
    int32_t id = 0;
    std::string name;
};
// In the order of the store.
std::vector<OptionSet> ListOptionSets(const ResourceFile& store);

// The first set that holds these settings, if possible also those that each picture keeps for
// itself, such as its film; 0: none.
int32_t FindMatchingOptionSet(const ResourceFile& store, const GeneralSettings& settings);

// A set of the same name is replaced and keeps its id, by which hot folders know it. Answers the
// id, nothing when the set can't be stored.
std::optional<int32_t> SaveOptionSet(ResourceFile& store, const std::string& name,
                                     const GeneralSettings& settings);
// What the person is asked to accept or change.
std::string ProposeOptionSetName(const ResourceFile& store);
// For what originals a set was saved; nothing for sets of earlier versions. Who applies a set to
// the open picture leaves that its own kind.
std::optional<OriginalKind> GetKindOfOptionSet(const ResourceFile& store, int32_t id);
// The settings of a set, brought into a usable state. What describes the open image, and the number
// of the next file, come from `current`. Nothing when the set is missing or damaged.
// `missingProfiles` gets those, one a line, without which pictures have other colours than the set
// says.
std::optional<GeneralSettings> LoadOptionSet(const ResourceFile& store, int32_t id,
                                             const GeneralSettings& current,
                                             const PreferenceContext& context,
                                             std::string* missingProfiles = nullptr);

}  // namespace qm
