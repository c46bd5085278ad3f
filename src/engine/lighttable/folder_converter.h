// Converts the camera raw files of an album into the file cache while nobody waits for them, so that
// they open at once later. It gives way to everything else and never deletes older copies.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace qm {

struct ConverterStatus {
    std::string album;
    int done = 0;
    int count = 0;  // 0: nothing is left to convert, or the cache is full
};

class FolderConverter {
 public:
    struct Reports {  // called on the converter's thread: post what they say to the window
        std::function<void(ConverterStatus)> status;
        std::function<void(const std::string& path, int done, int total)> progress;  // 0, 0: ended
        // Also for files that have a copy already.
        std::function<void(const std::string& path)> converted;
    };
    explicit FolderConverter(Reports reports);
    ~FolderConverter();  // as `Stop`

    // In place of what it does. With `onlyCounts` it says how many files wait.
    void Start(const std::string& album, bool onlyCounts);
    // Returns when the thread has ended, which takes a fraction of a second. No half copy stays.
    void Stop();

 private:
    struct State;
    std::unique_ptr<State> m_state;
};

}  // namespace qm
