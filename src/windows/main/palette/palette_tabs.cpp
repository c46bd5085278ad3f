#include "windows/main/palette/palette_tabs.h"

#include <algorithm>

#include "dialogs/palette.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/geometry/rects.h"
#include "engine/settings/session_stores.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/palette/palette_places.h"

namespace qm {
using namespace dialogs::palette;
namespace {

constexpr FourCharCode kInfoType = MakeFourCharCode("PalI");
constexpr int32_t kInfoId = 128;
constexpr int kGeneralText = 2200, kFrameText = 2201, kDensitometerText = 2202;
constexpr int kButtonRow[] = {kOpenImageCommand, kProcessCommand, kQuitCommand, kOptionsCommand};

}  // namespace

bool PaletteTabs::Open(HWND palette) {
    m_palette = palette;
    for (const int text : {kGeneralText, kFrameText}) AddTab(palette, kTabs, LoadString(text));
    m_general = std::make_unique<GeneralPage>(palette);
    m_frame = std::make_unique<FramePage>(palette);
    if (!m_general->OpenAsPage() || !m_frame->OpenAsPage()) return false;
    FitWidth();
    ReadResourceRecord(gPreferenceFile, kInfoType, kInfoId, m_info);
    OpenDensitometer();
    FitWidth();
    Show(PalettePage::kGeneral);
    return true;
}

void PaletteTabs::Close() {
    AddResource(gPreferenceFile, kInfoType, kInfoId, RecordBytes(m_info), "Palette Info");
    m_floating.reset();
}

// --- Pages ----------------------------------------------------------------------------------

void PaletteTabs::Show(PalettePage page) {
    if (page == PalettePage::kDensitometer && m_floating) {
        m_floating->Open();
        return;
    }
    SelectTab(m_palette, kTabs, static_cast<int>(page));
    ShowChosen();
}

PalettePanel* PaletteTabs::ChosenPage() const {
    const auto chosen = static_cast<size_t>(SelectedTab(m_palette, kTabs));
    const std::array<PalettePanel*, 3> pages = Pages();
    return m_collapsedBy == 0 && chosen < pages.size() ? pages[chosen] : nullptr;
}

void PaletteTabs::ShowChosen() {
    for (PalettePanel* const page : Pages()) {
        if (!page) continue;
        const bool isShown = page == ChosenPage();
        if (!isShown) page->FinishTyping();
        ShowWindow(page->Window(), isShown ? SW_SHOW : SW_HIDE);
        if (isShown) page->RefreshAll();
    }
    FitHeight();
}

void PaletteTabs::HidePages() {
    for (const PalettePanel* const page : Pages()) {
        if (page) ShowWindow(page->Window(), SW_HIDE);
    }
}

// Also while the whole palette is hidden, since nobody tells it what has changed meanwhile.
void PaletteTabs::Refresh() {
    if (PalettePanel* const page = ChosenPage()) page->Refresh();
    if (m_floating) m_floating->Page().Refresh();
}

void PaletteTabs::FillLists() {
    if (PalettePanel* const page = ChosenPage()) page->FillLists();
}

bool PaletteTabs::ShowHelp() const {
    return std::ranges::any_of(Pages(),
                               [](const PalettePanel* page) { return page && page->ShowHelp(); });
}

void PaletteTabs::OpenDensitometer() {
    if (m_info.isDocked) {
        AddTab(m_palette, kTabs, LoadString(kDensitometerText));
        m_docked = std::make_unique<DensitometerPage>(m_palette);
        m_docked->OpenAsPage();
    } else {
        m_floating = std::make_unique<DensitometerWindow>(GetMainWindow());
        m_floating->Open();
    }
}

void PaletteTabs::ToggleDensitometer() {
    constexpr int kTab = static_cast<int>(PalettePage::kDensitometer);
    if (m_docked) {
        if (SelectedTab(m_palette, kTabs) == kTab) Show(PalettePage::kFrame);
        RemoveTab(m_palette, kTabs, kTab);
    }
    m_docked.reset();
    m_floating.reset();
    m_info.isDocked = !m_info.isDocked;
    OpenDensitometer();
    FitWidth();
    if (m_info.isDocked) Show(PalettePage::kDensitometer);
}

// --- Their room -----------------------------------------------------------------------------

RECT PaletteTabs::PlaceOfPages() const {
    RECT place{};
    GetItemRect(m_palette, kTabs, &place);
    place = GetPagePlace(m_palette, kTabs, place);
    const int margin = UnitsToPixels(m_palette, kPageMargin);
    ShrinkRect(place, margin, margin);
    return place;
}

void PaletteTabs::FitWidth() {
    int missing = 0;
    for (const PalettePanel* const page : Pages()) {
        if (!page) continue;
        missing = std::max(missing, SizeOfWindow(page->Window()).cx - GetRectWidth(PlaceOfPages()));
    }
    const SIZE size = SizeOfWindow(m_palette);
    if (missing > 0) ResizeWindow(m_palette, size.cx + missing, size.cy);
    const RECT place = PlaceOfPages();
    for (const PalettePanel* const page : Pages()) {
        if (!page) continue;
        const int height = SizeOfWindow(page->Window()).cy;
        MoveWindowToRect(page->Window(), {place.left, place.top, place.right, place.top + height});
    }
}

// Others have room below it.
void PaletteTabs::FitHeight() {
    const PalettePanel* const page = ChosenPage();
    if (!page) return;
    const int change = SizeOfWindow(page->Window()).cy - GetRectHeight(PlaceOfPages());
    if (change == 0) return;
    GrowAboveButtons(change);
    PlacePictureSettings();
}

void PaletteTabs::GrowAboveButtons(int change) {
    const auto move = [&](int item, int top) {
        RECT rect;
        GetItemRect(m_palette, item, &rect);
        MoveItemToRect(m_palette, item,
                       {rect.left, rect.top + top, rect.right, rect.bottom + change});
    };
    if (m_collapsedBy == 0) move(kTabs, 0);
    for (const int button : kButtonRow) move(button, change);
    const SIZE size = SizeOfWindow(m_palette);
    ResizeWindow(m_palette, size.cx, size.cy + change);
}

void PaletteTabs::ToggleCollapse() {
    const bool isCollapsing = m_collapsedBy == 0;
    if (isCollapsing) {
        RECT tabs, buttons;
        GetItemRect(m_palette, kTabs, &tabs);
        GetItemRect(m_palette, kOpenImageCommand, &buttons);
        m_collapsedBy = buttons.top - tabs.top;
        GrowAboveButtons(-m_collapsedBy);
    } else {
        GrowAboveButtons(m_collapsedBy);
        m_collapsedBy = 0;
    }
    ShowItemUnlessOffscreen(m_palette, kTabs, !isCollapsing);
    ShowChosen();
    PlacePictureSettings();
    ShowFolded(m_palette, kCollapse, isCollapsing);
}

}  // namespace qm
