#include "windows/batch/hot_folder_panel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "dialogs/hot_folders.h"
#include "engine/base/error_log.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/filled_text.h"
#include "engine/film/film_stores.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "platform/front.h"
#include "platform/resources.h"
#include "windows/batch/file_dialogs.h"
#include "windows/formats/jpeg_options_dialog.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::hot_folders;
namespace {

enum Text {
    kNegative = 51,
    kNoFolder = 62401,
    kOfFolder = 62405,
    kWaiting = 62406,
    kProcessing = 62407,
    kStopped = 62408,
    kNoneActive = 62409,
    kFilesWritten = 62417,
    kFailed = 62418,
    kNoSet = 62480,
    kOriginalSizeAndResolution = 62481,
    kOriginalSize = 62482,
    kOriginalResolution = 62483,
    kNewFolder = 62484,
    kNotSaved = 62485,
    kFilesInFolder = 62602,
    kAskToDelete = 62822,
};

struct FolderField {
    int label;
    int text;
    int button;
    std::string HotFolderSettings::*path;
};
constexpr FolderField kFolderFields[] = {
    {kInputFolderLabel, kInputFolder, kChooseInputFolder, &HotFolderSettings::inputFolder},
    {kOutputFolderLabel, kOutputFolder, kChooseOutputFolder, &HotFolderSettings::outputFolder},
    {kArchiveFolderLabel, kArchiveFolder, kChooseArchiveFolder, &HotFolderSettings::archiveFolder},
    {kErrorFolderLabel, kErrorFolder, kChooseErrorFolder, &HotFolderSettings::errorFolder},
};

struct SwitchField {
    int item;
    uint8_t HotFolderSettings::*value;
};
constexpr SwitchField kSwitches[] = {
    {kActive, &HotFolderSettings::isActive},
    {kAdjusts, &HotFolderSettings::applyImageAuto},
    {kCrops, &HotFolderSettings::cropToScanFrame},
    {kKeepsType, &HotFolderSettings::preferOriginalAsOutputFormat},
};

// As the document numbers them.
constexpr int kTiffType = 0, kJpegType = 1;

// --- Combo boxes of sets: "none", then the sets ------------------------------------------------

void FillSets(HWND window, int combo, const std::vector<StoredSetInfo>& sets,
              bool isNegativeWithout = false) {
    const auto add = [&](const StoredSetInfo& set) {
        const std::string word = set.isNegative ? LoadString(kNegative) : set.description;
        ComboAddString(window, combo, word.empty() ? set.name : set.name + " (" + word + ")");
    };
    add({.name = LoadString(kNoSet), .isNegative = isNegativeWithout});
    for (const StoredSetInfo& set : sets) add(set);
}

// "None" also for a set that is gone.
void SelectSet(HWND window, int combo, const std::vector<StoredSetInfo>& sets, int32_t id) {
    const auto found = std::ranges::find(sets, id, &StoredSetInfo::id);
    ComboSelect(window, combo,
                found == sets.end() ? 1 : static_cast<int>(found - sets.begin()) + 2);
}

int32_t SelectedSet(HWND window, int combo, const std::vector<StoredSetInfo>& sets) {
    const int position = ComboGetSelection(window, combo);
    return position < 2 ? 0 : sets[position - 2].id;
}

}  // namespace

HotFolderPanel::HotFolderPanel(HWND owner, std::vector<HotFolderSettings> folders)
    : DialogPanelBase(owner, kDialog), m_folders(std::move(folders)), m_stored(m_folders) {}

