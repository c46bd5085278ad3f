// Printers and their settings, and the way of a document to the printer.
#include "platform/qt/printing.h"

#include <cups/cups.h>
#include <cups/ppd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <filesystem>
#include <optional>

#include "platform/base/files.h"
#include "platform/base/string_table.h"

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

QMarginsF LeastMarginsOf(QPageLayout layout) {
    layout.setUnits(QPageLayout::Millimeter);
    return layout.minimumMargins();
}

// One by one: a printer that leaves more white than the margins do would take neither paper nor
// orientation with them.
void SetLayout(QPrinter& printer, const QPageLayout& layout) {
    printer.setPageSize(layout.pageSize());
    printer.setPageOrientation(layout.orientation());
    const QMarginsF least = LeastMarginsOf(printer.pageLayout());
    printer.setPageMargins(layout.margins(QPageLayout::Millimeter) | least,
                           QPageLayout::Millimeter);
}

// The places of a page setup, which have no public names.
struct PageSetupItems {
    explicit PageSetupItems(const QObject& page)
        : sizes(page.findChild<QComboBox*>("pageSizeCombo")),
          width(page.findChild<QDoubleSpinBox*>("pageWidth")),
          height(page.findChild<QDoubleSpinBox*>("pageHeight")),
          landscape(page.findChild<QRadioButton*>("landscape")),
          portrait(page.findChild<QRadioButton*>("portrait")) {
        for (const char* const name : {"leftMargin", "topMargin", "rightMargin", "bottomMargin"})
            margins << page.findChild<QDoubleSpinBox*>(name);
    }
    bool AreThere() const {
        return sizes && width && height && landscape && portrait && !margins.contains(nullptr);
    }
    QPageSize Size() const { return sizes->currentData().value<QPageSize>(); }
    // Of the unit in which lengths are shown. Not for a size that somebody types.
    double UnitsPerMm() const {
        const QSizeF size = Size().size(QPageSize::Millimeter);
        return (width->value() + height->value()) / (size.width() + size.height());
    }

    QComboBox* sizes;
    QDoubleSpinBox* width;
    QDoubleSpinBox* height;
    QRadioButton* landscape;
    QRadioButton* portrait;
    QList<QDoubleSpinBox*> margins;
};

// What the page setup shows. Nothing for a size that somebody has typed.
std::optional<QPageLayout> ReadLayout(const QObject& page) {
    const PageSetupItems items(page);
    if (!items.AreThere() || !items.Size().isValid()) return {};
    const auto margin = [&](int side) { return items.margins[side]->value() / items.UnitsPerMm(); };
    return QPageLayout(
        items.Size(), items.landscape->isChecked() ? QPageLayout::Landscape : QPageLayout::Portrait,
        {margin(0), margin(1), margin(2), margin(3)}, QPageLayout::Millimeter);
}

