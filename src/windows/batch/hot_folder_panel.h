// The window of the hot folders itself, which `hot_folder_window.h` opens: the list, the settings
// of the selected folder, and the server at work with what it has done.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/batch/hot_folder_server.h"
#include "engine/image/progress.h"
#include "platform/base/files.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

class HotFolderPanel : public DialogPanelBase, private ProgressSink {
 public:
    HotFolderPanel(HWND owner, std::vector<HotFolderSettings> folders);

 protected:
    // How often the server looks into the folders.
    static constexpr unsigned kServerInterval = 500;  // ms

    void Start();
    // The picture in work is given up first; its original stays.
    void Stop();
    void End();
    bool Save();
    void ShowGuide();
    bool IsRunning() const { return m_server.has_value(); }

    bool OnTimer(uintptr_t id) override;

    // What people see of the server.
    enum class State { kStopped, kWaiting, kProcessing };
    // `detail`: the picture in work, or what the server waits for.
    virtual void ShowState(State state, const std::string& detail = {});
    virtual void ShowResults(int written, const std::vector<std::string>& failures);
    // The progress of the picture in work.
    void ShowStatus(const std::string& text) override;
    void ShowFraction(double fraction, const std::string& counter) override;
    void ShowImage(const uint32_t* pixels, int width, int height) override;
    bool PollCancel() override;

    std::vector<HotFolderSettings> m_folders;

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnKey(const KeyInput& key) override { return key.IsPress(VK_ESCAPE); }
    void ShowLevel(const ProgressLevel* level, const std::string& text, uintptr_t owner) override;

    // Null without an entry.
    HotFolderSettings* Selected();
    void Select(size_t folder);
    void FillList();
    void ShowFolder();
    void EnableControls();
    bool MakesPositives(const HotFolderSettings& folder) const;

    void AddFolder();
    void DeleteFolder();
    // False when the button isn't one of those that choose a folder.
    bool ChooseFolder(int button);
    void OnFolderCommand(int control, int notification, HotFolderSettings& folder);
    void ReadSetting(int control, HotFolderSettings& folder);

    void ReadChangedSets();
    bool ConfirmDeleting() const;
    void WorkOnNextPicture();

    std::vector<HotFolderSettings> m_stored;
    std::vector<StoredSetInfo> m_settingsSets;
    std::vector<StoredSetInfo> m_optionSets;
    std::optional<FileStatus> m_readStore;    // which has the sets
    std::optional<HotFolderServer> m_server;  // while it runs
    bool m_isWorking = false;                 // at a picture
    bool m_isStopped = false;                 // by the person, while it works
    bool m_endsAfterWork = false;
    bool m_isWriting = false;  // the fields, by the window itself
};

}  // namespace qm
