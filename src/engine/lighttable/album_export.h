// Copies pictures of an album into an ordinary folder, under their own names. This is the only work
// of the light table that may replace files, and only after the person has agreed.
#pragma once

#include <string>
#include <vector>

#include "engine/image/progress.h"

namespace qm {

// Which names appear more than once, without regard to case.
std::vector<bool> MarkDuplicateNames(const std::vector<std::string>& names);

// Those whose copies in the folder, or the companions of these, aren't as the last export has left
// them. Another export would replace what somebody has done there.
std::vector<std::string> FindChangedCopies(const std::vector<std::string>& pictures,
                                           const std::string& folder,
                                           const ProgressReport& progress = {});

// Those that would replace another photograph, or a scan that may be another one: cameras and
// scanning programs begin their numbers anew.
std::vector<std::string> FindNamesakes(const std::vector<std::string>& pictures,
                                       const std::string& folder,
                                       const ProgressReport& progress = {});

struct ExportResult {
    std::vector<std::string> copied;  // sources that have a new copy now
    std::vector<std::string> failed;  // sources; their targets are as they were
    bool wasCancelled = false;
};
// With companion files. A picture that lies in the folder already stays as it is. `progress` hears
// thousandths of a file and answers false to stop.
ExportResult ExportPictures(const std::vector<std::string>& pictures, const std::string& folder,
                            const ProgressReport& progress);

}  // namespace qm
