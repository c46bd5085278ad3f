/*
 * Fills combo boxes from named resources in a temporary store, deletes such resources through a
 * dialog, and asks for names. The dialogs are modal, so a test first hands WhenModal() the input
 * to give and then starts the dialog, which returns when that input has closed it. What remains in
 * the store, the returned name or the collected alerts then show the outcome. The prompts at the
 * end need neither store nor combo.
 */
#include "windows/kit/presets/preset_lists.h"

#include <gtest/gtest.h>

#include "dialogs/delete_resources.h"
#include "dialogs/edit_box.h"
#include "dialogs/name.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/temp_folder.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
using namespace dialogs::delete_resources;
namespace {

constexpr FourCharCode kType = MakeFourCharCode("Test");
constexpr int kCombo = 20;

class PresetListsTest : public testing::Test {
 protected:
    void SetUp() override {
        ASSERT_TRUE(m_store.Open(m_folder.File("store")));
        m_dialog = CreateDialogParam(test::AddTemplate("dialog 90103 \"Presets\"\n  combo 20\n"),
                                     nullptr, nullptr);
    }
    void TearDown() override { DestroyWindow(m_dialog); }

    // The bytes don't matter, only their number, by which lists can tell presets of one kind from
    // others.
    void Add(int32_t id, const char* name, size_t size = 1) {
        ASSERT_TRUE(AddResource(m_store, kType, id, std::vector<uint8_t>(size), name));
    }
    std::vector<std::string> Entries() const {
        std::vector<std::string> entries;
        // Combo entries count from 1, here and in the item data checks below.
        for (int i = 1; i <= ComboGetCount(m_dialog, kCombo); ++i) {
            entries.push_back(ComboGetItemText(m_dialog, kCombo, i));
        }
        return entries;
    }

