// A calibration file as other programs of the family write it.
#pragma once

#include <bit>
#include <cstdint>
#include <vector>

#include "engine/base/bytes/byte_fields.h"

namespace qm::test {

// All greys a tenth darker than they should be, and a grid that exchanges red and green.
inline std::vector<uint8_t> MakeItpFile(std::endian order, int16_t version) {
    std::vector<uint8_t> file(2, order == std::endian::big ? 'M' : 'I');
    const auto add = [&](auto value) { AppendField(file, value, order); };
    add(version);
    for (const int32_t count : {72, 88, 1584}) add(count);
    file.resize(file.size() + 144);
    for (int grey = 0; grey < 22; ++grey) {
        const int level = 250 - grey * 11;
        for (int i = 0; i < 3; ++i) add(static_cast<int16_t>(level * 9 / 10));
        add(static_cast<int16_t>(level));
    }
    file.resize(file.size() + 3168);
    if (version == 1) return file;
    for (const uint16_t value : {3, 3, 13, 22}) add(value);
    file.resize(file.size() + 4 + 13 * 22 * 28 + 2 * 13 * 22 * 12);  // nothing was measured
    add(uint16_t{3});
    add(uint16_t{33});
    for (int node = 0; node < 33 * 33 * 33; ++node) {
        for (const int level : {node / 33 % 33, node / 33 / 33, node % 33})
            add(static_cast<int32_t>(level / 32.0 * (1 << 30)));
    }
    file.resize(file.size() + 80);
    return file;
}

}  // namespace qm::test
