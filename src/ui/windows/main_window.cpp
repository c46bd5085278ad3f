/*
 * Keeps two window handles and answers with the preview window while it exists, else the host's,
 * else none.
 */
#include "ui/windows/main_window.h"

namespace qm {
namespace {

HWND gPreviewWindow;
HWND gHostWindow;

}  // namespace

HWND GetMainWindow() {
    if (IsWindow(gPreviewWindow)) return gPreviewWindow;
    return IsWindow(gHostWindow) ? gHostWindow : HWND();
}

void SetPreviewWindow(HWND window) { gPreviewWindow = window; }
void SetHostWindow(HWND window) { gHostWindow = window; }

}  // namespace qm
