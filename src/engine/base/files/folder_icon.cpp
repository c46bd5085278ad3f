#include "engine/base/files/folder_icon.h"

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/icon_file.h"
#include "platform/base/string_table.h"

namespace qm {

bool CustomizeFolder(const std::string& folder, int iconGroupId, const std::string& iconName,
                     int infoTipId) {
    const std::optional<IconGroup> icons = LoadIconGroup(iconGroupId);
    if (!icons) return false;
    const std::string text = "[.ShellClassInfo]\r\nConfirmFileOp=0\r\nIconFile=" + iconName +
                             ".ico\r\nIconIndex=0\r\nInfoTip=" + LoadString(infoTipId) + "\r\n";
    return WriteIconFile(*icons, folder + iconName + ".ico") &&
           SaveFileAtomically(folder + "desktop.ini", text);
}

}  // namespace qm