    test::TempFolder m_folder;
    ResourceFile m_store;
    HWND m_dialog;
};

TEST_F(PresetListsTest, FillsCombosBetweenTheirFixedEntries) {
    // Added out of order on purpose. Id 5 lies below lowestId and 132 has the wrong size, so both
    // are left out. The others are sorted by name within two groups, ids below 2501 and those from
    // 2501 on, with a separator between them.
    Add(2502, "b-user");
    Add(130, "soft");
    Add(5, "too low");
    Add(131, "Hard");
    Add(2501, "a-user");
    Add(132, "other size", 2);
    for (const char* fixed : {"None", "Save..."}) ComboAddString(m_dialog, kCombo, fixed);
    // The second round shows that filling again replaces the stored names instead of adding to
    // them. The {1, 1} keeps one entry at the beginning and one at the end.
    for (int i = 0; i < 2; ++i) {
        FillComboWithStoredNames(
            m_dialog, kCombo, {1, 1},
            {.store = m_store, .type = kType, .size = 1, .lowestId = 128, .splitId = 2501});
        EXPECT_EQ(Entries(), (std::vector<std::string>{"None", "Hard", "soft", "", "a-user",
                                                       "b-user", "Save..."}));
    }
    // The id travels with the entry, since the sorted place says nothing about it: "Hard" has 131
    // and yet stands before "soft" with 130.
    EXPECT_EQ(ComboGetItemData(m_dialog, kCombo, 2), 131U);
    EXPECT_EQ(ComboGetItemData(m_dialog, kCombo, 4), kComboSeparator);
    EXPECT_EQ(ComboGetItemData(m_dialog, kCombo, 5), 2501U);
}

TEST_F(PresetListsTest, TakesPrefixesOff) {
    Add(128, "RGB soft");
    Add(129, "Grey soft");
    Add(130, "RGB old");
    const std::vector<std::string> prefixes{"RGB "}, excluded{"RGB old"};
    // Only names with the prefix are listed, without it, so "Grey soft" drops out. Exclusion goes
    // by the full stored name, prefix included.
    FillComboWithStoredNames(
        m_dialog, kCombo, {},
        {.store = m_store, .type = kType, .prefixes = prefixes, .excluded = excluded});
    EXPECT_EQ(Entries(), std::vector<std::string>{"soft"});
    FillComboWithNameList(m_dialog, kCombo, {}, {"c", "a", "b"});
    EXPECT_EQ(Entries(), (std::vector<std::string>{"a", "b", "c"}));
}

TEST_F(PresetListsTest, DeletesThePresetThatWasChosenAmongTwoOfOneName) {
    Add(128, "soft");
    Add(129, "soft");
    Add(130, "used");
    InstallAlertWindows();
    test::WhenModal([&](HWND dialog) {
        const HWND list = GetDlgItem(dialog, kList), remove = GetDlgItem(dialog, kDelete);
        // Nothing is selected at first, so there is nothing to delete yet.
        EXPECT_FALSE(IsWindowEnabled(remove));
        test::Click(list, {20, 6});
        ASSERT_TRUE(IsWindowEnabled(remove));
        test::Click(remove);
        // Three entries less the clicked one. The other preset named "soft" must survive, so
        // deletion can't go by name.
        EXPECT_EQ(SendMessage(list, LB_GETCOUNT), 2);
        test::Key(list, 'A', MK_CONTROL);
        EXPECT_EQ(SendMessage(list, LB_GETSELCOUNT), 2);
        // Both remaining entries are selected, but 130 is in use and stays, which leaves one.
        test::Click(remove);
        EXPECT_EQ(SendMessage(list, LB_GETCOUNT), 1);
        // Closes the dialog; without it RunDeleteResourcesDialog() wouldn't return.
        test::Key(list, 'W', MK_CONTROL);
    });
    RunDeleteResourcesDialog(
        nullptr,
        {.store = m_store, .type = kType, .lowestId = 128, .inUse = RecordsInUse{.ids = {130}}});
    EXPECT_EQ(CountResources(m_store, kType), 1);
    EXPECT_TRUE(GetResourceName(m_store, kType, 130));
    // Takes the alert windows installed above away again, as they would carry over into other
    // tests.
    InstallAlertSink(nullptr);
}

TEST_F(PresetListsTest, TellsWhatCantBeDeleted) {
    Add(128, "soft");
    ResourceFile store;
    // Opens the same file a second time, for reading only, so that the deletion fails and the
    // alert has to name the preset.
    ASSERT_TRUE(store.OpenReadOnly(m_folder.File("store")));
    const test::AlertList alerts;
    test::WhenModal([&](HWND dialog) {
        test::Click(GetDlgItem(dialog, kList), {20, 6});
        test::ClickItem(dialog, kDelete);
        test::Key(dialog, 'W', MK_CONTROL);
    });
    RunDeleteResourcesDialog(nullptr, {.store = store, .type = kType});
    ASSERT_EQ(alerts.texts.size(), 1U);
    EXPECT_TRUE(alerts.texts[0].ends_with("\nsoft"));
}

TEST_F(PresetListsTest, DeletesNothingWhileAFileThatMayNeedItCantBeRead) {
    Add(128, "a");
    Add(129, "b");
    const test::AlertList alerts;
    test::WhenModal([&](HWND dialog) {
        test::Key(GetDlgItem(dialog, kList), 'A', MK_CONTROL);
        test::ClickItem(dialog, kDelete);
        test::Key(dialog, 'W', MK_CONTROL);
    });
    // As long as one file can't be read, nobody knows which presets it uses. So the whole deletion
    // is called off with one alert that names the file, not one for each of the two presets.
    RunDeleteResourcesDialog(
        nullptr,
        {.store = m_store, .type = kType, .inUse = RecordsInUse{.unreadable = "/away.prf"}});
    ASSERT_EQ(alerts.texts.size(), 1U);
    EXPECT_TRUE(alerts.texts[0].ends_with("\n/away.prf"));
    EXPECT_EQ(CountResources(m_store, kType), 2);
}

TEST(NamePrompts, TakeOnlyRealNames) {
    test::WhenModal([](HWND dialog) {
        // The backspace removes the whole old name, and Return on an empty field must leave the
        // dialog open.
        test::Type(GetFocus(), "\b\n");  // the old name is selected
        ASSERT_TRUE(IsWindow(dialog));
        test::Type(GetFocus(), "Warm\n");
    });
    EXPECT_EQ(PromptForName(nullptr, "Soft"), "Warm");
    // Escape gives no name at all, which callers can tell apart from any name typed.
    test::WhenModal([](HWND) { test::Type(GetFocus(), "\x1b"); });
    EXPECT_EQ(PromptForName(nullptr, "Soft"), std::nullopt);
}

TEST(NamePrompts, ShowWhatThereIsRoomFor) {
    const std::string stored(63, 'n');
    test::WhenModal([&](HWND dialog) {
        // Of 72 characters typed the field keeps 63. The first Return doesn't close the dialog, so
        // the person sees what was cut; the second accepts the shortened name.
        test::Type(GetFocus(), (stored + " (church)\n").c_str());
        ASSERT_TRUE(IsWindow(dialog));
        EXPECT_EQ(GetItemText(dialog, dialogs::name::kName), stored);
        test::Type(GetFocus(), "\n");
    });
    EXPECT_EQ(PromptForName(nullptr, "Soft"), stored);
}

TEST(NamePrompts, LieOverWhatTheyEdit) {
    const RECT target{200, 150, 500, 180};
    test::WhenModal([&](HWND dialog) {
        RECT edit;
        GetWindowRect(GetDlgItem(dialog, dialogs::edit_box::kOneLine), &edit);
        EXPECT_EQ(edit.left, target.left);
        EXPECT_EQ(edit.top, target.top);
        // Left, top and right have to match the target; the lower edge is left open.
        EXPECT_EQ(edit.right, target.right);
        EXPECT_EQ(test::FindDialogFaults(dialog), std::vector<std::string>());
        test::Type(GetFocus(), "new\n");
    });
    EXPECT_EQ(RunInlineEditBox(nullptr, target, "old"), "new");
    test::WhenModal([](HWND dialog) {
        // The colon and the question mark are dropped from the result, while the space stays.
        test::Type(GetFocus(), "Opa: 60?");
        test::ClickItem(dialog, dialogs::edit_box::kOk);
    });
    EXPECT_EQ(RunInlineEditBox(nullptr, target, "old"), "Opa 60") << "as memory sticks take it";
    test::WhenModal([](HWND dialog) {
        test::Type(GetFocus(), "a\nb");
        test::ClickItem(dialog, dialogs::edit_box::kOk);
    });
    // With the last argument true the text may have several lines: Return adds a line instead of
    // ending the dialog, so the OK button has to do that.
    EXPECT_EQ(RunInlineEditBox(nullptr, target, "old", true), "a\nb");
    test::WhenModal([](HWND dialog) {
        const HWND field = GetFocus();
        // 300 characters are more than the 255 there is room for. The first OK cuts the text and
        // keeps the dialog open, and only the next one, with a text that fits, returns it.
        SetWindowText(field, std::string(300, 'x'));
        test::ClickItem(dialog, dialogs::edit_box::kOk);
        EXPECT_TRUE(IsWindow(dialog)) << "there is room for less";
        EXPECT_EQ(GetWindowText(field).size(), 255);
        SetWindowText(field, "short");
        test::ClickItem(dialog, dialogs::edit_box::kOk);
    });
    EXPECT_EQ(RunInlineEditBox(nullptr, target, "old", true), "short");
}

}  // namespace
}  // namespace qm
