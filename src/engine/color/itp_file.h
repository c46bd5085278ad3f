// Calibration files: what a calibrated device's colours are corrected by.
#pragma once

namespace qm {

struct GeneralSettings;

// Reads the file that the preferences name. False when it can't be used, as all of them until the
// calibration is there.
inline bool ReadItpFile(const GeneralSettings&) { return false; }

}  // namespace qm
