// How a `TiffDirectory` becomes bytes and comes back from them.
#include <algorithm>
#include <set>

#include "base/byte_fields.h"
#include "formats/tiff_directory.h"

namespace qm {
namespace {

// Tag and type take 2 bytes each, count and value 4 each.
constexpr size_t kEntrySize = 12;
constexpr int kMaxDepth = 8;
constexpr int kMaxChain = 64;

// Size of the units whose bytes change places between the two byte orders.
size_t SwapUnit(uint16_t type) {
    // A rational is two numbers of 4 bytes. Reversing all 8 at once would also exchange numerator
    // and denominator.
    return type == kTiffRational || type == kTiffSRational ? 4 : TiffTypeSize(type);
}

// Swapping twice restores the data, so reading and writing share this. An incomplete unit at the
// end stays as it is.
void SwapValues(std::span<uint8_t> data, uint16_t type) {
    const size_t unit = SwapUnit(type);
    if (unit < 2) return;
    for (size_t i = 0; i + unit <= data.size(); i += unit)
        std::reverse(data.begin() + i, data.begin() + i + unit);
}

bool IsPointer(uint16_t tag) { return tag == kTagExifIfd || tag == kTagGpsIfd; }

// TIFF wants values to begin at even offsets.
void PadToEven(std::vector<uint8_t>& bytes) {
    if (bytes.size() % 2 != 0) bytes.push_back(0);
}

}  // namespace

// Answers from what the last WriteTiff recorded. The position is that of the whole entry, `base`
// included; its value field stands 8 bytes further.
std::optional<int64_t> TiffDirectory::GetTagPosition(uint16_t tag) const {
    for (const auto& [number, position] : m_positions) {
        if (number == tag) return position;
    }
    return std::nullopt;
}

// Appends one directory, followed by its values, to `out`. `base` has to be the position that the
// present end of `out` will have, because all offsets are computed from it before anything is
// appended. When no entry qualifies, it returns false and leaves `out` alone.
bool TiffDirectory::WriteIfd(std::vector<uint8_t>& out, IfdKind kind, int64_t base,
                             std::endian order) {
    std::vector<const TiffEntry*> entries;
    for (const TiffEntry& entry : m_entries) {
        if (KindOfTag(entry.tag) == kind && IsSelected(entry.tag) && entry.count != 0 &&
            !entry.data.empty() && TiffTypeSize(entry.type) != 0)
            entries.push_back(&entry);
    }
    if (entries.empty()) return false;

    std::vector<uint8_t> ifd;
    std::vector<uint8_t> values;
    // Values begin after the entry count, the entries and the field for the next directory. With
    // `base` 8 and 3 entries that is 8 + 2 + 36 + 4 = 50.
    const int64_t valueBase = base + 2 + static_cast<int64_t>(kEntrySize * entries.size()) + 4;
    AppendField(ifd, static_cast<uint16_t>(entries.size()), order);
    for (const TiffEntry* entry : entries) {
        m_positions.emplace_back(entry->tag, base + static_cast<int64_t>(ifd.size()));
        AppendField(ifd, entry->tag, order);
        AppendField(ifd, entry->type, order);
        const auto place = static_cast<uint32_t>(valueBase + static_cast<int64_t>(values.size()));
        if (IsPointer(entry->tag)) {
            const IfdKind child = entry->tag == kTagExifIfd ? IfdKind::kExif : IfdKind::kGps;
            // The child directory goes among the values of its parent, with `place` as its own
            // base, and brings its values along. It can turn out empty although WriteTiff added a
            // pointer, since only WriteIfd checks counts, data and types; then count and offset
            // are 0.
            const bool written = WriteIfd(values, child, place, order);
            AppendField(ifd, uint32_t{written}, order);
            AppendField(ifd, written ? place : 0, order);
            continue;
        }
        const uint32_t unit = TiffTypeSize(entry->type);
        // The count can't exceed what the data supports. For 2-byte units, a count of 10 and 5
        // bytes of data, it becomes 3, and the resize below adds a zero to make 6 bytes.
        const auto count = static_cast<uint32_t>(
            std::min<size_t>(entry->count, (entry->data.size() + unit - 1) / unit));
        std::vector<uint8_t> data = entry->data;
        data.resize(size_t{count} * unit);
        // Entries hold their values in little-endian order, whatever the file uses; ReadEntry
        // converts the other way.
        if (order == std::endian::big) SwapValues(data, entry->type);
        AppendField(ifd, count, order);
        // Up to 4 bytes stand in the entry itself, at its start and filled up with zeros. Longer
        // data goes to `values`, and the entry holds its place.
        if (data.size() > 4) {
            AppendField(ifd, place, order);
            AppendBytes(values, data);
            PadToEven(values);
        } else {
            data.resize(4);
            AppendBytes(ifd, data);
        }
    }
    if (kind == IfdKind::kMain)
        m_positions.emplace_back(kNextIfdField, base + static_cast<int64_t>(ifd.size()));
    AppendField(ifd, uint32_t{0}, order);
    // This order is what `valueBase` counted on.
    AppendBytes(out, ifd);
    AppendBytes(out, values);
    return true;
}

bool TiffDirectory::WriteTiff(std::vector<uint8_t>& out, int64_t base, std::endian order) {
    m_positions.clear();
    // Pointers from reading or from an earlier call are dropped, since the directories get new
    // places; this also lets WriteTiff run repeatedly on the same entries.
    std::erase_if(m_entries, [](const TiffEntry& entry) { return IsPointer(entry.tag); });
    const auto hasAny = [this](IfdKind kind) {
        return std::any_of(m_entries.begin(), m_entries.end(), [=, this](const TiffEntry& entry) {
            return KindOfTag(entry.tag) == kind && IsSelected(entry.tag);
        });
    };
    // Where the directories stand is known when they are written; until then one byte keeps the
    // pointers alive.
    const bool hasGps = hasAny(IfdKind::kGps);
    if (hasGps) m_entries.push_back({kTagGpsIfd, kTiffLong, 1, {0}});
    if (hasGps || hasAny(IfdKind::kExif)) m_entries.push_back({kTagExifIfd, kTiffLong, 1, {0}});
    // WriteIfd keeps the order of `m_entries`, and TIFF asks for ascending tags, but the pointers
    // were just added at the end.
    SortAndPrune();
    if (m_entries.empty()) return false;

    std::vector<uint8_t> tiff(2, order == std::endian::little ? 'I' : 'M');
    AppendField(tiff, uint16_t{42}, order);
    AppendField(tiff, uint32_t{8}, order);
    // Everything goes to a local buffer first, so a failure leaves `out` untouched.
    if (!WriteIfd(tiff, IfdKind::kMain, base + 8, order)) return false;
    // The size of the block is known only now, so the strip offset is filled in afterwards. It
    // names the position right behind the block, where the picture data has to follow. Recorded
    // positions include `base`, hence the subtraction.
    if (const auto strips = GetTagPosition(kTagStripOffsets)) {
        WriteField(std::span(tiff), static_cast<size_t>(*strips + 8 - base),
                   static_cast<uint32_t>(base + static_cast<int64_t>(tiff.size())), order);
    }
    AppendBytes(out, tiff);
    return true;
}

// Shared by all directories of one Read, so that loops between them are noticed too. `visited`
// holds positions relative to `base`.
struct TiffDirectory::ReadState {
    const ByteSource& source;
    int64_t base;
    std::endian order;
    int64_t bytesLeft;  // values don't overlap in sound files, so together they are no larger
    std::set<int64_t> visited;
};

TiffResult TiffDirectory::Read(const ByteSource& source, int64_t base, int ifdIndex) {
    Clear();
    std::vector<uint8_t> header = source.ReadBlock(base, 8);
    if (header.empty() || header[0] != header[1] || (header[0] != 'I' && header[0] != 'M'))
        return kTiffNoHeader;
    const std::endian order = header[0] == 'I' ? std::endian::little : std::endian::big;
    int64_t position = *ReadField<uint32_t>(header, 4, order);
    // Smaller offsets would point into the header itself.
    if (position < 8) return kTiffNoHeader;

    ReadState state{source, base, order, source.Size(), {}};
    // Follows the chain without reading the entries on the way. The directory finally wanted isn't
    // marked as visited here, because ReadIfd does that; a chain leading back to an earlier one
    // therefore ends there with kTiffBadValue.
    for (int i = 0; i < ifdIndex; ++i) {
        if (i >= kMaxChain || !state.visited.insert(position).second) return kTiffBrokenChain;
        const std::vector<uint8_t> count = source.ReadBlock(base + position, 2);
        if (count.empty()) return kTiffBrokenChain;
        // The link stands behind the entries: for a directory at 8 with 3 entries, at 8 + 2 + 36 =
        // 46.
        const int64_t next =
            position + 2 + int64_t{kEntrySize} * *ReadField<uint16_t>(count, 0, order);
        const std::vector<uint8_t> field = source.ReadBlock(base + next, 4);
        if (field.empty()) return kTiffBrokenChain;
        position = *ReadField<uint32_t>(field, 0, order);
        if (position == 0 || base + position >= source.Size()) return kTiffBrokenChain;
    }
    return ReadIfd(state, position, 0);
}

TiffResult TiffDirectory::ReadIfd(ReadState& state, int64_t position, int depth) {
    if (depth > kMaxDepth || !state.visited.insert(position).second) return kTiffBadValue;
    const int64_t start = state.base + position;
    const std::vector<uint8_t> countField = state.source.ReadBlock(start, 2);
    if (countField.empty()) return kTiffBadValue;
    const uint16_t count = *ReadField<uint16_t>(countField, 0, state.order);
    if (count == 0) return kTiffDone;
    // The field for the next directory is part of a sound one; many writers of Exif blocks leave it
    // out at the very end.
    const std::vector<uint8_t> entries =
        state.source.ReadBlock(start + 2, int64_t{kEntrySize} * count);
    if (entries.empty()) return kTiffBadValue;
    for (int i = 0; i < count; ++i) {
        const size_t offset = kEntrySize * static_cast<size_t>(i);
        const TiffResult result = ReadEntry(state, std::span(entries).subspan(offset, kEntrySize),
                                            start + 2 + static_cast<int64_t>(offset), depth);
        // Tags stored before the bad entry remain, so a failed Read can leave a partly filled
        // directory.
        if (result != kTiffDone) return result;
    }
    return kTiffDone;
}

TiffResult TiffDirectory::ReadEntry(ReadState& state, std::span<const uint8_t> entry,
                                    int64_t position, int depth) {
    FieldReader reader(entry, state.order);
    const auto tag = reader.Read<uint16_t>();
    const auto type = reader.Read<uint16_t>();
    const auto count = reader.Read<uint32_t>();
    const auto value = reader.Read<uint32_t>();
    if (type > kTiffDouble) return kTiffNotFound;
    // The place of infrared data means something only inside the file it was written to. The
    // interoperability directory would overwrite GPS tags, which have the same numbers.
    if (tag == kTagInfraredData || tag == kTagInteroperabilityIfd) return kTiffDone;
    // Pointers are followed but not stored as tags; WriteTiff makes its own. Depth and `visited`
    // bound the recursion.
    if (IsPointer(tag)) {
        // What the main directory holds behind a damaged one is still worth having.
        ReadIfd(state, value, depth + 1);
        return kTiffDone;
    }
    // Computed in 64 bits, because a 32-bit count times the size of a type can exceed 32 bits.
    const int64_t length = int64_t{TiffTypeSize(type)} * count;
    if (length == 0) return kTiffDone;
    if (length > state.bytesLeft) return kTiffBadValue;
    // Two 16-bit values fit into the entry and are read 8 bytes into it; three take 6 bytes, so
    // `value` is their offset from `base`.
    std::vector<uint8_t> data =
        state.source.ReadBlock(length > 4 ? state.base + value : position + 8, length);
    if (data.empty()) return kTiffBadValue;
    state.bytesLeft -= length;
    if (state.order == std::endian::big) SwapValues(data, type);
    SetTag(tag, type, count, data);
    return kTiffDone;
}

}  // namespace qm
