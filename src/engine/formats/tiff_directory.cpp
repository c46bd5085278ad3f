/*
 * Holds the tags of a picture as a flat list of typed byte values, together with a separate set of
 * the tag numbers that are selected. Setters add or replace entries, with types from a table where
 * the caller names none, and GetTagNumber turns stored bytes back into numbers. Selecting is
 * independent of the list: a number can be selected without an entry, and removing an entry leaves
 * its selection alone. The maker note is one of the entries, a small table of its own that is
 * unpacked and packed again for each change.
 */
#include "engine/formats/tiff_directory.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

// Both ends belong to the range, so {256, 259} covers four tags and {262, 262} a single one.
struct TagRange {
    uint16_t first;
    uint16_t last;
};

template <size_t N>
bool IsInRanges(uint16_t tag, const TagRange (&ranges)[N]) {
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [=](TagRange range) { return tag >= range.first && tag <= range.last; });
}

// This table and the two below share no number, so the order in which KindOfTag asks them doesn't
// matter. A tag that is in none of them counts as unknown, and MakeRoom drops it before all
// others.
constexpr TagRange kMainTags[] = {
    {254, 254},     {256, 259},     {262, 262},     {266, 266},     {269, 274},     {277, 279},
    {282, 284},     {296, 296},     {301, 301},     {305, 306},     {315, 315},     {318, 319},
    {342, 342},     {512, 514},     {529, 532},     {700, 700},     {33432, 33432}, {33723, 33723},
    {34377, 34377}, {34665, 34665}, {34675, 34675}, {34853, 34853}, {35243, 35243},
};
constexpr TagRange kExifTags[] = {
    {4096, 4098},   {33421, 33423}, {33434, 33434}, {33437, 33437}, {34850, 34850}, {34852, 34852},
    {34855, 34856}, {36864, 36864}, {36867, 36868}, {37121, 37122}, {37377, 37386}, {37500, 37500},
    {37510, 37510}, {37520, 37522}, {40960, 40965}, {40971, 40972}, {41486, 41488}, {41492, 41493},
    {41495, 41495}, {41728, 41730}, {41985, 41996}, {42016, 42016},
};
constexpr TagRange kGpsTags[] = {{0, 30}};

// What `SelectAllTags` leaves out of the tags that belong to a directory.
constexpr TagRange kNotSelected[] = {
    {301, 301}, {512, 514}, {529, 531}, {700, 700}, {40961, 40961}};

// Neither wanted in the Exif block of a JPEG file nor missed there: they describe stored pixels.
constexpr uint16_t kNotInJpeg[] = {254, 258, 259, 262, 266, 273,   277,   278,
                                   279, 284, 319, 342, 532, 33723, 34377, 34675};

// Tags that a picture can do without, first the ones that describe how the source stored its
// pixels; writers set those anew.
constexpr TagRange kExpendable[] = {
    {254, 254}, {256, 259},   {262, 262},     {266, 266},     {273, 273},     {277, 279},
    {284, 284}, {301, 301},   {318, 319},     {342, 342},     {512, 514},     {529, 532},
    {700, 700}, {4096, 4098}, {33421, 33423}, {40964, 40965}, {41985, 41996}, {41486, 41495},
};

// The types of tags that are set without one; all others are kTiffSLong. Some differ from the TIFF
// and Exif standards; files written by this program have them so.
struct TypedTags {
    uint16_t type;
    std::initializer_list<uint16_t> tags;
};
// DefaultType takes the first group that lists the tag, so a number should stand in one group
// only.
constexpr TypedTags kDefaultTypes[] = {
    {kTiffLong, {254, 256, 257, 273, 279, 513, 514, 33723, 34665, 35243, 40965}},
    {kTiffShort,
     {258,   259,   262,   274,   277,   278,   284,   296,   531,   4097,  4098,  34850,
      34855, 37383, 37385, 40961, 40962, 40963, 41488, 41495, 41985, 41986, 41987, 41990}},
    {kTiffAscii, {269, 270, 271, 272, 305, 306, 315, 318, 34852, 36867, 36868}},
    {kTiffRational,
     {282, 283, 33434, 33437, 37122, 37378, 37381, 37382, 37386, 41486, 41487, 41493, 41988,
      41991}},
    {kTiffSRational, {37377, 37379, 37380, 40971}},
    {kTiffUndefined,
     {34856, 36864, 37121, 37500, 37510, 37520, 37521, 37522, 40960, 40972, 41728, 41729, 41730,
      41995}},
    {kTiffSShort, {37384, 41492, 41989, 41992, 41993, 41994, 41996}},
};

constexpr char kNoteMagic[] = "ZRB1";
// Two bytes of id, one of kind, one of flag and four of value, as MakerNoteBytes writes them.
constexpr size_t kNoteEntrySize = 8;

