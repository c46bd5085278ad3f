#include "windows/batch/hot_folder_window.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/hot_folders.h"
#include "engine/base/error_log.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/formats/jpeg_options.h"
#include "engine/image/progress.h"
#include "engine/settings/general_settings.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/file_dialogs.h"
#include "windows/batch/hot_folder_handover.h"
#include "windows/formats/jpeg_options_dialog.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/notices/splash.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::hot_folders;
namespace {

constexpr unsigned kServerInterval = 500;  // ms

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
    kListUnreadable = 62419,
    kNone = 62480,
    kFirstSize = 62481,
    kNewFolder = 62484,
    kNotSaved = 62485,
};

struct FolderField {
    int text;
    int button;
    std::string HotFolderSettings::*path;
};
constexpr FolderField kFolderFields[] = {
    {1721, 1722, &HotFolderSettings::inputFolder},
    {1724, 1725, &HotFolderSettings::outputFolder},
    {1727, 1728, &HotFolderSettings::archiveFolder},
    {1730, 1731, &HotFolderSettings::errorFolder},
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

constexpr int kMostTypes = 2;  // TIFF and JPEG, as the document numbers them

JpegOptions GetJpegOptions(const HotFolderSettings& folder) {
    return {.version = static_cast<int16_t>(folder.jpegVersion),
            .quality = static_cast<int16_t>(folder.jpegQuality),
            .isBaseline = folder.jpegBaseline,
            .isOptimized = folder.jpegOptimizeCoding,
            .isProgressive = folder.jpegProgressive};
}

void SetJpegOptions(const JpegOptions& options, HotFolderSettings& folder) {
    folder.jpegVersion = static_cast<uint16_t>(options.version);
    folder.jpegQuality = static_cast<uint16_t>(options.quality);
    folder.jpegBaseline = options.isBaseline;
    folder.jpegOptimizeCoding = options.isOptimized;
    folder.jpegProgressive = options.isProgressive;
}

class HotFolderWindow : public DialogPanelBase, private ProgressSink {
 public:
    HotFolderWindow(HWND owner, std::vector<HotFolderSettings> folders)
        : DialogPanelBase(owner, kDialog, true), m_folders(std::move(folders)) {}

 protected:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;
    bool OnKey(const KeyInput& key) override { return key.IsPress(VK_ESCAPE); }

    // Null without an entry.
    HotFolderSettings* Selected();
    void FillList();
    void ShowFolder();
    void ReadChoice(int control, HotFolderSettings& folder);
    bool MakesPositives(const HotFolderSettings& folder) const;
    virtual void ShowState(int text, const std::string& file = {});
    virtual void ShowResults();
    void EnableControls();

    void AddFolder();
    void DeleteFolder();
    void ChooseFolder(const FolderField& field);
    bool Save();
    void Start();
    void Stop();
    void End();
    void ShowGuide() { PressHelpButton(kDialog, GetActiveWindow(), kGuide); }

    // The progress of the picture in work.
    void ShowLevel(const ProgressLevel* level, const std::string& text, uintptr_t) override {
        ShowStatus(level ? text : std::string());
    }
    void ShowFraction(double fraction, const std::string&) override {
        const double percent = std::clamp(fraction, 0.0, 1.0) * 100;
        ShowProgress(m_window, kBar, static_cast<int>(std::lround(percent)));
    }
    bool PollCancel() override;
    void ShowStatus(const std::string& text) override {
        SetItemTextIfChanged(m_window, kStep, text);
    }
    void ShowImage(const uint32_t* pixels, int width, int height) override;

    std::vector<HotFolderSettings> m_folders;
    std::vector<StoredSetInfo> m_settings;
    std::vector<StoredSetInfo> m_options;
    std::optional<HotFolderServer> m_server;  // while it runs
    bool m_isWorking = false;                 // at a picture
    bool m_isStopped = false;                 // by the person, while it works
    bool m_endsAfterWork = false;
    bool m_isWriting = false;  // the fields, by the window itself
};

HotFolderWindow* gHotFolderWindow = nullptr;

// --- The list and its fields ------------------------------------------------------------------

void FillSets(HWND window, int combo, const std::vector<StoredSetInfo>& sets,
              bool isNegativeWithout = false) {
    const auto add = [&](const StoredSetInfo& set) {
        const std::string word = set.isNegative ? LoadString(kNegative) : set.description;
        ComboAddString(window, combo, word.empty() ? set.name : set.name + " (" + word + ")");
    };
    add({.name = LoadString(kNone), .isNegative = isNegativeWithout});
    for (const StoredSetInfo& set : sets) add(set);
}

// 1 for none and for a set that is gone.
int FindSet(const std::vector<StoredSetInfo>& sets, int32_t id) {
    const auto found = std::ranges::find(sets, id, &StoredSetInfo::id);
    return found == sets.end() ? 1 : static_cast<int>(found - sets.begin()) + 2;
}

int32_t GetSet(const std::vector<StoredSetInfo>& sets, int position) {
    return position < 2 ? 0 : sets[position - 2].id;
}

bool HotFolderWindow::OnInitDialog() {
    m_settings = ListFrameSetInfos();
    m_options = ListOptionSetInfos();
    FillSets(m_window, kSettings, m_settings);
    // Without a set the options of the main window hold, which may still be those for negatives.
    FillSets(m_window, kOptions, m_options, gGeneralSettings.internalNegative);
    for (int size = 0; size < 3; ++size)
        ComboAddString(m_window, kSize, LoadString(kFirstSize + size));
    ComboAddString(m_window, kType, "TIFF");
    ComboAddString(m_window, kType, "JPEG");
    ShowProgress(m_window, kBar, 0);
    FillList();
    if (!m_folders.empty()) SelectLine(m_window, kFolders, 0);
    ShowFolder();
    ShowState(kStopped);
    return true;
}

HotFolderSettings* HotFolderWindow::Selected() {
    const std::optional<int> line = SelectedLine(m_window, kFolders);
    return line && *line < static_cast<int>(m_folders.size()) ? &m_folders[*line] : nullptr;
}

void HotFolderWindow::FillList() {
    ClearLines(m_window, kFolders);
    for (const HotFolderSettings& folder : m_folders) AddLine(m_window, kFolders, folder.name);
}

void HotFolderWindow::ShowFolder() {
    m_isWriting = true;
    const HotFolderSettings* const selected = Selected();
    const HotFolderSettings folder = selected ? *selected : HotFolderSettings();
    SetItemTextIfChanged(m_window, kName, folder.name);
    for (const FolderField& field : kFolderFields)
        SetItemTextIfChanged(m_window, field.text, folder.*field.path);
    for (const SwitchField& field : kSwitches)
        SetItemCheck(m_window, field.item, folder.*field.value);
    ComboSelect(m_window, kSettings, FindSet(m_settings, folder.settingId));
    ComboSelect(m_window, kOptions, FindSet(m_options, folder.optionId));
    ComboSelect(m_window, kSize, std::clamp(folder.imageSizeMode, 0, 2) + 1);
    // JPEG2000, which other programs choose, is none of the types that can be written.
    ComboSelect(m_window, kType, std::clamp(folder.outputFormat, 0, kMostTypes - 1) + 1);
    m_isWriting = false;
    EnableControls();
}

bool HotFolderWindow::MakesPositives(const HotFolderSettings& folder) const {
    const auto set = std::ranges::find(m_options, folder.optionId, &StoredSetInfo::id);
    return set != m_options.end() ? set->isNegative : gGeneralSettings.internalNegative != 0;
}

void HotFolderWindow::EnableControls() {
    const HotFolderSettings* const folder = Selected();
    const bool canEdit = folder && !m_server;
    for (const int item : {kName, kSettings, kOptions, kSize, kType})
        EnableItem(m_window, item, canEdit);
    for (const FolderField& field : kFolderFields) {
        EnableItem(m_window, field.text, canEdit);
        EnableItem(m_window, field.button, canEdit);
    }
    for (const SwitchField& field : kSwitches) EnableItem(m_window, field.item, canEdit);
    EnableItem(m_window, kCrops, canEdit && folder->settingId != 0);
    const bool writesJpeg =
        folder && (folder->outputFormat == 1 || folder->preferOriginalAsOutputFormat);
    EnableItem(m_window, kTypeOptions, canEdit && writesJpeg);
    EnableItem(m_window, kFolders, !m_server);
    EnableItem(m_window, kNew, !m_server && m_folders.size() < kMostHotFolders);
    EnableItem(m_window, kDelete, canEdit);
    EnableItem(m_window, kStart, !m_server && !m_folders.empty());
    EnableItem(m_window, kStop, m_server.has_value());
    const auto warn = [&](int item, bool isTrue) {
        ShowItemUnlessOffscreen(m_window, item, isTrue);
    };
    warn(kArchiveWarning, folder && folder->archiveFolder.empty());
    warn(kNegativeWarning, folder && MakesPositives(*folder));
}

// Only this one: what other programs have stored in the others stays until a person chooses.
void HotFolderWindow::ReadChoice(int control, HotFolderSettings& folder) {
    for (const FolderField& field : kFolderFields) {
        if (control == field.text) folder.*field.path = GetItemText(m_window, control);
    }
    for (const SwitchField& field : kSwitches) {
        if (control == field.item) folder.*field.value = IsItemChecked(m_window, control);
    }
    const auto chosen = [&] { return ComboGetSelection(m_window, control); };
    if (control == kSettings) folder.settingId = GetSet(m_settings, chosen());
    if (control == kOptions) folder.optionId = GetSet(m_options, chosen());
    if (control == kSize) folder.imageSizeMode = chosen() - 1;
    if (control == kType) folder.outputFormat = chosen() - 1;
}

void HotFolderWindow::AddFolder() {
    HotFolderSettings folder;
    folder.name = LoadString(kNewFolder);
    folder.isActive = 1;
    SetJpegOptions(JpegOptions(), folder);
    m_folders.push_back(folder);
    FillList();
    SelectLine(m_window, kFolders, static_cast<int>(m_folders.size()) - 1);
    ShowFolder();
    FocusItemAndSelect(m_window, kName);
}

void HotFolderWindow::DeleteFolder() {
    const HotFolderSettings* const selected = Selected();
    if (!selected) return;
    const auto line = static_cast<int>(selected - m_folders.data());
    m_folders.erase(m_folders.begin() + line);
    FillList();
    const int last = static_cast<int>(m_folders.size()) - 1;
    if (last >= 0) SelectLine(m_window, kFolders, std::min(line, last));
    ShowFolder();
}

void HotFolderWindow::ChooseFolder(const FolderField& field) {
    HotFolderSettings* const folder = Selected();
    if (!folder) return;
    const std::string chosen =
        BrowseForFolder(m_window, GetItemText(m_window, field.text - 1), folder->*field.path);
    if (!chosen.empty()) folder->*field.path = chosen;
    ShowFolder();
}

// --- The server ---------------------------------------------------------------------------------

void HotFolderWindow::ShowState(int text, const std::string& file) {
    SetItemTextIfChanged(m_window, kState, LoadString(text));
    SetItemTextIfChanged(m_window, kFile, file);
}

// It stays after the end, for those who come in the morning.
void HotFolderWindow::ShowResults() {
    const std::vector<std::string> names = m_server->Failures();
    std::string failures;
    for (const std::string& name : names) failures += (failures.empty() ? " (" : ", ") + name;
    if (!names.empty())
        failures = LoadString(kFailed) + " " + std::to_string(names.size()) + failures + ")";
    const std::string written =
        FillText(LoadString(kFilesWritten), {std::to_string(m_server->CountWritten())});
    SetItemTextIfChanged(m_window, kWritten, written);
    SetItemTextIfChanged(m_window, kFailures, failures);
    SetItemTextIfChanged(m_window, kLog, failures.empty() ? "" : GetErrorLogPath().value_or(""));
}

bool HotFolderWindow::Save() {
    if (SaveHotFolders(m_folders)) return true;
    ShowWarning(kNotSaved);
    return false;
}

void HotFolderWindow::Start() {
    if (m_server || !Save()) return;
    if (std::ranges::none_of(m_folders, [](const auto& folder) { return folder.isActive; })) {
        ShowWarning(kNoneActive);
        return;
    }
    if (const auto problem = FindHotFolderProblem(m_folders)) {
        SelectLine(m_window, kFolders, static_cast<int>(problem->folder));
        ShowFolder();
        std::string text = FillText(LoadString(kOfFolder), {m_folders[problem->folder].name});
        text += "\n" + LoadString(problem->text);
        if (!problem->name.empty()) text += "\n" + problem->name;
        ShowWarning(text);
        return;
    }
    m_server.emplace(m_folders);
    m_isStopped = false;
    EnableControls();
    ShowState(kWaiting);
    ShowResults();
    SetTimer(m_window, kServerTimer, kServerInterval);
}

void HotFolderWindow::Stop() {
    KillTimer(m_window, kServerTimer);
    m_isStopped = true;
    if (m_isWorking) return;  // the picture in work ends first
    m_server.reset();
    EnableControls();
    ShowState(kStopped);
}

bool HotFolderWindow::OnTimer(uintptr_t id) {
    if (id != kServerTimer || !m_server || m_isWorking) return false;
    KillTimer(m_window, kServerTimer);
    m_isWorking = true;
    ProgressSink* const windows = InstallProgressSink(this);
    try {
        const MainWindowRest rest;
        m_server->Step([this](const std::string& name) { ShowState(kProcessing, name); });
    } catch (const std::exception& error) {  // nobody is there to start it again
        GetErrorLog().WriteErrorLog(std::string("HotFolder Step failed: ") + error.what());
    }
    InstallProgressSink(windows);
    m_isWorking = false;
    ShowFraction(0, {});
    ShowImage(nullptr, 0, 0);
    ShowStatus({});
    ShowResults();
    if (m_isStopped) {
        Stop();
    } else {
        const std::string& missing = m_server->MissingFolder();
        ShowState(kWaiting, missing.empty() ? "" : LoadString(kNoFolder) + " " + missing);
        SetTimer(m_window, kServerTimer, kServerInterval);
    }
    if (m_endsAfterWork) End();
    return true;
}

bool HotFolderWindow::PollCancel() {
    LetWindowAnswer(m_window);
    if (IsQuitting()) Stop();
    return m_isStopped;
}

void HotFolderWindow::ShowImage(const uint32_t* pixels, int width, int height) {
    RECT area;
    if (!GetItemClientRect(m_window, kPicture, &area)) return;
    const DrawingContext dc(GetDlgItem(m_window, kPicture));
    FillItemRect(m_window, kPicture, nullptr, GetSysColor(COLOR_BTNFACE), dc);
    if (!pixels || width < 1 || height < 1) return;
    const PackedDib picture = CreateDib(height, width, 32, true);
    if (!picture) return;
    std::memcpy(GetDibBits(picture), pixels, sizeof(*pixels) * width * height);
    DrawOrientedDib(dc, picture, GetDibRect(picture), area, {});
}

// The picture in work is given up first; its original stays.
void HotFolderWindow::End() {
    if (m_isWorking) {
        Stop();
        m_endsAfterWork = true;
        return;
    }
    if (m_server) Stop();
    Save();
    m_done = true;
}

bool HotFolderWindow::OnCommand(int control, int notification) {
    if (m_isWriting) return true;
    for (const FolderField& field : kFolderFields) {
        if (control != field.button) continue;
        ChooseFolder(field);
        return true;
    }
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
            break;
    }
    HotFolderSettings* const folder = Selected();
    if (!folder || m_server) return true;
    switch (control) {
        case kFolders:
            if (notification == LBN_SELCHANGE) ShowFolder();
            return true;
        case kName:
            if (notification == EN_CHANGE) folder->name = GetItemText(m_window, kName);
            if (notification == EN_KILLFOCUS) {
                const auto line = static_cast<int>(folder - m_folders.data());
                FillList();
                SelectLine(m_window, kFolders, line);
            }
            return true;
        case kTypeOptions: {
            JpegOptions options = GetJpegOptions(*folder);
            if (ShowJpegOptionsDialog(m_window, &options)) SetJpegOptions(options, *folder);
            return true;
        }
        default:
            if (notification != CBN_SETFOCUS && notification != EN_SETFOCUS &&
                notification != EN_KILLFOCUS) {
                ReadChoice(control, *folder);
                EnableControls();
            }
            return true;
    }
}

