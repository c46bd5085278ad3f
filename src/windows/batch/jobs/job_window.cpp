#include "windows/batch/jobs/job_window.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/jobs.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/filled_text.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/image/progress.h"
#include "engine/session/host_identity.h"
#include "engine/source/rename_follower.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "platform/transfer.h"
#include "windows/batch/jobs/copy_groups_dialog.h"
#include "windows/batch/jobs/job_additions.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_lines.h"
#include "windows/batch/jobs/job_menu.h"
#include "windows/batch/jobs/job_output_choice.h"
#include "windows/batch/jobs/job_run_check.h"
#include "windows/batch/jobs/job_thumbnails.h"
#include "windows/batch/jobs/missing_picture_dialog.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::jobs;
namespace {

constexpr unsigned kStateInterval = 250;  // ms
constexpr std::chrono::seconds kKeepingInterval{5};
constexpr std::string_view kEntriesFormat = "application/x-qm-jobentries";

// Of the menu of the list; the others are buttons, too.
enum ListCommand {
    kResetStatus = 3,
    kCut = 40020,
    kCopy = 40026,
    kPaste = 40027,
};
enum Text {
    kDeleteText = 1614,
    kEditText = 1615,
    kCopySettingsText = 1616,
    kResetStatusText = 1617,
    kCutText = 62427,
    kCopyText = 62428,
    kPasteText = 62429,
    kSelectedHaveRun = 62491,
    kAllHaveRun = 62492,
};

bool gIsRunning = false;

// The mouse reaches this window also while the main window writes images. A job, or an entry that
// is edited, would take the picture away from them.
bool IsOtherWorkRunning() { return !gIsRunning && GetProgressWindow(); }

class JobWindow : public DialogPanelBase, private SessionView {
 public:
    JobWindow() : DialogPanelBase(GetMainWindow(), kDialog) { RememberPlace(DialogPlace::kJobs); }

    void Show(std::optional<Job> job);
    // All of it: entries, buttons, output.
    void Refresh();
    void ShowButtons();
    std::vector<std::string> Run(const std::vector<PlannedFile>& plan,
                                 const std::function<void()>& keep);

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;
    bool OnKey(const KeyInput& key) override;
    bool OnMeasureItem(MEASUREITEMSTRUCT& item) override;
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override;
    bool OnContextMenu(HWND control) override;
    bool OnDestroy() override;

    void SettingsChanged() override { Refresh(); }  // units
    void FrameListChanged() override { ShowButtons(); }
    void ImageChanged() override { ShowButtons(); }

    void FillList();
    void ShowName();
    void ShowNumberToWrite();
    void ShowOutput();
    void RedrawLines();
    bool TakeThumbnails();  // of the lines in sight; true when any has changed
    void RunListMenu();

    bool HasJob() const { return gJob.has_value() && !gIsRunning; }
    bool IsIdle() const { return HasJob() && !IsEditingJobEntry(); }
    EntryChoice Selection() const;
    EntryChoice ChosenEntries() const;  // that "Start" writes if they wait
    void Select(const EntryChoice& entries);

    void Add(bool all);
    unsigned Drop(const qm::Drop& drop);
    void AddDropped();
    void ShowAddedEntries();
    void AskToDeleteEntries();
    void DeleteSelectedEntries();
    bool CopySelectedEntries(bool isCut);
    void PasteClipboardEntries();
    void ResetSelectedStatus();
    void CopySettings();
    void EditSelected();
    void FollowSelection();

    void Start();
    void KeepAfterAWhile(const std::function<void()>& keep);

