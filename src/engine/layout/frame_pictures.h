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
// For pages that come from another computer: pictures that aren't at their paths may lie beside the
// document, where they were before an export, or in the album that has the name of that folder.
void FindBroughtPictures(PageLayout& layout, const std::string& documentFolder);
// For a document that nobody has told about new names. Searches the same folders, except for the
// document's, until the person stops it. What isn't found there may have been brought.
void FindRenamedPictures(PageLayout& layout, const std::string& documentFolder);

// Notes the picture at the frame's path as its own.
void NotePicture(LayoutFrame& frame);

}  // namespace qm
