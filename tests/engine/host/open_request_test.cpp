/*
 * Checks how one run of the program hands an open request to another, first as bytes and then over
 * a Unix socket. The first two tests encode a request, decode it, and spoil a valid block in one
 * way at a time. The others let ShowInRunningProgram meet a listener, or a bare socket that merely
 * holds the name, and look at its answer: true after the listener's callback accepts the waiting
 * request, false when nobody listens or the request is let go. The fixture builds the socket's
 * address once, for connecting and for binding.
 */
#include "engine/host/open_request.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>

#include "support/data_home.h"

namespace qm {
namespace {

// Gives a new valid block at each call. Its path begins at byte 16 with a slash, which one of the
// spoiling cases overwrites.
std::vector<uint8_t> MakeBlock() { return *EncodeOpenRequest({"/home/a/b.jpg"}); }

TEST(OpenRequestBlock, ComesBackAsItWasSent) {
    const auto request = DecodeOpenRequest(MakeBlock());
    ASSERT_TRUE(request);
    EXPECT_EQ(request->path, "/home/a/b.jpg");
    EXPECT_FALSE(request->beginsAfresh);
    EXPECT_TRUE(DecodeOpenRequest(*EncodeOpenRequest({"/b.jpg", true}))->beginsAfresh);
    // 85 letters of three UTF-8 bytes make 255 bytes, the longest file name that common Linux file
    // systems take.
    const std::string longPath = "/" + std::string(255, 'a');  // 85 Japanese letters
    EXPECT_EQ(DecodeOpenRequest(*EncodeOpenRequest({longPath}))->path, longPath);
    // A request without a path is valid and differs from a refused block: the optional has a
    // value, and the path in it is empty.
    const auto program = DecodeOpenRequest(*EncodeOpenRequest({}));
    EXPECT_TRUE(program && program->path.empty());
}

TEST(OpenRequestBlock, IsRefusedWhenAnythingIsWrong) {
    const struct {
        const char* what;
        void (*spoil)(std::vector<uint8_t>&);
    } cases[] = {
        {"nothing", [](auto& block) { block.clear(); }},
        {"only the tag", [](auto& block) { block.resize(4); }},
        {"a byte too few", [](auto& block) { block.pop_back(); }},
        {"a byte too many", [](auto& block) { block.push_back(0); }},
        {"another path behind it", [](auto& block) { block.insert(block.end(), 2, '/'); }},
        {"other tag", [](auto& block) { block[3] = 'x'; }},
        {"version 0", [](auto& block) { block[4] = 0; }},
        {"version 3", [](auto& block) { block[4] = 3; }},
        {"kind 2", [](auto& block) { block[8] = 2; }},
        {"path of a folder that nobody knows", [](auto& block) { block[16] = 'a'; }},
        {"path without end", [](auto& block) { std::fill_n(block.begin() + 16, 256, '/'); }},
    };
    // Each case starts from a new block, so that a refusal is due to one kind of damage alone.
    for (const auto& [what, spoil] : cases) {
        std::vector<uint8_t> block = MakeBlock();
        spoil(block);
        EXPECT_FALSE(DecodeOpenRequest(block)) << what;
    }
}

class OpenRequestTest : public testing::Test {
 protected:
    static void CallWithName(int (*call)(int, const sockaddr*, socklen_t),
                             const FileHandle& socket) {
        // The zeroed first byte of sun_path stays in front of the name, which puts the socket into
        // Linux's abstract namespace: no file appears.
        sockaddr_un address{AF_UNIX, {}};
        const std::string name = GetOpenRequestSocket();
        std::ranges::copy(name, address.sun_path + 1);
        // The length must end with the name, because in abstract names trailing zeros count, too.
        // With a name of 20 bytes it is 2 + 1 + 20 = 23.
        EXPECT_EQ(call(socket.Descriptor(), reinterpret_cast<const sockaddr*>(&address),
                       offsetof(sockaddr_un, sun_path) + 1 + name.size()),
                  0);
    }
    static FileHandle Connect() {
        FileHandle sender(socket(AF_UNIX, SOCK_SEQPACKET, 0));
        CallWithName(connect, sender);
        return sender;
    }

