#include "engine/settings/device_file_names.h"

#include <algorithm>
#include <string_view>

#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

constexpr size_t kLongestFileName = 255;

std::string ModePart(const FileNameMode& mode) {
    std::string part;
    if (mode.kind.furtherKindInUse)
        part = mode.kind.furtherKindNumber > 0 ? std::to_string(mode.kind.furtherKindNumber) : "O";
    else if (mode.calibrationKind)
        part = "K";
    else if (mode.kind.transparent)
        part = "T";
    if (mode.isNegative) part += mode.negativeFromSource ? "M" : "N";
    return part + " (";
}

// Names of images become part of the name: blanks at their end go, and so does what can't stand in
// a file name.
std::string Joined(std::string_view before, const std::string& deviceName,
                   std::string_view after = ")") {
    std::string device = deviceName.substr(0, deviceName.find_last_not_of(' ') + 1);
    std::ranges::replace_if(
        device, [](char c) { return c == '/' || (c >= 0 && c < ' ') || c == 127; }, '_');
    return std::string(before) + CutText(device, kLongestFileName - before.size() - after.size()) +
           std::string(after);
}

}  // namespace

std::string GetAppPrefFileName() { return "QMApp (TiffStudio).prf"; }

std::string GetDevicePrefFileName(const std::string& deviceName) {
    return Joined("QM (", deviceName, ").prf");
}

std::string GetPreviewTempFileName(const std::string& deviceName, const FileNameMode& mode) {
    return Joined("QMprev" + ModePart(mode), deviceName);
}

std::string GetLargePreviewTempFileName(const std::string& deviceName, const FileNameMode& mode) {
    return Joined("QMPrevL" + ModePart(mode), deviceName);
}

std::string GetZoomTempFileName(const std::string& deviceName, const FileNameMode& mode) {
    return Joined("QMzoom" + ModePart(mode), deviceName);
}

std::string GetSharpenTempFileName(const std::string& deviceName, const FileNameMode& mode,
                                   bool descreen) {
    return Joined((descreen ? "QMdscr" : "QMunsh") + ModePart(mode), deviceName);
}

std::string GetCalibrationProfileTempName(const FileNameMode& mode) {
    const bool reflective =
        !mode.kind.furtherKindInUse && !mode.kind.transparent && !mode.calibrationKind;
    return "QM_" + (reflective ? "R (" : ModePart(mode)) + "DCS)";
}

std::string GetDustTempFileName(const std::string& deviceName, bool infrared) {
    return Joined(infrared ? "QM_PLX_IR (" : "QM_PLX (", deviceName);
}

}  // namespace qm