    const RenameFollower m_renames{[this](const RenamedPaths&) { Refresh(); }};
    bool m_isCut = false;  // what can be pasted: it comes back with its files, once
    bool m_hasRunSinceCut = false;
    std::string m_startText;  // what the button is called
    DroppedContent m_dropped;
    std::chrono::steady_clock::time_point m_keptAt;
};
std::unique_ptr<JobWindow> gWindow;

// --- What is shown ----------------------------------------------------------------------------

bool JobWindow::OnInitDialog() {
    m_startText = GetItemText(m_window, kStart);
    AddOwnWindow(m_window);
    AddSessionWindow(this);
    LetMouseThroughProgress(m_window);
    if (!gJob) gJob = FindUnsavedJob();
    if (!gJob) gJob = MakeNewJob();
    RegisterDragDrop(GetDlgItem(m_window, kEntries),
                     {.over = [this](const qm::Drop& drop) -> unsigned {
                          return !gIsRunning && !IsEditingJobEntry() && CanDropOnJobList(drop)
                                     ? DROPEFFECT_COPY
                                     : DROPEFFECT_NONE;
                      },
                      .drop = [this](const qm::Drop& drop) { return Drop(drop); }});
    Refresh();
    SetTimer(m_window, kStateTimer, kStateInterval);
    return false;
}

bool JobWindow::OnDestroy() {
    StopJobThumbnailWorker();
    RemoveSessionWindow(this);
    KeepUnsavedJob();
    return true;
}

void JobWindow::Show(std::optional<Job> job) {
    StopJobThumbnailWorker();
    m_isCut = false;  // files stay with their job
    gJob = std::move(job);
    KeepUnsavedJob();
    if (gJob) StartJobThumbnailWorker(*gJob);
    Select({});
    Refresh();
}

void JobWindow::Refresh() {
    FillList();
    ShowName();
    ShowOutput();
    ShowButtons();
    RedrawLines();
}

void JobWindow::FillList() {
    const auto wanted = static_cast<int>(gJob ? gJob->entries.size() : 0);
    while (CountLines(m_window, kEntries) > wanted) RemoveLine(m_window, kEntries, wanted);
    while (CountLines(m_window, kEntries) < wanted) AddLine(m_window, kEntries, "");
}

void JobWindow::RedrawLines() { InvalidateRect(GetDlgItem(m_window, kEntries)); }

void JobWindow::ShowName() {
    const std::string name = gJob ? gJob->name + (gJob->isModified ? " *" : "") : std::string();
    SetItemTextIfChanged(m_window, kJobName, name);
}

void JobWindow::ShowButtons() {
    const size_t selected = Selection().size();
    const bool canAdd = IsIdle() && CanAddFrames();
    const bool isEditing = IsEditingJobEntry();
    EnableItem(m_window, kAddFrame, canAdd);
    EnableItem(m_window, kAddAllFrames, canAdd);
    EnableItem(m_window, kLightTable, IsIdle());
    EnableItem(m_window, kDeleteEntries, IsIdle() && selected > 0);
    EnableItem(m_window, kEditEntry, HasJob() && (isEditing || selected == 1));
    SetItemCheck(m_window, kEditEntry, isEditing);
    EnableItem(m_window, kCopySettings, HasJob() && isEditing && selected > 1);
    EnableItem(m_window, kSelectAll, HasJob() && !gJob->entries.empty());
    EnableItem(m_window, kEntries, HasJob());
    EnableItem(m_window, kOutputSettings, IsIdle());
    EnableItem(m_window, kMenuButton, !gIsRunning);
    const bool canStart = IsIdle() && !gJob->entries.empty();
    EnableItem(m_window, kStart, canStart);
    SetDefaultButton(m_window, canStart ? kStart : kOutputSettings);
    ShowNumberToWrite();
    EnableItem(m_window, kStop, gIsRunning);
}

// A click on the list selects an entry, and then only that one is written.
void JobWindow::ShowNumberToWrite() {
    // Lines of entries that are gone may still be there.
    const auto number = std::ranges::count_if(ChosenEntries(), [](size_t entry) {
        return entry < gJob->entries.size() && IsToBeWritten(gJob->entries[entry]);
    });
    SetItemTextIfChanged(m_window, kStart,
                         m_startText + (number > 0 ? " (" + std::to_string(number) + ")" : ""));
}

void JobWindow::ShowOutput() {
    const JobOutputTexts texts = gJob ? DescribeJobOutput(*gJob) : JobOutputTexts();
    SetItemTextIfChanged(m_window, kOutputFolder, texts.folder);
    SetItemTextIfChanged(m_window, kNamePreview, texts.name);
    SetItemTextIfChanged(m_window, kFileType, texts.type);
}

bool JobWindow::OnTimer(uintptr_t id) {
    if (id != kStateTimer) return false;
    ShowName();
    // A run that failed has left it like this.
    if (!gIsRunning && !IsWindowEnabled(GetDlgItem(m_window, kMenuButton))) Refresh();
    if (!gIsRunning && !IsEditingJobEntry() && gJob && TakeThumbnails()) RedrawLines();
    KeepAfterAWhile(KeepUnsavedJob);
    return true;
}

void JobWindow::KeepAfterAWhile(const std::function<void()>& keep) {
    const auto now = std::chrono::steady_clock::now();
    if (now - m_keptAt < kKeepingInterval) return;
    keep();
    m_keptAt = now;
}

bool JobWindow::TakeThumbnails() {
    RECT list;
    GetItemClientRect(m_window, kEntries, &list);
    const int height = std::max(GetJobLineHeight(GetDlgItem(m_window, kEntries)), 1);
    const auto top = static_cast<size_t>(std::max(GetTopLine(m_window, kEntries), 0));
    return TakeJobThumbnails(*gJob, top, top + static_cast<size_t>(list.bottom / height) + 2);
}

bool JobWindow::OnMeasureItem(MEASUREITEMSTRUCT& item) {
    if (item.CtlID != kEntries) return DialogPanelBase::OnMeasureItem(item);
    item.itemHeight = GetJobLineHeight(GetDlgItem(m_window, kEntries));
    return true;
}

bool JobWindow::OnDrawItem(const DRAWITEMSTRUCT& item) {
    if (item.CtlID != kEntries) return DialogPanelBase::OnDrawItem(item);
    const auto place = static_cast<size_t>(item.itemID);
    if (gJob && place < gJob->entries.size())
        DrawJobListItem(item, gJob->entries[place], GetEditedEntry() == place);
    return true;
}

// --- Commands -----------------------------------------------------------------------------------

bool JobWindow::OnCommand(int control, int notification) {
    if (IsOtherWorkRunning()) return true;
    if (control == kEntries) {
        if (notification == LBN_SELCHANGE) FollowSelection();
        if (notification == LBN_DBLCLK && !IsEditingJobEntry()) EditSelected();
        return true;
    }
    switch (control) {
        case kMenuButton:
            RunJobMenu(kMenuButton);
            return true;
        case kAddFrame:
        case kAddAllFrames:
            Add(control == kAddAllFrames);
            return true;
        case kLightTable:
            PostCommand(GetMainWindow(), kLightTableCommand);
            return true;
        case kDeleteEntries:
            AskToDeleteEntries();
            return true;
        case kEditEntry:
            EditSelected();
            return true;
        case kCopySettings:
            CopySettings();
            return true;
        case kSelectAll:
        case kSelectAllCommand:
            if (HasJob()) SelectAllLines(m_window, kEntries);
            ShowButtons();
            return true;
        case kOutputSettings:
            if (IsIdle() && ChooseJobOutput(m_window, *gJob)) Refresh();
            return true;
        case kStart:
            Start();
            return true;
        case kStop:
            SetProgressAborted(true);
            return true;
        case kResetStatus:
            ResetSelectedStatus();
            return true;
        case kCopy:
        case kCut:
            if (HasJob() && CopySelectedEntries(control == kCut) && control == kCut)
                DeleteSelectedEntries();
            return true;
        case kPaste:
            PasteClipboardEntries();
            return true;
        case IDCANCEL:
        case kCloseCommand:
            if (gIsRunning || IsEditingJobEntry()) return true;
            if (ConfirmJobSaving()) {
                Show(std::nullopt);
                m_done = true;
            }
            return true;
        default:
            return false;
    }
}

bool JobWindow::OnKey(const KeyInput& key) {
    if (!key.isPressed || key.keys & MK_ALT) return false;
    if (!(key.keys & MK_CONTROL)) {
        if (key.key == VK_DELETE) AskToDeleteEntries();
        // Escape mustn't close a window that stays open beside the others.
        return key.key == VK_DELETE || key.key == VK_ESCAPE;
    }
    switch (key.key) {
        case 'N':
            StartNewJob();
            return true;
        case 'S':
            SaveOpenJob();
            return true;
        case 'C':
            return OnCommand(kCopy, BN_CLICKED);
        case 'X':
            return OnCommand(kCut, BN_CLICKED);
        case 'V':
            return key.isRepeated || OnCommand(kPaste, BN_CLICKED);
        default:
            return false;
    }
}

bool JobWindow::OnContextMenu(HWND control) {
    if (control != GetDlgItem(m_window, kEntries)) return false;
    if (HasJob() && !IsOtherWorkRunning()) RunListMenu();
    return true;
}

void JobWindow::RunListMenu() {
    const size_t selected = Selection().size();
    const bool isEditing = IsEditingJobEntry();
    const bool canRemove = !isEditing && selected > 0;
    const bool canPaste = !isEditing && IsClipboardFormatAvailable(kEntriesFormat);
    PopupMenu menu;
    menu.Add(kDeleteEntries, kDeleteText, {.isEnabled = canRemove});
    menu.AddLine();
    menu.Add(kCut, kCutText, {.isEnabled = canRemove, .key = "Ctrl+X"});
    menu.Add(kCopy, kCopyText, {.isEnabled = selected > 0, .key = "Ctrl+C"});
    menu.Add(kPaste, kPasteText, {.isEnabled = canPaste, .key = "Ctrl+V"});
    menu.AddLine();
    menu.Add(kEditEntry, kEditText,
             {.isEnabled = isEditing || selected == 1, .isChecked = isEditing});
    menu.Add(kCopySettings, kCopySettingsText, {.isEnabled = isEditing && selected > 1});
    menu.AddLine();
    menu.Add(kResetStatus, kResetStatusText, {.isEnabled = selected > 0});
    if (const int command = menu.Choose(m_window, GetCursorPos())) OnCommand(command, BN_CLICKED);
}

// --- Selection and entries ----------------------------------------------------------------------

EntryChoice JobWindow::Selection() const {
    const std::vector<int> lines = SelectedLines(m_window, kEntries);
    return {lines.begin(), lines.end()};
}

EntryChoice JobWindow::ChosenEntries() const {
    const EntryChoice selected = Selection();
    return selected.empty() && gJob ? ChooseAllEntries(*gJob) : selected;
}

void JobWindow::Select(const EntryChoice& entries) {
    SelectNoLine(m_window, kEntries);
    for (const size_t entry : entries) AddToSelection(m_window, kEntries, static_cast<int>(entry));
}

void JobWindow::Add(bool all) {
    if (IsIdle() && CanAddFrames() && AddFramesToJob(m_window, *gJob, all)) ShowAddedEntries();
}

unsigned JobWindow::Drop(const qm::Drop& drop) {
    if (gIsRunning || IsEditingJobEntry()) return DROPEFFECT_NONE;
    if (!gJob) gJob = MakeNewJob();
    m_dropped = TakeDropped(drop);
    Tasks()->Post([this] { AddDropped(); });
    return DROPEFFECT_COPY;
}

void JobWindow::AddDropped() {
    if (IsIdle() && AddDroppedToJob(m_window, std::exchange(m_dropped, {}), *gJob))
        ShowAddedEntries();
}

void JobWindow::ShowAddedEntries() {
    Select({});  // else "Start" would leave them out
    Refresh();
    ScrollToLine(m_window, kEntries, static_cast<int>(gJob->entries.size()) - 1);
}

// What was done for them in the job can't be brought back, unless they have been cut.
void JobWindow::AskToDeleteEntries() {
    constexpr int kQuestion = 62821;
    const size_t count = IsIdle() ? Selection().size() : 0;
    if (count > 0 && Confirm(FillText(LoadString(kQuestion), {std::to_string(count)})))
        DeleteSelectedEntries();
}

void JobWindow::DeleteSelectedEntries() {
    const EntryChoice chosen = Selection();
    if (!IsIdle() || chosen.empty()) return;
    for (auto entry = chosen.rbegin(); entry != chosen.rend(); ++entry)
        gJob->entries.erase(gJob->entries.begin() + *entry);
    gJob->isModified = true;
    Select({});
    Refresh();
}

bool JobWindow::CopySelectedEntries(bool isCut) {
    if (Selection().empty()) return false;
    StoredJob copy{gJob->source, gJob->output, {}};
    for (const size_t entry : Selection()) copy.entries.push_back(gJob->entries[entry]);
    m_isCut = isCut;
    m_hasRunSinceCut = false;
    return SetClipboard({{std::string(kEntriesFormat), EncodeEntries(copy)}});
}

void JobWindow::PasteClipboardEntries() {
    const auto block = IsIdle() ? GetClipboard(kEntriesFormat) : std::nullopt;
    std::optional<StoredJob> pasted;
    if (block) pasted = DecodeEntries(*block);
    if (!pasted || pasted->source != gJob->source || pasted->entries.empty()) return;
    for (JobEntry& entry : pasted->entries) {
        if (!m_isCut) entry.ForgetFile();  // copies get files of their own
        // Others may have replaced its file.
        if (m_hasRunSinceCut) WriteAgain(entry);
    }
    m_isCut = false;
    const EntryChoice selected = Selection();
    InsertEntries(*gJob, selected.empty() ? gJob->entries.size() : selected.back() + 1, *pasted);
    StartJobThumbnailWorker(*gJob);
    Refresh();
}

void JobWindow::ResetSelectedStatus() {
    if (!HasJob()) return;
    ResetEntries(m_window, Selection(), *gJob);
    Refresh();
}

void JobWindow::CopySettings() {
    const std::optional<size_t> edited = GetEditedEntry();
    if (!edited || Selection().size() < 2) return;
    const auto groups = AskEntryGroups(m_window);
    if (!groups) return;
    const JobEntry from = GetEditedState();
    std::vector<JobEntry*> changed;
    for (const size_t place : Selection()) {
        if (place == *edited) continue;
        JobEntry& entry = gJob->entries[place];
        CopyEntryGroups(*groups, from, entry);
        entry.corrected = nullptr;  // those that aren't made now follow after the edit
        changed.push_back(&entry);
    }
    {
        const MainWindowRest rest;
        RefreshEntries(changed, std::chrono::seconds(1));
    }
    gJob->isModified = true;
    Refresh();
}

void JobWindow::EditSelected() {
    if (!HasJob()) return;
    if (IsEditingJobEntry()) return AskAndEndEditing();
    const EntryChoice chosen = Selection();
    if (chosen.size() != 1) return;
    // Entries are edited in the main window, in whose place the light table may stand. The edit
    // begins when the main window has come back with its own picture.
    if (!IsWindowVisible(GetMainWindow())) {
        if (!IsHostLightTableLauncher()) SendCommand(GetMainWindow(), kLightTableCommand);
        if (IsWindowVisible(GetMainWindow())) PostCommand(m_window, kEditEntry);
        return;
    }
    StartEditingEntry(chosen.front());
    ShowButtons();
}

// While an entry is edited, a click on another one goes on with that.
void JobWindow::FollowSelection() {
    const std::optional<size_t> edited = GetEditedEntry();
    const EntryChoice chosen = Selection();
    if (edited && std::ranges::find(chosen, *edited) == chosen.end()) {
        if (chosen.size() != 1 || !StartEditingEntry(chosen.front())) Select({*edited});
    }
    ShowButtons();
}

// --- Running ------------------------------------------------------------------------------------

void JobWindow::Start() {
    if (!IsIdle()) return;
    const bool hasSelection = !Selection().empty();
    std::vector<PlannedFile> plan = PlanJob(*gJob, ChosenEntries());
    if (plan.empty()) {
        const int text = hasSelection ? kSelectedHaveRun : kAllHaveRun;
        return ShowNothingToRun(m_window, text, LoadString(kResetStatusText));
    }
    const size_t before = gJob->entries.size();
    const bool isStopped = !FindJobPictures(m_window, {{*gJob, plan}});
    Refresh();
    if (gJob->entries.size() != before) Select(hasSelection ? EntriesOf(plan) : EntryChoice());
    if (isStopped || !ConfirmJobRun(m_window, FindJobProblems(*gJob, plan)) ||
        !MayReplaceResults(m_window, {{*gJob, plan}})) {
        return;
    }
    ShowOutputNotes(FindJobNotes(*gJob, plan));
    SetHelpLine("");
    ShowJobFailures(Run(plan, KeepUnsavedJob));
}

std::vector<std::string> JobWindow::Run(const std::vector<PlannedFile>& plan,
                                        const std::function<void()>& keep) {
    StopJobThumbnailWorker();
    m_hasRunSinceCut = true;
    const int lastNumber = gJob->output.options.counterOffset;
    std::vector<std::string> saved, problems;
    {
        const ScopedValue running(gIsRunning, true);
        ShowButtons();
        const MainWindowRest rest;
        const auto show = [&](size_t entry) {
            // With the last results above it.
            ScrollToLine(m_window, kEntries, static_cast<int>(std::max<size_t>(entry, 2)) - 2);
            RedrawLines();
            UpdateWindow(m_window);
            if (gJob->entries[entry].Status() == JobStatus::kDone)
                saved.push_back(std::ranges::find(plan, entry, &PlannedFile::entry)->path);
            KeepAfterAWhile(keep);  // after a crash the next run goes on here
        };
        const auto fail = [&](const std::string& problem) { problems.push_back(problem); };
        RunJobEntries(*gJob, plan, {.changed = show, .failed = fail});
    }
    // Corrections of an older job are no series to go on with.
    if (gJob->output.options.counterOffset != lastNumber) SaveJobOutputSettings(gJob->output);
    // Albums and the light table hear of nothing while the session is lent.
    if (!saved.empty()) TheSessionView().PicturesSaved(saved);
    StartJobThumbnailWorker(*gJob);
    Refresh();
    return problems;
}

// Stops a run. An unsaved job stays open without the window.
void CloseJobManager() {
    if (gIsRunning) SetProgressAborted(true);
    if (gWindow) gWindow->Close();
}

bool IsJobManagerOpen() { return static_cast<bool>(GetJobWindow()); }

}  // namespace

