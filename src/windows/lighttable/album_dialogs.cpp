#include "windows/lighttable/album_dialogs.h"

#include <algorithm>

#include "dialogs/export_choice.h"
#include "dialogs/search_place.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_with_files.h"
#include "engine/batch/output_check.h"
#include "engine/image/progress.h"
#include "engine/lighttable/album_export.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/lighttable/turn_picture.h"
#include "engine/settings/album_folders.h"
#include "engine/source/picture_stores.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/notices/trash.h"

namespace qm {
using namespace dialogs::search_place;
namespace {

constexpr int kSearchTitleText = 7042, kSearchInAlbumText = 7043, kAllAlbumsText = 7045;
constexpr int kExportTitleText = 7041, kExportingText = 7037, kSameNamesText = 7007,
              kFileExistsText = 7008, kFilesExistText = 188;
constexpr int kNotCopiedText = 62601, kNotTurnedText = 62639;

class SearchPlaceDialog : public DialogPanelBase {
 public:
    SearchPlaceDialog(HWND owner, std::optional<std::string> album)
        : DialogPanelBase(owner, kDialog), m_album(std::move(album)) {}

    // The album, empty for all, nothing for a folder.
    bool Ask(std::optional<std::string>& album) {
        if (!Run() || !m_accepted) return false;
        album = m_album;
        return true;
    }

 private:
    bool OnInitDialog() override {
        SetItemString(m_window, kText, kSearchTitleText);
        SetItemString(m_window, kInAlbum, kSearchInAlbumText);
        const std::vector<std::string> albums = GetAlbumNames();
        if (!albums.empty()) {
            ComboAddString(m_window, kAlbums, LoadString(kAllAlbumsText));
            ComboAddString(m_window, kAlbums, "");
            ComboSetItemData(m_window, kAlbums, 2, kComboSeparator);
        }
        m_firstAlbum = ComboGetCount(m_window, kAlbums) + 1;
        for (const std::string& name : albums) ComboAddString(m_window, kAlbums, name);
        FitComboDroppedWidth(m_window, kAlbums);
        const auto chosen = std::ranges::find(albums, m_album.value_or(GetCurrentAlbumName()));
        const bool isAll = m_album && m_album->empty();
        ComboSelect(
            m_window, kAlbums,
            isAll ? 1 : m_firstAlbum + (chosen == albums.end() ? 0 : int(chosen - albums.begin())));
        SetItemCheck(m_window, kInAlbum, m_album && !albums.empty());
        EnableItem(m_window, kInAlbum, !albums.empty());
        EnableItem(m_window, kAlbums, IsItemChecked(m_window, kInAlbum));
        return true;
    }
    bool OnCommand(int control, int) override {
        if (control == kInAlbum) {
            EnableItem(m_window, kAlbums, IsItemChecked(m_window, kInAlbum));
            return true;
        }
        if (control != IDOK) return false;
        const int selected = ComboGetSelection(m_window, kAlbums);
        m_album.reset();
        if (IsItemChecked(m_window, kInAlbum)) {
            m_album = selected < m_firstAlbum ? "" : ComboGetItemText(m_window, kAlbums, selected);
        }
        m_accepted = m_done = true;
        return true;
    }

    std::optional<std::string> m_album;
    int m_firstAlbum = 1;
    bool m_accepted = false;
};

class ExportChoiceDialog : public DialogPanelBase {
 public:
    ExportChoiceDialog(HWND owner, const std::vector<AlbumEntry>& entries, PictureChoice choice)
        : DialogPanelBase(owner, dialogs::export_choice::kDialog),
          m_entries(entries),
          m_choice(choice) {}

    bool Ask(PictureChoice& choice) {
        if (!Run() || !m_accepted) return false;
        choice = m_choice;
        return true;
    }

 private:
    struct Choice {
        int button;
        PictureChoice choice;
    };
    static constexpr Choice kChoices[] = {
        {dialogs::export_choice::kAll, PictureChoice::kAll},
        {dialogs::export_choice::kMarked, PictureChoice::kMarked},
        {dialogs::export_choice::kProcessed, PictureChoice::kProcessed},
        {dialogs::export_choice::kSelected, PictureChoice::kSelected}};

    bool Has(PictureChoice choice) const {
        return std::ranges::any_of(
            m_entries, [choice](const AlbumEntry& entry) { return IsChosen(entry, choice); });
    }
    bool OnInitDialog() override {
        if (!Has(m_choice) || !Has(PictureChoice::kMarked)) m_choice = PictureChoice::kAll;
        for (const auto& [button, choice] : kChoices) {
            EnableItem(m_window, button, choice == PictureChoice::kAll || Has(choice));
            SetItemCheck(m_window, button, choice == m_choice);
        }
        return true;
    }
    bool OnCommand(int control, int) override {
        if (control != IDOK) return false;
        for (const auto& [button, choice] : kChoices) {
            if (IsItemChecked(m_window, button)) m_choice = choice;
        }
        m_accepted = m_done = true;
        return true;
    }

