#include "windows/frames/mask_choice.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "engine/base/scoped_value.h"
#include "engine/frames/retouching.h"
#include "engine/frames/selection_masks.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
namespace {

// Entries of the list, which are texts.
constexpr int kNoMask = 6050, kNewMask = 6051, kInvert = 6052, kMove = 6053, kDelete = 6054;

struct ToolLook {
    int text;
    int menuPicture;
    int buttonPicture;
};
// Of lasso, polygon and brush.
constexpr ToolLook kTools[] = {{6058, 7045, 440}, {6059, 7047, 441}, {6060, 7072, 434}};
constexpr int kToolCount = std::size(kTools);

// Whether the left button stays down for a second.
bool IsButtonHeld() {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::seconds(1);
    while (IsKeyDown(VK_LBUTTON)) {
        if (Clock::now() >= end) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return false;
}

}  // namespace

void MaskChoice::Attach(HWND dialog, int list, int button, Owner owner) {
    m_dialog = dialog;
    m_list = list;
    m_button = button;
    m_owner = std::move(owner);
    m_entries = {kNoMask, kNewMask, kInvert, kMove, kDelete, 0};
    if (m_owner.type == kRedEyeType) std::erase(m_entries, kInvert);
    ComboReset(m_dialog, m_list);
    for (int text : m_entries) {
        if (text == 0) {
            ComboAddItem(m_dialog, m_list, "", kComboSeparator);
        } else {
            ComboAddString(m_dialog, m_list, LoadString(text));
        }
    }
    ShowToolButton(false);
    Show();
}

void MaskChoice::Show() {
    const int fixed = static_cast<int>(m_entries.size());
    FillComboWithStoredNames(m_dialog, m_list, {.leading = fixed},
                             {.store = GetMaskStore(m_owner.type), .type = m_owner.type});
    const std::string name = m_owner.name();
    const int count = ComboGetCount(m_dialog, m_list);
    int selected = 1;
    for (int entry = fixed + 1; entry <= count && selected == 1 && !name.empty(); ++entry) {
        if (ComboGetItemText(m_dialog, m_list, entry) == name) selected = entry;
    }
    const bool hasMask = selected != 1;
    if (!hasMask && !name.empty()) {
        ComboAddItem(m_dialog, m_list, name, kComboGreyedBit);
        selected = count + 1;
    }
    GreyEntries(hasMask, count > fixed);
    ComboSelect(m_dialog, m_list, selected);
}

void MaskChoice::GreyEntries(bool hasMask, bool hasStoredMasks) {
    const bool hasPlace = !m_owner.places || !m_owner.places().empty();
    for (int entry = 1; entry <= static_cast<int>(m_entries.size()); ++entry) {
        const int text = m_entries[entry - 1];
        const bool isGreyed = text == kDelete    ? !hasStoredMasks
                              : text == kNewMask ? !hasPlace
                              : text == kMove    ? !hasMask || !hasPlace
                              : text == kInvert  ? !hasMask
                                                 : false;
        if (text != 0) ComboSetItemData(m_dialog, m_list, entry, isGreyed ? kComboGreyedBit : 0);
    }
}

void MaskChoice::Changed() {
    Show();
    if (m_owner.changed) m_owner.changed();
}

// --- Messages -------------------------------------------------------------------------------

bool MaskChoice::HandleCommand(int control, int notification) {
    if (control == m_list) {
        if (notification == CBN_SELCHANGE) ChooseEntry();
        return true;
    }
    if (control != m_button) return false;
    RunToolButton();
    return true;
}

bool MaskChoice::HandleMouse(const MouseInput& mouse) {
    const HWND button = GetDlgItem(m_dialog, m_button);
    if (!mouse.IsLeftPress() || mouse.control != button || !IsWindowEnabled(button)) return false;
    PostCommand(m_dialog, m_button);
    return true;
}

void MaskChoice::ChooseEntry() {
    const int entry = ComboGetSelection(m_dialog, m_list);
    if (entry < 1 || (ComboGetItemData(m_dialog, m_list, entry) & kComboGreyedBit) != 0) {
        return Show();
    }
    if (m_owner.beforeChange) m_owner.beforeChange();
    if (entry > static_cast<int>(m_entries.size())) {
        m_owner.setName(ComboGetItemText(m_dialog, m_list, entry));
        return Changed();
    }
    switch (m_entries[entry - 1]) {
        case kNoMask:
            m_owner.setName("");
            return Changed();
        case kNewMask:
            return Draw(true);
        case kInvert:
            return Invert();
        case kMove:
            return Move();
        case kDelete:
            return Delete();
    }
}

void MaskChoice::Delete() {
    RunDeleteResourcesDialog(m_dialog,
                             {.store = GetMaskStore(m_owner.type),
                              .type = m_owner.type,
                              .inUse = m_owner.masksInUse ? m_owner.masksInUse() : RecordsInUse()});
    Changed();
}

// --- Drawing --------------------------------------------------------------------------------

MaskTool MaskChoice::Tool() const {
    return *m_owner.tool >= 1 && *m_owner.tool <= kToolCount ? static_cast<MaskTool>(*m_owner.tool)
                                                             : MaskTool::kLasso;
}

void MaskChoice::ShowToolButton(bool isPressed) {
    const ToolLook& look = kTools[static_cast<int>(Tool()) - 1];
    SetButtonImageIfChanged(m_dialog, m_button, LoadBitmap(look.buttonPicture));
    ShowPressed(m_dialog, m_button, isPressed);
    UpdateWindow(GetDlgItem(m_dialog, m_button));
}

void MaskChoice::RunToolButton() {
    if (m_isBusy) return;
    const ScopedValue busy(m_isBusy, true);
    ShowToolButton(true);
    int chosen = 0;
    if (IsButtonHeld()) {
        const HMENU menu = CreatePopupMenu();
        for (int tool = 1; tool <= kToolCount; ++tool) {
            const ToolLook& look = kTools[tool - 1];
            AppendMenu(menu, MF_STRING, tool, LoadString(look.text));
            SetMenuItemBitmap(menu, tool, MF_BYCOMMAND, LoadBitmap(look.menuPicture));
        }
        CheckMenuRadioItem(menu, 1, kToolCount, static_cast<int>(Tool()), MF_BYCOMMAND);
        RECT place;
        GetItemWindowRect(m_dialog, m_button, &place);
        chosen = TrackPopupMenu(menu, TPM_RETURNCMD, place.right, place.top, m_dialog);
        DestroyMenu(menu);
        if (chosen != 0) *m_owner.tool = static_cast<uint8_t>(chosen);
        ShowToolButton(true);
    }
    if (m_owner.beforeChange) m_owner.beforeChange();
    // Who has only chosen another tool goes on with the same mask.
    Draw(chosen == 0 || m_owner.name().empty());
    ShowToolButton(false);
}

const MaskPlace* MaskChoice::WaitForStart(const std::function<int()>& cursor) {
    UpdateOwnWindows();
    UpdateWindow(m_dialog);
    m_places = m_owner.places ? m_owner.places() : std::vector<MaskPlace>(1);
    std::vector<HWND> items;
    for (const MaskPlace& place : m_places) {
        items.push_back(place.item ? place.item : PreviewItem());
    }
    const HWND pressed =
        WaitForPress(items, [&](bool isOver) { SetCursorShape(isOver ? cursor() : IDC_ARROW); });
    SetCursorShape(IDC_ARROW);
    const auto found = std::ranges::find(items, pressed);
    return pressed && found != items.end() ? &m_places[found - items.begin()] : nullptr;
}

void MaskChoice::Draw(bool beginsNew) {
    const MaskPlace* const place =
        WaitForStart([&] { return GetMaskToolCursor(Tool(), beginsNew); });
    if (!place) return Show();
    DrawPressed(beginsNew, *place);
}

void MaskChoice::DrawPressed(bool beginsNew, const MaskPlace& place) {
    const bool changesOld = !beginsNew || IsKeyDown(VK_SHIFT) || IsKeyDown(VK_ALT);
    const std::optional<std::string> old = changesOld ? MaskToChange() : std::string();
    if (!old) return Changed();
    const auto name = RunMaskSelectionTool(Tool(), beginsNew, m_owner.type, *old, place);
    // Who has drawn nothing keeps the mask. The tool has wiped out what was drawn on the preview.
    const bool isDrawn = name && !name->empty();
    FinishChange(isDrawn ? *name : *old, isDrawn);
    Changed();
}

std::optional<std::string> MaskChoice::MaskToChange() const {
    if (m_owner.type == kRedEyeType) return CopyRedEyes(m_owner.name());
    std::optional<std::string> mask = MaskForChange(m_owner.name());
    if (!mask) ReportUnsavedMask();
    return mask;
}

void MaskChoice::FinishChange(const std::string& name, bool isChanged) {
    if (isChanged) {
        m_owner.setName(name);
    } else if (name != m_owner.name()) {
        DeleteNamedMask(m_owner.type, name);
    }
}

bool MaskChoice::ChangesMask() const {
    return !m_owner.name().empty() && (IsKeyDown(VK_SHIFT) || IsKeyDown(VK_ALT));
}

void MaskChoice::Invert() {
    const std::optional<std::string> name = MaskToChange();
    if (!name) return Changed();
    const bool isInverted = InvertNamedMask(m_owner.type, *name);
    if (!isInverted) ReportUnsavedMask();
    FinishChange(*name, isInverted);
    Changed();
}

void MaskChoice::Move() {
    const MaskPlace* const place = WaitForStart([] { return kMoveMaskCursor; });
    const std::optional<std::string> name = place ? MaskToChange() : std::nullopt;
    if (!name) return Show();
    const bool isMoved = RunMaskEditTool(m_owner.type, *name, *place);
    FinishChange(*name, isMoved);
    isMoved ? Changed() : Show();
}

}  // namespace qm
