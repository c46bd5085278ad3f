// The reference file of a colour target: a text that says what colour each of its patches has. A
// calibration compares it with what a scanner or camera made of them.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace qm {

struct It8PatchRecord {
    bool isPresent = false;
    std::array<double, 3> xyz{};  // Y of white is 100
    std::array<double, 3> lab{};
};

struct It8ReferenceData {
    static constexpr int kRows = 12;  // A to L
    static constexpr int kColumns = 22;

    bool hasXyz = false;
    bool hasLab = false;
    bool isKodachrome = false;
    std::array<It8PatchRecord, kColumns + 2> grey;  // GS0 to GS23
    std::array<std::array<It8PatchRecord, kColumns>, kRows> patches;
};

// Nothing when the text says no colours. Targets for scanners must be complete; of camera targets
// only the patches that are named count.
std::optional<It8ReferenceData> ReadCgatsReference(std::string_view text, bool isCameraTarget);
std::optional<It8ReferenceData> ReadIt8ReferenceFile(const std::string& path, bool isCameraTarget);

// The name of the file that belongs to the code under a target; empty for codes that are none.
std::string GetReferenceFileName(std::string_view code);
// Where people put their reference files, and the place for the file of a code; both are made when
// they are missing. Empty when that fails.
std::string GetReferenceFolder();
std::string GetReferenceFolder(std::string_view code);

}  // namespace qm
