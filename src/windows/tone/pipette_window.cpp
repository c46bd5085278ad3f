#include "windows/tone/pipette_window.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string>

#include "dialogs/pipette.h"
#include "dialogs/pipettes.h"
#include "engine/frames/frame_list.h"
#include "engine/session/densitometer.h"
#include "engine/session/measured_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/controls.h"
#include "platform/gdi.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::pipette;
namespace {

constexpr int kPipettes = 4;

ColorModel ModelOf(int pipette) {
    return static_cast<ColorModel>(
        std::clamp(gGeneralSettings.internalFixPipColMod[pipette], 0, kColorModels - 1));
}

COLORREF ToColor(const ByteColor& color) { return RGB(color[0], color[1], color[2]); }

// The part of the window for one pipette.
class PipettePage : public DialogPanelBase {
 public:
    PipettePage(HWND owner, int pipette) : DialogPanelBase(owner, kDialog), m_pipette(pipette) {}

    void Refresh() {
        m_showsReference = gToolDialogOpen;
        const auto color = SamplePipettePoint(m_pipette);
        ShowChannelControls();
        if (color) ShowReadings(*color);
    }
    // As much as its colour model needs.
    SIZE Size() const {
        const Row& last = kRows[size_t(CountValueLines() - 1)];
        RECT line{};
        GetItemRect(m_window, last.label, &line);
        return {m_width, line.bottom};
    }

 private:
    struct Row {
        int label;
        int before;
        int reference;  // an arrow while no tool is open
        int after;
    };
    static constexpr std::array<Row, 5> kRows{
        {{kLabel1, kBefore1, kReference1, kAfter1},
         {kLabel2, kBefore2, kReference2, kAfter2},
         {kLabel3, kBefore3, kReference3, kAfter3},
         {kLabel4, kBefore4, kReference4, kAfter4},
         {kTotalLabel, kTotalBefore, kTotalReference, kTotalAfter}}};
    static constexpr size_t kTotal = 4;  // the row for the sum of the inks
    static constexpr int kFirstModelCommand = 10400;

    int CountValueLines() const {
        const ColorModel model = ModelOf(m_pipette);
        return model == ColorModel::kCmyk ? int{kTotal} + 1 : CountChannels(model);
    }

    bool OnInitDialog() override {
        // From now on the lines stay where they are, whatever size the page gets.
        RECT swatch;
        if (GetItemRect(m_window, kSwatch, &swatch)) MoveItemToRect(m_window, kSwatch, swatch);
        GetClientRect(m_window, &swatch);
        m_width = swatch.right;
        return false;
    }

    void ShowChannelControls() {
        SetItemTextIfChanged(m_window, kNumber, "#" + std::to_string(m_pipette + 1));
        InvalidateItem(m_window, kNumber);
        const auto labels = GetChannelLabels(ModelOf(m_pipette));
        for (size_t i = 0; i < kRows.size(); ++i) {
            const bool isShown = static_cast<int>(i) < CountValueLines();
            const auto [label, before, reference, after] = kRows[i];
            for (const int item : {label, before, reference, after})
                ShowItemUnlessOffscreen(m_window, item, isShown);
            SetItemTextIfChanged(m_window, label, i == kTotal ? "\u2211" : labels[i]);
        }
    }

    void ShowReadings(const MeasuredColor& color) {
        const ColorModel model = ModelOf(m_pipette);
        const bool isGrey = CurrentFrame().imageKind != kColorImageKind;
        const ByteColor before = GetMeasuredColor(color.before, model, isGrey);
        const ByteColor reference = GetMeasuredColor(PipetteReference(m_pipette), model, isGrey);
        const ByteColor after = GetMeasuredColor(color.after, model, isGrey);
        ShowColumn(&Row::before, before);
        const ColorReading result = ShowColumn(&Row::after, after);
        if (gToolDialogOpen) {
            ShowColumn(&Row::reference, reference);
            DrawSwatch({before, reference, after}, result);
        } else {
            for (const Row& row : kRows) SetItemTextIfChanged(m_window, row.reference, "\u2192");
            DrawSwatch({before, after}, result);
        }
        ShowItemUnlessOffscreen(m_window, kGamutWarning, result.isOutOfGamut);
    }
    ColorReading ShowColumn(int Row::*column, const ByteColor& color) const {
        const ColorReading reading = ReadColor(color, ModelOf(m_pipette), gGeneralSettings);
        for (size_t i = 0; i < static_cast<size_t>(CountValueLines()); ++i) {
            const int value = i == kTotal ? reading.total : reading.values[i];
            SetItemTextIfChanged(m_window, kRows[i].*column, std::to_string(value));
        }
        return reading;
    }
    // The colours side by side. Where the last one can't be printed, its upper half shows what
    // comes instead.
    void DrawSwatch(std::initializer_list<ByteColor> colors, const ColorReading& result) const {
        RECT swatch;
        if (!GetItemClientRect(m_window, kSwatch, &swatch)) return;
        const int width = swatch.right, parts = static_cast<int>(colors.size());
        RECT part = swatch;
        int index = 0;
        for (const ByteColor& color : colors) {
            part.left = width * index / parts;
            part.right = width * ++index / parts;
            DrawColorSwatch(m_window, kSwatch, part, ToColor(color));
        }
        part.bottom /= 2;
        if (result.isOutOfGamut) DrawColorSwatch(m_window, kSwatch, part, ToColor(result.printed));
    }