// Four bytes of magic without the closing zero, a 16-bit count, the entries and four spaces: 10
// bytes for an empty note, 18 for one entry. The byte order is big-endian throughout, and
// ParseMakerNote must keep to the same layout.
std::vector<uint8_t> MakerNoteBytes(const std::vector<MakerNoteEntry>& entries) {
    std::vector<uint8_t> block(kNoteMagic, kNoteMagic + 4);
    AppendField(block, static_cast<uint16_t>(entries.size()), std::endian::big);
    for (const MakerNoteEntry& entry : entries) {
        AppendField(block, entry.id, std::endian::big);
        block.push_back(entry.kind);
        block.push_back(entry.flag);
        AppendField(block, entry.value, std::endian::big);
    }
    block.insert(block.end(), 4, ' ');
    return block;
}

std::vector<MakerNoteEntry> ParseMakerNote(std::span<const uint8_t> block) {
    FieldReader reader(block, std::endian::big);
    const std::span<const uint8_t> magic = reader.ReadBytes(4);
    std::vector<MakerNoteEntry> entries;
    // A block that is too short or starts otherwise counts as a note without entries, not as an
    // error.
    if (reader.Failed() || std::memcmp(magic.data(), kNoteMagic, 4) != 0) return entries;
    // The count is followed only as far as whole entries are there: a count of 5 with 20 bytes
    // left gives two entries. The four closing spaces are too short to be taken for one.
    for (int left = reader.Read<uint16_t>(); left > 0 && reader.Left() >= kNoteEntrySize; --left) {
        MakerNoteEntry entry;
        entry.id = reader.Read<uint16_t>();
        entry.kind = reader.Read<uint8_t>();
        entry.flag = reader.Read<uint8_t>();
        entry.value = reader.Read<int32_t>();
        entries.push_back(entry);
    }
    return entries;
}

template <class T>
std::vector<uint8_t> Bytes(T value) {
    std::vector<uint8_t> bytes;
    AppendField(bytes, value);
    return bytes;
}

}  // namespace

IfdKind TiffDirectory::KindOfTag(uint16_t tag) {
    if (IsInRanges(tag, kMainTags)) return IfdKind::kMain;
    if (IsInRanges(tag, kExifTags)) return IfdKind::kExif;
    if (IsInRanges(tag, kGpsTags)) return IfdKind::kGps;
    return IfdKind::kNone;
}

uint16_t TiffDirectory::DefaultType(uint16_t tag) {
    const auto found = std::ranges::find_if(kDefaultTypes, [=](const TypedTags& typed) {
        return std::ranges::find(typed.tags, tag) != typed.tags.end();
    });
    return found == std::end(kDefaultTypes) ? uint16_t{kTiffSLong} : found->type;
}

// The pointer leads into the list, so adding, removing or sorting entries can make it invalid.
const TiffEntry* TiffDirectory::FindTag(uint16_t tag) const {
    const auto found = std::find_if(m_entries.begin(), m_entries.end(),
                                    [=](const TiffEntry& entry) { return entry.tag == tag; });
    return found == m_entries.end() ? nullptr : &*found;
}

// Finds an existing tag even in a full directory; null means that the tag is new and has no room.
// A new entry goes to the end without data, and the caller has to fill it.
TiffEntry* TiffDirectory::FindOrAdd(uint16_t tag) {
    if (const TiffEntry* entry = FindTag(tag)) return &m_entries[entry - m_entries.data()];
    if (m_entries.size() >= kMaxEntries) return nullptr;
    m_entries.push_back({.tag = tag});
    return &m_entries.back();
}

// Gives 0 for a missing tag, an element past the count, data that is too short and types that are
// no numbers, so a 0 alone doesn't tell whether the tag is there.
double TiffDirectory::GetTagNumber(uint16_t tag, uint32_t element) const {
    const TiffEntry* entry = FindTag(tag);
    if (!entry || element >= entry->count) return 0;
    const size_t offset = size_t{element} * TiffTypeSize(entry->type);
    // The argument only names the type to read; its value is not used.
    const auto number = [&]<class T>(T) {
        return static_cast<double>(ReadField<T>(entry->data, offset).value_or(T{}));
    };
    // The denominator follows 4 bytes after the numerator. Element 1 of a rational tag starts at
    // byte 8, so its denominator is at byte 12. A denominator of 0 gives 0 instead of a division
    // by zero.
    const auto ratio = [&]<class T>(T) {
        const T denominator = ReadField<T>(entry->data, offset + 4).value_or(T{});
        return denominator == 0 ? 0.0 : number(T{}) / static_cast<double>(denominator);
    };
    switch (entry->type) {
        case kTiffByte:
            return number(uint8_t{});
        case kTiffSByte:
            return number(int8_t{});
        case kTiffShort:
            return number(uint16_t{});
        case kTiffSShort:
            return number(int16_t{});
        case kTiffLong:
            return number(uint32_t{});
        case kTiffSLong:
            return number(int32_t{});
        case kTiffRational:
            return ratio(uint32_t{});
        case kTiffSRational:
            return ratio(int32_t{});
        case kTiffFloat:
            return number(float{});
        case kTiffDouble:
            return number(double{});
        default:
            return 0;
    }
}

