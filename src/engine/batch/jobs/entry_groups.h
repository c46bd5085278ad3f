// Groups of settings that a person copies from the edited entry of a job to others, and the choice
// of them that is remembered.
#pragma once

#include <array>
#include <cstdint>

#include "engine/batch/jobs/job_entry.h"
#include "engine/settings/resource_file.h"

namespace qm {

// In the order in which the choice is stored.
enum class EntryGroup {
    kImageMode,
    kFilter,
    kScale,
    kOutputWidth,
    kOutputHeight,
    kResolution,
    kOutputColors,
    kSelectiveColors,
    kGradation,
    kAutoAdjust,
    kImageType,
    kOrientation,
    kInputColors,
    kExposure,
    kFocus,
    kDust,
    kMultiScan,
    kPictureSettings,
    kSizesAndPlace,
    kFilmType,
    kFilmMask,
    kFindFrames,
};
constexpr size_t kEntryGroups = 22;

class EntryGroupChoice {
 public:
    bool Has(EntryGroup group) const { return m_groups[static_cast<size_t>(group)] != 0; }
    // Also takes out what doesn't go together with the group, and what needs it.
    void Set(EntryGroup group, bool isChosen);

    // The picture settings are chosen anew each time.
    static EntryGroupChoice Load(const ResourceFile& preferences);
    bool Save(ResourceFile& preferences) const;

 private:
    void Put(EntryGroup group, bool isChosen) { m_groups[static_cast<size_t>(group)] = isChosen; }

    std::array<uint8_t, kEntryGroups> m_groups{};
};

// `from` is the edited entry as it is now. The other one keeps its picture, name and status.
void CopyEntryGroups(const EntryGroupChoice& groups, const JobEntry& from, JobEntry& to);

}  // namespace qm
