/*
 * Answers questions about the light table's pictures for callers that don't know its window. Each
 * function first looks for that window. If there is none, the list of sources and the root folder
 * come back empty, while single files are still looked up in the stored albums and the kept turns.
 */
#include "windows/lighttable/picture_sources.h"

#include "engine/base/files/file_names.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/settings/album_folders.h"
#include "platform/resources.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {

std::vector<ListedPicture> ListPictures(const PictureView& view, bool onlySelected) {
    std::vector<ListedPicture> pictures;
    for (const size_t n : view.ReadingOrder()) {
        const PictureItem& picture = view.Pictures()[n];
        // A picture that waits to be copied isn't at its path yet, so it is left out even when it
        // is selected.
        if (picture.waitsForCopy || (onlySelected && !picture.IsSelected())) continue;
        pictures.push_back({.path = picture.path, .turn = picture.GetTurn()});
    }
    return pictures;
}

}  // namespace

std::vector<LightTableSource> GetPictureSources() {
    constexpr int kFirstName = 7063;
    const LightTableWindow* const table = GetLightTableWindow();
    if (!table) return {};
    std::vector<LightTableSource> sources;
    // The names are four consecutive strings, 7063 to 7066, taken in the order of the loops.
    // Changing either loop would put the wrong name on a list.
    int name = kFirstName;
    for (const PictureView* const view : {static_cast<const PictureView*>(&table->Grid()),
                                          static_cast<const PictureView*>(&table->Overview())}) {
        for (const bool onlySelected : {false, true}) {
            sources.push_back({LoadString(name++), ListPictures(*view, onlySelected)});
        }
    }
    return sources;
}

PictureItem FindPictureForPath(const std::string& path) {
    const LightTableWindow* const table = GetLightTableWindow();
    if (table) {
        // The overview is asked first here, unlike above, so its item wins when both views show
        // the file.
        for (const PictureView* const view : {static_cast<const PictureView*>(&table->Overview()),
                                              static_cast<const PictureView*>(&table->Grid())}) {
            if (const int n = view->FindPath(path); n >= 0) return (*view)[n];
        }
    }
    // An album that isn't shown may know it too.
    if (const auto name = GetAlbumNameOfFolder(RemovePathFileName(path))) {
        std::optional<Album> album = Album::Open(*name);
        // The entry belongs to the album, so the item must be made while the album is still open.
        const AlbumEntry* const entry = album ? album->Find(path) : nullptr;
        if (entry) return MakePictureItem(*entry, {});
    }
    PictureItem picture;
    picture.path = path;
    // Even a file that no view or album knows may have a turn that was kept for it.
    picture.SetWaitingTurn(FindKeptTurn(path));
    return picture;
}

std::optional<Orientation> TakeWaitingTurn(const std::string& path) {
    LightTableWindow* const table = GetLightTableWindow();
    return table ? table->TakeTurn(path) : TakeKeptTurn(path);
}

std::string GetNavigatorRootFolder() {
    const LightTableWindow* const table = GetLightTableWindow();
    return table ? table->NavigatorRoot() : "";
}

}  // namespace qm
