/*
 * Turns lists of codes into a form that can be decoded at one look in most cases. `FromCounts` and
 * `FromDepths` work out the bits of each code and hand the words to the constructor. It enters
 * short words in a table indexed by the next 11 bits, and puts longer ones in a sorted list.
 * `Decode` turns to `FindLong` when the table has no entry.
 */
#include "engine/raw/loaders/huffman_code.h"

#include <algorithm>

namespace qm {

HuffmanCode::HuffmanCode(std::vector<Word> words) : m_quick(size_t{1} << kQuickBits) {
    for (const Word& word : words) {
        if (word.length < 1 || word.length > 32) continue;
        const uint32_t aligned = word.bits << (32 - word.length);
        if (word.length > kQuickBits) {
            m_long.push_back({aligned, word.length, word.value});
            continue;
        }
        // A short word fills every slot that begins with it: 101 with 3 bits takes the 256 slots
        // from 1280 to 1535.
        const size_t first = aligned >> (32 - kQuickBits);
        const size_t count = size_t{1} << (kQuickBits - word.length);
        std::fill_n(m_quick.begin() + first, count,
                    Quick{static_cast<int16_t>(word.length), static_cast<int16_t>(word.value)});
    }
    std::ranges::sort(m_long, {}, &Word::bits);
}

HuffmanCode HuffmanCode::FromCounts(std::span<const uint8_t> counts,
                                    std::span<const uint8_t> symbols) {
    std::vector<Word> words;
    uint64_t code = 0;
    // Codes count upwards and double at each new length: counts of 0, 1, 5 give 00, then 010 to
    // 110.
    for (int length = 1; length <= static_cast<int>(counts.size()); ++length, code <<= 1) {
        for (int i = 0; i < counts[length - 1]; ++i, ++code) {
            // A damaged list can have more codes than there are.
            if (words.size() == symbols.size() || code >> length != 0) return HuffmanCode(words);
            words.push_back({static_cast<uint32_t>(code), length, symbols[words.size()]});
        }
    }
    return HuffmanCode(std::move(words));
}

HuffmanCode HuffmanCode::FromDepths(std::span<const Depth> depths) {
    std::vector<Word> words;
    uint64_t next = 0;  // of 32 bits
    for (const Depth& depth : depths) {
        words.push_back(
            {static_cast<uint32_t>(next >> (32 - depth.length)), depth.length, depth.value});
        // Each code takes up its share of the 32-bit range, so lengths 1, 2, 2 give 0, 10, 11.
        next += uint64_t{1} << (32 - depth.length);
    }
    return HuffmanCode(std::move(words));
}

HuffmanCode::Word HuffmanCode::FindLong(uint32_t next) const {
    const auto behind = std::ranges::upper_bound(m_long, next, {}, &Word::bits);
    if (behind != m_long.begin()) {
        // As no word begins another, only the last one not above `next` can match. Failing that,
        // one bit is used up so that reading moves on.
        const Word& word = *std::prev(behind);
        if ((next ^ word.bits) >> (32 - word.length) == 0) return word;
    }
    return {0, 1, 0};
}

}  // namespace qm
