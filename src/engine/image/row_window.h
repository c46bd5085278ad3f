// `RowWindow` keeps the rows that a filter needs around those it works on, while an image passes
// from top to bottom.
#pragma once

#include <algorithm>
#include <cstring>

#include "engine/image/row_block.h"

namespace qm {

class RowWindow {
 public:
    RowWindow(int32_t contextRows, int32_t imageHeight)
        : m_context(contextRows), m_height(imageHeight) {}

    // Takes the next rows of the image.
    void Add(const RowBlock& rows) {
        const int32_t firstKept = std::max(0, m_next - m_context);
        const int32_t kept = m_added - firstKept;
        RowBlock window;
        window.Reset(rows.Width(), kept + rows.Count(), rows.Planes(), rows.SampleBytes());
        const size_t rowBytes = rows.RowBytes();
        if (kept > 0) {
            std::memcpy(window.Data(), m_rows.Data() + (firstKept - m_first) * rowBytes,
                        kept * rowBytes);
        }
        std::memcpy(window.Data() + kept * rowBytes, rows.Data(), rows.Count() * rowBytes);
        std::swap(m_rows, window);
        m_first = firstKept;
        m_added += rows.Count();
    }

    // Rows that can be filtered now: they have their context, or lie at the border of the image.
    int32_t ReadyRows() const {
        return std::max(0, (m_added == m_height ? m_height : m_added - m_context) - m_next);
    }
    // All rows here, and where in them the next row to filter stands.
    RowBlock& All() { return m_rows; }
    int32_t NextRow() const { return m_next - m_first; }
    // So many rows were filtered.
    void Advance(int32_t rows) { m_next += rows; }

 private:
    int32_t m_context;
    int32_t m_height;
    RowBlock m_rows;
    int32_t m_first = 0;  // image row at the start of m_rows
    int32_t m_added = 0;
    int32_t m_next = 0;
};

}  // namespace qm
