// One run of the program asks another one of the same person to show a picture, so that a second
// start with a picture needs no second program. The running one listens on a local socket in the
// folder that the desktop gives each user for this.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "platform/base/files.h"

namespace qm {

struct OpenRequest {
    std::string path;              // absolute
    bool forgetsSettings = false;  // as if the picture had never been opened
};

// The bytes on their way. Nothing when the path is too long, or the block isn't a sound request.
std::optional<std::vector<uint8_t>> EncodeOpenRequest(const OpenRequest& request);
std::optional<OpenRequest> DecodeOpenRequest(std::span<const uint8_t> block);

// Where the run listens that owns the stores of this person; empty when there is no place for it.
std::string GetOpenRequestSocket();
// True when another run shows the picture now. False when none listens, or it can't do it now.
bool ShowInRunningProgram(const OpenRequest& request);

// A request that waits for its answer. Who drops it refuses it.
class WaitingRequest {
 public:
    WaitingRequest(OpenRequest request, FileHandle sender)
        : m_request(std::move(request)), m_sender(std::move(sender)) {}
    const OpenRequest& Request() const { return m_request; }
    // False when the other run waits no longer, and has opened the picture itself.
    bool Accept() const;

 private:
    OpenRequest m_request;
    FileHandle m_sender;
};

class OpenRequestListener {
 public:
    using Receive = std::function<void(std::shared_ptr<const WaitingRequest>)>;
    // `receive` is called on a thread of the listener. Only one listener at a time may use the
    // place; a socket that a killed run has left there is replaced.
    explicit OpenRequestListener(Receive receive);
    ~OpenRequestListener();
    OpenRequestListener(const OpenRequestListener&) = delete;
    OpenRequestListener& operator=(const OpenRequestListener&) = delete;

 private:
    void Listen();

    Receive m_receive;
    std::string m_place;
    FileHandle m_socket;
    FileHandle m_end;  // readable when the thread is to end
    std::thread m_thread;
};

}  // namespace qm
