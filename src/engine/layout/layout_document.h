// Layouts as documents that people save, exchange and load again, alone or together with copies of
// their pictures.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/layout/page_layout.h"
#include "engine/settings/pref_document.h"

namespace qm {

// From the path of a picture to that of its copy.
using PictureCopies = std::map<std::string, std::string>;

// `copies` is given when pictures are exported. Anything but `Done` means that the layout doesn't
// fit into a document.
PrefResult writePageLayoutDocument(PrefDocument& document, const PageLayout& layout,
                                   const PictureCopies* copies = nullptr);
// `folder` is that of the document, with its closing "/": there lie exported pictures. Nothing when
// this is no layout, or only the beginning of one.
std::optional<PageLayout> readPageLayoutDocument(const PrefDocument& document,
                                                 const std::string& folder);

PrefResult SaveLayoutDocument(const PageLayout& layout, const std::string& path);
std::optional<PageLayout> LoadLayoutDocument(const std::string& path);

// Whether the pictures of a document lie beside it.
bool IsExportedLayout(const std::string& path);

struct LayoutExport {
    PrefResult document = PrefResult::Done;
    std::vector<std::string> missing;  // pictures that couldn't be copied
    bool wasCancelled = false;         // then, and on a full disk, nothing has changed there
};
// Copies each picture once into the folder of the document, except for those that an older export
// of it has there. Files that the layout itself shows are never replaced. `progress` counts the
// bytes of all pictures.
LayoutExport ExportLayout(const PageLayout& layout, const std::string& path,
                          const CopyProgress& progress = {});

}  // namespace qm
