// Brings store files that older versions of the program left elsewhere, or under other names, to
// where they are looked for now. Runs at the start of a session, before the stores are opened.
#pragma once

#include <string>

namespace qm {

// The product's folder beside the program, where everything once was.
std::string OldProductFolder();
// The person is told when preferences move.
void MovePreferenceFileToPrefs(const std::string& oldFolder = OldProductFolder());
// The same for the store, the previews and the work files of one device.
void MoveSessionFileToPrefs(const std::string& deviceName,
                            const std::string& oldFolder = OldProductFolder());
// A device that has got another name since keeps its store.
void MigrateScannerModelFiles(const std::string& vendor, const std::string& product);

}  // namespace qm
