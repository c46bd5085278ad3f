/*
 * Takes a layout to paper or into a PDF file. Both entry points first settle everything that needs
 * an answer, such as the printer or file name, the paper and the profiles, and then hand the pages
 * to a PrintJob. The job asks about unreadable pictures, starts the document and draws page by
 * page: for each frame the picture, then its borders and texts. Problems are noted while drawing
 * and shown only after the progress window has gone. Guards in the entry points put the printer
 * back on every way out.
 */
#include "windows/print/layout_printing.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/text/text_with_files.h"
#include "engine/color/profile_folders.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/layout/frames_on_page.h"
#include "engine/layout/layout_records.h"
#include "engine/layout/printed_picture.h"
#include "engine/proof/soft_proof.h"
#include "engine/session/lent_session.h"
#include "platform/base/string_table.h"
#include "platform/base/volumes.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/places/own_windows.h"
#include "windows/print/page_drawing.h"
#include "windows/print/print_texts.h"
#include "windows/print/printer_settings.h"
#include "windows/print/proof_page.h"

namespace qm {
namespace {

constexpr std::string_view kDocumentName = "Quillomere Print";
constexpr double kPdfResolution = 304;  // pixels per inch of its pictures

// An empty name means that no profile is chosen and comes back as it is, without a search through
// the folder.
std::string FindProfile(const ProfileFilter& filter, const std::string& name) {
    return name.empty() ? name : FindProfileByName(ListProfilesInColorDirectory(filter), name);
}

// A PDF gets neither printer profile nor intent nor proof; these fields keep their initial values.
// For paper the resolution limits are the ones that stay as they were.
PrintQuality MakeQuality(const LayoutPrefs& prefs, bool isPdf) {
    PrintQuality quality;
    quality.assumed.SetFile(FindProfile({.colorSpace = kRgbSpace}, prefs.defaultProfile));
    if (isPdf) {
        // Equal limits leave no room for a choice: at 304 pixels per inch a picture 100 mm wide
        // has about 100 / 25.4 * 304 = 1197 pixels.
        quality.least = quality.most = kPdfResolution;
    } else {
        quality.printer.SetFile(FindProfile({kOutputClass, kRgbSpace}, prefs.printerProfile));
        quality.intent = prefs.intent;
        // An active soft proof isn't enough: without a valid printer profile the pages are printed
        // unproofed, and no folder for separated pictures is made.
        quality.isProofed = TheSoftProof().IsSoftProofActive() && quality.printer.IsValid();
        if (quality.isProofed && TheSoftProof().Choices().savesCmykImages)
            quality.inkFolder = TheSoftProof().MakeCmykSaveFolder();
    }
    return quality;
}

// False when the person has chosen a profile that isn't there, and doesn't want to do without it.
bool AskAboutProfile(HWND owner, int textId, const std::string& name, const ColorProfile& profile) {
    // No name means that nothing was chosen, so there is nothing to ask. Otherwise the profile is
    // really opened, as a name alone doesn't tell whether it can be used.
    if (name.empty() || profile.Open()) return true;
    const std::string question = FillText(LoadString(textId), {name});
    return RunCustomAlert(owner, AlertIcon::Question, question, "", AlertButtons::YesNo) == 1;
}

// Without the usual profile of pictures that have none nothing changes: it is sRGB.
bool AskAboutPictureProfile(HWND owner, const LayoutPrefs& prefs, const PrintQuality& quality) {
    return prefs.defaultProfile == LayoutPrefs().defaultProfile ||
           AskAboutProfile(owner, kNoPictureProfileText, prefs.defaultProfile, quality.assumed);
}

// The print dialog offers other paper, too, on which nobody has seen the pages.
bool AskAboutPaper(HWND owner, const LayoutPaper& shown, const LayoutPaper& chosen) {
    // Absorbs rounding in what printers report: 209.9 x 297.2 passes for 210 x 297. Each side is
    // compared with its own counterpart, so the same sheet turned to landscape brings the
    // question.
    constexpr double kSameSize = 1;  // mm
    if (std::abs(shown.width - chosen.width) < kSameSize &&
        std::abs(shown.height - chosen.height) < kSameSize)
        return true;
    return RunCustomAlert(owner, AlertIcon::Question, LoadString(kOtherPaperText), "",
                          AlertButtons::YesNo) == 1;
}

// Prints one document; what goes wrong is told at the end.
class PrintJob {
 public:
    // Layout, printer and quality are held by reference and must outlive the job. The paper is
    // read once, here, so the printer has to be fully set up before a job is made.
    PrintJob(HWND owner, const PageLayout& layout, Printer& printer, const PrintQuality& quality,
             bool isPdf)
        : m_owner(owner),
          m_layout(layout),
          m_printer(printer),
          m_quality(quality),
          m_isPdf(isPdf),
          m_paper(PaperOf(printer)) {}

