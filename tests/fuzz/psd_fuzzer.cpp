/*
 * Hands arbitrary bytes to the PSD reader as if they were a file.
 */
#include "engine/formats/psd_reader.h"
#include "exercise_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    qm::PsdReader reader(qm::MakeMemorySource({data, data + size}));
    qm::test::ExerciseReader(reader);
    return 0;
}
