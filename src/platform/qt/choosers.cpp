// Dialogs of the desktop in which a person chooses files and colours.
#include "platform/base/volumes.h"
#include "platform/qt/layer.h"
#include "platform/services.h"

namespace qm {
namespace {

// Puts the picture of the marked file beside the list.
void AddPreview(QFileDialog& dialog, const FileDialog& spec) {
    constexpr int kSide = 200;
    auto* picture = new QLabel(&dialog);
    picture->setFixedSize(ToQtUnits(kSide), ToQtUnits(kSide));
    picture->setAlignment(Qt::AlignCenter);
    picture->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    if (auto* grid = qobject_cast<QGridLayout*>(dialog.layout())) {
        grid->addWidget(picture, 1, grid->columnCount(), Qt::AlignTop);
    }
    QObject::connect(&dialog, &QFileDialog::currentChanged, [picture, &spec](const QString& path) {
        picture->clear();
        if (!QFileInfo(path).isFile()) return;
        const Delivery delivery;
        QPixmap pixmap = PixmapOf(spec.preview(FromQt(path)), ScaleOf(picture));
        if (pixmap.isNull()) return;
        const QSize room = picture->contentsRect().size() * ScaleOf(picture);
        if (pixmap.width() > room.width() || pixmap.height() > room.height()) {
            pixmap = pixmap.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        }
        picture->setPixmap(pixmap);
    });
}

int FindChosenFilter(const QFileDialog& dialog, const FileDialog& spec) {
    // The dialog answers the filter as it shows it: with or without its patterns.
    const QString chosen = dialog.selectedNameFilter();
    for (int i = 0; i < static_cast<int>(spec.filters.size()); ++i) {
        const QString text = ToQt(spec.filters[i].text);
        if (chosen == text || chosen == text + " (" + ToQt(spec.filters[i].patterns) + ")")
            return i;
    }
    return spec.filter;
}

void AddFilterOptions(QFileDialog& dialog, const FileDialog& spec, QHBoxLayout& row) {
    auto* button = new QPushButton(ToQt(spec.options->label), &dialog);
    button->setToolTip(ToQt(spec.options->hint));
    button->setAutoDefault(false);
    row.addSpacing(ToQtUnits(16));
    row.addWidget(button);
    const auto enable = [&dialog, &spec, button] {
        button->setEnabled(spec.options->exist(FindChosenFilter(dialog, spec)));
    };
    enable();
    QObject::connect(&dialog, &QFileDialog::filterSelected, enable);
    QObject::connect(button, &QPushButton::clicked, [&dialog, &spec] {
        const Delivery delivery;
        spec.options->show(FindChosenFilter(dialog, spec));
    });
}

// Puts the list of places below all else.
void AddPlaces(QFileDialog& dialog, FileDialog& spec) {
    auto* grid = qobject_cast<QGridLayout*>(dialog.layout());
    if (!grid) return;
    FileDialog::Places& places = *spec.places;
    auto* box = new QCheckBox(ToQt(places.label), &dialog);
    auto* list = new QComboBox(&dialog);
    auto* makeNew = new QPushButton(ToQt(places.newLabel), &dialog);
    makeNew->setAutoDefault(false);
    auto* row = new QHBoxLayout;
    row->addWidget(box);
    row->addWidget(list, 1);
    row->addWidget(makeNew);
    if (spec.options) AddFilterOptions(dialog, spec, *row);
    grid->addLayout(row, grid->rowCount(), 0, 1, -1);

    const auto show = [&places, box, list, makeNew] {
        const QSignalBlocker quiet(list);
        list->clear();
        for (const std::string& name : places.names) list->addItem(ToQt(name));
        list->setCurrentText(ToQt(places.chosen));
        places.chosen = FromQt(list->currentText());
        box->setChecked(places.isOn);
        list->setEnabled(places.isOn);
        makeNew->setEnabled(places.isOn);
    };
    show();
    QObject::connect(box, &QCheckBox::clicked, [&places, show](bool isOn) {
        places.isOn = isOn;
        show();
    });
    // Whoever goes to a folder or types one means it, also when the box was left on the last time.
    const auto takeFolder = [&places, show] {
        places.isOn = false;
        show();
    };
    QObject::connect(&dialog, &QFileDialog::directoryEntered, takeFolder);
    if (const auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit")) {
        QObject::connect(name, &QLineEdit::textEdited, [takeFolder](const QString& typed) {
            if (typed.contains('/')) takeFolder();
        });
    }
    QObject::connect(list, &QComboBox::currentTextChanged,
                     [&places](const QString& name) { places.chosen = FromQt(name); });
    QObject::connect(makeNew, &QPushButton::clicked, [&places, show] {
        const Delivery delivery;
        const std::string name = places.makeNew();
        if (name.empty()) return;
        places.names.push_back(name);
        places.chosen = name;
        show();
    });
}

// Without the key and the entry that delete files and folders for good.
void TakeOutDeleting(QFileDialog& dialog) {
    for (QShortcut* key : dialog.findChildren<QShortcut*>())
        if (key->key() == QKeySequence(QKeySequence::Delete)) delete key;
    if (auto* entry = dialog.findChild<QAction*>("qt_delete_action")) entry->setVisible(false);
}

// With all columns of the list, and a title also where the desktop's own dialog brings none.
void SetLooks(QFileDialog& dialog) {
    TakeOutDeleting(dialog);
    dialog.resize(ToQtUnits(960), ToQtUnits(600));
    dialog.setViewMode(QFileDialog::Detail);
    if (const auto* list = dialog.findChild<QTreeView*>()) {
        constexpr int kNameSizeAndKind[] = {280, 90, 110};
        for (int column = 0; const int width : kNameSizeAndKind) {
            list->header()->resizeSection(column++, ToQtUnits(width));
        }
        list->header()->setStretchLastSection(true);
    }
    if (auto* columns = dialog.findChild<QSplitter*>()) {
        columns->setSizes({ToQtUnits(140), ToQtUnits(800)});  // room for the names of disks
    }
    if (!dialog.windowTitle().isEmpty()) return;
    dialog.setWindowTitle(dialog.acceptMode() == QFileDialog::AcceptSave
                              ? QFileDialog::tr("Save As")
                              : QFileDialog::tr("Open"));
}

// With the disks that are plugged in beside the list. They are taken out afterwards, since Qt keeps
// that column for all programs.
bool RunWithDisks(QFileDialog& dialog, HWND owner) {
    QList<QUrl> disks;
    for (const std::string& volume : ListRemovableVolumes()) {
        disks << QUrl::fromLocalFile(QDir::cleanPath(ToQt(volume)));
    }
    const auto withoutDisks = [&] {
        QList<QUrl> places = dialog.sidebarUrls();
        places.removeIf([&](const QUrl& place) { return disks.contains(place); });
        return places;
    };
    dialog.setSidebarUrls(withoutDisks() + disks);
    const bool isChosen = RunQtDialog(dialog, owner);
    dialog.setSidebarUrls(withoutDisks());
    return isChosen;
}

class Chooser : public QFileDialog {
 public:
    explicit Chooser(const FileDialog& spec)
        : QFileDialog(WidgetOf(GetTopWindow(spec.owner)), ToQt(spec.title), ToQt(spec.folder)) {
        for (const FileDialog::Filter& filter : spec.filters)
            m_patterns += ToQt(filter.patterns).split(' ');
    }

