#include "windows/main/companion_library.h"

#include <dlfcn.h>

#include "engine/base/system_folders.h"
#include "engine/session/companion_available.h"

namespace qm {
namespace {

struct Library {
    CreateCompanionApplication* createApplication = nullptr;
    QuitCompanionApplication* quitApplication = nullptr;
    CreateCompanionService* createService = nullptr;
    InitCompanionService* initService = nullptr;
    SignalCompanionService* signalService = nullptr;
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

}  // namespace qm
