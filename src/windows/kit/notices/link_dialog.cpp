#include "windows/kit/notices/link_dialog.h"

#include "dialogs/links.h"
#include "engine/base/geometry/rects.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/hyperlink.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::links;
namespace {

constexpr int kLabels[] = {kFirstLabel, kSecondLabel}, kLinks[] = {kFirstLink, kSecondLink};

class LinkDialog : public DialogPanelBase {
 public:
    LinkDialog(HWND owner, int titleId, const LabelledLink& first, const LabelledLink& second)
        : DialogPanelBase(owner, kDialog), m_titleId(titleId), m_links{first, second} {}

 private:
    bool OnInitDialog() override {
        SetItemString(m_window, kTitle, m_titleId);
        for (int i = 0; i < 2; ++i) {
            if (m_links[i].labelId != 0) SetItemString(m_window, kLabels[i], m_links[i].labelId);
            m_hyperlinks[i].Attach(m_window, kLinks[i], m_links[i].address);
        }
        PlaceItems();
        return true;
    }
    void PlaceWindow() override { CenterWindowOnWindow(m_window, m_owner); }

    // Long labels have several lines; a missing link takes no room.
    void PlaceItems() {
        LayoutTable places{kTitle, kLabels[0], kLinks[0], kLabels[1], kLinks[1], IDOK};
        ResizeWindow(m_window, UnitsToPixels(m_window, 1000), UnitsToPixels(m_window, 1000));
        places.CollectControlRects(m_window);
        const int gap = UnitsToPixels(m_window, 8);
        const int left = places.GetRect(kTitle).left;
        const int width = UnitsToPixels(m_window, 440);
        int top = left;
        const auto place = [&](int item, int height) {
            if (height == 0) return places.MarkHidden(item);
            places.SetRect(item, {left, top, left + width, top + height});
            top += height + gap;
        };
        const auto placeText = [&](int item) {
            const std::string text = GetItemText(m_window, item);
            place(item, text.empty() ? 0 : MeasureItemText(m_window, item, text, width).cy);
        };
        placeText(kTitle);
        for (int i = 0; i < 2; ++i) {
            placeText(kLabels[i]);
            const int height = GetRectHeight(places.GetRect(kLinks[i]));
            place(kLinks[i], m_links[i].address.empty() ? 0 : height);
        }
        const RECT ok = places.GetRect(IDOK);
        places.SetRect(IDOK, {left + width - GetRectWidth(ok), top + gap, left + width,
                              top + gap + GetRectHeight(ok)});
        places.Apply(m_window);
        FitWindowToChildren(m_window, left);
    }

    bool OnCommand(int control, int) override {
        m_done = m_hyperlinks[0].HandleCommand(control) || m_hyperlinks[1].HandleCommand(control) ||
                 control == IDOK || control == IDCANCEL;
        return true;
    }
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        return m_hyperlinks[0].Draw(item) || m_hyperlinks[1].Draw(item);
    }

    const int m_titleId;
    const LabelledLink m_links[2];
    HyperlinkStatic m_hyperlinks[2];
};

}  // namespace

void RunLinkDialog(HWND owner, int titleId, const LabelledLink& first, const LabelledLink& second) {
    LinkDialog(owner, titleId, first, second).Run();
}

}  // namespace qm
