// Sensors of Fujifilm whose pixels stand in a lattice turned by 45 degrees. They aren't turned
// back: each stored row fills every second pixel of two rows, and demosaicing knows this.
#include <vector>

#include "engine/raw/camera_models.h"
#include "engine/raw/loaders/raw_loader.h"

namespace qm {
namespace {

// Each row of these models holds two exposures one behind the other, so both callers double the
// length of the row they read.
bool HasTwoExposures(int32_t modelId) {
    return modelId == camera::kFinePixF700 || modelId == camera::kFinePixF710 ||
           modelId == camera::kFinePixS20Pro;
}

// By the number of the pixel in the picture, so that columns before the first one lie in the row
// above. What lies outside is left out.
void PutAt(RawImageBuffer& image, int64_t row, int64_t column, std::initializer_list<int> channels,
           uint16_t value) {
    // In an image 100 pixels wide, row 3 and column -1 give index 299, which is the last pixel of
    // row 2. The range is tested before the division, since a negative index would give negative
    // coordinates.
    const int64_t index = row * image.Width() + column;
    if (index < 0 || index >= int64_t{image.Width()} * image.Height()) return;
    for (const int channel : channels) {
        image.Pixel(index / image.Width(), index % image.Width())[channel] = value;
    }
}

}  // namespace

bool LoadFujiRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    std::vector<uint16_t> words(static_cast<size_t>(raw.rawWidth) *
                                (HasTwoExposures(raw.modelId) ? 2 : 1));
    // Counts the samples of a stored row that belong to the picture. Without the layout they are
    // twice as many, because they spread over two image rows. The bound by the buffer keeps wrong
    // widths from reading past its end.
    const int64_t used =
        std::min<int64_t>(raw.fujiLayout ? raw.fujiWidth : 2 * int64_t{raw.fujiWidth},
                          static_cast<int64_t>(words.size()));
    // One skip is enough for both margins: each read is as long as a stored row, so later reads
    // begin at the same column.
    data.Skip((raw.leftMargin + int64_t{raw.topMargin} * raw.rawWidth) * 2);
    progress.BeginStep(raw.rawHeight);
    for (int32_t i = 0; i < raw.rawHeight; ++i) {
        if (!progress.CheckRow(i)) return false;
        data.ReadWords(words, std::endian::little);
        for (int64_t j = 0; j < used; ++j) {
            const uint16_t value = words[j];
            if (raw.fujiLayout) {
                // With the layout a stored row stays in one image row. Its samples go to channel 1
                // at columns 1, 3, 5 in even rows and 0, 2, 4 in odd ones, and the same sample
                // fills channels 0 and 2 two columns further left.
                const int64_t column = 2 * j + (i % 2 == 0 ? 1 : 0);
                PutAt(image, i, column, {1}, value);
                PutAt(image, i, column - 2, {0, 2}, value);
            } else {
                // Even samples go to row 2i and odd ones to the row above, one column to the left
                // of their number: of stored row 5, sample 2 lands in row 10, column 1, and sample
                // 3 in row 9, column 2.
                PutAt(image, 2 * int64_t{i} - j % 2, j - 1, {0, 1, 2}, value);
            }
        }
    }
    return true;
}

namespace {

bool LoadFujiS2ProRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    std::vector<uint16_t> words(raw.rawHeight);
    data.Skip((int64_t{raw.leftMargin} * raw.rawHeight + raw.topMargin) * 2);
    progress.BeginStep(raw.width / 2);
    // Each read gives a column, not a row, and the columns are stored from the last to the first,
    // so the count runs down while progress runs up.
    for (int32_t i = raw.width / 2 - 1; i >= 0; --i) {
        if (!progress.CheckRow(raw.width / 2 - i)) return false;
        data.ReadWords(words, std::endian::big);
        for (int32_t j = 0; j < std::min(raw.height, raw.rawHeight); ++j) {
            PutAt(image, j, 2 * i + (j % 2 == 0 ? 1 : 0), {0, 1, 2}, words[j]);
        }
    }
    return true;
}

bool LoadFujiS3ProRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    std::vector<uint16_t> words(raw.rawHeight);
    data.Skip((int64_t{raw.leftMargin} * raw.rawHeight + raw.topMargin) * 2);
    progress.BeginStep(raw.rawWidth);
    for (int32_t i = 0; i < raw.rawWidth - raw.leftMargin - 2; ++i) {
        if (!progress.CheckRow(i)) return false;
        data.ReadWords(words, std::endian::little);
        for (int32_t j = 0; j < std::min(raw.width, raw.rawHeight - 1); ++j) {
            // Here the picture lies on its side: the number of the read gives the row and the
            // place within it the column. The first word of each read is passed over, hence the
            // `rawHeight - 1` in the bound.
            PutAt(image, 2 * i + (j % 2 == 0 ? 1 : 0), j, {0, 1, 2}, words[j + 1]);
        }
    }
    return true;
}

}  // namespace

bool LoadFujiColumnRaw(RawLoad& load) {
    switch (load.raw.modelId) {
        case camera::kFinePixS2Pro:
            return LoadFujiS2ProRaw(load);
        case camera::kFinePixS3Pro:
        case camera::kFinePixS5Pro:
            return LoadFujiS3ProRaw(load);
    }
    return false;
}

bool LoadFujiSplitRaw(RawLoad& load) {
    constexpr int64_t kHeaderOfS5000 = 11824;
    constexpr uint16_t kBlown = 16383;
    auto& [raw, image, data, progress] = load;
    const bool hasTwo = HasTwoExposures(raw.modelId);
    if (raw.modelId == camera::kFinePixS5000) data.Skip(kHeaderOfS5000);
    const size_t width = static_cast<size_t>(raw.rawWidth);
    const size_t offset = hasTwo ? 16 : 0;
    std::vector<uint16_t> words(width * (hasTwo ? 2 : 1));
    progress.BeginStep(raw.height);
    for (int32_t i = 0; i < raw.height; ++i) {
        if (!progress.CheckRow(i)) return false;
        data.ReadWords(words, std::endian::little);
        for (size_t j = 2; j < width && static_cast<int32_t>(j) - 2 < raw.width / 2; ++j) {
            if (offset + j >= words.size()) break;
            uint16_t value = words[offset + j];
            // Behind each row stands a darker one for the pixels that are blown in the first.
            if (hasTwo && value >= kBlown && offset + width + j < words.size()) {
                // The darker exposure is brought to the scale of the first by 16: 2000 becomes
                // 32000, while 5000 would be 80000 and is held at 65535.
                value = static_cast<uint16_t>(std::min(words[offset + width + j] * 16, 65535));
            }
            const int64_t column = 2 * static_cast<int64_t>(j);
            if (i % 2 == 0) {
                // Odd rows hold channel 1 alone. Even rows alternate between channels 0 and 2, and
                // the order swaps every second time: row 0 begins with 0 at column 3, row 2 with
                // 2.
                PutAt(image, i, column - 1, {(i % 4 == 0) == (j % 2 == 1) ? 2 : 0}, value);
            } else {
                PutAt(image, i, column, {1}, value);
            }
        }
    }
    return true;
}

}  // namespace qm
