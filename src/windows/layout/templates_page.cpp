/*
 * Connects the dialog's tree, buttons and number fields with the open layout. Choices in the tree,
 * and templates just created or generated, end in OnTemplateChosen, which remembers the file name
 * in m_chosen and arranges the current page by it. Three of the check boxes and the border change
 * the preferences and then apply m_chosen again. ShowLayout goes the other way and brings the
 * items in line with the layout and m_chosen. OnInitDialog has to run first, since the pane and
 * the tree exist only from then on.
 */
#include "windows/layout/templates_page.h"

#include "dialogs/layout_templates_page.h"
#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/filled_text.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/presets/name_prompt.h"
#include "windows/layout/image_list.h"
#include "windows/layout/layout_texts.h"

namespace qm {
using namespace dialogs::layout_templates_page;
namespace {

// The smaller number is also what Generate falls back to.
constexpr int kFewest = 2, kMost = 99;  // columns and rows

}  // namespace

LayoutTemplatesPage::~LayoutTemplatesPage() {
    // m_tree is declared after m_pane and so destroyed before it; the pane has to let go of the
    // tree first. There is no pane if the dialog was never set up.
    if (m_pane) m_pane->ShowTree(nullptr);
}

bool LayoutTemplatesPage::OnInitDialog() {
    m_pane = std::make_unique<FolderTreePane>(m_window, kTree);
    ShowTemplates();
    AttachNumbers();
    return true;
}

void LayoutTemplatesPage::AttachNumbers() {
    // The field works on the member itself through the reference, so Generate finds the typed
    // numbers in m_columns and m_rows.
    const auto count = [](int edit, int& value) {
        return NumberField{.edit = edit,
                           .smallest = kFewest,
                           .largest = kMost,
                           .value = [&value] { return value; },
                           .setValue = [&value](double typed) { value = static_cast<int>(typed); }};
    };
    m_counts.Attach(m_window, {count(kColumns, m_columns), count(kRows, m_rows)}, {});
    m_border.Attach(
        m_window,
        {{.edit = kBorder,
          .smallest = 0,
          .largest = 100,
          .decimals = 2,
          .value = [this] { return FromMm(m_open.prefs.minimumBorder.cx, m_open.prefs.unit); },
          .setValue =
              [this](double typed) {
                  // Borders are kept in whole millimetres: 0.25 inches are 6.35 mm, and with 0.5
                  // added the cast gives 6.
                  SetBorder(static_cast<int>(ToMm(typed, m_open.prefs.unit) + 0.5));
              },
          .isCoarse = true}},
        {.beforeChange =
             [this] {
                 // Only with a chosen template does a new border change the layout, so only then
                 // is there something to undo. Layout and border are kept for `restart`, which
                 // puts both back, so that a further value is applied to the layout from before
                 // the typing and not to the result of a half typed number.
                 if (!m_chosen.empty()) m_open.TakeUndoPoint();
                 m_typingStart = m_open.layout;
                 m_borderAtStart = m_open.prefs.minimumBorder;
             },
         .restart =
             [this] {
                 m_open.layout = m_typingStart;
                 m_open.prefs.minimumBorder = m_borderAtStart;
             },
         .changed =
             [this](bool) {
                 // Marks the change as coming from the border field itself, so that a ShowLayout
                 // during changed() does not end the typing that caused it.
                 const ScopedValue typing(m_isTyping, true);
                 m_open.StoreSoon();
                 m_open.changed();
             }});
}

// Sets both directions alike, which is why the field can read its value from cx alone. It takes no
// undo point, as that is left to `beforeChange` of the field.
void LayoutTemplatesPage::SetBorder(int mm) {
    m_open.prefs.minimumBorder = {mm, mm};
    if (!m_chosen.empty()) m_open.ApplyTemplate(m_open.layout.currentPage, m_chosen);
}

void LayoutTemplatesPage::ShowTemplates() {
    // The assignment below destroys the old tree, so the pane is parted from it before.
    m_pane->ShowTree(nullptr);
    m_tree = MakeTemplateTree(
        {.parent = m_window, .item = kTree, .scrollBar = kTreeBar, .margins = {2, 2, 2, 2}}, m_open,
        [this](const std::string& fileName) { OnTemplateChosen(fileName); });
    m_pane->ShowTree(m_tree.get());
}

void LayoutTemplatesPage::ShowLayout() {
    const LayoutPrefs& prefs = m_open.prefs;
    SetItemCheck(m_window, kForNewPages, prefs.usesTemplateForNewPages);
    SetItemCheck(m_window, kCropToFill, prefs.slotFitting.cropsToFill);
    SetItemCheck(m_window, kRotateToFit, prefs.slotFitting.rotatesToFit);
    SetItemCheck(m_window, kFitToPaper, prefs.fitsTemplateToPaper);
    SetItemTextIfChanged(m_window, kBorderUnit,
                         LoadString(prefs.unit == LayoutUnit::kInch ? kInchText : kCmText));
    if (!m_isTyping) m_border.EndTyping();  // else going on would bring back an old layout
    m_counts.Show();
    m_border.Show();
    // Without an entry for m_chosen the five items below are disabled, which keeps ApplyToAllPages
    // and DeleteChosen from being started with no template. Fitting to the paper is offered for
    // paper templates only, and deleting for user templates only.
    const TemplateEntry* const entry = m_open.templates.FindByFile(m_chosen);
    EnableItem(m_window, kFitToPaper, entry && entry->page.type == kPaperTemplate);
    EnableItem(m_window, kDelete, entry && IsUserTemplate(m_chosen));
    for (const int item : {kApplyToAll, kCropToFill, kRotateToFit}) {
        EnableItem(m_window, item, entry != nullptr);
    }
    EnableItem(m_window, kUndo, m_open.CanUndo());
}

void LayoutTemplatesPage::OnTemplateChosen(const std::string& fileName) {
    // ApplyAgain passes m_chosen itself as `fileName`, so m_chosen must not be cleared or changed
    // here before the template is applied.
    m_chosen = fileName;
    if (fileName.empty()) return ShowLayout();
    // While new pages use a template, it follows the latest choice.
    if (m_open.prefs.usesTemplateForNewPages) m_open.prefs.newPageTemplate = fileName;
    m_open.Edit([&] { m_open.ApplyTemplate(m_open.layout.currentPage, fileName); });
}

void LayoutTemplatesPage::SelectTemplateFile(const std::string& fileName) {
    // The list is built anew because the file may just have been added, and its folder is opened
    // before the row is selected. OnTemplateChosen is then called directly, so the page is
    // arranged even if the folder was not found in the tree.
    ShowTemplates();
    const std::string path = m_open.templates.MakeTemplatePath(fileName);
    const int folder = m_tree->Rows().FindPath(GetParentFolder(path));
    if (folder >= 0 && !m_tree->Rows()[folder].isExpanded) m_tree->ToggleExpand(folder);
    m_tree->DeselectAll();
    m_tree->SelectByPath(path);
    OnTemplateChosen(fileName);
}

void LayoutTemplatesPage::ApplyAgain() {
    if (!m_chosen.empty()) OnTemplateChosen(m_chosen);
}

void LayoutTemplatesPage::ApplyToAllPages() {
    // Pages count from 1. A single Edit encloses the loop instead of one for each page. m_chosen
    // is not tested here, so a template has to be chosen before.
    m_open.Edit([&] {
        for (int page = 1; page <= m_open.layout.pageCount; ++page)
            m_open.ApplyTemplate(page, m_chosen);
    });
}

void LayoutTemplatesPage::CreateFromPage() {
    std::string name = LoadString(kTemplateNameText), fileName;
    // Asks until the name yields a file name, offering the last one typed again. Cancelling leaves
    // before anything has changed.
    while (fileName.empty()) {
        const std::optional<std::string> typed = PromptForName(m_window, name);
        if (!typed) return;
        name = *typed;
        fileName = UserTemplateFile(name);
        if (fileName.empty()) ShowError(kBadNameText);
    }
    // The answer is the number of a button: 2 replaces here, while DeleteChosen goes on with 1.
    // With another answer the existing file stays as it is.
    if (m_open.templates.HasFile(fileName) &&
        RunCustomAlert(m_window, AlertIcon::Question,
                       FillText(LoadString(kReplaceTemplateText), {name}), "",
                       AlertButtons::CancelReplace) != 2)
        return;
    // Comes before the template is made and written, so that a failed write can go back to this
    // point with Undo.
    m_open.TakeUndoPoint();
    const PageTemplate made =
        CreateTemplateFromPage(m_open.layout, m_open.layout.currentPage, name, m_open.paper);
    if (!m_open.templates.WriteTemplate(made, fileName)) {
        m_open.Undo();
        ShowError(
            TextWithWriteObstacle(kTemplateNotSavedText, CreateTemplatesFolder().value_or("")));
        return;
    }
    SelectTemplateFile(fileName);
}

void LayoutTemplatesPage::DeleteChosen() {
    const std::string name = SplitPath(m_chosen).name;
    if (RunCustomAlert(m_window, AlertIcon::Question,
                       FillText(LoadString(kDeleteTemplateText), {name}), "",
                       AlertButtons::YesNo) != 1)
        return;
    if (!m_open.templates.DeleteTemplate(m_chosen)) ShowError(kTemplateNotDeletedText);
    // Compared before m_chosen is cleared; otherwise the preference would go on naming the
    // template for new pages.
    if (m_open.prefs.newPageTemplate == m_chosen) m_open.prefs.newPageTemplate.clear();
    m_chosen.clear();
    ShowTemplates();
    // Nothing is edited in the layout here, so the items are brought up to date directly.
    ShowLayout();
}

void LayoutTemplatesPage::Generate() {
    // Both sets of fields come first, since the counts and the template options are read right
    // after.
    m_counts.Correct();
    m_border.Correct();
    std::optional<PageTemplate> made =
        MakeGridTemplate(m_columns, m_rows, m_open.MakeTemplateOptions());
    // No grid came out for these counts, so the smallest one, 2 by 2, is tried and shown in the
    // fields. That can fail too, hence the second test of `made` below.
    if (!made) {
        // As many as any paper has room for.
        MessageBeep();
        m_columns = m_rows = kFewest;
        m_counts.Show();
        made = MakeGridTemplate(m_columns, m_rows, m_open.MakeTemplateOptions());
    }
    // Made after the fallback, so the name has the counts of the grid that is written.
    const std::string fileName = GeneratedTemplateFile(m_columns, m_rows);
    if (made && m_open.templates.WriteTemplate(*made, fileName)) {
        SelectTemplateFile(fileName);
    } else {
        ShowError(
            TextWithWriteObstacle(kTemplateNotSavedText, CreateTemplatesFolder().value_or("")));
    }
}

bool LayoutTemplatesPage::OnCommand(int control, int notification) {
    // The number fields are asked first; what they take does not reach the switch.
    if (m_counts.HandleCommand(control, notification) ||
        m_border.HandleCommand(control, notification))
        return true;
    LayoutPrefs& prefs = m_open.prefs;
    const bool isOn = IsItemChecked(m_window, control);
    switch (control) {
        case kGenerate:
            Generate();
            return true;
        case kCreate:
            CreateFromPage();
            return true;
        case kDelete:
            DeleteChosen();
            return true;
        case kApplyToAll:
            ApplyToAllPages();
            return true;
        case kUndo:
            m_open.Undo();
            return true;
        // Concerns later pages only, so it returns without arranging the current one. Switching it
        // off also forgets the template kept for them.
        case kForNewPages:
            prefs.usesTemplateForNewPages = isOn;
            prefs.newPageTemplate = isOn ? m_chosen : "";
            return true;
        case kCropToFill:
            prefs.slotFitting.cropsToFill = isOn;
            break;
        case kRotateToFit:
            prefs.slotFitting.rotatesToFit = isOn;
            break;
        case kFitToPaper:
            prefs.fitsTemplateToPaper = isOn;
            break;
        default:
            return false;
    }
    // Reached by the three settings that change how a template is applied. The page shows them
    // once the chosen one is applied anew; with none chosen they are just stored.
    ApplyAgain();
    return true;
}

bool LayoutTemplatesPage::OnTimer(uintptr_t id) {
    return m_counts.HandleTimer(id) != 0 || m_border.HandleTimer(id) != 0;
}

bool LayoutTemplatesPage::OnScroll(int control, int code) {
    return control == kTreeBar && m_pane->HandleScrollMessage(code, GetDlgItem(m_window, control));
}

}  // namespace qm
