#include "windows/lighttable/card_import_dialog.h"

#include <algorithm>

#include "dialogs/card_import.h"
#include "engine/base/alerts.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/name_order.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/light_table_records.h"
#include "platform/resources.h"
#include "windows/batch/album_fields.h"
#include "windows/batch/file_dialogs.h"
#include "windows/batch/move_and_rename_dialog.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
using namespace dialogs::card_import;
namespace {

constexpr unsigned kCardTime = 1000;  // ms

constexpr int kNewMediumText = 7201, kChooseMediumText = 7208, kNoMediumText = 7209;
constexpr int kKeepNamesText = 7214, kRenameText = 7215, kFolderTitleText = 1606;
constexpr int kMoveText = 62638, kFolderGoneText = 62645;

bool gIsOpen = false;

class CardImportDialog : public DialogPanelBase {
 public:
    CardImportDialog(HWND owner, bool isOffered)
        : DialogPanelBase(owner, kDialog),
          m_isOffered(isOffered),
          m_settings(ReadImportSettings()) {}

    std::optional<ImportRequest> Ask() {
        Run();
        return m_request;
    }

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;
    bool OnDestroy() override;

    void ShowCards();
    void Show();
    void ShowRenaming();
    void EditImportRenaming();
    void Accept();
    std::string ChosenCard() const {
        return ComboGetItemText(m_window, kCards, ComboGetSelection(m_window, kCards));
    }

