/*
 * Turns the light table's state into records of fixed layout and back: the window layout, presets,
 * the selection of the overview, the last export path and a few yes-or-no answers. A layout goes
 * through `EncodeLayout` and `DecodeLayout`, which both walk `VisitLayout`, so the place and range
 * of a field are stated once. Presets are whole layouts stored under a name, of which
 * `TakePresetFields` picks the part that is applied or compared. The records lie in
 * `gPreferenceFile`, except for the save-to-album flag in `gSessionFile`. Replacing a preset and
 * turning the undo records take several steps, which are held together by a `ResourceBatch`.
 */
#include "engine/lighttable/light_table_records.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/name_order.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr FourCharCode kLastLayoutType = MakeFourCharCode("LTDl");
constexpr FourCharCode kPresetType = MakeFourCharCode("LTPr");
constexpr FourCharCode kUndoType = MakeFourCharCode("LTUR");
constexpr FourCharCode kSelectionType = MakeFourCharCode("LTFS");
constexpr FourCharCode kTurnNoticeType = MakeFourCharCode("LTLJ");
constexpr FourCharCode kImportType = MakeFourCharCode("LTAI");
constexpr FourCharCode kExportType = MakeFourCharCode("LTUP");
constexpr FourCharCode kSaveToAlbumType = MakeFourCharCode("Albm");
constexpr int32_t kFirstId = 128;

constexpr int kUntitled = 1601;
constexpr int kFirstBuiltInName = 7053;
constexpr int kMostUntitled = 99;
// Shared by the overview folder of a layout, the slots of the selection and the least length of
// the export path. It is part of the stored format: the folder has to fit between offsets 8 and
// 264, and another value would shift the slots of selections already stored.
constexpr size_t kPathSize = 256;
constexpr size_t kAlbumNameSize = 64;

