// A companion library of another maker: it has no window for Basic mode, but a dialog for hot
// folders and an assistant for printers. Tests tell it what to send, and ask what it was told.
#include <array>
#include <atomic>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "platform/dialog.h"
#include "platform/test.h"
#include "windows/companion/companion_protocol.h"

namespace {

qm::CompanionCallback gCallback = nullptr;
std::atomic<bool> gThrows = false;  // also for the thread of the application
std::vector<int> gTold;
std::vector<std::array<float, 3>> gColors;

template <class Record, class Callback>
void SendFromThread(Callback callback, const Record& record) {
    std::thread([&] {
        callback(&record);
        callback(nullptr);
    }).join();
}

// --- Hot folders

enum Item { kState = 1, kFile, kStart, kStop, kClose };
qm::HWND gHotFolders;
qm::HotFolderCallback gHotFolderCallback = nullptr;

intptr_t HandleHotFolders(qm::HWND, unsigned message, uintptr_t wParam, intptr_t) {
    if (message != qm::WM_COMMAND) return 0;
    const int control = qm::LOWORD(wParam);
    const qm::HotFolderRequest request{control == kStart  ? qm::kHotFolderStartRequest
                                       : control == kStop ? qm::kHotFolderStopRequest
                                                          : qm::kHotFolderCloseRequest};
    gHotFolderCallback(&request);
    return 1;
}

}  // namespace

extern "C" {

int getVersion() { return QM_VERSION; }
void createApplication(void*) {
    if (gThrows) throw std::runtime_error("createApplication");
}
void quitApplication() {}
intptr_t createQMSVC(const qm::CompanionInitBlock*, qm::CompanionCallback callback,
                     intptr_t owner) {
    if (gThrows) throw std::runtime_error("createQMSVC");
    gCallback = callback;
    return owner;  // in place of a window of its own
}
void initQMSVC(int) {}
void signalToQMSVC(const qm::CompanionMessage* message, const qm::CompanionInitBlock*) {
    gTold.push_back(message->code);
    throw std::runtime_error("signalToQMSVC");
}

intptr_t createPrinterWizard(const qm::CompanionHeader*, qm::CompanionCallback callback,
                             intptr_t owner) {
    gCallback = callback;
    return owner;
}
void signalAnswerIT8StatusToPrinterWizard(uint8_t isCalibrated) {
    gTold.push_back(isCalibrated ? 1001 : 1000);
}
void signalIT8CalibIsFinishedToPrinterWizard(int) { gTold.push_back(1002); }
void signalScanIsFinishedToPrinterWizard(int) { gTold.push_back(1003); }
void sentLabToPrinterWizard(const float* colors, int32_t patches) {
    gColors.clear();
    for (int32_t i = 0; i < patches; ++i)
        gColors.push_back({colors[3 * i], colors[3 * i + 1], colors[3 * i + 2]});
}

intptr_t createHotFolderDialog(const qm::HotFolderHandover* handover,
                               qm::HotFolderCallback callback) {
    if (gThrows) throw std::runtime_error("createHotFolderDialog");
    static const int dialog = qm::test::AddTemplate(R"(dialog 90950 "Other hot folders"
  text 1 "" w=300
  text 2 "" w=300
  row
    button 3 "Start"
    button 4 "Stop"
    button 5 "Close"
)");
    gHotFolderCallback = callback;
    gHotFolders = qm::CreateDialogParam(dialog, nullptr, HandleHotFolders);
    qm::SetDlgItemText(gHotFolders, kState,
                       std::to_string(handover->count) + " " + handover->entries[0].name.data());
    qm::ShowWindow(gHotFolders, qm::SW_SHOW);
    return gHotFolders.Param();
}
void signalToHotFolderDialog(const qm::CompanionMessage* message) {
    if (message->code == qm::kHotFolderClose) qm::DestroyWindow(gHotFolders);
    if (message->code == qm::kHotFolderState)
        qm::SetDlgItemText(gHotFolders, kState, message->text.data());
    if (message->code == qm::kHotFolderFile)
        qm::SetDlgItemText(gHotFolders, kFile, message->text.data());
}
void signalImageToHotFolderDialog(const qm::HotFolderImage*) {}

// --- For tests

void throwFromNowOn(bool throws) { gThrows = throws; }
void sendCommand(const qm::CompanionCommand* command) { SendFromThread(gCallback, *command); }
// Since the last call: codes of messages; 1000 and 1001 say whether there is a calibration, 1002
// that one has ended, 1003 that a chart was read.
std::vector<int>* takeTold() {
    static std::vector<int> told;
    told = std::exchange(gTold, {});
    return &told;
}
const std::vector<std::array<float, 3>>* getColors() { return &gColors; }

}  // extern "C"
