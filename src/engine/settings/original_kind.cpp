#include "engine/settings/original_kind.h"

#include <algorithm>

#include "engine/base/session_value.h"

namespace qm {
namespace {

// `numbered` is the type of further kind 0 in the numbered family; kind n advances its first byte.
FourCharCode TypeOfKind(const OriginalKind& kind, std::string_view reflective,
                        std::string_view transparent, std::string_view further,
                        std::string_view numbered) {
    if (kind.furtherKindInUse) {
        if (kind.furtherKindNumber <= 0) return MakeFourCharCode(further);
        return MakeFourCharCode(numbered) + static_cast<uint32_t>(kind.furtherKindNumber);
    }
    return MakeFourCharCode(kind.transparent ? transparent : reflective);
}

OriginalKind gKind;

}  // namespace

const OriginalKind& gOriginalKind = gKind;
const SessionValue kOriginalKindValue(gKind);
OriginalKind& WritableOriginalKind() { return gKind; }

FourCharCode GetFrameListType(const OriginalKind& kind) {
    return TypeOfKind(kind, "EFrA", "EFrD", "EFrO", "Efr0");
}

FourCharCode GetFrameSetType(const OriginalKind& kind) {
    return TypeOfKind(kind, "FRsA", "FRsD", "FRsO", "FRs0");
}

SIZE GetOriginalExtent(const OriginalKind& kind, const OriginalExtents& extents) {
    if (!kind.furtherKindInUse) return kind.transparent ? extents.transparent : extents.reflective;
    const size_t number = static_cast<size_t>(std::max<int16_t>(kind.furtherKindNumber, 0));
    return number < extents.furtherKinds.size() ? extents.furtherKinds[number] : SIZE{};
}

}  // namespace qm
