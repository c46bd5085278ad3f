// Pictures from memory cards.
#include <set>
#include <utility>

#include "dialogs/light_table.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "platform/message_depth.h"
#include "platform/resources.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/places/control_places.h"
#include "windows/lighttable/card_import_dialog.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/lighttable/posted_reports.h"

namespace qm {
using namespace dialogs::light_table;

void LightTableWindow::ImportFromCard(bool isOffered) {
    std::optional<ImportRequest> request = RunCardImportDialog(m_window, isOffered);
    m_cards.Rearm();  // the cards that are there were offered
    ShowCurrentAlbum();
    if (!request) return;
    SelectNothing();
    m_importSource = NormalizePath(request->source);
    m_importTarget = NormalizePath(request->destination);
    m_importMoves = request->naming.action == FileAction::kMove;
    m_importer = std::make_unique<CardImporter>(
        std::move(*request),
        CardImporter::Reports{
            .progress = Posting(Tasks(), this, &LightTableWindow::TakeImportProgress),
            .finished = Posting(Tasks(), this, &LightTableWindow::ImportEnded)});
    ShowItemUnlessOffscreen(m_window, kCancelImport, true);
    LayOut();
}

void LightTableWindow::TakeImportProgress(const ImportProgress& progress) {
    m_importProgress = progress;
    const std::string& path = progress.newPath;
    if (!m_album->IsOpen() || SplitPath(path).folder != m_album->Folder()) return;
    PictureItem picture;
    picture.path = path;
    m_grid->AddPictures({picture}, {});
}

void LightTableWindow::ImportEnded(const ImportResult& result) {
    constexpr int kNotCopiedText = 62601, kAllThereText = 62646;
    m_importer = nullptr;
    m_importProgress = {};
    ShowItemUnlessOffscreen(m_window, kCancelImport, false);
    LayOut();
    std::vector<std::string> arrived;
    for (const RenamedFile& file : result.done) arrived.push_back(file.to);
    PicturesSaved(arrived);
    // The person works on with them, unless others were selected meanwhile.
    if (ActiveView().FirstSelected() < 0) {
        const std::set<std::string> added(arrived.begin(), arrived.end());
        m_grid->SelectHere(
            [&](const PictureItem& picture) { return added.contains(picture.path); });
    }
    ShowNotCopied(kNotCopiedText, result.failed, m_importTarget, m_importMoves);
    ShowLeftOut(result.notTaken);
    // Else people who want to empty the card wonder whether anything happened.
    const bool isSilent = result.failed.empty() && result.notTaken.empty() && !result.wasCancelled;
    if (arrived.empty() && isSilent)
        RunCustomAlert(0, AlertIcon::Information,
                       LoadString(kAllThereText) + "\n\n" + m_importTarget, {}, AlertButtons::Ok);
}

void LightTableWindow::OfferNewCards() {
    // A dialog would end a drag, and close a menu.
    const bool isFree = CanHide() && !IsCardImportDialogOpen() && IsWindowVisible(m_window) &&
                        !IsInsideOtherMessage();
    if (!isFree || !IsImportOffered()) return;
    if (!m_cards.FindNewCards().empty()) ImportFromCard(true);
}

}  // namespace qm
