#include "windows/layout/layout_documents.h"

#include <optional>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_with_files.h"
#include "engine/layout/frame_pictures.h"
#include "engine/layout/layout_document.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/notices/trash.h"
#include "windows/layout/action_menu.h"
#include "windows/layout/layout_texts.h"

namespace qm {

void LayoutDocuments::RunMenu(POINT screenPoint) {
    ActionMenu menu;
    menu.Add(kSaveText, [this] { Save(m_open.prefs.documentPath); });
    menu.Add(kSaveAsText, [this] { Save(""); });
    menu.Add(kExportText, [this] { Export(); });
    menu.AddLine();
    menu.Add(kLoadText, [this] { Load(); });
    menu.Run(m_window, screenPoint);
}

bool LayoutDocuments::Save(std::string path) {
    if (!path.empty() && m_open.HasNewerDocument() &&
        !Confirm(m_window, FillText(LoadString(kReplaceNewerText), {ExtractPathFileName(path)})))
        return false;
    // An exported document stays one, with its pictures beside it.
    if (!path.empty() && IsExportedLayout(path)) {
        if (!ExportTo(path)) return false;
        m_open.SetSavedDocument(path);
        return true;
    }
    if (path.empty()) path = ChooseFile(kSaveTitleText, true);
    if (path.empty()) return false;
    if (SaveLayoutDocument(m_open.layout, path) != PrefResult::Done) {
        ShowError(TextWithWriteObstacle(kNotSavedText, path));
        return false;
    }
    m_open.SetSavedDocument(path);
    return true;
}

bool LayoutDocuments::ConfirmSaving() {
    if (!m_open.IsUnsaved()) return true;
    const std::string document = m_open.prefs.documentPath;
    const std::string question =
        document.empty() ? LoadString(kSaveChangesText)
                         : FillText(LoadString(kHasChangedText), {SplitPath(document).name});
    const SaveAnswer answer = AskToSave(m_window, kWarningTitle, question);
    return answer == SaveAnswer::kThrowAway || (answer == SaveAnswer::kSave && Save(document));
}

void LayoutDocuments::Export() {
    const std::string path = ChooseFile(kSaveTitleText, true);
    if (!path.empty()) ExportTo(path);
}

bool LayoutDocuments::ExportTo(const std::string& path) {
    if (!m_open.ConfirmPictures()) return false;
    LayoutExport result;
    {
        const ProgressAbove progress(m_window, kCopyingFilesText);
        result = ExportLayout(m_open.layout, path, [](int64_t done, int64_t total) {
            return !StepProgress(done, total);
        });
    }
    if (result.wasCancelled) return false;
    if (result.document != PrefResult::Done) {
        ShowError(TextWithWriteObstacle(kNotSavedText, path));
    } else if (!result.missing.empty()) {
        ShowWarning(LoadString(kNotExportedText) + ListFiles(result.missing));
    }
    return result.document == PrefResult::Done;
}

void LayoutDocuments::Load() {
    if (!ConfirmSaving()) return;
    const std::string path = ChooseFile(kLoadTitleText, false);
    if (path.empty()) return;
    const OpenLayout::Document document{path, GetFileMark(path)};
    std::optional<PageLayout> loaded = LoadLayoutDocument(path);
    if (!loaded) {
        ShowNotOpened(kNoLayoutText, path);
        return;
    }
    FindMissingPictures(*loaded, SplitPath(path).folder);
    m_open.ShowDocument(document, std::move(*loaded));
    m_open.FollowFiles();
    m_open.OfferToBringFramesBack();
}

std::string LayoutDocuments::ChooseFile(int title, bool saves) {
    FileDialog dialog{.owner = m_window,
                      .title = LoadString(title),
                      .folder = GetDocumentFolder(m_open.prefs),
                      .name = saves ? "Options.xml" : "",
                      .filters = {{LoadString(kXmlFilesText), "*.xml"}},
                      .extension = "xml"};
    return saves ? ChooseFileToSave(dialog) : ChooseFileToOpen(dialog);
}

}  // namespace qm
