// What the light table does with picture files: delete, rename, turn and export them.
#include <algorithm>
#include <set>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/scoped_value.h"
#include "engine/batch/companion_files.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/file_kinds.h"
#include "engine/image/progress.h"
#include "engine/layout/layout_records.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/renamed_pictures.h"
#include "engine/lighttable/turn_picture.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/base/files.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/batch/move_and_rename_dialog.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"
#include "windows/lighttable/delete_pictures.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {

// People judge a picture by what they see large, and may delete it then.
void LightTableWindow::FileChanged(const std::string& path) {
    m_magnifier->Forget(path);
    if (m_preview->Path() != path) return;
    m_preview->Forget(path);
    Tasks()->Post([this] { FollowSelection(); });
}

// --- Deleting -------------------------------------------------------------------------------

void LightTableWindow::FilesGone(const std::vector<std::string>& paths) {
    const auto lieIn = [&](const std::string& folder) {
        return std::ranges::any_of(
            paths, [&](const std::string& path) { return RemovePathFileName(path) == folder; });
    };
    for (const std::string& path : paths) {
        m_magnifier->Forget(path);
        m_preview->Forget(path);
        m_folderTree->RemoveNodeByPath(path);
    }
    if (lieIn(m_overview->GetFolder())) m_overview->LoadFolder();
    if (!m_album->IsOpen() || !lieIn(RemovePathFileName(m_album->Folder()))) return;
    m_grid->RemovePictures([&](const PictureItem& picture) {
        return !picture.waitsForCopy && IsMissing(picture.path);
    });
    m_album->Save();
    m_converter->FilesChanged();
}

// Comments and thumbnails come along.
void LightTableWindow::FilesMoved(const std::vector<RenamedFile>& files) {
    m_album->Save();
    const std::vector<std::string> gone = FollowRenamedPictures(files);
    std::vector<std::string> arrived;
    for (const RenamedFile& file : files) arrived.push_back(file.to);
    // In a series that moves on by one number, each name was that of another picture.
    for (const std::string& path : arrived) {
        for (PictureView* const view : Views()) {
            const int n = view->FindPath(path);
            if (n < 0) continue;
            view->Change(n, [](PictureItem& picture) {
                picture.DeleteThumbnail();
                picture.SetPending(true);
            });
        }
        m_album->FileSeen(path);
        FileChanged(path);
    }
    FilesGone(gone);
    PicturesSaved(arrived);
}

// Nothing would be left of a picture whose cell in the album only waits for the copy.
bool LightTableWindow::MayTakeAway(const std::vector<std::string>& paths) const {
    constexpr int kStillCopyingText = 7038;
    const bool isImported =
        m_importer && std::ranges::any_of(paths, [this](const std::string& path) {
            return IsPathInside(path, m_importSource) || IsPathInside(m_importSource, path) ||
                   IsPathInside(m_importTarget, path);
        });
    if (m_dropsToAdd == 0 && !isImported && !m_copies->NeedAnyOf(paths)) return true;
    ShowWarning(kStillCopyingText);
    return false;
}

bool LightTableWindow::DeleteFiles(const std::vector<std::string>& paths,
                                   const std::vector<std::string>& unreadable) {
    if (paths.empty() || !MayTakeAway(paths)) return false;
    const std::vector<std::string> deleted = DeletePictures(m_window, paths, unreadable);
    FilesGone(deleted);
    return !deleted.empty();
}

void LightTableWindow::DeleteOverviewPictures(
    const std::function<bool(const PictureItem&)>& isChosen) {
    std::vector<std::string> paths, unreadable;
    for (const PictureItem& picture : m_overview->Pictures()) {
        if (!isChosen(picture)) continue;
        paths.push_back(picture.path);
        if (picture.IsUnreadable()) unreadable.push_back(picture.path);
    }
    DeleteFiles(paths, unreadable);
}

// Only files in the album's own folder belong to it. Of others, such as those that wait to be
// copied, the album just forgets its entry.
void LightTableWindow::DeleteAlbumPictures(
    const std::function<bool(const PictureItem&)>& isChosen) {
    if (!m_album->IsOpen()) return;
    std::vector<std::string> paths, entries;
    for (const PictureItem& picture : m_grid->Pictures()) {
        if (!isChosen(picture)) continue;
        const bool isOwn =
            !picture.waitsForCopy && SplitPath(picture.path).folder == m_album->Folder();
        (isOwn ? paths : entries).push_back(picture.path);
    }
    if (!entries.empty() && !MayTakeAway(entries)) return;
    // Who says No keeps all of them.
    if (!paths.empty() && !DeleteFiles(paths)) return;
    for (const std::string& path : entries) m_copies->Remove(m_album->Name(), path);
    if (entries.empty()) return;
    m_grid->RemovePictures([&](const PictureItem& picture) {
        return std::ranges::find(entries, picture.path) != entries.end();
    });
    m_album->Save();
}

