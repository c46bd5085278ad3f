// The first page of the control palette: how the session works with the whole image. Which kind of
// original it is, whether files are written or the host gets the frames, one or all of them, and
// the stored frame sets.
#pragma once

#include <optional>

#include "dialogs/general_page.h"
#include "engine/session/picture_choices.h"
#include "windows/main/palette/palette_page.h"
#include "windows/proof/soft_proof_button.h"

namespace qm {

class GeneralPage : public PalettePanel {
 public:
    explicit GeneralPage(HWND palette) : PalettePanel(palette, dialogs::general_page::kDialog) {}
    void Refresh() override;
    void FillLists() override;

 private:
    void OnInitDone() override;
    bool OnCommand(int control, int notification) override;

    void ChooseOriginal();
    void ChooseProcessMode();
    void ChooseFilm();
    void ShowFilm();

    std::optional<ProoftorchButton> m_softProof;
};

// Opens the settings of the soft proof.
void OpenSoftProof();

// Reads the picture anew as a negative, or as it is.
void SetNegativeMode(bool isNegative);
// After something else than `before` was chosen for the whole picture, by hand or by Undo.
void ShowPictureChoices(const PictureChoices& before);

}  // namespace qm
