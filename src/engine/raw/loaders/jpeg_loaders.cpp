// Lossless JPEG streams, as Canon and others write them, and the strips and tiles of DNG files.
#include <atomic>
#include <functional>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/raw/camera_models.h"
#include "engine/raw/loaders/dark_pixels.h"
#include "engine/raw/loaders/lossless_jpeg.h"
#include "engine/raw/loaders/raw_loader.h"

namespace qm {
namespace {

// Where the samples of a stream belong that was written in parts beside each other.
class RasterPlaces {
 public:
    RasterPlaces(const RawDescription& raw, const LosslessJpegHeader& jpeg) {
        const int64_t rows = jpeg.high;
        const auto addSlices = [&](int64_t count, int64_t width) {
            for (int64_t i = 0; i < count && width > 0; ++i)
                m_slices.push_back({width * rows, width});
        };
        if (raw.sliceWidths[0] != 0) {
            addSlices(raw.sliceWidths[0], raw.sliceWidths[1]);
            addSlices(1, raw.sliceWidths[2]);
        } else if (raw.rawWidth == 3516 || raw.rawWidth == 4476) {
            // Two halves, whose rows are those of the raster.
            m_slices.push_back({int64_t{raw.rawHeight} * (raw.rawWidth / 2), raw.rawWidth / 2});
            addSlices(1, raw.rawWidth / 2);
        } else if (raw.rawWidth == 5108) {
            addSlices(2, 1680);
            addSlices(1, 1748);
        } else {
            addSlices(1, raw.rawWidth);
        }
        m_isShifted = raw.rawWidth == 3984;
    }
    bool IsValid() const { return !m_slices.empty(); }

    // For each sample in the order of the stream.
    void Next(int64_t& row, int64_t& column) {
        row = m_row;
        column = m_left + m_column;
        if (m_isShifted) {
            column -= 2;
            if (column < 0) {
                column += 3984;
                --row;
            }
        }
        const Slice& slice = m_slices[m_slice];
        if (++m_column == slice.width) {
            m_column = 0;
            ++m_row;
        }
        if (++m_done == slice.samples && m_slice + 1 < m_slices.size()) {
            m_left += slice.width;
            m_row = m_column = m_done = 0;
            ++m_slice;
        }
    }

 private:
    struct Slice {
        int64_t samples;
        int64_t width;
    };
    std::vector<Slice> m_slices;
    bool m_isShifted;
    size_t m_slice = 0;
    int64_t m_left = 0, m_row = 0, m_column = 0, m_done = 0;
};

}  // namespace

bool LoadLosslessJpegRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    LosslessJpegDecoder jpeg(data.Bytes(), data.Position(), raw.dngVersion);
    if (!jpeg.IsValid()) return false;
    const bool isShort = jpeg.Header().bits <= 12;
    // A stream that fills the raster otherwise than expected would be shuffled.
    const int64_t width = static_cast<int64_t>(jpeg.RowSamples()), height = jpeg.Header().high;
    const bool hasItsRows = width == raw.rawWidth && height >= raw.rawHeight;
    if (!hasItsRows && width * height != int64_t{raw.rawWidth} * raw.rawHeight) return false;
    RasterPlaces places(raw, jpeg.Header());
    if (!places.IsValid()) return false;
    DarkPixels dark(raw);
    uint16_t darkest = 65535;
    progress.BeginStep(jpeg.Header().high);
    for (int r = 0; r < jpeg.Header().high; ++r) {
        if (!progress.CheckRow(r)) return false;
        const std::span<const uint16_t> samples = jpeg.DecodeRow();
        if (samples.empty()) return false;
        for (const uint16_t sample : samples) {
            int64_t row, column;
            places.Next(row, column);
            const int level = isShort ? raw.Curve(std::min<int>(sample, 4095)) : sample;
            const uint16_t value = static_cast<uint16_t>(std::min(level, raw.maximum));
            if (image.Has(row - raw.topMargin, column - raw.leftMargin)) {
                image.Put(row - raw.topMargin, column - raw.leftMargin, value);
                darkest = std::min(darkest, value);
            } else {
                dark.Add(row, column, value);
            }
        }
    }
    if (raw.width < raw.rawWidth) {
        raw.black = dark.Level().value_or(raw.black);
    } else if (raw.makerId == maker::kKodak) {
        raw.black = darkest;
    }
    return true;
}

