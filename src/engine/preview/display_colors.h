// What the person's monitor needs to show the colours of previews and thumbnails as they are. All
// of them go through here on their way to the screen.
#pragma once

#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

// Whether the preferences ask for it.
bool HasDisplayColors();
// From the working space to the monitor, in the same memory. Without a usable working profile
// colours stay as they are.
void ConvertToDisplayColors(const Rows<uint8_t>& rows);
COLORREF ToDisplayColor(COLORREF color);

// The same for small pictures of files, which have the colours of sRGB (`GetThumbnailForFile`).
void ConvertThumbnailToDisplay(const Rows<uint8_t>& rows);

}  // namespace qm
