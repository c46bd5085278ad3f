/*
 * Turns a job into bytes and back. EncodeJob writes the version and then the block of
 * EncodeEntries: a header, and for each entry a length with its record behind it. DecodeJob reads
 * the version first, because it decides which header follows, how long the settings are and what
 * RepairSettings has to reset. DecodeEntries takes a block without a version and reads it as the
 * current one. One unreadable entry makes the whole job fail, while a thumbnail with impossible
 * sizes is merely left out.
 */
#include "engine/batch/jobs/job_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

constexpr int32_t kJobVersion = 7;
constexpr int32_t kFirstFullHeader = 5;  // older files have the short one
constexpr int32_t kFirstStoredOutput = 6;
constexpr int32_t kFirstColors = 4;
constexpr int32_t kFirstLongSettings = 3;
// Before version 3 the settings ended where the preferences begin now, after 6742 of the 7432
// bytes.
constexpr size_t kShortSettings = offsetof(JobEntrySettings, preferences);
constexpr size_t kKindArea = 1024;
constexpr size_t kPathField = 256;
constexpr size_t kFileField = 512;  // behind all that older versions read

// Written as it lies in memory, so fields can't move. The count stands last, right before the
// length of the first entry.
struct JobHeader {
    PString<64> source;
    PString<64> reserved64;
    std::array<char, 256> path{};
    int32_t type = 0;
    JobOutputOptions options;
    std::array<uint8_t, 228> reserved416{};
    int32_t count = 0;
};
static_assert(sizeof(JobHeader) == 648);

// Has none of the 260 bytes for type, options and reserve that the full header keeps between path
// and count.
struct ShortJobHeader {
    PString<64> source;
    PString<64> secondSource;
    std::array<char, 256> path{};
    int32_t count = 0;
};
static_assert(sizeof(ShortJobHeader) == 388);

// Of a version before there were output settings, and of none that we know.
bool IsKnownVersion(int32_t version) { return version >= 1 && version <= kJobVersion; }

void WriteEntryThumbnail(const JobThumbnail& thumbnail, std::vector<uint8_t>& record) {
    const int32_t width = thumbnail ? GetDibWidth(*thumbnail) : 0;
    const int32_t height = thumbnail ? GetDibHeight(*thumbnail) : 0;
    for (const int32_t side : {0, 0, width, height}) AppendField(record, side);
    // At 32 bits a pixel rows need no padding: 50 by 40 pixels make 8000 bytes.
    const int32_t bytes = width * height * 4;
    AppendField(record, bytes);
    if (thumbnail) {
        AppendBytes(record, {GetDibBits(*thumbnail), static_cast<size_t>(bytes)});
    } else {
        // ReadThumbnail gives up at the zero sides and doesn't read this field. That does no harm,
        // since the record's length leads to the next entry.
        AppendField(record, int32_t{0});
    }
}

std::vector<uint8_t> MakeKindArea(const JobEntry& entry) {
    std::vector<uint8_t> area;
    if (entry.HasFile()) {
        // Leaves room for the zero, without which ReadKindArea refuses the path. At the longest,
        // path, zero, length byte, 80 bytes of development settings and flag take 338 bytes, so
        // they end before the file field at 512.
        const std::string path = entry.path.substr(0, kPathField - 1);
        area.assign(path.begin(), path.end());
        area.push_back(0);
        area.push_back(sizeof(entry.develop));
        AppendBytes(area, RecordBytes(entry.develop));
        area.push_back(entry.usesCameraDefaults);
    } else if (entry.kind != JobEntryKind::kOpenPicture) {
        AppendField(area, entry.imageNumber);
    }
    // Fills up with zeros, so that the flag lies at 512 and the name begins at 513, whatever the
    // kind has put in front.
    area.resize(kFileField);
    area.push_back(entry.hasFormerName);
    area.insert(area.end(), entry.file.begin(), entry.file.end());
    area.resize(kKindArea);
    return area;
}

