// The codes of Kodak's cameras, and that of sensors with layers.
#include <algorithm>
#include <vector>

#include "engine/raw/loaders/huffman_code.h"
#include "engine/raw/loaders/raw_loader.h"

namespace qm {
namespace {

// Numbers of given lengths out of pairs of words, the lowest bits first.
class KodakBits {
 public:
    explicit KodakBits(RawData& data) : m_data(data) {}

    // Reads two lengths out of each byte, and what stands before the first pair of words.
    void BeginBlock(std::span<uint8_t> lengths) {
        for (size_t i = 0; i < lengths.size(); i += 2) {
            const uint8_t pair = m_data.ReadByte();
            lengths[i] = pair & 15;
            if (i + 1 < lengths.size()) lengths[i + 1] = pair >> 4;
        }
        m_buffer = 0;
        m_count = 0;
        if (lengths.size() % 8 == 4) {
            m_buffer = uint64_t{m_data.ReadByte()} << 8;
            m_buffer |= m_data.ReadByte();
            m_count = 16;
        }
    }
    int ReadDifference(int length) {
        if (length == 0) return 0;
        if (m_count < length) {
            std::array<uint8_t, 4> bytes;
            m_data.Read(bytes);
            m_buffer |= (uint64_t{bytes[0]} << 8 | bytes[1] | uint64_t{bytes[2]} << 24 |
                         uint64_t{bytes[3]} << 16)
                        << m_count;
            m_count += 32;
        }
        const int number = static_cast<int>(m_buffer & ((1u << length) - 1));
        m_buffer >>= length;
        m_count -= length;
        return number >> (length - 1) != 0 ? number : number - (1 << length) + 1;
    }

 private:
    RawData& m_data;
    uint64_t m_buffer = 0;
    int m_count = 0;
};

uint16_t CurveOf(const RawDescription& raw, int level) {
    return raw.Curve(static_cast<uint32_t>(std::clamp(level, 0, 4095)));
}

}  // namespace

bool LoadKodak65000Raw(RawLoad& load) {
    constexpr int32_t kBlock = 256;
    constexpr int kLongest = 12;
    auto& [raw, image, data, progress] = load;
    KodakBits bits(data);
    std::array<uint8_t, kBlock> lengths;
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        for (int32_t start = 0; start < raw.width; start += kBlock) {
            const int32_t count = std::min(raw.width - start, kBlock);
            const std::span<uint8_t> used = std::span(lengths).first(count);
            const int64_t position = data.Position();
            bits.BeginBlock(used);
            if (std::ranges::max(used) <= kLongest) {
                std::array<int, 2> level{};
                for (int32_t i = 0; i < count; ++i) {
                    level[i & 1] += bits.ReadDifference(used[i]);
                    image.Put(r, start + i, CurveOf(raw, level[i & 1]));
                }
                continue;
            }
            // These weren't lengths: the block holds the samples themselves, eight in six words.
            data.Seek(position);
            for (int32_t i = 0; i < count; i += 8) {
                std::array<uint16_t, 6> w;
                data.ReadWords(w);
                const std::array<int, 8> samples{w[0] >> 12 << 8 | w[2] >> 12 << 4 | w[4] >> 12,
                                                 w[1] >> 12 << 8 | w[3] >> 12 << 4 | w[5] >> 12,
                                                 w[0] & 0xFFF,
                                                 w[1] & 0xFFF,
                                                 w[2] & 0xFFF,
                                                 w[3] & 0xFFF,
                                                 w[4] & 0xFFF,
                                                 w[5] & 0xFFF};
                for (int32_t k = 0; k < std::min(count - i, 8); ++k) {
                    image.Put(r, start + i + k, CurveOf(raw, samples[k]));
                }
            }
        }
    }
    return true;
}

