// Holds the rows of a whole image for corrections that need all of it at once: dust, local
// contrast, red eyes, screen removal, turning by any angle. Up to a budget the rows are in memory,
// beyond it in a private file that is mapped and has no name; users see no difference.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>

#include "engine/image/rows.h"

namespace qm {

class SpooledRows {
 public:
    // All images together may take this many bytes of memory; later ones go to files.
    static constexpr int64_t kMemoryBudget = int64_t{1} << 30;

    // Room for an image of planar rows with samples of 1 or 2 bytes, filled with 0. `folder` is the
    // private folder of the session or job. Without an answer there is neither memory nor disk
    // space.
    static std::optional<SpooledRows> Create(int32_t width, int32_t count, int32_t planes,
                                             int bytesPerSample, const std::string& folder,
                                             int64_t memoryBudget = kMemoryBudget);

    int32_t Width() const { return m_width; }
    int32_t Count() const { return m_count; }
    int32_t Planes() const { return m_planes; }
    int BytesPerSample() const { return m_bytesPerSample; }
    bool IsInFile() const { return m_data.get_deleter().inFile; }

    // The bytes from a row on, for copies to and from a `RowBlock` of the same form.
    uint8_t* RowData(int32_t row) const {
        return static_cast<uint8_t*>(m_data.get()) +
               size_t{1} * row * m_width * m_planes * m_bytesPerSample;
    }
    // Views of the one image; `Sample` must have the size that the image was made with. They may be
    // read and written from several threads, each its own rows.
    template <class Sample>
    Rows<Sample> All() const {
        static_assert(std::is_same_v<Sample, uint8_t> || std::is_same_v<Sample, uint16_t>);
        return PlanarRows(static_cast<Sample*>(m_data.get()), m_width, m_count, m_planes);
    }
    template <class Sample>
    Rows<Sample> Strip(int32_t firstRow, int32_t number) const {
        return All<Sample>().Part(firstRow, number);
    }
    template <class Sample>
    Rows<Sample> Tile(int32_t x, int32_t y, int32_t width, int32_t height) const {
        Rows<Sample> tile = Strip<Sample>(y, height);
        tile.data += x;
        tile.width = width;
        return tile;
    }

 private:
    struct Unmap {
        int64_t bytes;
        bool inFile;
        void operator()(void* data) const;
    };

    SpooledRows() = default;

    std::unique_ptr<void, Unmap> m_data;
    int32_t m_width = 0;
    int32_t m_count = 0;
    int32_t m_planes = 0;
    int m_bytesPerSample = 1;
};

}  // namespace qm
