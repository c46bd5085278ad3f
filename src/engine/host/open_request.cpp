/*
 * Hands a request to open a picture to a run of the program that is already there, over a local
 * socket. The sender packs the request into one block, connects to a name made from the
 * preferences folder, and waits for an answer byte. The listener binds that name, and its thread
 * takes in senders, decodes their blocks and passes each request on together with its connection,
 * through which the answer goes back. Both sides check that the other belongs to the same user.
 */
#include "engine/host/open_request.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <cstddef>
#include <cstring>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

// Little-endian, by offset. A path that is too long for its field stands behind the block.
constexpr size_t kTagAt = 0, kVersionAt = 4, kKindAt = 8, kPathAt = 16, kBeginsAfreshAt = 272;
// The path field fills bytes 16 to 271, and the flag at 272 is the last byte of the block.
constexpr size_t kPathSize = 256, kBlockSize = 273;
// The closing zero is part of the tag, and all four bytes are compared.
constexpr char kTag[4] = "TCx";
constexpr int32_t kOldestVersion = 1, kVersion = 2;
constexpr int16_t kOpenImage = 1;

constexpr uint8_t kAccepted = 1, kHeld = 2;  // the answers
// A time of zero means no limit to a socket.
constexpr timeval kPatienceToConnect = {1, 0}, kPatience = {10, 0}, kForever = {};
constexpr size_t kMostSenders = 16;  // that are connected and silent

// Keeps the borders of messages, so that a block arrives whole or not at all.
FileHandle MakeSocket() { return FileHandle(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0)); }

using Call = int (*)(int, const sockaddr*, socklen_t);  // bind, connect
bool CallWithAddress(Call call, const FileHandle& socket) {
    const std::string name = GetOpenRequestSocket();
    sockaddr_un address{AF_UNIX, {}};
    // Behind a zero byte it is no path but a name of the kernel.
    constexpr size_t kStart = offsetof(sockaddr_un, sun_path) + 1;
    // The first byte of `sun_path` stays zero, so the name may have one character less than the
    // field.
    if (name.empty() || name.size() >= sizeof address.sun_path) return false;
    std::ranges::copy(name, address.sun_path + 1);
    // The length counts only the bytes in use. In such a name trailing zeros would matter, so
    // `bind` and `connect` have to pass the same length.
    return call(socket.Descriptor(), reinterpret_cast<const sockaddr*>(&address),
                static_cast<socklen_t>(kStart + name.size())) == 0;
}

// Anybody on this computer may use the name.
bool IsFromThisUser(const FileHandle& connection) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(connection.Descriptor(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
           peer.uid == geteuid();
}

bool SetPatience(const FileHandle& connection, const timeval& time) {
    return std::ranges::all_of(std::array{SO_SNDTIMEO, SO_RCVTIMEO}, [&](int direction) {
        return setsockopt(connection.Descriptor(), SOL_SOCKET, direction, &time, sizeof time) == 0;
    });
}

// A timeout, an error and a closed connection all give 0, which is neither of the answers.
uint8_t ReadAnswer(const FileHandle& connection) {
    uint8_t answer = 0;
    return recv(connection.Descriptor(), &answer, 1, 0) == 1 ? answer : 0;
}

// A sender that has gone away must not raise SIGPIPE here, nor a full buffer block the caller.
bool SendAnswer(const FileHandle& connection, uint8_t answer) {
    return send(connection.Descriptor(), &answer, 1, MSG_NOSIGNAL | MSG_DONTWAIT) == 1;
}

// An empty path is allowed. A relative one is refused, since the other program may have another
// working folder.
bool IsPathSound(const std::string& path) {
    return path.empty() || (path.starts_with('/') && path.size() < PATH_MAX);
}

std::optional<OpenRequest> ReadRequest(const FileHandle& sender) {
    // Has room for the longest path that `EncodeOpenRequest` lets through.
    std::array<uint8_t, kBlockSize + PATH_MAX> block;
    const ssize_t size = recv(sender.Descriptor(), block.data(), block.size(), MSG_DONTWAIT);
    // A closed connection reads as size 0; the empty block is then refused by `DecodeOpenRequest`.
    if (size < 0) return std::nullopt;
    return DecodeOpenRequest(std::span(block).first(size));
}

}  // namespace

std::optional<std::vector<uint8_t>> EncodeOpenRequest(const OpenRequest& request) {
    if (!IsPathSound(request.path)) return std::nullopt;
    std::vector<uint8_t> block(kBlockSize);
    std::ranges::copy(kTag, block.begin() + kTagAt);
    WriteField(std::span(block), kVersionAt, kVersion);
    WriteField(std::span(block), kKindAt, kOpenImage);
    block[kBeginsAfreshAt] = request.beginsAfresh;
    // A path of 255 bytes still leaves a zero at the end of its field. One of 256 goes behind the
    // block, which then has 529 bytes.
    if (request.path.size() < kPathSize) {
        std::ranges::copy(request.path, block.begin() + kPathAt);
    } else {
        block.insert(block.end(), request.path.begin(), request.path.end());
    }
    return block;
}

