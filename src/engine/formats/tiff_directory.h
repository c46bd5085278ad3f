// `TiffDirectory` is the model of TIFF and Exif tags in memory: a flat list in which the tags of
// the main, the Exif and the GPS directory stand side by side; which directory a tag is written to
// follows from its number. Readers fill it from files, writers add their tags and turn it into
// bytes.
#pragma once

#include <bit>
#include <bitset>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/formats/byte_source.h"
#include "engine/formats/tiff_types.h"

namespace qm {

enum TiffResult : int {
    kTiffDone = 0,
    kTiffNoHeader = 2,
    kTiffFull = 3,
    kTiffNotFound = 5,
    kTiffAlreadySelected = 6,
    kTiffBadValue = 7,  // empty, outside the file, or no valid maker note
    kTiffBrokenChain = 10,
};

enum class IfdKind { kNone = 0, kMain = 1, kExif = 2, kGps = 3 };

struct TiffEntry {
    uint16_t tag = 0;
    uint16_t type = 0;
    uint32_t count = 0;         // number of values; of characters with their NUL for texts
    std::vector<uint8_t> data;  // little-endian; a rational is numerator, then denominator
    // Of a camera's own note, whose values lie at places that count from the head of the structure:
    // where it stands there, and the order of its bytes. 0: anywhere.
    uint32_t place = 0;
    std::endian order = std::endian::little;
};

// One value of the private block that this program keeps in the maker note of its own files.
struct MakerNoteEntry {
    uint16_t id = 0;
    uint8_t kind = 0;  // 1: the value is multiplied by 10000
    uint8_t flag = 1;
    int32_t value = 0;
};

class TiffDirectory {
 public:
    static constexpr size_t kMaxEntries = 150;

    static IfdKind KindOfTag(uint16_t tag);
    // The type that a tag gets when it is set without one.
    static uint16_t DefaultType(uint16_t tag);

    const std::vector<TiffEntry>& Entries() const { return m_entries; }
    const TiffEntry* FindTag(uint16_t tag) const;
    bool HasTag(uint16_t tag) const { return FindTag(tag) != nullptr; }
    // Value number `element` of the tag as a number; 0 for texts and for what isn't there.
    double GetTagNumber(uint16_t tag, uint32_t element = 0) const;

    void Clear();
    // An empty value removes the tag (kTiffBadValue). A full directory refuses even replacements,
    // so writers call MakeRoom first.
    TiffResult SetTag(uint16_t tag, uint16_t type, uint32_t count, std::span<const uint8_t> data);
    TiffResult SetTagText(uint16_t tag, std::string_view text);
    TiffResult SetTagFromInt(uint16_t tag, int32_t value);
    TiffResult SetTagFromRatio(uint16_t tag, int32_t numerator, int32_t denominator);
    TiffResult SetTagShorts(uint16_t tag, std::span<const uint16_t> values);
    TiffResult RemoveTag(uint16_t tag);
    void SortAndPrune();
    // Removes what is never written, then what a picture can do without, until `slots` are free.
    void MakeRoom(size_t slots = 40);

    // Only selected tags are written.
    TiffResult SelectTag(uint16_t tag);
    TiffResult DeselectTag(uint16_t tag);
    bool IsSelected(uint16_t tag) const { return m_selected[tag]; }
    void SelectAllTags();
    void SelectJpegExifTags();

    // Appends header, directories and values to `out`; the image data is expected to follow. All
    // offsets grow by `base`: the place of these bytes in a structure that begins before them.
    // A camera's note stays at its place.
    bool WriteTiff(std::vector<uint8_t>& out, int64_t base = 0,
                   std::endian order = std::endian::little);
    // Appends one directory that will stand at `base`. False, and nothing written, when no selected
    // tag is of this kind.
    bool WriteIfd(std::vector<uint8_t>& out, IfdKind kind, int64_t base,
                  std::endian order = std::endian::little);
    // Where the last writing put the 12-byte entry of a tag, or the next-directory field.
    static constexpr uint16_t kNextIfdField = 65534;
    std::optional<int64_t> GetTagPosition(uint16_t tag) const;

    // Reads directory number `ifdIndex` of the structure whose header stands at `base`. What was
    // read before an error is kept.
    TiffResult Read(std::shared_ptr<const ByteSource> source, int64_t base = 0, int ifdIndex = 0);

    void CreateMakerNote();
    TiffResult SetMakerNoteValue(uint16_t id, uint8_t kind, int32_t value);
    std::optional<MakerNoteEntry> GetMakerNoteEntry(size_t index) const;
    // The first value with this id, divided by 10000 where it is stored so; 0 when there is none.
    double GetMakerNoteValue(uint16_t id) const;

 private:
    struct ReadState;

    TiffEntry* FindOrAdd(uint16_t tag);
    TiffResult ReadIfd(ReadState& state, int64_t position, int depth, bool isGps);

    std::vector<TiffEntry> m_entries;
    std::bitset<65536> m_selected;
    std::vector<std::pair<uint16_t, int64_t>> m_positions;
    // While a structure is written: what the camera's note covers.
    int64_t m_noteStart = 0, m_noteEnd = 0;
};

}  // namespace qm
