// The two stores that are open for a whole session: the application's and that of the current
// device. Windows and engine keep their presets, frame lists and switches in them.
#pragma once

#include <string>

#include "engine/settings/resource_file.h"

namespace qm {

extern ResourceFile gPreferenceFile;
extern ResourceFile gSessionFile;

// Open them in the preferences folder, in place of what was open. False when that isn't possible or
// another run of the program has the store: this session then works with a copy, whose changes end
// with it. The person is told once in a session, also when a store is damaged.
bool OpenPreferenceFile();
// `deviceName` is the display name of the source in use.
bool OpenSessionFile(const std::string& deviceName);
// To look at before it is opened. A copy that this session has of it counts.
ResourceFile ReadSessionFile(const std::string& deviceName);
// For a store that holds the work of another picture: goes on with an empty one, as with a copy.
void LeaveSessionFile();
// At the end of a session. A host may be open all day, and the next session may have the stores for
// itself.
void ForgetStoreCopies();

}  // namespace qm
