#include "engine/batch/series_order.h"

#include <map>
#include <set>

#include "engine/base/files/file_names.h"
#include "engine/batch/photographs.h"
#include "platform/base/files.h"

namespace qm {
namespace {

struct Photograph {
    std::vector<RenamedFile> files;
    bool isThere = true;     // under its old name
    bool isWaiting = false;  // for another one
};

// For a file whose name others need. `given`: the new names, in capitals.
std::string FindNameAside(const std::string& file, const std::set<std::string>& given) {
    for (int number = 0;; ++number) {
        const std::string path =
            SplitPath(file).folder + std::to_string(number) + "_" + ExtractPathFileName(file);
        if (!given.contains(ToUpperAscii(path)) && !GetFileStatus(path)) return path;
    }
}

}  // namespace

std::vector<SeriesStep> OrderSeries(const std::vector<RenamedFile>& files) {
    std::map<std::string, Photograph> photographs;
    std::set<std::string> given;
    for (const RenamedFile& file : files) {
        photographs[GetPhotographKey(file.from)].files.push_back(file);
        given.insert(ToUpperAscii(file.to));
    }
    std::vector<SeriesStep> steps;
    for (const RenamedFile& file : files) {
        std::vector<Photograph*> waiting{&photographs[GetPhotographKey(file.from)]};
        if (!waiting[0]->isThere) continue;
        bool isAnyAside = false;
        while (!waiting.empty()) {
            Photograph& photograph = *waiting.back();
            photograph.isWaiting = true;
            const auto other = photographs.find(GetPhotographKey(photograph.files[0].to));
            const bool isInTheWay = other != photographs.end() && other->second.isThere &&
                                    &other->second != &photograph;
            if (isInTheWay && !other->second.isWaiting) {
                waiting.push_back(&other->second);
                continue;
            }
            if (isInTheWay) {
                for (const RenamedFile& one : other->second.files) {  // a circle
                    steps.push_back({one.from, FindNameAside(one.from, given), true, !isAnyAside});
                    isAnyAside = true;
                }
                other->second.isThere = false;
            }
            for (const RenamedFile& one : photograph.files)
                steps.push_back(
                    {one.from, one.to, false, !isAnyAside && &one == &photograph.files.front()});
            photograph.isThere = false;
            waiting.pop_back();
        }
    }
    return steps;
}

}  // namespace qm
