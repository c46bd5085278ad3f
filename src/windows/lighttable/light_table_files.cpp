// What the light table does with picture files: delete, rename, turn and export them.
#include <algorithm>

#include "engine/base/alerts.h"
#include "engine/base/file_names.h"
#include "engine/batch/companion_files.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/file_kinds.h"
#include "engine/formats/orientation_tag.h"
#include "engine/image/progress.h"
#include "engine/lighttable/album_export.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/renamed_pictures.h"
#include "engine/lighttable/turn_picture.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/preview_files.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"
#include "windows/batch/move_and_rename_dialog.h"
#include "windows/kit/alert_dialogs.h"
#include "windows/kit/trash.h"
#include "windows/lighttable/album_dialogs.h"
#include "windows/lighttable/delete_pictures.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {

constexpr int kWarning = 500;

// Its converted copy is named after the file.
void RenameConvertedCopy(const CacheAnswer& copy, const std::string& newPath) {
    if (copy.result != CacheResult::Found) return;
    const std::optional<std::string> name = MakeCacheFileName(newPath);
    if (name) RenameWithoutReplacing(copy.path, SplitPath(copy.path).folder + *name);
}

// The frames and previews that are kept for a picture don't fit it any more.
void ForgetStoredWork(const std::string& path) {
    const int16_t listed = FindSourceListEntry(path);
    if (const std::string store = FindPictureStore(path); !store.empty()) DeletePictureStore(store);
    if (listed > 0) RemoveRecentImage(listed);
}

}  // namespace

// --- Deleting -------------------------------------------------------------------------------

void LightTableWindow::FilesChanged(const std::vector<std::string>& paths) {
    const auto lieIn = [&](const std::string& folder) {
        return std::ranges::any_of(
            paths, [&](const std::string& path) { return RemovePathFileName(path) == folder; });
    };
    for (const std::string& path : paths) {
        m_magnifier->Forget(path);
        m_preview->Forget(path);
        m_folders->RemoveNodeByPath(path);
    }
    if (lieIn(m_overview->GetFolder())) m_overview->LoadFolder(false);
    if (!m_album || !lieIn(RemovePathFileName(m_album->Folder()))) return;
    m_grid->RemovePictures([&](const PictureItem& picture) {
        return !picture.isLoadBlocked && !GetFileStatus(picture.path);
    });
    SaveAlbum();
    ShowCacheUse();
}

// Comments and thumbnails come along.
void LightTableWindow::FilesDropped(const std::vector<RenamedFile>& files) {
    SaveAlbum();
    FollowRenamedPictures(files);
    std::vector<std::string> gone, arrived;
    for (const RenamedFile& file : files) {
        arrived.push_back(file.to);
        if (!GetFileStatus(file.from)) gone.push_back(file.from);
    }
    FilesChanged(gone);
    PicturesSaved(arrived);
}

void LightTableWindow::DeleteFiles(const std::vector<std::string>& paths) {
    FilesChanged(DeletePictures(m_window, paths));
}

void LightTableWindow::DeleteOverviewPictures(
    const std::function<bool(const PictureItem&)>& isChosen) {
    std::vector<std::string> paths;
    for (const PictureItem& picture : m_overview->Pictures()) {
        if (isChosen(picture)) paths.push_back(picture.path);
    }
    DeleteFiles(paths);
}

// Only files in the album's own folder belong to it. Of others, such as those that wait to be
// copied, the album just forgets its entry.
void LightTableWindow::DeleteAlbumPictures(
    const std::function<bool(const PictureItem&)>& isChosen) {
    if (!m_album) return;
    std::vector<std::string> paths, entries;
    for (const PictureItem& picture : m_grid->Pictures()) {
        if (!isChosen(picture)) continue;
        const bool isOwn =
            !picture.isLoadBlocked && SplitPath(picture.path).folder == m_album->Folder();
        (isOwn ? paths : entries).push_back(picture.path);
    }
    const auto copier = m_copiers.find(m_album->Name());
    for (const std::string& path : entries) {
        if (copier != m_copiers.end()) copier->second->Remove(path);
    }
    if (!entries.empty()) {
        m_grid->RemovePictures([&](const PictureItem& picture) {
            return std::ranges::find(entries, picture.path) != entries.end();
        });
        SaveAlbum();
    }
    DeleteFiles(paths);
}

// --- Names ----------------------------------------------------------------------------------

void LightTableWindow::RenamePicture(const std::string& path, const std::string& name) {
    constexpr int kNameInUse = 7035, kNameNotPossible = 61902, kNotRenamed = 62600;
    const std::string newName = name + SplitPath(path).extension;
    const std::string newPath = SplitPath(path).folder + newName;
    if (name.empty() || !IsPlainFileName(newName) || newName.starts_with('.')) {
        ShowAlert(kWarning, kNameNotPossible);
        return;
    }
    const CacheAnswer converted = CacheSourceFile(path, CacheRequest::LookUp);
    switch (TransferPicture(path, newPath, true)) {
        case MoveResult::NameTaken:
            ShowAlert(kWarning, kNameInUse);
            return;
        case MoveResult::Failed:
            ShowAlertWithText(kWarning, TextWithFileNames(kNotRenamed, {path}));
            return;
        case MoveResult::Done:
            break;
    }
    RenameConvertedCopy(converted, newPath);
    RenameCachedThumbnail(path, newPath);
    FollowRenamedFiles({{path, newPath}});
    if (const int n = m_grid->FindPath(path); n >= 0) {
        m_grid->Change(n, [&](PictureItem& picture) { picture.path = newPath; });
    }
    SaveAlbum();
    if (m_overview->FindPath(path) >= 0) m_overview->LoadFolder(false);
    m_folders->RefreshFolderOf(newPath);
}

