// All stored masks of one type as they are when a dialog opens, for its Cancel: masks are stored at
// once while a person draws, moves or deletes them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/bytes/four_char_code.h"

namespace qm {

class MaskBackup {
 public:
    explicit MaskBackup(FourCharCode type);

    // Makes the stored masks what they were. False, and nothing changed, when the store can't be
    // written.
    bool Restore() const;

    bool operator==(const MaskBackup&) const = default;

 private:
    struct StoredMask {
        int32_t id = 0;
        std::string name;
        std::vector<uint8_t> data;
        bool operator==(const StoredMask&) const = default;
    };
    static std::vector<StoredMask> ReadAll(FourCharCode type);

    FourCharCode m_type;
    std::vector<StoredMask> m_masks;
};

}  // namespace qm
