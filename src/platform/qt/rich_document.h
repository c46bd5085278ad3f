// Formatted texts as documents of Qt, for drawing them and for editing them.
#pragma once

#include "platform/qt/layer.h"
#include "platform/rich_text.h"

namespace qm {

// Documents are laid out in twentieths of a point with unhinted letters: rounding at the size of
// the screen would break the lines elsewhere than on paper.
constexpr double kRichUnitsPerPoint = 20;

QTextCharFormat ToQtFormat(const RichFormat& format);
RichFormat FromQtFormat(const QTextCharFormat& format);
Qt::Alignment ToQtAlignment(RichAlign align);
RichAlign FromQtAlignment(Qt::Alignment alignment);

void FillRichDocument(QTextDocument& document, const RichText& text);
RichText ReadRichDocument(const QTextDocument& document);

}  // namespace qm