    test::DataHome m_home;
};

TEST_F(OpenRequestTest, IsAnsweredWhileOthersAreSilentOrSendGarbage) {
    EXPECT_FALSE(ShowInRunningProgram({"/b.jpg"})) << "nobody listens";
    // Atomic because the callback runs while this thread is waiting in ShowInRunningProgram.
    std::atomic<int> received = 0;
    const OpenRequestListener listener([&](std::shared_ptr<const WaitingRequest> waiting) {
        ++received;
        // Returning without accepting lets the request go, and its sender gets false.
        if (waiting->Request().path == "/refused.jpg") return;
        EXPECT_TRUE(waiting->Accept());
    });
    ASSERT_TRUE(listener.IsListening());

    // These connections stay open to the end of the test and never send a byte.
    std::vector<FileHandle> silent(20);
    for (FileHandle& sender : silent) sender = Connect();
    const FileHandle garbage = Connect();
    const std::vector<uint8_t> bytes(5000, 'T');
    EXPECT_GT(send(garbage.Descriptor(), bytes.data(), bytes.size(), 0), 0);
    uint8_t answer = 0;
    // Waits until the listener closes the connection; recv then returns 0.
    EXPECT_EQ(recv(garbage.Descriptor(), &answer, 1, 0), 0) << "hung up without an answer";

    EXPECT_TRUE(ShowInRunningProgram({"/b.jpg"}));
    EXPECT_FALSE(ShowInRunningProgram({"/refused.jpg"}));
    // Neither the silent connections nor the garbage have reached the callback.
    EXPECT_EQ(received, 2);
}

// Two runs that begin at the same time agree on one, and the next one has the place again.
TEST_F(OpenRequestTest, HasOneListenerAtATime) {
    const auto accept = [](std::shared_ptr<const WaitingRequest> waiting) { waiting->Accept(); };
    // The second round shows that destroying the listeners gives the name back.
    for (int run = 0; run < 2; ++run) {
        const OpenRequestListener first(accept), second(accept);
        EXPECT_TRUE(first.IsListening());
        EXPECT_FALSE(second.IsListening());
        EXPECT_TRUE(ShowInRunningProgram({}));
    }
    EXPECT_FALSE(ShowInRunningProgram({}));
}

// Any other person may take the name, and let nobody in.
TEST_F(OpenRequestTest, DoesNotKeepTheProgramFromStarting) {
    const FileHandle taken(socket(AF_UNIX, SOCK_SEQPACKET, 0));
    CallWithName(bind, taken);
    ASSERT_EQ(listen(taken.Descriptor(), 0), 0);
    // Nobody accepts this connection, so it keeps the queue full, and a sender that waited for its
    // turn would wait forever.
    const FileHandle waiting = Connect();  // the only place
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(ShowInRunningProgram({}));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(OpenRequestTest, IsHeldUntilTheOtherRunIsReadyOrEnds) {
    for (const bool isShown : {true, false}) {
        std::promise<std::shared_ptr<const WaitingRequest>> held;
        std::optional<OpenRequestListener> listener;
        listener.emplace([&](std::shared_ptr<const WaitingRequest> waiting) {
            // Holding comes before the handover, so that the test's thread never gets a request
            // that isn't held yet.
            waiting->Hold();
            held.set_value(std::move(waiting));
        });
        auto answer = std::async(std::launch::async, [] { return ShowInRunningProgram({"/a"}); });
        auto waiting = held.get_future().get();
        // An answer that hadn't waited would be the same both times.
        if (isShown) {
            EXPECT_TRUE(waiting->Accept());
        }
        // Letting go of the request ends the wait: unaccepted it becomes false, while an earlier
        // acceptance stays true.
        waiting = nullptr;
        EXPECT_EQ(answer.get(), isShown);
    }
}

}  // namespace
}  // namespace qm
