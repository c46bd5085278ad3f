/*
 * Looks up tags in a TIFF structure and prepares values for callers that need more than raw bytes.
 * Opening reads the main directory once and keeps it; the Exif and GPS directories are found
 * through pointer tags in it and read anew for each request. Most lookups end in `Read`, which
 * treats an empty value like a missing tag. The free functions at the end work on top of this:
 * they build an orientation entry, take out the maker note and check gamma and resolution for
 * plausible values.
 */
#include "engine/formats/tiff_tags.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/print_im.h"
#include "platform/base/files.h"

namespace qm {

std::optional<TiffTags> TiffTags::Open(std::shared_ptr<const ByteSource> source, int64_t base) {
    std::optional<TiffFile> file = TiffFile::Open(std::move(source), base);
    if (!file) return std::nullopt;
    // Without a readable first directory there is no object at all, so the other methods can rely
    // on `m_main`.
    std::optional<Ifd> ifd = file->ReadIfd(file->FirstIfd());
    if (!ifd) return std::nullopt;
    return TiffTags(std::move(*file), std::move(*ifd));
}

std::optional<TagValue> TiffTags::Read(const Ifd& ifd, uint16_t tag) const {
    const IfdEntry* entry = ifd.Find(tag);
    if (!entry) return std::nullopt;
    TagValue value{entry->type, m_file.ReadEntryValue(*entry)};
    if (value.data.empty()) return std::nullopt;
    return value;
}

std::optional<Ifd> TiffTags::SubIfd(uint16_t pointerTag) const {
    const auto position = m_file.ReadNumber(m_main, pointerTag);
    return position ? m_file.ReadIfd(*position) : std::nullopt;
}

// Two ways of addressing share the parameters: a directory pointer with a tag inside that
// directory, or a tag of the main directory in `ifd` with `tag` 0. Any other pair finds nothing.
std::optional<TagValue> TiffTags::GetTag(uint16_t ifd, uint16_t tag) const {
    if (ifd == kTagExifIfd || ifd == kTagGpsIfd) {
        const std::optional<Ifd> sub = SubIfd(ifd);
        return sub ? Read(*sub, tag) : std::nullopt;
    }
    return tag == 0 ? Read(m_main, ifd) : std::nullopt;
}

void TiffTags::GetTags(std::span<ImageTagRequest> requests) const {
    // Read once for the whole batch, where `GetTag` would read the directory again for each tag.
    const std::optional<Ifd> exif = SubIfd(kTagExifIfd);
    const std::optional<Ifd> gps = SubIfd(kTagGpsIfd);
    for (ImageTagRequest& request : requests) {
        std::optional<TagValue> value;
        if (request.group == kTagExifIfd) {
            if (exif) value = Read(*exif, request.tag);
            // Some cameras keep Exif tags in the main directory.
            if (!value) value = Read(m_main, request.tag);
        } else if (request.group == kTagGpsIfd) {
            if (gps) value = Read(*gps, request.tag);
        } else if (request.tag == 0) {
            value = Read(m_main, request.group);
        }
        // A request whose tag isn't found keeps the value it came with.
        if (value) request.value = std::move(*value);
    }
    // Has to come last, as it looks for its block among the values just filled in.
    ParsePrintImTags(requests);
}

// The block stands in a tag of its own or somewhere in the maker note; who wants its values asks
// for these tags too.
void TiffTags::ParsePrintImTags(std::span<ImageTagRequest> requests) const {
    const auto valueOf = [&](uint16_t group, uint16_t tag) -> std::vector<uint8_t>* {
        const auto found = std::find_if(requests.begin(), requests.end(), [=](const auto& request) {
            return request.group == group && request.tag == tag;
        });
        return found == requests.end() || found->value.data.empty() ? nullptr : &found->value.data;
    };
    if (std::vector<uint8_t>* block = valueOf(kTagPrintIm, 0)) {
        // The bytes are taken out first, because `ParsePrintIm` gets the same requests that own
        // them. Clearing makes sure that the raw block is not handed on as a result.
        const std::vector<uint8_t> bytes = std::move(*block);
        block->clear();
        ParsePrintIm(requests, bytes, m_file.Order(), m_file.Source(), m_file.Base());
    } else if (const std::vector<uint8_t>* note = valueOf(kTagExifIfd, kTagMakerNote)) {
        constexpr std::string_view kName = "PrintIM";
        // The block is passed on from its name up to the end of the note, as its length isn't
        // known here. The note itself stays in its request.
        const auto start = std::search(note->begin(), note->end(), kName.begin(), kName.end());
        if (start == note->end()) return;
        ParsePrintIm(requests, std::span(start, note->end()), m_file.Order(), m_file.Source(),
                     m_file.Base());
    }
}

std::vector<TiffEntry> TiffTags::GetIfdBlock(uint16_t pointerTag) const {
    std::vector<TiffEntry> entries;
    const std::optional<Ifd> ifd = SubIfd(pointerTag);
    if (!ifd) return entries;
    // Keeps a damaged directory, whose entries all point to the same large area, from filling the
    // memory. In a file of 1000 bytes, a second value of 600 is skipped, as only 400 are left.
    int64_t bytesLeft = m_file.Source().Size();  // values of sound files don't overlap
    for (const IfdEntry& entry : ifd->entries) {
        if (entry.tag == kTagInteroperabilityIfd || entry.ByteSize() > bytesLeft) continue;
        std::vector<uint8_t> data = m_file.ReadEntryValue(entry);
        bytesLeft -= static_cast<int64_t>(data.size());
        // Unlike in `Read`, an entry with an empty value is kept.
        entries.push_back({entry.tag, entry.type, entry.count, std::move(data)});
    }
    return entries;
}

std::optional<ImageResource> TiffTags::GetImageResource(int id) const {
    const std::optional<TagValue> block = Read(m_main, kTagImageResources);
    return block ? FindImageResource(block->data, id) : std::nullopt;
}

DescriptionBlocks TiffTags::GetDescriptionBlocks() const {
    // A missing tag gives an empty block, so the three always keep their places.
    const auto bytes = [this](uint16_t tag) {
        std::optional<TagValue> value = Read(m_main, tag);
        return value ? std::move(value->data) : std::vector<uint8_t>{};
    };
    return {bytes(kTagImageDescription), bytes(kTagIptc), bytes(kTagImageResources)};
}

// A complete directory entry of 12 bytes: tag, type, count and value, where 1 means upright. The
// value is a short in the first half of a field of 4 bytes, in either byte order. Written as one
// 32 bit number, it would read as 0 in big-endian files.
std::vector<uint8_t> MakeUprightEntry(std::endian order) {
    std::vector<uint8_t> bytes;
    AppendField(bytes, uint16_t{kTagOrientation}, order);
    AppendField(bytes, uint16_t{kTiffShort}, order);
    AppendField(bytes, uint32_t{1}, order);
    AppendField(bytes, uint16_t{1}, order);
    AppendField(bytes, uint16_t{0}, order);
    return bytes;
}

// Overwrites the entry where it stands, so nothing else in the file moves. `m_main` keeps the
// entry as it was read. False means that the tag is missing or that the file couldn't be opened or
// written.
bool TiffTags::ResetOrientationTag(const std::string& path) const {
    const IfdEntry* entry = m_main.Find(kTagOrientation);
    if (!entry) return false;
    const std::vector<uint8_t> bytes = MakeUprightEntry(m_file.Order());
    const FileHandle file = OpenFile(path, FileAccess::ReadWrite);
    return file &&
           WriteFileBytesAt(file, bytes.data(), bytes.size(), m_file.Base() + entry->position);
}

TiffDirectory ReadOwnNote(const TiffTags& tags) {
    TiffDirectory directory;
    if (const std::optional<TagValue> note = tags.GetTag(kTagExifIfd, kTagMakerNote)) {
        directory.SetTag(kTagMakerNote, kTiffUndefined, static_cast<uint32_t>(note->data.size()),
                         note->data);
    }
    return directory;
}

double GetNotedGamma(const TiffDirectory& note) {
    const double gamma = note.GetMakerNoteValue(kNoteGamma);
    // Both limits are excluded, and 0 stands for no usable gamma.
    return gamma > 0.5 && gamma < 5 ? gamma : 0;
}

std::optional<uint32_t> ReadTiffResolution(const TiffTags& tags, uint16_t tag) {
    const std::optional<TagValue> value = tags.GetTag(tag);
    if (!value || value->type != kTiffRational) return std::nullopt;
    // Values that are too short read as 0 and are turned away below, before anything is divided.
    double numerator = ReadField<uint32_t>(value->data, 0).value_or(0);
    const auto denominator = ReadField<uint32_t>(value->data, 4).value_or(0);
    if (numerator == 0 || denominator == 0) return std::nullopt;
    constexpr uint32_t kNoUnit = 1, kCentimetre = 3;
    constexpr double kCentimetresPerInch = 2.54;
    const auto unit = tags.File().ReadNumber(tags.MainIfd(), kTagResolutionUnit);
    // "1 without a unit" stands for square pixels of unknown size.
    if (unit == kNoUnit && numerator == denominator) return std::nullopt;
    // Converts to pixels per inch: 11811 / 100 per centimetre becomes 30000 / 100 and so 300. Any
    // other unit, or none, is taken as inches.
    if (unit == kCentimetre) numerator = std::round(numerator * kCentimetresPerInch);
    const double resolution = std::round(numerator / denominator);
    if (resolution < 1 || resolution > UINT16_MAX) return std::nullopt;
    return static_cast<uint32_t>(resolution);
}

}  // namespace qm
