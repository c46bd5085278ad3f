// What the person's monitor needs to show the colours of previews as they are. Everything that is
// drawn from the preview goes through here on its way to the screen.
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

}  // namespace qm
