#include "engine/frames/given_numbers.h"

#include <algorithm>
#include <vector>

#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

int32_t HighestGiven(const ResourceFile& store, FourCharCode type) {
    int32_t highest = 0;
    ReadResourceRecord(store, kGivenNumberType, static_cast<int32_t>(type), highest);
    return highest;
}

}  // namespace

int32_t ProposeNumber(const ResourceFile& store, FourCharCode type, int32_t lowest,
                      const NamedNumber& named) {
    const std::vector<int32_t> taken = named ? FindRecordsInUse(named).ids : std::vector<int32_t>();
    int32_t number =
        NextResourceIdFrom(store, type, std::max(lowest - 1, HighestGiven(store, type)));
    while (std::ranges::find(taken, number) != taken.end()) ++number;
    return number;
}

bool RememberNumber(ResourceFile& store, FourCharCode type, int32_t number) {
    return number <= HighestGiven(store, type) ||
           AddResource(store, kGivenNumberType, static_cast<int32_t>(type), RecordBytes(number),
                       "");
}

std::string MakeNameUnique(std::string_view name,
                           const std::function<bool(const std::string&)>& isTaken) {
    std::string unique = CutText(name, kLongestResourceName);
    for (size_t number = 1; isTaken(unique); ++number) {
        const bool hasRoom = number < kLongestResourceName;
        unique = ExtendResourceName(
            name, hasRoom ? std::string(number, '+') : "+" + std::to_string(number));
    }
    return unique;
}

}  // namespace qm
