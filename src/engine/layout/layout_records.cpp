/*
 * Turns the settings of the layout window and the page layout into records for the resource store,
 * and back again. Writers put values at fixed byte places through `Fields` and readers fetch them
 * from the same places through `StoredFields`, so both sides of a record must change together;
 * parts of varying length are appended and read back in sequence. A stored layout consists of
 * three records. The pages are read first, because guides and picture data are filled into the
 * layout that they yield, and `MakeSound` ends the loading. Each save adds its records within one
 * batch, which `Commit` completes.
 */
#include "engine/layout/layout_records.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/product_version.h"
#include "engine/base/text/text_cut.h"
#include "engine/layout/frame_pictures.h"
#include "engine/layout/frame_texts.h"
#include "engine/layout/frames_on_page.h"
#include "engine/settings/session_stores.h"
#include "engine/source/rename_follower.h"

namespace qm {
namespace {

constexpr FourCharCode kPrefsType = MakeFourCharCode("PDPr");
constexpr int32_t kPrefsId = 128;
constexpr int32_t kDocumentId = 129;
// This record and the two below are stored under `kLayoutType`, the two above under `kPrefsType`.
constexpr int32_t kPagesId = 130;
constexpr int32_t kGuidesId = 133;
constexpr int32_t kPicturesId = 134;

// `LoadLayoutPrefs` takes a record of exactly this size and otherwise falls back to the defaults,
// so another size here drops the settings that people have stored. The last field, a profile name
// at 1390, ends at 1650.
constexpr size_t kPrefsSize = 1656;
constexpr size_t kPathSize = 256;
// The places in the settings are laid out for this size: the printer profile at 316 ends at 576,
// where the intent begins.
constexpr size_t kProfileNameSize = 260;

// Fields of a record at fixed places.
class Fields {
 public:
    // Keeps a view, not a copy: the block must outlive this object and must not be reallocated
    // while fields are still being set.
    explicit Fields(std::span<uint8_t> block) : m_block(block) {}
    template <FieldValue T>
    void Set(size_t offset, T value) {
        WriteField(m_block, offset, value);
    }
    void SetText(size_t offset, size_t size, std::string_view text) {
        // The caller must keep `offset + size` within the block, since the target is formed
        // straight from the two.
        StoreText({reinterpret_cast<char*>(m_block.data() + offset), size}, text);
    }
    // A cut path would name another file.
    void SetPath(size_t offset, size_t size, std::string_view path) {
        // The comparison is strict, so a field of 256 bytes takes a path of up to 255; one of 256
        // bytes is stored as empty.
        SetText(offset, size, path.size() < size ? path : std::string_view());
    }

 private:
    std::span<uint8_t> m_block;
};

// Reading past the end gives zeros.
class StoredFields {
 public:
    explicit StoredFields(std::span<const uint8_t> block) : m_block(block) {}
    template <FieldValue T>
    T Get(size_t offset) const {
        return ReadField<T>(m_block, offset).value_or(T{});
    }
    bool GetFlag(size_t offset) const { return Get<uint8_t>(offset) != 0; }
    std::string GetText(size_t offset, size_t size) const {
        // Text is all or nothing: a field that would reach past the end of the block gives an
        // empty string, not the part that is there.
        if (offset + size > m_block.size()) return {};
        return LoadText({reinterpret_cast<const char*>(m_block.data() + offset), size});
    }

