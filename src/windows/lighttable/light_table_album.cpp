// The album that the light table shows, and what comes into it.
#include <set>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_with_files.h"
#include "engine/lighttable/album_export.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/album_folders.h"
#include "engine/source/current_image.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "windows/batch/album_fields.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"
#include "windows/lighttable/album_dialogs.h"
#include "windows/lighttable/delete_pictures.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {

// --- Showing --------------------------------------------------------------------------------

void LightTableWindow::ShowAlbum(const std::string& name) {
    if (!m_album->Is(name)) LoadAlbum(name);
}

void LightTableWindow::LoadAlbum(const std::string& name) {
    if (name.empty()) return;
    const bool isOther = !m_album->Is(name);
    m_copies->UpdateHiddenAlbums();
    m_album->Save();
    // What couldn't be written is only here.
    if (m_album->HasUnsavedChanges() && !(isOther && MayLoseChanges())) {
        SetCurrentAlbumName(m_album->Name());
        Tasks()->Post([this] { MarkShownAlbum(); });
        return;
    }
    if (!m_album->Open(name)) return;
    SetCurrentAlbumName(name);
    if (isOther) Uncover(*m_grid);
    if (isOther && !m_copies->IsCopyingTo(name)) m_copies->GoOn(name, FindWaitingPictures());
    m_converter->CountAnew();
    AskAboutReturned();
}

// While the program itself copies, moves or renames pictures, their comments and places come after
// the files.
void LightTableWindow::FollowAlbumFolder(bool atOnce) {
    const bool isAtWork = !CanHide() || !m_movedToFolder.empty() || !IsWindowEnabled(m_window);
    if (isAtWork || !(atOnce ? m_album->FollowAllFiles() : m_album->FollowFolder())) return;
    m_converter->FilesChanged();
    AskAboutReturned();
}

void LightTableWindow::AskAboutReturned() {
    constexpr int kAreTheSameText = 62824;
    const std::vector<AlbumEntry> before = m_album->TakeUncertain();
    if (before.empty()) return;
    Tasks()->Post([this, before] {
        std::vector<std::string> paths;
        for (const AlbumEntry& entry : before) paths.push_back(entry.path);
        const bool areTheSame = Confirm(m_window, TextWithFileNames(kAreTheSameText, paths));
        if (IsQuitting()) return;  // nobody has answered
        for (const AlbumEntry& entry : before) {
            const int n = areTheSame ? m_grid->FindPath(entry.path) : -1;
            if (n < 0) continue;
            m_grid->Change(n, [&](PictureItem& picture) {
                picture.comment = entry.comment;
                picture.displayPath = entry.displayName;
                picture.mark = entry.mark;
            });
        }
        if (areTheSame) m_album->Save();
        m_album->ForgetUncertain();
    });
}

// Those of a disk that isn't there go on waiting for it. Where it is, those that have changed on it
// are tried, too: they aren't copied, and the person hears of them.
std::vector<PictureItem> LightTableWindow::FindWaitingPictures() const {
    std::vector<PictureItem> waiting = m_grid->Pictures();
    std::erase_if(waiting, [](const PictureItem& picture) {
        return !picture.waitsForCopy || !GetFileStatus(picture.path);
    });
    std::set<std::string> folders;
    for (const PictureItem& picture : waiting) {
        if (IsMarkedFileThere(picture.path, picture.cardFile))
            folders.insert(SplitPath(picture.path).folder);
    }
    std::erase_if(waiting, [&](const PictureItem& picture) {
        return !folders.contains(SplitPath(picture.path).folder);
    });
    return waiting;
}

bool LightTableWindow::MayLoseChanges() const {
    constexpr int kChangesAreLostText = 62640;
    return Confirm(m_window, TextWithWriteObstacle(kChangesAreLostText, m_album->Folder()));
}

// Other dialogs make albums, too.
void LightTableWindow::ShowCurrentAlbum() {
    const std::string name = EnsureCurrentAlbum();
    if (m_album->Is(name)) return;
    m_albumTree->Reload();
    ShowAlbum(name);
    MarkShownAlbum();
}

// In the tree, where the person may have chosen another one last.
void LightTableWindow::MarkShownAlbum() {
    if (!m_album->IsOpen()) return;
    m_albumTree->SetCurrentFolderPath(m_album->Folder());
    m_albumTree->SelectCurrentFolderNode();
}

void LightTableWindow::ReloadAlbums() {
    m_album->Save();
    m_album->Close();
    const std::string name = EnsureCurrentAlbum();
    m_albumTree->SetRootPath(CreateAlbumsFolder().value_or(""));
    m_albumTree->SetCurrentFolderPath(GetFolderOfAlbum(name).value_or("/"));
    m_albumTree->Rebuild();
    LoadAlbum(name);
}

// --- Whole albums ---------------------------------------------------------------------------

void LightTableWindow::MakeNewAlbum() {
    if (CreateNewAlbum(m_window)) ShowCurrentAlbum();
}

