/*
 * Puts tasks that each add a letter into the queue of a window, and reads from the letters in
 * which order they ran, also when a task runs the queue itself, throws or closes it.
 */
#include "windows/kit/dialogs/window_tasks.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "platform/dialog.h"
#include "platform/test.h"

namespace qm {
namespace {

TEST(WindowTasks, WaitInTheirOrderWhileOneOfThemIsAtWork) {
    test::AddTemplate("dialog 90131 \"Tasks\"\n  button 1 \"OK\"\n");
    const HWND window = CreateDialogParam(90131, nullptr, nullptr);
    ASSERT_TRUE(IsWindow(window));
    WindowTasks tasks(window);
    std::string done;
    const auto post = [&](char name) { tasks.Post([&done, name] { done += name; }); };
    // As when it opens a dialog.
    tasks.Post([&] {
        post('b');
        // The inner run takes 'a', which was waiting already, and then 'b', so 'c' comes last.
        tasks.Run();
        done += 'c';
    });
    post('a');
    tasks.Run();
    EXPECT_EQ(done, "abc");

    tasks.Post([] { throw std::runtime_error("no memory"); });
    post('d');
    EXPECT_THROW(tasks.Run(), std::runtime_error);
    tasks.Run();
    EXPECT_EQ(done, "abcd");

    tasks.Post([&] { tasks.Close(); });
    post('e');
    tasks.Run();
    EXPECT_EQ(done, "abcd") << "what it works on is gone";
    DestroyWindow(window);
}

}  // namespace
}  // namespace qm
