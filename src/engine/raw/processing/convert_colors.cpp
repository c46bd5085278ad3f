#include <algorithm>
#include <cmath>

#include "engine/raw/processing/raw_picture.h"

namespace qm {
namespace {

uint16_t Clamped(int64_t value) {
    return static_cast<uint16_t>(std::clamp<int64_t>(value, 0, 65535));
}

// A matrix in whole numbers, exact enough unless its entries are very large.
struct IntegerMatrix {
    std::array<std::array<int64_t, 4>, 3> rows{};
    int bits = 0;

    IntegerMatrix(const CameraMatrix& matrix, int colors) {
        float largest = 0;
        for (const auto& row : matrix) {
            for (int c = 0; c < colors; ++c) largest = std::max(largest, std::abs(row[c]));
        }
        bits = 15;
        while (bits > 0 &&
               static_cast<float>(1 << (15 - bits)) < static_cast<float>(colors) * largest)
            --bits;
        for (size_t i = 0; i < 3; ++i) {
            for (size_t c = 0; c < static_cast<size_t>(colors); ++c) {
                rows[i][c] =
                    static_cast<int64_t>(static_cast<float>(1 << bits) * matrix[i][c] + 0.5f);
            }
        }
    }
    bool IsExact() const { return bits >= 10; }
};

}  // namespace

bool ConvertToRgb(RawPicture& picture) {
    RawDescription& raw = picture.raw;
    const int colors = raw.colors;
    const bool isFour = colors == 4;
    const bool usesMatrix = !picture.keepsCameraColors && raw.cameraMatrix && colors >= 3;
    const CameraMatrix matrix = raw.cameraMatrix.value_or(CameraMatrix{});
    const IntegerMatrix integers(matrix, usesMatrix ? colors : 0);

    const auto convert = [&](uint16_t* pixel) {
        if (picture.keepsCameraColors && isFour) {
            for (size_t c = 0; c < 4; ++c) {
                pixel[c] =
                    static_cast<uint16_t>(std::min(pixel[c] / raw.preMultipliers[c], 65535.0));
            }
        }
        if (colors == 1) pixel[1] = pixel[2] = pixel[0];
        if (!usesMatrix) {
            if (isFour) pixel[1] = static_cast<uint16_t>((pixel[1] + pixel[3]) >> 1);  // two greens
        } else {
            std::array<uint16_t, 3> out;
            for (size_t i = 0; i < 3; ++i) {
                if (integers.IsExact()) {
                    int64_t sum = 0;
                    for (size_t c = 0; c < static_cast<size_t>(colors); ++c)
                        sum += integers.rows[i][c] * pixel[c];
                    out[i] = Clamped(sum >> integers.bits);
                } else {
                    float sum = 0;
                    for (size_t c = 0; c < static_cast<size_t>(colors); ++c)
                        sum += matrix[i][c] * pixel[c];
                    out[i] = Clamped(static_cast<int64_t>(std::clamp(sum, 0.0f, 65535.0f)));
                }
            }
            std::ranges::copy(out, pixel);
        }
        pixel[3] = 0;
    };
    const bool isDone = picture.progress.ForRows(raw.height, [&](int64_t first, int64_t last) {
        for (int64_t r = first; r < last; ++r) {
            for (int64_t c = 0; c < raw.width; ++c) convert(picture.image.Pixel(r, c));
        }
    });
    if (isFour) {
        raw.preMultipliers.fill(1);
        raw.colors = 3;
    }
    return isDone;
}

bool FitToSize(RawPicture& picture, int32_t width, int32_t height) {
    RawDescription& raw = picture.raw;
    const int32_t border = raw.Border();
    const int32_t fullWidth = raw.width - 2 * border, fullHeight = raw.height - 2 * border;
    if (width < 1 || height < 1 || width >= fullWidth / 2 || height >= fullHeight / 2) return true;
    const float across = static_cast<float>(fullWidth) / static_cast<float>(width);
    const float down = static_cast<float>(fullHeight) / static_cast<float>(height);
    const float scale = std::min(across, down);
    const int32_t newWidth =
        across <= down ? width : static_cast<int32_t>(static_cast<float>(fullWidth) / scale);
    const int32_t newHeight =
        across >= down ? height : static_cast<int32_t>(static_cast<float>(fullHeight) / scale);
    const int32_t halfWidth = std::max(fullWidth / newWidth / 2, 1);
    const int32_t halfHeight = std::max(fullHeight / newHeight / 2, 1);

    RawImageBuffer small;
    if (!small.Allocate(newWidth, newHeight, 0)) return false;
    const bool isDone = picture.progress.ForRows(newHeight, [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y) {
            const int32_t row = static_cast<int32_t>(static_cast<float>(y) * scale);
            const int32_t top = std::max(row - halfHeight, 0),
                          bottom = std::min(row + halfHeight, fullHeight);
            for (int32_t x = 0; x < newWidth; ++x) {
                const int32_t column = static_cast<int32_t>(static_cast<float>(x) * scale);
                const int32_t left = std::max(column - halfWidth, 0);
                const int32_t right = std::min(column + halfWidth, fullWidth);
                std::array<uint64_t, 4> sums{};
                for (int32_t r = top; r < bottom; ++r) {
                    const uint16_t* pixel = picture.image.Pixel(r + border, left + border);
                    for (int32_t c = left; c < right; ++c, pixel += 4) {
                        for (size_t k = 0; k < 4; ++k) sums[k] += pixel[k];
                    }
                }
                const uint64_t count =
                    static_cast<uint64_t>(bottom - top) * static_cast<uint64_t>(right - left);
                for (size_t k = 0; k < 4; ++k) {
                    small.Pixel(y, x)[k] = static_cast<uint16_t>(sums[k] / count);
                }
            }
        }
    });
    picture.image = std::move(small);
    raw.width = newWidth;
    raw.height = newHeight;
    raw.filters = 0;
    return isDone;
}

}  // namespace qm
