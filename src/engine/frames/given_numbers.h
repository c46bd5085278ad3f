// Numbers and names for new masks, films and sets. Frames, jobs and hot folders know these by
// number, so one that was given out never comes back: it would lead them to something else. The
// highest of each type stands in the store with the records.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/frames/frame_uses.h"
#include "engine/settings/resource_file.h"

namespace qm {

constexpr FourCharCode kGivenNumberType = MakeFourCharCode("GivN");  // one record for each type

// The number of the next record that is stored, at least `lowest`. `named` answers which one
// somebody names: the record may be gone, or have been made by a run that couldn't keep it.
int32_t ProposeNumber(const ResourceFile& store, FourCharCode type, int32_t lowest,
                      const NamedNumber& named = {});
// For a record that was stored under a new number, or is about to be deleted.
bool RememberNumber(ResourceFile& store, FourCharCode type, int32_t number);

// Puts "+" behind the name of a record, again and again, while it is taken.
std::string MakeNameUnique(std::string_view name,
                           const std::function<bool(const std::string&)>& isTaken);

}  // namespace qm
