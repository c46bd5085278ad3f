#include "engine/batch/jobs/job_entry.h"

#include "engine/base/text/text_cut.h"

namespace qm {

std::string JobEntry::OwnName() const {
    return Frame().hasOwnName ? LoadText(Frame().outputName) : std::string();
}

}  // namespace qm
