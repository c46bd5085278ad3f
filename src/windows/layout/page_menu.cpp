// The menus of the page window: that of the page and that of its texts.
#include <algorithm>

#include "dialogs/page_window.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/action_menu.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/page_window.h"

namespace qm {
using namespace dialogs::page_window;

// The menu is built anew from the layout's present state for each call. Actions hold references to
// locals such as `page`, so they must have run before this method returns. `only` is read just
// while the menu is built; the actions get the layout and the page instead.
void PageWindow::ShowContextMenu(POINT screenPoint) {
    PageLayout& layout = m_open.layout;
    const int page = layout.currentPage;
    const bool hasFrames = !FramesOnPage(layout, page).empty();
    const bool hasSelected = !m_open.Selected().empty();
    const LayoutFrame* const only = m_open.OnlySelected();
    // Wraps a change so that choosing it goes through OpenLayout::Edit, which gives it an undo
    // point, storing and a redraw. The change is copied into the action, since the argument is
    // gone once `edit` returns.
    const auto edit = [this](auto change) { return [this, change] { m_open.Edit(change); }; };
    const auto guidesOn = [&](bool onlyHere) {
        return std::ranges::any_of(
            layout.guides, [&](const PageGuide& guide) { return !onlyHere || guide.page == page; });
    };

    ActionMenu menu;
    // Selecting changes no content, so this skips Edit: the windows are told, but no undo point is
    // taken.
    menu.Add(kSelectAllText, hasFrames, [&] {
        SelectAllOnPage(layout, page);
        m_open.changed();
    });
    menu.AddLine();
    menu.Add(kDeleteAllOnPageText, hasFrames, edit([&] { DeleteAllOnPage(layout, page); }));
    menu.Add(kDeleteSelectedText, hasSelected, edit([&] { DeleteSelectedOnPage(layout, page); }));
    menu.Add(kDeleteAllText, !layout.frames.empty(), edit([&] { layout.frames.clear(); }));
    menu.AddLine();
    menu.Add(kInsertPageText, edit([&] { m_open.InsertPageBehind(); }));
    // The question comes before Edit, so that a refusal leaves no undo point behind.
    menu.Add(kDeletePageText, layout.pageCount > 1, [&] {
        if (m_open.MayDeletePage(page)) m_open.Edit([&] { DeletePage(layout, page); });
    });
    // Also offered for a single page when it has frames, as DeleteAllPages then still has
    // something to delete.
    menu.Add(kDeleteAllPagesText, layout.pageCount > 1 || hasFrames, [&] { DeleteAllPages(); });
    menu.AddLine();
    menu.Add(kTurnRightText, hasSelected, [&] { TurnSelected({.rotation = 1}); });
    menu.Add(kTurnLeftText, hasSelected, [&] { TurnSelected({.rotation = 3}); });
    menu.Add(kFlipSidewaysText, hasSelected, [&] { TurnSelected({.mirrorH = true}); });
    menu.Add(kFlipUprightText, hasSelected, [&] { TurnSelected({.mirrorV = true}); });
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
        // The stored choice is forced into 2 to 4 before the cast, so 0 becomes 2 and 7 becomes 4.
        // "Selected" without a selected picture on this page would reach nothing, hence the change
        // to the whole page, which has a picture whenever this item is offered.
        auto receivers = static_cast<TextReceivers>(std::clamp(m_open.prefs.imageTextChoice, 2, 4));
        if (receivers == TextReceivers::kSelected && m_open.Selected(FrameKind::kPictures).empty())
            receivers = TextReceivers::kThisPage;
        EditFrameText(FrameText::kOuter, receivers);
    });
    menu.AddLine();
    // `isOn` is a reference to the layout's own flag, so the action flips that flag and not a
    // copy. The label names what a click will do, not the present state.
    const auto addSwitch = [&](bool& isOn, int hide, int show) {
        menu.Add(isOn ? hide : show, edit([&isOn] { isOn = !isOn; }));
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
    // Snapping changes nothing that is drawn here, so it is only stored: no undo point and no call
    // of `changed`.
    menu.Add(layout.snapEnabled ? kSnapOffText : kSnapOnText, [&] {
        layout.snapEnabled = !layout.snapEnabled;
        m_open.StoreSoon();
    });
    menu.Run(m_window, screenPoint);
}

// Asks once, with the first page that has pictures in view.
void PageWindow::DeleteAllPages() {
    PageLayout& layout = m_open.layout;
    // Stops at the first page with content. If there is none, the current page stays in view.
    for (int page = 1; page <= layout.pageCount; ++page) {
        if (FramesOnPage(layout, page, FrameKind::kContent).empty()) continue;
        m_open.GoToPage(page);
        break;
    }
    // A refusal ends here with the layout whole, though another page may have come into view.
    if (!m_open.MayDeletePage(layout.currentPage)) return;
    // One Edit around all deletions makes them a single step for undo. Page 1 is deleted again and
    // again because the following pages move up; with 3 pages the loop runs twice.
    m_open.Edit([&] {
        while (layout.pageCount > 1) DeletePage(layout, 1);
        // The loop leaves one page, and this call deals with it. For a layout of one page it is
        // the only deletion.
        DeletePage(layout, 1);
    });
}

void PageWindow::RunTextMenu() {
    ActionMenu menu;
    // Counts content frames only, whereas the page's menu asks for frames of the default kind.
    const bool hasFrames =
        !FramesOnPage(m_open.layout, m_open.layout.currentPage, FrameKind::kContent).empty();
    menu.Add(kEditImageTextText, hasFrames,
             [this] { EditFrameText(FrameText::kOuter, TextReceivers::kEditedFrame); });
    menu.Add(kEditCopyrightText, hasFrames,
             [this] { EditFrameText(FrameText::kInner, TextReceivers::kEditedFrame); });
    menu.AddLine();
    menu.Add(kNewTextBoxText, [this] { m_view->SetTextBoxMode(!m_view->IsTextBoxMode()); });
    menu.Run(m_window, BesideTool(kTextTool));
    UpdateToolIcons();  // the click has pressed the button, whatever was chosen
}

}  // namespace qm