bool LoadKodakYcbcrRaw(RawLoad& load) {
    constexpr int32_t kBlock = 128;
    auto& [raw, image, data, progress] = load;
    KodakBits bits(data);
    std::array<uint8_t, 3 * kBlock> lengths;
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; r += 2) {
        if (!progress.CheckRow(r)) return false;
        for (int32_t start = 0; start < raw.width; start += kBlock) {
            const int32_t count = std::min((raw.width - start + 1) * 3 & ~3, 3 * kBlock);
            lengths.fill(0);
            bits.BeginBlock(std::span(lengths).first(count));
            // Four brightnesses and two colours for each two by two pixels.
            std::array<int, 4> y{};
            int blue = 0, red = 0;
            const uint8_t* length = lengths.data();
            for (int32_t c = start; c < std::min(start + kBlock, raw.width); c += 2) {
                y[0] = y[1] + bits.ReadDifference(*length++);
                y[1] = y[0] + bits.ReadDifference(*length++);
                y[2] = y[3] + bits.ReadDifference(*length++);
                y[3] = y[2] + bits.ReadDifference(*length++);
                blue += bits.ReadDifference(*length++);
                red += bits.ReadDifference(*length++);
                for (int i = 0; i < 4; ++i) {
                    const std::array<int, 3> color{y[i] + red, y[i], y[i] + blue};
                    for (int k = 0; k < 3; ++k) {
                        const int level = color[k];
                        if (level > 0) {
                            image.PutChannel(r + i / 2, c + i % 2, k, CurveOf(raw, level & 0xFFF));
                        }
                    }
                }
            }
        }
    }
    raw.maximum = 3700;
    return true;
}

namespace {

// The codes of the earliest cameras. The first nine say which code comes next, the tenth how often
// something is repeated, the others differences.
class RadcTokens {
 public:
    explicit RadcTokens(RawData& data) : m_bits(data.Bytes(), data.Position()) {
        using Depths = std::vector<HuffmanCode::Depth>;
        const std::array<Depths, 18> codes{{
            {{1, 1}, {2, 3}, {3, 4}, {4, 2}, {5, 7}, {6, 5}, {7, 6}, {7, 8}},
            {{1, 0}, {2, 1}, {3, 3}, {4, 4}, {5, 2}, {6, 7}, {7, 6}, {8, 5}, {8, 8}},
            {{2, 1}, {2, 3}, {3, 0}, {3, 2}, {3, 4}, {4, 6}, {5, 5}, {6, 7}, {6, 8}},
            {{2, 0}, {2, 1}, {2, 3}, {3, 2}, {4, 4}, {5, 6}, {6, 7}, {7, 5}, {7, 8}},
            {{2, 1}, {2, 4}, {3, 0}, {3, 2}, {3, 3}, {4, 7}, {5, 5}, {6, 6}, {6, 8}},
            {{2, 3}, {3, 1}, {3, 2}, {3, 4}, {3, 5}, {3, 6}, {4, 7}, {5, 0}, {5, 8}},
            {{2, 3}, {2, 6}, {3, 0}, {3, 1}, {4, 4}, {4, 5}, {4, 7}, {5, 2}, {5, 8}},
            {{2, 4}, {2, 7}, {3, 3}, {3, 6}, {4, 1}, {4, 2}, {4, 5}, {5, 0}, {5, 8}},
            {{2, 6}, {3, 1}, {3, 3}, {3, 5}, {3, 7}, {3, 8}, {4, 0}, {5, 2}, {5, 4}},
            {{2, 0}, {2, 1}, {3, 2}, {3, 3}, {4, 4}, {4, 5}, {5, 6}, {5, 7}, {4, 8}},
            {{1, 0}, {2, 2}, {2, -2}},
            {{1, -3}, {1, 3}},
            {{2, -17}, {2, -5}, {2, 5}, {2, 17}},
            {{2, -7}, {2, 2}, {2, 9}, {2, 18}},
            {{2, -18}, {2, -9}, {2, -2}, {2, 7}},
            {{2, -28}, {2, 28}, {3, -49}, {3, -9}, {3, 9}, {4, 49}, {5, -79}, {5, 79}},
            {{2, -1}, {2, 13}, {2, 26}, {3, 39}, {4, -16}, {5, 55}, {6, -37}, {6, 76}},
            {{2, -26}, {2, -13}, {2, 1}, {3, -39}, {4, 16}, {5, -55}, {6, -76}, {6, 37}},
        }};
        for (size_t i = 0; i < codes.size(); ++i) m_codes[i] = HuffmanCode::FromDepths(codes[i]);
    }

