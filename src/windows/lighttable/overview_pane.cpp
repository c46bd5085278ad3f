/*
 * Fills the view with the pictures of one folder and keeps it in step with the disk. A fresh
 * listing, whether from LoadFolder or from a look that FollowFolder has begun, goes through
 * ShowListing, which sorts it, carries over what is known of pictures already shown, places them
 * in the grid and hands them to the base class. The files and the base's pictures are two parallel
 * lists, so one index must serve both. FollowFolder works in turns: a call takes the finished look
 * and begins the next.
 */
#include "windows/lighttable/overview_pane.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "engine/base/files/seen_files.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/file_kinds.h"
#include "engine/lighttable/folder_rows.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

std::string WithSlash(const std::string& folder) { return folder == "/" ? folder : folder + "/"; }

}  // namespace

OverviewPane::OverviewPane(HWND parent, int item, TurnReader readTurns)
    : PictureView(parent, item, PaneKind::kOverview, {.sizeClass = 2}),
      m_readTurns(std::move(readTurns)) {}

void OverviewPane::SetFolder(const std::string& folder) {
    // Normalized before the comparison, so another spelling of the shown folder doesn't list it
    // again. Without a desktop folder, an empty name leads to "/".
    const std::string path =
        NormalizePath(folder.empty() ? GetDesktopFolder().value_or("/") : folder);
    if (path == m_folder) return;
    m_folder = path;
    LoadFolderFromTop();
}

std::string OverviewPane::PathOf(const ListedFile& file) const {
    return WithSlash(m_folder) + file.name;
}

PictureItem OverviewPane::MakePicture(const ListedFile& file) const {
    PictureItem picture;
    picture.path = PathOf(file);
    // Only these are converted into the cache.
    if (ImageFileKindByName(picture.path) == FileKind::kCameraRaw) {
        picture.hasConvertedCopy = IsFileInCache(picture.path);
    }
    return picture;
}

void OverviewPane::LoadFolder() {
    m_look.Outdate();
    ShowListing(ListPictures(m_folder));
}

void OverviewPane::ShowListing(PictureListing listing) {
    m_folderMark = listing.folder;
    std::vector<ListedFile> files = std::move(listing.files);
    SortFileList(files, m_order);

    std::unordered_map<std::string, size_t> old;
    // The index found here is used for the old pictures and for their marks in m_files, so m_files
    // must keep its old content until the loop below is done.
    for (size_t n = 0; n < m_files.size(); ++n) old.emplace(Pictures()[n].path, n);
    // On another memory card the same names are other pictures, which nobody has selected.
    const auto isAsBefore = [&](const ListedFile& file) {
        const auto found = old.find(PathOf(file));
        return found != old.end() && MayBeSameFile(m_files[found->second].mark, file.mark);
    };
    // One file that may still be the same is enough to keep the selection of changed files. On a
    // volume that can't be removed, none is needed.
    const bool isSameDisk =
        std::ranges::any_of(files, isAsBefore) || !IsOnRemovableVolume(m_folder);
    const TurnsByPath turns = m_readTurns(m_folder);
    std::vector<PictureItem> pictures;
    pictures.reserve(files.size());
    for (const ListedFile& file : files) {
        PictureItem picture = MakePicture(file);
        if (const auto found = old.find(picture.path); found != old.end()) {
            PictureItem& before = MutablePictures()[found->second];
            const bool isChanged = m_files[found->second].mark != file.mark;
            if (isChanged && Callbacks().fileChanged) Callbacks().fileChanged(picture.path);
            if (!isChanged) {
                // A converted copy can come or go without a change to the file's mark, so the
                // fresh answer is saved before the old item replaces the new one.
                before.hasConvertedCopy = picture.hasConvertedCopy;
                picture = std::move(before);
            } else if (isSameDisk) {
                picture.SetSelectable(before.IsSelectable());
                picture.SetSelected(before.IsSelected());
                // Better than none until the new one is read.
                if (before.GetOrientation().IsIdentity()) {
                    picture.SetThumbnail(before.GetThumbnail(), false);
                }
            }
        }
        const auto turn = turns.find(picture.path);
        // Set for carried-over pictures too: a turn that is no longer in the map is cleared here.
        picture.SetWaitingTurn(turn == turns.end() ? std::nullopt : std::optional(turn->second));
        pictures.push_back(std::move(picture));
    }
    // Must come before SetPictures, whose callbacks may already ask for files by picture index.
    m_files = std::move(files);
    const CellGrid grid = Grid();
    for (size_t n = 0; n < pictures.size(); ++n) PlacePicture(pictures[n], grid.PlaceOf(n));
    SetPictures(std::move(pictures));
}

void OverviewPane::FollowFolder() {
    if (m_look.IsBusy()) return;
    if (std::optional<PictureListing> now = m_look.Take()) ShowListing(std::move(*now));
    // The next look gets the folder's mark and the marks of files in view, not of the whole
    // folder. They are gathered after ShowListing, so they describe what is shown now.
    PictureListing seen{m_folderMark, {}};
    const RECT view = ViewInContent();
    for (size_t n = 0; n < m_files.size(); ++n) {
        if (DoRectsMeet(Pictures()[n].cellRect, view)) seen.files.push_back(m_files[n]);
    }
    m_look.Begin(m_folder, std::move(seen));
}

void OverviewPane::SelectNames(const std::vector<std::string>& fileNames) {
    for (const std::string& name : fileNames) {
        const int n = FindPath(WithSlash(m_folder) + name);
        if (n < 0) continue;
        // Goes through Change, which keeps the counts right and redraws the cell. Pictures
        // selected earlier stay selected, and names that aren't in the folder are passed over.
        Change(n, [](PictureItem& picture) {
            picture.SetSelectable(true);
            picture.SetSelected(true);
        });
    }
    NotifyChanged();
}

void OverviewPane::SetOrder(FileOrder order) {
    if (order == m_order) return;
    m_order = order;
    LoadFolder();
}

void OverviewPane::Arrange() {
    // The order stays, and just the places follow the new grid. Other pictures may come into view
    // by this, so thumbnails are asked for at the end.
    const CellGrid grid = Grid();
    for (size_t n = 0; n < MutablePictures().size(); ++n) {
        PlacePicture(MutablePictures()[n], grid.PlaceOf(n));
    }
    UpdateScrollBars();
    Redraw();
    if (Callbacks().thumbnailsWanted) Callbacks().thumbnailsWanted();
}

}  // namespace qm
