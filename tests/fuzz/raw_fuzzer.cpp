// Camera raw files are read by their path.
#include <array>
#include <fstream>

#include "engine/raw/conversion.h"
#include "engine/raw/identify.h"
#include "support/temp_folder.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const qm::test::TempFolder folder;
    const std::string path = folder.File("picture.raw"), copy = folder.File("copy.psd");
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(data), static_cast<std::streamsize>(size));
    constexpr int64_t kMostBytes = 60 << 20;  // larger pictures would only take long
    const std::optional<int64_t> needed = qm::GetRawConversionSize(path);
    if (!needed || *needed > kMostBytes) return 0;
    qm::ConvertRawFileToPsd(path, copy);
    return 0;
}
