#include "windows/batch/hot_folder_window.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/scoped_value.h"
#include "engine/base/text/text_cut.h"
#include "platform/front.h"
#include "platform/resources.h"
#include "windows/batch/hot_folder_handover.h"
#include "windows/batch/hot_folder_panel.h"
#include "windows/formats/jpeg_options_dialog.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/splash.h"

namespace qm {
namespace {

constexpr int kFailed = 62418, kListUnreadable = 62419;  // texts

HotFolderPanel* gOpenPanel = nullptr;

// Works unseen for the dialog of another library: what it would show goes to that dialog, and what
// people do there comes back as requests.
class UnseenHotFolderPanel : public HotFolderPanel {
 public:
    UnseenHotFolderPanel(const HotFolderDialog& library, std::vector<HotFolderSettings> folders)
        : HotFolderPanel(nullptr, std::move(folders)), m_library(library) {}
    ~UnseenHotFolderPanel() override {
        if (gUnseen == this) gUnseen = nullptr;
        gRequests.store(nullptr);
    }

    // False when the dialog didn't open.
    bool RunUnseen() {
        // Without an owner it is no page, but a window that nobody shows.
        if (!OpenAsPage()) return false;
        const HeldBackWindows heldBack;
        gUnseen = this;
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
    // --- What the dialog asks for ---

    // The library may call on any thread.
    static void TakeRequest(const HotFolderRequest* request) {
        if (!request) return;
        switch (request->code) {
            case kHotFolderCloseRequest:
                return Post([] { gUnseen->End(); });
            case kHotFolderGuideRequest:
                return Post([] { gUnseen->ShowGuide(); });
            case kHotFolderStartRequest:
                return Post([] { gUnseen->Start(); });
            case kHotFolderStopRequest:
                return Post([] { gUnseen->Stop(); });
            case kHotFolderListRequest: {
                const auto& list = static_cast<const HotFolderList&>(*request);
                std::vector<HotFolderSettings> folders;
                for (int i = 0; i < std::min<int>(list.count, kHotFolderPlaces); ++i)
                    folders.push_back(ReadHotFolderEntry(list.entries[i]));
                return Post([folders] { gUnseen->TakeFolders(folders); });
            }
            case kHotFolderJpegOptionsRequest: {
                const auto& options = static_cast<const HotFolderOptions&>(*request);
                if (options.kind != HotFolderOptions().kind) return;
                return Post([jpeg = options.jpeg] { gUnseen->ChangeOptions(jpeg); });
            }
            default:
                return;
        }
    }
    static void Post(std::function<void()> request) {
        if (const auto requests = gRequests.load()) requests->Post(std::move(request));
    }

    void TakeFolders(const std::vector<HotFolderSettings>& folders) {
        if (IsRunning()) return;
        m_folders = folders;
        Save();
    }
    void ChangeOptions(const HotFolderJpeg& jpeg) {
        if (IsRunning()) return;
        HotFolderEntry entry;
        entry.jpeg = jpeg;
        HotFolderSettings folder = ReadHotFolderEntry(entry);
        JpegOptions options = GetJpegOptions(folder);
        if (!ShowJpegOptionsDialog(m_dialog, &options)) return;
        SetJpegOptions(options, folder);
        SayNumbers(kHotFolderJpegOptions, MakeHotFolderEntry(folder).jpeg);
    }

    // --- What the dialog is told ---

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
    void ShowState(State state, const std::string& detail) override {
        const bool isSame = state == m_state && detail == m_detail;
        m_state = state;
        m_detail = detail;
        if (isSame || state == State::kStopped) return;
        Say(kHotFolderState, state == State::kProcessing ? "processing" : "waiting");
        Say(kHotFolderFile, detail.empty() ? " " : detail);
    }
    void ShowResults(int, const std::vector<std::string>& failures) override {
        if (!failures.empty()) Say(kHotFolderStep, LoadString(kFailed) + " " + failures.back());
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
        return HotFolderPanel::PollCancel();
    }
    bool OnTimer(uintptr_t id) override {
        // Without the dialog nobody could end this.
        if (id == kDialogTimer && !IsWindow(m_dialog)) End();
        return HotFolderPanel::OnTimer(id);
    }

    static inline UnseenHotFolderPanel* gUnseen = nullptr;
    static inline std::atomic<std::shared_ptr<WindowTasks>> gRequests;

    const HotFolderDialog& m_library;
    HWND m_dialog;
    State m_state = State::kStopped;
    std::string m_detail;
};

}  // namespace

void RunHotFolderWindow(HWND owner, const HotFolderDialog* dialog) {
    const auto folders = LoadHotFolders();
    if (!folders) {
        ShowWarning(kListUnreadable);
        return;
    }
    if (dialog) {
        UnseenHotFolderPanel panel(*dialog, *folders);
        const ScopedValue<HotFolderPanel*> open(gOpenPanel, &panel);
        if (panel.RunUnseen()) return;
    }
    HotFolderPanel panel(owner, *folders);
    const ScopedValue<HotFolderPanel*> open(gOpenPanel, &panel);
    panel.Run();
}

HWND GetHotFolderWindow() { return gOpenPanel ? gOpenPanel->Window() : HWND(); }

}  // namespace qm
