// The small signs on the cells of pictures: the strip with the kind of file above a picture, and
// whether the person marked it, this program made it, or a copy of it lies in the file cache.
#pragma once

#include "engine/lighttable/picture_item.h"
#include "platform/gdi.h"

namespace qm {

// `cell` is the picture's cell where it is drawn. The strip holds the signs too, unless the
// pictures are of the smallest size.
void DrawTypeBadge(HDC dc, const PictureItem& item, const CellLook& look, const RECT& cell);
// For cells without that strip: in the upper corners.
void DrawStatusBadges(HDC dc, const PictureItem& item, const CellLook& look, const RECT& cell);

}  // namespace qm
