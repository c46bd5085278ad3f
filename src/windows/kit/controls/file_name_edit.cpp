#include "windows/kit/controls/file_name_edit.h"

#include "engine/batch/file_name_template.h"
#include "platform/services.h"
#include "platform/transfer.h"

namespace qm {
namespace {

constexpr std::string_view kGuardedProc = "qm.guardedProc";

bool IsPasteKey(uintptr_t key) {
    return (key == 'V' && IsKeyDown(VK_CONTROL)) || (key == VK_INSERT && IsKeyDown(VK_SHIFT));
}

void CleanClipboard() {
    const std::optional<std::vector<uint8_t>> bytes = GetClipboard(kTextFormat);
    if (!bytes) return;
    const std::string text(bytes->begin(), bytes->end());
    const std::string cleaned = RemoveRefusedCharacters(text);
    if (cleaned == text) return;
    SetClipboard({TextTransfer(cleaned)});
    MessageBeep();
}

intptr_t FileNameEditProc(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (message == WM_CHAR && wParam < 128 && IsRefusedInNameParts(static_cast<char>(wParam))) {
        MessageBeep();
        return 0;
    }
    if (message == WM_KEYDOWN && IsPasteKey(wParam)) CleanClipboard();
    const auto guarded = reinterpret_cast<WNDPROC>(GetProp(window, kGuardedProc));
    return CallWindowProc(guarded, window, message, wParam, lParam);
}

}  // namespace

void GuardFileNameEdit(HWND edit) {
    const WNDPROC guarded = SubclassWindow(edit, FileNameEditProc);
    SetProp(edit, kGuardedProc, reinterpret_cast<intptr_t>(guarded));
}

}  // namespace qm