// --- Names ----------------------------------------------------------------------------------

void LightTableWindow::RenamePicture(const std::string& path, const std::string& name) {
    constexpr int kNameInUseText = 7035, kNameNotPossibleText = 61902, kNotRenamedText = 62600;
    const std::string newName = name + SplitPath(path).extension;
    const std::string newPath = SplitPath(path).folder + newName;
    if (name.empty() || !IsPlainFileName(newName) || newName.starts_with('.')) {
        ShowWarning(kNameNotPossibleText);
        return;
    }
    if (!MayTakeAway({path})) return;
    switch (TransferPicture(path, newPath, true)) {
        case MoveResult::NameTaken:
            ShowWarning(kNameInUseText);
            return;
        case MoveResult::Failed:
            ShowNotCopied(kNotRenamedText, {path}, RemovePathFileName(path));
            return;
        case MoveResult::Done:
            break;
    }
    m_album->Save();
    FollowRenamedPictures({{path, newPath}});
    m_album->FileSeen(newPath);
    FileChanged(path);  // the next picture may get this name
    if (const int n = m_grid->FindPath(path); n >= 0) {
        m_grid->Change(n, [&](PictureItem& picture) { picture.path = newPath; });
    }
    m_album->Save();
    if (m_overview->FindPath(path) >= 0) m_overview->LoadFolder();
    m_folderTree->RefreshFolderOf(newPath);
}

void LightTableWindow::MoveAndRenameSelected(PictureView& view) {
    MoveAndRenameTask task;
    // Those that wait to be copied are still other folders' files.
    for (const size_t n : view.ReadingOrder()) {
        const PictureItem& picture = view.Pictures()[n];
        if (picture.IsSelected() && !picture.waitsForCopy) task.files.push_back(picture.path);
    }
    if (task.files.empty()) return;
    for (const std::string& album : GetAlbumNames()) {
        task.albums.push_back(GetFolderOfAlbum(album).value_or(""));
    }
    if (m_album->IsOpen()) task.chosenAlbum = m_album->Folder();
    // What is read while its file gets another name would be shown, and kept, under a wrong one.
    std::optional<ScopedValue<bool>> isRenaming;
    task.mayTakeAway = [&](const std::vector<std::string>& files) {
        isRenaming.emplace(m_isRenaming, true);
        m_thumbnails->Stop();
        m_magnifier->StopReading();
        Tasks()->Run();  // takes what they have read
        return MayTakeAway(files);
    };
    m_album->Save();
    const MoveAndRenameResult result = RunMoveAndRename(m_window, task);
    if (result.done.empty()) return;
    FilesMoved(result.done);
    const std::string target = SplitPath(result.done.front().to).folder;
    for (const std::string& album : GetAlbumNames()) {
        if (GetFolderOfAlbum(album) == target) LoadAlbum(album);
    }
    MarkShownAlbum();
    // Pictures stay selected, not names. Copies aren't what was selected.
    std::set<std::string> given, renamed;
    for (const RenamedFile& file : result.done) given.insert(file.to);
    for (const auto& [from, to] : result.done) {
        if (given.contains(from) || view.FindPath(from) < 0) renamed.insert(to);
    }
    view.SelectWhere([&](const PictureItem& picture) {
        return picture.IsSelected() || renamed.contains(picture.path);
    });
    FollowSelection();
}

// --- Turning --------------------------------------------------------------------------------

