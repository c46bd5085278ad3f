#include "windows/layout/page_window.h"

#include <algorithm>
#include <array>

#include "dialogs/page_window.h"
#include "engine/base/geometry/rects.h"
#include "engine/lighttable/picture_list.h"
#include "engine/session/zoom_list.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "platform/transfer.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/border_dialog.h"
#include "windows/layout/grid_dialog.h"
#include "windows/layout/layout_documents.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/page_window_places.h"

namespace qm {
using namespace dialogs::page_window;
namespace {

constexpr std::array kZoomSteps{8, 12, 25, 50, 75, 100, 125, 150, 200};

std::vector<std::string> PicturesOf(const Drop& drop) {
    std::vector<std::string> paths;
    if (!drop.Has(kPictureListFormat)) return drop.Files();
    const std::vector<uint8_t> bytes = drop.data(kPictureListFormat);
    if (const auto pictures = ReadPictureList(bytes)) {
        for (const ListedPicture& picture : *pictures) paths.push_back(picture.path);
    }
    return paths;
}

}  // namespace

PageWindow::PageWindow(HWND owner, OpenLayout& open, Events events)
    : DialogPanelBase(owner, dialogs::page_window::kDialog),
      m_open(open),
      m_events(std::move(events)) {
    m_takesUndoKey = true;
}

PageWindow::~PageWindow() {
    m_text = nullptr;
    m_open.pictures = nullptr;
}

// --- The window -----------------------------------------------------------------------------

bool PageWindow::OnInitDialog() {
    m_open.window = m_window;
    m_open.pictures = std::make_unique<PagePictures>(Tasks(), [this] { m_view->Redraw(); });
    m_view = std::make_unique<PageView>(
        m_window, kPage, m_open,
        PageView::Events{
            .mouseMoved =
                [this](std::optional<DoublePoint> mouse, uint32_t frame) {
                    m_mouse = mouse;
                    m_frameUnderMouse = frame;
                    ShowPositionInfo();
                },
            .viewChanged =
                [this] {
                    PlacePageItems(m_window, *m_view);
                    ShowView();
                },
            .pageUnder = [this](POINT point) { return m_strip->MarkPageAt(point); },
            .editText =
                [this](uint32_t frame, FrameText which) {
                    m_text->Begin(frame, which, TextReceivers::kEditedFrame);
                },
            .endTextEditing = [this] { m_text->End(); },
            .showMenu = [this](POINT point) { ShowContextMenu(point); }});
    m_view->SetScrollBarIds(kDownBar, kAcrossBar);
    const Ruler::Events ruler{
        .pulled =
            [this](bool isHorizontal) {
                m_view->DragGuide({isHorizontal, m_open.layout.currentPage, 0});
            },
        .doubleClicked = [this] { ChooseGrid(m_window, m_open); },
        .hasGuides = [this] { return m_open.layout.guidesShown; }};
    m_acrossRuler = std::make_unique<Ruler>(m_window, kAcrossRuler, ruler);
    m_downRuler = std::make_unique<Ruler>(m_window, kDownRuler, ruler);
    m_strip = std::make_unique<PageStrip>(m_window, kPageStrip, m_open);
    m_text = std::make_unique<TextEditor>(m_window, *m_view, m_open);
    AcceptDrops();
    SetFocus(m_view->Item());
    return false;
}

void PageWindow::PlaceWindow() {
    RestoreDialogPosition(m_window, DialogPlace::kPageWindow);
    const RECT& last = m_open.prefs.pageWindowRect;
    if (GetRectWidth(last) > 0 && GetRectHeight(last) > 0) {
        ResizeWindow(m_window, GetRectWidth(last), GetRectHeight(last));
        MoveWindowOntoScreen(m_window);
    } else {
        SizeToWorkArea();
    }
    FitToPage();
    PlacePageItems(m_window, *m_view);
    ShowLayout();
}

bool PageWindow::OnCommand(int control, int notification) {
    if (control == TextEditor::kItem) {
        m_text->OnNotify(notification);
        return true;
    }
    const int page = m_open.layout.currentPage;
    PageLayout& layout = m_open.layout;
    // What is being typed belongs to the layout that the command changes.
    m_text->End();
    switch (control) {
        case IDCANCEL:
            m_events.quit();
            return true;
        case kAddPage:
            m_open.Edit([&] { m_open.AddPage(); });
            return true;
        case kDeletePage:
            if (m_open.MayDeletePage(page)) m_open.Edit([&] { DeletePage(layout, page); });
            return true;
        case kAddTool:
            AddToPage();
            return true;
        case kDeleteTool:
            EditSelected([&] { DeleteSelectedOnPage(layout, page); });
            return true;
        case kRotateTool:
            TurnSelected({.rotation = IsKeyDown(VK_SHIFT) ? 3 : 1});
            return true;
        case kFlipUprightTool:
            TurnSelected({.mirrorV = true});
            return true;
        case kFlipSidewaysTool:
            TurnSelected({.mirrorH = true});
            return true;
        case kCentreTool:
            EditSelected([&] { CentreSelectedFrames(layout, page, m_open.paper.printable); });
            return true;
        case kFitTool:
            EditSelected([&] { FitSelectedFrames(layout, page, m_open.paper.printable); });
            return true;
        case kCropTool:
            EditSelected([&] { ToggleCroppingMode(layout, page); });
            return true;
        case kBordersTool:
            RunBorderDialog(m_window, m_open);
            return true;
        case kToTopTool:
            MoveSelectedInStack(StackMove::kToFront, StackMove::kForward);
            return true;
        case kToBottomTool:
            MoveSelectedInStack(StackMove::kToBack, StackMove::kBackward);
            return true;
        case kTextTool:
            RunTextMenu();
            return true;
        case kDocumentsTool:
            LayoutDocuments(m_window, m_open).RunMenu(BesideTool(kDocumentsTool));
            return true;
        case kZoom:
            ChooseZoom();
            return true;
        case kAboutTool:
            PostCommand(GetMainWindow(), kAboutCommand);
            return true;
        case kUndoCommand:
            m_open.Undo();
            return true;
        case kSelectAllCommand:
            SelectAllOnPage(layout, page);
            m_open.changed();
            return true;
        default:
            return false;
    }
}

bool PageWindow::OnScroll(int control, int code) {
    return m_view->HandleScrollMessage(code, GetDlgItem(m_window, control));
}

bool PageWindow::OnTimer(uintptr_t) {
    // Other programs may change pictures, and another memory card may come.
    if (m_open.pictures->HaveFilesChanged() && !IsKeyDown(VK_LBUTTON)) m_open.FollowFiles();
    UpdateToolIcons();  // the first one depends on Shift, and on the list of pictures
    return false;
}

bool PageWindow::OnWindowPosChanged(const WINDOWPOS& place) {
    if (qm::IsZoomed(m_window)) return true;
    RememberDialogPlace(DialogPlace::kPageWindow, place);
    if (!m_view->IsZoomed()) {
        GetWindowRect(m_window, &m_open.prefs.pageWindowRect);
    }
    return true;
}

void PageWindow::OnSized(int) {
    if (!m_text) return;
    PlacePageItems(m_window, *m_view);
    ShowView();
    m_view->Redraw();
}

void PageWindow::OnSizingEnded() {
    if (!m_view->IsZoomed()) FitToPage();
}

// --- Keys -----------------------------------------------------------------------------------

bool PageWindow::OnKey(const KeyInput& key) {
    m_takesUndoKey = !m_text->IsOpen();  // else it undoes what was typed
    if (!key.isPressed) return false;
    if (m_text->IsOpen()) {
        if (key.key != VK_ESCAPE) return false;
        m_text->End();
        SetFocus(m_view->Item());
        return true;
    }
    if (key.key != VK_DELETE) return HandleSharedKey(key) || MoveByKey(key);
    EditSelected([this] { DeleteSelectedOnPage(m_open.layout, m_open.layout.currentPage); });
    return true;
}

bool PageWindow::HandleSharedKey(const KeyInput& key) {
    const bool withControl = key.keys & MK_CONTROL;
    const int step = key.isRepeated ? 0 : key.keys & MK_SHIFT ? 1 : 10;
    switch (key.key) {
        case VK_ADD:
        case VK_OEM_PLUS:
            if (withControl && step != 0) m_events.stepScale(step);
            return withControl;
        case VK_SUBTRACT:
        case VK_OEM_MINUS:
            if (withControl && step != 0) m_events.stepScale(-step);
            return withControl;
        case VK_F7:
            if (!key.isRepeated) SwitchOverlays();
            return true;
        case VK_ESCAPE:
            // It gives up what is at work. The window has more to lose.
            m_view->SetTextBoxMode(false);
            UpdateToolIcons();
            return true;
        default:
            return false;
    }
}

bool PageWindow::MoveByKey(const KeyInput& pressed) {
    if (pressed.control != m_view->Item()) return false;
    struct Key {
        int key;
        Direction direction;
        int dx, dy;
    };
    constexpr Key kKeys[] = {{VK_LEFT, Direction::kLeft, -1, 0},
                             {VK_UP, Direction::kUp, 0, -1},
                             {VK_RIGHT, Direction::kRight, 1, 0},
                             {VK_DOWN, Direction::kDown, 0, 1}};
    const Key* const key = std::ranges::find(kKeys, pressed.key, &Key::key);
    if (key == std::end(kKeys)) return false;
    const int page = m_open.layout.currentPage;
    const double mmPerPixel = 1 / m_view->GetScale().pixelsPerMm;
    const auto move = [&] {
        if (pressed.keys & MK_CONTROL && pressed.keys & MK_ALT) {
            constexpr int kLeastDots = 2;
            SnapToNextLine(m_open.layout, page, m_open.paper, key->direction,
                           kLeastDots * mmPerPixel);
        } else {
            const double step = mmPerPixel * (pressed.keys & MK_SHIFT ? 10 : 1);
            NudgeSelectedFrames(m_open.layout, page, key->dx * step, key->dy * step);
        }
    };
    if (!pressed.isRepeated) {
        EditSelected(move);
    } else {
        // Undo takes back the whole way, not its last step.
        move();
        m_open.StoreSoon();
        m_open.changed();
    }
    return true;
}

void PageWindow::SwitchOverlays() {
    const bool isOn = !m_open.layout.templatesShown;
    m_open.Edit([&] {
        m_open.layout.templatesShown = m_open.layout.guidesShown = m_open.layout.grid.isShown =
            isOn;
    });
}

// --- What it shows --------------------------------------------------------------------------

void PageWindow::ShowLayout() {
    m_open.pictures->Want(m_open.layout);
    m_view->Redraw();
    m_strip->Redraw();
    ShowView();
    UpdateToolIcons();
    ShowPositionInfo();
}

void PageWindow::ShowView() {
    const DoubleRect shown = m_view->VisiblePart();
    m_acrossRuler->SetRange(shown.x, shown.x + shown.width, m_open.prefs.unit);
    m_downRuler->SetRange(shown.y, shown.y + shown.height, m_open.prefs.unit);
    const int percent = static_cast<int>(m_view->GetZoomFactor() * 100 + 0.5);
    if (!m_view->IsZoomed()) m_fullPagePercent = percent;
    SetItemTextIfChanged(m_window, kZoom, std::to_string(percent) + "%  \u25BE");
    if (m_text) m_text->Place();
}

void PageWindow::ShowPositionInfo() {
    m_acrossRuler->SetMarker(m_mouse ? std::optional(m_mouse->x) : std::nullopt);
    m_downRuler->SetMarker(m_mouse ? std::optional(m_mouse->y) : std::nullopt);
    const LayoutUnit unit = m_open.prefs.unit;
    std::string text;
    if (const LayoutFrame* const frame = m_open.layout.FindFrame(m_frameUnderMouse)) {
        const DoubleRect rect = UprightRect(*frame);
        text = "x/y: " + FormatLength(rect.x, unit) + "/" + FormatLength(rect.y, unit) +
               " h/v: " + FormatLength(rect.width, unit) + "/" + FormatLength(rect.height, unit);
    } else if (m_mouse) {
        text = "x/y: " + FormatLength(m_mouse->x, unit) + "/" + FormatLength(m_mouse->y, unit);
    }
    SetItemTextIfChanged(m_window, kInfo, text);
}

void PageWindow::UpdateToolIcons() {
    const PageLayout& layout = m_open.layout;
    const std::vector<uint32_t> selected = m_open.Selected();
    const LayoutFrame* const frame = m_open.OnlySelected();
    const bool isPicture = frame && frame->IsPicture();
    const bool isFilledSlot = frame && frame->IsSlot() && frame->linkedLayer != 0;
    const std::vector<uint32_t> onPage =
        FramesOnPage(layout, layout.currentPage, FrameKind::kContent);
    const bool addsSlot =
        (m_events.selectedPictures().empty() || IsKeyDown(VK_SHIFT)) && layout.templatesShown;
    SetButtonImageIfChanged(m_window, kAddTool, LoadBitmap(addsSlot ? 7220 : 7151));
    const auto enable = [this](int item, bool isOn) { EnableItem(m_window, item, isOn); };
    enable(kAddTool, addsSlot || !m_events.selectedPictures().empty());
    enable(kDeleteTool, !selected.empty());
    enable(kRotateTool, frame && !isFilledSlot);
    for (const int item : {kFlipUprightTool, kFlipSidewaysTool, kCentreTool, kFitTool, kCropTool})
        enable(item, isPicture);
    enable(kBordersTool, frame != nullptr);
    enable(kToTopTool, frame && !frame->IsSlot() && onPage.back() != frame->layerNumber);
    enable(kToBottomTool, frame && !frame->IsSlot() && onPage.front() != frame->layerNumber);
    SetItemCheck(m_window, kCropTool, isPicture && frame->croppingMode);
    SetItemCheck(m_window, kTextTool, m_view->IsTextBoxMode());
    enable(kDeletePage, layout.pageCount > 1 || !FramesOnPage(layout, layout.currentPage).empty());
}

// --- Size and zoom --------------------------------------------------------------------------

void PageWindow::ShowFullPage() {
    m_view->ZoomFullPage();
    FitToPage();
}

void PageWindow::ShowNewPaper() {
    if (!qm::IsZoomed(m_window)) SizeToWorkArea();
    ShowFullPage();
}

void PageWindow::FitToPage() {
    RECT client;
    if (qm::IsZoomed(m_window) || !GetClientRect(m_window, &client)) return;
    const RECT room = GetRoomForPage(m_window, {client.right, client.bottom});
    const SIZE page = m_view->SizeInRoom({GetRectWidth(room), GetRectHeight(room)});
    ResizeWindow(m_window, client.right - GetRectWidth(room) + page.cx, client.bottom);
}

void PageWindow::StandBeside(HWND panel) {
    constexpr int kFrames = 12;  // units
    RECT page, other;
    if (IsDialogPlaceKnown(DialogPlace::kPageWindow) || !GetWindowRect(m_window, &page) ||
        !GetWindowRect(panel, &other)) {
        return;
    }
    const RECT room = GetRoomForWindows(m_window);
    const int free = GetRectWidth(room) - GetRectWidth(other) - UnitsToPixels(m_window, kFrames);
    PlacePageItems(m_window, *m_view);  // hidden tools need no room any more
    const int width = GetRectWidth(page);
    const int height = std::min(GetRectHeight(page), GetRectHeight(room));
    ResizeWindow(m_window, std::min(width, free), height);
    // Where even the smallest page has no room there, a large one is better.
    if (GetWindowRect(m_window, &page) && GetRectWidth(page) > free)
        ResizeWindow(m_window, width, height);
    GiveDialogPlace(m_window, DialogPlace::kPageWindow, FindWindowPlace(m_window, false));
}

void PageWindow::SizeToWorkArea() {
    RECT rect;
    if (!GetWindowRect(m_window, &rect)) return;
    const RECT room = GetRoomForWindows(m_window);
    ResizeWindow(m_window, std::max(room.right - rect.left, GetRectWidth(rect)),
                 std::max(room.bottom - rect.top, GetRectHeight(rect)));
}

void PageWindow::ChooseZoom() {
    constexpr int kFullPage = 1;
    const int current = static_cast<int>(m_view->GetZoomFactor() * 100 + 0.5);
    const std::vector<int> steps = ListZoomSteps({current, m_fullPagePercent}, kZoomSteps);
    PopupMenu menu;
    menu.Add(kFullPage, kFullPageText, {.isChecked = !m_view->IsZoomed()});
    int command = kFullPage;
    for (const int step : steps) {
        menu.Add(++command, std::to_string(step) + "%",
                 {.isChecked = m_view->IsZoomed() && step == current});
    }
    const int chosen = menu.ChooseAbove(m_window, kZoom);
    if (chosen == kFullPage) ShowFullPage();
    if (chosen > kFullPage) {
        m_view->ZoomTo(steps[chosen - kFullPage - 1] / 100.0);
    }
}

// --- Tools ----------------------------------------------------------------------------------

POINT PageWindow::BesideTool(int tool) const {
    RECT button{};
    GetItemWindowRect(m_window, tool, &button);
    return {button.right, button.top};
}

void PageWindow::AddToPage() {
    const std::vector<std::string> pictures = m_events.selectedPictures();
    if (!pictures.empty() && !IsKeyDown(VK_SHIFT)) {
        m_open.AddPicturesToPage(pictures, IsKeyDown(VK_ALT));
    } else if (m_open.layout.templatesShown) {
        constexpr double kMmPerCm = 10;
        const SizeDefaults& size = m_open.prefs.size;
        m_open.Edit([&] {
            PicturePlacer(m_open.layout, m_open.MakePlacingRules())
                .PlaceSlot(size.longSide * kMmPerCm, size.shortSide * kMmPerCm,
                           m_open.prefs.defaultTextStyle);
        });
    }
}

void PageWindow::EditSelected(const std::function<void()>& change) {
    if (!m_open.Selected().empty()) m_open.Edit(change);
}

void PageWindow::TurnSelected(const OrientationChoice& turn) {
    EditSelected([&] {
        TurnSelectedFrames(m_open.layout, m_open.layout.currentPage, turn.rotation, turn.mirrorH,
                           turn.mirrorV, m_open.prefs.slotFitting, IsKeyDown(VK_ALT));
    });
}

void PageWindow::MoveSelectedInStack(StackMove move, StackMove withShift) {
    const LayoutFrame* const frame = m_open.OnlySelected();
    if (!frame) return;
    const uint32_t number = frame->layerNumber;
    m_open.Edit(
        [&] { MoveInStack(m_open.layout, number, IsKeyDown(VK_SHIFT) ? withShift : move); });
}

// Without a frame that is chosen, the first one that can have a text.
void PageWindow::EditFrameText(FrameText which, TextReceivers receivers) {
    const LayoutFrame* const selected = m_open.OnlySelected();
    uint32_t frame = selected && !selected->IsSlot() ? selected->layerNumber : 0;
    const auto all = FramesOnPage(m_open.layout, m_open.layout.currentPage, FrameKind::kPictures);
    for (const auto& pictures : {m_open.Selected(FrameKind::kPictures), all}) {
        if (frame == 0 && !pictures.empty()) frame = pictures.front();
    }
    if (frame != 0) m_text->Begin(frame, which, receivers);
}

// --- Drops ----------------------------------------------------------------------------------

void PageWindow::AcceptDrops() {
    RegisterDragDrop(m_window, {.over = [this](const Drop& drop) { return DragOver(drop); },
                                .leave =
                                    [this] {
                                        m_view->ShowDropPlace({});
                                        m_strip->MarkPageAt({-1, -1});
                                    },
                                .drop = [this](const Drop& drop) { return TakeDrop(drop); }});
}

unsigned PageWindow::DragOver(const Drop& drop) {
    const bool isPicture = drop.Has(kPictureListFormat) || drop.Has(kFilesFormat);
    const bool isOnTab = isPicture && m_strip->MarkPageAt(drop.point) != 0;
    const bool isOnPage = isPicture && !isOnTab && m_view->HitTest(drop.point);
    if (isOnPage) {
        m_view->ShowDropPlace(m_view->PlaceOfDrop(m_view->ToPage(drop.point)));
    } else {
        m_view->ShowDropPlace({});
    }
    return isOnTab || isOnPage ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}

unsigned PageWindow::TakeDrop(const Drop& drop) {
    const unsigned effect = DragOver(drop);
    const int page = m_strip->MarkPageAt(drop.point);
    m_view->ShowDropPlace({});
    m_strip->MarkPageAt({-1, -1});
    if (effect == DROPEFFECT_NONE) return effect;
    m_text->End();
    const std::vector<std::string> paths = PicturesOf(drop);
    if (paths.empty()) {
        Tasks()->Post(ShowNothingDropped);
    } else if (page == 0) {
        m_view->DropPictures(paths, m_view->ToPage(drop.point));
    } else {
        m_open.PutPicturesOnPage(paths, page);
    }
    return effect;
}

}  // namespace qm
