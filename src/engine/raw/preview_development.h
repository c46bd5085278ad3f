// Quick finished pictures of camera raw files, for lists and file dialogs: nobody sets anything,
// and nothing of the session's development is touched. From any thread.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/raw/identify.h"

namespace qm {

// From the colours of the camera, as converted copies have them, to sRGB in the light that the
// camera has noted.
void DevelopRawForPreview(const RawFileIdentity& camera, const Rows<const uint16_t>& in,
                          const Rows<uint8_t>& out);

// Makes the best of a picture that a Kodak camera has stored with its file: neutral on average,
// with stronger colours and from black to white.
void DevelopEmbeddedPreview(const RawInfo& camera, const Rows<uint8_t>& pixels);

}  // namespace qm