    int Next(int code) { return m_codes[code].Decode(m_bits); }
    int NextLevel() { return static_cast<int>(m_bits.Read(5)) * 8 + 4; }
    int NextScale() { return std::max(static_cast<int>(m_bits.Read(6)), 1); }
    int64_t Missing() const { return m_bits.Missing(); }

 private:
    BitReader<false> m_bits;
    std::array<HuffmanCode, 18> m_codes;
};

constexpr int kRadcRow = 386;
using RadcRows = std::array<std::array<int16_t, kRadcRow>, 3>;

// Two rows of one colour, from right to left, under the one that is there already.
void DecodeRadcRows(RadcTokens& tokens, RadcRows& rows, int scale, int width, bool isGreen) {
    const auto foretell = [&](size_t y, size_t x) {
        if (!isGreen) return (rows[y - 1][x] + rows[y][x + 1]) / 2;
        return (rows[y - 1][x + 1] + 2 * rows[y - 1][x] + rows[y][x + 1]) / 4;
    };
    const auto forCell = [&](int x, const auto& set) {
        for (size_t y = 1; y < 3; ++y) {
            for (const int i : {x + 1, x}) set(y, static_cast<size_t>(i));
        }
    };
    rows[1][width] = rows[2][width] = static_cast<int16_t>(scale << 7);
    int code = 1;
    for (int x = width; x > 0;) {
        code = tokens.Next(code);
        if (code != 0) {
            x -= 2;
            forCell(x, [&](size_t y, size_t i) {
                rows[y][i] =
                    static_cast<int16_t>(code == 8 ? tokens.NextLevel() * scale
                                                   : tokens.Next(code + 10) * 16 + foretell(y, i));
            });
            continue;
        }
        int repeats;
        do {
            repeats = x > 2 ? tokens.Next(9) + 1 : 1;
            for (int k = 0; k < 8 && k < repeats && x > 0; ++k) {
                x -= 2;
                forCell(x, [&](size_t y, size_t i) {
                    rows[y][i] = static_cast<int16_t>(foretell(y, i));
                });
                if (k % 2 == 0) continue;
                const int step = tokens.Next(10) * 16;
                forCell(x, [&](size_t y, size_t i) {
                    rows[y][i] = static_cast<int16_t>(rows[y][i] + step);
                });
            }
        } while (repeats == 9);
    }
}

void RescaleRadcRows(RadcRows& rows, int before, int scale) {
    int64_t factor = ((0x1000000 / before + 0x7FF) >> 12) * int64_t{scale};
    const int shift = factor <= 65564 ? 12 : 10;
    const int64_t half = (1 << (shift - 1)) - 1;
    factor <<= 12 - shift;
    for (auto& row : rows) {
        for (int16_t& value : row) value = static_cast<int16_t>((value * factor + half) >> shift);
    }
}

}  // namespace

