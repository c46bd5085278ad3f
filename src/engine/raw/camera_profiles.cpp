#include "engine/raw/camera_profiles.h"

#include <algorithm>
#include <cmath>

#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/number_text.h"
#include "engine/raw/camera_matrix.h"
#include "engine/raw/processing/raw_output.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

CameraProfiles gProfiles;

constexpr size_t kLongestName = 63;  // of makers and models, as `RawInfo` has them

// Lines without those that say nothing: empty ones and comments.
std::vector<std::string_view> SplitLines(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        if (end > 0 && text[0] != '#') lines.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

// The first `count` numbers of a line that begins with `name`; empty when there are fewer.
std::vector<double> ReadNumbers(std::string_view line, std::string_view name, size_t count) {
    constexpr std::string_view kBlanks = " \t";
    if (!line.starts_with(name)) return {};
    // The name ends where the word does, also when it is longer.
    if (!name.empty()) line.remove_prefix(std::min(line.find_first_of(kBlanks), line.size()));
    std::vector<double> numbers;
    while (numbers.size() < count) {
        line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
        const std::string_view word = line.substr(0, line.find_first_of(kBlanks));
        const std::optional<double> number = ParseNumber(word);
        if (!number || !std::isfinite(*number)) return {};
        numbers.push_back(*number);
        line.remove_prefix(word.size());
    }
    return numbers;
}

std::string StepName(size_t step) { return "N" + std::to_string(step + 1); }
std::string RowName(size_t row) { return "M" + std::to_string(row + 1); }

std::optional<std::string> ReadTextFile(const std::string& path) {
    const std::optional<std::vector<uint8_t>> bytes = ReadWholeFile(path);
    return bytes ? std::optional(std::string(bytes->begin(), bytes->end())) : std::nullopt;
}

// Temperatures must rise, and with them the ratio of red to blue: it tells the light.
bool IsUsable(const std::vector<CameraProfileRecord>& records) {
    double temperature = 0, ratio = 0;
    for (const CameraProfileRecord& record : records) {
        if (record.temperature <= temperature || record.red <= 0 || record.blue <= 0) return false;
        if (record.red / record.blue <= ratio) return false;
        temperature = record.temperature;
        ratio = record.red / record.blue;
    }
    return records.size() >= 2;
}

// `white` is that of the light, in XYZ.
std::optional<CameraProfileRecord> MakeRecord(const XyzToCamera& xyzToCamera, double temperature,
                                              const Vector3& white) {
    Matrix3x3 matrix;
    for (size_t i = 0; i < matrix.size(); ++i) matrix[i] = xyzToCamera[i / 3][i % 3];
    const Vector3 grey = MultiplyMatrix3x3Vector(matrix, white);
    const std::optional<Matrix3x3> inverse = InvertMatrix3x3(matrix);
    if (!inverse || !(std::ranges::min(grey) > 0)) return std::nullopt;

    CameraProfileRecord record;
    record.temperature = temperature;
    record.red = grey[1] / grey[0];
    record.blue = grey[1] / grey[2];
    // The copies of raw files lack a part of the saturation.
    const Matrix3x3 balanced = InvertMatrix3x3(GetOutputSaturation()).value();
    const Matrix3x3 toSensor{grey[0], 0, 0, 0, grey[1], 0, 0, 0, grey[2]};
    record.matrix =
        RelateToWhite(MultiplyMatrix3x3(*inverse, MultiplyMatrix3x3(toSensor, balanced)));
    const bool isUsable =
        std::ranges::all_of(record.matrix, [](double value) { return std::isfinite(value); });
    return isUsable ? std::optional(record) : std::nullopt;
}

std::vector<CameraProfileRecord> MakeRecords(const RawFileIdentity& camera) {
    constexpr double kTungsten = 2850, kDaylight = 6500;
    constexpr Vector3 kTungstenLight{1.0978, 1, 0.3553}, kDaylightLight{0.9686, 1, 1.1211};
    if (!camera.daylightMatrix || camera.colors != 3) return {};
    const XyzToCamera& tungstenMatrix = camera.tungstenMatrix.value_or(*camera.daylightMatrix);
    auto tungsten = MakeRecord(tungstenMatrix, kTungsten, kTungstenLight);
    const auto daylight = MakeRecord(*camera.daylightMatrix, kDaylight, kDaylightLight);
    if (!tungsten || !daylight) return {};
    // A matrix for daylight alone tells of balanced colours only.
    if (!camera.tungstenMatrix) tungsten->matrix = daylight->matrix;
    return {*tungsten, *daylight};
}

}  // namespace

const CameraProfiles& gCameraProfiles = gProfiles;
CameraProfiles& WritableCameraProfiles() { return gProfiles; }

void AddCameraProfileRecord(CameraProfiles& profiles, const std::string& make,
                            const std::string& model, const CameraProfileRecord& record) {
    const auto isCamera = [&](const CameraProfile& profile) {
        return profile.make == make && profile.model == model;
    };
    auto profile = std::ranges::find_if(profiles, isCamera);
    if (profile == profiles.end()) profile = profiles.insert(profile, {make, model, {}});
    std::vector<CameraProfileRecord>& records = profile->records;
    const auto place = std::ranges::lower_bound(records, record.temperature, {},
                                                &CameraProfileRecord::temperature);
    if (place != records.end() && place->temperature == record.temperature) {
        *place = record;
    } else {
        records.insert(place, record);
    }
}

