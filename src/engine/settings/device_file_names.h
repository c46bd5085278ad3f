// Names of the stores and work files that belong to one image source: preview copies, zoom copies,
// files of the dust removal. Everyone who opens, cleans up or migrates such a file takes its name
// here and puts it into the folder that the file belongs to.
#pragma once

#include <string>

#include "engine/settings/original_kind.h"

namespace qm {

// The part of a name that keeps the kinds of originals apart, up to the opening bracket.
struct FileNameMode {
    OriginalKind kind;
    bool isNegative = false;          // a negative is being converted
    bool negativeFromSource = false;  // the source turns negatives itself
    bool calibrationKind = false;     // only for calibration profiles
};

std::string GetAppPrefFileName();
// `deviceName` is the display name of the source in use in all of these.
std::string GetDevicePrefFileName(const std::string& deviceName);
std::string GetPreviewTempFileName(const std::string& deviceName, const FileNameMode& mode);
std::string GetLargePreviewTempFileName(const std::string& deviceName, const FileNameMode& mode);
std::string GetZoomTempFileName(const std::string& deviceName, const FileNameMode& mode);
std::string GetSharpenTempFileName(const std::string& deviceName, const FileNameMode& mode,
                                   bool descreen);
std::string GetCalibrationProfileTempName(const FileNameMode& mode);
std::string GetDustTempFileName(const std::string& deviceName, bool infrared);

}  // namespace qm
