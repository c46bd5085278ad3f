// Many programs reserve the room of a file before they copy it. What hasn't arrived, because they
// are still at work or were broken off, reads as zeros.
#pragma once

#include <cstdint>

namespace qm {

// Where the blocks begin that hold nothing but zeros up to the end of the file. `isZero(from, to)`
// says that of a part of it. Only compressed data are sure to be missing there: black pixels are
// zeros, too.
template <class IsZero>
int64_t FindWrittenSize(int64_t fileSize, const IsZero& isZero) {
    constexpr int64_t kBlock = 4096;  // disks reserve whole ones
    int64_t end = fileSize;
    while (end > 0) {
        const int64_t start = (end - 1) / kBlock * kBlock;
        if (!isZero(start, end)) break;
        end = start;
    }
    return end;
}

}  // namespace qm