    // The question about missing pictures comes before StartDoc, so a refusal leaves no document
    // to abort. After StartDoc, a run that isn't drawn to its end must go through AbortDoc.
    bool Run(const std::vector<int>& pages) {
        if (!AskAboutMissing(pages)) return false;
        UpdateOwnWindows();
        if (!m_printer.StartDoc(kDocumentName, EnsureTempFolder().value_or(""))) {
            ShowPrintError(m_owner, m_printer);
            return false;
        }
        if (const Outcome outcome = DrawPages(pages); outcome != Outcome::kDone) {
            m_printer.AbortDoc();
            // The separated pictures belong to the print, so those already written go when it is
            // stopped or fails.
            for (const std::string& file : m_inks) std::remove(file.c_str());
            if (outcome == Outcome::kFailed) ShowProblem();
            return false;
        }
        if (!m_printer.EndDoc()) {
            ShowPrintError(m_owner, m_printer);
            return false;
        }
        TellAboutInks();
        return true;
    }

 private:
    // False when the person doesn't want the pages without the pictures that can't be read.
    bool AskAboutMissing(const std::vector<int>& pages) {
        std::set<std::string> checked;
        for (const LayoutFrame& frame : m_layout.frames) {
            // The insertion stands last, so only pictures on the chosen pages are noted, and a
            // file used in several frames is checked and named once.
            if (std::ranges::find(pages, frame.page) == pages.end() || !frame.IsPicture() ||
                frame.picturePath.empty() || !checked.insert(frame.picturePath).second)
                continue;
            if (GetImageFileSize(frame.picturePath)) continue;
            m_missing.push_back(frame.picturePath);
        }
        // After a yes the list stays filled: DrawPicture looks into it and leaves these pictures
        // out, while the borders and texts of their frames are still printed.
        if (m_missing.empty()) return true;
        const std::string question = FillText(LoadString(kUnreadableText), {ListFiles(m_missing)});
        return RunCustomAlert(m_owner, AlertIcon::Question, question, "", AlertButtons::YesNo) == 1;
    }

    enum class Outcome { kDone, kStopped, kFailed };
    Outcome DrawPages(const std::vector<int>& pages) {
        // These three live only as long as the drawing. They end when this method returns, so Run
        // shows its messages after the progress window is closed.
        const MainWindowRest rest;
        LentSession session;
        const ProgressAbove progress(m_owner, kPrintingText);
        bool isWhole = true;
        try {
            for (size_t i = 0; i < pages.size() && isWhole; ++i) {
                // The order matters: a page is drawn only after it has been started, and progress
                // is counted only for a page that was drawn. StepProgress gives true when the
                // person wants to stop.
                isWhole = m_printer.StartPage() && DrawPage(session, pages[i]) &&
                          !StepProgress(static_cast<int64_t>(i) + 1, std::ssize(pages));
            }
        } catch (const std::exception& error) {  // a picture is too large for the memory
            isWhole = false;
            m_problem = TextOfException(error);
        }
        // Asked first, because a stop also makes DrawPicture return false and would otherwise be
        // reported as a failure. It must be asked while the progress still exists.
        if (IsProgressAborted()) return Outcome::kStopped;
        return isWhole ? Outcome::kDone : Outcome::kFailed;
    }

    bool DrawPage(LentSession& session, int page) {
        PageCanvas canvas(m_printer);
        // Frames are drawn in the order of this list, so where they overlap, a later one covers an
        // earlier one.
        for (const uint32_t number : FramesOnPage(m_layout, page, FrameKind::kContent)) {
            const LayoutFrame& frame = *m_layout.FindFrame(number);
            if (frame.IsPicture() && !DrawPicture(session, canvas, frame)) return false;
            DrawFrameBorders(canvas, frame);
            DrawFrameTexts(canvas, frame, m_paper);
        }
        // Without a printer profile the pictures aren't proofed.
        if (!m_isPdf && m_quality.isProofed)
            DrawProofFoot(canvas, m_layout, page, m_paper.printable, m_printer.Name(), false);
        return true;
    }

    bool DrawPicture(LentSession& session, PageCanvas& canvas, const LayoutFrame& frame) {
        // True, although nothing is drawn: an empty place or a picture the person agreed to do
        // without mustn't end the page.
        if (frame.picturePath.empty() ||
            std::ranges::find(m_missing, frame.picturePath) != m_missing.end())
            return true;
        const ProgressScope progress(kMakingPictureText);
        HBITMAP bitmap;
        // An empty text means success; any other is kept for ShowProblem. The files of separated
        // pictures are gathered in m_inks, so that Run can remove them or tell where they are.
        m_problem = ReadPrintedPicture(
            session, frame, m_quality,
            [&](SIZE pixels) {
                bitmap = CreateBitmap(pixels.cx, pixels.cy);
                return BitmapRows(bitmap);
            },
            &m_inks);
        // A stop may leave the picture unfinished without a problem text, so both are checked
        // before anything reaches the page.
        const bool isDone = m_problem.empty() && !IsProgressAborted();
        if (isDone) DrawFramePart(canvas, frame, bitmap);
        DeleteObject(bitmap);
        return isDone;
    }

