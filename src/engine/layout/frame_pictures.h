// Which pictures were put on the pages? Their paths don't tell: another memory card has others of
// the same names.
#pragma once

#include <string>
#include <vector>

#include "engine/base/files/renamed_paths.h"
#include "engine/layout/page_layout.h"

namespace qm {

// Whether the file is the picture that was put into the frame, as far as anybody can know.
bool IsPictureOf(const LayoutFrame& frame, const std::string& path);
// The paths at which other pictures are now, or may be, each once.
std::vector<std::string> FindOtherPictures(const PageLayout& layout);

// Shows a file that has changed as it is now. False when that changes nothing on the page.
bool FollowFile(PageLayout& layout, uint32_t frame, const PlacedPicture& file);
// After the program has renamed or moved pictures. Answers whether any lies elsewhere now.
bool FollowMovedPictures(PageLayout& layout, const RenamedPaths& renamed);
// For pages that nobody has told about new names and places. A picture that isn't at its path may
// lie beside the document, where it was before an export, or in the album that has the name of that
// folder or had it. These folders, except for the document's, are searched for other names, too,
// until the person stops it.
void FindMissingPictures(PageLayout& layout, const std::string& documentFolder);

// Notes the picture at the frame's path as its own.
void NotePicture(LayoutFrame& frame);

}  // namespace qm