bool LoadKodakRadcRaw(RawLoad& load) {
    constexpr int kBand = 4;  // rows
    auto& [raw, image, data, progress] = load;
    const int half = raw.width / 2;
    if (raw.width % 4 != 0 || half + 1 >= kRadcRow) return false;
    RadcTokens tokens(data);
    std::array<RadcRows, 3> colors;
    for (RadcRows& rows : colors) {
        for (auto& row : rows) row.fill(2048);
    }
    std::array<int, 3> before{16, 16, 16}, scale;
    const int64_t pixels = int64_t{raw.width} * raw.height;
    const auto sampleAt = [&, &raw = raw, &image = image](int64_t index) -> int {
        if (index < 0 || index >= pixels) return 0;
        const int64_t r = index / raw.width, c = index % raw.width;
        return image.Pixel(r, c)[image.ColorAt(r, c)];
    };
    progress.BeginStep(raw.height);
    for (int32_t top = 0; top < raw.height; top += kBand) {
        if (!progress.CheckRow(top) || tokens.Missing() > 0) return false;
        for (int& factor : scale) factor = tokens.NextScale();
        for (size_t c = 0; c < 3; ++c) {
            RescaleRadcRows(colors[c], before[c], scale[c]);
            before[c] = scale[c];
            const int color = static_cast<int>(c);
            for (int pass = 0; pass < (c == 0 ? 2 : 1); ++pass) {
                RadcRows& rows = colors[c];
                DecodeRadcRows(tokens, rows, scale[c], half, c == 0);
                for (int y = 0; y < 2; ++y) {
                    for (int x = 0; x < half; ++x) {
                        const int level = std::max(rows[y + 1][x] * 16 / scale[c], 0);
                        if (c == 0) {
                            image.Put(top + 2 * pass + y, 2 * x + y, level);
                        } else {
                            image.Put(top + 2 * y + color - 1, 2 * x + 2 - color, level);
                        }
                    }
                }
                if (c == 0) {
                    std::copy_n(rows[2].begin(), kRadcRow - 1, rows[0].begin() + 1);
                } else {
                    rows[0] = rows[2];
                }
            }
        }
        // Red and blue were coded as differences to the green around them.
        for (int32_t r = top; r < std::min(top + kBand, raw.height); ++r) {
            for (int32_t c = (r + 1) % 2; c < raw.width; c += 2) {
                const int64_t index = int64_t{r} * raw.width + c;
                const int level =
                    (sampleAt(index + 1) + sampleAt(index - 1)) / 2 - 4096 + 2 * sampleAt(index);
                image.Put(r, c, std::max(level, 0));
            }
        }
    }
    raw.maximum = 0x1FFF;
    data.NoteMissing(tokens.Missing());
    return true;
}

bool LoadFoveonRaw(RawLoad& load) {
    constexpr size_t kDifferences = 1024;
    auto& [raw, image, data, progress] = load;
    const bool isPacked = data.ReadLong() != 0;  // three numbers of ten bits in each 32
    std::vector<uint16_t> differences(kDifferences);
    data.ReadWords(differences);
    std::vector<HuffmanCode::Word> words;
    if (!isPacked) {
        for (size_t i = 0; i < kDifferences; ++i) {
            const uint32_t word = data.ReadLong();  // its length in the highest five bits
            words.push_back(
                {word & 0x7FFFFFF, static_cast<int>(word >> 27), static_cast<int32_t>(i)});
        }
        std::ranges::reverse(words);  // of equal ones the first counts
    }
    const HuffmanCode code(std::move(words));
    progress.BeginStep(raw.height);
    bool endsOnWord = false;
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r) || data.Missing() > 0) return false;
        if (endsOnWord) data.Skip(4);
        std::array<uint16_t, 3> level{};
        BitReader<false> bits(data.Bytes(), data.Position());
        for (int32_t c = 0; c < raw.width; ++c) {
            if (isPacked) {
                const uint32_t triple = data.ReadLong();
                for (size_t k = 0; k < 3; ++k) {
                    level[k] = static_cast<uint16_t>(level[k] +
                                                     differences[triple >> (20 - 10 * k) & 0x3FF]);
                }
            } else {
                for (uint16_t& value : level) {
                    const size_t index = static_cast<size_t>(code.Decode(bits));
                    value = static_cast<uint16_t>(value + differences[index]);
                }
            }
            for (int k = 0; k < 3; ++k) {
                const int16_t value = static_cast<int16_t>(level[k]);
                if (value > 0) image.PutChannel(r - raw.topMargin, c - raw.leftMargin, k, value);
            }
        }
        endsOnWord = true;
        if (!isPacked) {
            const int64_t taken = bits.BitPosition() - data.Position() * 8;
            endsOnWord = taken % 32 == 0;
            data.Skip((taken + 31) / 32 * 4);
            data.NoteMissing(bits.Missing());
        }
    }
    return true;
}

}  // namespace qm