void OpenJobManager() {
    if (gWindow && !gWindow->Window()) gWindow.reset();
    if (!gWindow) gWindow = std::make_unique<JobWindow>();
    gWindow->Open();
}

HWND GetJobWindow() { return gWindow ? gWindow->Window() : HWND(); }
bool IsJobRunning() { return gIsRunning; }

void ShutDownJobManager() {
    EndEditingEntry();
    if (IsQuitting()) KeepJob();
    CloseJobManager();
    gWindow.reset();
    const bool isLost = IsQuitting() && gJob && gJob->isModified;  // it couldn't be saved
    gJob.reset();
    if (!isLost) KeepUnsavedJob();
}

bool SaveJobBeforeExit() {
    if (!gJob || !gJob->isModified) return true;
    OpenJobManager();
    return ConfirmJobSaving();
}

void RefreshJobWindow() {
    if (IsJobManagerOpen()) gWindow->Refresh();
}

void RefreshJobButtons() {
    if (IsJobManagerOpen()) gWindow->ShowButtons();
}

std::vector<std::string> RunPlannedFiles(const std::vector<PlannedFile>& plan,
                                         const std::function<void()>& keep) {
    return gWindow->Run(plan, keep);
}
void ShowJob(std::optional<Job> job) { gWindow->Show(std::move(job)); }

}  // namespace qm