 private:
    std::span<const uint8_t> m_block;
};

// --- Text styles ----------------------------------------------------------------------------

void WriteTextStyle(Fields& fields, size_t at, const TextStyle& style) {
    // A style takes 274 bytes from `at`, with the face name at 10 to 265 and the color at 268. In
    // the settings it starts at 40 and so ends at 314, just before the printer profile at 316.
    fields.Set(at, int16_t{1});  // version
    fields.Set(at + 2, static_cast<int16_t>(style.pointSize));
    fields.Set(at + 4, StyleBits(style));
    fields.Set(at + 8, uint8_t{style.underline});
    fields.Set(at + 9, uint8_t{style.strikeout});
    fields.SetText(at + 10, 256, style.faceName);
    fields.Set(at + 268, style.color);
    fields.Set(at + 272, static_cast<int16_t>(style.forcedHeight));
}

// The version isn't compared. A point size outside of 1 to 1000 moves to the nearer limit, so the
// zero of a missing field becomes 1, and the mask drops the top byte of the color.
TextStyle ReadTextStyle(const StoredFields& fields, size_t at) {
    TextStyle style{.pointSize = std::clamp<int>(fields.Get<int16_t>(at + 2), 1, 1000),
                    .underline = fields.GetFlag(at + 8),
                    .strikeout = fields.GetFlag(at + 9),
                    .faceName = fields.GetText(at + 10, 256),
                    .color = fields.Get<uint32_t>(at + 268) & 0xFFFFFF,
                    .forcedHeight = fields.Get<int16_t>(at + 272)};
    SetStyleBits(style, fields.Get<int32_t>(at + 4));
    return style;
}

// --- Frames ---------------------------------------------------------------------------------

constexpr size_t kFrameSize = 34968;
constexpr double kPerMm = 100;  // the two rectangles of a frame are stored in hundredths

// Where the parts of the two text blocks stand.
struct TextPlaces {
    size_t plainText;
    // Start of the block's other fields, which `WriteTextBlock` and `ReadTextBlock` count from
    // here.
    size_t settings;
};
constexpr TextPlaces kOuterText = {1225, 9420};
constexpr TextPlaces kInnerText = {17911, 26104};
// May not exceed 8192: the RTF starts at 292 of the settings and its length stands at 8484, so a
// longer field would run into it. The outer block then ends at 9420 + 8488 = 17908, exactly where
// the next field of the frame begins.
constexpr size_t kTextSize = kMaxFrameText + 1;

// Stores the four edges, not width and height. An x of 10.126 with a width of 20 becomes 1013 and
// 3013, which `ReadRect` turns back into 10.13 and 20; the position may shift by up to half a
// hundredth.
void WriteRect(Fields& fields, size_t at, const DoubleRect& rect) {
    const auto store = [&](size_t index, double mm) {
        // Keeps the value within 32 bits, which `lround` and the cast need; a limit of 1e9 stands
        // for ten million millimetres.
        const double limited = std::clamp(mm * kPerMm, -1e9, 1e9);
        fields.Set(at + 4 * index, static_cast<int32_t>(std::lround(limited)));
    };
    store(0, rect.x);
    store(1, rect.y);
    store(2, rect.x + rect.width);
    store(3, rect.y + rect.height);
}

DoubleRect ReadRect(const StoredFields& fields, size_t at) {
    // `kPerMm` is a double, so this division keeps the hundredths.
    const auto edge = [&](size_t index) { return fields.Get<int32_t>(at + 4 * index) / kPerMm; };
    return {edge(0), edge(1), edge(2) - edge(0), edge(3) - edge(1)};
}

void WriteTextBlock(Fields& fields, const TextPlaces& places, const FrameTextBlock& block) {
    const size_t at = places.settings;
    fields.SetText(places.plainText, kTextSize, block.plainText);
    fields.Set(at, static_cast<int32_t>(block.position));
    fields.Set(at + 4, static_cast<int32_t>(block.alignment));
    fields.Set(at + 8, uint8_t{block.isMirroredH});
    fields.Set(at + 9, uint8_t{block.isMirroredV});
    fields.Set(at + 10, static_cast<int16_t>(block.quarterTurns));
    fields.Set(at + 12, int16_t{1});  // version of the style
    WriteTextStyle(fields, at + 16, block.style);
    // `CutRichText` works on a copy, so that saving doesn't shorten the text of the layout that is
    // still being edited.
    RichText text = block.text;
    CutRichText(text);
    const std::string rtf = WriteRtf(text);
    fields.SetText(at + 292, kTextSize, rtf);
    // `ReadTextBlock` does without this length and takes the text from its field.
    fields.Set(at + 8484, static_cast<int32_t>(rtf.size()));
}

FrameTextBlock ReadTextBlock(const StoredFields& fields, const TextPlaces& places) {
    const size_t at = places.settings;
    FrameTextBlock block;
    block.plainText = fields.GetText(places.plainText, kTextSize);
    // The limits make sure that the casts yield one of the stored numbers 1 to 4, and 1 to 3 for
    // the alignment; a zero becomes 1.
    block.position = static_cast<TextPosition>(std::clamp(fields.Get<int32_t>(at), 1, 4));
    block.alignment = static_cast<TextAlignment>(std::clamp(fields.Get<int32_t>(at + 4), 1, 3));
    block.isMirroredH = fields.GetFlag(at + 8);
    block.isMirroredV = fields.GetFlag(at + 9);
    // Brings any number of turns into 0 to 3, negative ones too: 5 becomes 1, and -1 becomes 3.
    block.quarterTurns = fields.Get<int16_t>(at + 10) & 3;
    block.style = ReadTextStyle(fields, at + 16);
    // When the RTF can't be parsed, the rich text stays as a new block has it, while the plain
    // text and the settings are kept.
    if (auto text = ParseRtf(fields.GetText(at + 292, kTextSize))) block.text = std::move(*text);
    return block;
}

// Expects a record of `kFrameSize` bytes filled with zeros, as `MakePagesRecord` provides it; the
// gaps between the fields are not written here.
void WriteFrame(std::span<uint8_t> record, const LayoutFrame& frame) {
    constexpr int16_t kPageViewItem = 1415;
    Fields fields(record);
    const bool hasPicture = frame.IsPicture();
    fields.Set(12, kPageViewItem);
    WriteRect(fields, 32, frame.pictureRectMm);
    fields.Set(56, frame.pictureSize.cx);
    fields.Set(60, frame.pictureSize.cy);
    // The page rectangle is stored twice, here in hundredths and from 1192 as exact doubles. The
    // picture rectangle exists in hundredths alone, and `ReadFrame` needs both forms of the page
    // rectangle to restore it.
    WriteRect(fields, 64, frame.pageRectMm);
    fields.Set(80, 1.0F);  // scale
    fields.Set(84, uint8_t{hasPicture});
    fields.Set(85, uint8_t{frame.isSelectable});
    fields.Set(86, uint8_t{frame.isSelected});
    fields.Set(87, uint8_t{frame.isHighlighted});
    // A path that doesn't fit leaves this field empty; `AppendLongPaths` then puts it behind the
    // frames. The display path and the label have no such second place.
    fields.SetPath(88, kPathSize, frame.picturePath);
    fields.SetPath(344, kPathSize, frame.displayPath);
    fields.Set(601, uint8_t{frame.isMirroredH});
    fields.Set(602, uint8_t{frame.isMirroredV});
    fields.Set(604, static_cast<int16_t>(frame.uprightTurns));
    fields.Set(612, uint8_t{hasPicture});  // its picture must be read
    fields.Set(1176, frame.angle);
    fields.Set(1184, static_cast<int16_t>(frame.page));
    fields.Set(1192, frame.pageRectMm.x);
    fields.Set(1200, frame.pageRectMm.y);
    fields.Set(1208, frame.pageRectMm.width);
    fields.Set(1216, frame.pageRectMm.height);
    fields.Set(1224, uint8_t{frame.croppingMode});
    WriteTextBlock(fields, kOuterText, frame.outerText);
    fields.Set(17908, uint8_t{frame.isTextFrame});
    fields.Set(17909, uint8_t{frame.showOverflowMark});
    fields.Set(17910, uint8_t{frame.isTemplateFrame});
    WriteTextBlock(fields, kInnerText, frame.innerText);
    // `ReadPicturesRecord` finds the frame again by this number, so it has to be the same in both
    // records.
    fields.Set(34600, frame.layerNumber);
    fields.Set(34604, frame.linkedLayer);
    fields.SetPath(34608, kPathSize, frame.frameLabel);
    for (size_t i = 0; i < frame.borders.size(); ++i) {
        // Each border takes 20 bytes, the last two unused: the second starts at 34884. From 34864
        // to the end of the frame there are 104 bytes, room for five.
        const size_t at = 34864 + i * 20;
        fields.Set(at, uint8_t{frame.borders[i].on});
        fields.Set(at + 4, frame.borders[i].size);
        fields.Set(at + 8, frame.borders[i].distance);
        fields.Set(at + 12, frame.borders[i].red);
        fields.Set(at + 14, frame.borders[i].green);
        fields.Set(at + 16, frame.borders[i].blue);
    }
}

LayoutFrame ReadFrame(std::span<const uint8_t> record) {
    const StoredFields fields(record);
    LayoutFrame frame;
    // Has to be set before the picture rectangle, which is restored from it.
    frame.pageRectMm = {fields.Get<double>(1192), fields.Get<double>(1200),
                        fields.Get<double>(1208), fields.Get<double>(1216)};
    frame.pictureRectMm =
        RestorePictureRect(frame.pageRectMm, ReadRect(fields, 64), ReadRect(fields, 32));
    frame.pictureSize = {fields.Get<int32_t>(56), fields.Get<int32_t>(60)};
    frame.isSelectable = fields.GetFlag(85);
    frame.isSelected = fields.GetFlag(86);
    frame.isHighlighted = fields.GetFlag(87);
    // Empty for a long path until `ReadLongPaths` has run, after all frames are read.
    frame.picturePath = fields.GetText(88, kPathSize);
    frame.displayPath = fields.GetText(344, kPathSize);
    frame.isMirroredH = fields.GetFlag(601);
    frame.isMirroredV = fields.GetFlag(602);
    frame.uprightTurns = fields.Get<int16_t>(604) & 3;
    frame.angle = fields.Get<double>(1176);
    frame.page = fields.Get<int16_t>(1184);
    frame.croppingMode = fields.GetFlag(1224);
    frame.outerText = ReadTextBlock(fields, kOuterText);
    frame.isTextFrame = fields.GetFlag(17908);
    frame.showOverflowMark = fields.GetFlag(17909);
    frame.isTemplateFrame = fields.GetFlag(17910);
    frame.innerText = ReadTextBlock(fields, kInnerText);
    frame.layerNumber = fields.Get<uint32_t>(34600);
    frame.linkedLayer = fields.Get<uint32_t>(34604);
    frame.frameLabel = fields.GetText(34608, kPathSize);
    for (size_t i = 0; i < frame.borders.size(); ++i) {
        const size_t at = 34864 + i * 20;
        frame.borders[i] = {fields.Get<uint8_t>(at),       fields.Get<int32_t>(at + 4),
                            fields.Get<int32_t>(at + 8),   fields.Get<uint16_t>(at + 12),
                            fields.Get<uint16_t>(at + 14), fields.Get<uint16_t>(at + 16)};
    }
    return frame;
}

// --- The document ---------------------------------------------------------------------------

std::vector<uint8_t> MakeDocumentRecord(const LayoutPrefs& prefs) {
    // Packed without gaps, unlike the records of fixed places: `ReadDocumentRecord` must read the
    // same fields in the same order and widths, 8, 8 and 1 bytes.
    std::vector<uint8_t> record;
    AppendField(record, prefs.documentFile.size);
    AppendField(record, prefs.documentFile.modified);
    AppendField(record, uint8_t{prefs.isSaved});
    return record;
}

void ReadDocumentRecord(std::span<const uint8_t> record, LayoutPrefs& prefs) {
    FieldReader reader(record);
    prefs.documentFile.size = reader.Read<int64_t>();
    prefs.documentFile.modified = reader.Read<int64_t>();
    prefs.isSaved = reader.Read<uint8_t>() != 0;
}

// --- The pages ------------------------------------------------------------------------------

constexpr size_t kVersionSize = 256;
// The number of frames at 268 takes the last two bytes. The first frame starts at 270, the second
// at 270 + 34968 = 35238.
constexpr size_t kPagesHeaderSize = 270;
constexpr int32_t kRestorable = 2;  // other kinds were made before changes of settings

// Paths that are too long for their record follow behind the frames: the number of the frame, the
// length and the bytes of its path.
void AppendLongPaths(std::vector<uint8_t>& record, const PageLayout& layout) {
    for (size_t i = 0; i < layout.frames.size(); ++i) {
        const std::string& path = layout.frames[i].picturePath;
        // The counterpart of the test in `SetPath`: exactly the paths that it stores as empty are
        // appended here.
        if (path.size() < kPathSize) continue;
        AppendField(record, static_cast<uint32_t>(i));
        AppendField(record, static_cast<uint32_t>(path.size()));
        AppendBytes(record, {reinterpret_cast<const uint8_t*>(path.data()), path.size()});
    }
}

void ReadLongPaths(std::span<const uint8_t> data, PageLayout& layout) {
    FieldReader reader(data);
    while (reader.Left() > 0 && !reader.Failed()) {
        const auto index = reader.Read<uint32_t>();
        const auto path = reader.ReadBytes(reader.Read<uint32_t>());
        // An index without a frame is passed over only after its path has been read, so that the
        // next entry is still found at its start.
        if (index < layout.frames.size() && !path.empty())
            layout.frames[index].picturePath.assign(path.begin(), path.end());
    }
}

std::vector<uint8_t> MakePagesRecord(const PageLayout& layout) {
    // Filled with zeros and large enough for all the frames: three of them take 270 + 3 * 34968 =
    // 105174 bytes.
    std::vector<uint8_t> record(kPagesHeaderSize + layout.frames.size() * kFrameSize);
    Fields header(record);
    header.SetText(0, kVersionSize, GetVersionString());
    header.Set(256, kRestorable);
    header.Set(260, static_cast<int16_t>(layout.pageCount));
    header.Set(262, static_cast<int16_t>(layout.currentPage));
    header.Set(264, static_cast<int32_t>(kFrameSize));
    header.Set(268, static_cast<int16_t>(layout.frames.size()));
    for (size_t i = 0; i < layout.frames.size(); ++i) {
        WriteFrame(std::span(record).subspan(kPagesHeaderSize + i * kFrameSize, kFrameSize),
                   layout.frames[i]);
    }
    // Comes last because appending may move the bytes to other memory, after which `header` would
    // point to the old ones.
    AppendLongPaths(record, layout);
    return record;
}

// The kind, the frame size and the length decide whether a record is read; the version text isn't
// compared. A record too short for its header gives zeros, so its kind isn't `kRestorable` and
// nothing is returned. No frames at all is a valid layout.
std::optional<PageLayout> ReadPagesRecord(std::span<const uint8_t> record) {
    const StoredFields header(record);
    // A negative number counts as none; cast to `size_t` directly, it would become huge.
    const auto frames = static_cast<size_t>(std::max<int16_t>(0, header.Get<int16_t>(268)));
    if (header.Get<int32_t>(256) != kRestorable || header.Get<int32_t>(264) != kFrameSize ||
        record.size() < kPagesHeaderSize + frames * kFrameSize)
        return std::nullopt;
    PageLayout layout;
    layout.pageCount = header.Get<int16_t>(260);
    layout.currentPage = header.Get<int16_t>(262);
    for (size_t i = 0; i < frames; ++i)
        layout.frames.push_back(
            ReadFrame(record.subspan(kPagesHeaderSize + i * kFrameSize, kFrameSize)));
    ReadLongPaths(record.subspan(kPagesHeaderSize + frames * kFrameSize), layout);
    return layout;
}

// --- The pictures of the frames -------------------------------------------------------------

std::vector<uint8_t> MakePicturesRecord(const PageLayout& layout) {
    std::vector<uint8_t> record;
    for (const LayoutFrame& frame : layout.frames) {
        // A sample of 0 stands for none here, and the frame gets no entry; after loading it has
        // the values of a new frame.
        if (frame.pixelSample == 0) continue;
        AppendField(record, frame.layerNumber);
        AppendField(record, frame.pixelSample);
        // The length goes before the text because entries differ in size: with a time of 19 bytes
        // an entry takes 4 + 8 + 4 + 19 = 35.
        AppendField(record, static_cast<uint32_t>(frame.timeTaken.size()));
        record.insert(record.end(), frame.timeTaken.begin(), frame.timeTaken.end());
    }
    return record;
}

void ReadPicturesRecord(std::span<const uint8_t> record, PageLayout& layout) {
    for (FieldReader reader(record); reader.Left() > 0 && !reader.Failed();) {
        LayoutFrame* const frame = layout.FindFrame(reader.Read<uint32_t>());
        const auto sample = reader.Read<uint64_t>();
        const auto taken = reader.ReadBytes(reader.Read<uint32_t>());
        // Tested after all parts of the entry are read, so that an entry that is passed over
        // doesn't put the following ones out of step. An entry that is cut off changes no frame.
        if (!frame || !frame->IsPicture() || reader.Failed()) continue;
        frame->pixelSample = sample;
        frame->timeTaken.assign(taken.begin(), taken.end());
    }
}

// --- Guides and grid ------------------------------------------------------------------------

constexpr int32_t kGuidesVersion = 3;
constexpr size_t kGuidesHeaderSize = 80;
// Two flags, the page at 2 and the position at 8; bytes 4 to 7 stay zero.
constexpr size_t kGuideSize = 16;

std::vector<uint8_t> MakeGuidesRecord(const PageLayout& layout) {
    std::vector<uint8_t> record(kGuidesHeaderSize + layout.guides.size() * kGuideSize);
    Fields fields(record);
    const GridSettings& grid = layout.grid;
    fields.Set(0, kGuidesVersion);
    fields.Set(8, uint8_t{grid.isShown});
    fields.Set(12, static_cast<int32_t>(grid.mode));
    fields.Set(16, static_cast<int32_t>(grid.unit));
    fields.Set(24, grid.offsetX);
    fields.Set(32, grid.offsetY);
    fields.Set(40, grid.spacingX);
    fields.Set(48, grid.spacingY);
    fields.Set(56, grid.color & 0xFFFFFF);  // red, green and blue, a byte each
    fields.Set(64, int32_t{layout.templatesShown});
    fields.Set(68, int32_t{layout.guidesShown});
    // `ReadGuidesRecord` goes by the length of the record instead of this number.
    fields.Set(72, static_cast<int32_t>(layout.guides.size()));
    fields.Set(76, int32_t{layout.textBoxesShown});
    for (size_t i = 0; i < layout.guides.size(); ++i) {
        const size_t at = kGuidesHeaderSize + i * kGuideSize;
        fields.Set(at, uint8_t{1});  // in use
        fields.Set(at + 1, uint8_t{layout.guides[i].isHorizontal});
        fields.Set(at + 2, static_cast<int16_t>(layout.guides[i].page));
        fields.Set(at + 8, layout.guides[i].position);
    }
    return record;
}

void ReadGuidesRecord(std::span<const uint8_t> record, PageLayout& layout) {
    const StoredFields fields(record);
    // With another version or a short record, the layout keeps the grid, switches and guides that
    // it had.
    if (fields.Get<int32_t>(0) != kGuidesVersion || record.size() < kGuidesHeaderSize) return;
    layout.grid = {.isShown = fields.GetFlag(8),
                   .mode = static_cast<GridSpacing>(fields.Get<int32_t>(12)),
                   .unit = static_cast<LayoutUnit>(fields.Get<int32_t>(16)),
                   .offsetX = fields.Get<double>(24),
                   .offsetY = fields.Get<double>(32),
                   .spacingX = fields.Get<double>(40),
                   .spacingY = fields.Get<double>(48),
                   .color = fields.Get<uint32_t>(56) & 0xFFFFFF};
    layout.templatesShown = fields.Get<int32_t>(64) != 0;
    layout.guidesShown = fields.Get<int32_t>(68) != 0;
    layout.textBoxesShown = fields.Get<int32_t>(76) != 0;
    // Takes whole guides alone: of a record of 120 bytes it reads those at 80 and 96, and leaves
    // the 8 bytes at 112.
    for (size_t at = kGuidesHeaderSize; at + kGuideSize <= record.size(); at += kGuideSize) {
        if (!fields.GetFlag(at)) continue;
        layout.guides.push_back(
            {fields.GetFlag(at + 1), fields.Get<int16_t>(at + 2), fields.Get<double>(at + 8)});
    }
}

// The layout is there again when its window opens, and others may have the names of its pictures
// by then.
const RenameFollower kStoredPictures([](const RenamedPaths& renamed) {
    // Loads the layout anew for each call and writes it back only if `FollowMovedPictures` reports
    // a change, which spares writing megabytes for renames that don't concern it.
    std::optional<PageLayout> layout = LoadStoredLayout(gPreferenceFile);
    if (layout && FollowMovedPictures(*layout, renamed)) StoreLayout(gPreferenceFile, *layout);
});

}  // namespace

LayoutPrefs LoadLayoutPrefs(const ResourceFile& store, bool isMetric) {
    LayoutPrefs prefs;
    // Set before the early return below, so it holds for people without a usable record; a stored
    // unit replaces it.
    prefs.unit = isMetric ? LayoutUnit::kCm : LayoutUnit::kInch;
    const auto record = ViewResource(store, kPrefsType, kPrefsId);
    // Returning here also leaves out the document record, so `isSaved` stays false.
    if (!record || record->size() != kPrefsSize) return prefs;
    const StoredFields fields(*record);
    // A value out of range gives way to the default, not to the nearer limit: a long side of 0.05
    // becomes 15. NaN fails both comparisons and gives the default too.
    const auto number = [&](size_t offset, double least, double most, double otherwise) {
        const auto value = fields.Get<double>(offset);
        return value >= least && value <= most ? value : otherwise;
    };
    const auto mode = fields.Get<int32_t>(0);
    // The numbers 1, 2, 4 and 5 are accepted; 3 and others become `kLongSide`.
    prefs.size = {mode == 1 || mode == 2 || mode == 4 || mode == 5 ? static_cast<SizeMode>(mode)
                                                                   : SizeMode::kLongSide,
                  number(8, 0.1, 1000, 15), number(16, 0.1, 1000, 10), number(24, 1, 100'000, 300)};
    // The settings know two units, so the other stored numbers are folded into them: below 3
    // centimetres, from 3 on inches.
    prefs.unit = fields.Get<int32_t>(32) >= 3 ? LayoutUnit::kInch : LayoutUnit::kCm;
    prefs.imageTextChoice = std::clamp(fields.Get<int32_t>(36), 1, 4);
    prefs.defaultTextStyle = ReadTextStyle(fields, 40);
    prefs.printerProfile = fields.GetText(316, kProfileNameSize);
    prefs.intent = std::clamp(fields.Get<int32_t>(576), 0, 3);
    prefs.pageWindowRect = {fields.Get<int32_t>(580), fields.Get<int32_t>(584),
                            fields.Get<int32_t>(588), fields.Get<int32_t>(592)};
    prefs.documentPath = fields.GetText(596, kPathSize);
    prefs.newPageTemplate = fields.GetText(852, kPathSize);
    prefs.slotFitting = {fields.GetFlag(1108), fields.GetFlag(1109)};
    prefs.usesTemplateForNewPages = fields.GetFlag(1110);
    prefs.fitsTemplateToPaper = fields.GetFlag(1111);
    prefs.minimumBorder = {std::clamp(fields.Get<int32_t>(1112), 0, 1000),
                           std::clamp(fields.Get<int32_t>(1116), 0, 1000)};
    const auto kind = fields.Get<int32_t>(1128);
    prefs.listKind =
        kind >= 1 && kind <= 5 ? static_cast<ImageListKind>(kind) : ImageListKind::kFolders;
    prefs.sourceIndex = std::max<int>(1, fields.Get<int16_t>(1132));
    prefs.browserFolder = fields.GetText(1134, kPathSize);
    prefs.defaultProfile = fields.GetText(1390, kProfileNameSize);
    // The state of the document has a record of its own; without it the mark and `isSaved` keep
    // their defaults.
    if (const auto document = ViewResource(store, kPrefsType, kDocumentId))
        ReadDocumentRecord(*document, prefs);
    return prefs;
}

bool SaveLayoutPrefs(ResourceFile& store, const LayoutPrefs& prefs) {
    // Starts as zeros, so that the places without a field, such as 1120 to 1127, have a defined
    // content.
    std::vector<uint8_t> record(kPrefsSize);
    Fields fields(record);
    fields.Set(0, static_cast<int32_t>(prefs.size.mode));
    fields.Set(8, prefs.size.longSide);
    fields.Set(16, prefs.size.shortSide);
    fields.Set(24, prefs.size.resolution);
    fields.Set(32, static_cast<int32_t>(prefs.unit));
    fields.Set(36, int32_t{prefs.imageTextChoice});
    WriteTextStyle(fields, 40, prefs.defaultTextStyle);
    fields.SetPath(316, kProfileNameSize, prefs.printerProfile);
    fields.Set(576, int32_t{prefs.intent});
    const RECT& window = prefs.pageWindowRect;
    fields.Set(580, window.left);
    fields.Set(584, window.top);
    fields.Set(588, window.right);
    fields.Set(592, window.bottom);
    fields.SetPath(596, kPathSize, prefs.documentPath);
    fields.SetPath(852, kPathSize, prefs.newPageTemplate);
    fields.Set(1108, uint8_t{prefs.slotFitting.rotatesToFit});
    fields.Set(1109, uint8_t{prefs.slotFitting.cropsToFill});
    fields.Set(1110, uint8_t{prefs.usesTemplateForNewPages});
    fields.Set(1111, uint8_t{prefs.fitsTemplateToPaper});
    fields.Set(1112, prefs.minimumBorder.cx);
    fields.Set(1116, prefs.minimumBorder.cy);
    fields.Set(1128, static_cast<int32_t>(prefs.listKind));
    fields.Set(1132, static_cast<int16_t>(prefs.sourceIndex));
    fields.SetPath(1134, kPathSize, prefs.browserFolder);
    fields.SetPath(1390, kProfileNameSize, prefs.defaultProfile);
    ResourceBatch batch(store);
    // The first call that fails ends the chain, so `Commit` runs only when both records were
    // added.
    return AddResource(store, kPrefsType, kPrefsId, record, "") &&
           AddResource(store, kPrefsType, kDocumentId, MakeDocumentRecord(prefs), "") &&
           batch.Commit();
}

std::string GetDocumentFolder(const LayoutPrefs& prefs) {
    // A document path too long for its field is loaded as empty, so after a restart this leads to
    // the pictures folder. When that can't be found either, the result is empty.
    return prefs.documentPath.empty() ? GetPicturesFolder().value_or("")
                                      : SplitPath(prefs.documentPath).folder;
}

bool StoreLayout(ResourceFile& store, const PageLayout& layout) {
    // One batch for all three, because the pictures record refers to layer numbers in the pages
    // record.
    ResourceBatch batch(store);
    return AddResource(store, kLayoutType, kPagesId, MakePagesRecord(layout), "") &&
           AddResource(store, kLayoutType, kGuidesId, MakeGuidesRecord(layout), "") &&
           AddResource(store, kLayoutType, kPicturesId, MakePicturesRecord(layout), "") &&
           batch.Commit();
}

std::optional<PageLayout> LoadStoredLayout(const ResourceFile& store) {
    const auto pages = ViewResource(store, kLayoutType, kPagesId);
    if (!pages) return std::nullopt;
    std::optional<PageLayout> layout = ReadPagesRecord(*pages);
    if (!layout) return std::nullopt;
    // Guides and pictures may be missing without harm to the rest; without usable pages there is
    // no layout to fill them into.
    if (const auto guides = ViewResource(store, kLayoutType, kGuidesId))
        ReadGuidesRecord(*guides, *layout);
    if (const auto pictures = ViewResource(store, kLayoutType, kPicturesId))
        ReadPicturesRecord(*pictures, *layout);
    // Runs once all three records are in, since the readers take over some numbers, such as the
    // page of a frame, without limits.
    MakeSound(*layout);
    return layout;
}

void FollowTurnedFiles(ResourceFile& store, const std::vector<std::string>& paths) {
    // Spares loading the whole layout when no file was turned.
    if (paths.empty()) return;
    std::optional<PageLayout> layout = LoadStoredLayout(store);
    if (!layout) return;
    bool isChanged = false;
    for (const LayoutFrame& frame : layout->frames) {
        // Paths are compared byte by byte, so they must be spelled as the frame has them.
        if (std::ranges::find(paths, frame.picturePath) != paths.end())
            isChanged |= TakeUprightTurns(*layout, frame.layerNumber, 0);
    }
    if (isChanged) StoreLayout(store, *layout);
}

}  // namespace qm
