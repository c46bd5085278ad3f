// Printers and their settings, and the way of a document to the printer.
#include "platform/qt/printing.h"

#include <cups/cups.h>

#include <filesystem>

namespace qm {
namespace {

constexpr int kSettingsVersion = 2;
constexpr int kDotsPerInch = 1200;  // of places on a page; pictures keep their own resolution

// Where the print dialog leaves what CUPS alone understands: names and values in turn. Qt has no
// public name for it.
constexpr auto kCupsOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);

QStringList OptionsOf(QPrinter& printer) {
    return printer.printEngine()->property(kCupsOptions).toStringList();
}

// What was chosen for one document isn't remembered for the next one.
QStringList LastingOptionsOf(QPrinter& printer) {
    static const QStringList kOfOneDocument = {"page-ranges", "page-set", "job-hold-until"};
    const QStringList all = OptionsOf(printer);
    QStringList lasting;
    for (qsizetype i = 0; i + 1 < all.size(); i += 2) {
        if (!kOfOneDocument.contains(all[i])) lasting << all[i] << all[i + 1];
    }
    return lasting;
}

PaperMargins ToMargins(const QMarginsF& margins) {
    return {margins.left(), margins.top(), margins.right(), margins.bottom()};
}

QMarginsF LeastMarginsOf(const QPrinter& printer) {
    QPageLayout layout = printer.pageLayout();
    layout.setUnits(QPageLayout::Millimeter);
    return layout.minimumMargins();
}

bool HasPrinter(const QString& name) {
    return QPrinterInfo::availablePrinterNames().contains(name);
}

// Gives a complete document to the queue, with the options of the print dialog.
bool SendToQueue(QPrinter& printer, const QString& path, const QString& title, std::string& error) {
    const QPageLayout layout = printer.pageLayout();
    const bool isLandscape = layout.orientation() == QPageLayout::Landscape;
    cups_option_t* options = nullptr;
    int count = 0;
    const auto add = [&](const char* name, const QString& value) {
        count = cupsAddOption(name, value.toUtf8().constData(), count, &options);
    };
    add("media", layout.pageSize().key());
    if (printer.copyCount() > 1) {
        add("copies", QString::number(printer.copyCount()));
        if (printer.collateCopies()) add("Collate", "True");
    }
    const QPrinter::DuplexMode duplex = printer.duplex();
    const bool turnsLongEdge =
        duplex == QPrinter::DuplexLongSide || (duplex == QPrinter::DuplexAuto && !isLandscape);
    add("sides", duplex == QPrinter::DuplexNone ? "one-sided"
                 : turnsLongEdge                ? "two-sided-long-edge"
                                                : "two-sided-short-edge");
    if (printer.colorMode() == QPrinter::GrayScale) add("print-color-mode", "monochrome");
    // The pages have the size of the paper already.
    add("print-scaling", "none");
    const QStringList chosen = OptionsOf(printer);
    for (qsizetype i = 0; i + 1 < chosen.size(); i += 2) add(chosen[i].toUtf8(), chosen[i + 1]);

    // Several settings of one printer are called "name/settings".
    const QByteArray queue = printer.printerName().section('/', 0, 0).toUtf8();
    const int job = cupsPrintFile(queue, path.toUtf8(), title.toUtf8(), count, options);
    if (job == 0) error = cupsLastErrorString();
    cupsFreeOptions(count, options);
    return job != 0;
}

// Qt doesn't tell when the disk was full. A whole file ends with the place of its table.
bool IsWholePdf(const QString& path) {
    constexpr QByteArrayView kPlaceMark = "startxref\n";
    constexpr qint64 kLongestEnd = 64;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    file.seek(std::max<qint64>(0, file.size() - kLongestEnd));
    const QByteArray end = file.readAll();
    const qsizetype mark = end.lastIndexOf(kPlaceMark);
    if (mark < 0 || !end.trimmed().endsWith("%%EOF")) return false;
    const qint64 table = end.mid(mark + kPlaceMark.size()).split('\n').first().toLongLong();
    return table > 0 && file.seek(table) && file.read(4) == "xref";
}

}  // namespace

Printer::Printer(std::string_view name) {
    if (!StartWindows()) return;
    m_state = std::make_unique<State>();
    const QString wanted = name.empty() ? QPrinterInfo::defaultPrinterName() : ToQt(name);
    if (!wanted.isEmpty()) m_state->printer.setPrinterName(wanted);
    m_state->printer.setPageMargins(LeastMarginsOf(m_state->printer), QPageLayout::Millimeter);
}

Printer::~Printer() { AbortDoc(); }
Printer::Printer(Printer&&) noexcept = default;
Printer& Printer::operator=(Printer&& other) noexcept {
    AbortDoc();
    m_state = std::move(other.m_state);
    return *this;
}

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
    return m_state && (!m_state->PdfPath().isEmpty() || HasPrinter(m_state->printer.printerName()));
}

