// For people in trouble: begins again with the settings of a first start, or collects on the
// desktop what somebody needs who helps. Opens before the main window when it was asked for.
#pragma once

namespace qm {

void RunSupportDialog();

}  // namespace qm
