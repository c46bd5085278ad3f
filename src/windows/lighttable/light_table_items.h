// The numbers of the light table's controls, which are also its commands.
#pragma once

#include "dialogs/light_table.h"

namespace qm {
using namespace dialogs::light_table;

inline constexpr int kLightTableDialog = 1584;

}  // namespace qm
