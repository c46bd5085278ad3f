#include "windows/layout/page_window.h"

#include <algorithm>
#include <span>

#include "dialogs/page_window.h"
#include "engine/base/geometry/rects.h"
#include "engine/lighttable/picture_list.h"
#include "engine/session/zoom_list.h"
#include "platform/controls.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "platform/transfer.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/border_dialog.h"
#include "windows/layout/layout_options_page.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/page_window_items.h"

namespace qm {
namespace {

// Units of templates.
constexpr int kMargin = 8;
constexpr int kToolSize = 30, kToolStep = 31, kToolGap = 8;
constexpr int kRulerBreadth = 20;
constexpr int kStripHeight = 22;
constexpr int kBarBreadth = 14;
constexpr int kZoomWidth = 72, kBottomHeight = 24;
constexpr SIZE kSmallestPage{200, 200};

// From top to bottom; 0 is a gap.
constexpr int kTools[] = {kAddItem,    kDeleteItem,      0,
                          kToTopItem,  kToBottomItem,    0,
                          kRotateItem, kFlipUprightItem, kFlipSidewaysItem,
                          kCentreItem, kFitItem,         kBordersItem,
                          0,           kCropItem,        0,
                          kTextItem,   kDocumentsItem,   0,
                          kAboutItem,  kGuideItem,       kGuideMovieItem};

constexpr std::array kZoomSteps{8, 12, 25, 50, 75, 100, 125, 150, 200};

}  // namespace

PageWindow::PageWindow(HWND owner, OpenLayout& open, Events events)
    : DialogPanelBase(owner, dialogs::page_window::kDialog, false),
      m_open(open),
      m_events(std::move(events)) {
    m_takesUndoKey = true;
}

PageWindow::~PageWindow() {
    m_text = nullptr;
    m_open.pictures = nullptr;
}

bool PageWindow::OnInitDialog() {
    m_open.window = m_window;
    m_open.pictures = std::make_unique<PagePictures>(Tasks(), [this] { m_view->Redraw(); });
    m_view = std::make_unique<PageView>(
        m_window, kPageItem, m_open,
        PageView::Events{
            .mouseMoved = [this](std::optional<DoublePoint> mouse) { ShowPositionInfo(mouse); },
            .viewChanged =
                [this] {
                    PlaceItems();
                    ShowView();
                },
            .pageUnder = [this](POINT point) { return m_strip->MarkPageAt(point); },
            .editText =
                [this](uint32_t frame, FrameText which) {
                    m_text->Begin(frame, which, TextReceivers::kEditedFrame);
                },
            .endTextEditing = [this] { m_text->End(); },
            .showMenu = [this](POINT point) { ShowContextMenu(point); }});
    m_view->SetScrollBarIds(kDownBarItem, kAcrossBarItem);
    const Ruler::Events ruler{
        .pulled =
            [this](bool isHorizontal) {
                m_view->DragGuide({isHorizontal, m_open.layout.currentPage, 0});
            },
        .doubleClicked = [this] { ChooseGrid(m_window, m_open); },
        .hasGuides = [this] { return m_open.layout.guidesShown; }};
    m_across = std::make_unique<Ruler>(m_window, kAcrossRulerItem, ruler);
    m_down = std::make_unique<Ruler>(m_window, kDownRulerItem, ruler);
    m_strip = std::make_unique<PageStrip>(m_window, kStripItem, m_open);
    m_text = std::make_unique<TextEditor>(m_window, *m_view, m_open);
    AcceptDrops();
    SetFocus(m_view->Item());
    return false;
}

void PageWindow::PlaceWindow() {
    RestoreDialogPosition(m_window, DialogPlace::kPageWindow);
    const RECT& last = m_open.prefs.pageWindowRect;
    if (GetRectWidth(last) > 0 && GetRectHeight(last) > 0) {
        ResizeItem(m_window, 0, GetRectWidth(last), GetRectHeight(last));
        MoveWindowOntoScreen(m_window);
    } else {
        SizeToWorkArea();
    }
    FitToPage();
    PlaceItems();
    ShowLayout();
}

bool PageWindow::OnWindowPosChanged(const WINDOWPOS& place) {
    if (qm::IsZoomed(m_window)) return true;
    RememberDialogPlace(DialogPlace::kPageWindow, place);
    if (!m_view->IsZoomed()) {
        GetWindowRect(m_window, &m_open.prefs.pageWindowRect);
    }
    return true;
}

// --- Places ---------------------------------------------------------------------------------

RECT PageWindow::RoomForPage(SIZE window) const {
    const auto pixels = [this](int units) { return UnitsToPixels(m_window, units); };
    return {pixels(2 * kMargin + kToolSize + kRulerBreadth),
            pixels(2 * kMargin + kStripHeight + kRulerBreadth),
            window.cx - pixels(kMargin + kBarBreadth),
            window.cy - pixels(2 * kMargin + kBarBreadth + kBottomHeight)};
}

void PageWindow::PlaceItems() {
    RECT client;
    if (!GetClientRect(m_window, &client)) return;
    const auto pixels = [this](int units) { return UnitsToPixels(m_window, units); };
    const RECT room = RoomForPage({client.right, client.bottom});
    const SIZE size =
        m_view->SizeInRoom({std::max(GetRectWidth(room), 1), std::max(GetRectHeight(room), 1)});
    const RECT page{room.left, room.top, room.left + std::max(size.cx, 1),
                    room.top + std::max(size.cy, 1)};
    const auto place = [this](int item, const RECT& rect) {
        RECT old;
        if (GetItemRect(m_window, item, &old) && old != rect) MoveItemToRect(m_window, item, rect);
    };
    place(kPageItem, page);
    const int ruler = pixels(kRulerBreadth), bar = pixels(kBarBreadth);
    place(kAcrossRulerItem, {page.left, page.top - ruler, page.right, page.top});
    place(kDownRulerItem, {page.left - ruler, page.top, page.left, page.bottom});
    place(kDownBarItem, {page.right, page.top, page.right + bar, page.bottom});
    place(kAcrossBarItem, {page.left, page.bottom, page.right, page.bottom + bar});
    for (const int item : {kDownBarItem, kAcrossBarItem}) {
        ShowItemUnlessOffscreen(m_window, item, m_view->IsZoomed());
    }

    const int top = pixels(kMargin), height = pixels(kStripHeight);
    const int right = std::max(page.right, page.left + pixels(kSmallestPage.cx));
    place(kDeletePageItem, {right - height, top, right, top + height});
    place(kAddPageItem, {right - 2 * height - 3, top, right - height - 3, top + height});
    place(kStripItem, {page.left, top, right - 2 * height - 6, top + height});

    const int line = client.bottom - pixels(kMargin + kBottomHeight);
    place(kZoomItem,
          {page.left, line, page.left + pixels(kZoomWidth), line + pixels(kBottomHeight)});
    place(kInfoItem, {page.left + pixels(kZoomWidth + kMargin), line,
                      client.right - pixels(kMargin), line + pixels(kBottomHeight)});

    int y = room.top - ruler;
    for (const int tool : kTools) {
        if (tool != 0)
            place(tool,
                  {pixels(kMargin / 2), y, pixels(kMargin / 2 + kToolSize), y + pixels(kToolSize)});
        y += pixels(tool != 0 ? kToolStep : kToolGap);
    }
    const RECT frame = RoomForPage({});
    SetSizeLimits(
        m_window,
        {pixels(kSmallestPage.cx) + frame.left - frame.right,
         std::max(pixels(kSmallestPage.cy) + frame.top - frame.bottom, y + pixels(kMargin))},
        {});
}

void PageWindow::FitToPage() {
    RECT client;
    if (qm::IsZoomed(m_window) || !GetClientRect(m_window, &client)) return;
    const RECT room = RoomForPage({client.right, client.bottom});
    const SIZE page = m_view->SizeInRoom({GetRectWidth(room), GetRectHeight(room)});
    ResizeItem(m_window, 0, client.right - GetRectWidth(room) + page.cx, client.bottom);
}

void PageWindow::SizeToWorkArea() {
    RECT rect;
    if (!GetWindowRect(m_window, &rect)) return;
    const RECT room = GetRoomForWindows(m_window);
    ResizeItem(m_window, 0, std::max(room.right - rect.left, GetRectWidth(rect)),
               std::max(room.bottom - rect.top, GetRectHeight(rect)));
}

void PageWindow::ShowFullPage() {
    m_view->ZoomFullPage();
    FitToPage();
}

void PageWindow::ShowNewPaper() {
    if (!qm::IsZoomed(m_window)) SizeToWorkArea();
    ShowFullPage();
}

void PageWindow::ShowView() {
    const DoubleRect shown = m_view->VisiblePart();
    m_across->SetRange(shown.x, shown.x + shown.width, m_open.prefs.unit);
    m_down->SetRange(shown.y, shown.y + shown.height, m_open.prefs.unit);
    const int percent = static_cast<int>(m_view->GetZoomFactor() * 100 + 0.5);
    if (!m_view->IsZoomed()) m_fullPagePercent = percent;
    SetItemTextIfChanged(m_window, kZoomItem, std::to_string(percent) + "%  \u25BE");
    if (m_text) m_text->Place();
}

void PageWindow::ShowLayout() {
    m_open.pictures->Want(m_open.layout);
    m_view->Redraw();
    m_strip->Redraw();
    ShowView();
    UpdateToolIcons();
    ShowPositionInfo(m_mouse);
}

void PageWindow::ShowPositionInfo(std::optional<DoublePoint> mouse) {
    m_mouse = mouse;
    m_across->SetMarker(mouse ? std::optional(mouse->x) : std::nullopt);
    m_down->SetMarker(mouse ? std::optional(mouse->y) : std::nullopt);
    const LayoutUnit unit = m_open.prefs.unit;
    std::string text;
    if (const LayoutFrame* const frame = m_open.OnlySelected(); frame && mouse) {
        const DoubleRect rect = UprightRect(*frame);
        text = "x/y: " + FormatLength(rect.x, unit) + "/" + FormatLength(rect.y, unit) +
               " h/v: " + FormatLength(rect.width, unit) + "/" + FormatLength(rect.height, unit);
    } else if (mouse) {
        text = "x/y: " + FormatLength(mouse->x, unit) + "/" + FormatLength(mouse->y, unit);
    }
    SetItemTextIfChanged(m_window, kInfoItem, text);
}

void PageWindow::ChooseZoom() {
    constexpr int kFullPage = 1;
    const int current = static_cast<int>(m_view->GetZoomFactor() * 100 + 0.5);
    const std::vector<int> steps = ListZoomSteps({current, m_fullPagePercent}, kZoomSteps);
    const HMENU menu = CreatePopupMenu();
    AppendMenu(menu, m_view->IsZoomed() ? MF_STRING : MF_CHECKED, kFullPage,
               LoadString(kFullPageText));
    int command = kFullPage;
    for (const int step : steps) {
        const bool isShown = m_view->IsZoomed() && step == current;
        AppendMenu(menu, isShown ? MF_CHECKED : MF_STRING, ++command, std::to_string(step) + "%");
    }
    RECT button{};
    GetItemWindowRect(m_window, kZoomItem, &button);
    const int chosen = TrackPopupMenu(menu, TPM_RETURNCMD | TPM_NONOTIFY | TPM_BOTTOMALIGN,
                                      button.left, button.top, m_window);
    DestroyMenu(menu);
    if (chosen == kFullPage) ShowFullPage();
    if (chosen > kFullPage) {
        m_view->ZoomTo(steps[chosen - kFullPage - 1] / 100.0);
    }
}

// --- Tools ----------------------------------------------------------------------------------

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
    SetButtonImageIfChanged(m_window, kAddItem, LoadBitmap(addsSlot ? 7220 : 7151));
    const auto enable = [this](int item, bool isOn) { EnableItem(m_window, item, isOn); };
    enable(kAddItem, addsSlot || !m_events.selectedPictures().empty());
    enable(kDeleteItem, !selected.empty());
    enable(kRotateItem, frame && !isFilledSlot);
    for (const int item : {kFlipUprightItem, kFlipSidewaysItem, kCentreItem, kFitItem, kCropItem})
        enable(item, isPicture);
    enable(kBordersItem, frame != nullptr);
    enable(kToTopItem, frame && !frame->IsSlot() && onPage.back() != frame->layerNumber);
    enable(kToBottomItem, frame && !frame->IsSlot() && onPage.front() != frame->layerNumber);
    SetItemCheck(m_window, kCropItem, isPicture && frame->croppingMode);
    SetItemCheck(m_window, kTextItem, m_view->IsTextBoxMode());
    enable(kDeletePageItem,
           layout.pageCount > 1 || !FramesOnPage(layout, layout.currentPage).empty());
}

