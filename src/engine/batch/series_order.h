// In which order do pictures get their new names, when these are names that others of them have
// now? A photograph waits until the next one has left its name. Where they wait for each other in a
// circle, one of them steps aside under a free name.
#pragma once

#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"

namespace qm {

struct SeriesStep {
    std::string file;  // where it was at first
    std::string to;
    bool isAside = false;  // another step gives the file its new name
    bool mayStop = true;   // before it; else photographs would be torn apart
};

// No two files get one name. An empty one passes through.
std::vector<SeriesStep> OrderSeries(const std::vector<RenamedFile>& files);

}  // namespace qm
