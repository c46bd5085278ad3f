/*
 * Applies adaptive contrast to a rectangle of a copied preview. A stretch of the whole image
 * between local minima and maxima comes first and is kept as interleaved bytes. The shadow tone
 * depends on the settings, so it runs anew for the requested rectangle, reading the kept stretch
 * and mixing its result into the copy.
 */
#include "tone/contrast_preview.h"

#include <algorithm>

#include "base/parallel.h"

namespace qm {
namespace {

std::vector<uint8_t> StretchLocally(const Rows<const uint8_t>& image) {
    constexpr int kPreviewCells = 2;
    std::vector<uint8_t> stretched(static_cast<size_t>(image.width) * image.count * 3);
    const Rows<uint8_t> out = InterleavedRows(stretched.data(), image.width, image.count, 3);
    const LocalRange range(image, kPreviewCells);
    ParallelRows(image.count, [&](int64_t first, int64_t last) {
        std::vector<uint8_t> minima(image.width), maxima(image.width);
        for (auto row = static_cast<int32_t>(first); row < last; ++row) {
            range.InterpolateRow<uint8_t>(row, minima, maxima);
            StretchTileContrast<uint8_t>(image.Part(row, 1), out.Part(row, 1), minima, maxima);
        }
    });
    return stretched;
}

// Moves the view instead of copying pixels, so writing through the result changes the bitmap
// itself.
Rows<uint8_t> Cut(Rows<uint8_t> rows, const RECT& area) {
    rows = rows.Part(area.top, area.bottom - area.top);
    rows.data += area.left * rows.pixelStep;
    rows.width = area.right - area.left;
    return rows;
}

}  // namespace

PackedDib ContrastPreview::Render(const PackedDib& preview, const RECT& area,
                                  const ContrastSettings& settings) {
    PackedDib shown = DuplicateDib(preview);
    const Rows<uint8_t> rows = GetDibRows(shown);
    if (!rows.data) return shown;
    // Size alone decides whether the kept stretch still fits, so an object must stay with one
    // image.
    if (m_stretched.size() != static_cast<size_t>(rows.width) * rows.count * 3) {
        m_stretched = StretchLocally(rows);
    }
    const RECT inside{std::clamp(area.left, 0, rows.width), std::clamp(area.top, 0, rows.count),
                      std::clamp(area.right, 0, rows.width),
                      std::clamp(area.bottom, 0, rows.count)};
    // A rectangle beside the image ends here: 500 .. 600 on a width of 400 is clamped to 400 ..
    // 400.
    if (inside.left >= inside.right) return shown;
    const Rows<uint8_t> image = Cut(rows, inside);
    const Rows<uint8_t> stretched =
        Cut(InterleavedRows(m_stretched.data(), rows.width, rows.count, 3), inside);
    const ShadowTone<uint8_t> tone(settings);
    ParallelRows(image.count, [&](int64_t first, int64_t last) {
        std::vector<uint8_t> lifted(static_cast<size_t>(image.width) * 3);
        const Rows<uint8_t> row = InterleavedRows(lifted.data(), image.width, 1, 3);
        for (auto y = static_cast<int32_t>(first); y < last; ++y) {
            // The toned row goes to scratch memory because `m_stretched` has to stay as it is for
            // the next settings.
            tone.Apply(stretched.Part(y, 1), row);
            tone.MixIntoShadows(row, image.Part(y, 1));
        }
    });
    return shown;
}

}  // namespace qm
