// The bytes in which jobs are stored, and in which entries travel through the clipboard. Both may
// come from elsewhere or be damaged, so everything is checked before it is used.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/bytes/pstring.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/jobs/job_entry.h"
#include "engine/formats/format_options.h"
#include "engine/formats/output_types.h"

namespace qm {

// How the files of a job are named and written. Stored as it is.
struct JobOutputOptions : BatchNaming {
    std::array<uint8_t, 20> format{};  // the options of the type, zeros behind them
    bool operator==(const JobOutputOptions&) const = default;
};
static_assert(sizeof(JobOutputOptions) == 28);

struct JobOutput {
    std::string path;  // a folder, or a folder and the name or template of the files
    OutputType type = OutputType::Tiff;
    JobOutputOptions options;
    bool operator==(const JobOutput&) const = default;
};
// The file has room for no more.
constexpr size_t kLongestJobPath = 255;

// What the writer of the job's type needs; the other types keep what `others` holds.
FormatOptions GetJobFormat(const JobOutput& output, const FormatOptions& others);
void SetJobFormat(const FormatOptions& format, JobOutput& output);

struct StoredJob {
    std::string source;  // the kind of image source that it was made for
    JobOutput output;
    std::vector<JobEntry> entries;
};

std::vector<uint8_t> EncodeJob(const StoredJob& job);
// Files of older versions lack the colour settings of entries, some also the output; they get
// these.
struct JobDefaults {
    JobColorSettings colors;
    JobOutput output;
};
// Nothing when a part of it can't be read.
std::optional<StoredJob> DecodeJob(std::span<const uint8_t> bytes, const JobDefaults& defaults);
// Only the name of the source; nothing for a file that isn't a job.
std::optional<std::string> ReadJobSource(std::span<const uint8_t> beginning);
constexpr size_t kJobBeginningSize = 4 + 648;

// The clipboard has the same records without a version.
std::vector<uint8_t> EncodeEntries(const StoredJob& job);
std::optional<StoredJob> DecodeEntries(std::span<const uint8_t> block);

}  // namespace qm
