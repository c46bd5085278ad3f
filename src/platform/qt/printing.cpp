// Printers and their settings, and the way of a document to the printer.
#include "platform/qt/printing.h"

#include <cups/cups.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kSettingsVersion = 3;
constexpr int kDotsPerInch = 1200;  // of places on a page; pictures keep their own resolution

// Where the print dialog leaves what CUPS alone understands: names and values in turn. Qt has no
// public name for it.
constexpr auto kCupsOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);

QStringList OptionsOf(QPrinter& printer, const QStringList& without = {}) {
    const QStringList all = printer.printEngine()->property(kCupsOptions).toStringList();
    QStringList options;
    for (qsizetype i = 0; i + 1 < all.size(); i += 2) {
        if (!without.contains(all[i])) options << all[i] << all[i + 1];
    }
    return options;
}

// What was chosen for one document isn't remembered for the next one.
QStringList LastingOptionsOf(QPrinter& printer) {
    return OptionsOf(printer, {"page-ranges", "page-set", "job-hold-until"});
}

// The pages that the print dialog asks for. CUPS doesn't hear of them: the document will have no
// others, so it would count wrongly.
std::vector<int> TakeChosenPages(QPrinter& printer, int count) {
    const QPageRanges ranges = printer.pageRanges();
    const QStringList options = OptionsOf(printer);
    const qsizetype set = options.indexOf("page-set");
    const QString parity = set < 0 ? QString() : options.value(set + 1);
    std::vector<int> pages;
    for (int page = 1; page <= count; ++page) {
        const bool isOtherHalf = parity == (page % 2 ? "even" : "odd");
        if (!isOtherHalf && (ranges.isEmpty() || ranges.contains(page))) pages.push_back(page);
    }
    printer.printEngine()->setProperty(kCupsOptions,
                                       OptionsOf(printer, {"page-ranges", "page-set"}));
    return pages;
}

// Qt's dialogs forget the paper that was chosen: both show the usual one of the printer, and the
// print dialog even takes that. While this lives they show the right one.
class ChosenPaper : public QObject {
 public:
    explicit ChosenPaper(QPrinter& printer)
        : m_printer(printer), m_name(printer.printerName()), m_layout(printer.pageLayout()) {
        qApp->installEventFilter(this);
    }
    // After the print dialog, in which a person needn't have looked at the paper.
    void Restore() const {
        if (!m_shownIn && HasPaper()) m_printer.setPageLayout(m_layout);
    }

 private:
    bool HasPaper() const {
        if (m_printer.printerName() == m_name) return true;
        const QList<QPageSize> sizes = QPrinterInfo(m_printer).supportedPageSizes();
        return std::ranges::any_of(sizes, [this](const QPageSize& size) {
            return size.isEquivalentTo(m_layout.pageSize());
        });
    }
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() == QEvent::Show && object->inherits("QPageSetupWidget") &&
            std::exchange(m_shownIn, object) != object)
            ShowIn(*object);
        return false;
    }
    // The controls have no public names.
    void ShowIn(const QObject& page) const {
        auto* const sizes = page.findChild<QComboBox*>("pageSizeCombo");
        auto* const width = page.findChild<QDoubleSpinBox*>("pageWidth");
        auto* const height = page.findChild<QDoubleSpinBox*>("pageHeight");
        if (!sizes || !width || !height) return;
        // The unit is the one in which the usual paper is shown, upright or not.
        const QSizeF usual = sizes->currentData().value<QPageSize>().size(QPageSize::Millimeter);
        if (usual.isEmpty()) return;
        const double unitsPerMm =
            (width->value() + height->value()) / (usual.width() + usual.height());
        int best = -1, typed = -1;  // the entry for a size that somebody types has no paper
        for (int i = 0; i < sizes->count(); ++i) {
            if (!sizes->itemData(i).isValid()) typed = i;
            // Paper that is printed to its edge is as large as the usual one.
            const auto size = sizes->itemData(i).value<QPageSize>();
            const bool isSame = size == m_layout.pageSize();
            if (isSame || (best < 0 && size.isEquivalentTo(m_layout.pageSize()))) best = i;
            if (isSame) break;
        }
        const bool isLandscape = m_layout.orientation() == QPageLayout::Landscape;
        auto* const orientation =
            page.findChild<QRadioButton*>(isLandscape ? "landscape" : "portrait");
        if (orientation) orientation->click();
        if (best >= 0) {
            sizes->setCurrentIndex(best);
        } else if (typed >= 0) {
            sizes->setCurrentIndex(typed);
            const QSizeF paper = m_layout.fullRect(QPageLayout::Millimeter).size();
            width->setValue(paper.width() * unitsPerMm);
            height->setValue(paper.height() * unitsPerMm);
        }
        const QMarginsF margins = m_layout.margins(QPageLayout::Millimeter);
        for (const auto& [name, margin] :
             {std::pair("leftMargin", margins.left()), std::pair("topMargin", margins.top()),
              std::pair("rightMargin", margins.right()),
              std::pair("bottomMargin", margins.bottom())}) {
            if (auto* const side = page.findChild<QDoubleSpinBox*>(name))
                side->setValue(margin * unitsPerMm);
        }
    }

    QPrinter& m_printer;
    const QString m_name;
    const QPageLayout m_layout;
    QObject* m_shownIn = nullptr;
};