bool HotFolderPanel::OnInitDialog() {
    m_settingsSets = ListFrameSetInfos();
    m_optionSets = ListOptionSetInfos();
    FillSets(m_window, kSettingsSets, m_settingsSets);
    // Without a set the options of the main window hold, which may still be those for negatives.
    FillSets(m_window, kOptionSets, m_optionSets, gGeneralSettings.internalNegative);
    for (const int size : {kOriginalSizeAndResolution, kOriginalSize, kOriginalResolution})
        ComboAddString(m_window, kSize, LoadString(size));
    ComboAddString(m_window, kType, "TIFF");
    ComboAddString(m_window, kType, "JPEG");
    ShowProgress(m_window, kProgressBar, 0);
    FillList();
    if (!m_folders.empty()) SelectLine(m_window, kFolders, 0);
    ShowFolder();
    ShowState(State::kStopped);
    return true;
}

bool HotFolderPanel::OnCommand(int control, int notification) {
    if (m_isWriting || ChooseFolder(control)) return true;
    switch (control) {
        case kStart:
            Start();
            return true;
        case kStop:
            Stop();
            return true;
        case kClose:
        case IDCANCEL:
        case kCloseCommand:
        case kQuitProgramCommand:
            End();
            return true;
        case kNew:
            AddFolder();
            return true;
        case kDelete:
            DeleteFolder();
            return true;
        default:
            if (HotFolderSettings* const folder = Selected(); folder && !IsRunning())
                OnFolderCommand(control, notification, *folder);
            return true;
    }
}

// --- The list and the settings of the selected folder ------------------------------------------

HotFolderSettings* HotFolderPanel::Selected() {
    const std::optional<int> line = SelectedLine(m_window, kFolders);
    return line && *line < static_cast<int>(m_folders.size()) ? &m_folders[*line] : nullptr;
}

void HotFolderPanel::Select(size_t folder) {
    SelectLine(m_window, kFolders, static_cast<int>(folder));
    ShowFolder();
}

void HotFolderPanel::FillList() {
    ClearLines(m_window, kFolders);
    for (const HotFolderSettings& folder : m_folders) AddLine(m_window, kFolders, folder.name);
}

void HotFolderPanel::ShowFolder() {
    m_isWriting = true;
    const HotFolderSettings* const selected = Selected();
    const HotFolderSettings folder = selected ? *selected : HotFolderSettings();
    SetItemTextIfChanged(m_window, kName, folder.name);
    for (const FolderField& field : kFolderFields)
        SetItemTextIfChanged(m_window, field.text, folder.*field.path);
    for (const SwitchField& field : kSwitches)
        SetItemCheck(m_window, field.item, folder.*field.value);
    SelectSet(m_window, kSettingsSets, m_settingsSets, folder.settingId);
    SelectSet(m_window, kOptionSets, m_optionSets, folder.optionId);
    ComboSelect(m_window, kSize, std::clamp(folder.imageSizeMode, 0, 2) + 1);
    // JPEG2000, which other programs choose, is none of the types that can be written.
    ComboSelect(m_window, kType, std::clamp(folder.outputFormat, kTiffType, kJpegType) + 1);
    m_isWriting = false;
    EnableControls();
}

void HotFolderPanel::EnableControls() {
    const HotFolderSettings* const folder = Selected();
    const bool canEdit = folder && !IsRunning();
    for (const int item : {kName, kSettingsSets, kOptionSets, kSize, kType})
        EnableItem(m_window, item, canEdit);
    for (const FolderField& field : kFolderFields) {
        EnableItem(m_window, field.text, canEdit);
        EnableItem(m_window, field.button, canEdit);
    }
    for (const SwitchField& field : kSwitches) EnableItem(m_window, field.item, canEdit);
    EnableItem(m_window, kCrops, canEdit && folder->settingId != 0);
    const bool writesJpeg =
        folder && (folder->outputFormat == kJpegType || folder->preferOriginalAsOutputFormat);
    EnableItem(m_window, kTypeOptions, canEdit && writesJpeg);
    EnableItem(m_window, kFolders, !IsRunning());
    EnableItem(m_window, kNew, !IsRunning() && m_folders.size() < kMostHotFolders);
    EnableItem(m_window, kDelete, canEdit);
    EnableItem(m_window, kStart, !IsRunning() && !m_folders.empty());
    EnableItem(m_window, kStop, IsRunning());
    ShowItemUnlessOffscreen(m_window, kArchiveWarning, folder && folder->archiveFolder.empty());
    ShowItemUnlessOffscreen(m_window, kNegativeWarning, folder && MakesPositives(*folder));
}