std::string Printer::Name() const {
    return m_state ? FromQt(m_state->printer.printerName()) : std::string();
}

void Printer::PrintToPdf(std::string_view path) {
    if (m_state) m_state->pdf = ToQt(path);
}

bool Printer::ShowPrintDialog(HWND owner, PrintRange* range) {
    if (!m_state) return false;
    QPrinter& printer = m_state->printer;
    if (range) {
        range->first = 1;
        range->last = range->pages;
    }
    if (Test().active) {
        test::PrintAnswer answer;
        if (!TakeAnswer(Test().prints, &answer)) return false;
        m_state->nextPdf = ToQt(answer.pdf);
        if (answer.paper.x > 0) SetPaperSize(answer.paper);
        if (!range) return true;
        if (answer.first > 0) {
            range->first = answer.first;
            range->last = std::min(std::max(answer.first, answer.last), range->pages);
        }
        range->onlySelection = answer.onlySelection && range->hasSelection;
        return true;
    }
    // A printer stays as long as its window.
    printer.printEngine()->setProperty(kCupsOptions, LastingOptionsOf(printer));
    QPrintDialog dialog(&printer, WidgetOf(GetTopWindow(owner)));
    const bool hasPages = range && range->pages > 1;
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, hasPages);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, range && range->hasSelection);
    if (hasPages) dialog.setMinMax(1, range->pages);
    if (range && range->hasSelection && range->onlySelection)
        dialog.setPrintRange(QAbstractPrintDialog::Selection);
    const QString name = printer.printerName();
    if (!RunQtDialog(dialog, owner)) return false;
    m_state->nextPdf.clear();
    if (printer.outputFormat() == QPrinter::PdfFormat) {
        // A file that was chosen in place of a printer is for this document only.
        m_state->nextPdf = printer.outputFileName();
        if (!name.isEmpty()) printer.setPrinterName(name);
    }
    if (range) {
        if (hasPages && dialog.printRange() == QAbstractPrintDialog::PageRange) {
            range->first = std::clamp(dialog.fromPage(), 1, range->pages);
            range->last = std::clamp(dialog.toPage(), range->first, range->pages);
        }
        range->onlySelection = dialog.printRange() == QAbstractPrintDialog::Selection;
    }
    return true;
}

bool Printer::ShowPageSetup(HWND owner) {
    if (!m_state) return false;
    if (Test().active) {
        test::PrintAnswer answer;
        if (!TakeAnswer(Test().prints, &answer)) return false;
        if (answer.paper.x > 0) SetPaperSize(answer.paper);
        return true;
    }
    QPageSetupDialog dialog(&m_state->printer, WidgetOf(GetTopWindow(owner)));
    return RunQtDialog(dialog, owner);
}

int Printer::Copies() const { return m_state ? m_state->printer.copyCount() : 0; }
void Printer::SetCopies(int copies) {
    if (m_state) m_state->printer.setCopyCount(std::max(1, copies));
}
bool Printer::IsLandscape() const {
    return m_state && m_state->printer.pageLayout().orientation() == QPageLayout::Landscape;
}
void Printer::SetLandscape(bool landscape) {
    if (!m_state) return;
    m_state->printer.setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
}

PagePoint Printer::PaperSize() const {
    if (!m_state) return {};
    const QSizeF size = m_state->printer.pageLayout().fullRect(QPageLayout::Millimeter).size();
    return {size.width(), size.height()};
}

void Printer::SetPaperSize(PagePoint size) {
    if (!m_state || size.x <= 0 || size.y <= 0) return;
    // Papers are named upright.
    const QSizeF upright(std::min(size.x, size.y), std::max(size.x, size.y));
    m_state->printer.setPageSize(QPageSize(upright, QPageSize::Millimeter));
    SetLandscape(size.x > size.y);
}

std::string Printer::PaperName() const {
    return m_state ? FromQt(m_state->printer.pageLayout().pageSize().name()) : std::string();
}

PaperMargins Printer::LeastMargins() const {
    return m_state ? ToMargins(LeastMarginsOf(m_state->printer)) : PaperMargins();
}

PaperMargins Printer::Margins() const {
    return m_state ? ToMargins(m_state->printer.pageLayout().margins(QPageLayout::Millimeter))
                   : PaperMargins();
}

void Printer::SetMargins(const PaperMargins& margins) {
    if (!m_state) return;
    m_state->printer.setPageMargins({margins.left, margins.top, margins.right, margins.bottom},
                                    QPageLayout::Millimeter);
}

std::vector<uint8_t> Printer::SaveSettings() const {
    QByteArray bytes;
    if (!m_state) return {};
    QPrinter& printer = m_state->printer;
    const QPageLayout layout = printer.pageLayout();
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    stream << qint32(kSettingsVersion) << printer.printerName()
           << layout.pageSize().size(QPageSize::Point) << qint32(layout.orientation())
           << layout.margins(QPageLayout::Point) << qint32(printer.colorMode())
           << qint32(printer.duplex()) << LastingOptionsOf(printer);
    return {bytes.begin(), bytes.end()};
}

