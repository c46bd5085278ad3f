#include "engine/host/open_request.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "support/data_home.h"

namespace qm {
namespace {

std::vector<uint8_t> MakeBlock() { return *EncodeOpenRequest({"/home/a/b.jpg", true}); }

TEST(OpenRequestBlock, ComesBackAsItWasSent) {
    const auto request = DecodeOpenRequest(MakeBlock());
    ASSERT_TRUE(request);
    EXPECT_EQ(request->path, "/home/a/b.jpg");
    EXPECT_TRUE(request->forgetsSettings);
    EXPECT_FALSE(EncodeOpenRequest({"/" + std::string(255, 'a')})) << "no room for its end";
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
        {"other tag", [](auto& block) { block[3] = 'x'; }},
        {"version 0", [](auto& block) { block[4] = 0; }},
        {"version 3", [](auto& block) { block[4] = 3; }},
        {"kind 2", [](auto& block) { block[8] = 2; }},
        {"no path", [](auto& block) { block[16] = 0; }},
        {"path of a folder that nobody knows", [](auto& block) { block[16] = 'a'; }},
        {"path without end", [](auto& block) { std::fill_n(block.begin() + 16, 256, '/'); }},
    };
    for (const auto& [what, spoil] : cases) {
        std::vector<uint8_t> block = MakeBlock();
        spoil(block);
        EXPECT_FALSE(DecodeOpenRequest(block)) << what;
    }
}

class OpenRequestTest : public testing::Test {
 protected:
    OpenRequestTest() { setenv("XDG_RUNTIME_DIR", m_home.Folder().Path().c_str(), 1); }
    ~OpenRequestTest() override { unsetenv("XDG_RUNTIME_DIR"); }

    static FileHandle Connect() {
        sockaddr_un address{AF_UNIX, {}};
        std::ranges::copy(GetOpenRequestSocket(), address.sun_path);
        FileHandle sender(socket(AF_UNIX, SOCK_SEQPACKET, 0));
        EXPECT_EQ(connect(sender.Descriptor(), reinterpret_cast<const sockaddr*>(&address),
                          sizeof address),
                  0);
        return sender;
    }

    test::DataHome m_home;
};

TEST_F(OpenRequestTest, IsAnsweredWhileOthersAreSilentOrSendGarbage) {
    EXPECT_FALSE(ShowInRunningProgram({"/b.jpg"})) << "nobody listens";
    std::atomic<int> received = 0;
    const OpenRequestListener listener([&](std::shared_ptr<const WaitingRequest> waiting) {
        ++received;
        if (waiting->Request().path == "/refused.jpg") return;
        EXPECT_TRUE(waiting->Accept());
    });
    struct stat status {};
    ASSERT_EQ(stat(GetOpenRequestSocket().c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600U);

    std::vector<FileHandle> silent(20);
    for (FileHandle& sender : silent) sender = Connect();
    const FileHandle garbage = Connect();
    const std::vector<uint8_t> bytes(5000, 'T');
    EXPECT_GT(send(garbage.Descriptor(), bytes.data(), bytes.size(), 0), 0);
    uint8_t answer = 0;
    EXPECT_EQ(recv(garbage.Descriptor(), &answer, 1, 0), 0) << "hung up without an answer";

    EXPECT_TRUE(ShowInRunningProgram({"/b.jpg"}));
    EXPECT_FALSE(ShowInRunningProgram({"/refused.jpg"}));
    EXPECT_EQ(received, 2);
}

TEST_F(OpenRequestTest, ReplacesWhatAKilledRunHasLeft) {
    {
        const FileHandle left(socket(AF_UNIX, SOCK_SEQPACKET, 0));
        sockaddr_un address{AF_UNIX, {}};
        std::ranges::copy(GetOpenRequestSocket(), address.sun_path);
        ASSERT_EQ(
            bind(left.Descriptor(), reinterpret_cast<const sockaddr*>(&address), sizeof address),
            0);
    }
    EXPECT_FALSE(ShowInRunningProgram({"/b.jpg"}));
    const OpenRequestListener listener(
        [](std::shared_ptr<const WaitingRequest> waiting) { waiting->Accept(); });
    EXPECT_TRUE(ShowInRunningProgram({"/b.jpg"}));
}

}  // namespace
}  // namespace qm