void WriteJobEntry(const JobEntry& entry, std::vector<uint8_t>& bytes) {
    std::vector<uint8_t> record;
    AppendField(record, entry.kind);
    AppendBytes(record, RecordBytes(entry.settings));
    AppendBytes(record, MakeKindArea(entry));
    WriteEntryThumbnail(entry.thumbnail, record);
    // The record is built apart because its length goes before it. The length doesn't count its
    // own four bytes; without a thumbnail it is 4 + 7432 + 1024 + 24 = 8484.
    AppendField(bytes, static_cast<int32_t>(record.size()));
    AppendBytes(bytes, record);
}

// Needs the kind in `entry` already, since that decides how the front is read, and an area of full
// length, which the caller has checked.
bool ReadKindArea(std::span<const uint8_t> area, JobEntry& entry) {
    entry.hasFormerName = area[kFileField] != 0;
    const auto name = area.subspan(kFileField + 1);
    entry.file.assign(name.begin(), std::ranges::find(name, uint8_t{0}));
    // The entry stays valid without the name, and then counts as one that has no file.
    if (!IsPlainFileName(entry.file)) entry.file.clear();
    if (!entry.HasFile()) {
        entry.imageNumber = ReadField<uint16_t>(area, 0).value_or(0);
        return true;
    }
    const auto end = std::ranges::find(area.first(kPathField), uint8_t{0});
    entry.path.assign(area.begin(), end);
    // A picture file needs a path, and its zero must lie within the first 256 bytes; otherwise the
    // entry is refused.
    if (entry.path.empty() || end == area.begin() + kPathField) return false;
    FieldReader reader(area.subspan(entry.path.size() + 1));
    // The length byte says where the flag behind these settings is, even if their size is not the
    // present one.
    const std::span<const uint8_t> develop = reader.ReadBytes(reader.Read<uint8_t>());
    RecordFromBytes(develop, entry.develop);
    entry.usesCameraDefaults = reader.Read<uint8_t>();
    return !reader.Failed();
}

// A damaged one is made again.
JobThumbnail ReadThumbnail(FieldReader& reader) {
    std::array<int32_t, 4> rect{};
    for (int32_t& side : rect) side = reader.Read<int32_t>();
    const auto bytes = reader.Read<int32_t>();
    const auto isSide = [](int32_t side) { return side >= 1 && side <= kJobThumbnailSide; };
    // Checked before anything is allocated: with sides from 1 to 50, there are at most 10000 bytes
    // of pixels. An entry written without a thumbnail ends here too.
    if (rect[0] != 0 || rect[1] != 0 || !isSide(rect[2]) || !isSide(rect[3]) ||
        bytes != rect[2] * rect[3] * 4) {
        return nullptr;
    }
    const std::span<const uint8_t> pixels = reader.ReadBytes(static_cast<size_t>(bytes));
    PackedDib dib = CreateDib({rect[2], rect[3]});
    if (pixels.empty() || !dib) return nullptr;
    std::ranges::copy(pixels, GetDibBits(dib));
    return std::make_shared<PackedDib>(std::move(dib));
}

// Sets what the file's version didn't store, or stored with another meaning, and then brings
// rotation and status into their ranges for all versions.
void RepairSettings(JobEntrySettings& settings, int32_t version, const JobColorSettings& colors) {
    FrameSettings& frame = settings.frame;
    // Without a fine rotation the three rectangles are one, whatever the file says about the other
    // two.
    if (frame.fineRotation == 0) frame.unrotatedRect = frame.rotationBaseRect = frame.frameRect;
    if (version < 2) settings.mirrorH = settings.mirrorV = 0, settings.rotation = 0;
    if (version < kFirstColors) settings.colors = colors;
    if (version < kJobVersion) {
        settings.fileNumber = settings.extras.namesake = 0;
        settings.filmStripOffset = {};
        settings.frameDetection = JobEntrySettings().frameDetection;
    }
    // Leaves 0 to 3, also for negative values: 5 becomes 1, and -1 becomes 3.
    settings.rotation &= 3;
    // Nothing runs when a file is read.
    const auto status = static_cast<int32_t>(settings.status);
    if (status < 0 || status > 3 || settings.status == JobStatus::kRunning)
        settings.status = JobStatus::kWaiting;
}

