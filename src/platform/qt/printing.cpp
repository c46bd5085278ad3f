// Printers: their settings, and the pages printed on them.
#include <QtPrintSupport>

#include "platform/qt/device_context.h"
#include "platform/services.h"

namespace qm {

struct Printer::State {
    QPrinter printer{QPrinter::HighResolution};
    std::optional<QPainter> painter;
    bool isFirstPage = true;
    bool failed = false;

    int Dots() const { return printer.resolution(); }
    QRect Printable() const { return printer.pageLayout().paintRectPixels(Dots()); }
};

namespace {

constexpr int kSettingsVersion = 1;

}  // namespace

Printer::Printer(std::string_view name) {
    if (!StartWindows()) return;
    m_state = std::make_unique<State>();
    const QString wanted = name.empty() ? QPrinterInfo::defaultPrinterName() : ToQt(name);
    if (!wanted.isEmpty()) m_state->printer.setPrinterName(wanted);
}

Printer::~Printer() {
    if (m_state && m_state->painter) AbortDoc();
}
Printer::Printer(Printer&&) noexcept = default;
Printer& Printer::operator=(Printer&&) noexcept = default;

std::vector<std::string> Printer::Names() {
    std::vector<std::string> names;
    if (!StartWindows()) return names;
    for (const QString& name : QPrinterInfo::availablePrinterNames()) names.push_back(FromQt(name));
    return names;
}

std::string Printer::DefaultName() {
    return StartWindows() ? FromQt(QPrinterInfo::defaultPrinterName()) : std::string();
}

bool Printer::IsValid() const {
    if (!m_state) return false;
    return m_state->printer.outputFormat() == QPrinter::PdfFormat
               ? !m_state->printer.outputFileName().isEmpty()
               : m_state->printer.isValid();
}

std::string Printer::Name() const {
    return m_state ? FromQt(m_state->printer.printerName()) : std::string();
}

void Printer::PrintToPdf(std::string_view path) {
    if (!m_state) return;
    m_state->printer.setOutputFormat(QPrinter::PdfFormat);
    m_state->printer.setOutputFileName(ToQt(path));
}

bool Printer::ShowPrintDialog(HWND owner) {
    if (!m_state || Test().active) return m_state != nullptr;
    QPrintDialog dialog(&m_state->printer, WidgetOf(GetTopWindow(owner)));
    return RunQtDialog(dialog, owner);
}

bool Printer::ShowPageSetup(HWND owner) {
    if (!m_state || Test().active) return m_state != nullptr;
    QPageSetupDialog dialog(&m_state->printer, WidgetOf(GetTopWindow(owner)));
    return RunQtDialog(dialog, owner);
}

int Printer::Copies() const { return m_state ? m_state->printer.copyCount() : 0; }
void Printer::SetCopies(int copies) {
    if (m_state) m_state->printer.setCopyCount(std::max(1, copies));
}
int Printer::Resolution() const { return m_state ? m_state->Dots() : 0; }
void Printer::SetResolution(int dotsPerInch) {
    if (m_state && dotsPerInch > 0) m_state->printer.setResolution(dotsPerInch);
}
bool Printer::IsLandscape() const {
    return m_state && m_state->printer.pageLayout().orientation() == QPageLayout::Landscape;
}
void Printer::SetLandscape(bool landscape) {
    if (!m_state) return;
    m_state->printer.setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
}

SIZE Printer::PaperSize() const {
    if (!m_state) return {};
    const QSizeF size = m_state->printer.pageLayout().fullRect(QPageLayout::Millimeter).size();
    return {qRound(size.width() * 10), qRound(size.height() * 10)};
}

void Printer::SetPaperSize(SIZE size) {
    if (!m_state || size.cx <= 0 || size.cy <= 0) return;
    // Papers are named upright.
    const bool landscape = size.cx > size.cy;
    const QSizeF upright(std::min(size.cx, size.cy) / 10.0, std::max(size.cx, size.cy) / 10.0);
    m_state->printer.setPageSize(QPageSize(upright, QPageSize::Millimeter));
    SetLandscape(landscape);
}

RECT Printer::PaperRect() const {
    if (!m_state) return {};
    const QRect paper = m_state->printer.pageLayout().fullRectPixels(m_state->Dots());
    return ToRect(paper.translated(-m_state->Printable().topLeft()));
}

SIZE Printer::PrintableSize() const {
    if (!m_state) return {};
    const QSize size = m_state->Printable().size();
    return {size.width(), size.height()};
}

std::vector<uint8_t> Printer::SaveSettings() const {
    QByteArray bytes;
    if (!m_state) return {};
    const QPrinter& printer = m_state->printer;
    const QPageLayout layout = printer.pageLayout();
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    stream << qint32(kSettingsVersion) << printer.printerName()
           << layout.pageSize().size(QPageSize::Point) << qint32(layout.orientation())
           << layout.margins(QPageLayout::Point) << qint32(printer.copyCount())
           << qint32(printer.resolution()) << qint32(printer.colorMode())
           << qint32(printer.duplex());
    return {bytes.begin(), bytes.end()};
}

bool Printer::LoadSettings(std::span<const uint8_t> settings) {
    if (!m_state) return false;
    const QByteArray bytes(reinterpret_cast<const char*>(settings.data()),
                           static_cast<qsizetype>(settings.size()));
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_6_0);
    qint32 version = 0, orientation = 0, copies = 0, resolution = 0, color = 0, duplex = 0;
    QString name;
    QSizeF paper;
    QMarginsF margins;
    stream >> version;
    if (version != kSettingsVersion) return false;
    stream >> name >> paper >> orientation >> margins >> copies >> resolution >> color >> duplex;
    if (stream.status() != QDataStream::Ok || name != m_state->printer.printerName() ||
        paper.isEmpty() || copies < 1 || resolution < 1) {
        return false;
    }
    QPrinter& printer = m_state->printer;
    printer.setPageLayout(QPageLayout(
        QPageSize(paper, QPageSize::Point, {}, QPageSize::FuzzyMatch),
        orientation == QPageLayout::Landscape ? QPageLayout::Landscape : QPageLayout::Portrait,
        margins, QPageLayout::Point));
    printer.setCopyCount(copies);
    printer.setResolution(resolution);
    printer.setColorMode(color == QPrinter::GrayScale ? QPrinter::GrayScale : QPrinter::Color);
    if (duplex >= QPrinter::DuplexNone && duplex <= QPrinter::DuplexShortSide) {
        printer.setDuplex(static_cast<QPrinter::DuplexMode>(duplex));
    }
    return true;
}

