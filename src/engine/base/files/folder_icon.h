// Gives folders of the program an icon and a line of explanation in file managers that know
// desktop.ini.
#pragma once

#include <string>

namespace qm {

// For a folder that was just made. `folder` ends with "/". False when the icon is missing; nothing
// is written then.
bool CustomizeFolder(const std::string& folder, int iconGroupId, const std::string& iconName,
                     int infoTipId);

}  // namespace qm
