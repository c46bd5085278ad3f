// The page "Expansion" of the dialog for negatives: between which lights the film holds the
// picture, in each colour, as marks on a histogram and as the colours of the darkest and the
// brightest place.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "dialogs/expansion_page.h"
#include "engine/preview/film_base.h"
#include "engine/tone/auto_levels.h"
#include "windows/film/negative_pages.h"
#include "windows/kit/controls/drawn_color_control.h"
#include "windows/kit/controls/histogram.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/presets/preset_box.h"

namespace qm {

class ExpansionPage : public DialogPanelBase {
 public:
    ExpansionPage(HWND owner, const NegativeDialogLinks& links)
        : DialogPanelBase(owner, dialogs::expansion_page::kDialog), m_links(links) {}
    ~ExpansionPage() override { Close(); }

    void Refresh();
    // Measures the film anew.
    void AutoExpansion();

 private:
    // Low and high light of master, red, green and blue, as parts of the range.
    using Values = std::array<double, 8>;

    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    void OnPaint() override { DrawMarks(); }  // the histogram has the room that others leave
    bool OnMouse(const MouseInput& mouse) override;
    bool OnSetCursor(HWND control) override;

    Values Present() const;
    void SetValues(const Values& values);
    void Change(const Values& values, float tolerance = gFilmTolerance);
    void ApplyExpansionValues();
    void MeasureHistogram();
    void DrawMarks();
    const HistogramMark* MarkUnderMouse() const;
    void DragMark(const HistogramMark& mark);
    void DragColor(size_t control, int item);
    void ShowColors();
    void AttachSets();
    size_t BrightControl() const;

    const NegativeDialogLinks& m_links;
    std::array<DrawnColorControl, 2> m_colors;
    std::optional<LevelHistograms> m_counts;
    std::vector<HistogramMark> m_marks;
    PresetBox m_sets;
    bool m_setsAreDeep = false;
};

}  // namespace qm
