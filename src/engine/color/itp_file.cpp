/*
 * Turns a calibration file into three curves for greys and two colour grids, and keeps the last
 * result. `GetDeviceCalibration` finds the file, calls `ReadItpFile` when path, file mark or slope
 * limit differ from the last time, and passes the new curves to `SetGreyCalibration`. `ItpReader`
 * goes through the bytes once in the order of the file, so its reads and skips can't change
 * places. Version 1 gives curves and an identity grid; version 2 brings a grid of its own and may
 * replace the curves. A failed check gives null instead of a half-filled calibration.
 */
#include "engine/color/itp_file.h"

#include <algorithm>
#include <optional>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kGreys = 22;  // from light to dark
constexpr int kRows = 13;   // of patches, the last one grey
constexpr int kCorrectionCount = 72;
constexpr int kGreyCount = kGreys * 4;
constexpr int kPatchCount = 1584;
constexpr size_t kRecordSize = 28;
// Fixed point with 30 bits after the point: 1 << 30 is 1.0, 1 << 29 is 0.5.
constexpr double kFraction = 1 << 30;

// How many of the darkest greys `AddPoints` leaves out: it looks at 19 of the 22, or at 16 with
// the limit.
constexpr int IgnoredGreys(bool limitsSlope) { return limitsSlope ? 6 : 3; }

class ItpReader {
 public:
    // The first byte sets the byte order before a number is read. The test of the size comes
    // first, so that an empty file isn't indexed.
    ItpReader(std::span<const uint8_t> bytes, bool limitsSlope)
        : m_ignoredGreys(IgnoredGreys(limitsSlope)),
          m_reader(bytes,
                   bytes.size() > 1 && bytes[0] == 'M' ? std::endian::big : std::endian::little) {}

    bool Read(DeviceCalibration& calibration) {
        const auto mark = m_reader.ReadBytes(2);
        const bool isMarked =
            mark.size() == 2 && mark[0] == mark[1] && (mark[0] == 'M' || mark[0] == 'I');
        const auto version = m_reader.Read<int16_t>();
        // `&&` reads the counts in file order and stops at the first that differs. The arrays and
        // skips below rely on these exact counts.
        const bool isKnown = isMarked && (version == 1 || version == 2) &&
                             m_reader.Read<int32_t>() == kCorrectionCount &&
                             m_reader.Read<int32_t>() == kGreyCount &&
                             m_reader.Read<int32_t>() == kPatchCount;
        if (!isKnown) return false;
        m_reader.Skip(kCorrectionCount * 2);
        // Red, green and blue that must become neutral, and how light that is.
        std::array<int16_t, kGreyCount> greys;
        for (int16_t& value : greys) value = m_reader.Read<int16_t>();
        m_reader.Skip(kPatchCount * 2);
        for (size_t channel = 0; channel < 3; ++channel) {
            // Four values make a grey. From 100, 110, 105, 108 red gets the point 100 / 255 to 108
            // / 255, and green 110 / 255 to the same 108 / 255.
            AddPoints(calibration.greys[channel], [&](size_t grey) {
                return GreyCalibrationPoint{greys[grey * 4 + channel] / 255.0,
                                            greys[grey * 4 + 3] / 255.0};
            });
        }
        auto grid = MakeIdentityGrid<double>();
        if (version == 2 && !ReadMeasurement(calibration, grid)) return false;
        // The reads aren't checked one by one; this test covers them before grids are made.
        if (m_reader.Failed()) return false;
        calibration.grid8 = std::make_shared<ColorGrid8>(ConvertColorGrid<uint8_t>(grid));
        calibration.grid16 = std::make_shared<ColorGrid16>(ConvertColorGrid<uint16_t>(grid));
        return true;
    }

 private:
    // `find` answers the point of a grey; those that are none, and the darkest ones, are left out.
    template <class Find>
    void AddPoints(std::vector<GreyCalibrationPoint>& points, const Find& find) const {
        // The loop goes from dark to light, so inputs rise. One that isn't more than this step
        // above the last is dropped: of 10, 10 and 12 (/ 255) the second 10 goes. An input of 1
        // goes too, because the end point has it.
        constexpr double kLeastStep = 0.1 / 255;
        points = {{0, 0}};
        for (int grey = kGreys - m_ignoredGreys; grey-- > 0;) {
            const std::optional<GreyCalibrationPoint> point = find(static_cast<size_t>(grey));
            if (point && point->input > points.back().input + kLeastStep && point->input < 1)
                points.push_back(*point);
        }
        points.push_back({1, 1});
    }

