/*
 * Shows and changes the screen ruling, width and height of the current frame, with units that a
 * click switches. The dialog keeps no numbers itself: each field reads and writes the frame
 * through a `FrameNumber`. `ShowUnits` builds the fields and unit texts from the general settings,
 * once at the start and again after each change of a unit.
 */
#include "windows/frames/output_size_dialog.h"

#include <array>

#include "dialogs/output_size.h"
#include "engine/frames/frame_list.h"
#include "engine/session/frame_numbers.h"
#include "engine/settings/general_settings.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::output_size;
namespace {

class OutputSizeDialog : public ToolDialog {
 public:
    OutputSizeDialog(HWND owner, int item)
        : ToolDialog(owner, kDialog, DialogPlace::kOutputSize), m_item(item) {}

 private:
    // The position in each list is the value of its setting. The first two entries of both lists
    // belong together, so they must keep the same order.
    static constexpr std::array kLengthUnits{650, 651, 656, 657, 658};  // texts
    static constexpr std::array kRulingUnits{652, 653};

    void InitTool() override {
        // Replaces the remembered position, because this dialog belongs beside the item that
        // opened it.
        StoreDialogPosition(DialogPlace::kOutputSize, FindPlaceBeside(m_window, m_owner, m_item));
        ShowUnits();
    }

    // The number of decimals goes by the unit.
    void ShowUnits() {
        const auto field = [](int edit, FrameNumber number) {
            // The two functions run after `field` has returned, so they capture `number` by value.
            return NumberField{
                .edit = edit,
                .largest = 1e6,
                .decimals = GetFrameNumberDecimals(number, CurrentFrameNumbers()),
                .value =
                    [number] {
                        return GetFrameNumber(CurrentFrame(), number, CurrentFrameNumbers());
                    },
                .setValue =
                    [number](double value) {
                        SetFrameNumber(CurrentFrame(), number, value, CurrentFrameNumbers());
                    }};
        };
        // As the picture stands on the preview.
        const bool swaps = OrientationSwapsAxes();
        // On a preview turned sideways, a stored size of 30 by 20 shows 20 as width and 30 as
        // height. Edits go back to the right number by the same exchange.
        SetFields({field(kRuling, FrameNumber::kScreenRuling),
                   field(swaps ? kHeight : kWidth, FrameNumber::kOutputWidth),
                   field(swaps ? kWidth : kHeight, FrameNumber::kOutputHeight)});
        const GeneralSettings& settings = gGeneralSettings;
        // The remainder keeps a stored value beyond the list from reading outside it: 7 shows
        // entry 2.
        SetItemString(m_window, kLengthUnit,
                      kLengthUnits[settings.generalMeasureUnits % kLengthUnits.size()]);
        SetItemString(m_window, kRulingUnit,
                      kRulingUnits[settings.generalMeasureUnitsA % kRulingUnits.size()]);
    }

    bool OnToolCommand(int control, int) override {
        GeneralSettings& settings = WritableGeneralSettings();
        if (control == kRulingUnit) {
            settings.generalMeasureUnitsA = !settings.generalMeasureUnitsA;
        } else if (control == kLengthUnit) {
            // Steps through the five units and from 4 back to 0. Going from 0 to 1 takes the
            // ruling unit along; going from 1 to 2 leaves it alone.
            settings.generalMeasureUnits = (settings.generalMeasureUnits + 1) % kLengthUnits.size();
            // Inches and centimetres go together with lines for each of them.
            if (settings.generalMeasureUnits < kRulingUnits.size())
                settings.generalMeasureUnitsA = settings.generalMeasureUnits;
        } else {
            return false;
        }
        // The fields must be rebuilt before the controls are shown, since their decimals depend on
        // the unit.
        ShowUnits();
        ShowControls();
        TheSessionView().SettingsChanged();
        return true;
    }

    int m_item;
};

}  // namespace

bool RunOutputSizeDialog(HWND owner, int item) { return OutputSizeDialog(owner, item).RunTool(); }

}  // namespace qm
