// People know the raw file and the JPEG file of one photograph by their common name. Whoever gives
// new names to several files, or brings them into a folder where names are taken, goes by this, so
// that both get the same one.
#pragma once

#include <map>
#include <string>
#include <vector>

namespace qm {

struct PhotographFiles {
    std::vector<std::string> waiting;
    std::string newName;  // of those before, without extension
};

// What the files of one photograph have in common.
std::string GetPhotographKey(const std::string& file);
// Whether all files that wait could have this name, each with its own extension.
bool IsFreeForAll(const PhotographFiles& photograph, const std::string& path);

// By the path without extension.
class Photographs {
 public:
    Photographs() = default;
    explicit Photographs(const std::vector<std::string>& files) {
        for (const std::string& file : files) Add(file);
    }
    void Add(const std::string& file) { Of(file).waiting.push_back(file); }
    PhotographFiles& Of(const std::string& file);
    // The file is at `path` now; it won't come when that is empty.
    void Leave(const std::string& file, const std::string& path);
    // Whether a file of another photograph waits for this name, which the ones before it have got.
    bool IsKeptForOthers(const std::string& file, const std::string& name) const;

 private:
    std::map<std::string, PhotographFiles> m_photographs;
};

}  // namespace qm
