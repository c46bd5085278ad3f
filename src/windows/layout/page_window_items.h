// The items of the page window (dialog 1616).
#pragma once

#include "dialogs/page_window.h"

namespace qm {
using namespace dialogs::page_window;

}  // namespace qm
