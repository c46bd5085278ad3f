/*
 * Checks what OpenPreferenceFile does when the store can't be used as usual: another run holds it,
 * it is damaged, or something else is in its place. The tests share the global gPreferenceFile and
 * the copies kept for the session, so each one closes the file and calls ForgetStoreCopies where a
 * session would end. The alerts are collected to see that the user is told, and how often.
 */
#include "engine/settings/session_stores.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <string>

#include "support/alert_list.h"
#include "support/data_home.h"

namespace qm {
namespace {

// As a second window of the program does.
TEST(SessionStores, ASecondRunWorksWithACopy) {
    test::DataHome home;
    test::AlertList alerts;
    constexpr FourCharCode kType = MakeFourCharCode("TEST");
    const uint8_t value[] = {7};
    ASSERT_TRUE(OpenPreferenceFile());
    ASSERT_TRUE(AddResource(gPreferenceFile, kType, 1, value, "of both"));
    const std::string path = gPreferenceFile.Path();
    // Closed first, since a store can be open only once and the next object has to take it over.
    gPreferenceFile.Close();
    ResourceFile first;
    ASSERT_TRUE(first.Open(path));

    // False means that changes won't reach the real store. The file is open all the same, with the
    // records of the original.
    EXPECT_FALSE(OpenPreferenceFile());
    EXPECT_EQ(CountResources(gPreferenceFile, kType), 1);
    EXPECT_TRUE(AddResource(gPreferenceFile, kType, 2, value, "of the second"));
    gPreferenceFile.Close();
    EXPECT_FALSE(OpenPreferenceFile());
    // The copy outlives Close, so the second run finds its own record again.
    EXPECT_EQ(CountResources(gPreferenceFile, kType), 2);
    gPreferenceFile.Close();
    // Opened twice without the store, but told only once.
    EXPECT_EQ(alerts.texts.size(), 1U);

    first.Close();
    ASSERT_TRUE(first.Open(path));
    // The record of the second run went to its copy and never into the original.
    EXPECT_EQ(CountResources(first, kType), 1);
    ForgetStoreCopies();
}

TEST(SessionStores, TellOfDamageAndKeepTheDamagedFiles) {
    test::DataHome home;
    test::AlertList alerts;
    constexpr FourCharCode kType = MakeFourCharCode("TEST");
    const uint8_t value[] = {7};
    ASSERT_TRUE(OpenPreferenceFile());
    const std::string path = gPreferenceFile.Path();
    for (int time = 1; time <= 2; ++time) {
        ASSERT_TRUE(AddResource(gPreferenceFile, kType, 1, value, "lost"));
        gPreferenceFile.Close();
        // Without its last byte the record at the end is incomplete, which counts as damage.
        std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
        ASSERT_TRUE(OpenPreferenceFile());
        ASSERT_EQ(alerts.texts.size(), size_t(time));
        EXPECT_TRUE(alerts.texts.back().ends_with(path)) << alerts.texts.back();
        ASSERT_TRUE(AddResource(gPreferenceFile, kType, 2, value, "new"));
        // The next round then starts like a new session and has to raise an alert again.
        ForgetStoreCopies();  // the session's end
    }
    gPreferenceFile.Close();
    using Folder = std::filesystem::directory_iterator;
    // Two damaged files must be left: the second must not overwrite the first.
    EXPECT_EQ(std::ranges::count_if(
                  Folder(std::filesystem::path(path).parent_path()), Folder(),
                  [](const auto& entry) { return entry.path().extension() == ".damaged"; }),
              2);
}

TEST(SessionStores, TellWhyNothingIsKept) {
    const struct {
        std::function<void(const std::string&)> make;  // in place of the store
        const char* text;
    } cases[] = {
        {[](auto& path) { std::filesystem::create_directory(path); }, "can't be saved"},
        // It leads nowhere else.
        {[](auto& path) { std::filesystem::create_symlink(path, path); }, "can't be read"},
    };
    for (const auto& [make, text] : cases) {
        test::DataHome home;
        test::AlertList alerts;
        // Opened once only to learn the path, which must be free before something else is put
        // there.
        ASSERT_TRUE(OpenPreferenceFile());
        const std::string path = gPreferenceFile.Path();
        gPreferenceFile.Close();
        std::filesystem::remove(path);
        make(path);

        EXPECT_FALSE(OpenPreferenceFile());
        // The program can go on working with settings, though they won't be kept.
        EXPECT_TRUE(gPreferenceFile.IsOpen());
        gPreferenceFile.Close();
        ASSERT_EQ(alerts.texts.size(), 1U);
        EXPECT_NE(alerts.texts[0].find(text), std::string::npos) << alerts.texts[0];
        ForgetStoreCopies();
    }
}

}  // namespace
}  // namespace qm