    bool ReadMeasurement(DeviceCalibration& calibration, ColorGridDouble& grid) {
        for (const int expected : {3, 3, kRows, kGreys}) {
            if (m_reader.Read<uint16_t>() != expected) return false;
        }
        m_reader.Skip(1);  // whether it was calibrated
        const bool isMeasured = m_reader.Read<uint8_t>() != 0;
        m_reader.Skip(1);
        const bool hasLab = m_reader.Read<uint8_t>() != 0;
        // Each row overwrites the flags of the row before, so those of the last one, the greys,
        // remain. `readMeans` keeps the last row in the same way.
        std::array<bool, kGreys> isPresent{};
        for (int row = 0; row < kRows; ++row) {
            for (bool& present : isPresent) {
                present = m_reader.Read<uint8_t>() != 0;
                m_reader.Skip(kRecordSize - 1);
            }
        }
        const auto readMeans = [&](std::array<std::array<double, 3>, kGreys>& greys) {
            for (int row = 0; row < kRows; ++row) {
                for (auto& color : greys) {
                    for (double& value : color) value = m_reader.Read<int32_t>() / kFraction;
                }
            }
        };
        std::array<std::array<double, 3>, kGreys> measured;
        std::array<std::array<double, 3>, kGreys> straight;
        readMeans(measured);
        readMeans(straight);
        // Samples are taken over node by node, so a grid of another size can't be used.
        if (m_reader.Read<uint16_t>() != 3 || m_reader.Read<uint16_t>() != kGridNodes) return false;
        for (size_t i = 0; i < size_t{kGridColors} * 3; ++i)
            grid.samples[i] = std::clamp(m_reader.Read<int32_t>() / kFraction, 0.0, 1.0);
        constexpr size_t kEnd = 2 * kRecordSize + 24;  // further greys
        m_reader.Skip(kEnd);
        // Unless both flags are set, the curves that `Read` made before stay.
        for (size_t channel = 0; isMeasured && hasLab && channel < 3; ++channel) {
            AddPoints(
                calibration.greys[channel],
                [&](size_t grey) -> std::optional<GreyCalibrationPoint> {
                    if (!isPresent[grey]) return std::nullopt;
                    return GreyCalibrationPoint{measured[grey][channel], straight[grey][channel]};
                });
        }
        return true;
    }

    int m_ignoredGreys;
    FieldReader m_reader;
};

}  // namespace

std::shared_ptr<const DeviceCalibration> ReadItpFile(const std::string& path, bool limitsSlope) {
    constexpr int64_t kLargestFile = 16 << 20;
    const auto bytes = ReadWholeFile(path, kLargestFile);
    auto calibration = std::make_shared<DeviceCalibration>();
    if (!bytes || !ItpReader(*bytes, limitsSlope).Read(*calibration)) return nullptr;
    return calibration;
}

std::shared_ptr<const DeviceCalibration> GetDeviceCalibration(const GeneralSettings& settings) {
    // Callers that still hold an older calibration keep it alive through their own pointer when
    // this one is replaced.
    static std::string lastPath;
    static FileMark lastFile;
    static bool lastLimit = false;
    static std::shared_ptr<const DeviceCalibration> calibration;
    const std::string name = LoadText(settings.cmsIndividualProfile);
    const auto folder = GetProductDataFolder();
    if (!folder || !IsPlainFileName(name)) return nullptr;
    // The name may have an extension of its own.
    std::string path = *folder + name + ".itp";
    // For the name "a.itp" this looks for "a.itp.itp" first and then for "a.itp".
    auto status = GetFileStatus(path);
    if (!status) {
        path = *folder + name;
        status = GetFileStatus(path);
    }
    if (!status || !status->isRegularFile) return nullptr;
    const bool limitsSlope = settings.specialLimitGammaslope != 0;
    if (path != lastPath || MarkOf(*status) != lastFile || limitsSlope != lastLimit) {
        calibration = ReadItpFile(path, limitsSlope);
        // If the file can't be used, empty curves replace those of the previous file.
        SetGreyCalibration(calibration ? calibration->greys
                                       : std::array<std::vector<GreyCalibrationPoint>, 3>());
        lastPath = calibration ? path : "";  // it may be read at the next try
        lastFile = MarkOf(*status);
        lastLimit = limitsSlope;
    }
    return calibration;
}

}  // namespace qm
