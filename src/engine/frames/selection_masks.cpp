#include "engine/frames/selection_masks.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/given_numbers.h"
#include "engine/settings/resource_content.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kNamePrefixText = 6001;
constexpr int kShade = 40;
// Rectangles of images are far smaller; larger ones come from damaged records.
constexpr int32_t kFarthestEdge = 1 << 24;

bool IsImageRect(const RECT& rect) {
    return rect.left < rect.right && rect.top < rect.bottom && rect.left >= -kFarthestEdge &&
           rect.top >= -kFarthestEdge && rect.right <= kFarthestEdge &&
           rect.bottom <= kFarthestEdge;
}

// Of its selective layers and dust sets; empty ones too.
std::vector<std::string> ListMaskNames(const FrameSettings& frame) {
    std::vector<std::string> names;
    const auto layers = std::clamp<int>(frame.colorLayerCount, 0, kMaximumColorLayers);
    for (const SelectiveColorLayer& layer : std::span(frame.colorLayers).first(layers)) {
        names.push_back(LoadText(layer.maskName));
    }
    const auto dustSets = std::clamp<int>(frame.dustSetCount, 0, kMaximumDustSets);
    for (const DustSettings& set : std::span(frame.dustSets).first(dustSets)) {
        names.push_back(LoadText(set.maskName));
    }
    return names;
}

struct NamedMasks {
    std::set<std::string> names;
    bool areAll = true;
};

// Also those that are gone.
NamedMasks FindNamedMasks(unsigned places) {
    NamedMasks masks;
    masks.areAll = VisitUses(places, [&](const Use& use) {
                       if (!use.frame) return;
                       for (std::string& name : ListMaskNames(*use.frame))
                           masks.names.insert(std::move(name));
                   }).empty();
    return masks;
}

}  // namespace

ResourceFile& GetMaskStore(FourCharCode type) {
    return type == kRedEyeType ? gSessionFile : gPreferenceFile;
}

std::optional<SelectionMask> ReadMaskRegion(FourCharCode type, int32_t id) {
    const auto data = ViewResource(GetMaskStore(type), type, id);
    if (!data || data->size() < sizeof(RECT)) return {};
    SelectionMask mask;
    RecordFromBytes(data->first(sizeof(RECT)), mask.imageRect);
    auto region = Region::FromStored(data->subspan(sizeof(RECT)));
    if (!region || !IsImageRect(mask.imageRect)) return {};
    mask.region = std::move(*region);
    return mask;
}

std::optional<SelectionMask> ReadMaskRegion(FourCharCode type, std::string_view name) {
    const auto id = FindMaskIdByName(type, name);
    if (!id) return {};
    return ReadMaskRegion(type, *id);
}

bool IsMaskStoreFull(FourCharCode type) {
    // Places without which the program couldn't store what it needs, and would open no picture.
    constexpr int kKeptFree = 50;
    const ResourceContent* const content = GetMaskStore(type).Content();
    return content &&
           std::ranges::count(content->Slots(), nullptr, &ResourceEntry::data) <= kKeptFree;
}

std::string TextWithStoreObstacle(int textId) {
    constexpr int kTooManyMasks = 61004;
    return IsMaskStoreFull(kMaskType) ? LoadString(textId) + "\n\n" + LoadString(kTooManyMasks)
                                      : TextWithWriteObstacle(textId, gPreferenceFile.Path());
}

bool WriteMaskRecord(FourCharCode type, int32_t id, std::string_view name,
                     const SelectionMask& mask) {
    if (!GetResourceSize(GetMaskStore(type), type, id) && IsMaskStoreFull(type)) return false;
    std::vector<uint8_t> data;
    AppendBytes(data, RecordBytes(mask.imageRect));
    AppendBytes(data, mask.region.ToStored());
    return AddResource(GetMaskStore(type), type, id, data, name);
}

std::optional<int32_t> FindMaskIdByName(FourCharCode type, std::string_view name) {
    if (name.empty()) return {};
    return FindResourceByName(GetMaskStore(type), type, name);
}

bool DeleteNamedMask(FourCharCode type, std::string_view name) {
    const auto id = FindMaskIdByName(type, name);
    return !id || RemoveResource(GetMaskStore(type), type, *id);
}

bool InvertNamedMask(FourCharCode type, std::string_view name) {
    const auto id = FindMaskIdByName(type, name);
    if (!id) return false;
    auto mask = ReadMaskRegion(type, *id);
    if (!mask) return false;
    mask->region = Region(mask->imageRect) - mask->region;
    return WriteMaskRecord(type, *id, name, *mask);
}

std::string NameRedEyes(int32_t id) { return "Red_Eye." + std::to_string(id); }

NewMask ProposeMask() {
    const std::set<std::string> names = FindNamedMasks(kAllUses).names;
    int32_t id = ProposeNumber(gPreferenceFile, kMaskType, 1);
    while (names.contains(LoadString(kNamePrefixText) + std::to_string(id))) ++id;
    return {id, LoadString(kNamePrefixText) + std::to_string(id)};
}

