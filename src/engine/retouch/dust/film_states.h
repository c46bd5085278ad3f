// What the infrared correction found out about each pixel of a picture.
#pragma once

#include <cstdint>

namespace qm {

enum FilmState : uint8_t {
    kCleanFilm = 0,
    kOpaque,       // too dark in the infrared channel to be judged; to be filled
    kHidden,       // a defect that hides the picture; to be filled
    kAveraged,     // replaced by the mean of its surroundings
    kBrightened,   // its own light was brought back
    kFaint,        // the same, but hardly to be seen before
    kShaded,       // darker than the film around it, not yet repaired
    kFilmEdge,     // of a dark border around the film
    kOutsideArea,  // not to be changed, and nothing to take colours from
    kNoPartner,    // the infrared channel doesn't reach it
};

inline bool NeedsFilling(uint8_t state) { return state == kOpaque || state == kHidden; }

}  // namespace qm
