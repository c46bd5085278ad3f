// What the two pages of the dialog for negatives share with it.
#pragma once

#include <cstdint>
#include <functional>

namespace qm {

struct NegativeDialogLinks {
    // The film or its base has changed: everything that the dialog shows and the preview follow.
    // While the person still drags, `UpdatePreview` does.
    std::function<void()> changed;
    // Curves are being edited, or no longer: meanwhile all else is held back.
    std::function<void(bool isEditing)> editing;
    // A profile was stored and becomes that of the current frame.
    std::function<void(int32_t id)> chooseFilm;
};

}  // namespace qm
