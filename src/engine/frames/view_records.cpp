/*
 * Keeps the state of windows and preview as fixed-layout records in resource files, preferences
 * for some and the session for others. Ids computed from orientation, kind of original or zoom
 * give different views their own records, so reading and saving must describe a view alike. Most
 * readers check version and values and return nothing for a record they can't use. Dialog
 * positions are also held in memory, where changes stay until they are saved.
 */
#include "engine/frames/view_records.h"

#include <cmath>

#include "engine/settings/session_records.h"

namespace qm {
namespace {

constexpr FourCharCode kPositionsType = MakeFourCharCode("DPOS");
constexpr FourCharCode kSizeType = MakeFourCharCode("DSiz");
constexpr FourCharCode kZoomType = MakeFourCharCode("ZInf");
constexpr FourCharCode kRelativeZoomType = MakeFourCharCode("rZSz");
constexpr FourCharCode kBoxType = MakeFourCharCode("PvBx");
constexpr FourCharCode kScreenType = MakeFourCharCode("GEOM");
constexpr FourCharCode kParametersType = MakeFourCharCode("PSPa");
// Dialog positions and screen geometry are saved under this id but looked up as the first of their
// type, so reading them doesn't depend on it.
constexpr int32_t kListId = 16000;
constexpr int32_t kFirstId = 128;

// The bytes of these structs are the stored format. Reserved fields fill the gaps that alignment
// would leave, so every written byte has a defined value, and the size checks catch a changed
// layout.
struct SizeRecord {
    uint16_t version = 1;
    uint8_t reserved2[2] = {};
    int32_t width = 0;
    int32_t height = 0;
    int16_t rightMargin = 0;
    int16_t bottomMargin = 0;
};
static_assert(sizeof(SizeRecord) == 16);

struct BoxRecord {
    int32_t version = 1;
    uint8_t reserved4[4] = {};
    DoubleRect box;
    uint8_t isValid = 0;
    uint8_t reserved41[7] = {};
};
static_assert(sizeof(BoxRecord) == 48);

struct ZoomRecord {
    uint16_t version = 1;
    uint8_t reserved2[6] = {};
    DoubleRect area;
    int32_t width = 0;
    int32_t height = 0;
};
static_assert(sizeof(ZoomRecord) == 48);

int32_t ZoomId(bool axesSwapped) { return kFirstId + axesSwapped; }

// Kinds without a further number start at 128, further ones at 130, and negatives lie 50 higher:
// further kind 3 as a negative gives 130 + 3 + 50 = 183. Numbers up to 47 stay below the
// negatives, which begin at 178.
int32_t BoxId(const OriginalKind& kind, bool isNegative) {
    const int32_t id = kind.furtherKindInUse
                           ? kFirstId + 2 + std::max<int32_t>(kind.furtherKindNumber, 0)
                           : kFirstId + kind.transparent;
    return id + (isNegative ? 50 : 0);
}

// Stored bytes can form NaN, which would slip through a test such as width <= 0, because
// comparisons with it are false.
bool IsFinite(const DoubleRect& rect) {
    return std::isfinite(rect.x) && std::isfinite(rect.y) && std::isfinite(rect.width) &&
           std::isfinite(rect.height);
}

// Whether the stored control has the shape of the image, give or take two pixels.
bool FitsImage(const SizeRecord& record, double ratio) {
    // The ratio is height to width as shown. For 0.5 and a height of 300 the expected width is
    // 600, so 598 to 602 fit. A NaN ratio, from an image of 0 by 0, fails both comparisons and is
    // refused.
    const double expectedWidth = std::trunc(record.height / ratio);
    return expectedWidth >= record.width - 2.0 && expectedWidth <= record.width + 2.0;
}

DialogPositions gPositions;

}  // namespace

const DialogPositions& gDialogPositions = gPositions;
DialogPositions& WritableDialogPositions() { return gPositions; }

// Changes the positions in memory only; SaveDialogPositions writes them out.
void StoreDialogPosition(int slot, POINT position) {
    if (slot >= 0 && slot < kDialogSlots) WritableDialogPositions()[slot] = position;
}

bool SaveDialogPositions(ResourceFile& preferences) {
    return ReplaceAllResources(preferences, kPositionsType, kListId, RecordBytes(gDialogPositions),
                               "Dialog Positions");
}

bool LoadDialogPositions(const ResourceFile& preferences) {
    const auto id = GetResourceIdByIndex(preferences, kPositionsType, 1);
    return id && ReadResourceRecord(preferences, kPositionsType, *id, gPositions);
}

// The kind gives a base below 100 and each further property adds its own amount, so combinations
// don't collide. Further kind 3 with swapped axes, a wide extent and zoom gives 4 + 100 + 1000 +
// 4000 = 5104.
int32_t ComputePreviewSizeId(const PreviewView& view) {
    int32_t id = view.kind.transparent ? 51 : 50;
    if (view.kind.furtherKindInUse) {
        const int32_t number = view.kind.furtherKindNumber;
        // Further kinds 1 to 9 get bases 2 to 10; all other numbers share base 1.
        id = number >= 1 && number <= 9 ? number + 1 : 1;
    }
    if (view.axesSwapped) id += 100;
    if (view.reflectiveExtent.cx > view.reflectiveExtent.cy) id += 1000;
    if (view.isZoomed) id += 4000;
    return id;
}

std::optional<PreviewSize> ReadPreviewSize(const ResourceFile& preferences, const PreviewView& view,
                                           double imageWidth, double imageHeight) {
    SizeRecord record;
    if (!ReadResourceRecord(preferences, kSizeType, ComputePreviewSizeId(view), record) ||
        record.version != 1 || record.width <= 0 || record.height <= 0) {
        return std::nullopt;
    }
    // Swapped axes show the image turned, so its width becomes the height of the control.
    const double ratio = view.axesSwapped ? imageWidth / imageHeight : imageHeight / imageWidth;
    if (!FitsImage(record, ratio)) return std::nullopt;
    return PreviewSize{record.width, record.height, record.rightMargin, record.bottomMargin};
}

bool SavePreviewSize(ResourceFile& preferences, const PreviewView& view, const PreviewSize& size) {
    const SizeRecord record = {1, {}, size.width, size.height, size.rightMargin, size.bottomMargin};
    return AddResource(preferences, kSizeType, ComputePreviewSizeId(view), RecordBytes(record),
                       "Dialog Size");
}

std::optional<ZoomInfo> ReadZoomInfo(const ResourceFile& preferences, bool axesSwapped) {
    ZoomRecord record;
    // Both sides must be positive, since SaveRelativeZoomSize divides by one of them.
    if (!ReadResourceRecord(preferences, kZoomType, ZoomId(axesSwapped), record) ||
        record.version != 1 || !IsFinite(record.area) || record.width <= 0 || record.height <= 0) {
        return std::nullopt;
    }
    return ZoomInfo{record.area, {record.width, record.height}};
}

bool SaveZoomInfo(ResourceFile& preferences, bool axesSwapped, const ZoomInfo& info) {
    const ZoomRecord record = {1, {}, info.area, info.preview.cx, info.preview.cy};
    return AddResource(preferences, kZoomType, ZoomId(axesSwapped), RecordBytes(record),
                       "Zoom Info");
}

float ReadRelativeZoomSize(const ResourceFile& preferences) {
    float size = 1;
    // The result needs no test: 1 is set beforehand, and anything read must still be finite and
    // above 0.
    ReadResourceRecord(preferences, kRelativeZoomType, kFirstId, size);
    return std::isfinite(size) && size > 0 ? size : 1;
}

// Needs a zoom record for the same orientation and fails without one. The factor itself is a
// single record that both orientations share.
bool SaveRelativeZoomSize(ResourceFile& preferences, bool axesSwapped, SIZE preview) {
    const std::optional<ZoomInfo> zoom = ReadZoomInfo(preferences, axesSwapped);
    if (!zoom) return false;
    const SIZE& then = zoom->preview;
    // Compares along the side that was longer then, or the height if both were equal: 800 by 600
    // then and 400 by 300 now gives 0.5.
    const float size =
        then.cx > then.cy ? float(preview.cx) / float(then.cx) : float(preview.cy) / float(then.cy);
    return AddResource(preferences, kRelativeZoomType, kFirstId, RecordBytes(size),
                       "Relative Zoom Size");
}

std::optional<DoubleRect> ReadPreviewBox(const ResourceFile& session, const OriginalKind& kind,
                                         bool isNegative) {
    BoxRecord record;
    if (!ReadResourceRecord(session, kBoxType, BoxId(kind, isNegative), record) ||
        record.version != 1 || !IsFinite(record.box)) {
        return std::nullopt;
    }
    return record.box;
}

bool SavePreviewBox(ResourceFile& session, const OriginalKind& kind, bool isNegative,
                    const DoubleRect& box) {
    const BoxRecord record = {1, {}, box, true, {}};
    return AddResource(session, kBoxType, BoxId(kind, isNegative), RecordBytes(record),
                       "PreviewBox");
}

bool SaveScreenGeometry(ResourceFile& preferences, const RECT& desktop,
                        const PreviewView* dropOnSmaller) {
    RECT stored;
    const auto id = GetResourceIdByIndex(preferences, kScreenType, 1);
    const bool known = id && ReadResourceRecord(preferences, kScreenType, *id, stored);
    if (known && stored == desktop) return true;
    // An unknown former screen counts as smaller, and one shorter side is enough: going from 1920
    // by 1080 to 2560 by 1000 drops the size.
    const bool smaller = !known || desktop.right < stored.right || desktop.bottom < stored.bottom;
    ResourceBatch batch(preferences);
    if (dropOnSmaller && smaller) {
        RemoveResource(preferences, kSizeType, ComputePreviewSizeId(*dropOnSmaller));
    }
    // The commit comes last and only after the new geometry was stored, so a failed replacement
    // returns false without it.
    return ReplaceAllResources(preferences, kScreenType, kListId, RecordBytes(desktop),
                               "Screen_Geometry") &&
           batch.Commit();
}

bool WritePreviewParamRecord(ResourceFile& session, const PreviewParameters& parameters) {
    return ReplaceAllResources(session, kParametersType, kFirstId, RecordBytes(parameters),
                               "PreviewParam");
}

std::optional<PreviewParameters> ReadPreviewParamRecord(const ResourceFile& session) {
    PreviewParameters parameters;
    // The record has no version of its own, so the version of the frame inside it decides whether
    // the whole can be used.
    if (!ReadResourceRecord(session, kParametersType, kFirstId, parameters) ||
        parameters.frame.version != kFrameSettingsVersion) {
        return std::nullopt;
    }
    return parameters;
}

}  // namespace qm
