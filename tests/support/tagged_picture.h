// A small grey TIFF picture with any tags, for tests of what the program learns from them.
#pragma once

#include <string>

#include "engine/base/files/atomic_file.h"
#include "engine/formats/tiff_directory.h"

namespace qm::test {

inline void WriteTaggedPicture(const std::string& path, TiffDirectory tags, int32_t width,
                               int32_t height, std::vector<uint8_t> samples = {}) {
    samples.resize(static_cast<size_t>(width) * height, 128);
    tags.SetTagFromInt(kTagImageWidth, width);
    tags.SetTagFromInt(kTagImageLength, height);
    tags.SetTagFromInt(kTagBitsPerSample, 8);
    tags.SetTagFromInt(kTagPhotometric, kTiffBlackIsZero);
    tags.SetTagFromInt(kTagStripByteCounts, static_cast<int32_t>(samples.size()));
    std::vector<uint8_t> file;
    // The place of the samples is known only once the tags are written.
    for (int pass = 0; pass < 2; ++pass) {
        tags.SetTagFromInt(kTagStripOffsets, static_cast<int32_t>(file.size()));
        for (const TiffEntry& entry : tags.Entries()) tags.SelectTag(entry.tag);
        file.clear();
        tags.WriteTiff(file);
    }
    file.insert(file.end(), samples.begin(), samples.end());
    SaveFileAtomically(path, file);
}

}  // namespace qm::test