 protected:
    // "Anna 28.12.2026" has no extension either: no list of such files would show it. Qt asks only
    // about the name that it finds here.
    void accept() override {
        auto* const field = findChild<QLineEdit*>("fileNameEdit");
        // Of 'The "old" mill' Qt would take "old" for the name.
        if (field && acceptMode() == AcceptSave) field->setText(field->text().remove('"'));
        // While folders are still being read, the list chooses the typed one by itself, and Qt
        // would go there in place of saving.
        const auto* const list = findChild<QAbstractItemView*>("listView");
        if (field && list && field->text().contains('/')) list->selectionModel()->clearSelection();
        const QFileInfo typed(selectedFiles().value(0));
        if (field && acceptMode() == AcceptSave && !defaultSuffix().isEmpty() && !typed.isDir() &&
            !QDir::match(m_patterns, typed.fileName()))
            field->setText(field->text() + "." + defaultSuffix());
        QFileDialog::accept();
    }

 private:
    QStringList m_patterns;
};

}  // namespace

std::vector<std::string> ChooseFiles(FileDialog& spec) {
    std::vector<std::string> paths;
    if (Test().active && !TypesIntoFileDialog()) {
        TakeAnswer(Test().files, &paths);
        return paths;
    }
    if (!StartWindows()) return paths;
    Chooser dialog(spec);
    dialog.setAcceptMode(spec.save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(spec.save      ? QFileDialog::AnyFile
                       : spec.several ? QFileDialog::ExistingFiles
                                      : QFileDialog::ExistingFile);
    // The desktop's own dialog can't show the program's previews and places, and asks about the
    // name without its extension before it replaces a file.
    if (spec.save || spec.preview || spec.places)
        dialog.setOption(QFileDialog::DontUseNativeDialog);
    QStringList filters;
    for (const FileDialog::Filter& filter : spec.filters) {
        filters << ToQt(filter.text) + " (" + ToQt(filter.patterns) + ")";
    }
    if (!filters.isEmpty()) {
        dialog.setOption(QFileDialog::HideNameFilterDetails);  // later it would choose the first
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(spec.filter));
    }
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !spec.asksToReplace);
    dialog.setDefaultSuffix(ToQt(spec.extension));
    if (!spec.name.empty()) dialog.selectFile(ToQt(spec.name));
    SetLooks(dialog);
    if (spec.preview) AddPreview(dialog, spec);
    if (spec.places) AddPlaces(dialog, spec);
    if (!RunWithDisks(dialog, spec.owner)) return paths;
    spec.filter = FindChosenFilter(dialog, spec);
    for (const QString& path : dialog.selectedFiles()) paths.push_back(FromQt(path));
    return paths;
}

std::string ChooseFolder(HWND owner, std::string_view title, std::string_view folder) {
    std::vector<std::string> paths;
    if (Test().active) {
        TakeAnswer(Test().files, &paths);
        return paths.empty() ? std::string() : paths[0];
    }
    if (!StartWindows()) return {};
    QFileDialog dialog(WidgetOf(GetTopWindow(owner)), ToQt(title), ToQt(folder));
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    SetLooks(dialog);
    if (!RunWithDisks(dialog, owner)) return {};
    return FromQt(dialog.selectedFiles().value(0));
}

std::optional<COLORREF> ChooseColor(HWND owner, COLORREF initial, std::string_view title) {
    COLORREF prepared = 0;
    if (Test().active) {
        return TakeAnswer(Test().colors, &prepared) ? std::optional(prepared) : std::nullopt;
    }
    if (!StartWindows()) return std::nullopt;
    QColorDialog dialog(QColor(ToRgb(initial)), WidgetOf(GetTopWindow(owner)));
    if (!title.empty()) dialog.setWindowTitle(ToQt(title));
    if (!RunQtDialog(dialog, owner)) return std::nullopt;
    return FromRgb(dialog.selectedColor().rgb());
}

}  // namespace qm