std::optional<OpenRequest> DecodeOpenRequest(std::span<const uint8_t> block) {
    // The size is tested first, because the fields below are read without further checks.
    if (block.size() < kBlockSize || std::memcmp(block.data() + kTagAt, kTag, sizeof kTag) != 0)
        return std::nullopt;
    const int32_t version = *ReadField<int32_t>(block, kVersionAt);
    if (version < kOldestVersion || version > kVersion) return std::nullopt;
    if (*ReadField<int16_t>(block, kKindAt) != kOpenImage) return std::nullopt;
    const std::span text(reinterpret_cast<const char*>(block.data()), block.size());
    const bool isLong = block.size() > kBlockSize;
    const std::string path =
        LoadText(isLong ? text.subspan(kBlockSize) : text.subspan(kPathAt, kPathSize));
    // Each path has just one valid form: a short one behind the block is refused, and so is one
    // that fills its field without a closing zero.
    if (!IsPathSound(path) || isLong != (path.size() >= kPathSize)) return std::nullopt;
    return OpenRequest{path, block[kBeginsAfreshAt] != 0};
}

// Device and inode name the folder however its path is written. Without a folder the name is
// empty, and `CallWithAddress` fails.
std::string GetOpenRequestSocket() {
    const std::optional<std::string> prefs = CreatePrefsFolder();
    const auto status = prefs ? GetFileStatus(*prefs) : std::nullopt;
    if (!status) return {};
    // Runs with other settings are other programs. The folder's own path may be too long here.
    return "quillomere-" + std::to_string(status->device) + "-" + std::to_string(status->inode);
}

bool ShowInRunningProgram(const OpenRequest& request) {
    const auto block = EncodeOpenRequest(request);
    const FileHandle running = MakeSocket();
    // Our own listener always lets others in at once.
    const bool isSent = block && running && SetPatience(running, kPatienceToConnect) &&
                        CallWithAddress(connect, running) && IsFromThisUser(running) &&
                        SetPatience(running, kPatience) &&
                        send(running.Descriptor(), block->data(), block->size(), MSG_NOSIGNAL) > 0;
    if (!isSent) return false;
    uint8_t answer = ReadAnswer(running);
    // The first answer has ten seconds. After `kHeld` the wait has no limit, but ends with 0 when
    // the other side closes the connection.
    if (answer == kHeld && SetPatience(running, kForever)) answer = ReadAnswer(running);
    return answer == kAccepted;
}

void WaitingRequest::Hold() const { SendAnswer(m_sender, kHeld); }
bool WaitingRequest::Accept() const { return SendAnswer(m_sender, kAccepted); }

OpenRequestListener::OpenRequestListener(Receive receive) : m_receive(std::move(receive)) {
    FileHandle place = MakeSocket();
    FileHandle end(eventfd(0, EFD_CLOEXEC));
    constexpr int kWaiting = 16;
    // The members are set only when everything has worked, for instance not when the name is
    // already bound. Otherwise no thread starts, and the destructor has nothing to do.
    const bool isReady =
        place && end && CallWithAddress(bind, place) && listen(place.Descriptor(), kWaiting) == 0;
    if (!isReady) return;
    m_socket = std::move(place);
    m_end = std::move(end);
    m_thread = std::thread([this] { Listen(); });
}

OpenRequestListener::~OpenRequestListener() {
    if (!m_thread.joinable()) return;
    // Makes `m_end` readable, which wakes `poll`. The thread is joined before the members it uses
    // go away.
    eventfd_write(m_end.Descriptor(), 1);
    m_thread.join();
}

void OpenRequestListener::Listen() {
    std::vector<FileHandle> senders;  // that have said nothing yet
    for (;;) {
        // The first two places are fixed, so sender i is watched at i + 2.
        std::vector<pollfd> watched{{m_end.Descriptor(), POLLIN, 0},
                                    {m_socket.Descriptor(), POLLIN, 0}};
        for (const FileHandle& sender : senders)
            watched.push_back({sender.Descriptor(), POLLIN, 0});
        if (poll(watched.data(), watched.size(), -1) < 0) {
            if (errno == EINTR) continue;
            return;
        }
        if (watched[0].revents) return;

        std::vector<FileHandle> silent;
        for (size_t i = 0; i < senders.size(); ++i) {
            // Whoever has spoken or hung up leaves the list. If no request could be read, the
            // connection closes when the list is replaced.
            if (!watched[i + 2].revents) {
                silent.push_back(std::move(senders[i]));
            } else if (auto request = ReadRequest(senders[i])) {
                // Runs on the listener's thread, and no other sender is served until it returns.
                m_receive(std::make_shared<const WaitingRequest>(std::move(*request),
                                                                 std::move(senders[i])));
            }
        }
        // New senders are added only after this, since `watched` matches the old list; they are
        // polled in the next round.
        senders = std::move(silent);

        if (!watched[1].revents) continue;
        FileHandle sender(accept4(m_socket.Descriptor(), nullptr, nullptr, SOCK_CLOEXEC));
        // Without a free descriptor the caller stays in the queue, and `poll` doesn't wait.
        if (!sender) usleep(100'000);
        if (!sender || !IsFromThisUser(sender)) continue;
        // A sender speaks at once. Those that don't make room for others.
        if (senders.size() == kMostSenders) senders.erase(senders.begin());
        senders.push_back(std::move(sender));
    }
}

}  // namespace qm
