// The album that the light table shows, and copying pictures into albums.
#include <algorithm>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/lighttable/albums.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/album_fields.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/places/own_windows.h"
#include "windows/lighttable/delete_pictures.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {

AlbumEntry* FindWaiting(std::vector<AlbumEntry>& entries, const std::string& source) {
    const auto found = std::ranges::find_if(entries, [&](const AlbumEntry& entry) {
        return entry.waitsForCopy && entry.path == source;
    });
    return found == entries.end() ? nullptr : &*found;
}

void MarkCopied(AlbumEntry& entry, const CopiedPicture& copied) {
    entry.path = copied.target;
    entry.waitsForCopy = false;
    if (copied.isTurned) entry.turn = {};
}

}  // namespace

// --- The album ------------------------------------------------------------------------------

void LightTableWindow::MakeAlbumCurrent(const std::string& name, bool again) {
    const bool isOpened = !m_album || m_album->Name() != name;
    if (name.empty() || (!again && !isOpened)) return;
    SaveCopiedElsewhere();
    WriteCurrentAlbum();
    // What couldn't be written is only here.
    if (m_album && m_isAlbumEdited && !(isOpened && MayLoseChanges())) {
        SetCurrentAlbumName(m_album->Name());
        Tasks()->Post([this] { MarkShownAlbum(); });
        return;
    }
    std::optional<Album> album = Album::Open(name);
    if (!album) return;
    if (album->SyncWithFolder()) album->Save();
    m_album = std::move(album);
    SetCurrentAlbumName(name);
    m_grid->ShowEntries(name, m_album->entries);
    m_copyProgress = {};
    if (isOpened && !m_copiers.contains(name)) {
        // Those of a disk that isn't there go on waiting for it.
        std::vector<PictureItem> waiting = m_grid->Pictures();
        std::erase_if(waiting, [](const PictureItem& picture) {
            return !picture.isLoadBlocked || !GetFileStatus(picture.path);
        });
        StartCopyWorker(name, waiting);
    }
    StartFolderConverter(true);
}

// In the tree, where the person may have chosen another one last.
void LightTableWindow::MarkShownAlbum() {
    if (!m_album) return;
    m_albums->SetCurrentFolderPath(m_album->Folder(), false);
    m_albums->SelectCurrentFolderNode();
}