// Qt's dialogs forget the paper that was chosen: both show the usual one of the printer, and the
// print dialog even takes that, and likewise kind of paper, quality and whatever else a printer can
// be told. While this lives they show what is right.
class ChosenPaper : public QObject {
 public:
    explicit ChosenPaper(QPrinter& printer)
        : m_printer(printer),
          m_name(printer.printerName()),
          m_layout(printer.pageLayout()),
          m_options(LastingOptionsOf(printer)) {
        qApp->installEventFilter(this);
    }
    // Whether the person has chosen other paper, or the same again.
    bool IsChosenAnew() const { return m_isChosenAnew; }
    const QPageLayout& Before() const { return m_layout; }
    // After the print dialog, which also forgets kind of paper and quality.
    void Restore() const {
        if (HasPaper()) SetLayout(m_printer, m_layout);
        if (m_printer.printerName() == m_name)
            m_printer.printEngine()->setProperty(kCupsOptions,
                                                 m_options + OptionsOf(m_printer, m_options));
    }
    // Margins that were the least of their paper are those of the new one: photographs would get a
    // white border on paper that is printed to its edge.
    void FitMargins() const {
        constexpr double kSlack = 0.02;  // mm; the dialogs round
        const auto areSame = [](const QMarginsF& a, const QMarginsF& b) {
            const QMarginsF difference = a - b;
            return std::max({std::abs(difference.left()), std::abs(difference.top()),
                             std::abs(difference.right()), std::abs(difference.bottom())}) < kSlack;
        };
        const QMarginsF before = m_layout.margins(QPageLayout::Millimeter);
        const QMarginsF least = LeastMarginsOf(m_printer.pageLayout());
        if (areSame(before, LeastMarginsOf(m_layout)) &&
            areSame(before | least, m_printer.pageLayout().margins(QPageLayout::Millimeter)))
            m_printer.setPageMargins(least, QPageLayout::Millimeter);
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
            std::exchange(m_shownIn, object) != object) {
            ShowIn(*object);
            if (const auto* const dialog =
                    qobject_cast<QDialog*>(static_cast<const QWidget*>(object)->window())) {
                ShowOptionsIn(*dialog);
                connect(dialog, &QDialog::accepted, this, [this] { m_isChosenAnew = true; });
                // When another printer is chosen, Qt makes a new one.
                connect(dialog, &QDialog::destroyed, this, [this] { m_isChosenAnew = false; });
                // Qt has gone back to what it showed itself.
                connect(dialog, &QDialog::rejected, this, [this, object, dialog] {
                    if (m_isChosenAnew) return;
                    ShowIn(*object);
                    ShowOptionsIn(*dialog);
                });
            }
        }
        return false;
    }
    void ShowIn(const QObject& page) const {
        const PageSetupItems items(page);
        // It shows the usual paper, upright or not.
        if (!items.AreThere() || !items.Size().isValid()) return;
        const double unitsPerMm = items.UnitsPerMm();
        int best = -1, typed = -1;  // the entry for a size that somebody types has no paper
        for (int i = 0; i < items.sizes->count(); ++i) {
            if (!items.sizes->itemData(i).isValid()) typed = i;
            // Paper that is printed to its edge is as large as the usual one.
            const auto size = items.sizes->itemData(i).value<QPageSize>();
            const bool isSame = size == m_layout.pageSize();
            if (isSame || (best < 0 && size.isEquivalentTo(m_layout.pageSize()))) best = i;
            if (isSame) break;
        }
        const bool isLandscape = m_layout.orientation() == QPageLayout::Landscape;
        (isLandscape ? items.landscape : items.portrait)->click();
        if (best >= 0) {
            items.sizes->setCurrentIndex(best);
        } else if (typed >= 0) {
            items.sizes->setCurrentIndex(typed);
            const QSizeF paper = m_layout.fullRect(QPageLayout::Millimeter).size();
            items.width->setValue(paper.width() * unitsPerMm);
            items.height->setValue(paper.height() * unitsPerMm);
        }
        const QMarginsF margins = m_layout.margins(QPageLayout::Millimeter);
        items.margins[0]->setValue(margins.left() * unitsPerMm);
        items.margins[1]->setValue(margins.top() * unitsPerMm);
        items.margins[2]->setValue(margins.right() * unitsPerMm);
        items.margins[3]->setValue(margins.bottom() * unitsPerMm);
    }

    // Comparing what was chosen before and after wouldn't do: who sees the usual paper there and
    // wants it would get the other one.
    void ShowOptionsIn(const QDialog& dialog) const {
        if (m_printer.printerName() != m_name) return;  // options of one name mean something else
        const auto chosen = [this](const char* option) {
            const qsizetype name = m_options.indexOf(option);
            return name < 0 ? QString() : m_options.value(name + 1);
        };
        for (QComboBox* const list : dialog.findChildren<QComboBox*>()) {
            // Only this property tells which option it is.
            const auto* const option = list->property("_q_ppd_option").value<const ppd_option_t*>();
            for (int i = 0; option && i < option->num_choices; ++i) {
                if (chosen(option->keyword) == option->choices[i].choice)
                    list->setCurrentIndex(list->findData(i));
            }
        }
        const QString pages = chosen("number-up");
        auto* const sheet = dialog.findChild<QComboBox*>("pagesPerSheetCombo");
        if (sheet && !pages.isEmpty())
            sheet->setCurrentIndex(sheet->findText(pages + " ", Qt::MatchStartsWith));
    }

    QPrinter& m_printer;
    const QString m_name;
    const QPageLayout m_layout;
    const QStringList m_options;
    QObject* m_shownIn = nullptr;
    bool m_isChosenAnew = false;
};