void LightTableWindow::MoveAndRenameSelected(const PictureView& view) {
    MoveAndRenameTask task;
    // Those that wait to be copied are still other folders' files.
    for (const size_t n : view.ReadingOrder()) {
        const PictureItem& picture = view.Pictures()[n];
        if (picture.IsSelected() && !picture.isLoadBlocked) task.files.push_back(picture.path);
    }
    if (task.files.empty()) return;
    for (const std::string& album : ListAlbums()) {
        task.albums.push_back(GetAlbumFolder(album).value_or(""));
    }
    if (m_album) task.chosenAlbum = m_album->Folder();
    SaveAlbum();
    const MoveAndRenameResult result = RunMoveAndRename(m_window, task);
    if (result.done.empty()) return;
    FilesDropped(result.done);
    const std::string target = SplitPath(result.done.front().to).folder;
    for (const std::string& album : ListAlbums()) {
        if (GetAlbumFolder(album) == target) ShowAlbum(album, true);
    }
    MarkShownAlbum();
}

// --- Turning --------------------------------------------------------------------------------

void LightTableWindow::TurnSelected(int quarterTurns, bool flipH, bool flipV) {
    constexpr int kTurning = 16044, kNotice = 7062;
    const bool isOverview = m_overview->FirstSelected() >= 0;
    PictureView& view = isOverview ? static_cast<PictureView&>(*m_overview) : *m_grid;
    const auto isJpeg = [](const PictureItem& picture) {
        return ImageFileKindByName(picture.path) == FileKind::kJpeg && !picture.isLoadBlocked;
    };
    const int files = view.CountWhere(
        [&](const PictureItem& picture) { return picture.IsSelected() && isJpeg(picture); });
    if (files > 0 && !isOverview && !IsLosslessTurnNoticeHidden()) {
        bool isHidden = false;
        RunWarningDialog(m_window, {.messageId = kNotice}, isHidden);
        if (isHidden) HideLosslessTurnNotice();
    }
    std::optional<ProgressScope> progress;
    if (files > 1) progress.emplace(kTurning);
    int done = 0;
    for (const std::string& path : view.SelectedPaths()) {
        if (files > 1 && StepProgress(done, files)) break;
        // Files may come and go meanwhile.
        const int n = view.FindPath(path);
        if (n < 0) continue;
        bool isFileTurned = false;
        view.Change(n, [&](PictureItem& picture) {
            // What isn't read yet doesn't know how its file stands.
            if (!picture.HasImage() && picture.GetOrientation().IsIdentity()) {
                const std::optional<OrientationChoice> noted = ReadOrientationTag(picture.path);
                if (noted) picture.SetOrientation(*noted);
            }
            picture.ChangeOrientation(quarterTurns, flipH, flipV);
            if (!isJpeg(picture)) return;
            ++done;
            // Where pixels would be lost the turn waits until the picture is opened.
            if (!TurnPictureFile(picture.path, picture.GetOrientation())) return;
            isFileTurned = true;
            picture.BakeOrientation();
            picture.SetOrientation(Orientation());
        });
        if (!isFileTurned) continue;
        m_magnifier->Forget(path);
        m_preview->Forget(path);
        if (path == gCurrentImage.path) {
            m_turnedCurrent = path;
            DeleteAllPreviewFiles(true, true);  // they would pass, since the file keeps its time
        } else {
            ForgetStoredWork(path);
        }
    }
    if (!isOverview) AlbumEdited();
    ShowSelectedLarge();
}

void LightTableWindow::SettleTurned() {
    const std::string turned = std::exchange(m_turnedCurrent, {});
    if (turned.empty()) return;
    if (turned == gCurrentImage.path) return ReopenTurnedPicture();
    ForgetStoredWork(turned);
}

// --- Export ---------------------------------------------------------------------------------

void LightTableWindow::ExportCurrentAlbum() {
    if (!m_album) return;
    SaveAlbum();
    // In an ordinary folder they would replace each other.
    std::vector<std::string> names;
    for (const PictureItem& picture : m_grid->Pictures()) {
        names.push_back(ExtractPathFileName(picture.path));
    }
    const std::vector<bool> isDuplicate = MarkDuplicateNames(names);
    for (int n = 0; n < m_grid->Count(); ++n) {
        const bool isMarked = isDuplicate[static_cast<size_t>(n)];
        if ((*m_grid)[n].hasDuplicateName == isMarked) continue;
        m_grid->Change(n, [&](PictureItem& picture) { picture.hasDuplicateName = isMarked; });
    }
    std::vector<AlbumEntry> entries = m_grid->GetEntries();
    std::erase_if(entries, [](const AlbumEntry& entry) { return entry.waitsForCopy; });
    const std::optional<std::string> folder = ExportAlbum(m_window, entries, m_pictureChoice);
    if (!folder) return;
    if (NormalizePath(*folder) == m_overview->GetFolder()) m_overview->LoadFolder(false);
    m_folders->Reload();
}

}  // namespace qm
