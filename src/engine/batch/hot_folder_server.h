// Watches folders and makes finished images of the pictures that arrive in them. The window of the
// hot folders calls `Step` again and again; a test does the same with a clock of its own.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/batch/hot_folder_picture.h"
#include "engine/batch/output_check.h"
#include "engine/settings/hot_folder_document.h"

namespace qm {

constexpr size_t kMostHotFolders = 100;

// In the preferences folder. Nothing when the list can't be read now: save no other in its place.
std::optional<std::vector<HotFolderSettings>> LoadHotFolders();
bool SaveHotFolders(const std::vector<HotFolderSettings>& folders);

// The sets that a hot folder can process with, in the order of the store. People know them by the
// name and by a word about what they do.
struct StoredSetInfo {
    int32_t id = 0;
    std::string name;
    std::string description;  // may be empty
    bool isNegative = false;  // makes positives of all pictures
};
std::vector<StoredSetInfo> ListFrameSetInfos();
std::vector<StoredSetInfo> ListOptionSetInfos();

struct HotFolderProblem {
    size_t folder = 0;  // place in the list
    int text = 0;       // what is wrong
    std::string name;   // what it is about, such as a folder; may be empty
};
// The first thing that keeps an active entry from working.
std::optional<HotFolderProblem> FindHotFolderProblem(const std::vector<HotFolderSettings>& folders);

// Of the active ones, for whatever pictures arrive.
OutputNotes FindHotFolderNotes(const std::vector<HotFolderSettings>& folders);

// In the input folder.
size_t CountWaitingPictures(const HotFolderSettings& folder);

class HotFolderServer {
 public:
    using Time = std::chrono::milliseconds;  // since any moment
    using Clock = std::function<Time()>;

    explicit HotFolderServer(std::vector<HotFolderSettings> folders, Clock clock = ReadClock);

    // Looks into all active folders and processes the picture that has waited longest, if one is
    // complete. `begins` hears its name before. False when there was none.
    bool Step(const std::function<void(const std::string& name)>& begins = {});

    // An input, output or archive folder that is away now, with its disk for instance. Pictures
    // wait for it.
    const std::string& MissingFolder() const { return m_missingFolder; }
    // Since the start.
    int CountWritten() const { return m_written; }
    // The names of pictures that couldn't be finished, or whose originals couldn't leave the
    // folder.
    std::vector<std::string> Failures() const;
    // What went wrong with the last of them, with its name.
    std::string LatestProblem() const;

    static Time ReadClock();

 private:
    // A file is complete when neither its size nor its time has changed for a while, and no program
    // has it open for writing.
    struct Arrival {
        FileMark file;
        Time changed{};
        std::optional<Time> ready;  // may lie ahead
        // Free bytes on the disks of the results and of the archive.
        int64_t neededSpace = 0, neededInArchive = 0;
    };
    struct Folder {
        HotFolderSettings settings;
        std::map<std::string, Arrival> arrivals;
    };
    // Names repeat, in other folders and in pictures that arrive later.
    struct Failure {
        std::string name;
        std::string waitingAt;  // path of an original that may be tried again, else empty
        std::string problem;
    };
    void Scan(Folder& folder) const;
    void NoteFailure(const std::string& path, HotFolderResult result,
                     const HotFolderReport& report);

    std::vector<Folder> m_folders;
    std::string m_missingFolder;
    int m_written = 0;
    std::vector<Failure> m_failures;
    Clock m_clock;
};

}  // namespace qm
