// Where an arrow key leads.
#pragma once

namespace qm {

enum class Direction { kLeft, kUp, kRight, kDown };

}  // namespace qm
