#include "formats/jpeg_codec_impl.h"
