// Binds the library that shows the window of Basic mode. All calls do nothing without it, and
// nothing that it throws gets out.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/window.h"
#include "windows/batch/hot_folder_handover.h"
#include "windows/companion/companion_protocol.h"

namespace qm {

// The one beside the module, unless another is named. One of another version isn't bound.
void LoadCompanionLibrary(const std::string& path = "");
// What the library calls its version; -1 without one.
int GetCompanionLibraryVersion();
// Whether there is a Basic mode.
bool IsCompanionApplicationAvailable();

// The library's own application runs for as long as this lives.
class CompanionApplication {
 public:
    CompanionApplication();
    ~CompanionApplication();
    CompanionApplication(const CompanionApplication&) = delete;
    CompanionApplication& operator=(const CompanionApplication&) = delete;

 private:
    std::thread m_thread;
};

// Null when it couldn't be made.
HWND OpenCompanionWindow(const CompanionInitBlock& block, CompanionCallback callback, HWND owner);
void SignalCompanion(const CompanionMessage& message, const CompanionInitBlock* block = nullptr);

// The assistant that profiles printers (`printer_wizard.h`). The library beside the module has
// none.
bool IsPrinterWizardAvailable();
// Null when it couldn't be made.
HWND OpenPrinterWizardWindow(const CompanionHeader& header, CompanionCallback callback, HWND owner);
void TellWizardCalibration(bool isCalibrated);
void TellWizardCalibrationEnded();
void TellWizardChartRead();
void TellWizardColors(const std::vector<std::array<float, 3>>& colors);

// The dialog that the library has for hot folders, in place of the program's own.
std::optional<HotFolderDialog> GetHotFolderDialog();

}  // namespace qm
