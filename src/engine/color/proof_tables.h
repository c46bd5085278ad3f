// Tables from the working space to a printing process and back, for CMYK output and the soft proof.
#pragma once

#include <string>

namespace qm {

struct GeneralSettings;

// For the process that the preferences name. False when its tables can't be built, as all of them
// until separation is there.
inline bool BuildProofTables(const GeneralSettings&) { return false; }

// From the file of a separation table. False when it can't be used.
inline bool loadSeparationTables(const std::string&) { return false; }

}  // namespace qm