std::vector<int> PagesBetween(int first, int last) {
    std::vector<int> pages;
    for (int page = first; page <= last; ++page) pages.push_back(page);
    return pages;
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
    if (printer.pageOrder() == QPrinter::LastPageFirst) add("outputorder", "reverse");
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
    constexpr QMarginsF kUsualMargins(5, 5, 5, 5);  // nobody tells them without a printer
    m_state->printer.setPageMargins(
        wanted.isEmpty() ? kUsualMargins : LeastMarginsOf(m_state->printer),
        QPageLayout::Millimeter);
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

bool Printer::IsValid() const {
    return m_state && (!m_state->PdfPath().isEmpty() || HasPrinter(m_state->printer.printerName()));
}

std::string Printer::Name() const {
    return m_state ? FromQt(m_state->printer.printerName()) : std::string();
}

void Printer::PrintToPdf(std::string_view path) {
    if (m_state) m_state->pdf = ToQt(path);
}

bool Printer::RunPrintDialog(HWND owner, PrintRange* range) {
    if (!m_state) return false;
    QPrinter& printer = m_state->printer;
    if (range) range->chosen = PagesBetween(1, range->pages);
    if (Test().active) {
        test::PrintAnswer answer;
        if (!TakeAnswer(Test().prints, &answer)) return false;
        m_state->nextPdf = ToQt(answer.pdf);
        if (answer.paper.x > 0) SetPaperSize(answer.paper);
        if (!range) return true;
        if (answer.first > 0)
            range->chosen =
                PagesBetween(answer.first, std::clamp(answer.last, answer.first, range->pages));
        range->onlySelection = answer.onlySelection && range->hasSelection;
        return true;
    }
    // A printer stays as long as its window.
    printer.printEngine()->setProperty(kCupsOptions, LastingOptionsOf(printer));
    printer.setPageRanges({});
    printer.setPrintRange(QPrinter::AllPages);
    QPrintDialog dialog(&printer, WidgetOf(GetTopWindow(owner)));
    const bool hasPages = range && range->pages > 1;
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, hasPages);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, range && range->hasSelection);
    if (hasPages) {
        dialog.setMinMax(1, range->pages);
        dialog.setFromTo(1, range->pages);  // without it the dialog takes no list of pages
    }
    if (range && range->hasSelection && range->onlySelection)
        dialog.setPrintRange(QAbstractPrintDialog::Selection);
    // "Print to File (PDF)" and the path of the file can be read then.
    dialog.setMinimumWidth(2 * dialog.sizeHint().width());
    const QString name = printer.printerName();
    const ChosenPaper paper(printer);
    const bool isAccepted = RunQtDialog(dialog, owner);
    m_state->nextPdf.clear();
    const bool isFile = printer.outputFormat() == QPrinter::PdfFormat;
    // A file that was chosen in place of a printer is for this document only.
    if (isAccepted && isFile) m_state->nextPdf = printer.outputFileName();
    if ((!isAccepted || isFile) && !name.isEmpty()) printer.setPrinterName(name);
    paper.Restore();
    if (!isAccepted || !range) return isAccepted;
    range->onlySelection = dialog.printRange() == QAbstractPrintDialog::Selection;
    if (hasPages) range->chosen = TakeChosenPages(printer, range->pages);
    return !hasPages || !range->chosen.empty();
}

