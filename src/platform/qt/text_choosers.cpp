// The desktop's dialogs for the font and the colour of a text.
#include "platform/qt/rich_document.h"

namespace qm {

// Gives nullopt after a cancel, and at once in a test or when windows can't start. `changed` may
// have run before a cancel, so nullopt doesn't mean that nothing was previewed.
std::optional<RichFormat> ChooseTextFont(HWND owner, const RichFormat& initial,
                                         const std::function<void(const RichFormat&)>& changed) {
    if (Test().active || !StartWindows()) return std::nullopt;
    // Starts from `initial`, so whatever a QFont can't express in a RichFormat is carried over
    // unchanged.
    const auto formatOf = [&initial](const QFont& font) {
        RichFormat format = initial;
        format.face = FromQt(font.family());
        // Qt reports -1 for a font whose size was set in pixels; the initial size then stays.
        if (font.pointSizeF() > 0) format.points = font.pointSizeF();
        // Medium is 500, so a half-bold font of 600 counts as bold and a medium one doesn't.
        format.bold = font.weight() > QFont::Medium;
        format.italic = font.italic();
        format.underline = font.underline();
        return format;
    };
    QFont font(ToQt(initial.face));
    font.setPointSizeF(initial.points);
    font.setBold(initial.bold);
    font.setItalic(initial.italic);
    font.setUnderline(initial.underline);
    QFontDialog dialog(font, WidgetOf(GetTopWindow(owner)));
    // The dialog emits this while it is still open, so `changed` runs inside RunQtDialog, before
    // the final answer.
    QObject::connect(&dialog, &QFontDialog::currentFontChanged,
                     [&](const QFont& chosen) { changed(formatOf(chosen)); });
    if (!RunQtDialog(dialog, owner)) return std::nullopt;
    return formatOf(dialog.selectedFont());
}

std::optional<COLORREF> ChooseTextColor(HWND owner, COLORREF initial,
                                        const std::function<void(COLORREF)>& changed) {
    if (Test().active || !StartWindows()) return std::nullopt;
    QColorDialog dialog(QColor(ToRgb(initial)), WidgetOf(GetTopWindow(owner)));
    QObject::connect(&dialog, &QColorDialog::currentColorChanged,
                     [&](const QColor& color) { changed(FromRgb(color.rgb())); });
    if (!RunQtDialog(dialog, owner)) return std::nullopt;
    return FromRgb(dialog.selectedColor().rgb());
}

}  // namespace qm
