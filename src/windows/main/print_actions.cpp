#include "windows/main/print_actions.h"

#include "engine/base/files/file_names.h"
#include "engine/image/progress.h"
#include "windows/layout/layout_window.h"
#include "windows/lighttable/light_table_printing.h"
#include "windows/lighttable/picture_sources.h"
#include "windows/print/contact_sheet.h"
#include "windows/print/print_texts.h"

namespace qm {
namespace {

ContactPicture MakeContactPicture(const ListedPicture& listed) {
    constexpr int kSide = 128;  // pixels
    const PictureItem shown = FindPictureForPath(listed.path);
    ContactPicture picture{listed.path, shown.GetThumbnail(), shown.GetOrientation(),
                           shown.IsSelected()};
    if (!picture.thumbnail || shown.NeedsLoad()) {
        // Nobody has looked at it yet, or its file has changed since.
        const LoadedThumbnail loaded =
            LoadThumbnailOfFile(listed.path, kSide, ThumbnailPass::kFull);
        picture.thumbnail = loaded.picture;
        picture.orientation = shown.GetTurn().value_or(loaded.upright);
    }
    return picture;
}

void PrintSheet(const std::vector<ListedPicture>& listed) {
    const HWND owner = GetActiveWindow();  // before the progress window comes
    std::vector<ContactPicture> pictures;
    {
        const ProgressScope progress(kPrintingText);
        for (const ListedPicture& picture : listed) {
            pictures.push_back(MakeContactPicture(picture));
            if (StepProgress(std::ssize(pictures), std::ssize(listed))) return;
        }
    }
    if (pictures.empty()) return;
    const bool isFolder = RemovePathFileName(pictures.front().path) ==
                          RemovePathFileName(GetNavigatorRootFolder() + "/x");
    PrintContactSheet(owner, pictures, isFolder ? SheetKind::kOverview : SheetKind::kAlbum);
}

void LayOutPages() {
    LayoutOffer offer{.folder = GetNavigatorRootFolder(), .findTurn = [](const std::string& path) {
                          return FindPictureForPath(path).GetTurn();
                      }};
    for (const LightTableSource& source : GetPictureSources()) {
        PictureSource& added = offer.sources.emplace_back(PictureSource{source.name, {}});
        for (const ListedPicture& picture : source.pictures) added.pictures.push_back(picture.path);
    }
    OpenPageLayoutWindow({}, std::move(offer));
}

}  // namespace

void InstallPrintActions() {
    SetLightTablePrinting({.printContactSheet = PrintSheet, .runPageLayout = LayOutPages});
}

}  // namespace qm
