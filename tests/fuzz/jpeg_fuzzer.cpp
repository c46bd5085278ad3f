/*
 * Feeds the same arbitrary bytes first to the JPEG reader and then to the lossless rotation, which
 * takes them without a reader.
 */
#include "engine/formats/jpeg_reader.h"
#include "engine/formats/jpeg_transform.h"
#include "exercise_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::vector<uint8_t> bytes(data, data + size);
    qm::JpegReader reader(qm::MakeMemorySource(bytes), "", 0, 0);
    qm::test::ExerciseReader(reader);
    qm::RotateJpegDataLossless(bytes, qm::JpegTransform::kRotate90);
    return 0;
}