void PageWindow::AddToPage() {
    const std::vector<std::string> pictures = m_events.selectedPictures();
    if (!pictures.empty() && !IsKeyDown(VK_SHIFT)) {
        m_open.AddPicturesToPage(pictures, IsKeyDown(VK_MENU));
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

template <class Change>
void PageWindow::EditSelected(const Change& change) {
    if (!m_open.Selected().empty()) m_open.Edit(change);
}

void PageWindow::TurnSelected(int quarterTurns, bool mirrorH, bool mirrorV) {
    EditSelected([&] {
        TurnSelectedFrames(m_open.layout, m_open.layout.currentPage, quarterTurns, mirrorH, mirrorV,
                           m_open.prefs.slotFitting, IsKeyDown(VK_MENU));
    });
}

// Without a frame that is chosen, the first one that can have a text.
void PageWindow::EditFrameText(FrameText which, TextReceivers receivers) {
    const LayoutFrame* const selected = m_open.OnlySelected();
    uint32_t frame = selected && !selected->IsSlot() ? selected->layerNumber : 0;
    for (const bool onlySelected : {true, false}) {
        const std::vector<uint32_t> pictures = FramesOnPage(
            m_open.layout, m_open.layout.currentPage, FrameKind::kPictures, onlySelected);
        if (frame == 0 && !pictures.empty()) frame = pictures.front();
    }
    if (frame != 0) m_text->Begin(frame, which, receivers);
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
    const auto stack = [&](StackMove far, StackMove near) {
        const LayoutFrame* const frame = m_open.OnlySelected();
        if (!frame) return;
        const uint32_t number = frame->layerNumber;
        m_open.Edit([&] { MoveInStack(layout, number, IsKeyDown(VK_SHIFT) ? near : far); });
    };
    switch (control) {
        case IDCANCEL:
            m_events.quit();
            return true;
        case kAddPageItem:
            m_open.Edit([&] { m_open.AddPage(); });
            return true;
        case kDeletePageItem:
            if (m_open.MayDeletePage(page)) m_open.Edit([&] { DeletePage(layout, page); });
            return true;
        case kAddItem:
            AddToPage();
            return true;
        case kDeleteItem:
            EditSelected([&] { DeleteSelectedOnPage(layout, page); });
            return true;
        case kRotateItem:
            TurnSelected(IsKeyDown(VK_SHIFT) ? -1 : 1, false, false);
            return true;
        case kFlipUprightItem:
            TurnSelected(0, false, true);
            return true;
        case kFlipSidewaysItem:
            TurnSelected(0, true, false);
            return true;
        case kCentreItem:
            EditSelected([&] { CentreSelectedFrames(layout, page, m_open.paper.printable); });
            return true;
        case kFitItem:
            EditSelected([&] { FitSelectedFrames(layout, page, m_open.paper.printable); });
            return true;
        case kCropItem:
            EditSelected([&] { ToggleCroppingMode(layout, page); });
            return true;
        case kBordersItem:
            RunBorderDialog(m_window, m_open);
            return true;
        case kToTopItem:
            stack(StackMove::kToFront, StackMove::kForward);
            return true;
        case kToBottomItem:
            stack(StackMove::kToBack, StackMove::kBackward);
            return true;
        case kTextItem:
            RunTextMenu();
            return true;
        case kDocumentsItem:
            RunDocumentMenu();
            return true;
        case kZoomItem:
            ChooseZoom();
            return true;
        case kAboutItem:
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

// The picture of the first tool depends on Shift.
bool PageWindow::OnTimer(uintptr_t) {
    if (IsKeyDown(VK_SHIFT) != m_wasShiftDown) {
        m_wasShiftDown = !m_wasShiftDown;
        UpdateToolIcons();
    }
    return false;
}

void PageWindow::OnSized(int) {
    if (!m_text) return;
    PlaceItems();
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
            SwitchOverlays();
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

// --- Drops ----------------------------------------------------------------------------------

namespace {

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
    if (page == 0) {
        m_view->DropPictures(paths, m_view->ToPage(drop.point));
    } else {
        m_open.PutPicturesOnPage(paths, page);
    }
    return effect;
}

}  // namespace qm
