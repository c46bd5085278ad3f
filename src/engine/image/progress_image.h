// The small pictures of an image in work: one is shown while its rows arrive, a larger one becomes
// the thumbnail of the written file.
#pragma once

#include <chrono>
#include <cstdint>
#include <vector>

#include "engine/image/orientation.h"
#include "engine/image/row_block.h"
#include "platform/base/types.h"

namespace qm {

struct ProgressImageLimits {
    // Images of more pixels than the threshold also get the larger picture, of about the budget.
    int64_t copyThreshold = 10'000'000;
    int64_t copyBudget = 1'500'000;
};

class ProgressImage {
 public:
    // The size is that of the image before it is mirrored and turned.
    ProgressImage(SIZE size, int32_t planes, Orientation orientation,
                  const ProgressImageLimits& limits = {});

    // 16-bit samples go through this table of 256 levels on their way to the shown picture.
    void SetDisplayTable(std::vector<uint8_t> table) { m_displayTable = std::move(table); }

    // Takes rows of the image, from `firstRow` on, grey or red, green and blue, and shows them.
    void AddRows(int32_t firstRow, const RowBlock& rows);

    // A picture of 8 bits a sample, mirrored and turned as the image will be.
    struct Picture {
        SIZE size;
        int32_t planes = 0;            // 0: there is none
        std::vector<uint8_t> samples;  // pixel by pixel
    };
    // The larger picture where there is one, else the shown one.
    Picture Thumbnail() const;
    Picture Shown() const;

 private:
    // Takes every `step`-th row and column.
    struct Reduced {
        int32_t step = 0;  // 0: isn't made
        SIZE size;
        std::vector<uint8_t> samples;
    };
    Reduced Plan(int64_t pixels, int32_t largestWidth, int32_t largestHeight) const;
    template <class Sample>
    void Take(Reduced& picture, int32_t firstRow, const Rows<const Sample>& rows) const;
    Picture Orient(const Reduced& picture) const;
    void Show() const;

    SIZE m_size;
    int32_t m_planes;
    Orientation m_orientation;
    std::vector<uint8_t> m_displayTable;
    Reduced m_shown;
    Reduced m_copy;
    std::chrono::steady_clock::time_point m_nextShown;
};

}  // namespace qm