// One list of the fields for both directions. `field(offset, value, smallest, largest)` and
// `text(offset, size, value)` read or write.
template <class Layout, class Field, class Text>
void VisitLayout(Layout& layout, const Field& field, const Text& text) {
    // The offsets are the stored format, so moving one changes the meaning of records that exist.
    // Bytes that no field covers, such as 268 to 271, are written as zero and ignored on reading.
    constexpr int32_t kMost = 1'000'000'000;
    field(0, layout.windowWidth, 0, 100'000);
    field(4, layout.windowHeight, 0, 100'000);
    text(8, kPathSize, layout.overviewFolder);
    field(264, layout.overviewSizeClass, 1, 6);
    field(272, layout.overviewSortOrder, 0, 3);
    field(276, layout.splitRatio, 0, 1);
    field(280, layout.gridSizeClass, 1, 6);
    field(284, layout.infoPaneMode, 5, 8);
    text(288, kAlbumNameSize, layout.albumName);
    field(352, layout.overviewShown, 0, 1);
    field(353, layout.gridShown, 0, 1);
    field(356, layout.pictureChoice, 1, 4);
    field(360, layout.sidePage, 1, 3);
    field(364, layout.viewMode, 1, 3);
    field(368, layout.previewBackground, 1, 4);
    field(372, layout.previewBackgroundColor, 0, 0xFFFFFF);
    field(384, layout.fullScreenSize, 1, 3);
    field(388, layout.overviewScrollV, 0, kMost);
    field(392, layout.gridScrollV, 0, kMost);
    // Kept in two bytes, so the range has to end at 32767; a larger bound would let the cast in
    // `EncodeLayout` change the number.
    field(396, layout.gridScrollH, 0, std::numeric_limits<int16_t>::max());
    field(398, layout.maximized, 0, 1);
}

// These stand in two bytes.
constexpr bool IsShort(size_t offset) { return offset == 360 || offset == 384 || offset == 396; }

// Accepts only the exact size, since the text fields are cut out of the bytes by offset without a
// further check.
std::optional<LightTableLayout> DecodeLayout(std::span<const uint8_t> bytes) {
    if (bytes.size() != kLightTableLayoutSize) return std::nullopt;
    LightTableLayout layout;
    const auto field = [&](size_t offset, auto& value, auto smallest, auto largest) {
        using Value = std::remove_reference_t<decltype(value)>;
        if constexpr (std::is_same_v<Value, bool>) {
            value = bytes[offset] != 0;
        } else if constexpr (std::is_same_v<Value, float>) {
            const float number = ReadField<float>(bytes, offset).value_or(0);
            // A value that isn't finite leaves the default of 0.5 in place, as clamping can't
            // bring a NaN into the range.
            if (std::isfinite(number)) value = std::clamp(number, 0.0f, 1.0f);
        } else {
            // The width matters most at 396: `maximized` stands at 398, so reading four bytes
            // would mix it into the scroll position.
            const int64_t number = IsShort(offset) ? ReadField<int16_t>(bytes, offset).value_or(0)
                                                   : ReadField<int32_t>(bytes, offset).value_or(0);
            // Clamping comes before the cast, so an enum can't receive a number outside its range.
            // A stored view mode of 7 becomes 3, and an info pane mode of 0 becomes 5.
            value = static_cast<Value>(std::clamp<int64_t>(number, smallest, largest));
        }
    };
    const auto text = [&](size_t offset, size_t size, std::string& value) {
        value = LoadText({reinterpret_cast<const char*>(bytes.data()) + offset, size});
    };
    VisitLayout(layout, field, text);
    return layout;
}

std::optional<LightTableLayout> ReadLayout(FourCharCode type, int32_t id) {
    const auto data = ViewResource(gPreferenceFile, type, id);
    return data ? DecodeLayout(*data) : std::nullopt;
}

bool HasRecord(ResourceFile& file, FourCharCode type, int32_t id) {
    return ViewResource(file, type, id).has_value();
}

// The presence of the record is the answer and its single byte means nothing. Clearing a mark that
// isn't set leaves the file alone.
void WriteMark(ResourceFile& file, FourCharCode type, int32_t id, bool isSet) {
    constexpr uint8_t kNothing = 0;
    if (isSet) {
        AddResource(file, type, id, {&kNothing, 1}, "");
    } else if (HasRecord(file, type, id)) {
        RemoveResource(file, type, id);
    }
}

// What a preset describes: the way the window is divided, not what it shows.
void TakePresetFields(LightTableLayout& layout, const LightTableLayout& preset) {
    // Used both to apply a preset and to find the one that matches, so a field added here takes
    // part in both. The colour of the background isn't among them, though the background choice
    // is.
    layout.viewMode = preset.viewMode;
    layout.overviewShown = preset.overviewShown;
    layout.gridShown = preset.gridShown;
    layout.splitRatio = preset.splitRatio;
    layout.overviewSizeClass = preset.overviewSizeClass;
    layout.gridSizeClass = preset.gridSizeClass;
    layout.infoPaneMode = preset.infoPaneMode;
    layout.previewBackground = preset.previewBackground;
    layout.fullScreenSize = preset.fullScreenSize;
}

std::array<uint8_t, kLightTableLayoutSize> EncodeLayout(const LightTableLayout& layout) {
    // Starts as zeros, which also end the text fields and fill the places between the fields.
    std::array<uint8_t, kLightTableLayoutSize> record{};
    const auto field = [&](size_t offset, auto value, auto smallest, auto largest) {
        if constexpr (std::is_same_v<decltype(value), bool>) {
            record[offset] = value;
        } else if constexpr (std::is_same_v<decltype(value), float>) {
            // Written as it is; the range from 0 to 1 is enforced when the record is read.
            WriteField(std::span<uint8_t>(record), offset, value);
        } else {
            const auto number = std::clamp<int64_t>(static_cast<int64_t>(value), smallest, largest);
            if (IsShort(offset)) {
                WriteField(std::span<uint8_t>(record), offset, static_cast<int16_t>(number));
            } else {
                WriteField(std::span<uint8_t>(record), offset, static_cast<int32_t>(number));
            }
        }
    };
    // The strict comparison keeps at least one zero byte after the text. A folder of 255 bytes
    // fits, while one of 256 leaves the field empty.
    const auto text = [&](size_t offset, size_t size, const std::string& value) {
        // A path that is cut would be another one.
        if (value.size() < size)
            std::ranges::copy(value, record.begin() + static_cast<int>(offset));
    };
    VisitLayout(layout, field, text);
    return record;
}

}  // namespace

std::optional<LightTableLayout> ReadLightTableLayout() {
    return ReadLayout(kLastLayoutType, kFirstId);
}

bool WriteLightTableLayout(const LightTableLayout& layout) {
    return AddResource(gPreferenceFile, kLastLayoutType, kFirstId, EncodeLayout(layout), "");
}

// --- Presets --------------------------------------------------------------------------------

LightTableLayout WithBuiltInLayout(LightTableLayout layout, BuiltInLayout preset) {
    // The splitter, the folder, the album and the scroll positions are left as they were given.
    // Only `kAlbum` hides the overview and only `kOverview` hides the grid; the other presets show
    // both.
    if (preset == BuiltInLayout::kCustom) return layout;
    layout.overviewSizeClass = 2;
    layout.gridSizeClass = 3;
    layout.infoPaneMode = 7;
    layout.previewBackground = 1;
    layout.fullScreenSize = 2;
    layout.overviewShown = preset != BuiltInLayout::kAlbum;
    layout.gridShown = preset != BuiltInLayout::kOverview;
    layout.viewMode = preset == BuiltInLayout::kPreviewInAlbum ? LightTableViewMode::kPreviewInAlbum
                      : preset == BuiltInLayout::kPreviewInOverview
                          ? LightTableViewMode::kPreviewInOverview
                          : LightTableViewMode::kNormal;
    return layout;
}

LightTableLayout WithLayoutPreset(LightTableLayout layout, const LightTableLayout& preset) {
    TakePresetFields(layout, preset);
    return layout;
}

std::vector<LayoutPreset> ListLayoutPresets() {
    std::vector<LayoutPreset> presets;
    for (int i = 0; i < kBuiltInLayouts; ++i) {
        // The enum counts from 1 and the list from 0, so position 5 holds `kCustom`, with a plain
        // default layout that `FindMatchingPreset` doesn't compare.
        const LightTableLayout layout = WithBuiltInLayout({}, static_cast<BuiltInLayout>(i + 1));
        presets.push_back({LoadString(kFirstBuiltInName + i), 0, layout});
    }
    const int count = CountResources(gPreferenceFile, kPresetType);
    // Resource indexes count from 1, unlike the positions in the list.
    for (int i = 1; i <= count; ++i) {
        const auto id = GetResourceIdByIndex(gPreferenceFile, kPresetType, i);
        const auto name = GetResourceNameByIndex(gPreferenceFile, kPresetType, i);
        const auto layout = id ? ReadLayout(kPresetType, *id) : std::nullopt;
        // Id 0 marks a built-in preset, so a record with that id is left out. So is one whose size
        // isn't that of a layout.
        if (name && layout && *id != 0) presets.push_back({*name, *id, *layout});
    }
    // Sorting starts behind the built-in ones, because `FindMatchingPreset` relies on their
    // positions. Presets whose names compare as equal stay in the order of the file.
    std::stable_sort(presets.begin() + kBuiltInLayouts, presets.end(),
                     [](const LayoutPreset& a, const LayoutPreset& b) {
                         return CompareNames(a.name, b.name) < 0;
                     });
    return presets;
}

// Tries the numbers from 1 upwards: if 1 and 2 are taken, the answer ends in 3. The search ends at
// 99, which is given without asking whether it is free.
std::string ProposePresetName() {
    const std::string base = LoadString(kUntitled);
    int number = 1;
    while (number < kMostUntitled && HasLayoutPreset(base + std::to_string(number))) ++number;
    return base + std::to_string(number);
}

bool HasLayoutPreset(const std::string& name) {
    return FindResourceByName(gPreferenceFile, kPresetType, name).has_value();
}

bool SaveLayoutPreset(const std::string& name, const LightTableLayout& layout) {
    const auto record = EncodeLayout(layout);
    // Removing the old preset and adding the new one belong together, and `Commit` is reached only
    // when the adding has succeeded. The new record takes a fresh id, so an id remembered for the
    // replaced preset may no longer be valid.
    ResourceBatch batch(gPreferenceFile);
    if (const auto old = FindResourceByName(gPreferenceFile, kPresetType, name)) {
        RemoveResource(gPreferenceFile, kPresetType, *old);
    }
    const int32_t id = NextResourceIdFrom(gPreferenceFile, kPresetType, 0);
    return AddResource(gPreferenceFile, kPresetType, id, record, name) && batch.Commit();
}

bool DeleteLayoutPreset(int32_t id) { return RemoveResource(gPreferenceFile, kPresetType, id); }

size_t FindMatchingPreset(const std::vector<LayoutPreset>& presets, const LightTableLayout& now,
                          size_t chosen) {
    // Lays the preset over the current layout and looks whether anything changed. Fields that
    // presets don't describe come from `now` on both sides and can't make a difference.
    const auto matches = [&](const LayoutPreset& preset) {
        LightTableLayout compared = now;
        TakePresetFields(compared, preset.layout);
        // The built-in ones leave the place of the splitter to the person.
        if (preset.IsBuiltIn()) compared.splitRatio = now.splitRatio;
        return compared == now;
    };
    // The position of `kCustom`, the last built-in one. The list has to begin with all the
    // built-in presets, as `ListLayoutPresets` builds it, because they are reached by position.
    constexpr size_t kCustom = kBuiltInLayouts - 1;
    // The chosen preset is asked first, so that the choice doesn't jump to another one with the
    // same layout. A choice that is out of range or built in is passed over here.
    if (chosen >= kBuiltInLayouts && chosen < presets.size() && matches(presets[chosen]))
        return chosen;
    // The person's own presets come before the built-in ones, so an own preset that equals a
    // built-in one wins.
    for (size_t i = kBuiltInLayouts; i < presets.size(); ++i) {
        if (matches(presets[i])) return i;
    }
    for (size_t i = 0; i < kCustom; ++i) {
        if (matches(presets[i])) return i;
    }
    return kCustom;
}

// --- Other records --------------------------------------------------------------------------

void SaveOverviewSelection(const std::vector<std::string>& fileNames) {
    std::vector<uint8_t> names;
    for (const std::string& name : fileNames) {
        // A name that would leave no room for the closing zero is left out rather than cut, since
        // a cut name would mean another file.
        if (name.size() >= kPathSize) continue;
        names.insert(names.end(), name.begin(), name.end());
        // Fills up to the next multiple of 256. After a first name of 10 bytes the size is 256; a
        // second one of 20 makes it 276, then 512.
        names.resize((names.size() / kPathSize + 1) * kPathSize);
    }
    // An empty selection is stored as no record at all, which reads back as an empty list.
    if (names.empty()) return WriteMark(gPreferenceFile, kSelectionType, kFirstId, false);
    AddResource(gPreferenceFile, kSelectionType, kFirstId, names, "");
}

std::vector<std::string> ReadOverviewSelection() {
    std::vector<std::string> names;
    const auto data = ViewResource(gPreferenceFile, kSelectionType, kFirstId);
    // A missing record ends the loop at once, and a last slot that isn't complete is ignored.
    for (size_t at = 0; data && at + kPathSize <= data->size(); at += kPathSize) {
        names.push_back(LoadText({reinterpret_cast<const char*>(data->data()) + at, kPathSize}));
    }
    return names;
}

bool IsLosslessTurnNoticeHidden() { return HasRecord(gPreferenceFile, kTurnNoticeType, kFirstId); }
void HideLosslessTurnNotice() { WriteMark(gPreferenceFile, kTurnNoticeType, kFirstId, true); }

bool ReadSaveToAlbumFlag() {
    const auto data = ViewResource(gSessionFile, kSaveToAlbumType, 1);
    // Unlike the marks, this record holds its answer in the first byte; a missing or empty one
    // means off.
    return data && !data->empty() && data->front() != 0;
}
void WriteSaveToAlbumFlag(bool isOn) {
    // Nothing is written when the answer stays the same, so turning the flag off without a record
    // doesn't create one.
    if (isOn == ReadSaveToAlbumFlag()) return;
    const uint8_t value = isOn;
    AddResource(gSessionFile, kSaveToAlbumType, 1, {&value, 1}, "");
}

// The mark stands for the refusal, so the import is offered as long as there is no record.
bool IsImportOffered() { return !HasRecord(gPreferenceFile, kImportType, 1); }
void SetImportOffered(bool isOffered) { WriteMark(gPreferenceFile, kImportType, 1, !isOffered); }

std::string ReadLastExportPath() {
    const auto data = ViewResource(gPreferenceFile, kExportType, kFirstId);
    if (!data) return {};
    return LoadText({reinterpret_cast<const char*>(data->data()), data->size()});
}
void WriteLastExportPath(const std::string& path) {
    std::vector<uint8_t> record(path.begin(), path.end());
    // At least 256 bytes, and always a closing zero: a path of 10 bytes takes 256, one of 300
    // takes 301. Long paths are kept whole here, unlike the folder in a layout.
    record.resize(std::max(path.size() + 1, kPathSize));
    AddResource(gPreferenceFile, kExportType, kFirstId, record, "");
}

// --- Undo -----------------------------------------------------------------------------------

namespace {

constexpr int32_t kUndoId = 128;
constexpr size_t kUndoSize = 284;
constexpr int32_t kLayoutAfter = 1000, kLayoutBefore = 1001;
constexpr int32_t kAlbumAfter = 2000, kAlbumBefore = 2001;

}  // namespace

LightTableUndo ReadLightTableUndo() {
    LightTableUndo undo;
    const auto data = ViewResource(gPreferenceFile, kUndoType, kUndoId);
    // The exact size guarantees that the reads below, up to offset 268, find their four bytes, so
    // `value()` can't fail. Otherwise the default goes back, whose action 1 means none.
    if (!data || data->size() != kUndoSize) return undo;
    const auto number = [&](size_t offset) { return ReadField<int32_t>(*data, offset).value(); };
    undo.action = number(0);
    undo.viewMode = static_cast<LightTableViewMode>(std::clamp(number(260), 1, 3));
    undo.previewBackground = std::clamp(number(264), 1, 4);
    // Keeps the three colour bytes and drops the highest one.
    undo.previewBackgroundColor = static_cast<COLORREF>(number(268)) & 0xFFFFFF;
    undo.layout = ReadLayout(kUndoType, kLayoutBefore);
    if (const auto entries = ViewResource(gPreferenceFile, kUndoType, kAlbumBefore)) {
        undo.entries = DecodeAlbumEntries(*entries, "");
    }
    return undo;
}

// Moves the layout and the album entries from their "after" ids to their "before" ids, where
// `ReadLightTableUndo` looks for them. The old "before" record goes even when no "after" record
// takes its place. The main record under `kUndoId` isn't touched.
void TurnLightTableUndo() {
    ResourceBatch batch(gPreferenceFile);
    for (const auto& [after, before] :
         {std::pair(kLayoutAfter, kLayoutBefore), std::pair(kAlbumAfter, kAlbumBefore)}) {
        if (HasRecord(gPreferenceFile, kUndoType, before)) {
            RemoveResource(gPreferenceFile, kUndoType, before);
        }
        const auto data = ViewResource(gPreferenceFile, kUndoType, after);
        if (!data) continue;
        // Copied first, since the file that the view looks into is changed by the next calls.
        const std::vector<uint8_t> copy(data->begin(), data->end());
        const std::string name = GetResourceName(gPreferenceFile, kUndoType, after).value_or("");
        AddResource(gPreferenceFile, kUndoType, before, copy, name);
        RemoveResource(gPreferenceFile, kUndoType, after);
    }
    batch.Commit();
}

}  // namespace qm