    bool m_isOffered;
    ImportSettings m_settings;
    std::vector<std::string> m_cards;  // their folders of pictures
    std::string m_importText;          // of the button
    std::optional<ImportRequest> m_request;
};

std::vector<std::string> CardFolders() {
    std::vector<std::string> folders;
    for (const MemoryCard& card : ListMemoryCards()) folders.push_back(card.pictures);
    std::ranges::sort(folders, [](const auto& a, const auto& b) { return CompareNames(a, b) < 0; });
    return folders;
}

bool CardImportDialog::OnInitDialog() {
    SetItemCheck(m_window, kIsOffered, IsImportOffered());
    // The person may be typing elsewhere, and the kept choice may be to empty the card.
    if (m_isOffered) SetDefaultButton(m_window, IDCANCEL);
    m_importText = GetItemText(m_window, IDOK);
    FillAlbumCombo(m_window, kAlbums, GetCurrentAlbumName());
    m_cards = CardFolders();
    ShowCards();
    Show();
    SetTimer(m_window, kCardTimer, kCardTime);
    return true;
}

void CardImportDialog::ShowCards() {
    const std::string chosen = ChosenCard();
    ComboReset(m_window, kCards);
    for (const std::string& card : m_cards) ComboAddString(m_window, kCards, card);
    FitComboDroppedWidth(m_window, kCards);
    if (!ComboSelectByText(m_window, kCards, chosen)) ComboSelect(m_window, kCards, 1);
}

void CardImportDialog::Show() {
    const bool hasCards = !m_cards.empty();
    const bool toAlbum = m_settings.toAlbum;
    SetItemString(m_window, kMessage,
                  !hasCards     ? kNoMediumText
                  : m_isOffered ? kNewMediumText
                                : kChooseMediumText);
    ShowRenaming();
    SetItemCheck(m_window, kToAlbum, toAlbum);
    SetItemCheck(m_window, kToFolder, !toAlbum);
    SetItemTextIfChanged(m_window, kFolder, m_settings.folder);
    for (const int control : {kCards, kRenaming, kToAlbum, kToFolder}) {
        EnableItem(m_window, control, hasCards);
    }
    EnableItem(m_window, kAlbums, hasCards && toAlbum);
    EnableItem(m_window, kNewAlbum, hasCards && toAlbum);
    EnableItem(m_window, kFolder, hasCards && !toAlbum);
    EnableItem(m_window, kChooseFolder, hasCards && !toAlbum);
    const bool hasTarget =
        toAlbum ? ComboGetSelection(m_window, kAlbums) > 0 : !m_settings.folder.empty();
    EnableItem(m_window, IDOK, hasCards && hasTarget);
    // It may have been chosen with the new names, a long time ago.
    const bool moves = m_settings.renames && m_settings.naming->action == FileAction::kMove;
    SetItemTextIfChanged(m_window, IDOK, moves ? LoadString(kMoveText) : m_importText);
}

// With the first new name, which may have been chosen for the card before this one.
void CardImportDialog::ShowRenaming() {
    std::string renaming = LoadString(kRenameText);
    if (m_settings.renames && !m_cards.empty()) {
        const std::vector<std::string> names =
            PreviewNewNames(CollectImageFiles(ChosenCard()), *m_settings.naming);
        if (!names.empty()) renaming += ": " + names.front();
    }
    if (ComboGetItemText(m_window, kRenaming, 2) != renaming) {
        ComboReset(m_window, kRenaming);
        ComboAddString(m_window, kRenaming, LoadString(kKeepNamesText));
        ComboAddString(m_window, kRenaming, renaming);
    }
    ComboSelect(m_window, kRenaming, m_settings.renames ? 2 : 1);
}

void CardImportDialog::EditImportRenaming() {
    if (ComboGetSelection(m_window, kRenaming) < 2) {
        m_settings.renames = false;
        return;
    }
    MoveAndRenameSettings naming =
        m_settings.naming.value_or(MoveAndRenameSettings{{}, FileAction::kCopy});
    if (RunMoveAndRenameDialog(m_window, CollectImageFiles(ChosenCard()), naming)) {
        m_settings.naming = naming;
    }
    m_settings.renames = m_settings.naming.has_value();
}

void CardImportDialog::Accept() {
    // The card may be gone since the last look.
    m_cards = CardFolders();
    const std::string card = ChosenCard();
    if (std::ranges::find(m_cards, card) == m_cards.end()) {
        ShowCards();
        return;
    }
    // Made anew, it would lie beside the one that got another name.
    if (!m_settings.toAlbum && IsMissing(m_settings.folder))
        return ShowWarning(LoadString(kFolderGoneText) + "\n\n" + m_settings.folder);
    const std::string album =
        ComboGetItemText(m_window, kAlbums, ComboGetSelection(m_window, kAlbums));
    m_request = MakeImportRequest(card, album, m_settings);
    m_done = m_request.has_value();
}

bool CardImportDialog::OnCommand(int control, int notification) {
    switch (control) {
        case kCards:
        case kAlbums:
            break;
        case kRenaming:
            if (notification == CBN_SELCHANGE) EditImportRenaming();
            break;
        case kToAlbum:
        case kToFolder:
            m_settings.toAlbum = control == kToAlbum;
            break;
        case kNewAlbum:
            if (const auto name = CreateNewAlbum(m_window)) {
                FillAlbumCombo(m_window, kAlbums, *name);
            }
            break;
        case kChooseFolder: {
            const std::string start =
                m_settings.folder.empty() ? GetPicturesFolder().value_or("/") : m_settings.folder;
            const std::string folder =
                BrowseForFolder(m_window, LoadString(kFolderTitleText), start);
            if (!folder.empty()) m_settings.folder = folder;
            break;
        }
        case IDOK:
            Accept();
            break;
        default:
            return false;
    }
    Show();
    return true;
}

bool CardImportDialog::OnTimer(uintptr_t id) {
    if (id != kCardTimer) return false;
    if (std::vector<std::string> cards = CardFolders(); cards != m_cards) {
        m_cards = std::move(cards);
        ShowCards();
        Show();
    }
    return true;
}

bool CardImportDialog::OnDestroy() {
    SetImportOffered(IsItemChecked(m_window, kIsOffered));
    WriteImportSettings(m_settings);
    return true;
}

}  // namespace

std::optional<ImportRequest> RunCardImportDialog(HWND owner, bool isOffered) {
    if (gIsOpen) return std::nullopt;
    const ScopedValue open(gIsOpen, true);
    return CardImportDialog(owner, isOffered).Ask();
}

bool IsCardImportDialogOpen() { return gIsOpen; }

}  // namespace qm
