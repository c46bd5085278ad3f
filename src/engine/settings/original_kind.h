// What kind of original the session works with: reflective (prints, and pictures from files),
// transparent (film), or a further kind that a holder or adapter stands for. Frame lists, frame
// sets and remembered views are kept for each kind apart.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/bytes/four_char_code.h"
#include "platform/base/types.h"

namespace qm {

struct OriginalKind {
    bool transparent = false;
    bool furtherKindInUse = false;  // then `transparent` doesn't count
    int16_t furtherKindNumber = 0;

    bool operator==(const OriginalKind&) const = default;
};
// Of this session.
extern const OriginalKind& gOriginalKind;
OriginalKind& WritableOriginalKind();

// Record types of the current frames and of the named frame sets of a kind.
FourCharCode GetFrameListType(const OriginalKind& kind);
FourCharCode GetFrameSetType(const OriginalKind& kind);

// The areas that a source offers, in its own units.
struct OriginalExtents {
    SIZE reflective;
    SIZE transparent;
    std::vector<SIZE> furtherKinds;  // [n] belongs to further kind n
};
SIZE GetOriginalExtent(const OriginalKind& kind, const OriginalExtents& extents);

}  // namespace qm
