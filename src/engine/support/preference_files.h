// The files with the person's settings: of the program, and of the picture that is open. For people
// whose program behaves oddly because of them.
#pragma once

#include <string>

namespace qm {

// Begins again with the settings of a first start. Albums, jobs, templates and the frames of other
// pictures stay, with all masks, and sets that hot folders use. False, and nothing changed, while
// another run of the program uses them or the disk is full; false also when only a part could be
// deleted.
bool DeletePreferenceFiles();
// Copies them into the folder, in place of earlier copies.
bool CopyPreferenceFiles(const std::string& folder);

}  // namespace qm