bool HotFolderPanel::MakesPositives(const HotFolderSettings& folder) const {
    const auto set = std::ranges::find(m_optionSets, folder.optionId, &StoredSetInfo::id);
    return set != m_optionSets.end() ? set->isNegative : gGeneralSettings.internalNegative != 0;
}

void HotFolderPanel::AddFolder() {
    HotFolderSettings folder;
    folder.name = LoadString(kNewFolder);
    const auto isTaken = [&] {
        return std::ranges::find(m_folders, folder.name, &HotFolderSettings::name) !=
               m_folders.end();
    };
    for (int number = 2; isTaken(); ++number)
        folder.name = LoadString(kNewFolder) + " " + std::to_string(number);
    folder.isActive = 1;
    SetJpegOptions(JpegOptions(), folder);
    m_folders.push_back(folder);
    FillList();
    Select(m_folders.size() - 1);
    FocusItemAndSelect(m_window, kName);
}

void HotFolderPanel::DeleteFolder() {
    const HotFolderSettings* const selected = Selected();
    if (!selected) return;
    if (!Confirm(FillText(LoadString(kAskToDelete), {selected->name}))) return;
    const auto place = static_cast<size_t>(selected - m_folders.data());
    m_folders.erase(m_folders.begin() + place);
    FillList();
    if (m_folders.empty()) {
        ShowFolder();
    } else {
        Select(std::min(place, m_folders.size() - 1));
    }
}

bool HotFolderPanel::ChooseFolder(int button) {
    const auto field = std::ranges::find(kFolderFields, button, &FolderField::button);
    if (field == std::end(kFolderFields)) return false;
    if (HotFolderSettings* const folder = Selected()) {
        const std::string title = GetItemText(m_window, field->label);
        const std::string chosen = BrowseForFolder(m_window, title, folder->*field->path);
        if (!chosen.empty()) folder->*field->path = chosen;
        ShowFolder();
    }
    return true;
}

void HotFolderPanel::OnFolderCommand(int control, int notification, HotFolderSettings& folder) {
    switch (control) {
        case kFolders:
            if (notification == LBN_SELCHANGE) ShowFolder();
            return;
        case kName:
            if (notification == EN_CHANGE) folder.name = GetItemText(m_window, kName);
            if (notification == EN_KILLFOCUS) {
                const auto line = static_cast<int>(&folder - m_folders.data());
                FillList();
                SelectLine(m_window, kFolders, line);
            }
            return;
        case kTypeOptions: {
            JpegOptions options = GetJpegOptions(folder);
            if (ShowJpegOptionsDialog(m_window, &options)) SetJpegOptions(options, folder);
            return;
        }
        default:
            if (notification == CBN_SETFOCUS || notification == EN_SETFOCUS ||
                notification == EN_KILLFOCUS)
                return;
            ReadSetting(control, folder);
            EnableControls();
    }
}

// Only this one: what other programs have stored in the others stays until a person chooses.
void HotFolderPanel::ReadSetting(int control, HotFolderSettings& folder) {
    for (const FolderField& field : kFolderFields) {
        if (control == field.text) folder.*field.path = GetItemText(m_window, control);
    }
    for (const SwitchField& field : kSwitches) {
        if (control == field.item) folder.*field.value = IsItemChecked(m_window, control);
    }
    if (control == kSettingsSets)
        folder.settingId = SelectedSet(m_window, kSettingsSets, m_settingsSets);
    if (control == kOptionSets) folder.optionId = SelectedSet(m_window, kOptionSets, m_optionSets);
    if (control == kSize) folder.imageSizeMode = ComboGetSelection(m_window, kSize) - 1;
    if (control == kType) folder.outputFormat = ComboGetSelection(m_window, kType) - 1;
}