bool parseCameraProfile(std::string_view text, CameraProfiles& profiles) {
    profiles.clear();
    const std::vector<std::string_view> lines = SplitLines(text);
    size_t next = 0;
    const auto take = [&](const std::string& name, size_t count) {
        return next < lines.size() ? ReadNumbers(lines[next++], name, count)
                                   : std::vector<double>();
    };
    while (next < lines.size()) {
        const std::string make(lines[next++]);
        if (make.size() > kLongestName || next == lines.size()) return false;
        const std::string model(lines[next++]);
        if (model.size() > kLongestName) return false;

        CameraProfileRecord record;
        const std::vector<double> white = take("WB", 4);
        if (white.empty()) return false;
        record.temperature = white[0];
        record.green = white[1];
        record.red = white[2];
        record.blue = white[3];
        if (next < lines.size() && lines[next].starts_with(StepName(0))) {
            for (size_t step = 0; step < kNeutralSteps; ++step) {
                const std::vector<double> levels = take(StepName(step), 3);
                if (levels.empty()) return false;
                for (size_t c = 0; c < 3; ++c) {
                    record.neutral[3 * step + c] =
                        static_cast<uint16_t>(std::clamp(levels[c], 0.0, 65535.0));
                }
            }
        }
        for (size_t row = 0; row < 3; ++row) {
            const std::vector<double> values = take(RowName(row), 3);
            if (values.empty()) return false;
            std::ranges::copy(values, record.matrix.begin() + 3 * row);
        }
        AddCameraProfileRecord(profiles, make, model, record);
    }
    return true;
}

bool LoadCameraProfiles() {
    gProfiles.clear();
    if (const std::optional<std::string> folder = GetProductDataFolder()) {
        const std::string path = *folder + "CameraRawProfile.txt";
        if (const std::optional<std::string> text = ReadTextFile(path)) {
            if (parseCameraProfile(*text, gProfiles)) return true;
            GetErrorLog().WriteErrorLog("LoadCameraProfiles: a line doesn't fit in " + path);
        }
    }
    if (LoadCameraProfileFolder(gProfiles, ProfileFolder::kNew) ||
        LoadCameraProfileFolder(gProfiles, ProfileFolder::kOld)) {
        return true;
    }
    gProfiles.clear();
    return false;
}

std::vector<CameraProfileRecord> FindCameraRecords(const RawFileIdentity& camera) {
    const auto isCamera = [&](const CameraProfile& profile) {
        return profile.make == camera.raw.make && profile.model == camera.raw.model;
    };
    const auto listed = std::ranges::find_if(gProfiles, isCamera);
    if (listed != gProfiles.end() && IsUsable(listed->records)) return listed->records;
    std::vector<CameraProfileRecord> made = MakeRecords(camera);
    return IsUsable(made) ? made : std::vector<CameraProfileRecord>();
}

bool writeCameraProfile(const RawInfo& camera, const std::string& pictureName,
                        const CameraProfileRecord& record) {
    const std::optional<std::string> folder = GetProductDataFolder();
    if (!folder) return false;
    const std::string path = *folder + "xCameraRawRGB.txt";
    const auto number = [](double value, int decimals) {
        const std::string text = FormatDecimal(value, decimals);
        return " " + std::string(text.size() < 12 ? 12 - text.size() : 0, ' ') + text;
    };
    const std::optional<std::string> before = ReadTextFile(path);
    if (!before && !IsMissing(path)) return false;  // others' calibrations stand there
    std::string text = before.value_or("");
    text += "\n# " + pictureName + "\n" + camera.make + "\n" + camera.model + "\nWB";
    text += number(record.temperature, 1) + number(record.green, 8) + number(record.red, 8) +
            number(record.blue, 8) + "\n";
    const bool hasNeutral = record.neutral != NeutralLevels{};
    for (size_t step = 0; hasNeutral && step < kNeutralSteps; ++step) {
        text += StepName(step);
        for (size_t c = 0; c < 3; ++c) text += number(record.neutral[3 * step + c], 0);
        text += "\n";
    }
    for (size_t row = 0; row < 3; ++row) {
        text += RowName(row);
        for (size_t c = 0; c < 3; ++c) text += number(record.matrix[3 * row + c], 8);
        text += "\n";
    }
    return SaveFileAtomically(path, text);
}

std::optional<ColorCheckerPatches> ParseColorCheckerText(std::string_view text) {
    ColorCheckerPatches patches{};
    const std::vector<std::string_view> lines = SplitLines(text);
    if (lines.size() != patches.size()) return std::nullopt;
    for (size_t i = 0; i < lines.size(); ++i) {
        const std::vector<double> xyz = ReadNumbers(lines[i], "", 3);
        if (xyz.empty()) return std::nullopt;
        std::ranges::copy(xyz, patches[i].begin());
    }
    return patches;
}

std::optional<ColorCheckerPatches> ReadColorCheckerFile() {
    const std::string name = "ColorCheckerXYZ.txt";
    const std::optional<std::string> folder = GetProductDataFolder();
    std::optional<std::string> text = folder ? ReadTextFile(*folder + name) : std::nullopt;
    if (!text) text = ReadTextFile(ResourceFolder() + "/raw/" + name);
    return text ? ParseColorCheckerText(*text) : std::nullopt;
}

}  // namespace qm
