// `SourceRows` reads the area of a picture file that a final image needs, top to bottom, on a
// thread of its own: while the caller works on the rows that are there, the next ones are decoded.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/image/image_error.h"
#include "engine/image/row_block.h"
#include "platform/base/types.h"

namespace qm {

class ImageReader;

class SourceRows {
 public:
    // `reader` has its rows started. `channels` are read into the planes of a row, in that order.
    SourceRows(std::unique_ptr<ImageReader> reader, const RECT& area, std::vector<int> channels);
    ~SourceRows();
    SourceRows(const SourceRows&) = delete;
    SourceRows& operator=(const SourceRows&) = delete;

    // The next rows, as many as were decoded together; null at the end of the area or after an
    // error, which is in `error` then.
    std::unique_ptr<RowBlock> Next(ImageError& error);
    // Gives back the memory of rows that are done with, so that it is used again.
    void Recycle(std::unique_ptr<RowBlock> block);

 private:
    void ReadAll();
    // The rows before an error stay in the block.
    ImageError ReadBlock(int32_t firstRow, RowBlock& block);

    std::unique_ptr<ImageReader> m_reader;
    RECT m_area;
    std::vector<int> m_channels;

    std::mutex m_lock;
    std::condition_variable m_changed;
    std::deque<std::unique_ptr<RowBlock>> m_ready;
    std::vector<std::unique_ptr<RowBlock>> m_spare;
    bool m_isDone = false;
    ImageError m_error = kNoImageError;
    bool m_isCancelled = false;
    std::thread m_thread;
};

}  // namespace qm
