// The inside of a printer, which a `PageCanvas` draws on.
#pragma once

#include <QtPrintSupport>

#include "platform/base/files.h"
#include "platform/printing.h"
#include "platform/qt/layer.h"

namespace qm {

struct Printer::State {
    QPrinter printer{QPrinter::HighResolution};  // the settings; never drawn on
    QString pdf;                                 // prints into this file
    struct {
        QString path;
        QPageLayout layout;  // the printer may not have its paper
    } nextPdf;               // the same, chosen for one document

    // The document that is being printed.
    std::unique_ptr<QPrinter> page;
    QPainter painter;
    QString title;
    QString file;  // where it is made
    FileHandle output;
    QString target;  // the file that it becomes; empty: it goes to the printer
    bool isFirstPage = true;
    bool hasFailed = false;
    std::string error;

    const QString& PdfPath() const { return pdf.isEmpty() ? nextPdf.path : pdf; }
    // Of the next document.
    QPageLayout Layout() const {
        return pdf.isEmpty() && !nextPdf.path.isEmpty() ? nextPdf.layout : printer.pageLayout();
    }
};

}  // namespace qm