// --- The server ---------------------------------------------------------------------------------

// The hot folders' own program has a copy, which leaves the store to the program beside it. There
// people go on improving their settings.
void HotFolderPanel::ReadChangedSets() {
    if (!gHostFlags.isHotFolderLauncher) return;
    CloseFilmStores();  // the next negative opens them again
    const std::optional<FileStatus> now = GetFileStatus(gPreferenceFile.Path());
    if (now == m_readStore) return;
    ResourceFile store;
    if (!store.OpenReadOnly(gPreferenceFile.Path()) || !store.IsSound()) return;
    gPreferenceFile.OpenCopy(store);
    m_readStore = now;
}

void HotFolderPanel::Start() {
    if (IsRunning() || !Save()) return;
    ReadChangedSets();
    if (std::ranges::none_of(m_folders, [](const auto& folder) { return folder.isActive; })) {
        ShowWarning(kNoneActive);
        return;
    }
    if (const auto problem = FindHotFolderProblem(m_folders)) {
        Select(problem->folder);
        std::string text = FillText(LoadString(kOfFolder), {m_folders[problem->folder].name});
        text += "\n" + LoadString(problem->text);
        if (!problem->name.empty()) text += "\n" + problem->name;
        ShowWarning(text);
        return;
    }
    if (!ConfirmDeleting()) return;
    ShowOutputNotes(FindHotFolderNotes(m_folders));
    m_server.emplace(m_folders);
    m_isStopped = false;
    EnableControls();
    ShowState(State::kWaiting);
    ShowResults(0, {});
    SetItemTextIfChanged(m_window, kProblem, "");
    SetTimer(m_window, kServerTimer, kServerInterval);
}

// Whoever starts a folder knows what will arrive, and may have forgotten what lies there.
bool HotFolderPanel::ConfirmDeleting() const {
    std::string found;
    for (const HotFolderSettings& folder : m_folders) {
        if (!folder.isActive || !folder.archiveFolder.empty()) continue;
        if (const size_t count = CountWaitingPictures(folder))
            found += "\n" + FillText(LoadString(kFilesInFolder),
                                     {folder.inputFolder, std::to_string(count)});
    }
    return found.empty() || RunCustomAlert(GetFrontWindow(), AlertIcon::Question,
                                           GetItemText(m_window, kArchiveWarning) + "\n" + found,
                                           "", AlertButtons::OkCancel) == 1;
}

bool HotFolderPanel::OnTimer(uintptr_t id) {
    if (id != kServerTimer || !IsRunning() || m_isWorking) return false;
    KillTimer(m_window, kServerTimer);
    const int written = m_server->CountWritten();
    const size_t failures = m_server->Failures().size();
    WorkOnNextPicture();
    if (m_isStopped) {
        Stop();
    } else {
        const std::string& missing = m_server->MissingFolder();
        ShowState(State::kWaiting, missing.empty() ? "" : LoadString(kNoFolder) + " " + missing);
        // Hundreds may arrive together.
        const bool goesOn =
            m_server->CountWritten() > written || m_server->Failures().size() > failures;
        SetTimer(m_window, kServerTimer, goesOn ? 1 : kServerInterval);
    }
    if (m_endsAfterWork) End();
    return true;
}