    const std::vector<AlbumEntry>& m_entries;
    PictureChoice m_choice;
    bool m_accepted = false;
};

// Answers the pictures whose copies don't stand as they do on the light table.
std::vector<std::string> TurnCopies(const std::vector<AlbumEntry>& entries,
                                    const std::vector<std::string>& copied,
                                    const std::string& folder) {
    std::vector<std::string> unturned;
    for (const AlbumEntry& entry : entries) {
        if (!entry.turn || std::ranges::find(copied, entry.path) == copied.end()) continue;
        PictureItem picture;
        picture.path = entry.path;
        picture.SetWaitingTurn(entry.turn);
        picture.ReadUpright();
        const std::optional<Orientation> turn = picture.GetTurn();
        if (!turn) continue;
        const std::string copy = folder + ExtractPathFileName(entry.path);
        // Frames that came along belong to the pixels as they lie.
        const bool isBare = !HoldsPictureWork(copy);
        if (!isBare || !ApplyOrientationToFile(copy, *turn)) unturned.push_back(entry.path);
    }
    return unturned;
}

bool MayReplace(HWND owner, const std::vector<std::string>& files) {
    return files.empty() ||
           Confirm(owner, files.size() == 1 ? FillText(LoadString(kFileExistsText),
                                                       {ExtractPathFileName(files.front())})
                                            : TextWithFileNames(kFilesExistText, files));
}

}  // namespace

std::optional<std::string> ChooseSearchFolder(HWND owner, const std::string& startFolder) {
    const std::string start = startFolder.ends_with('/') ? startFolder : startFolder + "/";
    std::optional<std::string> album = GetAlbumNameOfFolder(RemovePathFileName(start));
    const std::optional<std::string> albums = CreateAlbumsFolder();
    if (albums == start) album = "";
    if (!SearchPlaceDialog(owner, album).Ask(album)) return std::nullopt;
    if (album) return album->empty() ? albums : GetFolderOfAlbum(*album);
    const std::string folder = BrowseForFolder(owner, LoadString(kSearchTitleText), start);
    return folder.empty() ? std::nullopt : std::optional(folder);
}

std::optional<std::string> ExportAlbum(HWND owner, const std::vector<AlbumEntry>& entries,
                                       PictureChoice& choice) {
    std::vector<std::string> names;
    for (const AlbumEntry& entry : entries) names.push_back(ExtractPathFileName(entry.path));
    const std::vector<bool> isDuplicate = MarkDuplicateNames(names);
    if (std::ranges::find(isDuplicate, true) != isDuplicate.end()) {
        ShowError(kSameNamesText);
        return std::nullopt;
    }
    if (!ExportChoiceDialog(owner, entries, choice).Ask(choice)) return std::nullopt;
    std::string start = SplitPath(ReadLastExportPath()).folder;
    if (!IsFolder(start)) start = GetPicturesFolder().value_or("/");
    const std::string folder = BrowseForFolder(owner, LoadString(kExportTitleText), start);
    if (folder.empty()) return std::nullopt;

    std::vector<std::string> pictures;
    for (const AlbumEntry& entry : entries) {
        if (IsChosen(entry, choice)) pictures.push_back(entry.path);
    }
    std::vector<std::string> keptOut;  // by what is in the folder
    const auto keepOut = [&](const std::vector<std::string>& others) {
        keptOut.insert(keptOut.end(), others.begin(), others.end());
        std::erase_if(pictures, [&](const std::string& picture) {
            return std::ranges::find(others, picture) != others.end();
        });
    };
    std::vector<std::string> changed, namesakes;
    {
        LateProgress progress(owner, kExportingText);
        changed = FindChangedCopies(pictures, folder, progress.Report());
        if (!progress.IsCancelled()) namesakes = FindNamesakes(changed, folder, progress.Report());
        if (progress.IsCancelled()) return std::nullopt;
    }
    std::erase_if(changed, [&](const std::string& picture) {
        return std::ranges::find(namesakes, picture) != namesakes.end();
    });
    if (!MayReplace(owner, changed)) keepOut(changed);
    if (!MayReplacePhotographs(namesakes)) keepOut(namesakes);
    if (pictures.empty()) {
        if (!keptOut.empty()) ShowNotCopied(kNotCopiedText, keptOut, folder);
        return std::nullopt;
    }
    ExportResult result;
    {
        const ProgressScope scope(kExportingText);
        result = ExportPictures(pictures, folder, [&](int64_t done, int64_t total) {
            return !StepProgress(done, total);
        });
    }
    WriteLastExportPath(folder);
    result.failed.insert(result.failed.end(), keptOut.begin(), keptOut.end());
    ShowNotCopied(kNotCopiedText, result.failed, folder);
    const std::vector<std::string> unturned = TurnCopies(entries, result.copied, folder);
    if (!unturned.empty()) ShowWarning(TextWithFileNames(kNotTurnedText, unturned));
    return folder;
}

}  // namespace qm
