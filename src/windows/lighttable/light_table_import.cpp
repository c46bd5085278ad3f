// Pictures from memory cards.
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/file_names.h"
#include "engine/formats/file_cache.h"
#include "windows/kit/dialog_items.h"
#include "windows/kit/trash.h"
#include "windows/lighttable/card_import_dialog.h"
#include "windows/lighttable/light_table_items.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {

void LightTableWindow::ImportFromCard(bool isOffered) {
    std::optional<ImportRequest> request = RunCardImportDialog(m_window, isOffered);
    m_cards.Rearm();  // the cards that are there were offered
    if (!request) return;
    m_importer = std::make_unique<CardImporter>(
        std::move(*request),
        CardImporter::Reports{
            .progress =
                [this, tasks = m_tasks](ImportProgress progress) {
                    tasks->Post([this, progress = std::move(progress)] {
                        m_importProgress = progress;
                    });
                },
            .finished =
                [this, tasks = m_tasks](MoveAndRenameResult result) {
                    tasks->Post([this, result = std::move(result)] { ImportEnded(result); });
                }});
    ShowWindow(GetDlgItem(m_window, kCancelImport), SW_SHOWNOACTIVATE);
}

void LightTableWindow::ImportEnded(const MoveAndRenameResult& result) {
    constexpr int kWarning = 500, kNotCopied = 62601;
    m_importer = nullptr;
    m_importProgress = {};
    ShowWindow(GetDlgItem(m_window, kCancelImport), SW_HIDE);
    std::vector<std::string> arrived;
    for (const RenamedFile& file : result.done) arrived.push_back(file.to);
    PicturesSaved(arrived);
    if (!result.failed.empty()) {
        ShowAlertWithText(kWarning, TextWithFileNames(kNotCopied, result.failed));
    }
}

void LightTableWindow::OfferNewCards() {
    const bool isFree = !m_importer && !IsCopying() && !IsCardImportDialogOpen() &&
                        IsWindowVisible(m_window) && IsWindowEnabled(m_window);
    if (!isFree || !IsImportOffered()) return;
    if (!m_cards.FindNewCards().empty()) ImportFromCard(true);
}

// Whether pictures still have a converted copy.
void LightTableWindow::RefreshCacheSigns() {
    for (PictureView* const view : {static_cast<PictureView*>(m_overview.get()),
                                    static_cast<PictureView*>(m_grid.get())}) {
        for (int n = 0; n < view->Count(); ++n) {
            if ((*view)[n].statusB == 0) continue;
            const int32_t isCached = IsFileInCache((*view)[n].path) ? 1 : 0;
            if (isCached == 0) view->Change(n, [](PictureItem& picture) { picture.statusB = 0; });
        }
    }
}

}  // namespace qm
