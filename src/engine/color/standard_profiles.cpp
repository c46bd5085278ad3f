/*
 * Looks for an installed ICC profile of one of two RGB spaces by known file names, and builds one
 * from primaries, white and curve when there is none. `GetStandardProfile` goes through a
 * remembered path and falls back on a profile in memory, while `InstallStandardProfile` searches
 * anew and saves the built one to disk. Both build through `MakeProfile`, so the program's own
 * profile has the same content in memory and on disk.
 */
#include "engine/color/standard_profiles.h"

#include <cmath>
#include <map>
#include <mutex>
#include <string_view>
#include <vector>

#include "engine/base/files/atomic_file.h"
#include "engine/color/profile_folders.h"
#include "engine/color/profile_writer.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr Chromaticity kD65{0.3127f, 0.3290f};

// File names under which systems install the spaces.
constexpr std::string_view kOwnSrgbName = "sRGB.icc";
// The first name found wins. The program's own name comes last, but it has to be in the list, or a
// profile saved by `InstallStandardProfile` couldn't be found again by name.
constexpr std::string_view kSrgbNames[] = {"sRGB Color Space Profile.icm", kOwnSrgbName};
constexpr std::string_view kOwnWideRgbName = "compatibleWithAdobeRGB1998.icc";
constexpr std::string_view kWideRgbNames[] = {"AdobeRGB1998.icm", "AdobeRGB1998.icc",
                                              kOwnWideRgbName};

std::string FindFirst(std::span<const std::string_view> names) {
    for (const std::string_view name : names) {
        std::string path = FindDisplayProfilePath(name);
        if (!path.empty()) return path;
    }
    return {};
}

std::string FindInstalled(StandardSpace space) {
    return space == StandardSpace::kSrgb ? FindFirst(kSrgbNames) : FindFirst(kWideRgbNames);
}

// The same, but as long as the file is there it isn't looked for again: going through all folders
// takes as long as some thumbnails, and each of them asks.
std::string FindInstalledOnce(StandardSpace space) {
    static std::mutex lock;
    static std::map<StandardSpace, std::string> found;
    const std::lock_guard guard(lock);
    std::string& path = found[space];
    // A new entry is empty, so the first call searches. An empty result doesn't count as an
    // answer: the next call searches again and can notice a profile installed meanwhile.
    if (path.empty() || !GetFileStatus(path)) path = FindInstalled(space);
    return path;
}

std::vector<uint16_t> MakeSrgbCurve() {
    std::vector<uint16_t> curve(1024);
    for (size_t i = 0; i < curve.size(); ++i) {
        const double value = static_cast<double>(i) / static_cast<double>(curve.size() - 1);
        // Entry 41 is 0.0401, still on the straight part, and becomes 203; entry 42 is the first
        // on the power curve.
        const double linear =
            value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
        curve[i] = static_cast<uint16_t>(linear * 65535 + 0.5);
    }
    return curve;
}

IccProfile MakeProfile(StandardSpace space) {
    if (space == StandardSpace::kSrgb) {
        const WorkingSpace srgb{2.2f, {{{0.64f, 0.33f}, {0.30f, 0.60f}, {0.15f, 0.06f}}}, kD65};
        return BuildRgbProfile("sRGB", srgb, MakeSrgbCurve());
    }
    // This gamma is exactly 563 / 256, which the 8.8 fixed-point numbers of ICC curves hold
    // without rounding.
    const WorkingSpace wide{2.19921875f, {{{0.64f, 0.33f}, {0.21f, 0.71f}, {0.15f, 0.06f}}}, kD65};
    return BuildRgbProfile("Compatible with Adobe RGB (1998)", wide);
}

}  // namespace

ColorProfile GetStandardProfile(StandardSpace space) {
    const std::string path = FindInstalledOnce(space);
    if (!path.empty()) return ColorProfile(path);
    // Made once, so that all who use it have the same.
    const auto make = [](StandardSpace which) {
        return ColorProfile(
            std::make_shared<const std::vector<uint8_t>>(MakeProfile(which).Serialize()));
    };
    static const ColorProfile srgb = make(StandardSpace::kSrgb);
    static const ColorProfile wideRgb = make(StandardSpace::kWideRgb);
    return space == StandardSpace::kSrgb ? srgb : wideRgb;
}

std::string InstallStandardProfile(StandardSpace space) {
    std::string path = FindInstalled(space);
    if (!path.empty()) return path;
    const std::string folder = GetIcmColorDirectory();
    // Without a folder the bare file name would be saved in the current directory.
    if (folder.empty()) return {};
    // Nothing is put between folder and name, so the folder has to end with a separator.
    path = folder + std::string(space == StandardSpace::kSrgb ? kOwnSrgbName : kOwnWideRgbName);
    return SaveFileAtomically(path, MakeProfile(space).Serialize()) ? path : std::string();
}

std::string GetDefaultWorkingProfilePath() {
    return InstallStandardProfile(StandardSpace::kWideRgb);
}

}  // namespace qm