// --- In the dialog of another library ----------------------------------------------------------

// Stays hidden: what it would show goes to that dialog, and comes back as requests.
class HiddenHotFolderWindow : public HotFolderWindow {
 public:
    HiddenHotFolderWindow(const HotFolderDialog& dialog, std::vector<HotFolderSettings> folders)
        : HotFolderWindow(nullptr, std::move(folders)), m_library(dialog) {}
    ~HiddenHotFolderWindow() override {
        if (gHidden == this) gHidden = nullptr;
        gRequests.store(nullptr);
    }

    // False when the dialog didn't open.
    bool RunUnseen() {
        // Without an owner it is no page, but a window that nobody shows.
        if (!OpenAsPage()) return false;
        const HeldBackWindows heldBack;
        gHidden = this;
        gRequests.store(Tasks());
        const auto handover = std::make_unique<HotFolderHandover>();
        StoreText(handover->title, GetWindowText(m_window));
        FillHotFolderHandover(m_folders, *handover);
        CloseSplash();
        m_dialog = m_library.open(*handover, TakeRequest);
        if (!m_dialog) return false;
        SetTimer(m_window, kDialogTimer, kServerInterval);
        if (!RunMessageLoop(m_done)) End();
        m_library.signal({.code = kHotFolderClose});
        return true;
    }

