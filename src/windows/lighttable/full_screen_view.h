// Shows one picture alone on the whole screen: small, fitted, or pixel for pixel.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/image/orientation.h"
#include "platform/window.h"

namespace qm {

// As stored.
enum class FullScreenSize { kThumbnail = 1, kFit = 2, kFullSize = 3 };

struct FullScreenPicture {
    std::string path;
    Orientation orientation;
};
struct FullScreenOptions {
    FullScreenSize size = FullScreenSize::kFit;
    COLORREF background = 0;
    COLORREF custom = 0;  // the fourth colour that keys choose
    // The picture that follows or precedes one; without it the arrow keys do nothing.
    std::function<std::optional<FullScreenPicture>(const std::string& path, bool forward)> step =
        {};
};
// Returns when the person has clicked or pressed Escape. Answers the picture shown last.
std::string ShowFullScreen(HWND owner, FullScreenPicture picture, const FullScreenOptions& options);

}  // namespace qm
