#include "engine/color/proof_tables.h"

#include <algorithm>
#include <span>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/color/icm_transform.h"
#include "engine/color/lab_converter.h"
#include "engine/color/pixel_layout.h"
#include "engine/color/profile_writer.h"
#include "engine/color/proof_profile.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr size_t kInks = 4;
constexpr size_t kForwardSize = size_t{kGridColors} * kInks;  // 255 is no ink
constexpr size_t kBlackSize = 256 * 3;
constexpr size_t kBackSize = size_t{kGridColors} * 3 + kBlackSize;
constexpr size_t kGamutSize = (size_t{kGridColors} + 7) / 8;  // the highest bit comes first

uint8_t Invert(uint8_t value) { return static_cast<uint8_t>(255 - value); }

// Three of the values of each node, moved to 16 bits.
template <class Move>
ColorGrid16 MakeGrid(std::span<const uint8_t> nodes, size_t step, const Move& move) {
    ColorGrid16 grid;
    for (size_t node = 0; node < kGridColors; ++node) {
        for (size_t i = 0; i < 3; ++i)
            grid.samples[node * 3 + i] = static_cast<uint16_t>(move(nodes[node * step + i % step]));
    }
    return grid;
}

}  // namespace

void ProofTables::SetForward(std::span<const uint8_t> table) {
    const auto toInk = [](uint8_t value) { return Invert(value) * 257; };
    m_inks = MakeGrid(table, kInks, toInk);
    std::vector<uint8_t> black(kGridColors);
    for (size_t node = 0; node < black.size(); ++node) black[node] = table[node * kInks + 3];
    m_black = MakeGrid(black, 1, toInk);
}

void ProofTables::SetBack(std::span<const uint8_t> table) {
    m_seen = MakeGrid(table, 3, [](uint8_t value) { return value * 256; });
    const std::span<const uint8_t> black = table.last(kBlackSize);
    m_seenBlack.assign(black.begin(), black.end());
}

