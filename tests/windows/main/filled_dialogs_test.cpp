// Dialogs as people see them: opened on a picture, with the texts and lists that the program puts
// into them. `tests/platform/qt/all_dialogs_test.cpp` looks at all of them, but as they are empty.
#include <gtest/gtest.h>

#include "main_session.h"
#include "platform/dialog.h"
#include "windows/batch/jobs/copy_groups_dialog.h"
#include "windows/batch/jobs/missing_picture_dialog.h"
#include "windows/batch/jobs/processing_options_dialog.h"
#include "windows/formats/jpeg_options_dialog.h"
#include "windows/main/commands.h"
#include "windows/proof/soft_proof_dialog.h"
#include "windows/sharpen/sharpen_dialog.h"
#include "windows/tone/motive_dialog.h"

namespace qm {
namespace {

TEST_F(MainWindowTest, ItsDialogsCanBeReadInEveryLanguage) {
    // Each entry opens one dialog and returns when it is closed. AskForMissingPictures only makes
    // a function, so it is called at once with a path to ask for.
    std::vector<std::function<void(HWND)>> dialogs{
        [](HWND main) { AskEntryGroups(main); },
        [](HWND main) { AskForMissingPictures(main)("/home/someone/Pictures/2026/IMG_0042.CR2"); },
        [](HWND main) { AskProcessingOptions(main, AddedKind::kFrames); },
        [](HWND main) { AskProcessingOptions(main, AddedKind::kEditedPictures); },
        [](HWND main) { ShowJpegOptionsDialog(main); },
        [](HWND main) { RunSoftProofDialog(main, true); },
        [](HWND main) { RunSharpenDialog(main); },
        [](HWND main) { RunMotiveDialog(main); },
    };
    for (const int command :
         {kHistogramCommand, kGradationCommand, kGlobalColorsCommand, kSelectiveColorsCommand,
          kExpertSettingsCommand, kOptionsCommand, kAboutCommand, kContrastCommand, kCloningCommand,
          kCalibrationCommand}) {
        // The command is captured by value, because the loop is long over when these functions
        // run.
        dialogs.emplace_back([command](HWND) { RunCommand(command); });
    }
    RunSession([&](HWND main) {
        for (const std::string& language : Languages()) {
            SetLanguage(language);
            int opened = 0;
            for (const auto& open : dialogs) {
                // Has to be set up before open(), which doesn't return until the dialog has been
                // closed from in here.
                test::WhenModal([&](HWND dialog) {
                    ++opened;
                    // Handles the waiting messages first, so that the dialog is examined in its
                    // settled state.
                    test::Pump();
                    for (const std::string& fault : test::FindDialogFaults(dialog)) {
                        ADD_FAILURE() << "dialog " << GetDialogId(dialog) << " in " << language
                                      << ", control " << fault;
                    }
                    SendMessage(dialog, WM_COMMAND, IDCANCEL);
                    // Not all of them can be cancelled.
                    if (IsWindowVisible(dialog)) SendMessage(dialog, WM_COMMAND, IDOK);
                });
                open(main);
            }
            // A dialog that never opened would show no faults; the count catches that, and also
            // one that opens a second dialog.
            EXPECT_EQ(opened, dialogs.size());
        }
        // The language outlives the session, and other tests expect English.
        SetLanguage("en");
    });
}

}  // namespace
}  // namespace qm
