/*
 * Checks how files of an earlier version are moved from an old folder to the current ones. Each
 * test writes small text files in the old layout, runs one migration function and reads the files
 * at their new places. What is already there must win over older files, and files of other devices
 * must stay where they are.
 */
#include "engine/settings/store_migration.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/settings/device_file_names.h"
#include "support/data_home.h"

namespace qm {
namespace {

// Counts alerts instead of showing them. It takes the place of the installed sink for its lifetime
// and puts that one back in the destructor, as the pointer to this object would otherwise dangle.
class CountingAlerts : public AlertSink {
 public:
    CountingAlerts() : m_before(InstallAlertSink(this)) {}
    ~CountingAlerts() override { InstallAlertSink(m_before); }
    int Show(const AlertRequest&) override { return ++count; }
    int count = 0;

 private:
    AlertSink* m_before;
};

class StoreMigrationTest : public testing::Test {
 protected:
    void Write(const std::string& path, const std::string& content) {
        // An ofstream creates no folders, and without them the write would fail silently.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path) << content;
    }
    static std::string Read(const std::string& path) {
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    test::DataHome m_home;
    CountingAlerts m_alerts;
    // Initialised from m_home, so it has to be declared after it.
    const std::string m_old = m_home.Folder().File("plugin/Quillomere/");
};

TEST_F(StoreMigrationTest, MovesPreferencesOnce) {
    const std::string name = GetAppPrefFileName();
    Write(m_old + "Prefs/" + name, "old");
    Write(m_old + "Jobs/one/job.qmj", "job");
    MovePreferenceFileToPrefs(m_old);
    EXPECT_EQ(Read(*CreatePrefsFolder() + name), "old");
    EXPECT_EQ(Read(*GetProductDataFolder() + "Jobs/one/job.qmj"), "job");
    EXPECT_EQ(m_alerts.count, 1);

    // Settings of the current version are never replaced.
    Write(m_old + "Prefs/" + name, "older");
    // Preferences directly in the old folder are a second possible source; neither may replace the
    // new file.
    Write(m_old + name, "oldest");
    MovePreferenceFileToPrefs(m_old);
    EXPECT_EQ(Read(*CreatePrefsFolder() + name), "old");
    // Nothing was moved this time, so there is no further alert.
    EXPECT_EQ(m_alerts.count, 1);
}

TEST_F(StoreMigrationTest, MovesTheFilesOfOneDevice) {
    const std::string device = "photo.jpg";
    Write(m_old + "Prefs/" + GetDevicePrefFileName(device), "frames");
    const std::string preview = GetPreviewTempFileName(device, {});
    const std::string other = GetPreviewTempFileName("other.jpg", {});
    Write(m_old + "Previews/" + preview, "preview");
    Write(m_old + "Previews/" + other, "preview");
    MoveSessionFileToPrefs(device, m_old);
    EXPECT_EQ(Read(*CreatePrefsFolder() + GetDevicePrefFileName(device)), "frames");
    EXPECT_EQ(Read(*CreatePreviewsFolder() + preview), "preview");
    // The preview of another device is still in the old folder.
    EXPECT_EQ(Read(m_old + "Previews/" + other), "preview");
}

TEST_F(StoreMigrationTest, FindsStoresOfRenamedDevices) {
    const std::string folder = *CreatePrefsFolder();
    Write(folder + "QM (EPSON SCANNER GT-9600).prf", "frames");
    // The maker is spelled differently and the model has a word more; what both names share is
    // GT-9600 at the end.
    MigrateScannerModelFiles("Epson", "Expr800 GT-9600");
    EXPECT_EQ(Read(folder + "QM (Epson Expr800 GT-9600).prf"), "frames");
}

}  // namespace
}  // namespace qm
