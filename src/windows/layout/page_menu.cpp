// The menus of the page window: that of the page, of its texts and of layout documents.
#include <algorithm>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/image/progress.h"
#include "engine/layout/layout_document.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/page_window.h"
#include "windows/layout/page_window_items.h"

namespace qm {
namespace {

// Entries with what they do.
class ActionMenu {
 public:
    void Add(int text, bool isEnabled, std::function<void()> action) {
        m_actions.push_back(std::move(action));
        AppendMenu(m_menu, isEnabled ? MF_STRING : MF_GRAYED, static_cast<int>(m_actions.size()),
                   LoadString(text));
    }
    void AddLine() { AppendMenu(m_menu, MF_SEPARATOR); }
    // The menu is gone when the action runs.
    void Run(HWND owner, POINT screenPoint) {
        const int chosen = TrackPopupMenu(m_menu, TPM_RETURNCMD | TPM_NONOTIFY, screenPoint.x,
                                          screenPoint.y, owner);
        DestroyMenu(m_menu);
        if (chosen > 0) m_actions[chosen - 1]();
    }

 private:
    HMENU m_menu = CreatePopupMenu();
    std::vector<std::function<void()>> m_actions;
};

}  // namespace

void PageWindow::ShowContextMenu(POINT screenPoint) {
    m_text->End();
    PageLayout& layout = m_open.layout;
    const int page = layout.currentPage;
    const bool hasFrames = !FramesOnPage(layout, page).empty();
    const bool hasSelected = !m_open.Selected().empty();
    const LayoutFrame* const only = m_open.OnlySelected();
    const auto edit = [this](auto change) { return [this, change] { m_open.Edit(change); }; };
    const auto guidesOn = [&](bool onlyHere) {
        return std::ranges::any_of(
            layout.guides, [&](const PageGuide& guide) { return !onlyHere || guide.page == page; });
    };

    ActionMenu menu;
    menu.Add(kSelectAllText, hasFrames, [&] {
        SelectAllOnPage(layout, page);
        m_open.changed();
    });
    menu.AddLine();
    menu.Add(kDeleteAllOnPageText, hasFrames, edit([&] { DeleteAllOnPage(layout, page); }));
    menu.Add(kDeleteSelectedText, hasSelected, edit([&] { DeleteSelectedOnPage(layout, page); }));
    menu.Add(kDeleteAllText, !layout.frames.empty(), edit([&] { layout.frames.clear(); }));
    menu.AddLine();
    menu.Add(kInsertPageText, true, edit([&] { m_open.AddPage(); }));
    menu.Add(kDeletePageText, layout.pageCount > 1, [&] {
        if (m_open.MayDeletePage(page)) m_open.Edit([&] { DeletePage(layout, page); });
    });
    menu.Add(kDeleteAllPagesText, layout.pageCount > 1 || hasFrames, [&] { DeleteAllPages(); });
    menu.AddLine();
    menu.Add(kTurnRightText, hasSelected, [&] { TurnSelected(1, false, false); });
    menu.Add(kTurnLeftText, hasSelected, [&] { TurnSelected(-1, false, false); });
    menu.Add(kFlipSidewaysText, hasSelected, [&] { TurnSelected(0, true, false); });
    menu.Add(kFlipUprightText, hasSelected, [&] { TurnSelected(0, false, true); });
    menu.Add(kCentreText, only,
             edit([&] { CentreSelectedFrames(layout, page, m_open.paper.printable); }));
    menu.Add(kFitText, only,
             edit([&] { FitSelectedFrames(layout, page, m_open.paper.printable); }));
    menu.Add(only && only->croppingMode ? kCropOffText : kCropOnText, only && only->IsPicture(),
             edit([&] { ToggleCroppingMode(layout, page); }));
    menu.AddLine();
    menu.Add(kImageTextText, only && !only->IsSlot(),
             [&] { EditFrameText(FrameText::kOuter, TextReceivers::kEditedFrame); });
    menu.Add(kManyImageTextsText, !FramesOnPage(layout, page, FrameKind::kPictures).empty(), [&] {
        auto receivers = static_cast<TextReceivers>(std::clamp(m_open.prefs.imageTextChoice, 2, 4));
        if (receivers == TextReceivers::kSelected && m_open.Selected(FrameKind::kPictures).empty())
            receivers = TextReceivers::kThisPage;
        EditFrameText(FrameText::kOuter, receivers);
    });
    menu.AddLine();
    const auto addSwitch = [&](bool& isOn, int hide, int show) {
        menu.Add(isOn ? hide : show, true, edit([&isOn] { isOn = !isOn; }));
    };
    addSwitch(layout.textBoxesShown, kHideTextBoxesText, kShowTextBoxesText);
    addSwitch(layout.templatesShown, kHideTemplatesText, kShowTemplatesText);
    addSwitch(layout.grid.isShown, kHideGridText, kShowGridText);
    addSwitch(layout.guidesShown, kHideGuidesText, kShowGuidesText);
    menu.Add(kDeletePageGuidesText, guidesOn(true), edit([&] {
                 std::erase_if(layout.guides,
                               [&](const PageGuide& guide) { return guide.page == page; });
             }));
    menu.Add(kDeleteAllGuidesText, guidesOn(false), edit([&] { layout.guides.clear(); }));
    menu.Add(layout.snapEnabled ? kSnapOffText : kSnapOnText, true, [&] {
        layout.snapEnabled = !layout.snapEnabled;
        m_open.StoreSoon();
    });
    menu.Run(m_window, screenPoint);
}

// Asks once, with the first page that has pictures in view.
void PageWindow::DeleteAllPages() {
    PageLayout& layout = m_open.layout;
    for (int page = 1; page <= layout.pageCount; ++page) {
        if (FramesOnPage(layout, page, FrameKind::kContent).empty()) continue;
        m_open.GoToPage(page);
        break;
    }
    if (!m_open.MayDeletePage(layout.currentPage)) return;
    m_open.TakeUndoPoint();
    while (layout.pageCount > 1) DeletePage(layout, 1);
    DeletePage(layout, 1);
    m_open.StoreSoon();
    m_open.changed();
}

void PageWindow::RunTextMenu() {
    ActionMenu menu;
    const bool hasFrames =
        !FramesOnPage(m_open.layout, m_open.layout.currentPage, FrameKind::kContent).empty();
    menu.Add(kEditImageTextText, hasFrames,
             [this] { EditFrameText(FrameText::kOuter, TextReceivers::kEditedFrame); });
    menu.Add(kEditCopyrightText, hasFrames,
             [this] { EditFrameText(FrameText::kInner, TextReceivers::kEditedFrame); });
    menu.AddLine();
    menu.Add(kNewTextBoxText, true, [this] { m_view->SetTextBoxMode(!m_view->IsTextBoxMode()); });
    RECT button{};
    GetItemWindowRect(m_window, kTextItem, &button);
    menu.Run(m_window, {button.right, button.top});
    UpdateToolIcons();  // the click has pressed the button, whatever was chosen
}

// --- Documents ------------------------------------------------------------------------------

void PageWindow::RunDocumentMenu() {
    ActionMenu menu;
    menu.Add(kSaveText, true, [this] { SaveDocument(m_open.prefs.documentPath); });
    menu.Add(kSaveAsText, true, [this] { SaveDocument(""); });
    menu.Add(kExportText, true, [this] { ExportDocument(); });
    menu.AddLine();
    menu.Add(kLoadText, true, [this] { LoadDocument(); });
    RECT button{};
    GetItemWindowRect(m_window, kDocumentsItem, &button);
    menu.Run(m_window, {button.right, button.top});
}

std::string PageWindow::ChooseDocument(int title, bool saves) {
    const std::string& last = m_open.prefs.documentPath;
    FileDialog dialog{
        .owner = m_window,
        .title = LoadString(title),
        .folder = last.empty() ? GetMakerDataFolder().value_or("") : SplitPath(last).folder,
        .name = saves ? "Options.xml" : "",
        .filters = {{LoadString(kXmlFilesText), "*.xml"}},
        .extension = "xml"};
    return saves ? ChooseFileToSave(dialog) : ChooseFileToOpen(dialog);
}

void PageWindow::SaveDocument(std::string path) {
    // An exported document stays one, with its pictures beside it.
    if (!path.empty() && IsExportedLayout(path)) {
        if (ExportTo(path)) m_open.SetSavedDocument(path);
        return;
    }
    if (path.empty()) path = ChooseDocument(kSaveTitleText, true);
    if (path.empty()) return;
    if (SaveLayoutDocument(m_open.layout, path) != PrefResult::Done) {
        ShowError(kNotSavedText);
        return;
    }
    m_open.SetSavedDocument(path);
}

void PageWindow::ExportDocument() {
    const std::string path = ChooseDocument(kSaveTitleText, true);
    if (!path.empty()) ExportTo(path);
}

bool PageWindow::ExportTo(const std::string& path) {
    LayoutExport result;
    {
        const ProgressScope scope(kCopyingFilesText, 0, true,
                                  static_cast<uintptr_t>(m_window.Param()));
        result = ExportLayout(m_open.layout, path, [](int64_t done, int64_t total) {
            return !StepProgress(done, total);
        });
    }
    if (result.wasCancelled) return false;
    if (result.document != PrefResult::Done) {
        ShowError(kNotSavedText);
    } else if (!result.missing.empty()) {
        std::string text = LoadString(kNotExportedText);
        for (const std::string& picture : result.missing) text += "\n" + picture;
        ShowWarning(text);
    }
    return result.document == PrefResult::Done;
}

void PageWindow::LoadDocument() {
    const std::string path = ChooseDocument(kLoadTitleText, false);
    if (path.empty()) return;
    std::optional<PageLayout> loaded = LoadLayoutDocument(path);
    if (!loaded) {
        ShowError(kNoLayoutText);
        return;
    }
    m_open.Edit([&] {
        m_open.layout = std::move(*loaded);
        m_open.prefs.documentPath = path;
    });
    m_open.FollowFiles();
    m_open.BringFramesBack();  // it may have been made for larger paper
}

}  // namespace qm