bool LightTableWindow::MayLoseChanges() const {
    constexpr int kChangesAreLost = 62640;
    const HeldBackWindows heldBack;
    return MessageBox(m_window, LoadString(kChangesAreLost), LoadString(kWarningTitle),
                      MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES;
}

void LightTableWindow::StartSaving() {
    if (!m_album) return;
    m_isAlbumEdited = false;
    m_saving = std::async(std::launch::async, [album = *m_album, ours = m_grid->GetEntries()] {
        std::optional<Album> saved = album;
        saved->entries = ours;
        bool isSaved = false;
        RunGuarded("Album Save", [&] { isSaved = saved->Save() && saved->entries == ours; });
        if (!isSaved) saved.reset();  // or joined with what another run has changed
        return saved;
    });
}

bool LightTableWindow::FinishSaving() {
    if (!m_saving.valid()) return true;
    std::optional<Album> saved = m_saving.get();
    if (saved && m_album) m_album->TakeStored(std::move(*saved));
    return saved.has_value();
}

void LightTableWindow::WriteCurrentAlbum() {
    FinishSaving();
    if (!m_album) return;
    std::vector<AlbumEntry> ours = m_grid->GetEntries();
    m_album->entries = ours;
    // Else it stays edited, and is tried again after a while.
    constexpr int kTicksBetweenTries = 20;
    m_isAlbumEdited = !m_album->Save();
    m_ticksToSave = m_isAlbumEdited ? kTicksBetweenTries : 0;
    // Another run of the program works with the album too.
    if (!m_isAlbumEdited && m_album->entries != ours) {
        m_grid->ShowEntries(m_album->Name(), m_album->entries);
    }
}

void LightTableWindow::MakeNewAlbum() {
    if (CreateNewAlbum(m_window)) ShowCurrentAlbum();
}

// Other dialogs make albums, too.
void LightTableWindow::ShowCurrentAlbum() {
    const std::string name = EnsureCurrentAlbum();
    if (m_album && m_album->Name() == name) return;
    m_albums->Reload();
    MakeAlbumCurrent(name);
    MarkShownAlbum();
}

void LightTableWindow::DeleteCurrentAlbum() {
    constexpr int kStillCopying = 7038;
    if (!m_album) return;
    const std::string name = m_album->Name();
    if (m_copiers.contains(name)) {
        ShowWarning(kStillCopying);
        return;
    }
    WriteCurrentAlbum();
    if (!DeleteAlbum(m_window, name)) return;
    m_album = std::nullopt;
    m_isAlbumEdited = false;
    ReloadAlbums();
}

// --- Copying --------------------------------------------------------------------------------

void LightTableWindow::AddToAlbum(const std::string& album, std::vector<PictureItem> pictures,
                                  const std::optional<POINT>& corner) {
    for (PictureItem& picture : pictures) picture.isLoadBlocked = true;
    const bool isShown = m_album && m_album->Name() == album;
    if (isShown) {
        m_overview->DeselectAll();
        m_grid->DeselectAll();
        m_grid->AddPictures(pictures, corner);
        AlbumEdited();
    } else if (std::optional<Album> other = Album::Open(album)) {
        for (const PictureItem& picture : pictures) {
            if (other->Find(picture.path)) continue;
            AlbumEntry entry = MakeAlbumEntry(picture, 1);
            entry.pictureRect = entry.cellRect = {};
            other->entries.push_back(std::move(entry));
        }
        other->Save();
    }
    StartCopyWorker(album, pictures);
}

void LightTableWindow::StartCopyWorker(const std::string& album,
                                       const std::vector<PictureItem>& pictures) {
    std::vector<PictureToCopy> waiting;
    for (const PictureItem& picture : pictures) {
        if (!picture.isLoadBlocked) continue;
        waiting.push_back({picture.path, picture.GetTurn()});
    }
    if (waiting.empty()) return;
    std::unique_ptr<PictureCopier>& copier = m_copiers[album];
    if (!copier) {
        copier = std::make_unique<PictureCopier>(
            album, PictureCopier::Reports{.copied = Posting(&LightTableWindow::TakeCopied),
                                          .progress = Posting(&LightTableWindow::TakeCopyProgress),
                                          .finished = Posting(&LightTableWindow::CopyingEnded)});
    }
    copier->Add(std::move(waiting));
}

void LightTableWindow::TakeCopyProgress(const CopyProgressReport& progress) {
    if (m_album && m_album->Name() == progress.album) m_copyProgress = progress;
}

void LightTableWindow::TakeCopied(const CopiedPicture& copied) {
    if (copied.target.empty()) return;
    if (!m_album || m_album->Name() != copied.album) {
        m_copiedElsewhere.push_back(copied);
        return;
    }
    const auto findWaiting = [&] {
        const int n = m_grid->FindPath(copied.source);
        return n >= 0 && (*m_grid)[n].isLoadBlocked ? n : -1;
    };
    // The album may have found the file before this report came.
    if (findWaiting() >= 0 && m_grid->FindPath(copied.target) >= 0) {
        m_grid->RemovePictures([&](const PictureItem& picture) {
            return !picture.isLoadBlocked && picture.path == copied.target;
        });
    }
    if (const int n = findWaiting(); n >= 0) {
        m_grid->Change(n, [&](PictureItem& picture) {
            picture.path = copied.target;
            picture.isLoadBlocked = false;
            picture.DeleteThumbnail();
            picture.SetPending(true);
            picture.SetSelected(true);
            if (copied.isTurned) picture.BakeOrientation();
        });
        m_grid->Redraw();  // its title counts what is there
    }
    AlbumEdited();
    StartThumbnailReading();
}

// Albums that aren't shown are written once for many pictures.
void LightTableWindow::SaveCopiedElsewhere() {
    while (!m_copiedElsewhere.empty()) {
        const std::string name = m_copiedElsewhere.front().album;
        std::optional<Album> album = Album::Open(name);
        for (const CopiedPicture& copied : m_copiedElsewhere) {
            if (!album || copied.album != name) continue;
            AlbumEntry* const entry = FindWaiting(album->entries, copied.source);
            if (entry) MarkCopied(*entry, copied);
        }
        if (album && !album->Save()) return;  // tried again
        std::erase_if(m_copiedElsewhere,
                      [&](const CopiedPicture& copied) { return copied.album == name; });
    }
}

void LightTableWindow::CopyingEnded(const std::string& album,
                                    const std::vector<std::string>& failed) {
    constexpr int kNotCopied = 62601;
    // More may have been dropped since it reported its end.
    const auto copier = m_copiers.find(album);
    if (copier == m_copiers.end() || !copier->second->IsRunning()) {
        m_copiers.erase(album);
        if (m_copyProgress.album == album) m_copyProgress = {};
    }
    AlbumEdited();
    if (m_album && m_album->Name() == album) StartFolderConverter(true);
    if (!failed.empty()) ShowWarning(TextWithFileNames(kNotCopied, failed));
}

// What isn't copied yet leaves the album; its files stay where they are.
void LightTableWindow::StopCopyWorker() {
    if (!m_album || !m_copiers.contains(m_album->Name())) return;
    m_copiers.erase(m_album->Name());
    Tasks()->Run();  // what was copied before
    m_copyProgress = {};
    m_grid->RemovePictures([](const PictureItem& picture) { return picture.isLoadBlocked; });
    WriteCurrentAlbum();
}

}  // namespace qm
