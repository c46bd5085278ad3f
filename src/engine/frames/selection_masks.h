// Selection masks: regions stored by name, which limit a correction to a part of the image. Frames,
// selective-colour layers, dust sets and the red-eye tool name their masks; the mask tools draw and
// store them.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes/four_char_code.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_uses.h"
#include "engine/image/orientation.h"
#include "engine/image/rows.h"
#include "engine/settings/resource_file.h"
#include "platform/base/region.h"

namespace qm {

constexpr FourCharCode kMaskType = MakeFourCharCode("MASK");
constexpr FourCharCode kRedEyeType = MakeFourCharCode("MRER");

// A mask lies on the unturned image, in the pixels of a rectangle that stands for the whole image.
struct SelectionMask {
    Region region;
    RECT imageRect;
    bool operator==(const SelectionMask&) const = default;
};

// Red-eye regions belong to the source's store, all other masks to the application's.
ResourceFile& GetMaskStore(FourCharCode type);

// Nothing when there is no such record or it is damaged.
std::optional<SelectionMask> ReadMaskRegion(FourCharCode type, int32_t id);
std::optional<SelectionMask> ReadMaskRegion(FourCharCode type, std::string_view name);
// Then no more masks can be stored.
bool IsMaskStoreFull(FourCharCode type);
// With what keeps the application's store from being written: too many masks, or its disk.
std::string TextWithStoreObstacle(int textId);
// False, and the old mask kept, when the store is full or couldn't be written.
bool WriteMaskRecord(FourCharCode type, int32_t id, std::string_view name,
                     const SelectionMask& mask);
std::optional<int32_t> FindMaskIdByName(FourCharCode type, std::string_view name);
// True also when the name is empty or unknown: then there is nothing to delete.
bool DeleteNamedMask(FourCharCode type, std::string_view name);
// Selects the rest of the image instead.
bool InvertNamedMask(FourCharCode type, std::string_view name);

// Marks around red eyes are called by their id, which counts from here.
constexpr int32_t kLowestRedEyeId = 128;
std::string NameRedEyes(int32_t id);

struct NewMask {
    int32_t id = 0;
    std::string name;
};
// A number that no mask has had, with the name that the person is asked to accept or change.
NewMask ProposeMask();
// Puts "+" behind the name while another mask has it, or a frame whose mask is gone names it.
std::string MakeMaskNameUnique(const std::string& name);
// The mask to change in place of this one, which stays as it is where others than the current frame
// use it: then it is a copy. Nothing when that couldn't be stored.
std::optional<std::string> MaskForChange(const std::string& name);

// Turns a region as the preview is turned. `imageRect` is the whole image before, and afterwards
// gets its new size.
void OrientMaskRegion(Region& region, RECT& imageRect, Orientation orientation);
void ScaleRegionToRect(Region& region, const RECT& from, const RECT& to);
// The named mask in the pixels of another rectangle for the whole image, counted from its corner.
// Nothing when there is no mask, also when it selects nothing. One that is too small to be seen at
// this size is an empty region.
std::optional<Region> LoadMaskForImage(FourCharCode type, std::string_view name,
                                       const RECT& imageRect);

// The same as the preview shows it: `shownRect` is the whole image, mirrored and turned.
std::optional<Region> LoadMaskForPreview(FourCharCode type, std::string_view name,
                                         const RECT& shownRect, Orientation orientation);
// Every mask that the frame's corrections name and that exists, for an image of this size: what an
// `ImageJob` carries along.
std::map<std::string, std::shared_ptr<const Region>> LoadFrameMasks(const FrameSettings& frame,
                                                                    const SIZE& imageSize);

// The ids of all masks that the frame's selective layers and dust sets use, once for each use.
std::vector<int32_t> ListMasksOfFrame(const FrameSettings& frame);
// Masks that must neither be deleted nor changed, since frames in some places use them.
RecordsInUse FindMasksInUse(unsigned places = kAllUses);

// Darkens the pixels outside the region. `left` and `top` are the place of the first pixel.
void DarkenOutsideRegion(const Rows<uint8_t>& rows, int32_t left, int32_t top,
                         const Region& region);

}  // namespace qm
