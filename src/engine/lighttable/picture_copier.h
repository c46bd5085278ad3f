// Copies pictures into an album's folder in the background, with their companion files, thumbnails
// and the work on them. Bare ones are turned there if the person has turned them on the light
// table. One copier serves one album. Sources are never changed.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/image/orientation.h"

namespace qm {

struct PictureToCopy {
    std::string source;
    // How its pixels stand on the light table; nothing: as the file says.
    std::optional<Orientation> turn = {};
    std::optional<FileMark> cardFile = {};  // another file at its place isn't copied
};

struct CopiedPicture {
    std::string album;
    std::string source;
    std::string target;     // empty: it couldn't be copied
    bool isTurned = false;  // the file stands as it was shown
};

struct CopyProgressReport {
    std::string album;
    int64_t done = 0;  // thousandths of a file
    int64_t total = 0;
};

class PictureCopier {
 public:
    struct Reports {  // called on the copier's thread: post what they say to the window
        std::function<void(CopiedPicture)> copied;
        std::function<void(CopyProgressReport)> progress;
        // Not after `Stop`. With the sources that couldn't be copied: tell the person once, and
        // don't start again for them alone.
        std::function<void(std::string album, std::vector<std::string> failed)> finished;
    };
    PictureCopier(std::string album, Reports reports);
    ~PictureCopier();  // as `Stop`

    // Behind those that wait already; pictures that wait or are being copied aren't taken twice.
    void Add(std::vector<PictureToCopy> pictures);
    // Returns soon: what is half copied is dropped.
    void Stop();
    bool IsRunning() const;
    // What waits or is being copied.
    std::vector<std::string> Sources() const;
    const std::string& Album() const;

 private:
    struct State;
    std::unique_ptr<State> m_state;
};

}  // namespace qm