bool LoadCanonSrawRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    LosslessJpegDecoder jpeg(data.Bytes(), data.Position(), raw.dngVersion);
    if (!jpeg.IsValid()) return false;
    // A cell is two pixels wide and one or two high: a brightness for each, then two colours.
    const int cell = jpeg.Header().components;
    const int extra = jpeg.Header().srawExtra;
    if ((cell != 4 && cell != 6) || raw.sliceWidths[0] > 1024) return false;
    const int cellHeight = cell / 2 - 1;
    std::span<const uint16_t> samples;
    size_t next = 0;
    const int32_t evenWidth = raw.rawWidth & ~1;
    progress.BeginStep(raw.height);
    for (int32_t slice = 0, start = 0, end = 0; slice <= raw.sliceWidths[0]; ++slice, start = end) {
        end = start + raw.sliceWidths[1] * 2 / cell;
        if (raw.sliceWidths[0] == 0 || end > raw.rawWidth - 1) end = evenWidth;
        for (int32_t r = 0; r < raw.height; r += cellHeight) {
            if (!progress.CheckRow(r)) return false;
            for (int32_t c = start; c < end; c += 2, next += static_cast<size_t>(cell)) {
                if (next + static_cast<size_t>(cell) > samples.size()) {
                    samples = jpeg.DecodeRow();
                    next = 0;
                    if (samples.size() < static_cast<size_t>(cell)) return false;
                }
                const uint16_t* s = &samples[next];
                for (int i = 0; i < cell - 2; ++i) image.PutChannel(r + i / 2, c + i % 2, 0, s[i]);
                image.PutChannel(r, c, 1, s[cell - 2] - 16384);
                image.PutChannel(r, c, 2, s[cell - 1] - 16384);
            }
        }
    }

    // The colours of the other pixels of a cell lie between those of their neighbours.
    const auto fill = [&image = image](int32_t r, int32_t c, const uint16_t* before,
                                       const uint16_t* after) {
        for (int k = 1; k < 3; ++k) {
            const int a = static_cast<int16_t>(before[k]), b = static_cast<int16_t>(after[k]);
            image.Pixel(r, c)[k] = static_cast<uint16_t>((a + b + 1) >> 1);
        }
    };
    for (int32_t r = 1; cellHeight == 2 && r < raw.height; r += 2) {
        for (int32_t c = 0; c < raw.width; c += 2) {
            fill(r, c, image.Pixel(r - 1, c), image.Pixel(r + 1 < raw.height ? r + 1 : r - 1, c));
        }
    }
    for (int32_t r = 0; r < raw.height; ++r) {
        for (int32_t c = 1; c < raw.width; c += 2) {
            fill(r, c, image.Pixel(r, c - 1), image.Pixel(r, c + 1 < raw.width ? c + 1 : c - 1));
        }
    }

    for (int32_t r = 0; r < raw.height; ++r) {
        for (int32_t c = 0; c < raw.width; ++c) {
            uint16_t* pixel = image.Pixel(r, c);
            const int y = static_cast<int16_t>(pixel[0]);
            int blue = static_cast<int16_t>(pixel[1]), red = static_cast<int16_t>(pixel[2]);
            std::array<int, 3> color;
            if (raw.uniqueCameraId <= 0x800001FF) {
                color = {y + red - 512, y + ((-778 * blue - 2048 * red) >> 12) - 512,
                         y + blue - 512};
            } else {
                blue += extra + 1;
                red += extra + 1;
                color = {y + ((200 * blue + 22929 * red) >> 12),
                         y + ((-5640 * blue - 11751 * red) >> 12),
                         y + ((29040 * blue - 101 * red) >> 12)};
            }
            for (size_t k = 0; k < 3; ++k) {
                const int64_t level = int64_t{color[k]} * raw.srawMultipliers[k] >> 10;
                pixel[k] = static_cast<uint16_t>(std::clamp<int64_t>(level, 0, 65535));
            }
        }
    }
    raw.maximum = 0x3FFF;
    return true;
}

