#include "windows/layout/open_layout.h"

#include <algorithm>
#include <chrono>
#include <map>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/text/text_with_files.h"
#include "engine/color/icc_profile.h"
#include "engine/color/profile_folders.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/formats/orientation_tag.h"
#include "engine/layout/frame_pictures.h"
#include "engine/proof/soft_proof.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/picture_identity.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"
#include "windows/layout/layout_texts.h"
#include "windows/print/page_drawing.h"
#include "windows/print/printer_settings.h"

namespace qm {
namespace {

constexpr int kCmCode = 1;              // of the general settings
constexpr uint64_t kStoreDelay = 3000;  // ms
constexpr double kUsualResolution = 300;

uint64_t Now() {
    using namespace std::chrono;
    return static_cast<uint64_t>(
        duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

}  // namespace

std::optional<PlacedPicture> ReadPlacedPicture(const std::string& path) {
    const std::optional<ImageFileSize> size = GetImageFileSize(path);
    if (!size) return std::nullopt;
    PlacedPicture picture{path, size->pixels, kUsualResolution, {}};
    if (size->resolution > 0) picture.resolution = size->resolution;
    if (const auto upright = ReadOrientationTag(path))
        picture.upright = ReduceOrientation(*upright);
    picture.identity = IdentifyPicture(path);
    return picture;
}

OpenLayout::OpenLayout(LayoutOffer offer)
    : prefs(LoadLayoutPrefs(gPreferenceFile, gGeneralSettings.generalMeasureUnits == kCmCode)),
      printer(LoadPrinter()),
      paper(PaperOf(printer)),
      templates(CreateTemplatesFolder().value_or("")),
      sources(std::move(offer.sources)),
      readClock(Now),
      m_findTurn(std::move(offer.findTurn)) {
    if (prefs.browserFolder.empty()) prefs.browserFolder = offer.folder;
}

void OpenLayout::LoadLast() {
    if (std::optional<PageLayout> last = LoadStoredLayout(gPreferenceFile))
        layout = std::move(*last);
    // Without its document these pages are the only ones.
    prefs.isSaved = prefs.isSaved && GetFileStatus(prefs.documentPath);
    FindMissingPictures(layout, SplitPath(prefs.documentPath).folder);
    FollowFiles();
}

// --- Changes --------------------------------------------------------------------------------

void OpenLayout::TakeUndoPoint() {
    prefs.isSaved = false;
    m_history.TakeUndoPoint(layout);
    m_otherDocument = {prefs.documentPath, prefs.documentFile};
}

void OpenLayout::Undo() {
    if (!m_history.Undo(layout)) return;
    prefs.isSaved = false;
    std::swap(prefs.documentPath, m_otherDocument.path);
    std::swap(prefs.documentFile, m_otherDocument.file);
    StoreSoon();
    changed();
}

bool OpenLayout::HasContent() const {
    for (int page = 1; page <= layout.pageCount; ++page) {
        if (!FramesOnPage(layout, page, FrameKind::kContent).empty()) return true;
    }
    return false;
}

void OpenLayout::SetDocument(const Document& document) {
    prefs.documentPath = document.path;
    prefs.documentFile = document.file;
    prefs.isSaved = true;
    StoreSoon();
}

bool OpenLayout::HasNewerDocument() const {
    // Earlier versions didn't note how they left it.
    return prefs.documentFile != FileMark() && GetFileStatus(prefs.documentPath) &&
           !IsMarkedFileThere(prefs.documentPath, prefs.documentFile);
}

void OpenLayout::GoBackTo(const Past& past) {
    layout = past.layout;
    m_history = past.history;
    m_otherDocument = past.otherDocument;
    prefs.isSaved = past.isSaved;
    changed();
}

// Further changes don't put it off, so that work without a pause is stored, too.
void OpenLayout::StoreSoon() {
    if (m_storeAt == 0) m_storeAt = readClock() + kStoreDelay;
}

void OpenLayout::StoreIfDue() {
    if (m_storeAt != 0 && readClock() >= m_storeAt) StoreNow();
}

bool OpenLayout::StoreNow() {
    m_storeAt = 0;
    // The settings name the document that "Save" replaces with this layout.
    ResourceBatch batch(gPreferenceFile);
    return StoreLayout(gPreferenceFile, layout) && SaveLayoutPrefs(gPreferenceFile, prefs) &&
           batch.Commit();
}

// --- Frames and pages -----------------------------------------------------------------------

LayoutFrame* OpenLayout::OnlySelected() {
    const std::vector<uint32_t> selected = Selected();
    return selected.size() == 1 ? layout.FindFrame(selected.front()) : nullptr;
}

void OpenLayout::GoToPage(int page) {
    if (page < 1 || page > layout.pageCount || page == layout.currentPage) return;
    layout.currentPage = page;
    changed();
}

void OpenLayout::InsertPageBehind() {
    InsertPage(layout, layout.currentPage);
    if (prefs.usesTemplateForNewPages) ApplyTemplate(layout.currentPage + 1, prefs.newPageTemplate);
}

void OpenLayout::AddPage() {
    InsertPageBehind();
    ++layout.currentPage;
}

bool OpenLayout::MayDeletePage(int page) {
    return FramesOnPage(layout, page, FrameKind::kContent).empty() ||
           Confirm(window, kDeleteFilledPageText);
}

void OpenLayout::TakePrinter() {
    const LayoutPaper before = std::exchange(paper, PaperOf(printer));
    if (paper == before) return;
    FitToNewPaper();
    changed();
}

void OpenLayout::FitToNewPaper() {
    if (FramesOutside(layout, paper.printable).empty()) return;
    ShowWarning(window, kFramesOutsideText);
    if (layout != m_fitted) TakeUndoPoint();
    BringFramesBack();
    m_fitted = layout;
}

void OpenLayout::OfferToBringFramesBack() {
    if (FramesOutside(layout, paper.printable).empty() || !Confirm(window, kLargerPaperText))
        return;
    if (!CanUndo()) TakeUndoPoint();  // else it leads to the layout before the loaded one
    BringFramesBack();
}

void OpenLayout::BringFramesBack() {
    for (const uint32_t frame : FramesOutside(layout, paper.printable))
        MoveFrameInside(layout, frame, paper.printable);
    StoreSoon();
    changed();
}

void OpenLayout::ShowColors() {
    if (!pictures) return;
    const auto path = [](const ProfileFilter& filter, const std::string& name) {
        return name.empty() ? "" : FindProfileByName(ListProfilesInColorDirectory(filter), name);
    };
    PictureColors colors{path({.colorSpace = kRgbSpace}, prefs.defaultProfile),
                         path({kOutputClass, kRgbSpace}, prefs.printerProfile), prefs.intent};
    SoftProofSettings& proof = TheSoftProof();
    proof.SetPrinterProfilePath(colors.printerProfile);
    if (IsProofed()) {
        proof.FollowWorkingSpace(gGeneralSettings);
        proof.UpdateProofTransforms();
        colors.processProfile =
            CreateProoftorchFolder().value_or("") + LoadText(proof.Choices().referenceProfile);
        colors.processIntent = proof.Choices().referenceIntent;
        colors.intent = proof.Choices().paperIntent;
    }
    pictures->SetColors(colors);
    changed();
}

bool OpenLayout::IsProofed() const {
    return TheSoftProof().IsSoftProofActive() && TheSoftProof().PrinterProfileExists();
}

// --- Pictures -------------------------------------------------------------------------------

Orientation OpenLayout::UprightOf(const std::string& path, const Orientation& inFile) const {
    return m_findTurn ? m_findTurn(path).value_or(inFile) : inFile;
}

std::vector<PlacedPicture> OpenLayout::ReadPictures(const std::vector<std::string>& paths) {
    std::vector<PlacedPicture> pictures;
    std::vector<std::string> unread;
    for (const std::string& path : paths) {
        std::optional<PlacedPicture> picture = ReadPlacedPicture(path);
        if (!picture) {
            unread.push_back(path);
            continue;
        }
        picture->upright = UprightOf(path, picture->upright);
        pictures.push_back(std::move(*picture));
    }
    if (!unread.empty()) ShowWarning(TextWithFileNames(kNotReadText, unread));
    return pictures;
}

void OpenLayout::FollowFiles() {
    std::map<std::string, std::optional<PlacedPicture>> files;
    bool isOther = pictures && pictures->ForgetChanged();
    for (PageLayout* const pages : {&layout, m_history.Other()}) {
        if (!pages) continue;
        for (const LayoutFrame& frame : pages->frames) {
            if (!frame.IsPicture() || frame.picturePath.empty()) continue;
            const auto [file, isNew] = files.try_emplace(frame.picturePath);
            if (isNew) file->second = ReadPlacedPicture(frame.picturePath);
            if (file->second) isOther |= FollowFile(*pages, frame.layerNumber, *file->second);
        }
    }
    if (!isOther) return;
    StoreSoon();
    changed();
}

void OpenLayout::FollowRenamed(const RenamedPaths& renamed) {
    if (PageLayout* const other = m_history.Other()) FollowMovedPictures(*other, renamed);
    if (!FollowMovedPictures(layout, renamed)) return;
    StoreSoon();
    changed();
}

bool OpenLayout::ConfirmPictures() {
    FollowFiles();
    const std::vector<std::string> others = FindOtherPictures(layout);
    if (others.empty()) return true;
    if (!MayUseChangedPictures(window, others)) return false;
    for (LayoutFrame& frame : layout.frames) {
        if (std::ranges::find(others, frame.picturePath) != others.end()) NotePicture(frame);
    }
    StoreSoon();
    return true;
}

PlacingRules OpenLayout::MakePlacingRules() {
    return {.paper = paper,
            .size = prefs.size,
            .slotFitting = prefs.slotFitting,
            .minimumBorder = prefs.minimumBorder,
            .measure = MeasureTextMm,
            .askForSpace =
                [this] {
                    changed();  // the page may have been filled just now
                    const int answer =
                        RunCustomAlert(window, AlertIcon::Question, LoadString(kNoSpaceText), "",
                                       AlertButtons::NewCancelOverlap);
                    return answer == 0 ? SpaceAnswer::kCancel : static_cast<SpaceAnswer>(answer);
                },
            .addPage = [this] { AddPage(); }};
}

bool OpenLayout::AddPicturesToPage(const std::vector<std::string>& paths, bool mayTurn) {
    const std::vector<PlacedPicture> found = ReadPictures(paths);
    if (found.empty()) return false;
    Edit([&] { PlacePictures(found, mayTurn); });
    return true;
}

void OpenLayout::PutPicturesOnPage(const std::vector<std::string>& paths, int page) {
    const std::vector<PlacedPicture> found = ReadPictures(paths);
    if (found.empty()) return;
    Edit([&] {
        const int shown = std::exchange(layout.currentPage, page);
        const int pages = layout.pageCount;
        PlacePictures(found, false);
        // New pages stand behind this one.
        layout.currentPage = shown + (shown > page ? layout.pageCount - pages : 0);
    });
}

void OpenLayout::PlacePictures(const std::vector<PlacedPicture>& pictures, bool mayTurn) {
    UnselectAll(layout);
    PicturePlacer placer(layout, MakePlacingRules());
    for (const PlacedPicture& picture : pictures) {
        const uint32_t frame = placer.PlacePicture(picture, {.mayTurn = mayTurn});
        if (frame == 0) break;
        if (pictures.size() == 1) layout.FindFrame(frame)->isSelected = true;
    }
}

// --- Templates ------------------------------------------------------------------------------

TemplateOptions OpenLayout::MakeTemplateOptions() const {
    return {.paper = paper,
            .minimumBorder = prefs.minimumBorder,
            .fitsToPaper = prefs.fitsTemplateToPaper,
            .slotFitting = prefs.slotFitting,
            .textStyle = prefs.defaultTextStyle};
}

void OpenLayout::ApplyTemplate(int page, const std::string& fileName) {
    const TemplateEntry* const entry = templates.FindByFile(fileName);
    if (entry) ApplyTemplateToPage(layout, page, entry->page, MakeTemplateOptions());
}

}  // namespace qm
