// `RowBands` reads the rows of a picture in bands and serves them one by one. While somebody works
// with the rows of one band, a thread decodes those that follow.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "formats/row_decoder.h"

namespace qm {

template <class Sample>
class RowBands {
 public:
    // Changes rows after they were decoded. Runs on many threads, each with its own rows.
    using Finish = std::function<void(const Rows<Sample>&)>;

    // `bufferBytes` is about the size of a band; 0 stands for single rows, for who takes only some
    // of them. `finish` may be empty. Throws std::bad_alloc when the memory doesn't suffice.
    RowBands(std::unique_ptr<RowDecoder> decoder, int64_t bufferBytes, Finish finish);
    ~RowBands();
    RowBands(const RowBands&) = delete;
    RowBands& operator=(const RowBands&) = delete;

    const RowFormat& Format() const { return m_decoder->Format(); }
    // The row, which must be inside the picture; it stays until another one is asked for. `result`
    // is not kReadDone for a row that the file lacks or has only in part; its samples are 0 then.
    Rows<const Sample> Row(int32_t row, int& result);

 private:
    struct Band {
        int32_t first = 0;
        int32_t count = 0;
        int32_t whole = 0;  // so many of them
        int result = kReadDone;
        std::vector<Sample> samples;
    };

    Rows<Sample> RowsOf(Band& band) const;
    void Decode(Band& band, int32_t first) const;
    void Load(int32_t first);
    bool TakeDecoded(int32_t first);
    void DecodeAhead(int32_t first);
    void StopDecoding();

    std::unique_ptr<RowDecoder> m_decoder;  // used by the thread alone while it runs
    Finish m_finish;
    int32_t m_bandRows = 1;
    Band m_band;

    size_t m_maxAhead = 0;  // bands
    std::thread m_thread;
    std::mutex m_mutex;  // for what follows
    std::condition_variable m_changed;
    std::deque<Band> m_decoded;  // in order
    std::vector<Band> m_free;
    bool m_isStopped = false;
};

}  // namespace qm
