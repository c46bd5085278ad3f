// `SeparationTable` turns RGB into four inks without any profile, by hue, saturation and value. Its
// files come from people's own separations.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

struct GeneralSettings;

// Constant once it is made, for many threads at once.
class SeparationTable {
 public:
    // Null when the file is too short or can't be read.
    static std::shared_ptr<const SeparationTable> Load(const std::string& path);

    // Inks are 0 where there is none. Of 16-bit samples the high byte counts.
    template <class Sample>
    void Separate(const Rows<const Sample>& rgb, const Rows<Sample>& inks) const;

 private:
    std::vector<uint8_t> m_nodes;
};

// The table that the preferences name, read anew only when its file has changed; null when it isn't
// there.
std::shared_ptr<const SeparationTable> GetSeparationTable(const GeneralSettings& settings);

}  // namespace qm