    void ChooseModel(ColorModel model) {
        WritableGeneralSettings().internalFixPipColMod[m_pipette] = static_cast<int32_t>(model);
        OpenFixedPipetteDialog();
    }

    bool OnCommand(int control, int notification) override {
        if (control == kNumber) {
            SelectPipette(m_pipette);
            OpenFixedPipetteDialog();
            return true;
        }
        if (notification != STN_CLICKED && notification != STN_DBLCLK) return false;
        ChooseModel(
            static_cast<ColorModel>((static_cast<int>(ModelOf(m_pipette)) + 1) % kColorModels));
        return true;
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (!mouse.isRightButton || mouse.kind != MouseInput::Release) return false;
        constexpr int kFirstName = 3017;  // text
        PopupMenu menu;
        for (int i = 0; i < kColorModels; ++i) {
            menu.Add(kFirstModelCommand + i, kFirstName + i,
                     {.isChecked = i == static_cast<int>(ModelOf(m_pipette))});
        }
        const int chosen = menu.Choose(m_window, GetCursorPos());
        if (chosen != 0) ChooseModel(static_cast<ColorModel>(chosen - kFirstModelCommand));
        return true;
    }

    // Nobody tells when a tool opens or closes.
    bool OnTimer(uintptr_t) override {
        if (m_showsReference != gToolDialogOpen) Refresh();
        return true;
    }

    std::optional<COLORREF> TextColor(int text) override {
        const bool isSelected = text == kNumber && SelectedPipette() == m_pipette;
        return isSelected ? GetWarningColor() : std::optional<COLORREF>();
    }

    int m_pipette;
    int m_width = 0;
    bool m_showsReference = false;
};

class PipetteWindow : public DialogPanelBase, public SessionView {
 public:
    explicit PipetteWindow(HWND owner) : DialogPanelBase(owner, dialogs::pipettes::kDialog) {
        RememberPlace(DialogPlace::kPipettes);
    }
    ~PipetteWindow() override { RemoveSessionWindow(this); }

    // Two of them side by side.
    void Arrange() {
        const int gap = UnitsToPixels(m_window, 12);
        int right = 0, top = gap;
        for (int row = 0; row < kPipettes / 2; ++row) {
            int left = gap, bottom = top;
            for (int pipette = 2 * row; pipette < 2 * row + 2; ++pipette) {
                const auto& page = m_pages[size_t(pipette)];
                const bool isSet = gFixedPipettes[size_t(pipette)].isActive;
                ShowWindow(page->Window(), isSet ? SW_SHOWNOACTIVATE : SW_HIDE);
                if (!isSet) continue;
                const SIZE size = page->Size();
                MoveWindowToRect(page->Window(), {left, top, left + size.cx, top + size.cy});
                left += size.cx + gap;
                right = std::max(right, left);
                bottom = std::max(bottom, top + size.cy + gap);
            }
            top = bottom;
        }
        RECT before{};
        GetClientRect(m_window, &before);
        const bool grows = right > before.right || top > before.bottom;
        const bool isPlaced = IsDialogPlaceKnown(DialogPlace::kPipettes);
        ResizeWindow(m_window, right, top);
        // Clear of the tools with the new size, too.
        if (grows && !isPlaced && IsWindowVisible(m_window))
            GiveDialogPlace(m_window, DialogPlace::kPipettes, FindWindowPlace(m_window, false));
        Refresh();
    }

 private:
    bool OnInitDialog() override {
        for (int i = 0; i < kPipettes; ++i) {
            m_pages[size_t(i)] = std::make_unique<PipettePage>(m_window, i);
            m_pages[size_t(i)]->OpenAsPage();
        }
        AddOwnWindow(m_window, {.hasMainKeys = true});
        AddSessionWindow(this);
        Arrange();
        return false;
    }
    // Closing the window takes the pipettes away.
    bool OnCommand(int control, int) override {
        if (control != IDCANCEL && control != kCloseCommand) return false;
        ClearFixedPipettes();
        DrawFrameOverlay();
        return m_done = true;
    }

    void Refresh() {
        for (int i = 0; i < kPipettes; ++i)
            if (gFixedPipettes[size_t(i)].isActive) m_pages[size_t(i)]->Refresh();
    }
    void PreviewChanged(const RECT&) override { Refresh(); }
    void SessionChanged() override { Refresh(); }

    std::array<std::unique_ptr<PipettePage>, kPipettes> m_pages;
};

std::unique_ptr<PipetteWindow> gWindow;

}  // namespace

void OpenFixedPipetteDialog() {
    int highest = kPipettes - 1;
    while (highest >= 0 && !gFixedPipettes[size_t(highest)].isActive) --highest;
    if (highest < 0) {
        if (gWindow) gWindow->Close();
        gWindow.reset();
        return;
    }
    SelectPipette(std::min(SelectedPipette(), highest));
    if (!gWindow || !gWindow->Window()) {
        gWindow = std::make_unique<PipetteWindow>(GetMainWindow());
        gWindow->Open();
    }
    gWindow->Arrange();
}

}  // namespace qm
