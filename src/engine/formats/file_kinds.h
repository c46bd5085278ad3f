// Which files are pictures that the program can open. Wherever files are listed, dropped or opened,
// these answer.
#pragma once

#include <string>

namespace qm {

enum class FileKind {
    kNone = 0,
    kTiff = 1,
    kJpeg = 2,
    kCameraRaw = 3,
    kPhotoCd = 4,
    kPhotoshop = 5
};

// By name alone. Names without extension count, since cameras write raw files so.
bool IsSupportedImageFile(const std::string& path);
FileKind ImageFileKindByName(const std::string& path);
// Also looks inside the file for camera raw data, whatever its name.
FileKind ImageFileKind(const std::string& path);

}  // namespace qm
