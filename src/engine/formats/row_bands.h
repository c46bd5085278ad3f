// `RowBands` reads the rows of a picture in bands and serves them one by one.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "engine/formats/row_decoder.h"

namespace qm {

template <class Sample>
class RowBands {
 public:
    // Changes rows after they were decoded. Runs on many threads, each with its own rows.
    using Finish = std::function<void(const Rows<Sample>&)>;

    // `bufferBytes` is about the size of a band; 0 stands for single rows, for who takes only some
    // of them. `finish` may be empty. Throws std::bad_alloc when the memory doesn't suffice.
    RowBands(std::unique_ptr<RowDecoder> decoder, int64_t bufferBytes, Finish finish);

    const RowFormat& Format() const { return m_decoder->Format(); }
    // The row, which must be inside the picture; it stays until another one is asked for. `result`
    // is not kNoImageError for a row that the file lacks or has only in part; its samples are 0
    // then.
    Rows<const Sample> Row(int32_t row, ImageError& result);

 private:
    Rows<Sample> BandRows();
    void Load(int32_t first);

    std::unique_ptr<RowDecoder> m_decoder;
    Finish m_finish;
    int32_t m_maxCount = 1;
    std::vector<Sample> m_samples;
    int32_t m_first = 0;
    int32_t m_count = 0;
    int32_t m_whole = 0;  // so many of them
    ImageError m_result = kNoImageError;
};

}  // namespace qm