void LightTableWindow::AlbumRenamed(const std::string& from, const std::string& to) {
    FollowRenamedFiles({{from, to}});
    const std::string oldName = ExtractPathFileName(from), name = ExtractPathFileName(to);
    const bool isShown = m_album->Is(oldName);
    const bool wasCopying = isShown && m_copies->Stop(oldName);
    m_copies->FollowRenamedAlbum(oldName, name);
    if (!isShown) return;
    SetCurrentAlbumName(name);
    m_album->Rename(name);
    if (wasCopying) m_copies->GoOn(name, m_grid->Pictures());
}

void LightTableWindow::DeleteCurrentAlbum() {
    constexpr int kStillCopyingText = 7038;
    if (!m_album->IsOpen()) return;
    const std::string name = m_album->Name();
    if (m_copies->IsCopyingTo(name)) {
        ShowWarning(kStillCopyingText);
        return;
    }
    if (!MayTakeAway({RemovePathFileName(m_album->Folder())})) return;
    MarkShownAlbum();  // arrow keys mark others in the tree
    m_album->Save();
    if (!DeleteAlbum(m_window, name)) return;
    m_album->Close();
    ReloadAlbums();
}

void LightTableWindow::ExportCurrentAlbum() {
    if (!m_album->IsOpen()) return;
    m_album->Save();
    // In an ordinary folder they would replace each other.
    std::vector<std::string> names;
    for (const PictureItem& picture : m_grid->Pictures()) {
        names.push_back(ExtractPathFileName(picture.path));
    }
    const std::vector<bool> isDuplicate = MarkDuplicateNames(names);
    for (int n = 0; n < m_grid->Count(); ++n) {
        const bool isMarked = isDuplicate[n];
        if ((*m_grid)[n].hasDuplicateName == isMarked) continue;
        m_grid->Change(n, [&](PictureItem& picture) { picture.hasDuplicateName = isMarked; });
    }
    std::vector<AlbumEntry> entries = m_grid->GetEntries();
    std::erase_if(entries, [](const AlbumEntry& entry) { return entry.waitsForCopy; });
    const std::optional<std::string> folder = ExportAlbum(m_window, entries, m_pictureChoice);
    if (!folder) return;
    if (NormalizePath(*folder) == m_overview->GetFolder()) m_overview->LoadFolder();
    m_folderTree->Reload();
}

// --- Copying --------------------------------------------------------------------------------

void LightTableWindow::AddToAlbum(const std::string& album, std::vector<PictureItem> pictures,
                                  const std::optional<POINT>& corner) {
    for (PictureItem& picture : pictures) picture.waitsForCopy = true;
    if (m_album->Is(album)) {
        SelectNothing();
        m_grid->AddPictures(pictures, corner);
        m_album->Edited();
    } else if (std::optional<Album> other = Album::Open(album)) {
        other->SyncWithFolder();
        for (const PictureItem& picture : pictures) {
            if (other->Find(picture.path)) continue;
            AlbumEntry entry = MakeAlbumEntry(picture, 1);
            entry.pictureRect = entry.cellRect = {};
            other->entries.push_back(std::move(entry));
        }
        other->Save();
    }
    m_copies->Start(album, pictures);
}

// False when its album isn't shown.
bool LightTableWindow::TakeCopied(const CopiedPicture& copied) {
    if (!m_album->Is(copied.album)) return false;
    const auto findWaiting = [&] {
        const int n = m_grid->FindPath(copied.source);
        return n >= 0 && (*m_grid)[n].waitsForCopy ? n : -1;
    };
    // The album may have found the file before this report came.
    if (findWaiting() >= 0 && m_grid->FindPath(copied.target) >= 0) {
        m_grid->RemovePictures([&](const PictureItem& picture) {
            return !picture.waitsForCopy && picture.path == copied.target;
        });
    }
    if (const int n = findWaiting(); n >= 0) {
        m_grid->Change(n, [&](PictureItem& picture) {
            picture.path = copied.target;
            picture.waitsForCopy = false;
            picture.DeleteThumbnail();
            picture.SetPending(true);
            if (copied.isTurned) picture.BakeOrientation();
        });
        m_grid->Redraw();  // its title counts what is there
    }
    m_album->FileSeen(copied.target);  // what another program makes of it from now on is a change
    m_album->Edited();
    StartThumbnailReading();
    return true;
}

void LightTableWindow::CopyingEnded(const std::string& album,
                                    const std::vector<std::string>& failed) {
    constexpr int kNotCopiedText = 62601;
    m_album->Edited();
    if (m_album->Is(album)) m_converter->CountAnew();
    ShowNotCopied(kNotCopiedText, failed, GetFolderOfAlbum(album).value_or(""));
}

// What isn't copied yet leaves the album; its files stay where they are. The person is told, since
// Escape may have been meant for something else.
void LightTableWindow::StopCopying() {
    constexpr int kCopyingStoppedText = 62642;
    if (!m_album->IsOpen() || !m_copies->Stop(m_album->Name())) return;
    std::vector<std::string> stopped;
    for (const PictureItem& picture : m_grid->Pictures()) {
        if (picture.waitsForCopy) stopped.push_back(picture.path);
    }
    for (const std::string& path : stopped) m_copies->Remove(m_album->Name(), path);
    m_grid->RemovePictures([](const PictureItem& picture) { return picture.waitsForCopy; });
    m_album->Save();
    if (!stopped.empty()) ShowWarning(TextWithFileNames(kCopyingStoppedText, stopped));
}

}  // namespace qm
