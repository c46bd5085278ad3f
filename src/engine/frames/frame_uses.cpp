#include "engine/frames/frame_uses.h"

#include <iterator>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/session_frames.h"

namespace qm {
namespace {

std::vector<UseSource::Show>& Sources() {
    static std::vector<UseSource::Show> sources;
    return sources;
}

const UseSource kFramesInMemory([](unsigned places, const UseVisit& visit) {
    const bool hasCurrent = !gFrameList.empty();
    if (hasCurrent && (places & kCurrentFrame)) visit({.frame = &gFrameList.front()});
    if (places & kOtherPictures) {
        VisitSessionsAside([&](const SessionAside& person) {
            for (const FrameSettings& frame : person.Own(gFrameList)) visit({.frame = &frame});
            visit({.frame = &person.Own(gDefaultFrameSettings)});
        });
    }
    if (!(places & kOtherFrames)) return std::string();
    for (auto frame = std::next(gFrameList.begin(), hasCurrent); frame != gFrameList.end(); ++frame)
        visit({.frame = &*frame});
    visit({.frame = &gDefaultFrameSettings});
    return std::string();
});

}  // namespace

UseSource::UseSource(Show show) { Sources().push_back(show); }

std::string VisitUses(unsigned places, const UseVisit& visit) {
    std::string unreadable;
    for (const UseSource::Show show : Sources()) {
        std::string path = show(places, visit);
        if (unreadable.empty()) unreadable = std::move(path);
    }
    return unreadable;
}

RecordsInUse FindRecordsInUse(const NamedNumber& named) {
    RecordsInUse records;
    records.unreadable =
        VisitUses(kAllUses, [&](const Use& use) { records.ids.push_back(named(use)); });
    return records;
}

}  // namespace qm
