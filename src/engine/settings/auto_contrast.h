// Whether frames get automatic contrast. Film and reflective originals have a preference each; the
// one of the session's kind of original counts.
#pragma once

#include <cstdint>

namespace qm {

uint8_t GetAutoContrastForOriginal();
void SetAutoContrastForOriginal(uint8_t value);

}  // namespace qm
