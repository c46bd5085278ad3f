// One run of the program asks another one of the same person to come to the front or to show a
// picture, so that a second start needs no second program. The running one listens on a local
// socket with a name that goes with it and leaves no file.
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
    std::string path;           // absolute; empty: the program as it is
    bool beginsAfresh = false;  // with default settings; Undo brings the person's own frames back
};

// The bytes on their way. Nothing when the path is too long, or the block isn't a sound request.
std::optional<std::vector<uint8_t>> EncodeOpenRequest(const OpenRequest& request);
std::optional<OpenRequest> DecodeOpenRequest(std::span<const uint8_t> block);

// The name of the socket in the kernel's own space; empty when the folder of the preferences, to
// which it belongs, can't be made.
std::string GetOpenRequestSocket();
// True when another run has come to the front and shows the picture. Waits while the person has to
// finish something else there. False when none listens or answers, or it has ended or can't do it.
bool ShowInRunningProgram(const OpenRequest& request);

// A request that waits for its answer. Who drops it refuses it.
class WaitingRequest {
 public:
    WaitingRequest(OpenRequest request, FileHandle sender)
        : m_request(std::move(request)), m_sender(std::move(sender)) {}
    const OpenRequest& Request() const { return m_request; }
    // The other run waits for `Accept` however long it takes; else it gives up after a moment.
    void Hold() const;
    // False when the other run waits no longer.
    bool Accept() const;

 private:
    OpenRequest m_request;
    FileHandle m_sender;
};

class OpenRequestListener {
 public:
    using Receive = std::function<void(std::shared_ptr<const WaitingRequest>)>;
    // `receive` is called on a thread of the listener.
    explicit OpenRequestListener(Receive receive);
    ~OpenRequestListener();
    OpenRequestListener(const OpenRequestListener&) = delete;
    OpenRequestListener& operator=(const OpenRequestListener&) = delete;
    // False when there is one already, in this run or another one.
    bool IsListening() const { return m_thread.joinable(); }

 private:
    void Listen();

    Receive m_receive;
    FileHandle m_socket;
    FileHandle m_end;  // readable when the thread is to end
    std::thread m_thread;
};

}  // namespace qm