void TiffDirectory::Clear() {
    m_entries.clear();
    m_selected.reset();
    m_positions.clear();
}

TiffResult TiffDirectory::SetTag(uint16_t tag, uint16_t type, uint32_t count,
                                 std::span<const uint8_t> data) {
    // Checked before anything is removed, so the old value survives this answer.
    if (m_entries.size() >= kMaxEntries) return kTiffFull;
    // Copied before the old value goes, since `data` may be part of it.
    TiffEntry entry{tag, type, count, {data.begin(), data.end()}};
    RemoveTag(tag);
    // By now the old entry is gone, so setting empty data removes the tag, although the answer is
    // kTiffBadValue.
    if (data.empty()) return kTiffBadValue;
    m_entries.push_back(std::move(entry));
    return kTiffDone;
}

TiffResult TiffDirectory::SetTagText(uint16_t tag, std::string_view text) {
    TiffEntry* entry = FindOrAdd(tag);
    if (!entry) return kTiffFull;
    entry->type = DefaultType(tag);
    entry->data.assign(text.begin(), text.end());
    // The closing zero counts as part of the value: "abc" is stored with a count of 4. Empty text
    // leaves an entry with count 0, which the next SortAndPrune throws out.
    if (!text.empty()) entry->data.push_back(0);
    entry->count = static_cast<uint32_t>(entry->data.size());
    return kTiffDone;
}

// Goes through a fraction with four decimal places, which SetTagFromRatio divides out again for
// whole-number types. 72 becomes 720000 / 10000, but 300000 would need 3000000000, more than 32
// bits with a sign can hold, and is stored as 300000 / 1.
TiffResult TiffDirectory::SetTagFromInt(uint16_t tag, int32_t value) {
    constexpr int32_t kScale = 10000;
    const int64_t scaled = int64_t{value} * kScale;
    const bool fits = scaled == static_cast<int32_t>(scaled);
    return fits ? SetTagFromRatio(tag, static_cast<int32_t>(scaled), kScale)
                : SetTagFromRatio(tag, value, 1);
}

TiffResult TiffDirectory::SetTagFromRatio(uint16_t tag, int32_t numerator, int32_t denominator) {
    // Cut off towards zero, so 7 / 2 gives 3. Only the whole-number types use it; rational types
    // store both parts as they are, a denominator of 0 included.
    const int32_t quotient =
        denominator == 0 ? 0 : static_cast<int32_t>(static_cast<double>(numerator) / denominator);
    const uint16_t type = DefaultType(tag);
    std::vector<uint8_t> data;
    switch (type) {
        case kTiffShort:
        case kTiffSShort:
            // Keeps the low 16 bits, which suits both types: -2 is stored as 0xFFFE and reads as
            // -2 again from a kTiffSShort.
            AppendField(data, static_cast<uint16_t>(quotient));
            break;
        case kTiffLong:
        case kTiffSLong:
            AppendField(data, quotient);
            break;
        case kTiffRational:
        case kTiffSRational:
            AppendField(data, numerator);
            AppendField(data, denominator);
            break;
        default:
            return kTiffBadValue;
    }
    // Comes after the type is settled, so that a tag of text or raw bytes is refused without
    // leaving an empty entry behind.
    TiffEntry* entry = FindOrAdd(tag);
    if (!entry) return kTiffFull;
    *entry = {tag, type, 1, std::move(data)};
    return kTiffDone;
}

// The type is kTiffShort here, whatever DefaultType says. An empty list removes the tag, as in
// SetTag.
TiffResult TiffDirectory::SetTagShorts(uint16_t tag, std::span<const uint16_t> values) {
    std::vector<uint8_t> data;
    for (const uint16_t value : values) AppendField(data, value);
    return SetTag(tag, kTiffShort, static_cast<uint32_t>(values.size()), data);
}

TiffResult TiffDirectory::RemoveTag(uint16_t tag) {
    if (std::erase_if(m_entries, [=](const TiffEntry& entry) { return entry.tag == tag; }) == 0)
        return kTiffNotFound;
    // Sorting happens here and not when a tag is added. SetTag appends after this call, so its new
    // entry stands last until the next sort.
    SortAndPrune();
    return kTiffDone;
}

