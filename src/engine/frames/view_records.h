// What the windows looked like: places of dialogs, size of the preview and the area it shows, and
// the screen they stood on. Kept for each kind of original and orientation where that matters.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/resource_file.h"
#include "platform/base/types.h"

namespace qm {

// Top-left corners of the dialogs on the screen, by slot.
constexpr int kDialogSlots = 100;
using DialogPositions = std::array<POINT, kDialogSlots>;
extern const DialogPositions& gDialogPositions;
DialogPositions& WritableDialogPositions();

// Other slots are ignored.
void StoreDialogPosition(int slot, POINT position);
bool SaveDialogPositions(ResourceFile& preferences);
// False, and the positions unchanged, when none are stored.
bool LoadDialogPositions(const ResourceFile& preferences);

// Which remembered view of the preview is meant.
struct PreviewView {
    OriginalKind kind;
    bool axesSwapped = false;  // the orientation exchanges width and height
    SIZE reflectiveExtent;     // of the source, whatever the kind
    bool isZoomed = false;     // shows a part of the image
};
int32_t ComputePreviewSizeId(const PreviewView& view);

struct PreviewSize {
    int32_t width = 0;  // of the preview control
    int32_t height = 0;
    // From the preview control to the edge of the main window.
    int16_t rightMargin = 16;
    int16_t bottomMargin = 24;
};
// Nothing when the view has no stored size, or one that doesn't fit what is shown: an image, or a
// part of one, of this width and height.
std::optional<PreviewSize> ReadPreviewSize(const ResourceFile& preferences, const PreviewView& view,
                                           double imageWidth, double imageHeight);
bool SavePreviewSize(ResourceFile& preferences, const PreviewView& view, const PreviewSize& size);

// What was zoomed to last, and how large the preview was then.
struct ZoomInfo {
    DoubleRect area;  // in the units of frames
    SIZE preview;
};
std::optional<ZoomInfo> ReadZoomInfo(const ResourceFile& preferences, bool axesSwapped);
bool SaveZoomInfo(ResourceFile& preferences, bool axesSwapped, const ZoomInfo& info);
// How much of the size that a zoomed preview could have a person wants it to have; 1 until they
// have changed it.
float ReadRelativeZoomSize(const ResourceFile& preferences);
// After they have given the zoomed preview this size.
bool SaveRelativeZoomSize(ResourceFile& preferences, bool axesSwapped, SIZE preview);

// The part of the image that the preview shows, in the units of frames. Kinds of originals have
// their own, and so have negatives.
std::optional<DoubleRect> ReadPreviewBox(const ResourceFile& session, const OriginalKind& kind,
                                         bool isNegative);
bool SavePreviewBox(ResourceFile& session, const OriginalKind& kind, bool isNegative,
                    const DoubleRect& box);

// Remembers the screen. On a smaller one than before, the size of `dropOnSmaller` is forgotten.
bool SaveScreenGeometry(ResourceFile& preferences, const RECT& desktop,
                        const PreviewView* dropOnSmaller);

// The preview at the time it was made, from which whole images are adjusted automatically.
struct PreviewParameters {
    FrameSettings frame;  // of the preview area
    RECT preview;         // the control on the screen, as the unturned image lies in it
    int16_t magnification = 0;
    uint8_t reserved5554[6] = {};
    double scaleX = 0;
    double scaleY = 0;
};
static_assert(sizeof(PreviewParameters) == 5576);
static_assert(offsetof(PreviewParameters, magnification) == 5552);
static_assert(offsetof(PreviewParameters, scaleX) == 5560);

bool WritePreviewParamRecord(ResourceFile& session, const PreviewParameters& parameters);
std::optional<PreviewParameters> ReadPreviewParamRecord(const ResourceFile& session);

}  // namespace qm
