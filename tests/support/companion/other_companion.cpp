// A companion library without windows. Tests tell it what to send.
#include <stdexcept>
#include <thread>

#include "windows/companion/companion_protocol.h"

namespace {

qm::CompanionCallback gCallback = nullptr;
bool gThrows = false;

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
void signalToQMSVC(const qm::CompanionMessage*, const qm::CompanionInitBlock*) {
    throw std::runtime_error("signalToQMSVC");
}

void throwFromNowOn(bool throws) { gThrows = throws; }
void sendCommand(int code, double value) {
    std::thread([=] {
        const qm::CompanionCommand command{code, 0, value};
        gCallback(&command);
        gCallback(nullptr);
    }).join();
}

}  // extern "C"