std::string MakeMaskNameUnique(const std::string& name) {
    const std::set<std::string> names = FindNamedMasks(kAllUses).names;
    return MakeNameUnique(name, [&](const std::string& unique) {
        return names.contains(unique) || FindMaskIdByName(kMaskType, unique);
    });
}

std::optional<std::string> MaskForChange(const std::string& name) {
    const NamedMasks others = FindNamedMasks(kAllUses & ~kCurrentFrame);
    if (name.empty() || (others.areAll && !others.names.contains(name))) return name;
    const std::string copy = MakeMaskNameUnique(name);
    const auto mask = ReadMaskRegion(kMaskType, name);
    if (!mask) return copy;  // the change begins a new one
    const int32_t id = ProposeNumber(gPreferenceFile, kMaskType, 1);
    if (!RememberNumber(gPreferenceFile, kMaskType, id) ||
        !WriteMaskRecord(kMaskType, id, copy, *mask))
        return {};
    return copy;
}

void OrientMaskRegion(Region& region, RECT& imageRect, Orientation orientation) {
    if (orientation.mirrorX) region.MirrorX(imageRect.left, imageRect.right);
    if (orientation.mirrorY) region.MirrorY(imageRect.top, imageRect.bottom);
    if (!orientation.swapAxes) return;
    // A quarter turn clockwise that keeps the corner of the image.
    region.Offset(-imageRect.left, -imageRect.top);
    region.SwapAxes();
    region.MirrorX(0, imageRect.bottom - imageRect.top);
    region.Offset(imageRect.left, imageRect.top);
    SwapRectSize(imageRect);
}

void ScaleRegionToRect(Region& region, const RECT& from, const RECT& to) {
    if (from == to || IsRectEmpty(from)) return;
    region.Offset(-from.left, -from.top);
    region.Scale(static_cast<float>(double(to.right - to.left) / double(from.right - from.left)),
                 static_cast<float>(double(to.bottom - to.top) / double(from.bottom - from.top)));
    region.Offset(to.left, to.top);
}

std::optional<Region> LoadMaskForImage(FourCharCode type, std::string_view name,
                                       const RECT& imageRect) {
    auto mask = ReadMaskRegion(type, name);
    if (!mask || mask->region.IsEmpty()) return {};
    ScaleRegionToRect(mask->region, mask->imageRect, imageRect);
    mask->region.Offset(-imageRect.left, -imageRect.top);
    return std::move(mask->region);
}

std::optional<Region> LoadMaskForPreview(FourCharCode type, std::string_view name,
                                         const RECT& shownRect, Orientation orientation) {
    RECT image{0, 0, shownRect.right - shownRect.left, shownRect.bottom - shownRect.top};
    if (orientation.swapAxes) SwapRectSize(image);
    auto region = LoadMaskForImage(type, name, image);
    if (region) OrientMaskRegion(*region, image, orientation);
    return region;
}

std::map<std::string, std::shared_ptr<const Region>> LoadFrameMasks(const FrameSettings& frame,
                                                                    const SIZE& imageSize) {
    std::map<std::string, std::shared_ptr<const Region>> masks;
    std::vector<std::string> names = ListMaskNames(frame);
    names.push_back(LoadText(frame.maskName));
    for (const std::string& name : names) {
        if (name.empty() || masks.contains(name)) continue;
        auto region = LoadMaskForImage(kMaskType, name, {0, 0, imageSize.cx, imageSize.cy});
        if (region) masks[name] = std::make_shared<const Region>(std::move(*region));
    }
    return masks;
}

std::vector<int32_t> ListMasksOfFrame(const FrameSettings& frame) {
    std::vector<int32_t> ids;
    for (const std::string& name : ListMaskNames(frame)) {
        if (const auto id = FindMaskIdByName(kMaskType, name)) ids.push_back(*id);
    }
    return ids;
}

RecordsInUse FindMasksInUse(unsigned places) {
    RecordsInUse masks;
    masks.unreadable = VisitUses(places, [&](const Use& use) {
        if (use.frame)
            std::ranges::copy(ListMasksOfFrame(*use.frame), std::back_inserter(masks.ids));
    });
    return masks;
}

void DarkenOutsideRegion(const Rows<uint8_t>& rows, int32_t left, int32_t top,
                         const Region& region) {
    for (int32_t row = 0; row < rows.count; ++row) {
        const auto darken = [&](int32_t from, int32_t to) {
            for (int32_t plane = 0; plane < rows.planes; ++plane)
                for (int32_t x = from; x < to; ++x) {
                    uint8_t& value = rows.At(x, row, plane);
                    value = static_cast<uint8_t>(std::max(value - kShade, 0));
                }
        };
        int32_t next = 0;
        for (const RECT& span : region.Spans(top + row)) {
            darken(next, std::min(span.left - left, rows.width));
            next = std::max(next, span.right - left);
        }
        darken(next, rows.width);
    }
}

}  // namespace qm
