#include "windows/main/companion/companion_library.h"

#include <dlfcn.h>

#include "engine/base/files/system_folders.h"
#include "engine/session/companion_available.h"

namespace qm {
namespace {

struct Library {
    CreateCompanionApplication* createApplication = nullptr;
    QuitCompanionApplication* quitApplication = nullptr;
    CreateCompanionService* createService = nullptr;
    InitCompanionService* initService = nullptr;
    SignalCompanionService* signalService = nullptr;
    CreatePrinterWizard* createWizard = nullptr;
    AnswerCalibrationStatus* answerCalibrationStatus = nullptr;
    SignalWizardStep* signalCalibration = nullptr;
    SignalWizardStep* signalChart = nullptr;
    SendChartColors* sendColors = nullptr;
    CreateHotFolderDialog* createHotFolders = nullptr;
    SignalHotFolderDialog* signalHotFolders = nullptr;
    SignalHotFolderImage* signalHotFolderImage = nullptr;
};
Library gLibrary;

template <class Function>
void Bind(void* library, const char* name, Function*& function) {
    function = reinterpret_cast<Function*>(dlsym(library, name));
}

// False when it has thrown something.
template <class Call>
bool Try(const Call& call) {
    try {
        call();
        return true;
    } catch (...) {
        return false;
    }
}

int gVersion = -1;

}  // namespace

void LoadCompanionLibrary(const std::string& path) {
    gLibrary = {};
    gVersion = -1;
    const std::string file = path.empty() ? GetModuleFolder() + "libqmsvc.so" : path;
    // It stays until the program ends.
    void* const library = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (library) {
        GetCompanionVersion* getVersion = nullptr;
        Bind(library, "getVersion", getVersion);
        if (getVersion) Try([&] { gVersion = getVersion(); });
        if (gVersion == kCompanionVersion) {
            Bind(library, "createApplication", gLibrary.createApplication);
            Bind(library, "quitApplication", gLibrary.quitApplication);
            Bind(library, "createQMSVC", gLibrary.createService);
            Bind(library, "initQMSVC", gLibrary.initService);
            Bind(library, "signalToQMSVC", gLibrary.signalService);
            Bind(library, "createPrinterWizard", gLibrary.createWizard);
            Bind(library, "signalAnswerIT8StatusToPrinterWizard", gLibrary.answerCalibrationStatus);
            Bind(library, "signalIT8CalibIsFinishedToPrinterWizard", gLibrary.signalCalibration);
            Bind(library, "signalScanIsFinishedToPrinterWizard", gLibrary.signalChart);
            Bind(library, "sentLabToPrinterWizard", gLibrary.sendColors);
            Bind(library, "createHotFolderDialog", gLibrary.createHotFolders);
            Bind(library, "signalToHotFolderDialog", gLibrary.signalHotFolders);
            Bind(library, "signalImageToHotFolderDialog", gLibrary.signalHotFolderImage);
        }
    }
    SetCompanionAvailable(IsCompanionApplicationAvailable());
}

int GetCompanionLibraryVersion() { return gVersion; }

bool IsCompanionApplicationAvailable() { return gLibrary.createApplication != nullptr; }

CompanionApplication::CompanionApplication() {
    // One that can't be ended isn't started.
    if (!gLibrary.createApplication || !gLibrary.quitApplication) return;
    m_thread = std::thread([run = gLibrary.createApplication] { Try([run] { run(nullptr); }); });
}

CompanionApplication::~CompanionApplication() {
    if (!m_thread.joinable()) return;
    if (Try([] { gLibrary.quitApplication(); })) {
        m_thread.join();
    } else {
        m_thread.detach();
    }
}

HWND OpenCompanionWindow(const CompanionInitBlock& block, CompanionCallback callback, HWND owner) {
    if (!gLibrary.createService || !gLibrary.initService) return {};
    intptr_t window = 0;
    const bool isMade = Try([&] {
        window = gLibrary.createService(&block, callback, owner.Param());
        gLibrary.initService(0);
    });
    return isMade ? HWND::FromParam(window) : HWND();
}

void SignalCompanion(const CompanionMessage& message, const CompanionInitBlock* block) {
    if (gLibrary.signalService) Try([&] { gLibrary.signalService(&message, block); });
}

bool IsPrinterWizardAvailable() {
    return gLibrary.createWizard && gLibrary.answerCalibrationStatus &&
           gLibrary.signalCalibration && gLibrary.signalChart && gLibrary.sendColors;
}

HWND OpenPrinterWizardWindow(const CompanionHeader& header, CompanionCallback callback,
                             HWND owner) {
    if (!IsPrinterWizardAvailable()) return {};
    intptr_t window = 0;
    Try([&] { window = gLibrary.createWizard(&header, callback, owner.Param()); });
    return HWND::FromParam(window);
}

void TellWizardCalibration(bool isCalibrated) {
    if (gLibrary.answerCalibrationStatus)
        Try([&] { gLibrary.answerCalibrationStatus(isCalibrated); });
}

void TellWizardCalibrationEnded() {
    if (gLibrary.signalCalibration) Try([] { gLibrary.signalCalibration(0); });
}

void TellWizardChartRead() {
    if (gLibrary.signalChart) Try([] { gLibrary.signalChart(0); });
}

void TellWizardColors(const std::vector<std::array<float, 3>>& colors) {
    if (!gLibrary.sendColors || colors.empty()) return;
    Try([&] { gLibrary.sendColors(colors[0].data(), static_cast<int32_t>(colors.size())); });
}

std::optional<HotFolderDialog> GetHotFolderDialog() {
    if (!gLibrary.createHotFolders || !gLibrary.signalHotFolders || !gLibrary.signalHotFolderImage)
        return std::nullopt;
    return HotFolderDialog{
        .open =
            [](const HotFolderHandover& handover, HotFolderCallback callback) {
                intptr_t window = 0;
                Try([&] { window = gLibrary.createHotFolders(&handover, callback); });
                return HWND::FromParam(window);
            },
        .signal =
            [](const CompanionMessage& message) {
                Try([&] { gLibrary.signalHotFolders(&message); });
            },
        .showImage =
            [](const HotFolderImage* image) {
                Try([&] { gLibrary.signalHotFolderImage(image); });
            }};
}

}  // namespace qm
