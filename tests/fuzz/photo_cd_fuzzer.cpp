/*
 * Runs the Photo CD reader over arbitrary bytes held in memory.
 */
#include "engine/base/threads/parallel.h"
#include "engine/formats/photo_cd_reader.h"
#include "exercise_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Being static, the limit is set at the first input and stays for later ones.
    static const qm::ThreadLimit oneThread(1);  // leaves the other cores to other fuzzers
    qm::PhotoCdReader reader(qm::MakeMemorySource({data, data + size}));
    qm::test::ExerciseReader(reader);
    return 0;
}
