// The page "Curves" of the dialog for negatives: shows the curves of the film profile and lets the
// person edit them. While they do, the preview shows the edited profile, and a click on it picks a
// colour of the picture that may be given another one.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "dialogs/curves_page.h"
#include "engine/film/curve_editing.h"
#include "engine/film/film_profile.h"
#include "platform/front.h"
#include "windows/film/negative_pages.h"
#include "windows/kit/controls/drawn_color_control.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/preview_item.h"

namespace qm {

class CurvesPage : public DialogPanelBase {
 public:
    CurvesPage(HWND owner, const NegativeDialogLinks& links)
        : DialogPanelBase(owner, dialogs::curves_page::kDialog), m_links(links) {}
    ~CurvesPage() override { Close(); }

    // Follows the film and the exposure of the current frame.
    void Refresh();
    bool IsEditing() const { return m_isEditing; }
    // Of the last step, while curves are edited.
    void Undo();

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnMouse(const MouseInput& mouse) override;
    bool OnSetCursor(HWND control) override;
    bool OnDestroy() override;

    void SetEditing(bool isEditing);
    void ReleaseWindows();
    void LoadProfile();
    void SaveUserFilmProfile(bool asNew);
    bool IsFilmUsedElsewhere(int32_t film) const;
    // The preview shows the edited profile, while a person drags and at the end.
    void ProfileChanging();
    void ProfileChanged();
    void ShowButtons();

    struct View;
    View GetView() const;
    const FilmCurve& EditedCurve() const;
    FilmCurve& EditedCurve();
    std::vector<uint16_t> ComputeHeights(int channel) const;
    void DrawCurves() const;
    static void DrawGrid(HDC dc, const View& view);
    void DrawCurve(HDC dc, const View& view, int channel) const;
    void DrawReference(HDC dc, const View& view) const;
    int FindPoint(POINT place) const;
    void PressCurves();
    bool ShowCurvesCursor() const;
    bool IsOnCurve(POINT place) const;
    void DragPoint(int point, POINT pressed);
    bool AddPointAt(POINT place);
    void DeletePoint(int point);
    void DragView(POINT pressed);
    void ZoomCurveArea(POINT place, bool isOut);

    bool HandlePreviewMouse(const MouseInput& mouse, bool isOver);
    void PickReference(POINT onPreview);
    std::optional<FilmColor> MeasureReference() const;
    void ShowReference();
    void DragBalanceColor(int item);

    const NegativeDialogLinks& m_links;
    FilmProfile m_profile;
    FilmProfile m_stored;  // as it is in the store
    std::optional<FilmProfile> m_undo;
    int m_profileId = -1;
    std::array<char, 4> m_family{};

    bool m_isEditing = false;
    int m_channel = 0;
    std::optional<PreviewMouseWatch> m_previewWatch;
    std::optional<HeldBackWindows> m_heldBack;

    int m_zoom = 1;
    FilmPlace m_corner;  // of what is seen, bottom left, as parts of the whole

    std::optional<POINT> m_reference;  // in pixels of the preview as it is shown
    DrawnColorControl m_color;
};

}  // namespace qm
