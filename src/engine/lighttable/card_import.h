// Bringing pictures from memory cards into an album or a folder. Cards are removable volumes with a
// folder "DCIM", as cameras make them. They are only read, unless the person chose to move.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/batch/move_and_rename.h"

namespace qm {

// With their closing "/".
struct MemoryCard {
    std::string volume;
    std::string pictures;  // where the pictures are; the folder above when they are in several
};
std::vector<MemoryCard> ListMemoryCards();
// Empty when the volume holds no pictures of a camera.
std::string FindCardPictureFolder(const std::string& volume);
// All pictures below the folder, except in hidden places. Links to folders aren't followed.
std::vector<std::string> CollectImageFiles(const std::string& folder);

// Notices cards that are put in. Those that are there at the start or after `Rearm` are known.
class CardWatch {
 public:
    void Rearm() { *this = {}; }
    // The cards that are new since the last call.
    std::vector<MemoryCard> FindNewCards();

 private:
    bool m_isArmed = false;
    std::set<std::string> m_known;  // volumes
};

// The choices of the import dialog, kept in the application's store.
struct ImportSettings {
    bool toAlbum = true;
    std::string folder;  // the destination when it isn't an album
    bool renames = false;
    std::optional<MoveAndRenameSettings> naming;  // stays known while renaming is off
};
ImportSettings ReadImportSettings();
void WriteImportSettings(const ImportSettings& settings);

struct ImportRequest {
    std::string source;       // a folder of a card
    std::string destination;  // a folder
    MoveAndRenameSettings naming;
};
// Where the pictures go and what they are called. Nothing for a name that no album can have.
std::optional<ImportRequest> MakeImportRequest(const std::string& source, const std::string& album,
                                               const ImportSettings& settings);

struct ImportProgress {
    std::string file;     // the one in work
    std::string newPath;  // set when it has arrived
    int64_t done = 0;
    int64_t total = 0;
};

struct ImportResult : MoveAndRenameResult {
    // Films, and pictures of kinds that aren't listed. People who empty the card lose them.
    std::vector<std::string> notTaken;
};

// Runs on a thread of its own.
class CardImporter {
 public:
    struct Reports {  // called on that thread: post what they say to the window
        std::function<void(ImportProgress)> progress;
        std::function<void(ImportResult)> finished;  // not after `Stop`
    };
    CardImporter(ImportRequest request, Reports reports);
    ~CardImporter();  // as `Stop`

    void Cancel();  // the file in work is dropped, `finished` follows
    void Stop();    // returns when the thread has ended

 private:
    struct State;
    std::unique_ptr<State> m_state;
};

}  // namespace qm
