// Who uses this? Masks, films, motives, sets and what was drawn on a picture are shared by name or
// number. Whoever wants to delete or change one of them, or gives a new one its number, asks here.
// Every room that keeps frames has a `UseSource`, so that all frames that exist are looked at.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace qm {

struct FrameSettings;

struct Use {
    const FrameSettings* frame = nullptr;  // null: it names only a set
    int32_t settingsSet = 0;
    int32_t optionSet = 0;
};
using UseVisit = std::function<void(const Use&)>;

enum UsePlace : unsigned {
    kCurrentFrame = 1 << 0,  // as it is, and as Undo brings it back
    // All others of the open picture: in memory, in Undo, and for other kinds of originals.
    kOtherFrames = 1 << 1,
    kFramesAsStored = 1 << 2,  // what the store still holds of the frames in memory
    kOtherPictures = 1 << 3,
    kStoredSets = 1 << 4,  // of frames, settings and options
    kSavedJobs = 1 << 5,   // and the open one
    kHotFolders = 1 << 6,
};
constexpr unsigned kAllUses = ~0U & ~kFramesAsStored;

// Answers the path of a file that can't be read now, and so may use everything; empty when all were
// read. Belongs to the thread of the windows.
std::string VisitUses(unsigned places, const UseVisit& visit);

// Shows what a room keeps in some of the places, and answers like `VisitUses`. There is one object
// for each, which lives as long as the program.
class UseSource {
 public:
    using Show = std::string (*)(unsigned places, const UseVisit& visit);
    explicit UseSource(Show show);
};

// Records of one type that must stay as they are.
struct RecordsInUse {
    std::vector<int32_t> ids;
    std::string unreadable;  // see `VisitUses`

    bool Contains(int32_t id) const {
        return !unreadable.empty() || std::ranges::find(ids, id) != ids.end();
    }
};
// `named` answers the number that a use names, such as `&Use::settingsSet`.
using NamedNumber = std::function<int32_t(const Use&)>;
RecordsInUse FindRecordsInUse(const NamedNumber& named);

}  // namespace qm
