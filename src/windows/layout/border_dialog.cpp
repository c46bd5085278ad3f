#include "windows/layout/border_dialog.h"

#include <algorithm>

#include "dialogs/borders.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/controls/pick_color.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {
using namespace dialogs::borders;
namespace {

using Borders = decltype(LayoutFrame::borders);

// The colour of a border has 16 bits for each component.
COLORREF ColorOf(const ImageFrame& border) {
    return RGB(border.red >> 8, border.green >> 8, border.blue >> 8);
}
void SetColor(ImageFrame& border, COLORREF color) {
    border.red = static_cast<uint16_t>(GetRValue(color) << 8);
    border.green = static_cast<uint16_t>(GetGValue(color) << 8);
    border.blue = static_cast<uint16_t>(GetBValue(color) << 8);
}

class BorderDialog : public DialogPanelBase {
 public:
    BorderDialog(HWND owner, OpenLayout& open)
        : DialogPanelBase(owner, kDialog), m_open(open), m_before(open.layout) {
        RememberPlace(DialogPlace::kBorders);
        for (LayoutFrame& frame : m_open.layout.frames) {
            if (frame.isSelected && frame.page == m_open.layout.currentPage)
                m_frames.push_back(frame.layerNumber);
            frame.isSelected = false;  // its marks would cover the borders
        }
    }

 private:
    static constexpr int kLargestSize = 100;  // tenths of a millimetre

    bool OnInitDialog() override {
        // No border lies farther out than the paper is large.
        const double reach = 10 * std::max(m_open.paper.width, m_open.paper.height);
        m_fields.Attach(
            m_window,
            {{.edit = kSize,
              .slider = kSizeSlider,
              .largest = kLargestSize,
              .value = [this] { return Shown().size; },
              .setValue =
                  [this](double value) {
                      Change([&](ImageFrame& border) { border.size = static_cast<int>(value); });
                  }},
             {.edit = kDistance,
              .slider = kDistanceSlider,
              .smallest = -reach,
              .largest = reach,
              .value = [this] { return Shown().distance; },
              .setValue =
                  [this](double value) {
                      Change(
                          [&](ImageFrame& border) { border.distance = static_cast<int>(value); });
                  },
              .sliderScale = {{0, 100}, {-50, 50}}}},
            {.changed = [this](bool) { m_open.changed(); }});
        m_open.changed();
        return true;
    }

    void OnInitDone() override {
        const ImageFrame border = Shown();
        SetItemCheck(m_window, kUsed, border.on);
        SetItemIntIfChanged(m_window, kNumber, static_cast<int>(m_index) + 1);
        ShowButtonColor(m_window, kColor, ColorOf(border));
        EnableItem(m_window, kPrevious, m_index > 0);
        EnableItem(m_window, kNext, m_index + 1 < Borders().size());
        m_fields.Show();
    }

    // What all the frames have; what they don't agree on begins anew when it is changed.
    ImageFrame Shown() const {
        const auto borderOf = [this](uint32_t frame) {
            return m_open.layout.FindFrame(frame)->borders[m_index];
        };
        if (m_frames.empty()) return kResetBorder;
        const ImageFrame first = borderOf(m_frames.front());
        const bool isSame =
            std::ranges::all_of(m_frames, [&](uint32_t frame) { return borderOf(frame) == first; });
        return isSame ? first : kResetBorder;
    }

    template <class Edit>
    void Change(const Edit& edit) {
        ImageFrame border = Shown();
        edit(border);
        for (const uint32_t frame : m_frames)
            m_open.layout.FindFrame(frame)->borders[m_index] = border;
    }

    bool OnCommand(int control, int notification) override {
        if (m_fields.HandleCommand(control, notification)) return true;
        switch (control) {
            case IDOK:
                m_fields.Correct();
                Accept();
                return m_done = true;
            case IDCANCEL:
                m_open.layout = m_before;
                m_open.changed();
                return m_done = true;
            case kUsed:
                Change([&](ImageFrame& border) { border.on = IsItemChecked(m_window, kUsed); });
                break;
            case kColor:
                if (const auto color = PickColor(m_window, ColorOf(Shown())))
                    Change([&](ImageFrame& border) { SetColor(border, *color); });
                break;
            case kPrevious:
            case kNext:
                m_fields.Correct();
                m_index += control == kNext ? 1 : -1;
                break;
            default:
                return false;
        }
        OnInitDone();
        m_open.changed();
        return true;
    }
    bool OnScroll(int control, int code) override { return m_fields.HandleScroll(control, code); }
    bool OnTimer(uintptr_t id) override { return m_fields.HandleTimer(id) != 0; }

    void Accept() {
        PageLayout edited = m_open.layout;
        for (const uint32_t frame : m_frames) edited.FindFrame(frame)->isSelected = true;
        m_open.layout = m_before;
        if (edited == m_before) return m_open.changed();
        m_open.Edit([&] { m_open.layout = std::move(edited); });
    }

    OpenLayout& m_open;
    const PageLayout m_before;
    std::vector<uint32_t> m_frames;
    size_t m_index = 0;
    NumberFields m_fields;
};

}  // namespace

void RunBorderDialog(HWND owner, OpenLayout& open) { BorderDialog(owner, open).Run(); }

}  // namespace qm