bool Printer::LoadSettings(std::span<const uint8_t> settings) {
    if (!m_state) return false;
    const QByteArray bytes(reinterpret_cast<const char*>(settings.data()),
                           static_cast<qsizetype>(settings.size()));
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_6_0);
    qint32 version = 0, orientation = 0, color = 0, duplex = 0;
    QString name;
    QSizeF paper;
    QMarginsF margins;
    QStringList options;
    stream >> version;
    if (version != kSettingsVersion) return false;
    stream >> name >> paper >> orientation >> margins >> color >> duplex >> options;
    QPrinter& printer = m_state->printer;
    if (stream.status() != QDataStream::Ok || paper.isEmpty() ||
        (name != printer.printerName() && !HasPrinter(name))) {
        return false;
    }
    if (name != printer.printerName()) printer.setPrinterName(name);
    printer.setPageLayout(QPageLayout(
        QPageSize(paper, QPageSize::Point, {}, QPageSize::FuzzyMatch),
        orientation == QPageLayout::Landscape ? QPageLayout::Landscape : QPageLayout::Portrait,
        margins, QPageLayout::Point));
    printer.setColorMode(color == QPrinter::GrayScale ? QPrinter::GrayScale : QPrinter::Color);
    if (duplex >= QPrinter::DuplexNone && duplex <= QPrinter::DuplexShortSide) {
        printer.setDuplex(static_cast<QPrinter::DuplexMode>(duplex));
    }
    printer.printEngine()->setProperty(kCupsOptions, options);
    return true;
}

bool Printer::StartDoc(std::string_view title, const std::string& folder) {
    if (!m_state || m_state->page || !IsValid()) return false;
    m_state->error.clear();
    m_state->title = ToQt(title);
    // A file is made beside the one that it replaces.
    m_state->target = m_state->PdfPath();
    const QFileInfo old(m_state->target);
    if (old.exists()) m_state->target = old.canonicalFilePath();
    const QString place =
        m_state->target.isEmpty() ? ToQt(folder) : QFileInfo(m_state->target).path() + "/";
    static int s_documents = 0;
    m_state->file =
        place +
        QString(".printed-%1-%2.pdf").arg(QCoreApplication::applicationPid()).arg(++s_documents);

    if (QFile file(m_state->file); !file.open(QIODevice::WriteOnly)) {
        m_state->error = FromQt(file.errorString());
        return false;
    }
    auto page = std::make_unique<QPrinter>(QPrinter::HighResolution);
    page->setOutputFormat(QPrinter::PdfFormat);
    page->setOutputFileName(m_state->file);
    page->setResolution(kDotsPerInch);
    page->setPageLayout(m_state->printer.pageLayout());
    page->setFullPage(true);
    page->setColorMode(m_state->printer.colorMode());
    page->setDocName(m_state->title);
    if (!m_state->painter.begin(page.get())) return false;
    m_state->page = std::move(page);
    m_state->isFirstPage = true;
    m_state->hasFailed = false;
    return true;
}

bool Printer::StartPage() {
    if (!m_state || !m_state->page) return false;
    if (!std::exchange(m_state->isFirstPage, false) && !m_state->page->newPage()) {
        m_state->hasFailed = true;
    }
    return !m_state->hasFailed;
}

bool Printer::EndDoc() {
    if (!m_state || !m_state->page) return false;
    bool isWhole = m_state->painter.end() && !m_state->hasFailed &&
                   m_state->page->printerState() != QPrinter::Error;
    m_state->page.reset();
    isWhole = isWhole && IsWholePdf(m_state->file);
    m_state->nextPdf.clear();
    std::error_code error;
    const std::string file = FromQt(m_state->file);
    if (!isWhole && std::filesystem::space(file, error).available == 0)
        m_state->error = std::make_error_code(std::errc::no_space_on_device).message();
    bool isDone = false;
    if (isWhole && m_state->target.isEmpty()) {
        isDone = SendToQueue(m_state->printer, m_state->file, m_state->title, m_state->error);
    } else if (isWhole) {
        std::filesystem::rename(file, FromQt(m_state->target), error);
        isDone = !error;
        if (error) m_state->error = error.message();
    }
    if (m_state->target.isEmpty() || !isDone) std::filesystem::remove(file, error);
    return isDone;
}

void Printer::AbortDoc() {
    if (!m_state || !m_state->page) return;
    m_state->painter.end();
    m_state->page.reset();
    m_state->nextPdf.clear();
    QFile::remove(m_state->file);
}

std::string Printer::ErrorText() const { return m_state ? m_state->error : std::string(); }

}  // namespace qm
