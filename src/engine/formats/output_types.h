// The kinds of files that the program writes, and which of them a frame can be written as. The save
// dialog offers them, jobs and preferences store their numbers.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/frames/frame_settings.h"
#include "engine/settings/general_settings.h"

namespace qm {

enum class OutputType { Tiff = 0, Dcs = 1, Epsf = 2, Jpeg = 3, Jpeg2000 = 4, Pdf = 5 };

// Which writer makes the file.
enum class WriterKind { Tiff = 1, Eps = 2, Jpeg = 3, Raw = 4, Pdf = 6 };

// What differs between the types. A new one is a line in the table of the source, and perhaps a
// writer.
struct OutputTypeInfo {
    OutputType type;
    std::string_view name;  // in a job's window
    WriterKind writer;
    // Texts of the save dialog, such as "TIFF" and "*.tif". 0: files of this type come from other
    // programs of the family, and we don't write them.
    int description;
    int pattern;
    int batchText;  // while a batch is written
    bool (*fits)(const FrameSettings& frame, const GeneralSettings& settings);
    int obstacle;                              // the text that says why a frame doesn't fit
    std::vector<std::string_view> extensions;  // by which the type is known

    bool IsWritten() const { return description != 0; }
};
const OutputTypeInfo& GetOutputTypeInfo(OutputType type);
// From the number that files have; nothing when no type has it.
std::optional<OutputType> FindOutputType(int32_t number);

// 0 when the frame can be written in this type, else the number of the text that says why not.
int CheckOutputTypeForFrame(OutputType type, const FrameSettings& frame,
                            const GeneralSettings& settings);

using FrameReferences = std::span<const FrameSettings* const>;

struct OutputTypeEntry {
    OutputType type;
    std::string description;  // "TIFF (*.tif)"
    std::string pattern;      // "*.tif"
};
// The list for a save dialog. With `only` it has at most that type. `offerAll` adds the types that
// the frames don't allow.
std::vector<OutputTypeEntry> BuildOutputTypeFilter(bool offerAll, std::optional<OutputType> only,
                                                   const FrameSettings& current,
                                                   FrameReferences frames,
                                                   const GeneralSettings& settings);

// Nothing when no type has this extension (with its "."). EPS files count as TIFF here.
std::optional<OutputType> ExtensionToOutputType(std::string_view extension);

}  // namespace qm