void HotFolderPanel::WorkOnNextPicture() {
    m_isWorking = true;
    ProgressSink* const windows = InstallProgressSink(this);
    try {
        const MainWindowRest rest;
        ReadChangedSets();
        m_server->Step([this](const std::string& name) { ShowState(State::kProcessing, name); });
    } catch (const std::exception& error) {  // nobody is there to start it again
        GetErrorLog().WriteErrorLog(std::string("HotFolder Step failed: ") + error.what());
    }
    InstallProgressSink(windows);
    m_isWorking = false;
    ShowFraction(0, {});
    ShowImage(nullptr, 0, 0);
    ShowStatus({});
    ShowResults(m_server->CountWritten(), m_server->Failures());
    std::string problem = m_server->LatestProblem();
    std::ranges::replace(problem, '\n', ' ');
    SetItemTextIfChanged(m_window, kProblem, problem);
}

void HotFolderPanel::Stop() {
    KillTimer(m_window, kServerTimer);
    m_isStopped = true;
    if (m_isWorking) return;  // the picture in work ends first
    m_server.reset();
    EnableControls();
    ShowState(State::kStopped);
}

void HotFolderPanel::End() {
    if (m_isWorking) {
        Stop();
        m_endsAfterWork = true;
        return;
    }
    if (IsRunning()) Stop();
    Save();
    m_done = true;
}

// Another run may have changed the list while this window was open.
bool HotFolderPanel::Save() {
    if (m_folders == m_stored) return true;
    if (!SaveHotFolders(m_folders)) {
        ShowWarning(TextWithWriteObstacle(kNotSaved, gPreferenceFile.Path()));
        return false;
    }
    m_stored = m_folders;
    return true;
}

void HotFolderPanel::ShowGuide() { PressHelpButton(kDialog, GetActiveWindow(), kGuide); }

// --- What people see of it ----------------------------------------------------------------------

void HotFolderPanel::ShowState(State state, const std::string& detail) {
    const int text = state == State::kStopped   ? kStopped
                     : state == State::kWaiting ? kWaiting
                                                : kProcessing;
    SetItemTextIfChanged(m_window, kState, LoadString(text));
    SetItemTextIfChanged(m_window, kFile, detail);
}

// It stays after the end, for those who come in the morning.
void HotFolderPanel::ShowResults(int written, const std::vector<std::string>& failures) {
    std::string failed;
    for (const std::string& name : failures) failed += (failed.empty() ? "" : ", ") + name;
    if (!failures.empty())
        failed = LoadString(kFailed) + " " + std::to_string(failures.size()) + " (" + failed + ")";
    SetItemTextIfChanged(m_window, kWritten,
                         FillText(LoadString(kFilesWritten), {std::to_string(written)}));
    SetItemTextIfChanged(m_window, kFailures, failed);
    SetItemTextIfChanged(m_window, kLog, failures.empty() ? "" : GetErrorLogPath().value_or(""));
}

void HotFolderPanel::ShowLevel(const ProgressLevel* level, const std::string& text, uintptr_t) {
    ShowStatus(level ? text : std::string());
}

void HotFolderPanel::ShowStatus(const std::string& text) {
    SetItemTextIfChanged(m_window, kStep, text);
}

void HotFolderPanel::ShowFraction(double fraction, const std::string&) {
    const double percent = std::clamp(fraction, 0.0, 1.0) * 100;
    ShowProgress(m_window, kProgressBar, static_cast<int>(std::lround(percent)));
}

void HotFolderPanel::ShowImage(const uint32_t* pixels, int width, int height) {
    RECT area;
    if (!GetItemClientRect(m_window, kPicture, &area)) return;
    const DrawingContext dc(GetDlgItem(m_window, kPicture));
    FillItem(m_window, kPicture, GetSysColor(COLOR_BTNFACE), dc);
    if (!pixels || width < 1 || height < 1) return;
    const PackedDib picture = CreateDib({width, height});
    if (!picture) return;
    std::memcpy(GetDibBits(picture), pixels, sizeof(*pixels) * width * height);
    DrawWorkingDib(dc, picture, area);
}

bool HotFolderPanel::PollCancel() {
    LetWindowAnswer(m_window);
    if (IsQuitting()) Stop();
    return m_isStopped;
}

}  // namespace qm
