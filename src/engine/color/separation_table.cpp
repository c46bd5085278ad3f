#include "engine/color/separation_table.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Nodes along the three axes. Saturation varies fastest; each node has four inks.
constexpr int kHues = 49;
constexpr int kValues = 32;
constexpr int kSaturations = 16;
constexpr int kSaturationStep = 4;
constexpr int kValueStep = kSaturationStep * kSaturations;
constexpr int kHueStep = kValueStep * kValues;
constexpr size_t kTableSize = size_t{kHueStep} * kHues;
constexpr size_t kFileHead = 512;

// Steps between two nodes. Those of the value are 8 or 9, by turns.
constexpr int kHueWays = 8;
constexpr int kSaturationWays = 17;
constexpr int kValueWays = 17;  // 0 ... 7 of 8, then 0 ... 8 of 9

using Shares = std::array<uint32_t, 8>;  // of the corners of a cell, 65536 together

// The corners in their order: saturation counts 1, value 2, hue 4.
constexpr std::array<int, 8> kCorners = {
    0,
    kSaturationStep,
    kValueStep,
    kValueStep + kSaturationStep,
    kHueStep,
    kHueStep + kSaturationStep,
    kHueStep + kValueStep,
    kHueStep + kValueStep + kSaturationStep,
};

std::vector<Shares> BuildShares() {
    std::vector<Shares> all;
    for (int hue = 0; hue < kHueWays; ++hue) {
        for (int value = 0; value < kValueWays; ++value) {
            const double valueWay = value < 8 ? value / 8.0 : (value - 8) / 9.0;
            for (int saturation = 0; saturation < kSaturationWays; ++saturation) {
                const double ways[3] = {saturation / double{kSaturationWays}, valueWay,
                                        hue / double{kHueWays}};
                Shares shares{65536};
                for (size_t corner = 1; corner < shares.size(); ++corner) {
                    double share = 256;
                    for (size_t axis = 0; axis < 3; ++axis)
                        share *= corner >> axis & 1 ? ways[axis] : 1 - ways[axis];
                    shares[corner] = static_cast<uint32_t>(share) * 256;
                    shares[0] -= shares[corner];
                }
                all.push_back(shares);
            }
        }
    }
    return all;
}

struct ValuePlace {
    int node;
    int way;  // as `BuildShares` counts
};
std::array<ValuePlace, 256> BuildValuePlaces() {
    std::array<ValuePlace, 256> places{};
    const auto start = [](int node) { return node * 255 / (kValues - 1); };
    for (int value = 0, node = 0; value < 256; ++value) {
        if (node + 1 < kValues && value == start(node + 1)) ++node;
        const bool isLong = node + 1 < kValues && start(node + 1) - start(node) == 9;
        places[value] = {node, value - start(node) + (isLong ? 8 : 0)};
    }
    return places;
}

// The folder for such files, below the user's data.
std::string GetSeparationFolder() {
    const auto data = GetProductDataFolder();
    return data ? *data + "HS Profile/" : std::string();
}

}  // namespace

std::shared_ptr<const SeparationTable> SeparationTable::Load(const std::string& path) {
    const FileHandle file = OpenFile(path, FileAccess::Read);
    auto table = std::make_shared<SeparationTable>();
    // Corners that count nothing may lie behind the last node.
    table->m_nodes.resize(kTableSize + kCorners.back() + kSaturationStep);
    if (!file || !ReadFileAt(file, table->m_nodes.data(), kTableSize, kFileHead)) return nullptr;
    std::transform(table->m_nodes.begin(), table->m_nodes.begin() + kTableSize,
                   table->m_nodes.begin(),
                   [](uint8_t stored) { return static_cast<uint8_t>(255 - stored); });
    return table;
}

template <class Sample>
void SeparationTable::Separate(const Rows<const Sample>& rgb, const Rows<Sample>& inks) const {
    static const std::vector<Shares> kShares = BuildShares();
    static const std::array<ValuePlace, 256> kValuePlaces = BuildValuePlaces();
    constexpr int kDepth = 8 * (sizeof(Sample) - 1);
    constexpr Sample kFull = sizeof(Sample) == 1 ? 1 : 257;
    for (int32_t y = 0; y < std::min(rgb.count, inks.count); ++y) {
        for (int32_t x = 0; x < std::min(rgb.width, inks.width); ++x) {
            const int red = rgb.At(x, y, 0) >> kDepth;
            const int green = rgb.At(x, y, 1) >> kDepth;
            const int blue = rgb.At(x, y, 2) >> kDepth;
            const int value = std::max({red, green, blue});
            const int range = value - std::min({red, green, blue});
            float hue = 0;
            float saturation = 0;
            if (range != 0) {
                const float scale = 1.0f / static_cast<float>(range);
                hue = value == red     ? static_cast<float>(green - blue) * scale
                      : value == green ? 2 + static_cast<float>(blue - red) * scale
                                       : 4 + static_cast<float>(red - green) * scale;
                if (hue < 0) hue += 6;
                saturation = std::min(
                    static_cast<float>(range) * (1.0f / static_cast<float>(value)), 0.99609375f);
            }
            // In 64 steps a sector and 256 steps.
            const auto hueSteps = static_cast<int>(std::lrint(hue * 256)) >> 2;
            const auto saturationSteps = static_cast<int>(std::lrint(saturation * 1024)) >> 2;
            const ValuePlace& place = kValuePlaces[value];
            const uint8_t* node = m_nodes.data() + hueSteps / kHueWays * kHueStep +
                                  place.node * kValueStep +
                                  saturationSteps / kSaturationWays * kSaturationStep;
            const Shares& shares =
                kShares[(hueSteps % kHueWays * kValueWays + place.way) * kSaturationWays +
                        saturationSteps % kSaturationWays];
            for (int ink = 0; ink < 4; ++ink) {
                uint32_t sum = 0;
                for (size_t corner = 0; corner < kCorners.size(); ++corner)
                    sum += shares[corner] * node[kCorners[corner] + ink];
                inks.At(x, y, ink) = static_cast<Sample>((sum >> 16) * kFull);
            }
        }
    }
}
template void SeparationTable::Separate(const Rows<const uint8_t>&, const Rows<uint8_t>&) const;
template void SeparationTable::Separate(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

std::shared_ptr<const SeparationTable> GetSeparationTable(const GeneralSettings& settings) {
    static std::string lastPath;
    static FileMark lastFile;
    static std::shared_ptr<const SeparationTable> table;
    const std::string name = LoadText(settings.cmsCMYKTab);
    if (!IsPlainFileName(name)) return nullptr;
    const std::string path = GetSeparationFolder() + name;
    const FileMark file = GetFileMark(path);
    if (file == FileMark()) return nullptr;
    if (path != lastPath || file != lastFile) {
        table = SeparationTable::Load(path);
        lastPath = table ? path : "";  // it may be read at the next try
        lastFile = file;
    }
    return table;
}

}  // namespace qm
