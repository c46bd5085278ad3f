// Looks over a batch before it starts: whether every frame can be delivered, and whether files
// would be replaced. The main window asks here before it scans or saves.
#pragma once

namespace qm {

// True: go on. False after a message, or when the person doesn't want to replace files; the frame
// that can't be delivered is then the current one.
bool CheckOutputBeforeBatch();

}  // namespace qm