 private:
    static void Post(void (HiddenHotFolderWindow::*act)()) {
        PostRequest([act] { (gHidden->*act)(); });
    }
    static void PostRequest(std::function<void()> request) {
        if (const auto requests = gRequests.load()) requests->Post(std::move(request));
    }
    // The library may call on any thread.
    static void TakeRequest(const HotFolderRequest* request) {
        if (!request) return;
        switch (request->code) {
            case kHotFolderCloseRequest:
                return Post(&HiddenHotFolderWindow::End);
            case kHotFolderGuideRequest:
                return Post(&HiddenHotFolderWindow::ShowGuide);
            case kHotFolderStartRequest:
                return Post(&HiddenHotFolderWindow::Start);
            case kHotFolderStopRequest:
                return Post(&HiddenHotFolderWindow::Stop);
            case kHotFolderListRequest: {
                const auto& list = static_cast<const HotFolderList&>(*request);
                std::vector<HotFolderSettings> folders;
                for (int i = 0; i < std::min<int>(list.count, kHotFolderPlaces); ++i)
                    folders.push_back(ReadHotFolderEntry(list.entries[i]));
                return PostRequest([folders] { gHidden->TakeFolders(folders); });
            }
            case kHotFolderJpegOptionsRequest: {
                const auto& options = static_cast<const HotFolderOptions&>(*request);
                if (options.kind != HotFolderOptions().kind) return;
                return PostRequest([jpeg = options.jpeg] { gHidden->ChangeOptions(jpeg); });
            }
            default:
                return;
        }
    }

