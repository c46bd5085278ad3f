#include "windows/kit/notices/alert_places.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

// In units of templates.
constexpr int kMargin = 14;
constexpr int kGap = 8;
constexpr int kTextGap = 12;
constexpr int kPictureGap = 14;
constexpr int kBoxWidth = 32;
constexpr int kRoom = 2000;

class AlertLayout {
 public:
    AlertLayout(HWND dialog, const AlertItems& items) : m_dialog(dialog), m_items(items) {}

    void Place() {
        // With room enough the layout of the template gives all buttons their own size.
        ResizeWindow(m_dialog, Pixels(kRoom), Pixels(kRoom));
        const int left = Pixels(kMargin);
        int textLeft = left;
        int bottom = left;
        if (const SIZE picture = PictureSize(); picture.cx > 0) {
            Move(m_items.picture, left, left, picture);
            textLeft += picture.cx + Pixels(kPictureGap);
            bottom += picture.cy;
        } else {
            Hide(m_items.picture);
        }

        int right = textLeft + Pixels(m_items.smallestWidth);
        int top = left;
        for (int text : m_items.texts) {
            const SIZE size = TextSize(text);
            if (size.cx == 0) {
                Hide(text);
                continue;
            }
            if (top > left) top += Pixels(kTextGap);
            Move(text, textLeft, top, size);
            top += size.cy;
            right = std::max(right, textLeft + size.cx);
        }
        // A short text stands beside the middle of the picture.
        if (top < bottom && m_items.texts.size() > 0) CenterTexts(bottom - top);
        bottom = std::max(bottom, top);

        if (HasText(m_items.checkBox)) {
            const SIZE size = CheckBoxSize();
            Move(m_items.checkBox, textLeft, bottom + Pixels(kTextGap), size);
            bottom += Pixels(kTextGap) + size.cy;
            right = std::max(right, textLeft + size.cx);
        } else {
            Hide(m_items.checkBox);
        }
        PlaceButtons(textLeft, right, bottom + Pixels(kMargin));
    }

 private:
    int Pixels(int units) const { return UnitsToPixels(m_dialog, units); }
    bool HasText(int item) const { return !GetDlgItemText(m_dialog, item).empty(); }

    SIZE PictureSize() const {
        const HWND picture = GetDlgItem(m_dialog, m_items.picture);
        return GetBitmapSize(HBITMAP::FromParam(SendMessage(picture, STM_GETIMAGE)));
    }

    // Names without blanks may be wider than the screen, and the buttons would lie outside.
    std::string BreakLongWords(int item, const std::string& text) const {
        constexpr std::string_view kMayBreak = "\u200B";
        const int width = Pixels(m_items.largestWidth);
        std::string result;
        for (size_t start = 0; start < text.size();) {
            const size_t end = std::min(text.find_first_of(" \n", start), text.size() - 1) + 1;
            const std::string word = text.substr(start, end - start);
            const bool isLong = MeasureItemText(m_dialog, item, word, width).cx > width;
            for (const char c : word) {
                if (isLong && (c & 0xC0) != 0x80) result += kMayBreak;
                result += c;
            }
            start = end;
        }
        return result;
    }

    SIZE TextSize(int item) const {
        const std::string text = BreakLongWords(item, GetDlgItemText(m_dialog, item));
        if (text.empty()) return {};
        SetItemText(m_dialog, item, text);
        const SIZE size = MeasureItemText(m_dialog, item, text, Pixels(m_items.largestWidth));
        // Slanted letters may reach beyond their width.
        return {size.cx + Pixels(2), size.cy};
    }

    SIZE ButtonSize(int item) const {
        RECT rect;
        GetItemClientRect(m_dialog, item, &rect);
        return {rect.right, rect.bottom};
    }

    SIZE CheckBoxSize() const {
        const SIZE text = MeasureItemText(m_dialog, m_items.checkBox,
                                          GetDlgItemText(m_dialog, m_items.checkBox), 1 << 20);
        return {text.cx + Pixels(kBoxWidth), ButtonSize(m_items.checkBox).cy};
    }

    void Move(int item, int left, int top, SIZE size) {
        MoveWindow(GetDlgItem(m_dialog, item), left, top, size.cx, size.cy);
    }
    void Hide(int item) { HideItemOffscreen(GetDlgItem(m_dialog, item)); }

    void CenterTexts(int room) {
        for (int text : m_items.texts) {
            RECT rect;
            if (!HasText(text) || !GetItemRect(m_dialog, text, &rect)) continue;
            Move(text, rect.left, rect.top + room / 2, {GetRectWidth(rect), GetRectHeight(rect)});
        }
    }

    void PlaceButtons(int textLeft, int right, int top) {
        int needed = 0, height = 0;
        for (int button : m_items.buttons) {
            if (!HasText(button)) {
                Hide(button);
                continue;
            }
            const SIZE size = ButtonSize(button);
            needed += size.cx + Pixels(kGap);
            height = std::max(height, size.cy);
        }
        right = std::max(right, textLeft + needed);
        int end = right;
        for (auto button = m_items.buttons.rbegin(); button != m_items.buttons.rend(); ++button) {
            if (!HasText(*button)) continue;
            const int width = ButtonSize(*button).cx;
            Move(*button, end - width, top, {width, height});
            end -= width + Pixels(kGap);
        }
        if (needed > 0) top += height + Pixels(kMargin);
        ResizeWindow(m_dialog, right + Pixels(kMargin), top);
    }

    HWND m_dialog;
    const AlertItems& m_items;
};

}  // namespace

void PlaceAlertItems(HWND dialog, const AlertItems& items) { AlertLayout(dialog, items).Place(); }

}  // namespace qm
