#include "windows/layout/grid_dialog.h"

#include "dialogs/grid.h"
#include "engine/base/text/filled_text.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/controls/pick_color.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/layout/layout_texts.h"

namespace qm {
using namespace dialogs::grid;
namespace {

class GridSettingsDialog : public DialogPanelBase {
 public:
    GridSettingsDialog(HWND owner, GridSettings& grid, const std::function<void()>& show)
        : DialogPanelBase(owner, kDialog), m_grid(grid), m_before(grid), m_show(show) {
        RememberPlace(DialogPlace::kGrid);
    }
    bool IsAccepted() const { return m_isAccepted; }

 private:
    static constexpr int kGridsPerUnitText = 3309;
    static constexpr int kUnits[] = {kMmText, kCmText, kInchText};
    static constexpr double kSmallest = 0.1, kLargest = 999.9;

    bool OnInitDialog() override {
        for (const int unit : kUnits) ComboAddString(m_window, kUnit, LoadString(unit));
        const auto spacing = [this](int edit, double GridSettings::*value) {
            return NumberField{.edit = edit,
                               .smallest = kSmallest,
                               .largest = kLargest,
                               .decimals = 1,
                               .value = [this, value] { return m_grid.*value; },
                               .setValue = [this, value](double typed) { m_grid.*value = typed; }};
        };
        m_fields.Attach(m_window,
                        {spacing(kSpacingX, &GridSettings::spacingX),
                         spacing(kSpacingY, &GridSettings::spacingY)},
                        {.changed = [this](bool) { m_show(); }});
        return true;
    }

    void OnInitDone() override {
        const bool isDistance = m_grid.mode == GridSpacing::kDistance;
        SetItemCheck(m_window, kDistance, isDistance);
        SetItemCheck(m_window, kPerUnit, !isDistance);
        SetItemCheck(m_window, kShown, m_grid.isShown);
        ComboSelect(m_window, kUnit, static_cast<int>(m_grid.unit));
        std::string unit = LoadString(kUnits[static_cast<int>(m_grid.unit) - 1]);
        if (!isDistance) unit = FillText(LoadString(kGridsPerUnitText), {unit});
        SetItemTextIfChanged(m_window, kUnitX, unit);
        SetItemTextIfChanged(m_window, kUnitY, unit);
        ShowButtonColor(m_window, kColor, m_grid.color);
        m_fields.Show();
    }

    void Changed() {
        OnInitDone();
        m_show();
    }

    bool OnCommand(int control, int notification) override {
        if (m_fields.HandleCommand(control, notification)) return true;
        switch (control) {
            case IDOK:
                m_fields.Correct();
                m_isAccepted = true;
                return m_done = true;
            case IDCANCEL:
                m_grid = m_before;
                m_show();
                return m_done = true;
            case kDistance:
            case kPerUnit:
                m_grid.mode =
                    control == kDistance ? GridSpacing::kDistance : GridSpacing::kPointsPerUnit;
                break;
            case kShown:
                m_grid.isShown = IsItemChecked(m_window, kShown);
                break;
            case kUnit:
                if (notification != CBN_SELCHANGE) return true;
                m_grid.unit = static_cast<LayoutUnit>(ComboGetSelection(m_window, kUnit));
                break;
            case kColor:
                if (const auto color = PickColor(m_window, m_grid.color)) m_grid.color = *color;
                break;
            default:
                return false;
        }
        Changed();
        return true;
    }
    bool OnTimer(uintptr_t id) override { return m_fields.HandleTimer(id) != 0; }

    GridSettings& m_grid;
    const GridSettings m_before;
    const std::function<void()>& m_show;
    NumberFields m_fields;
    bool m_isAccepted = false;
};

}  // namespace

bool RunGridDialog(HWND owner, GridSettings& grid, const std::function<void()>& show) {
    GridSettingsDialog dialog(owner, grid, show);
    return dialog.Run() && dialog.IsAccepted();
}

void ChooseGrid(HWND owner, OpenLayout& open) {
    GridSettings grid = open.layout.grid;
    const GridSettings before = grid;
    // Also while it is being changed, the grid belongs to the page that is shown.
    const bool isAccepted = RunGridDialog(owner, grid, [&] {
        open.layout.grid = grid;
        open.changed();
    });
    open.layout.grid = before;
    if (isAccepted && grid != before) {
        open.Edit([&] { open.layout.grid = grid; });
    } else {
        open.changed();
    }
}

}  // namespace qm
