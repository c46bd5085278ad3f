// The hot folders as the companion library's dialog gets and returns them.
#pragma once

#include <functional>
#include <vector>

#include "engine/batch/hot_folder_server.h"
#include "platform/window.h"
#include "windows/companion/companion_protocol.h"

namespace qm {

// That dialog. Nothing that the library throws gets out of these.
struct HotFolderDialog {
    std::function<HWND(const HotFolderHandover&, HotFolderCallback)> open;  // null: it didn't
    std::function<void(const CompanionMessage&)> signal;
    std::function<void(const HotFolderImage*)> showImage;
};

HotFolderEntry MakeHotFolderEntry(const HotFolderSettings& folder);
HotFolderSettings ReadHotFolderEntry(const HotFolderEntry& entry);

void FillHotFolderHandover(const std::vector<HotFolderSettings>& folders,
                           HotFolderHandover& handover);

}  // namespace qm
