// What the program has on the web, offered once a month and in the about dialog. Only with the
// library that does it (engine/support/web_services.h).
#pragma once

#include "platform/window.h"

namespace qm {

void ShowProductInfo(HWND owner);
// When the main window opens: the product information when it is due, the welcome page until it has
// been shown, and a movie for the very first time if there is one.
void ShowStartOffers();

}  // namespace qm
