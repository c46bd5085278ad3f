// A scanned letter: a TIFF file with more than one page.
#pragma once

#include <span>
#include <string>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"

namespace qm::test {

// Its page once more. For files in little-endian order.
inline void AddSecondPage(const std::string& path) {
    auto bytes = *ReadWholeFile(path);
    const auto directory = *ReadField<uint32_t>(bytes, 4);
    const size_t size = 2 + 12 * size_t{*ReadField<uint16_t>(bytes, directory)};
    const std::vector second(bytes.begin() + directory, bytes.begin() + directory + size + 4);
    WriteField(std::span(bytes), directory + size, static_cast<uint32_t>(bytes.size()));
    AppendBytes(bytes, second);
    SaveFileAtomically(path, bytes);
}

}  // namespace qm::test
