// Measuring and drawing texts.
#include "platform/qt/device_context.h"

namespace qm {
namespace {

// Texts are measured also with a dc that has nothing to draw on.
std::shared_ptr<FontData> FontOfDC(HDC dc) {
    const DeviceContext* context = DeviceContexts().Find(dc);
    return context ? context->state.font.value : nullptr;
}

}  // namespace

// Left alignment is the fallback when neither centre nor right is asked for. DT_VCENTER without
// DT_SINGLELINE has no effect, so such a text starts at the top.
int QtTextFlags(unsigned format) {
    int flags = 0;
    if (format & DT_CENTER) flags |= Qt::AlignHCenter;
    if (format & DT_RIGHT) flags |= Qt::AlignRight;
    // Only single lines are placed vertically.
    if (format & DT_SINGLELINE) {
        flags |= Qt::TextSingleLine;
        if (format & DT_VCENTER) flags |= Qt::AlignVCenter;
        if (format & DT_BOTTOM) flags |= Qt::AlignBottom;
    }
    if (!(format & (DT_CENTER | DT_RIGHT))) flags |= Qt::AlignLeft;
    if (format & DT_WORDBREAK) flags |= Qt::TextWordWrap;
    if (format & DT_NOCLIP) flags |= Qt::TextDontClip;
    if (!(format & DT_NOPREFIX)) flags |= Qt::TextShowMnemonic;
    return flags;
}

// Returns the height that the text needs, even when nothing can be drawn, and 0 without a font. An
// ellipsis is put in before measuring, so the size is that of the shortened text.
int DrawText(HDC dc, std::string_view text, RECT* rect, unsigned format) {
    const auto font = FontOfDC(dc);
    if (!font) return 0;
    const QFontMetrics metrics(font->font);
    QString shown = ToQt(text);
    const QRect place = ToQRect(*rect);
    if (format & DT_END_ELLIPSIS) shown = metrics.elidedText(shown, Qt::ElideRight, place.width());
    if (format & DT_PATH_ELLIPSIS) {
        shown = metrics.elidedText(shown, Qt::ElideMiddle, place.width());
    }
    const int flags = QtTextFlags(format);
    // 1 << 20 stands for "no limit". Only wrapped text keeps its real width, since that decides
    // where its lines break; the height stays open so that `needed` covers all lines.
    const QRect room(place.topLeft(), format & DT_WORDBREAK ? QSize(place.width(), 1 << 20)
                                                            : QSize(1 << 20, 1 << 20));
    // Alignment is taken out because only the size matters here. In a room 1048576 wide, a centred
    // text would land about 524288 pixels to the right.
    const QRect needed = metrics.boundingRect(
        room, (flags & ~(Qt::AlignHorizontal_Mask | Qt::AlignVertical_Mask)) | Qt::AlignLeft,
        shown);
    // Only the right and bottom edges move: with left 10 and a needed width of 50, right becomes
    // 60. Nothing is drawn.
    if (format & DT_CALCRECT) {
        rect->right = rect->left + needed.width();
        rect->bottom = rect->top + needed.height();
        return needed.height();
    }
    Canvas canvas(dc);
    if (!canvas) return needed.height();
    QPainter& painter = canvas.Painter();
    painter.setFont(font->font);
    painter.setPen(QColor(ToRgb(canvas.State().textColor)));
    const QRect covered = painter.boundingRect(place, flags, shown);
    // With DT_NOCLIP the text may reach beyond `place`, so its own measured area counts instead.
    canvas.Touch(format & DT_NOCLIP ? covered : place);
    if (canvas.State().backMode == OPAQUE) {
        painter.fillRect(covered & place, Qt::white);
    }
    painter.drawText(place, flags, shown);
    return needed.height();
}

bool TextOut(HDC dc, int x, int y, std::string_view text) {
    Canvas canvas(dc);
    // An empty text counts as drawn if there is something to draw on.
    if (!canvas || text.empty()) return static_cast<bool>(canvas);
    const DCState& state = canvas.State();
    QPainter& painter = canvas.Painter();
    const QFont& font = state.font.value->font;
    const QFontMetrics metrics(font);
    const QString shown = ToQt(text);
    const int width = metrics.horizontalAdvance(shown);
    painter.save();
    painter.setFont(font);
    painter.setPen(QColor(ToRgb(state.textColor)));
    if (const int turn = state.font.value->log.lfEscapement) {
        // Turned about the given point; any pixel around it may change.
        const int reach = width + metrics.height();
        canvas.Touch(QRect(x - reach, y - reach, 2 * reach, 2 * reach));
        painter.translate(x, y);
        // The escapement counts tenths of a degree counter-clockwise, Qt whole degrees clockwise:
        // 900 becomes -90, a text that runs upwards.
        painter.rotate(-turn / 10.0);
        painter.drawText(0, metrics.ascent(), shown);
    } else {
        const QRect covered(x, y, width, metrics.height());
        // Slanted letters can stick out past their advance width, so the touched area is one line
        // height wider on either side than the filled one.
        canvas.Touch(covered.adjusted(-metrics.height(), 0, metrics.height(), 0));
        if (state.backMode == OPAQUE) painter.fillRect(covered, Qt::white);
        // Qt places a text by its baseline, but `y` is the top of the line, hence the ascent.
        painter.drawText(x, y + metrics.ascent(), shown);
    }
    painter.restore();
    return true;
}

SIZE GetTextExtent(HDC dc, std::string_view text) {
    const auto font = FontOfDC(dc);
    if (!font) return {};
    const QFontMetrics metrics(font->font);
    // Rounded down, a text would lose its last letter in a place of this width.
    return {qCeil(QFontMetricsF(font->font).horizontalAdvance(ToQt(text))), metrics.height()};
}

// Leaves `result` untouched when it returns false.
bool GetTextMetrics(HDC dc, TEXTMETRIC* result) {
    const auto font = FontOfDC(dc);
    if (!font) return false;
    const QFontMetrics metrics(font->font);
    *result = {metrics.height(), metrics.ascent(), metrics.descent(), metrics.averageCharWidth()};
    return true;
}

// `path` puts the ellipsis in the middle, which keeps the start and the file name at the end.
// Without a font the text comes back whole, however wide it is.
std::string FitText(HDC dc, std::string_view text, int width, bool path) {
    const auto font = FontOfDC(dc);
    if (!font) return std::string(text);
    return FromQt(QFontMetrics(font->font)
                      .elidedText(ToQt(text), path ? Qt::ElideMiddle : Qt::ElideRight, width));
}

}  // namespace qm
