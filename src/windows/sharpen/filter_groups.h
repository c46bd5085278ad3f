// Which controls of the sharpening dialog are seen with which filter, and how large the dialog is:
// its two pictures grow with it, and keep their size when controls come and go.
#pragma once

#include <cstdint>
#include <span>

#include "engine/sharpen/sharpen_settings.h"
#include "platform/window.h"

namespace qm {

class FilterGroups {
 public:
    // The dialog gets the size that it had last time.
    void Attach(HWND dialog);
    void SaveSize() const;

    struct Seen {
        SharpenMode mode = SharpenMode::NoFilter;
        bool usmValues = false;  // those that can be folded away
        bool grainValues = false;
        bool movie = false;  // buttons that show help
        bool screenGuide = false;
        bool operator==(const Seen&) const = default;
    };
    void Show(const Seen& seen);

 private:
    void ShowItems(std::span<const int> items, bool show) const;
    void RestoreSize() const;
    int32_t PictureHeight() const;
    // Makes the dialog as high as pictures of this height need it, where the screen has the room.
    void FitHeight(int32_t pictureHeight) const;

    HWND m_window;
    Seen m_seen;
    int32_t m_wantedHeight = 0, m_shownHeight = -1;  // of the pictures
};

}  // namespace qm
