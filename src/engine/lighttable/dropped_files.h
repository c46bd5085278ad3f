// Picture files dropped on a folder of a folder tree: copied or moved into it, each under a name
// that is free there. A source is gone only when its whole content has arrived.
#pragma once

#include <string>
#include <vector>

namespace qm {

struct DroppedFiles {
    struct Arrived {
        std::string from;
        std::string to;
    };
    std::vector<Arrived> arrived;
    std::vector<std::string> failed;  // still where they were
    bool wasCancelled = false;        // by the person; the rest is neither here nor there
};

// Shows its progress and can be cancelled. Links arrive as the picture they lead to, and moving
// them removes the link alone. Files that are moved into their own folder stay as they are.
DroppedFiles CopyDroppedFiles(const std::vector<std::string>& files, const std::string& folder,
                              bool isMove);

}  // namespace qm
