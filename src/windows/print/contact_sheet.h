// Prints the small pictures of the light table as a grid with their names.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/image/orientation.h"
#include "engine/image/packed_bitmap.h"
#include "platform/printing.h"

namespace qm {

struct ContactPicture {
    std::string path;
    std::shared_ptr<const PackedDib> thumbnail;  // as it lies in the file; null: none
    Orientation orientation;
    bool isSelected = false;
};

// The overview has pictures of one folder, which stands above them; an album has none of its own.
enum class SheetKind { kOverview = 2, kAlbum = 3 };

// Asks for the printer first. The person is told when nothing could be printed.
bool PrintContactSheet(HWND owner, const std::vector<ContactPicture>& pictures, SheetKind kind);

}  // namespace qm
