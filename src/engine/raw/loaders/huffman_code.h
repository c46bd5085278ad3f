// Codes of different lengths, as compressed raw files have them in place of numbers. A table gives
// the usual ones at one look.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/raw/loaders/raw_data.h"

namespace qm {

class HuffmanCode {
 public:
    struct Word {
        uint32_t bits;  // the first bit of the code is the highest of `length`
        int length;     // 1 to 32
        int32_t value;
    };
    HuffmanCode() : HuffmanCode(std::vector<Word>{}) {}
    // No word may be the beginning of another one. What no word stands for gives 0.
    explicit HuffmanCode(std::vector<Word> words);

    // How many codes there are of the lengths 1 to 16, and what they stand for, shortest first.
    static HuffmanCode FromCounts(std::span<const uint8_t> counts,
                                  std::span<const uint8_t> symbols);
    // Lengths and values in the order of the codes.
    struct Depth {
        int length;
        int32_t value;
    };
    static HuffmanCode FromDepths(std::span<const Depth> depths);

    template <bool kStuffed>
    int32_t Decode(BitReader<kStuffed>& bits) const {
        const uint32_t next = bits.Peek(32);
        const Quick& quick = m_quick[next >> (32 - kQuickBits)];
        if (quick.length > 0) {
            bits.Skip(quick.length);
            return quick.value;
        }
        const Word word = FindLong(next);
        bits.Skip(word.length);
        return word.value;
    }

 private:
    static constexpr int kQuickBits = 11;
    struct Quick {
        int16_t length = 0;  // 0: a longer code, or none
        int16_t value = 0;
    };
    Word FindLong(uint32_t next) const;

    std::vector<Quick> m_quick;
    std::vector<Word> m_long;  // in rising order, their bits moved up to the highest
};

// A number of `length` bits that may be negative: the lower half of them stands for numbers below
// 0.
template <bool kStuffed>
int32_t ReadDifference(BitReader<kStuffed>& bits, int length) {
    if (length == 0) return 0;
    const int32_t number = static_cast<int32_t>(bits.Read(length));
    return number >> (length - 1) != 0 ? number : number - (1 << length) + 1;
}

}  // namespace qm