// TIFF wants the entries of a directory in ascending order. The stable sort keeps entries with
// equal tags in the order they had.
void TiffDirectory::SortAndPrune() {
    std::erase_if(m_entries,
                  [](const TiffEntry& entry) { return entry.count == 0 || entry.data.empty(); });
    std::stable_sort(m_entries.begin(), m_entries.end(),
                     [](const TiffEntry& a, const TiffEntry& b) { return a.tag < b.tag; });
}

// Drops unknown tags in any case, then one range after another until `slots` more entries fit. It
// can end without enough room, when nothing expendable is left, and doesn't report that; setters
// still have to check for kTiffFull.
void TiffDirectory::MakeRoom(size_t slots) {
    std::erase_if(m_entries,
                  [](const TiffEntry& entry) { return KindOfTag(entry.tag) == IfdKind::kNone; });
    for (const TagRange range : kExpendable) {
        if (m_entries.size() + slots <= kMaxEntries) return;
        std::erase_if(m_entries, [=](const TiffEntry& entry) {
            return entry.tag >= range.first && entry.tag <= range.last;
        });
    }
}

// Doesn't look whether the directory has such a tag, so tags can be selected before they are set.
TiffResult TiffDirectory::SelectTag(uint16_t tag) {
    if (m_selected[tag]) return kTiffAlreadySelected;
    m_selected.set(tag);
    return kTiffDone;
}

TiffResult TiffDirectory::DeselectTag(uint16_t tag) {
    if (!m_selected[tag]) return kTiffNotFound;
    m_selected.reset(tag);
    return kTiffDone;
}

void TiffDirectory::SelectAllTags() {
    // Looked for once, because every picture that is opened asks for them.
    static const auto kSelectable = [] {
        decltype(m_selected) tags;
        for (uint32_t tag = 0; tag < tags.size(); ++tag) {
            const auto number = static_cast<uint16_t>(tag);
            tags[tag] = KindOfTag(number) != IfdKind::kNone && !IsInRanges(number, kNotSelected);
        }
        return tags;
    }();
    // Adds to the selection and takes nothing away: a tag such as 700, which is left out here,
    // stays selected if SelectTag has chosen it.
    m_selected |= kSelectable;
}

// The order matters. Tags for stored pixels are taken out after the general selection, even if a
// caller had selected them, and the last three are put in at the end, so that no earlier step can
// leave them out.
void TiffDirectory::SelectJpegExifTags() {
    SelectAllTags();
    for (const uint16_t tag : kNotInJpeg) m_selected.reset(tag);
    for (const uint16_t tag : {kTagJpegOffset, kTagJpegLength, kTagColorSpace}) m_selected.set(tag);
}

// Replaces a note that is already there, with all its entries.
void TiffDirectory::CreateMakerNote() {
    const std::vector<uint8_t> block = MakerNoteBytes({});
    SetTag(kTagMakerNote, kTiffUndefined, static_cast<uint32_t>(block.size()), block);
}

TiffResult TiffDirectory::SetMakerNoteValue(uint16_t id, uint8_t kind, int32_t value) {
    std::vector<MakerNoteEntry> entries;
    // A note in another format gives no entries here, so the new block replaces it and holds just
    // this value.
    if (const TiffEntry* note = FindTag(kTagMakerNote)) entries = ParseMakerNote(note->data);
    std::erase_if(entries, [=](const MakerNoteEntry& entry) { return entry.id == id; });
    // A changed value moves to the end, so the indexes that GetMakerNoteEntry takes can shift with
    // each call.
    entries.push_back({id, kind, 1, value});
    const std::vector<uint8_t> block = MakerNoteBytes(entries);
    return SetTag(kTagMakerNote, kTiffUndefined, static_cast<uint32_t>(block.size()), block);
}

std::optional<MakerNoteEntry> TiffDirectory::GetMakerNoteEntry(size_t index) const {
    const TiffEntry* note = FindTag(kTagMakerNote);
    if (!note) return std::nullopt;
    const std::vector<MakerNoteEntry> entries = ParseMakerNote(note->data);
    if (index >= entries.size()) return std::nullopt;
    return entries[index];
}

double TiffDirectory::GetMakerNoteValue(uint16_t id) const {
    const TiffEntry* note = FindTag(kTagMakerNote);
    if (!note) return 0;
    for (const MakerNoteEntry& entry : ParseMakerNote(note->data)) {
        // Kind 1 counts in ten-thousandths: a stored 25000 is 2.5. Other kinds give the number as
        // it is. A missing id gives 0, the same as a stored 0.
        if (entry.id == id) return entry.kind == 1 ? entry.value / 10000.0 : entry.value;
    }
    return 0;
}

}  // namespace qm