bool Printer::StartDoc(std::string_view title) {
    if (!m_state || m_state->painter) return false;
    m_state->printer.setDocName(ToQt(title));
    m_state->painter.emplace();
    m_state->isFirstPage = true;
    m_state->failed = !m_state->painter->begin(&m_state->printer);
    if (m_state->failed) m_state->painter.reset();
    return !m_state->failed;
}

bool Printer::StartPage() {
    if (!m_state || !m_state->painter) return false;
    if (!std::exchange(m_state->isFirstPage, false) && !m_state->printer.newPage()) {
        m_state->failed = true;
    }
    return !m_state->failed;
}

bool Printer::DrawRows(const RECT& target, const BITMAPINFOHEADER& header, const void* rows) {
    const QImage image = ImageOfPacked(&header, rows);
    if (!m_state || !m_state->painter || image.isNull()) return false;
    m_state->painter->drawImage(ToQRect(target), image);
    return true;
}

bool Printer::DrawText(const RECT& target, std::string_view text, const LOGFONT& font,
                       COLORREF color, unsigned format) {
    if (!m_state || !m_state->painter) return false;
    const HFONT handle = CreateFontIndirect(font);
    m_state->painter->setFont(FontOf(handle, 1));
    DeleteObject(handle);
    m_state->painter->setPen(QColor(ToRgb(color)));
    m_state->painter->drawText(ToQRect(target), QtTextFlags(format), ToQt(text));
    return true;
}

bool Printer::DrawRichText(const RECT& target, const RichText& text, double degrees, POINT centre) {
    if (!m_state || !m_state->painter) return false;
    QPainter& painter = *m_state->painter;
    painter.save();
    painter.translate(centre.x, centre.y);
    painter.rotate(degrees);
    painter.translate(-centre.x, -centre.y);
    PaintRichText(painter, ToQRect(target), text, Resolution() / 72.0);
    painter.restore();
    return true;
}

bool Printer::DrawLine(POINT from, POINT to, int width, COLORREF color) {
    if (!m_state || !m_state->painter) return false;
    m_state->painter->setPen(QPen(QColor(ToRgb(color)), width, Qt::SolidLine, Qt::FlatCap));
    m_state->painter->drawLine(from.x, from.y, to.x, to.y);
    return true;
}

bool Printer::FillRect(const RECT& rect, COLORREF color) {
    if (!m_state || !m_state->painter) return false;
    m_state->painter->fillRect(ToQRect(rect), QColor(ToRgb(color)));
    return true;
}

bool Printer::EndPage() { return m_state && m_state->painter && !m_state->failed; }

bool Printer::EndDoc() {
    if (!m_state || !m_state->painter) return false;
    const bool ended = m_state->painter->end();
    m_state->painter.reset();
    return ended && !m_state->failed && m_state->printer.printerState() != QPrinter::Error;
}

void Printer::AbortDoc() {
    if (!m_state || !m_state->painter) return;
    m_state->printer.abort();
    m_state->painter->end();
    m_state->painter.reset();
    // No half document stays behind.
    if (m_state->printer.outputFormat() == QPrinter::PdfFormat) {
        QFile::remove(m_state->printer.outputFileName());
    }
}

}  // namespace qm
