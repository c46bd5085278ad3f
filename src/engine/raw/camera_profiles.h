// Colour profiles of cameras: how one model sees grey and colours in the light of several
// temperatures. They are read at the start of a session and only looked up afterwards, from any
// thread. The raw development works with them; the calibration writes new ones.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math/matrix.h"
#include "engine/raw/identify.h"

namespace qm {

// Six greys, the brightest first, each as red, green and blue levels of the camera.
constexpr size_t kNeutralSteps = 6;
using NeutralLevels = std::array<uint16_t, 3 * kNeutralSteps>;

struct CameraProfileRecord {
    double temperature = 0;  // of the light, in kelvin
    // What makes a grey neutral, relative to green.
    double green = 1;
    double red = 0;
    double blue = 0;
    // From balanced camera colours to XYZ relative to the white, which is 1, 1, 1.
    Matrix3x3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
    NeutralLevels neutral{};  // zeros: the camera sees greys alike at all brightnesses
};

struct CameraProfile {
    std::string make, model;                   // as in `RawInfo`
    std::vector<CameraProfileRecord> records;  // by rising temperature
};
using CameraProfiles = std::vector<CameraProfile>;
extern const CameraProfiles& gCameraProfiles;
CameraProfiles& WritableCameraProfiles();

// A record of the same camera and temperature is replaced.
void AddCameraProfileRecord(CameraProfiles& profiles, const std::string& make,
                            const std::string& model, const CameraProfileRecord& record);

// The text form. False when a line doesn't fit; the blocks before it stay.
bool parseCameraProfile(std::string_view text, CameraProfiles& profiles);

// The binary form, one file for each camera. The newer one stands in another folder and says with
// each record whether there is one.
enum class ProfileFolder { kNew, kOld };
// False when there was at most one record.
bool ReadProfileFile(std::span<const uint8_t> file, ProfileFolder folder, CameraProfiles& profiles);
std::vector<uint8_t> WriteProfileFile(const CameraProfile& profile, ProfileFolder folder);
bool LoadCameraProfileFolder(CameraProfiles& profiles, ProfileFolder folder);
// False when a file couldn't be written.
bool ExportCameraProfiles(const CameraProfiles& profiles, ProfileFolder folder);

// From "CameraRawProfile.txt" in the user's data folder, else from the folders. True when one of
// them was there.
bool LoadCameraProfiles();

// The records by which the colours of this camera are developed: those of the list, else two made
// of the matrix that is known for it. Empty when it has no usable profile.
std::vector<CameraProfileRecord> FindCameraRecords(const RawFileIdentity& camera);
inline bool HasCameraProfile(const RawFileIdentity& camera) {
    return !FindCameraRecords(camera).empty();
}

// What a calibration has found, as a block that can be copied into "CameraRawProfile.txt". False
// when the file can't be written.
bool writeCameraProfile(const RawInfo& camera, const std::string& pictureName,
                        const CameraProfileRecord& record);

// The 24 patches of the colour checker, XYZ in percent, row by row; its last row are greys. A file
// in the user's data folder replaces the one that comes with the program. Nothing when it is
// damaged.
using ColorCheckerPatches = std::array<Vector3, 24>;
std::optional<ColorCheckerPatches> ReadColorCheckerFile();
std::optional<ColorCheckerPatches> ParseColorCheckerText(std::string_view text);

}  // namespace qm
