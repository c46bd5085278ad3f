// Opens every dialog of the program in every language and looks at it.
#include <gtest/gtest.h>

#include <set>

#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/test.h"

namespace qm {
namespace {

// The language belongs to the whole process, so it is set back after each test; otherwise the
// tests that follow would run in the last one of the list.
class AllDialogs : public testing::Test {
 protected:
    void TearDown() override { SetLanguage("en"); }
};

TEST_F(AllDialogs, TheirFilesAreInOrder) {
    EXPECT_EQ(test::FindTemplateFaults(), std::vector<std::string>());
}

TEST_F(AllDialogs, CanBeReadInEveryLanguage) {
    for (const std::string& language : Languages()) {
        SetLanguage(language);
        for (int id : DialogTemplates()) {
            const HWND dialog = CreateDialogParam(id, nullptr, nullptr);
            ASSERT_TRUE(dialog) << id;
            // Faults are added up without stopping, so one run names them in all dialogs and
            // languages.
            for (const std::string& fault : test::FindLayoutFaults(dialog)) {
                ADD_FAILURE() << "dialog " << id << " in " << language << ", control " << fault;
            }
            DestroyWindow(dialog);
        }
    }
}

TEST_F(AllDialogs, TranslationsBelongToExistingControls) {
    for (const std::string& language : Languages()) {
        std::set<std::string> seen;
        for (const std::string& key : StringKeys(language)) {
            EXPECT_TRUE(seen.insert(key).second) << language << ": " << key << " stands twice";
            // In a key such as "90001.1227" the dialog stands before the point and the control
            // behind it. Keys without a point, or with = in front, belong to no dialog.
            const size_t dot = key.find('.');
            if (dot == std::string::npos || key[0] == '=') continue;
            const HWND dialog = CreateDialogParam(std::atoi(key.c_str()), nullptr, nullptr);
            const int control = std::atoi(key.c_str() + dot + 1);
            // A 0 behind the point, or a word, which atoi turns into 0, means the dialog itself.
            EXPECT_TRUE(control == 0 ? IsWindow(dialog) : IsWindow(GetDlgItem(dialog, control)))
                << language << ": " << key << " belongs to nothing";
            DestroyWindow(dialog);
        }
    }
}

}  // namespace
}  // namespace qm
