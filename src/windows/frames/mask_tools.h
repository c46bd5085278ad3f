// Drawing and moving selection masks with the mouse, on the preview or on a picture of a dialog,
// and showing them as a moving dashed outline. Frames, selective colour, dust removal and red eyes
// select their areas with these tools.
#pragma once

#include <optional>
#include <string>

#include "engine/frames/mask_drawing.h"
#include "platform/gdi.h"

namespace qm {

// A picture item on which masks are drawn; the preview item is the default.
struct MaskPlace {
    HWND item;       // null: the preview item
    RECT imageRect;  // what the whole image covers on the item; empty: found by itself
};

// Follows the mouse from the pressed button on and stores what was drawn. `beginsNew`: the area
// takes the place of the mask; Shift adds to it all the same, Alt takes away from it. `name` is the
// mask to change; without one a new mask gets a name, for which the person is asked. Answers the
// name, empty for a red-eye area that a click has removed; nothing when nothing was changed. What
// the changed mask does to the picture is for the caller to show.
std::optional<std::string> RunMaskSelectionTool(MaskTool tool, bool beginsNew, FourCharCode type,
                                                const std::string& name,
                                                const MaskPlace& place = {});
// Moves a stored mask with the mouse. False when there is none or it stayed.
bool RunMaskEditTool(FourCharCode type, const std::string& name, const MaskPlace& place = {});
bool IsMaskToolActive();
// Tells the person that a change of a mask is lost.
void ReportUnsavedMask();

// The cursor that says what a tool will do, by the keys that are down.
int GetMaskToolCursor(MaskTool tool, bool beginsNew);

// Draws these pixels dashed; `phase` 0 to 7 moves the dashes. See `Region::InnerFrame`.
void DrawMarchingOutline(HDC dc, const Region& outline, int phase);
// Marks an area with diagonal lines.
void HatchRegion(HDC dc, const Region& region, COLORREF color);
// A stored mask as it lies on an item; nothing when there is none.
std::optional<Region> LoadMaskForItem(FourCharCode type, const std::string& name,
                                      const MaskPlace& place = {});
// Outlines the current frame's marks around red eyes until `SetOverlayTool` ends it.
void ShowRedEyeMarks();
// Box of a stored mask in the pixels of the preview; empty when there is none.
RECT GetMaskRectInPreview(FourCharCode type, const std::string& name);

}  // namespace qm