// Qt offers ranges of pages also for documents that have none.
void HidePageRange(const QDialog& dialog, bool hasSelection) {
    auto* const group = dialog.findChild<QWidget*>("gbPrintRange");
    if (!group) return;
    group->setVisible(hasSelection);
    for (QWidget* const part : group->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (part->objectName() != "printAll" && part->objectName() != "printSelection")
            part->hide();
    }
}

// The window that prints, for a person who only sets the printer.
void MakePropertiesDialog(QPrintDialog& dialog) {
    dialog.setOption(QAbstractPrintDialog::PrintToFile, false);
    dialog.setWindowTitle(dialog.printer()->printerName());
    if (const auto* const printers = dialog.findChild<QComboBox*>("printers"))
        QObject::connect(printers, &QComboBox::currentTextChanged, &dialog,
                         &QDialog::setWindowTitle);
    for (const auto* const buttons : dialog.findChildren<QDialogButtonBox*>()) {
        if (QPushButton* const ok = buttons->button(QDialogButtonBox::Ok))
            ok->setText(ToQt(LoadItemText(0, IDOK, "OK")));
    }
}

std::vector<int> PagesBetween(int first, int last) {
    std::vector<int> pages;
    for (int page = first; page <= last; ++page) pages.push_back(page);
    return pages;
}

PaperMargins ToMargins(const QMarginsF& margins) {
    return {margins.left(), margins.top(), margins.right(), margins.bottom()};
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
        wanted.isEmpty() ? kUsualMargins : LeastMarginsOf(m_state->printer.pageLayout()),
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
    return RunDialog(owner, range, true);
}

bool Printer::RunProperties(HWND owner) { return RunDialog(owner, nullptr, false); }