template <class Sample>
void ProofTables::Separate(const Rows<const uint16_t>& lab, const Rows<Sample>& inks) const {
    const int32_t width = std::min(lab.width, inks.width);
    std::vector<uint16_t> samples(size_t{6} * static_cast<size_t>(width));
    const Rows<uint16_t> colors = PlanarRows(samples.data(), width, 1, 3);
    const Rows<uint16_t> black = PlanarRows(colors.Row(0) + 3 * width, width, 1, 3);
    for (int32_t row = 0; row < std::min(lab.count, inks.count); ++row) {
        ApplyColorGrid<uint16_t>(*m_inks, lab.Part(row, 1), colors);
        ApplyColorGrid<uint16_t>(*m_black, lab.Part(row, 1), black);
        for (int plane = 0; plane < static_cast<int>(kInks); ++plane) {
            const uint16_t* from = plane < 3 ? colors.Row(0, plane) : black.Row(0);
            Sample* to = inks.Row(row, plane);
            for (int32_t x = 0; x < width; ++x, to += inks.pixelStep)
                *to = static_cast<Sample>(sizeof(Sample) == 1 ? (from[x] + 128) / 257 : from[x]);
        }
    }
}
template void ProofTables::Separate(const Rows<const uint16_t>&, const Rows<uint8_t>&) const;
template void ProofTables::Separate(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

// Black is a print of its own that lies over the others.
void ProofTables::ShowInks(const Rows<const uint8_t>& inks, const LabConverter& display,
                           const Rows<uint8_t>& rgb) const {
    const int32_t width = std::min(inks.width, rgb.width);
    std::vector<uint16_t> lab(size_t{3} * static_cast<size_t>(width));
    std::vector<uint8_t> blackLab(lab.size());
    std::vector<uint8_t> blackRgb(lab.size());
    const Rows<uint16_t> labRow = InterleavedRows(lab.data(), width, 1, 3);
    const Rows<uint8_t> blackLabRow = InterleavedRows(blackLab.data(), width, 1, 3);
    const Rows<uint8_t> blackRgbRow = InterleavedRows(blackRgb.data(), width, 1, 3);
    for (int32_t row = 0; row < std::min(inks.count, rgb.count); ++row) {
        for (int32_t x = 0; x < width; ++x) {
            const size_t paper = Invert(inks.At(x, row, 3));
            for (int plane = 0; plane < 3; ++plane) {
                labRow.At(x, 0, plane) = static_cast<uint16_t>(Invert(inks.At(x, row, plane)) << 8);
                blackLabRow.At(x, 0, plane) = m_seenBlack[paper * 3 + static_cast<size_t>(plane)];
            }
        }
        ApplyColorGrid<uint16_t>(*m_seen, labRow, labRow);
        Rows<uint8_t> out = rgb.Part(row, 1);
        out.width = width;
        display.ConvertLab16ToRgb8(labRow, out);
        display.ConvertLab8ToRgb8(blackLabRow, blackRgbRow);
        MultiplyRgb8(out, blackRgbRow, out);
    }
}

bool ProofTables::IsInProofGamut(const std::array<uint16_t, 3>& lab) const {
    if (m_gamut.empty()) return true;
    size_t node = 0;
    for (const uint16_t value : lab) node = node * kGridNodes + ((value + size_t{1023}) >> 11);
    return (m_gamut[node / 8] >> (7 - node % 8) & 1) != 0;
}

std::shared_ptr<const ProofTables> ProofTables::FromProfile(const std::string& path,
                                                            int32_t intent) {
    const ColorProfile profile(path);
    const auto opened = profile.Open();
    if (!opened || opened->header.colorSpace != kCmykSpace) return nullptr;
    const auto toInks = CreateIcmTransform(GetLabProfile(), profile, intent);
    const auto toLab = CreateIcmTransform(profile, GetLabProfile(), intent);
    if (!toInks || !toLab) return nullptr;

    auto tables = std::make_shared<ProofTables>();
    auto lab = MakeIdentityGrid<uint16_t>();
    std::vector<uint8_t> forward(kForwardSize);
    if (!toInks->TranslateIcmBits<uint16_t, uint8_t>(
            lab.AsRow(), InterleavedRows(forward.data(), kGridColors, 1, kInks)))
        return nullptr;
    std::ranges::transform(forward, forward.begin(), Invert);
    tables->SetForward(forward);

    std::vector<uint8_t> outside(kGridColors);
    if (CheckIcmBitmapBits(GetLabProfile(), profile, intent, lab.AsRow(), outside)) {
        std::vector<uint8_t> gamut(kGamutSize);
        for (size_t i = 0; i < outside.size(); ++i) {
            if (outside[i] == 0) gamut[i / 8] |= static_cast<uint8_t>(0x80 >> i % 8);
        }
        // A table that says the same of all colours says nothing.
        const auto inside = std::ranges::count(outside, 0);
        if (inside != 0 && inside != kGridColors) tables->m_gamut = std::move(gamut);
    }

    // The colours of the grid are paper where they are highest.
    auto paper = MakeIdentityGrid<uint8_t>();
    const size_t count = size_t{kGridColors} + 256;
    std::vector<uint8_t> inks(count * kInks);
    for (size_t node = 0; node < kGridColors; ++node) {
        for (size_t i = 0; i < 3; ++i) inks[node * kInks + i] = Invert(paper.samples[node * 3 + i]);
    }
    for (size_t level = 0; level < 256; ++level)
        inks[(kGridColors + level) * kInks + 3] = static_cast<uint8_t>(255 - level);
    std::vector<uint16_t> seen(count * 3);
    if (!toLab->TranslateIcmBits<uint8_t, uint16_t>(
            InterleavedRows<const uint8_t>(inks.data(), static_cast<int32_t>(count), 1, kInks),
            InterleavedRows(seen.data(), static_cast<int32_t>(count), 1, 3)))
        return nullptr;
    std::vector<uint8_t> back(kBackSize);
    std::ranges::transform(seen, back.begin(), [](uint16_t value) {
        return static_cast<uint8_t>(std::min((value + 128) >> 8, 255));
    });
    tables->SetBack(back);
    return tables;
}

std::shared_ptr<const ProofTables> ProofTables::FromFile(const std::string& path) {
    constexpr size_t kHeadSize = 4;
    constexpr uint16_t kVersion = 300;
    constexpr int64_t kLargestFile = kHeadSize + kForwardSize + kBackSize + 2 + kGamutSize;
    const auto file = ReadWholeFile(path, kLargestFile);
    if (!file) return nullptr;
    std::span<const uint8_t> bytes = *file;
    auto tables = std::make_shared<ProofTables>();
    if (bytes.size() == kForwardSize) {
        tables->SetForward(bytes);
    } else if (bytes.size() == kBackSize) {
        tables->SetBack(bytes);
    } else {
        const size_t leastSize = kHeadSize + kForwardSize + kBackSize + 2;
        if (bytes.size() < leastSize || bytes[2] == 0 ||
            ReadField<uint16_t>(bytes, 0, std::endian::big) != kVersion)
            return nullptr;
        const bool hasGamut = bytes[leastSize - 2] != 0 || bytes[leastSize - 1] != 0;
        if (hasGamut && bytes.size() < leastSize + kGamutSize) return nullptr;
        tables->SetForward(bytes.subspan(kHeadSize, kForwardSize));
        tables->SetBack(bytes.subspan(kHeadSize + kForwardSize, kBackSize));
        if (hasGamut) {
            const std::span<const uint8_t> gamut = bytes.subspan(leastSize, kGamutSize);
            tables->m_gamut.assign(gamut.begin(), gamut.end());
        }
    }
    return tables;
}

std::shared_ptr<const ProofTables> GetProofTables(const GeneralSettings& settings) {
    struct Origin {
        std::string path;
        FileMark file;
        int32_t intent = 0;
        bool operator==(const Origin&) const = default;
    };
    static Origin last;
    static std::shared_ptr<const ProofTables> tables;
    Origin origin{.path = GetProofProfilePath(settings), .intent = settings.cmsRenderingIntent};
    if (origin.path.empty()) return nullptr;
    origin.file = GetFileMark(origin.path);
    if (origin == last) return tables;
    tables = HasFileExtension(origin.path, "ast")
                 ? ProofTables::FromFile(origin.path)
                 : ProofTables::FromProfile(origin.path, origin.intent);
    last = tables ? std::move(origin) : Origin();  // they may be read at the next try
    return tables;
}

}  // namespace qm
