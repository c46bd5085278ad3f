/*
 * Types and pastes into a guarded edit field and checks that characters refused in file names
 * never arrive.
 */
#include "windows/kit/controls/file_name_edit.h"

#include <gtest/gtest.h>

#include "platform/test.h"
#include "platform/transfer.h"

namespace qm {
namespace {

TEST(FileNameEdit, DropsRefusedCharactersWhenTypedAndPasted) {
    const HWND top = CreateWindow({.place = {0, 0, 300, 100}, .style = WS_VISIBLE});
    const HWND edit = CreateWindow(
        {.type = WindowType::Edit, .parent = top, .id = 1, .place = {10, 10, 200, 40}});
    GuardFileNameEdit(edit);
    test::Type(edit, "a?b%c ä");
    EXPECT_EQ(GetWindowText(edit), "abc ä");

    SetWindowText(edit, "");
    SetClipboard({TextTransfer("a:b")});
    // Ctrl is held in the keyboard state as well as in the message, and let go afterwards.
    test::KeysDown({VK_CONTROL});
    test::Key(edit, 'V', MK_CONTROL);
    test::KeysDown({});
    EXPECT_EQ(GetWindowText(edit), "ab");
    // The clipboard's text has lost its colon too, not just the field's.
    const auto text = GetClipboard(kTextFormat).value();
    EXPECT_EQ(std::string(text.begin(), text.end()), "ab");
    DestroyWindow(top);
}

}  // namespace
}  // namespace qm
