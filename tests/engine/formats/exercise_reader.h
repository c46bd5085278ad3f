// What tests and fuzzers do with a reader of damaged files.
#pragma once

#include "engine/formats/image_reader.h"

namespace qm::test {

// Asks for all that it can tell. Answers whether there were rows.
bool ExerciseReader(ImageReader& reader);

}  // namespace qm::test
