// Bitmaps, cursors and texts by number, from the folder `resources`. Texts come in the language of
// the session (platform/base/string_table.h: LoadString, SetLanguage).
#pragma once

#include "platform/base/string_table.h"
#include "platform/window.h"

namespace qm {

// Names of the files in resources/strings, such as "ja" or "zh_CN", English first.
std::vector<std::string> Languages();
// The one of Languages() that the desktop asks for, else "en".
std::string DesktopLanguage();

// Cached: don't delete it. With `mapped` its three greys become the desktop's button colours.
HBITMAP LoadBitmap(int id, bool mapped = false);
// Of a picture file that isn't part of the program, scaled to this size (device pixels). Null when
// it can't be read. Delete it when it isn't needed any more.
HBITMAP LoadBitmapFile(const std::string& path, SIZE size);

inline constexpr int IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515,
                     IDC_SIZEWE = 32644, IDC_SIZENS = 32645, IDC_SIZEALL = 32646;
HCURSOR LoadCursor(int id);  // IDC_..., else resources/cursors; cached. Null when missing

}  // namespace qm
