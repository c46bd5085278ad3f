// Camera profiles as binary files: one for each camera, in a folder for its maker. Its records are
// scrambled.
#include <algorithm>
#include <random>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/raw/camera_profiles.h"

namespace qm {
namespace {

constexpr size_t kNameSize = 64;
constexpr size_t kHeadSize = 4 + 2 * kNameSize;
constexpr size_t kFillerSize = 213;
constexpr size_t kNumbers = 13;  // temperature, green, red, blue, matrix
constexpr size_t kRecordSize = 2 * kFillerSize + 4 * kNumbers;
constexpr double kTemperatureUnit = 1000;
constexpr double kUnit = 1'000'000;
constexpr int64_t kLargestFile = 1 << 20;

// Files that people have depend on these numbers.
uint8_t ProfileFileMask(size_t position) {
    return static_cast<uint8_t>((position * 167 + 91) ^ (position >> 3));
}

void Scramble(std::span<uint8_t> block) {
    for (size_t i = 0; i < block.size(); ++i) block[i] ^= ProfileFileMask(i);
}

std::string ReadName(std::span<const uint8_t> field) {
    return {field.begin(), std::ranges::find(field, 0)};
}

CameraProfileRecord ReadRecord(std::span<const uint8_t> bytes, std::endian order, bool hasNeutral) {
    std::vector<uint8_t> numbers(bytes.begin() + kFillerSize,
                                 bytes.begin() + kFillerSize + 4 * kNumbers);
    Scramble(numbers);
    const auto number = [&](size_t index) {
        return static_cast<double>(*ReadField<int32_t>(numbers, 4 * index, order));
    };
    CameraProfileRecord record;
    record.temperature = number(0) / kTemperatureUnit;
    record.green = number(1) / kUnit;
    record.red = number(2) / kUnit;
    record.blue = number(3) / kUnit;
    for (size_t i = 0; i < record.matrix.size(); ++i) record.matrix[i] = number(4 + i) / kUnit;
    if (hasNeutral) {
        std::vector<uint8_t> levels(bytes.end() - kFillerSize, bytes.end());
        Scramble(levels);
        for (size_t i = 0; i < record.neutral.size(); ++i)
            record.neutral[i] = *ReadField<uint16_t>(levels, 2 * i, order);
    }
    return record;
}

std::optional<std::string> FindFolder(ProfileFolder folder) {
    if (folder == ProfileFolder::kNew) return CreateCameraRawFolder();
    return CreateFolderBelow(GetProductDataFolder(), "Camera");
}

// Names come from files, so they are no paths.
std::string MakeFileName(const std::string& name) {
    std::string result = ToUpperAscii(name);
    for (char& c : result) {
        if (c == '/' || static_cast<unsigned char>(c) < ' ' || c == 127) c = '_';
    }
    return IsPlainFileName(result) ? result : std::string();
}

std::string MakeModelFileName(std::string model) {
    constexpr std::string_view kStarred = "PENTAX *ist D";
    if (model.starts_with(kStarred)) model.erase(model.find('*'), 1);
    return MakeFileName(model);
}

}  // namespace

bool ReadProfileFile(std::span<const uint8_t> file, ProfileFolder folder,
                     CameraProfiles& profiles) {
    if (file.size() < kHeadSize || file[0] != file[1] || (file[0] != 'I' && file[0] != 'M'))
        return false;
    const std::endian order = file[0] == 'I' ? std::endian::little : std::endian::big;
    const uint16_t format = *ReadField<uint16_t>(file, 2, order);
    if (folder == ProfileFolder::kOld && format > 1) return false;
    const std::string make = ReadName(file.subspan(4, kNameSize));
    const std::string model = ReadName(file.subspan(4 + kNameSize, kNameSize));
    size_t count = 0;
    for (auto rest = file.subspan(kHeadSize); rest.size() >= kRecordSize;
         rest = rest.subspan(kRecordSize)) {
        if (folder == ProfileFolder::kNew && rest[0] != 0) break;
        AddCameraProfileRecord(profiles, make, model,
                               ReadRecord(rest.first(kRecordSize), order, format > 0));
        ++count;
    }
    return count > 1;
}

std::vector<uint8_t> WriteProfileFile(const CameraProfile& profile, ProfileFolder folder) {
    std::minstd_rand random;  // what fills the gaps says nothing
    std::vector<uint8_t> file;
    const auto fill = [&](size_t count) {
        for (; count > 0; --count) file.push_back(static_cast<uint8_t>(random() >> 8));
    };
    const auto appendName = [&](const std::string& name) {
        const size_t length = std::min(name.size(), kNameSize - 1);
        file.insert(file.end(), name.begin(), name.begin() + length);
        file.push_back(0);
        fill(kNameSize - 1 - length);
    };
    const bool hasNeutral = std::ranges::any_of(
        profile.records,
        [](const CameraProfileRecord& record) { return record.neutral != NeutralLevels{}; });
    file = {'I', 'I'};
    AppendField(file, static_cast<uint16_t>(hasNeutral));
    appendName(profile.make);
    appendName(profile.model);
    for (const CameraProfileRecord& record : profile.records) {
        const size_t start = file.size();
        fill(kFillerSize);
        if (folder == ProfileFolder::kNew) file[start] = 0;
        const auto append = [&](double value, double unit) {
            AppendField(file, static_cast<int32_t>(std::clamp(value * unit + 0.5, -2e9, 2e9)));
        };
        append(record.temperature, kTemperatureUnit);
        for (const double value : {record.green, record.red, record.blue}) append(value, kUnit);
        for (const double value : record.matrix) append(value, kUnit);
        Scramble(std::span(file).subspan(start + kFillerSize));
        const size_t levels = file.size();
        if (hasNeutral) {
            for (const uint16_t level : record.neutral) AppendField(file, level);
        }
        fill(levels + kFillerSize - file.size());
        if (hasNeutral) Scramble(std::span(file).subspan(levels));
    }
    return file;
}

bool LoadCameraProfileFolder(CameraProfiles& profiles, ProfileFolder kind) {
    profiles.clear();
    const std::optional<std::string> folder = FindFolder(kind);
    if (!folder) return false;
    bool hasFiles = false;
    for (const FolderEntry& maker : ListFolder(*folder)) {
        if (!maker.status.isFolder || maker.name.starts_with('.')) continue;
        for (const FolderEntry& entry : ListFolder(*folder + maker.name + "/")) {
            if (entry.status.isFolder) continue;
            hasFiles = true;
            const std::string path = *folder + maker.name + "/" + entry.name;
            const auto file = ReadWholeFile(path, kLargestFile);
            if (!file || !ReadProfileFile(*file, kind, profiles))
                GetErrorLog().WriteErrorLog("LoadCameraProfileFolder: no profile in " + path);
        }
    }
    return hasFiles;
}

bool ExportCameraProfiles(const CameraProfiles& profiles, ProfileFolder kind) {
    const std::optional<std::string> folder = FindFolder(kind);
    bool isDone = folder.has_value();
    for (const CameraProfile& profile : profiles) {
        const std::string make = MakeFileName(profile.make);
        const std::string model = MakeModelFileName(profile.model);
        if (!folder || make.empty() || model.empty()) continue;
        const std::optional<std::string> place = CreateFolderBelow(*folder, make);
        isDone =
            place && SaveFileAtomically(*place + model, WriteProfileFile(profile, kind)) && isDone;
    }
    return isDone;
}

}  // namespace qm
