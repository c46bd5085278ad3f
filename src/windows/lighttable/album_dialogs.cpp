#include "windows/lighttable/album_dialogs.h"

#include <algorithm>
#include <array>

#include "dialogs/export_choice.h"
#include "dialogs/search_place.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/filled_text.h"
#include "engine/image/progress.h"
#include "engine/lighttable/album_export.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/settings/album_folders.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/notices/trash.h"

namespace qm {
using namespace dialogs::search_place;
namespace {

// Texts.
constexpr int kSearchTitle = 7042, kSearchInAlbum = 7043, kAllAlbums = 7045;
constexpr int kExportTitle = 7041, kExporting = 7037, kSameNames = 7007, kFileExists = 7008;
constexpr int kNotCopied = 62601;

class SearchPlaceDialog : public DialogPanelBase {
 public:
    SearchPlaceDialog(HWND owner, std::optional<std::string> album, bool offersAll)
        : DialogPanelBase(owner, kDialog, true),
          m_album(std::move(album)),
          m_offersAll(offersAll) {}

    // The album, empty for all, nothing for a folder.
    bool Ask(std::optional<std::string>& album) {
        if (!Run() || !m_accepted) return false;
        album = m_album;
        return true;
    }

 private:
    bool OnInitDialog() override {
        SetItemString(m_window, kText, kSearchTitle);
        SetItemString(m_window, kInAlbum, kSearchInAlbum);
        const std::vector<std::string> albums = GetAlbumNames();
        if (m_offersAll && !albums.empty()) {
            ComboAddString(m_window, kAlbums, LoadString(kAllAlbums));
            ComboAddString(m_window, kAlbums, "");
            ComboSetItemData(m_window, kAlbums, 2, kComboSeparator);
        }
        m_firstAlbum = ComboGetCount(m_window, kAlbums) + 1;
        for (const std::string& name : albums) ComboAddString(m_window, kAlbums, name);
        FitComboDroppedWidth(m_window, kAlbums);
        const auto chosen = std::ranges::find(albums, m_album.value_or(GetCurrentAlbumName()));
        const bool isAll = m_offersAll && m_album && m_album->empty();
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
    bool m_offersAll;
    int m_firstAlbum = 1;
    bool m_accepted = false;
};

class ExportChoiceDialog : public DialogPanelBase {
 public:
    ExportChoiceDialog(HWND owner, const std::vector<AlbumEntry>& entries, PictureChoice choice)
        : DialogPanelBase(owner, dialogs::export_choice::kDialog, true),
          m_entries(entries),
          m_choice(choice) {}

    bool Ask(PictureChoice& choice) {
        if (!Run() || !m_accepted) return false;
        choice = m_choice;
        return true;
    }

 private:
    static constexpr int kAll = 1389;  // the others follow, in the order of `PictureChoice`
    static constexpr std::array kChoices = {PictureChoice::kAll, PictureChoice::kMarked,
                                            PictureChoice::kProcessed, PictureChoice::kSelected};

    bool Has(PictureChoice choice) const {
        return std::ranges::any_of(
            m_entries, [choice](const AlbumEntry& entry) { return IsChosen(entry, choice); });
    }
    bool OnInitDialog() override {
        if (!Has(m_choice) || !Has(PictureChoice::kMarked)) m_choice = PictureChoice::kAll;
        for (size_t i = 0; i < kChoices.size(); ++i) {
            const int control = kAll + static_cast<int>(i);
            EnableItem(m_window, control, i == 0 || Has(kChoices[i]));
            SetItemCheck(m_window, control, kChoices[i] == m_choice);
        }
        return true;
    }
    bool OnCommand(int control, int) override {
        if (control != IDOK) return false;
        for (size_t i = 0; i < kChoices.size(); ++i) {
            if (IsItemChecked(m_window, kAll + static_cast<int>(i))) m_choice = kChoices[i];
        }
        m_accepted = m_done = true;
        return true;
    }

    const std::vector<AlbumEntry>& m_entries;
    PictureChoice m_choice;
    bool m_accepted = false;
};

bool MayReplace(const std::string& file) {
    return ShowAlertWithText(kErrorTitle, FillText(LoadString(kFileExists), {file}), true) ==
           kAlertYes;
}

}  // namespace

std::optional<std::string> ChooseSearchFolder(HWND owner, const std::string& startFolder,
                                              bool offersAllAlbums) {
    const std::string start = startFolder.ends_with('/') ? startFolder : startFolder + "/";
    std::optional<std::string> album = GetAlbumNameOfFolder(RemovePathFileName(start));
    const std::optional<std::string> albums = CreateAlbumsFolder();
    if (offersAllAlbums && albums == start) album = "";
    if (!SearchPlaceDialog(owner, album, offersAllAlbums).Ask(album)) return std::nullopt;
    if (album) return album->empty() ? albums : GetFolderOfAlbum(*album);
    const std::string folder = BrowseForFolder(owner, LoadString(kSearchTitle), start);
    return folder.empty() ? std::nullopt : std::optional(folder);
}

std::optional<std::string> ExportAlbum(HWND owner, const std::vector<AlbumEntry>& entries,
                                       PictureChoice& choice) {
    std::vector<std::string> names;
    for (const AlbumEntry& entry : entries) names.push_back(ExtractPathFileName(entry.path));
    const std::vector<bool> isDuplicate = MarkDuplicateNames(names);
    if (std::ranges::find(isDuplicate, true) != isDuplicate.end()) {
        ShowError(kSameNames);
        return std::nullopt;
    }
    if (!ExportChoiceDialog(owner, entries, choice).Ask(choice)) return std::nullopt;
    std::string start = SplitPath(ReadLastExportPath()).folder;
    if (!IsFolder(start)) start = GetPicturesFolder().value_or("/");
    const std::string folder = BrowseForFolder(owner, LoadString(kExportTitle), start);
    if (folder.empty()) return std::nullopt;

    std::vector<std::string> pictures;
    for (const AlbumEntry& entry : entries) {
        if (IsChosen(entry, choice)) pictures.push_back(entry.path);
    }
    const std::optional<std::string> obstacle = FindExportObstacle(pictures, folder);
    if (pictures.empty() || (obstacle && !MayReplace(*obstacle))) return std::nullopt;
    ExportResult result;
    {
        const ProgressScope scope(kExporting);
        result = ExportPictures(pictures, folder, [&](int64_t done, int64_t total) {
            return !StepProgress(done, total);
        });
    }
    WriteLastExportPath(folder);
    if (!result.failed.empty()) {
        ShowWarning(TextWithFileNames(kNotCopied, result.failed));
    }
    return folder;
}

}  // namespace qm
