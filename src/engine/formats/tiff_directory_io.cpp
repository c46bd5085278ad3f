// How a `TiffDirectory` becomes bytes and comes back from them.
#include <algorithm>
#include <set>
#include <string>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/tiff_directory.h"
#include "engine/formats/tiff_file.h"

namespace qm {
namespace {

constexpr size_t kEntrySize = 12;
constexpr int kMaxDepth = 8;

bool IsPointer(uint16_t tag) { return tag == kTagExifIfd || tag == kTagGpsIfd; }

// Most cameras say nowhere else that a picture is in the wide RGB space.
bool TellsOfWideRgb(const TiffFile& file, const IfdEntry& pointer) {
    const std::optional<Ifd> ifd = file.ReadIfd(pointer.value);
    return ifd && std::ranges::any_of(ifd->entries, [&](const IfdEntry& entry) {
               constexpr uint16_t kIndex = 1;
               if (entry.tag != kIndex || !entry.IsInline()) return false;
               const std::vector<uint8_t> text = file.ReadEntryValue(entry);
               return std::string(text.begin(), text.end()).starts_with("R03");
           });
}

// Texts in user comments have the byte order of their file, though they are stored as plain bytes.
void SwapUserComment(uint16_t tag, std::vector<uint8_t>& data) {
    constexpr uint16_t kUserComment = 37510;
    constexpr std::string_view kUnicode("UNICODE\0", 8);
    if (tag != kUserComment || data.size() < kUnicode.size() ||
        !std::equal(kUnicode.begin(), kUnicode.end(), data.begin())) {
        return;
    }
    SwapTiffValues(std::span(data).subspan(kUnicode.size()), kTiffShort);
}

void PadToEven(std::vector<uint8_t>& bytes) {
    if (bytes.size() % 2 != 0) bytes.push_back(0);
}

}  // namespace

std::optional<int64_t> TiffDirectory::GetTagPosition(uint16_t tag) const {
    for (const auto& [number, position] : m_positions) {
        if (number == tag) return position;
    }
    return std::nullopt;
}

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
    const int64_t valueBase = base + 2 + static_cast<int64_t>(kEntrySize * entries.size()) + 4;
    if (kind == IfdKind::kMain && m_noteStart < valueBase) m_noteStart = m_noteEnd = 0;
    // Where the next value stands: behind the camera's note when it would lie on that.
    const auto findPlace = [&](size_t size) {
        const int64_t place = valueBase + static_cast<int64_t>(values.size());
        if (place < m_noteEnd && place + static_cast<int64_t>(size) > m_noteStart)
            values.resize(static_cast<size_t>(m_noteEnd - valueBase));
        return static_cast<uint32_t>(valueBase + static_cast<int64_t>(values.size()));
    };
    AppendField(ifd, static_cast<uint16_t>(entries.size()), order);
    for (const TiffEntry* entry : entries) {
        m_positions.emplace_back(entry->tag, base + static_cast<int64_t>(ifd.size()));
        AppendField(ifd, entry->tag, order);
        AppendField(ifd, entry->type, order);
        if (IsPointer(entry->tag)) {
            constexpr size_t kLargestIfd = 2 + kEntrySize * kMaxEntries + 4;
            const uint32_t place = findPlace(kLargestIfd);
            const IfdKind child = entry->tag == kTagExifIfd ? IfdKind::kExif : IfdKind::kGps;
            const bool written = WriteIfd(values, child, place, order);
            AppendField(ifd, uint32_t{written}, order);
            AppendField(ifd, written ? place : 0, order);
            continue;
        }
        const uint32_t unit = TiffTypeSize(entry->type);
        const auto count = static_cast<uint32_t>(
            std::min<size_t>(entry->count, (entry->data.size() + unit - 1) / unit));
        std::vector<uint8_t> data = entry->data;
        data.resize(size_t{count} * unit);
        if (order == std::endian::big) {
            SwapTiffValues(data, entry->type);
            SwapUserComment(entry->tag, data);
        }
        AppendField(ifd, count, order);
        if (entry->tag == kTagMakerNote && m_noteStart != 0) {
            AppendField(ifd, static_cast<uint32_t>(m_noteStart), order);
        } else if (data.size() > 4) {
            AppendField(ifd, findPlace(data.size()), order);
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
    AppendBytes(out, ifd);
    AppendBytes(out, values);
    return true;
}

bool TiffDirectory::WriteTiff(std::vector<uint8_t>& out, int64_t base, std::endian order) {
    m_positions.clear();
    std::erase_if(m_entries, [](const TiffEntry& entry) { return IsPointer(entry.tag); });
    const auto hasAny = [this](IfdKind kind) {
        return std::any_of(m_entries.begin(), m_entries.end(), [=, this](const TiffEntry& entry) {
            return KindOfTag(entry.tag) == kind && IsSelected(entry.tag);
        });
    };
    // Where the directories stand is known when they are written; until then one byte keeps the
    // pointers alive.
    if (hasAny(IfdKind::kGps)) m_entries.push_back({kTagGpsIfd, kTiffLong, 1, {0}});
    if (hasAny(IfdKind::kExif)) m_entries.push_back({kTagExifIfd, kTiffLong, 1, {0}});
    SortAndPrune();
    if (m_entries.empty()) return false;

    const TiffEntry* const note = FindTag(kTagMakerNote);
    if (note && note->place != 0 && IsSelected(kTagMakerNote) && base == 0) {
        m_noteStart = note->place;
        m_noteEnd = m_noteStart + static_cast<int64_t>(note->data.size());
        m_noteEnd += m_noteEnd % 2;
    }

    std::vector<uint8_t> tiff(2, order == std::endian::little ? 'I' : 'M');
    AppendField(tiff, uint16_t{42}, order);
    AppendField(tiff, uint32_t{8}, order);
    if (!WriteIfd(tiff, IfdKind::kMain, base + 8, order)) return false;
    if (m_noteStart != 0) {
        tiff.resize(std::max(tiff.size(), static_cast<size_t>(m_noteEnd)));
        std::ranges::copy(note->data, tiff.begin() + m_noteStart);
    }
    m_noteStart = m_noteEnd = 0;
    if (const auto strips = GetTagPosition(kTagStripOffsets)) {
        WriteField(std::span(tiff), static_cast<size_t>(*strips + 8 - base),
                   static_cast<uint32_t>(base + static_cast<int64_t>(tiff.size())), order);
    }
    AppendBytes(out, tiff);
    return true;
}

struct TiffDirectory::ReadState {
    TiffFile file;
    int64_t bytesLeft;  // values don't overlap in sound files, so together they are no larger
    std::set<int64_t> visited;
};

TiffResult TiffDirectory::Read(std::shared_ptr<const ByteSource> source, int64_t base,
                               int ifdIndex) {
    Clear();
    const std::optional<TiffFile> file = TiffFile::Open(std::move(source), base);
    if (!file || file->FirstIfd() < 8) return kTiffNoHeader;
    ReadState state{*file, file->Source().Size(), {}};
    int64_t position = file->FirstIfd();
    for (int i = 0; i < ifdIndex; ++i) {
        const std::optional<Ifd> ifd = file->ReadIfd(position);
        if (i >= TiffFile::kMaxChain || !state.visited.insert(position).second || !ifd ||
            ifd->next == 0)
            return kTiffBrokenChain;
        position = ifd->next;
    }
    return ReadIfd(state, position, 0, false);
}

TiffResult TiffDirectory::ReadIfd(ReadState& state, int64_t position, int depth, bool isGps) {
    if (depth > kMaxDepth || !state.visited.insert(position).second) return kTiffBadValue;
    const std::optional<Ifd> ifd = state.file.ReadIfd(position);
    if (!ifd) return kTiffBadValue;
    for (const IfdEntry& entry : ifd->entries) {
        // Some raw files tell of their sensor under the numbers of GPS tags.
        if (!isGps && KindOfTag(entry.tag) == IfdKind::kGps) continue;
        // The place of infrared data means something only inside the file it was written to.
        if (entry.tag == kTagInfraredData) continue;
        // The interoperability directory would overwrite GPS tags, which have the same numbers.
        if (entry.tag == kTagInteroperabilityIfd) {
            constexpr int kWideRgb = 2;  // as other cameras write it
            if (TellsOfWideRgb(state.file, entry)) SetTagFromInt(kTagColorSpace, kWideRgb);
            continue;
        }
        if (IsPointer(entry.tag)) {
            // What this directory holds behind a pointer to a damaged one is still worth having.
            ReadIfd(state, entry.value, depth + 1, entry.tag == kTagGpsIfd);
            continue;
        }
        if (entry.ByteSize() == 0) continue;
        if (entry.ByteSize() > state.bytesLeft) return kTiffBadValue;
        std::vector<uint8_t> data = state.file.ReadEntryValue(entry);
        if (data.empty()) return kTiffBadValue;
        state.bytesLeft -= entry.ByteSize();
        if (state.file.Order() == std::endian::big) SwapUserComment(entry.tag, data);
        if (SetTag(entry.tag, entry.type, entry.count, data) != kTiffDone) continue;
        // An Exif block has no room for one that stands farther behind.
        constexpr int64_t kLargestBlock = 65535;
        if (entry.tag == kTagMakerNote && entry.type == kTiffUndefined && !entry.IsInline() &&
            entry.value + entry.ByteSize() < kLargestBlock) {
            m_entries.back().place = entry.value;
            m_entries.back().order = state.file.Order();
        }
    }
    return kTiffDone;
}

}  // namespace qm
