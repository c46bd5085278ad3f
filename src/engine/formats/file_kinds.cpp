#include "engine/formats/file_kinds.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "engine/base/files/file_names.h"
#include "engine/raw/identify.h"

namespace qm {
namespace {

std::string ExtensionOf(const std::string& path) { return ToLowerAscii(SplitPath(path).extension); }

bool IsAnyOf(std::string_view extension, std::span<const std::string_view> list) {
    return std::find(list.begin(), list.end(), extension) != list.end();
}

}  // namespace

FileKind ImageFileKindByName(const std::string& path) {
    constexpr std::string_view kTiff[] = {".tif", ".tiff", "._dt", ".dt"};
    constexpr std::string_view kJpeg[] = {".jpg", ".jpe", ".jpeg"};
    const std::string extension = ExtensionOf(path);
    if (IsAnyOf(extension, kTiff)) return FileKind::kTiff;
    if (IsAnyOf(extension, kJpeg)) return FileKind::kJpeg;
    if (IsNamedLikeCameraRaw(path)) return FileKind::kCameraRaw;
    if (extension == ".pcd") return FileKind::kPhotoCd;
    if (extension == ".psd") return FileKind::kPhotoshop;
    return FileKind::kNone;
}

FileKind ImageFileKind(const std::string& path) {
    return IsCameraRawFile(path) ? FileKind::kCameraRaw : ImageFileKindByName(path);
}

bool IsSupportedImageFile(const std::string& path) {
    const std::string extension = ExtensionOf(path);
    // ".jpeg" can be opened but isn't offered where files are listed.
    return extension.empty() || extension == ".cs16" ||
           (extension != ".jpeg" && ImageFileKindByName(path) != FileKind::kNone);
}

}  // namespace qm
