// The densitometer: the colour under the mouse before and after the corrections, an enlarged view
// of its surroundings or a small picture of the current frame, and the buttons that mirror and turn
// that frame. The page lies in the control palette or in a window of its own.
#pragma once

#include <optional>

#include "dialogs/densitometer_page.h"
#include "engine/session/densitometer.h"
#include "windows/main/palette/palette_page.h"

namespace qm {

class DensitometerPage : public PalettePanel {
 public:
    explicit DensitometerPage(HWND owner)
        : PalettePanel(owner, dialogs::densitometer_page::kDialog) {}
    void Refresh() override;
    // Measures under the mouse when it has moved or `hasNewColors`.
    void Measure(bool hasNewColors = true);
    void MeasureAt(POINT shown) {
        m_point = shown;
        Measure();
    }
    // The colour models. False when the mouse isn't over the readings.
    bool ShowModelMenu();

 private:
    void OnInitDone() override;
    bool OnCommand(int control, int notification) override;
    void OnShown() override { Refresh(); }
    std::optional<COLORREF> TextColor(int text) override;

    void LayoutReadouts();
    void ShowInkPreview();
    bool ToggleChannel(int label, bool showsAll);
    void ShowReadings();
    void DrawView();
    void DrawLoupe();
    void ChooseModel(ColorModel model);
    void TurnFrame(int control);

    std::optional<POINT> m_point;  // of the preview that was measured last
    ByteColor m_before{};
    ByteColor m_after{};
};

}  // namespace qm
