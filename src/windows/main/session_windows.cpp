#include "windows/main/session_windows.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/filled_text.h"
#include "engine/lighttable/album_file.h"
#include "engine/preview/preview.h"
#include "engine/session/host_identity.h"
#include "engine/settings/session_stores.h"
#include "engine/support/support_log.h"
#include "platform/failures.h"
#include "platform/front.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/hot_folder_window.h"
#include "windows/color/assign_profile_dialog.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/kit/notices/splash.h"
#include "windows/layout/layout_window.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/dialogs/about_dialog.h"
#include "windows/main/dialogs/changed_picture.h"
#include "windows/main/dialogs/support_dialog.h"
#include "windows/main/main_dialog.h"
#include "windows/main/picture_requests.h"
#include "windows/main/preview/asked_picture.h"
#include "windows/main/print_actions.h"

namespace qm {
namespace {

// Present: no sound at the end of a batch.
constexpr FourCharCode kSilenceType = MakeFourCharCode("BatS");
constexpr int32_t kSilenceId = 1;

constexpr int kInitializing = 16202;  // text

std::vector<SessionView*> gSessionWindows;

// The name or number of the files and their folder.
std::string DescribeSavedPictures(const std::set<std::string>& paths) {
    constexpr int kFileWritten = 60368, kFilesWritten = 62417;
    const std::string& first = *paths.begin();
    const std::string folder = RemovePathFileName(first);
    const bool isInOneFolder = std::ranges::all_of(
        paths, [&](const std::string& path) { return RemovePathFileName(path) == folder; });
    const std::string text =
        paths.size() == 1 ? FillText(LoadString(kFileWritten), {ExtractPathFileName(first)})
                          : FillText(LoadString(kFilesWritten), {std::to_string(paths.size())});
    return isInOneFolder ? text + " (" + folder + ")" : text;
}

class ModuleView : public SessionView {
 public:
    void FrameChanged() override { TellAll(&SessionView::FrameChanged); }
    void FrameListChanged() override { TellAll(&SessionView::FrameListChanged); }
    void ImageChanged() override { TellAll(&SessionView::ImageChanged); }
    void OrientationChanged() override { TellAll(&SessionView::OrientationChanged); }
    void SettingsChanged() override { TellAll(&SessionView::SettingsChanged); }
    void PreviewChanged(const RECT& rect) override { TellAll(&SessionView::PreviewChanged, rect); }
    void PicturesSaved(const std::vector<std::string>& paths) override {
        // Several jobs that run one after the other have news together.
        if (LatestNews().empty()) m_saved.clear();
        m_saved.insert(paths.begin(), paths.end());
        ShowNews(DescribeSavedPictures(m_saved));
        AddSavedPicturesToAlbums(paths);
        TellAll(&SessionView::PicturesSaved, paths);
    }

    bool ChooseImageProfile(ProfileQuestion& question) override {
        std::optional<AskedPicture> shown;  // unless it is open already
        if (!HasPreview()) shown.emplace(question.imagePath);
        return AskImageProfile(GetFrontWindow(), question);
    }
    bool KeepsFrames(const std::string& path) override {
        return AskWhetherToKeepFrames(GetFrontWindow(), path);
    }
    bool HasDisplay() override { return qm::HasDisplay(); }
    bool IsSupportWanted() override { return AreKeysHeld({VK_SHIFT, 'S', 'F'}); }
    void OfferSupport() override { RunSupportDialog(); }
    bool RunMainWindow() override {
        const std::optional<std::string> desktop =
            AreKeysHeld({VK_CONTROL}) ? GetDesktopFolder() : std::nullopt;
        SupportLog log(desktop ? *desktop : GetMakerDataFolder().value_or(""));
        log.WriteSupportLog(GetHostSignature(), IsKeyDown(VK_SHIFT));
        log.WriteCompanionVersion(GetCompanionLibraryVersion());
        const CompanionApplication companion;
        PaintSplash();
        const bool delivers = RunMainDialog();
        log.WriteSettings(gFrameList);
        log.CloseSupportLog();
        return delivers;
    }
    bool CloseMainWindow() override {
        LeavePageLayout();
        const HWND main = GetMainWindow();
        return PostClose(main ? main : GetHotFolderWindow());
    }
    std::shared_ptr<void> AnswerSecondStarts() override {
        if (!StartWindows()) return nullptr;
        auto requests = std::make_shared<PictureRequests>();
        return requests->IsListening() ? requests : nullptr;
    }
    bool EndProgram() override {
        PostQuitMessage(0);
        return true;
    }
    bool KeepsFrameBatch() override { return IsKeyDown(VK_SHIFT); }
    void FrameBatchEnded() override;
    void ShowAbout(bool asSplash) override {
        if (asSplash) {
            if (!IsHostLightTableLauncher()) ShowSplash(kInitializing);
            // The preferences, which are read next, depend on it.
            LoadCompanionLibrary();
            PaintSplash();
        } else {
            ShowAboutDialog(GetActiveWindow(), false);
        }
    }
    void CloseSplash() override { qm::CloseSplash(); }

 private:
    template <class... Parameters, class... Arguments>
    static void TellAll(void (SessionView::*change)(Parameters...), const Arguments&... arguments) {
        // Windows may come and go meanwhile.
        for (SessionView* window : std::vector(gSessionWindows)) {
            if (std::ranges::find(gSessionWindows, window) != gSessionWindows.end())
                (window->*change)(arguments...);
        }
    }

    std::set<std::string> m_saved;
};

void ModuleView::FrameBatchEnded() {
    const bool wasSilent = ViewResource(gPreferenceFile, kSilenceType, kSilenceId).has_value();
    bool playSound = !wasSilent;
    if (playSound) MessageBeep();
    RunBatchEndDialog(GetFrontWindow(), playSound);
    if (playSound && wasSilent) RemoveResource(gPreferenceFile, kSilenceType, kSilenceId);
    constexpr uint8_t kNothing[] = {0};
    if (!playSound) AddResource(gPreferenceFile, kSilenceType, kSilenceId, kNothing, "");
}

void ShowFailure(const std::exception& problem) {
    GetErrorLog().WriteErrorLog(std::string("A command failed: ") + problem.what());
    ShowError(TextOfException(problem));
}

const bool gInstalledByLoading = (InstallWindows(), true);

}  // namespace

void AddSessionWindow(SessionView* window) { gSessionWindows.push_back(window); }
void RemoveSessionWindow(SessionView* window) { std::erase(gSessionWindows, window); }

void InstallWindows() {
    static ModuleView view;
    InstallSessionView(&view);
    InstallAlertWindows();
    InstallProgressWindows();
    InstallPrintActions();
    InstallFailureHandler(ShowFailure);
    SetLanguage(DesktopLanguage());
}

}  // namespace qm
