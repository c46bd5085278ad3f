#include "windows/batch/jobs/job_window.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/jobs.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/filled_text.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/batch/jobs/job.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/image/progress.h"
#include "engine/session/host_identity.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/session_stores.h"
#include "engine/source/session_view.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "platform/transfer.h"
#include "windows/batch/jobs/copy_groups_dialog.h"
#include "windows/batch/jobs/job_additions.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_lines.h"
#include "windows/batch/jobs/job_output_choice.h"
#include "windows/batch/jobs/job_run_check.h"
#include "windows/batch/jobs/missing_picture_dialog.h"
#include "windows/batch/jobs/multi_job_dialog.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
using namespace dialogs::jobs;
namespace {

constexpr unsigned kStateInterval = 250;  // ms
constexpr std::string_view kEntriesFormat = "application/x-qm-jobentries";

enum MenuEntry {
    kResetStatus = 3,
    kCloseJob = 40010,
    kCut = 40020,
    kNewJob = 40022,
    kSaveJob = 40023,
    kSaveJobAs = 40024,
    kMultiJob = 40025,
    kCopy = 40026,
    kPaste = 40027,
    kFirstOpen = 10000,  // the job's place in the list, from 1, is added
    kFirstDelete = 11000,
    kLastDelete = 11999,
};
enum Text {
    kCaption = 1607,
    kDeleteEntry = 1614,
    kEdit = 1615,
    kCopyParameters = 1616,
    kReset = 1617,
    kSaveAsPrompt = 1618,
    kReplaceJob = 1619,
    kNoJob = 1620,
    kHasChanged = 1621,
    kAllJobs = 1622,
    kDeleteAllJobs = 1623,
    kDeleteThisJob = 1624,
    kDeleteOtherJob = 1625,
    kCannotDelete = 61905,
    kCannotSave = 62411,
    kCannotOpen = 62412,
    kNameTooLong = 62413,
    kFirstMenuText = 62420,  // New, Open, Close, Save, Save as, Delete, Multi Job, Cut, Copy, Paste
};

bool gIsRunning = false;

// The mouse reaches this window also while the main window writes images. A job, or an entry that
// is edited, would take the picture away from them.
bool IsOtherWorkRunning() { return !gIsRunning && GetProgressWindow(); }

class JobWindow : public DialogPanelBase, private SessionView {
 public:
    JobWindow() : DialogPanelBase(GetMainWindow(), kDialog, false) {
        RememberPlace(DialogPlace::kJobs);
    }

    // All of it: entries, buttons, output.
    void Refresh();
    void ShowButtons();
    bool ConfirmSaveChanges();
    void Run(const std::vector<PlannedFile>& plan);
    void Show(std::optional<Job> job);
    bool Save(bool asksForName);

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

    bool HasJob() const { return gJob.has_value() && !gIsRunning; }
    bool IsIdle() const { return HasJob() && !IsEditingJobEntry(); }
    EntryChoice Selection() const;
    void Select(const EntryChoice& entries);
    void FillList();
    void ShowName();
    void ShowOutput();
    void RedrawLines();

    void RunMenu();
    void RunListMenu();
    void RunMenuCommand(int command);
    void OpenSavedJob(const std::string& name);
    void CloseOpenJob();
    void DeleteSavedJobs(int command);

    void Add(bool all);
    void DeleteSelectedEntries();
    bool CopySelectedEntries();
    void PasteClipboardEntries();
    void ResetSelectedStatus();
    void CopySettings();
    void EditSelected();
    void FollowSelection();
    void Start();
    unsigned Drop(const qm::Drop& drop);
    void AddDropped();