std::optional<JobEntry> ReadJobEntry(std::span<const uint8_t> record, int32_t version,
                                     const JobColorSettings& colors) {
    FieldReader reader(record);
    JobEntry entry;
    const auto kind = reader.Read<int32_t>();
    if (kind < 1 || kind > 5) return std::nullopt;
    entry.kind = static_cast<JobEntryKind>(kind);
    const std::span<const uint8_t> settings =
        reader.ReadBytes(version < kFirstLongSettings ? kShortSettings : sizeof(JobEntrySettings));
    const std::span<const uint8_t> area = reader.ReadBytes(kKindArea);
    // Must come before the copy and before ReadKindArea, which index into these spans without
    // asking for their length.
    if (reader.Failed()) return std::nullopt;
    // From a short record only the front is overwritten, and the preferences keep the defaults of
    // a new entry.
    std::memcpy(static_cast<void*>(&entry.settings), settings.data(), settings.size());
    if (entry.Frame().version != kFrameSettingsVersion || !ReadKindArea(area, entry))
        return std::nullopt;
    RepairSettings(entry.settings, version, colors);
    entry.thumbnail = ReadThumbnail(reader);
    // Pixels that end too early fail the entry, unlike bad sizes, which only cost it the
    // thumbnail.
    if (reader.Failed()) return std::nullopt;
    return entry;
}

bool ReadJobEntries(FieldReader& reader, int32_t count, int32_t version,
                    const JobColorSettings& colors, std::vector<JobEntry>& entries) {
    for (int32_t i = 0; i < count; ++i) {
        const auto size = reader.Read<int32_t>();
        // As a size_t, a negative length would become a huge one.
        if (size < 0) return false;
        // Each entry reads from its own span, so it can't run into the next one, and bytes it
        // leaves unread are skipped.
        const std::span<const uint8_t> record = reader.ReadBytes(static_cast<size_t>(size));
        std::optional<JobEntry> entry;
        if (!reader.Failed()) entry = ReadJobEntry(record, version, colors);
        if (!entry) return false;
        entries.push_back(std::move(*entry));
    }
    // A negative count skips the loop and is refused here; 0 is a valid empty job.
    return count >= 0;
}

// Older versions have noted none. Where numbers begin anew, those of the files were the places of
// their entries.
void NoteFileNumbers(StoredJob& job) {
    const bool isNew = std::ranges::any_of(job.entries, [](const JobEntry& entry) {
        return entry.settings.fileNumber > 0 || !entry.file.empty();
    });
    // One noted number or name shows that the job already keeps track, and then nothing is guessed
    // for the others.
    if (isNew || !job.output.options.resetPerBatch) return;
    uint16_t number = 1;  // one more than that of the first
    for (JobEntry& entry : job.entries) {
        // Counts entries that aren't done as well, because the place in the whole list is what
        // matters.
        ++number;
        if (entry.Status() == JobStatus::kDone) entry.settings.fileNumber = number;
    }
}

JobHeader MakeHeader(const StoredJob& job) {
    JobHeader header;
    header.source = job.source;
    StoreText(header.path, job.output.path);
    header.type = static_cast<int32_t>(job.output.type);
    header.options = job.output.options;
    header.count = static_cast<int32_t>(job.entries.size());
    return header;
}