    void TellAboutInks() const {
        if (m_inks.empty()) return;
        const std::string text =
            FillText(LoadString(kInksSavedText),
                     {LoadText(TheSoftProof().Choices().referenceProfile), m_quality.inkFolder});
        RunCustomAlert(m_owner, AlertIcon::Information, text, "", AlertButtons::Ok);
    }

    void ShowProblem() {
        // Without a text of its own the failure came from the printer, for instance when a page
        // couldn't be started, so the printer's error is shown.
        if (m_problem.empty()) return ShowPrintError(m_owner, m_printer);
        ShowNotPrinted(m_owner, m_problem);
    }

    const HWND m_owner;
    const PageLayout& m_layout;
    Printer& m_printer;
    const PrintQuality& m_quality;
    const bool m_isPdf;
    const LayoutPaper m_paper;
    std::vector<std::string> m_missing;
    std::vector<std::string> m_inks;  // files with the separated pictures
    std::string m_problem;
};

}  // namespace

bool PrintLayoutPages(HWND owner, const PageLayout& layout, const LayoutPrefs& prefs,
                      Printer& printer) {
    PrintRange range{.pages = layout.pageCount};
    // Taken before the dialog, which changes the printer; afterwards there would be nothing left
    // to compare the chosen paper with.
    const LayoutPaper shown = PaperOf(printer);
    if (!printer.RunPrintDialog(owner, &range)) return false;
    // A file with other paper that was chosen there is for this time only, also when it isn't made.
    struct OneDocument {
        ~OneDocument() { printer.AbortDoc(); }
        Printer& printer;
    };
    // From here each return calls AbortDoc, also after Run has ended or aborted its document, so
    // that call has to be harmless when no document is open.
    const OneDocument document{printer};
    // Saved before the questions, so the choice of printer is kept even when one of them is
    // answered with no.
    SavePrinter(printer);
    if (!AskAboutPaper(owner, shown, PaperOf(printer))) return false;
    const PrintQuality quality = MakeQuality(prefs, false);
    if (!AskAboutPictureProfile(owner, prefs, quality) ||
        !AskAboutProfile(owner, kNoPrinterProfileText, prefs.printerProfile, quality.printer))
        return false;
    // An empty folder here means that it couldn't be made. Giving up now avoids a print whose
    // separated pictures have nowhere to go.
    if (quality.isProofed && TheSoftProof().Choices().savesCmykImages &&
        quality.inkFolder.empty()) {
        ShowNotPrinted(owner,
                       FillText(LoadString(kNoInkFolderText), {TheSoftProof().CmykSaveFolder()}));
        return false;
    }
    return PrintJob(owner, layout, printer, quality, false).Run(range.chosen);
}

bool PrintLayoutAsPdf(HWND owner, const PageLayout& layout, const LayoutPrefs& prefs,
                      Printer& printer) {
    FileDialog dialog{.owner = owner,
                      .title = LoadString(kSavePdfText),
                      .folder = GetDocumentFolder(prefs),
                      .name = SplitPath(prefs.documentPath).name,
                      .filters = {{LoadString(kPdfFilterText), "*.pdf"}},
                      .extension = "pdf",
                      .save = true};
    const std::string path = ChooseFileToSave(dialog);
    if (path.empty()) return false;
    // Checked before the profiles are looked up and the printer is switched to the file.
    if (IsDiskAway(path)) {
        ShowNotPrinted(owner, LoadString(kDiskAwayProblem));
        return false;
    }
    const PrintQuality quality = MakeQuality(prefs, true);
    if (!AskAboutPictureProfile(owner, prefs, quality)) return false;
    // Whatever happens, the next print goes to paper again.
    struct PdfPrinting {
        ~PdfPrinting() { printer.PrintToPdf(""); }
        Printer& printer;
    };
    const PdfPrinting printing{printer};
    // The guard already exists at this point, so the path is emptied again on each way out, an
    // exception included. The switch must precede StartDoc, which the job calls.
    printer.PrintToPdf(path);
    std::vector<int> pages(layout.pageCount);
    // Pages are counted from 1: a layout of three gives 1, 2, 3. A PDF always gets them all, as no
    // range is asked for.
    std::iota(pages.begin(), pages.end(), 1);
    return PrintJob(owner, layout, printer, quality, true).Run(pages);
}

}  // namespace qm
