// The settings report: all preferences and all settings of frames as a text, for people who help
// others with the program. The Expert dialog saves it as a file, the support log takes it in.
#pragma once

#include <string>

namespace qm {

struct FrameSettings;

// Both append to the report, with this many blanks before each line.
void WriteOptionsReport(std::string& report, int indent);
// `number` counts the frames from 1.
void WriteSettingsReport(std::string& report, const FrameSettings& frame, int number, int indent);

// Preferences and all frames of the session into a file. False, and an old file as it was, when it
// can't be written.
bool WriteSettingsReportFile(const std::string& path);

}  // namespace qm