// Paths of another system name no folder here, but are kept.
std::optional<StoredJob> TakeHeader(const JobHeader& header) {
    const std::optional<OutputType> type = FindOutputType(header.type);
    if (!type) return std::nullopt;
    return StoredJob{header.source.Text(), {LoadText(header.path), *type, header.options}, {}};
}

}  // namespace

FormatOptions GetJobFormat(const JobOutput& output, const FormatOptions& others) {
    FormatOptions format = others;
    // Only what the type's stored options cover is replaced; the rest comes from `others`.
    format.Decode(output.type, output.options.format);
    return format;
}

void SetJobFormat(const FormatOptions& format, JobOutput& output) {
    // Options of a type that we can't write stay as they are.
    if (!GetOutputTypeInfo(output.type).IsWritten()) return;
    // Cleared first, so that nothing of the former options remains beside the new ones.
    output.options.format = {};
    format.Encode(output.type, output.options.format);
}

std::vector<uint8_t> EncodeEntries(const StoredJob& job) {
    std::vector<uint8_t> bytes;
    AppendBytes(bytes, RecordBytes(MakeHeader(job)));
    for (const JobEntry& entry : job.entries) WriteJobEntry(entry, bytes);
    return bytes;
}

std::vector<uint8_t> EncodeJob(const StoredJob& job) {
    std::vector<uint8_t> bytes;
    AppendField(bytes, kJobVersion);
    AppendBytes(bytes, EncodeEntries(job));
    return bytes;
}

std::optional<StoredJob> DecodeEntries(std::span<const uint8_t> block) {
    FieldReader reader(block);
    JobHeader header;
    if (!RecordFromBytes(reader.ReadBytes(sizeof(header)), header)) return std::nullopt;
    std::optional<StoredJob> job = TakeHeader(header);
    // The empty colours are never used, since RepairSettings takes them only for versions before
    // 4.
    if (!job || !ReadJobEntries(reader, header.count, kJobVersion, {}, job->entries))
        return std::nullopt;
    return job;
}

std::optional<StoredJob> DecodeJob(std::span<const uint8_t> bytes, const JobDefaults& defaults) {
    FieldReader reader(bytes);
    const auto version = reader.Read<int32_t>();
    if (!IsKnownVersion(version)) return std::nullopt;
    JobHeader header;
    if (version >= kFirstFullHeader) {
        if (!RecordFromBytes(reader.ReadBytes(sizeof(header)), header)) return std::nullopt;
    } else {
        ShortJobHeader old;
        if (!RecordFromBytes(reader.ReadBytes(sizeof(old)), old)) return std::nullopt;
        header.source = old.source.Text();
        header.path = old.path;
        header.count = old.count;
    }
    if (version == kFirstFullHeader) {
        header.type = static_cast<int32_t>(defaults.output.type);
        header.options = defaults.output.options;
    }
    static_assert(kFirstStoredOutput == kFirstFullHeader + 1);
    std::optional<StoredJob> job = TakeHeader(header);
    if (!job || !ReadJobEntries(reader, header.count, version, defaults.colors, job->entries))
        return std::nullopt;
    // Has to wait until all entries are read, as a single one with a number or name rules it out.
    NoteFileNumbers(*job);
    return job;
}

std::optional<std::string> ReadJobSource(std::span<const uint8_t> beginning) {
    const auto version = ReadField<int32_t>(beginning, 0);
    if (!version || !IsKnownVersion(*version)) return std::nullopt;
    const size_t size = *version >= kFirstFullHeader ? sizeof(JobHeader) : sizeof(ShortJobHeader);
    // Both begin with the name.
    PString<64> source;
    // Asks for the whole header, though only its first 64 bytes are read: 652 bytes with the
    // version, or 392 in older files. A shorter beginning isn't taken for a job.
    if (beginning.size() < sizeof(int32_t) + size ||
        !RecordFromBytes(beginning.subspan(sizeof(int32_t), sizeof(source)), source)) {
        return std::nullopt;
    }
    return source.Text();
}

}  // namespace qm
