#include "engine/formats/jpeg_codec_impl.h"