    void TakeFolders(const std::vector<HotFolderSettings>& folders) {
        if (m_server) return;
        m_folders = folders;
        Save();
    }
    void ChangeOptions(const HotFolderJpeg& jpeg) {
        if (m_server) return;
        HotFolderEntry entry;
        entry.jpeg = jpeg;
        HotFolderSettings folder = ReadHotFolderEntry(entry);
        JpegOptions options = GetJpegOptions(folder);
        if (!ShowJpegOptionsDialog(m_dialog, &options)) return;
        SetJpegOptions(options, folder);
        SayNumbers(kHotFolderJpegOptions, MakeHotFolderEntry(folder).jpeg);
    }

    void Say(HotFolderMessageCode code, const std::string& text) {
        CompanionMessage message{.code = code};
        StoreText(message.text, text);
        m_library.signal(message);
    }
    template <class Numbers>
    void SayNumbers(HotFolderMessageCode code, const Numbers& numbers) {
        CompanionMessage message{.code = code};
        std::memcpy(message.text.data(), &numbers, sizeof numbers);
        m_library.signal(message);
    }
    void ShowState(int text, const std::string& file) override {
        const bool isNew = text != std::exchange(m_state, text);
        if (!isNew || text == kStopped) return;
        Say(kHotFolderState, text == kProcessing ? "processing" : "waiting");
        Say(kHotFolderFile, file.empty() ? " " : file);
    }
    void ShowResults() override {
        if (!m_server->Failures().empty())
            Say(kHotFolderStep, LoadString(kFailed) + " " + m_server->Failures().back());
    }
    void ShowStatus(const std::string& text) override { Say(kHotFolderStep, text); }
    void ShowFraction(double fraction, const std::string&) override {
        SayNumbers(kHotFolderProgress, fraction);
    }
    void ShowImage(const uint32_t* pixels, int width, int height) override {
        if (!pixels || width < 1 || height < 1) return m_library.showImage(nullptr);
        const HotFolderImage size{width, height};
        const size_t count = static_cast<size_t>(width) * static_cast<size_t>(height);
        std::vector<uint32_t> block(sizeof size / sizeof *pixels + count);
        std::memcpy(block.data(), &size, sizeof size);
        std::copy_n(pixels, count, block.end() - count);
        m_library.showImage(reinterpret_cast<const HotFolderImage*>(block.data()));
    }
    bool PollCancel() override {
        LetWindowAnswer(m_dialog);
        Tasks()->Run();
        return HotFolderWindow::PollCancel();
    }

    bool OnTimer(uintptr_t id) override {
        // Without the dialog nobody could end this.
        if (id == kDialogTimer && !IsWindow(m_dialog)) End();
        return HotFolderWindow::OnTimer(id);
    }

    static inline HiddenHotFolderWindow* gHidden = nullptr;
    static inline std::atomic<std::shared_ptr<WindowTasks>> gRequests;

    const HotFolderDialog& m_library;
    HWND m_dialog;
    int m_state = kStopped;  // text
};

}  // namespace

void RunHotFolderWindow(HWND owner, const HotFolderDialog* dialog) {
    const auto folders = LoadHotFolders();
    if (!folders) {
        ShowWarning(kListUnreadable);
        return;
    }
    if (dialog) {
        HiddenHotFolderWindow window(*dialog, *folders);
        const ScopedValue<HotFolderWindow*> open(gHotFolderWindow, &window);
        if (window.RunUnseen()) return;
    }
    HotFolderWindow window(owner, *folders);
    const ScopedValue<HotFolderWindow*> open(gHotFolderWindow, &window);
    window.Run();
}

HWND GetHotFolderWindow() { return gHotFolderWindow ? gHotFolderWindow->Window() : HWND(); }

}  // namespace qm