    std::vector<std::string> m_jobs;  // while a menu is open
    DroppedContent m_dropped;
};
std::unique_ptr<JobWindow> gWindow;

// --- What is shown ----------------------------------------------------------------------------

bool JobWindow::OnInitDialog() {
    AddOwnWindow(m_window);
    AddSessionWindow(this);
    LetMouseThroughProgress(m_window);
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
    return true;
}

void JobWindow::FillList() {
    const auto wanted = static_cast<int>(gJob ? gJob->entries.size() : 0);
    while (CountLines(m_window, kEntries) > wanted) RemoveLine(m_window, kEntries, wanted);
    while (CountLines(m_window, kEntries) < wanted) AddLine(m_window, kEntries, "");
}

void JobWindow::Refresh() {
    FillList();
    ShowName();
    ShowOutput();
    ShowButtons();
    RedrawLines();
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
    EnableItem(m_window, kStart, IsIdle() && !gJob->entries.empty());
    EnableItem(m_window, kStop, gIsRunning);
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
    if (!gIsRunning && !IsEditingJobEntry() && gJob && TakeJobThumbnails(*gJob)) RedrawLines();
    return true;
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

bool JobWindow::OnContextMenu(HWND control) {
    if (control != GetDlgItem(m_window, kEntries)) return false;
    RunListMenu();
    return true;
}

// --- Selection and entries ----------------------------------------------------------------------

EntryChoice JobWindow::Selection() const {
    const std::vector<int> lines = SelectedLines(m_window, kEntries);
    return {lines.begin(), lines.end()};
}

void JobWindow::Select(const EntryChoice& entries) {
    SelectNoLine(m_window, kEntries);
    for (const size_t entry : entries) AddToSelection(m_window, kEntries, static_cast<int>(entry));
}

void JobWindow::Add(bool all) {
    if (!IsIdle() || !CanAddFrames() || !AddFramesToJob(m_window, *gJob, all)) return;
    Refresh();
    ScrollToLine(m_window, kEntries, static_cast<int>(gJob->entries.size()) - 1);
}

unsigned JobWindow::Drop(const qm::Drop& drop) {
    if (gIsRunning || IsEditingJobEntry()) return DROPEFFECT_NONE;
    if (!gJob) gJob = MakeNewJob();
    m_dropped = TakeDropped(drop);
    Tasks()->Post([this] { AddDropped(); });
    return DROPEFFECT_COPY;
}

void JobWindow::AddDropped() {
    if (!IsIdle() || !AddDroppedToJob(m_window, std::exchange(m_dropped, {}), *gJob)) return;
    Refresh();
    ScrollToLine(m_window, kEntries, static_cast<int>(gJob->entries.size()) - 1);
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

bool JobWindow::CopySelectedEntries() {
    StoredJob copy{gJob->source, gJob->output, {}};
    for (const size_t entry : Selection()) copy.entries.push_back(gJob->entries[entry]);
    return !copy.entries.empty() &&
           SetClipboard({{std::string(kEntriesFormat), EncodeEntries(copy)}});
}

void JobWindow::PasteClipboardEntries() {
    const auto block = IsIdle() ? GetClipboard(kEntriesFormat) : std::nullopt;
    std::optional<StoredJob> pasted;
    if (block) pasted = DecodeEntries(*block);
    if (!pasted || pasted->source != gJob->source || pasted->entries.empty()) return;
    const EntryChoice selected = Selection();
    size_t place = selected.empty() ? gJob->entries.size() : selected.back() + 1;
    for (JobEntry& entry : pasted->entries) {
        MakeOutputNameUnique(*gJob, entry.Frame());
        gJob->entries.insert(gJob->entries.begin() + place++, std::move(entry));
    }
    gJob->isModified = true;
    StartJobThumbnailWorker(*gJob);
    Refresh();
}

void JobWindow::ResetSelectedStatus() {
    if (!HasJob()) return;
    for (const size_t place : Selection()) {
        JobStatus& status = gJob->entries[place].settings.status;
        if (std::exchange(status, JobStatus::kWaiting) != JobStatus::kWaiting)
            gJob->isModified = true;
    }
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
        changed.push_back(&entry);
    }
    {
        const MainWindowRest rest;
        RefreshEntries(changed);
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
    EntryChoice chosen = Selection();
    if (chosen.empty()) chosen = ChooseAllEntries(*gJob);
    const std::vector<PlannedFile> plan = PlanJob(*gJob, chosen);
    if (!ConfirmJobRun(m_window, FindJobProblems(*gJob, plan))) return;
    SetHelpLine("");
    Run(plan);
}

void JobWindow::Run(const std::vector<PlannedFile>& plan) {
    StopJobThumbnailWorker();
    std::vector<std::string> saved;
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
        };
        RunJobEntries(*gJob, plan, {.changed = show});
    }
    // Albums and the light table hear of nothing while the session is lent.
    if (!saved.empty()) TheSessionView().PicturesSaved(saved);
    StartJobThumbnailWorker(*gJob);
    Refresh();
}

// --- Saved jobs ---------------------------------------------------------------------------------

bool JobWindow::Save(bool asksForName) {
    const auto confirmReplacing = [this] {
        return MessageBox(m_window, LoadString(kReplaceJob), LoadString(kWarningTitle),
                          MB_OKCANCEL | MB_ICONWARNING) == IDOK;
    };
    std::string name = gJob->name;
    while (asksForName || !gJob->isSaved) {
        const auto typed = PromptForName(m_window, name, kSaveAsPrompt);
        if (!typed) return false;
        name = *typed;
        if (!IsJobName(name)) {
            ShowWarning(kNameTooLong);
            continue;
        }
        const bool isOwn = gJob->isSaved && name == gJob->name;
        if (isOwn || !JobExists(name) || confirmReplacing()) break;
    }
    if (name == gJob->name && HasNewerFile(*gJob) && !confirmReplacing()) return false;
    if (!qm::SaveJob(*gJob, name)) {
        ShowWarning(kCannotSave);
        return false;
    }
    ShowName();
    return true;
}

bool JobWindow::ConfirmSaveChanges() {
    if (!gJob || !gJob->isModified) return true;
    const int answer = MessageBox(m_window, FillText(LoadString(kHasChanged), {gJob->name}),
                                  LoadString(kCaption), MB_YESNOCANCEL | MB_ICONWARNING);
    return answer == IDNO || (answer == IDYES && Save(false));
}

void JobWindow::Show(std::optional<Job> job) {
    StopJobThumbnailWorker();
    if (gJob) SaveJobOutputSettings(gJob->output);
    gJob = std::move(job);
    if (gJob) StartJobThumbnailWorker(*gJob);
    Select({});
    Refresh();
}

void JobWindow::OpenSavedJob(const std::string& name) {
    if (!ConfirmSaveChanges()) return;
    bool isStopped = false;
    auto job = OpenJob(name, [&](const std::string& path) {
        MissingPicture found = RunMissingFileDialog(m_window, path);
        isStopped = found.answer == MissingPicture::kStop;
        return found;
    });
    if (job) {
        Show(std::move(job));
    } else if (!isStopped) {
        ShowWarning(kCannotOpen);
    }
}

void JobWindow::CloseOpenJob() {
    if (ConfirmSaveChanges()) Show(std::nullopt);
}

void JobWindow::DeleteSavedJobs(int command) {
    const bool deletesAll = command == kFirstDelete;
    const std::vector<std::string> names =
        deletesAll ? m_jobs : std::vector{m_jobs[command - kFirstDelete - 1]};
    const bool isOpen =
        gJob && gJob->isSaved && std::ranges::find(names, gJob->name) != names.end();
    const std::string question = deletesAll ? LoadString(kDeleteAllJobs)
                                 : isOpen   ? LoadString(kDeleteThisJob)
                                          : FillText(LoadString(kDeleteOtherJob), {names.front()});
    if (MessageBox(m_window, question, LoadString(kWarningTitle), MB_YESNO | MB_ICONWARNING) !=
        IDYES)
        return;
    std::string kept;
    for (const std::string& name : names) {
        if (!DeleteJob(name)) {
            kept += "\n" + name;
        } else if (isOpen && gJob && gJob->name == name) {
            Show(std::nullopt);
        }
    }
    if (!kept.empty()) ShowWarning(LoadString(kCannotDelete) + kept);
}

// --- Commands -----------------------------------------------------------------------------------

void JobWindow::RunMenu() {
    const auto text = [](int which) { return LoadString(kFirstMenuText + which); };
    const auto state = [](bool isAvailable) -> unsigned {
        return isAvailable ? MF_ENABLED : MF_GRAYED;
    };
    m_jobs = ScanJobsFolder();
    const auto listJobs = [&](int first) {
        const HMENU menu = CreatePopupMenu();
        if (m_jobs.empty()) AppendMenu(menu, MF_GRAYED, first, LoadString(kNoJob));
        if (!m_jobs.empty() && first == kFirstDelete) {
            AppendMenu(menu, MF_STRING, first, LoadString(kAllJobs));
            AppendMenu(menu, MF_SEPARATOR);
        }
        for (size_t i = 0; i < m_jobs.size(); ++i) {
            const bool isOpen = gJob && gJob->isSaved && gJob->name == m_jobs[i];
            AppendMenu(menu, first == kFirstOpen && isOpen ? MF_CHECKED : MF_STRING,
                       first + 1 + static_cast<int>(i), m_jobs[i]);
        }
        return menu;
    };
    const bool isFree = !IsEditingJobEntry();
    const HMENU menu = CreatePopupMenu();
    const HMENU open = listJobs(kFirstOpen), remove = listJobs(kFirstDelete);
    AppendMenu(menu, state(isFree), kNewJob, text(0) + "\tCtrl+N");
    AppendMenu(menu, open, text(1), state(isFree));
    AppendMenu(menu, MF_SEPARATOR);
    AppendMenu(menu, state(isFree && gJob), kCloseJob, text(2));
    AppendMenu(menu, state(isFree && gJob), kSaveJob, text(3) + "\tCtrl+S");
    AppendMenu(menu, state(isFree && gJob), kSaveJobAs, text(4));
    AppendMenu(menu, MF_SEPARATOR);
    AppendMenu(menu, remove, text(5), state(isFree));
    AppendMenu(menu, MF_SEPARATOR);
    AppendMenu(menu, state(isFree), kMultiJob, text(6));
    RECT button;
    GetWindowRect(GetDlgItem(m_window, kMenuButton), &button);
    const int command = TrackPopupMenu(menu, TPM_RETURNCMD, button.left, button.bottom, m_window);
    DestroyMenu(menu);
    if (command) RunMenuCommand(command);
}

void JobWindow::RunListMenu() {
    if (!HasJob() || IsOtherWorkRunning()) return;
    const size_t selected = Selection().size();
    const bool isEditing = IsEditingJobEntry();
    const HMENU menu = CreatePopupMenu();
    const auto add = [&](int command, const std::string& text, bool isAvailable,
                         bool isChecked = false) {
        AppendMenu(menu, (isAvailable ? MF_ENABLED : MF_GRAYED) | (isChecked ? MF_CHECKED : 0),
                   command, text);
    };
    add(kDeleteEntries, LoadString(kDeleteEntry), !isEditing && selected > 0);
    AppendMenu(menu, MF_SEPARATOR);
    add(kCut, LoadString(kFirstMenuText + 7) + "\tCtrl+X", !isEditing && selected > 0);
    add(kCopy, LoadString(kFirstMenuText + 8) + "\tCtrl+C", selected > 0);
    add(kPaste, LoadString(kFirstMenuText + 9) + "\tCtrl+V",
        !isEditing && IsClipboardFormatAvailable(kEntriesFormat));
    AppendMenu(menu, MF_SEPARATOR);
    add(kEditEntry, LoadString(kEdit), isEditing || selected == 1, isEditing);
    add(kCopySettings, LoadString(kCopyParameters), isEditing && selected > 1);
    AppendMenu(menu, MF_SEPARATOR);
    add(kResetStatus, LoadString(kReset), selected > 0);
    const POINT cursor = GetCursorPos();
    const int command = TrackPopupMenu(menu, TPM_RETURNCMD, cursor.x, cursor.y, m_window);
    DestroyMenu(menu);
    if (command) OnCommand(command, BN_CLICKED);
}

void JobWindow::RunMenuCommand(int command) {
    if (gIsRunning || IsEditingJobEntry()) return;
    if (command > kFirstOpen && command < kFirstDelete)
        return OpenSavedJob(m_jobs[command - kFirstOpen - 1]);
    if (command >= kFirstDelete && command <= kLastDelete) return DeleteSavedJobs(command);
    switch (command) {
        case kNewJob:
            if (ConfirmSaveChanges()) Show(MakeNewJob());
            return;
        case kCloseJob:
            return CloseOpenJob();
        case kSaveJob:
        case kSaveJobAs:
            if (gJob) Save(command == kSaveJobAs);
            return;
        case kMultiJob:
            return RunMultiJobDialog(m_window);
        default:
            return;
    }
}

bool JobWindow::OnCommand(int control, int notification) {
    if (IsOtherWorkRunning()) return true;
    if (control == kEntries) {
        if (notification == LBN_SELCHANGE) FollowSelection();
        if (notification == LBN_DBLCLK && !IsEditingJobEntry()) EditSelected();
        return true;
    }
    switch (control) {
        case kMenuButton:
            RunMenu();
            return true;
        case kAddFrame:
        case kAddAllFrames:
            Add(control == kAddAllFrames);
            return true;
        case kLightTable:
            PostCommand(GetMainWindow(), kLightTableCommand);
            return true;
        case kDeleteEntries:
            DeleteSelectedEntries();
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
            if (HasJob() && CopySelectedEntries() && control == kCut) DeleteSelectedEntries();
            return true;
        case kPaste:
            PasteClipboardEntries();
            return true;
        case IDCANCEL:
        case kCloseCommand:
            if (gIsRunning || IsEditingJobEntry()) return true;
            if (ConfirmSaveChanges()) {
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
        if (key.key == VK_DELETE) DeleteSelectedEntries();
        // Escape mustn't close a window that stays open beside the others.
        return key.key == VK_DELETE || key.key == VK_ESCAPE;
    }
    switch (key.key) {
        case 'N':
            RunMenuCommand(kNewJob);
            return true;
        case 'S':
            RunMenuCommand(kSaveJob);
            return true;
        case 'C':
            return OnCommand(kCopy, 1);
        case 'X':
            return OnCommand(kCut, 1);
        case 'V':
            return OnCommand(kPaste, 1);
        default:
            return false;
    }
}

// Without a question. What has a name that isn't free gets another one.
void KeepJob() {
    if (!gJob || !gJob->isModified) return;
    const bool isOwn = gJob->isSaved && !HasNewerFile(*gJob);
    std::string name = gJob->name;
    while (!isOwn && JobExists(name)) name += "+";
    if (!SaveJob(*gJob, name)) GetErrorLog().WriteErrorLog("KeepJob failed: " + name);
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
    if (gJob) SaveJobOutputSettings(gJob->output);
    gJob.reset();
}

bool SaveJobBeforeExit() {
    if (!gJob || !gJob->isModified) return true;
    OpenJobManager();
    return gWindow->ConfirmSaveChanges();
}

void RefreshJobWindow() {
    if (IsJobManagerOpen()) gWindow->Refresh();
}

void RefreshJobButtons() {
    if (IsJobManagerOpen()) gWindow->ShowButtons();
}

void RunPlannedFiles(const std::vector<PlannedFile>& plan) { gWindow->Run(plan); }
void ShowJob(std::optional<Job> job) { gWindow->Show(std::move(job)); }
bool ConfirmJobSaving() { return gWindow->ConfirmSaveChanges(); }

}  // namespace qm