namespace {

// Samples of a DNG file that stand side by side in the raster: one for each pixel of a mosaic, or
// all of each pixel.
void PutDngRow(const RawDescription& raw, RawImageBuffer& image, int64_t row, int64_t column,
               std::span<const uint16_t> samples) {
    row -= raw.topMargin;
    column -= raw.leftMargin;
    if (row < 0 || row >= raw.height) return;
    const int64_t step = raw.filters != 0 ? 1 : raw.samplesPerPixel;
    const int64_t first = std::max<int64_t>(-column, 0);
    const int64_t last = std::min(static_cast<int64_t>(samples.size()) / step, raw.width - column);
    const std::array<int, 2> colors{image.ColorAt(row, 0), image.ColorAt(row, 1)};
    for (int64_t i = first; i < last; ++i) {
        uint16_t* pixel = image.Pixel(row, column + i);
        const uint16_t* own = &samples[i * step];
        if (raw.filters != 0) {
            pixel[colors[(column + i) & 1]] = raw.Curve(*own);
        } else {
            for (int64_t k = 0; k < std::min<int64_t>(step, 4); ++k) pixel[k] = raw.Curve(own[k]);
        }
    }
}

// Calls `decode` for the strips or tiles of a DNG file with their place in the raster, many at
// once. False when one of them can't be decoded.
bool ForSegments(
    RawLoad& load,
    const std::function<bool(const RawSegment&, int64_t top, int64_t left, int64_t rows)>& decode) {
    auto& [raw, image, data, progress] = load;
    if (raw.tileWidth <= 0 || raw.tileLength <= 0 || raw.rawWidth <= 0) return false;
    const int64_t across = (int64_t{raw.rawWidth} + raw.tileWidth - 1) / raw.tileWidth;
    const int64_t down = (int64_t{raw.rawHeight} + raw.tileLength - 1) / raw.tileLength;
    const int64_t count = across * down;
    if (static_cast<int64_t>(raw.segments.size()) < count) return false;
    std::atomic<bool> isSound = true;
    progress.BeginStep(count);
    constexpr int64_t kAtOnce = 64;
    for (int64_t start = 0; start < count; start += kAtOnce) {
        ParallelRows(
            std::min(kAtOnce, count - start), [&, &raw = raw](int64_t first, int64_t last) {
                for (int64_t i = start + first; i < start + last && isSound; ++i) {
                    const int64_t top = i / across * raw.tileLength;
                    const int64_t rows = std::min<int64_t>(raw.tileLength, raw.rawHeight - top);
                    if (!decode(raw.segments[i], top, i % across * raw.tileWidth, rows)) {
                        isSound = false;
                    }
                }
            });
        if (!isSound || !progress.Report(std::min(start + kAtOnce, count))) return false;
    }
    return true;
}

}  // namespace

bool LoadDngRaw(RawLoad& load) {
    const RawDescription& raw = load.raw;
    const int bits = raw.bits;
    const int samples = raw.filters != 0 ? 1 : raw.samplesPerPixel;
    if (bits < 1 || bits > 16 || samples < 1) return false;
    // A tile has its whole width, also where it reaches over the edge of the raster.
    const int64_t rowSamples = int64_t{raw.tileWidth} * samples;
    const int64_t rowBytes = (rowSamples * bits + 7) / 8;
    const std::endian order = load.data.Order();
    return ForSegments(load,
                       [&](const RawSegment& segment, int64_t top, int64_t left, int64_t rows) {
                           RawData data(load.data.Bytes(), order);
                           std::vector<uint16_t> row(rowSamples);
                           for (int64_t r = 0; r < rows; ++r) {
                               data.Seek(segment.offset + r * rowBytes);
                               if (data.Position() + rowBytes > data.Size()) return false;
                               if (bits == 16) {
                                   data.ReadWords(row);
                               } else {
                                   BitReader<false> reader(data.Bytes(), data.Position());
                                   for (uint16_t& sample : row)
                                       sample = static_cast<uint16_t>(reader.Read(bits));
                               }
                               PutDngRow(raw, load.image, top + r, left, row);
                           }
                           return true;
                       });
}

bool LoadLosslessDngRaw(RawLoad& load) {
    const RawDescription& raw = load.raw;
    const int samples = raw.filters != 0 ? 1 : raw.samplesPerPixel;
    if (samples < 1) return false;
    return ForSegments(load, [&](const RawSegment& segment, int64_t top, int64_t left,
                                 int64_t rows) {
        LosslessJpegDecoder jpeg(load.data.Bytes(), segment.offset, raw.dngVersion);
        if (!jpeg.IsValid()) return false;
        if (raw.filters == 0 && jpeg.Header().components != samples) return false;
        const size_t tileRow = static_cast<size_t>(raw.tileWidth) * static_cast<size_t>(samples);
        // The samples of a tile follow each other: a row of the stream can be several of them.
        const int64_t rowsAtOnce =
            std::max<int64_t>(static_cast<int64_t>(jpeg.RowSamples() / tileRow), 1);
        const int64_t pixels =
            std::min<int64_t>(static_cast<int64_t>(jpeg.RowSamples()) / samples, raw.tileWidth);
        if (pixels < std::min<int64_t>(raw.tileWidth, raw.rawWidth - left) ||
            jpeg.Header().high * rowsAtOnce < rows) {
            return false;
        }
        std::span<const uint16_t> decoded;
        for (int64_t r = 0; r < rows; ++r) {
            const int64_t part = r % rowsAtOnce;
            if (part == 0) decoded = jpeg.DecodeRow();
            if (decoded.empty()) return false;
            PutDngRow(raw, load.image, top + r, left,
                      decoded.subspan(static_cast<size_t>(part) * tileRow,
                                      static_cast<size_t>(pixels * samples)));
        }
        return true;
    });
}

}  // namespace qm