bool Printer::RunPageSetup(HWND owner) {
    if (!m_state) return false;
    if (Test().active) {
        test::PrintAnswer answer;
        if (!TakeAnswer(Test().prints, &answer)) return false;
        if (answer.paper.x > 0) SetPaperSize(answer.paper);
        if (!answer.inDialog) return true;
        QTimer::singleShot(0, [] { qobject_cast<QDialog*>(OpenQtDialog())->accept(); });
    }
    const ChosenPaper paper(m_state->printer);
    QPageSetupDialog dialog(&m_state->printer, WidgetOf(GetTopWindow(owner)));
    if (!RunQtDialog(dialog, owner)) return false;
    // Only `exec` hands over what was chosen. Nobody sees this one, and it ends at once.
    dialog.setAttribute(Qt::WA_DontShowOnScreen);
    QTimer::singleShot(0, &dialog, &QDialog::accept);
    return dialog.exec() == QDialog::Accepted;
}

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
    if (!m_state) return {};
    const PaperMargins margins =
        ToMargins(m_state->printer.pageLayout().margins(QPageLayout::Millimeter));
    if (!IsLandscape()) return margins;
    // Qt tells what stays white on upright paper. Printers turn a page that lies to either side.
    const PaperMargins least = LeastMargins();
    const double ends = std::max(least.top, least.bottom);
    const double sides = std::max(least.left, least.right);
    return {std::max(margins.left, ends), std::max(margins.top, sides),
            std::max(margins.right, ends), std::max(margins.bottom, sides)};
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
           << layout.pageSize().size(QPageSize::Point) << layout.pageSize().key()
           << qint32(layout.orientation()) << layout.margins(QPageLayout::Point)
           << qint32(printer.colorMode()) << qint32(printer.duplex()) << LastingOptionsOf(printer);
    return {bytes.begin(), bytes.end()};
}

bool Printer::LoadSettings(std::span<const uint8_t> settings) {
    if (!m_state) return false;
    const QByteArray bytes(reinterpret_cast<const char*>(settings.data()),
                           static_cast<qsizetype>(settings.size()));
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_6_0);
    qint32 version = 0, orientation = 0, color = 0, duplex = 0;
    QString name, paperKey;
    QSizeF paper;
    QMarginsF margins;
    QStringList options;
    stream >> version;
    if (version != kSettingsVersion) return false;
    stream >> name >> paper >> paperKey >> orientation >> margins >> color >> duplex >> options;
    QPrinter& printer = m_state->printer;
    if (stream.status() != QDataStream::Ok || paper.isEmpty() ||
        (name != printer.printerName() && !HasPrinter(name))) {
        return false;
    }
    if (name != printer.printerName()) printer.setPrinterName(name);
    QPageSize size(paper, QPageSize::Point, {}, QPageSize::FuzzyMatch);
    // Of two papers of one size only one may be printed to its edge.
    for (const QPageSize& offered : QPrinterInfo(printer).supportedPageSizes()) {
        if (offered.key() == paperKey) size = offered;
    }
    printer.setPageLayout(QPageLayout(
        size,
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
    if (m_state) m_state->error.clear();
    if (!m_state || m_state->page || !IsValid()) return false;
    m_state->title = ToQt(title);
    const auto fail = [this] {
        m_state->error = std::generic_category().message(errno);
        return false;
    };
    // A file is made beside the one that it replaces.
    const std::optional<std::string> target = FollowOwnLinks(FromQt(m_state->PdfPath()));
    if (!target) return fail();
    m_state->target = ToQt(*target);
    const QString place =
        m_state->target.isEmpty() ? ToQt(folder) : QFileInfo(m_state->target).path() + "/";
    static int s_documents = 0;
    do {
        m_state->file = place + QString(".printed-%1-%2.pdf")
                                    .arg(QCoreApplication::applicationPid())
                                    .arg(++s_documents);
        m_state->output = OpenFile(FromQt(m_state->file), FileAccess::CreateNew);
    } while (!m_state->output && errno == EEXIST);
    if (!m_state->output) return fail();
    auto page = std::make_unique<QPrinter>(QPrinter::HighResolution);
    page->setOutputFormat(QPrinter::PdfFormat);
    // Others may put a link in the place of its name.
    page->setOutputFileName(QString("/proc/self/fd/%1").arg(m_state->output.Descriptor()));
    page->setResolution(kDotsPerInch);
    page->setPageLayout(m_state->printer.pageLayout());
    page->setFullPage(true);
    // How the printer is set says nothing about a document that was asked for.
    page->setColorMode(m_state->pdf.isEmpty() ? m_state->printer.colorMode() : QPrinter::Color);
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
        if (isDone) m_state->printer.setCopyCount(1);  // they were for this document
    } else if (isWhole) {
        // Network disks may notice only now that they are full, when the older file is still there.
        const bool isStored = SyncFile(m_state->output);
        if (!isStored) error = {errno, std::generic_category()};
        if (isStored) std::filesystem::rename(file, FromQt(m_state->target), error);
        isDone = isStored && !error;
        if (error) m_state->error = error.message();
    }
    if (m_state->target.isEmpty() || !isDone) std::filesystem::remove(file, error);
    m_state->output = {};
    return isDone;
}

void Printer::AbortDoc() {
    if (!m_state || !m_state->page) return;
    m_state->painter.end();
    m_state->page.reset();
    m_state->nextPdf.clear();
    QFile::remove(m_state->file);
    m_state->output = {};
}

std::string Printer::ErrorText() const { return m_state ? m_state->error : std::string(); }

}  // namespace qm