void LightTableWindow::TurnSelected(const OrientationChoice& turn) {
    constexpr int kTurningText = 16044, kLosslessNoticeText = 7062;
    PictureView& view = ActiveView();
    const auto isJpeg = [](const PictureItem& picture) {
        return ImageFileKindByName(picture.path) == FileKind::kJpeg && !picture.waitsForCopy;
    };
    const int files = view.CountWhere(
        [&](const PictureItem& picture) { return picture.IsSelected() && isJpeg(picture); });
    if (files > 0 && &view == m_grid.get() && !IsLosslessTurnNoticeHidden()) {
        bool isHidden = false;
        RunWarningDialog(m_window, {.messageId = kLosslessNoticeText}, isHidden);
        if (isHidden) HideLosslessTurnNotice();
    }
    std::optional<ProgressScope> progress;
    if (files > 1) progress.emplace(kTurningText);
    int done = 0;
    std::vector<std::string> turnedFiles;
    std::vector<TurnedPicture> turnedPictures;
    for (const std::string& path : view.SelectedPaths()) {
        if (files > 1 && StepProgress(done, files)) break;
        // Files may come and go meanwhile.
        const int n = view.FindPath(path);
        if (n < 0) continue;
        PictureItem turned = view[n];
        turned.ReadUpright();
        const Orientation before = turned.GetOrientation();
        turned.ChangeOrientation(turn.rotation, turn.mirrorH, turn.mirrorV);
        const bool isFile = isJpeg(turned);
        done += isFile;
        // Where the file must stay as it is, the turn waits until the picture is opened.
        const bool isFileTurned = isFile && TurnUnusedPicture(path, turned.GetOrientation());
        ShowTurned(turned, isFileTurned);
        if (!isFileTurned && !turned.waitsForCopy)
            turnedPictures.push_back({path, before, turned.GetOrientation()});
        if (!isFileTurned) continue;
        turnedFiles.push_back(path);
        m_magnifier->Forget(path);
        m_preview->Forget(path);
    }
    FollowTurnedFiles(gPreferenceFile, turnedFiles);
    FollowTurnedPictures(turnedPictures);
    RefreshJobWindow();
    SaveKeptTurns();
    FollowSelection();
}

bool LightTableWindow::IsInAlbum(const std::string& path) const {
    const int n = m_grid->FindPath(path);
    return n >= 0 && !(*m_grid)[n].waitsForCopy;
}

// The album that is shown keeps those of its own pictures.
TurnsByPath LightTableWindow::ReadTurns(const std::string& folder) const {
    if (!m_album->IsOpen() || RemovePathFileName(m_album->Folder()) != folder)
        return ReadKeptTurns(folder);
    TurnsByPath turns;
    for (const PictureItem& picture : m_grid->Pictures()) {
        const std::optional<WaitingTurn>& turn = picture.GetWaitingTurn();
        if (turn && !picture.waitsForCopy) turns[picture.path] = *turn;
    }
    return turns;
}

// The overview and the album may both have it.
void LightTableWindow::ShowTurned(const PictureItem& turned, bool isFileTurned) {
    if (isFileTurned) m_album->FileSeen(turned.path);
    if (!turned.waitsForCopy && !IsInAlbum(turned.path))
        KeepTurn(turned.path, isFileTurned ? std::nullopt : turned.GetWaitingTurn());
    for (PictureView* const view : Views()) {
        const int n = view->FindPath(turned.path);
        if (n < 0 || (*view)[n].waitsForCopy != turned.waitsForCopy) continue;
        view->Change(n, [&](PictureItem& picture) {
            picture.SetUpright(turned.GetUpright().value_or(Orientation()));
            picture.SetWaitingTurn(turned.GetWaitingTurn());
            if (isFileTurned) picture.BakeOrientation();
        });
        if (view == m_grid.get()) m_album->Edited();
    }
}

std::optional<Orientation> LightTableWindow::TakeTurn(const std::string& path) {
    if (!IsInAlbum(path)) return TakeKeptTurn(path);
    std::optional<Orientation> turn;
    m_grid->Change(m_grid->FindPath(path),
                   [&](PictureItem& picture) { turn = picture.TakeTurn(); });
    if (turn) m_album->Save();
    return turn;
}

// --- Converted copies of raw files ----------------------------------------------------------

void LightTableWindow::RefreshCacheFlags() {
    for (PictureView* const view : Views()) {
        for (int n = 0; n < view->Count(); ++n) {
            if (ImageFileKindByName((*view)[n].path) != FileKind::kCameraRaw) continue;
            const bool isConverted = IsFileInCache((*view)[n].path);
            if (isConverted == (*view)[n].hasConvertedCopy) continue;
            view->Change(n, [&](PictureItem& picture) { picture.hasConvertedCopy = isConverted; });
        }
    }
}

void LightTableWindow::FileConverted(const std::string& path) {
    for (PictureView* const view : Views()) {
        const int n = view->FindPath(path);
        if (n < 0 || (*view)[n].hasConvertedCopy) continue;
        view->Change(n, [](PictureItem& picture) { picture.hasConvertedCopy = true; });
        if (view == m_grid.get()) m_converter->FilesChanged();
    }
}

// Whoever opens a camera raw file for work converts it, too.
void LightTableWindow::ImageChanged() {
    if (gCurrentImage.isCameraRaw) FileConverted(gCurrentImage.path);
}

}  // namespace qm