bool Printer::RunDialog(HWND owner, PrintRange* range, bool prints) {
    if (!m_state) return false;
    QPrinter& printer = m_state->printer;
    const QString name = printer.printerName();
    if (range) range->chosen = PagesBetween(1, range->pages);
    if (Test().active) {
        test::PrintAnswer answer;
        if (!TakeAnswer(Test().prints, &answer)) return false;
        if (answer.inDialog) {
            AnswerInDialog(answer);
        } else {
            const QPageLayout own = printer.pageLayout();
            if (answer.paper.x > 0) SetPaperSize(answer.paper);
            m_state->nextPdf = {ToQt(answer.pdf), printer.pageLayout()};
            if (!answer.pdf.empty() && !name.isEmpty()) SetLayout(printer, own);
            if (!range) return true;
            if (answer.first > 0)
                range->chosen =
                    PagesBetween(answer.first, std::clamp(answer.last, answer.first, range->pages));
            range->onlySelection = answer.onlySelection && range->hasSelection;
            return true;
        }
    }
    // A printer stays as long as its window.
    printer.printEngine()->setProperty(kCupsOptions, LastingOptionsOf(printer));
    printer.setPageRanges({});
    printer.setPrintRange(QPrinter::AllPages);
    QPrintDialog dialog(&printer, WidgetOf(GetTopWindow(owner)));
    const bool hasPages = range && range->pages > 1, hasSelection = range && range->hasSelection;
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, hasPages);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, hasSelection);
    if (hasPages) {
        dialog.setMinMax(1, range->pages);
        dialog.setFromTo(1, range->pages);  // without it the dialog takes no list of pages
    } else {
        QTimer::singleShot(0, &dialog, [&] { HidePageRange(dialog, hasSelection); });
    }
    if (hasSelection && range->onlySelection) dialog.setPrintRange(QAbstractPrintDialog::Selection);
    if (!prints) MakePropertiesDialog(dialog);
    // "Print to File (PDF)" and the path of the file can be read then.
    dialog.setMinimumWidth(2 * dialog.sizeHint().width());
    const ChosenPaper paper(printer);
    const bool isAccepted = RunQtDialog(dialog, owner);
    m_state->nextPdf = {};
    const bool isFile = printer.outputFormat() == QPrinter::PdfFormat;
    // A file that was chosen in place of a printer is for this document only, and so is its paper.
    if (isAccepted && isFile)
        m_state->nextPdf = {printer.outputFileName(),
                            paper.IsChosenAnew() ? printer.pageLayout() : paper.Before()};
    const bool staysAsItWas = (!isAccepted || isFile) && !name.isEmpty();
    if (staysAsItWas) printer.setPrinterName(name);
    if (staysAsItWas || !paper.IsChosenAnew()) paper.Restore();
    if (!staysAsItWas) paper.FitMargins();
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
        AnswerInDialog(answer);
    }
    const ChosenPaper paper(m_state->printer);
    QPageSetupDialog dialog(&m_state->printer, WidgetOf(GetTopWindow(owner)));
    if (!RunQtDialog(dialog, owner)) return false;
    const std::optional<QPageLayout> chosen = ReadLayout(dialog);
    // Only `exec` hands over what was chosen. Nobody sees this one, and it ends at once.
    dialog.setAttribute(Qt::WA_DontShowOnScreen);
    QTimer::singleShot(0, &dialog, &QDialog::accept);
    dialog.exec();
    // The dialog doesn't know how much the printer leaves white.
    if (chosen) SetLayout(m_state->printer, *chosen);
    paper.FitMargins();
    return true;
}

void Printer::SetCopies(int copies) {
    if (m_state) m_state->printer.setCopyCount(std::max(1, copies));
}
bool Printer::IsLandscape() const {
    return m_state && m_state->Layout().orientation() == QPageLayout::Landscape;
}
void Printer::SetLandscape(bool landscape) {
    if (!m_state) return;
    m_state->printer.setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
}

PagePoint Printer::PaperSize() const {
    if (!m_state) return {};
    const QSizeF size = m_state->Layout().fullRect(QPageLayout::Millimeter).size();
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
    return m_state ? FromQt(m_state->Layout().pageSize().name()) : std::string();
}

PaperMargins Printer::LeastMargins() const {
    return m_state ? ToMargins(LeastMarginsOf(m_state->Layout())) : PaperMargins();
}

PaperMargins Printer::Margins() const {
    if (!m_state) return {};
    const PaperMargins margins = ToMargins(m_state->Layout().margins(QPageLayout::Millimeter));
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
    SetLayout(printer, QPageLayout(size,
                                   orientation == QPageLayout::Landscape ? QPageLayout::Landscape
                                                                         : QPageLayout::Portrait,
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
    page->setPageLayout(m_state->Layout());
    page->setFullPage(true);
    // How the printer is set says nothing about a document that was asked for.
    page->setColorMode(m_state->pdf.isEmpty() ? m_state->printer.colorMode() : QPrinter::Color);
    page->setDocName(m_state->target.isEmpty() ? m_state->title
                                               : QFileInfo(m_state->target).completeBaseName());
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
    m_state->nextPdf = {};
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
    if (!m_state) return;
    m_state->nextPdf = {};
    if (!m_state->page) return;
    m_state->painter.end();
    m_state->page.reset();
    QFile::remove(m_state->file);
    m_state->output = {};
}

std::string Printer::ErrorText() const { return m_state ? m_state->error : std::string(); }

}  // namespace qm
