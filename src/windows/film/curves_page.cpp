/*
 * Shows the curves of the current frame's film and lets a person edit them with the mouse. The
 * page holds two copies of the profile: `m_stored` as loaded, and `m_profile`, which the edits
 * change. While editing is on, each change hands a fresh copy of `m_profile` to `SetEditedFilm`,
 * and the main window is held back so that the current frame stays. A click on the preview picks a
 * reference colour, which is drawn on the curves and can be balanced in a colour field. Leaving
 * the edit mode reloads the profile, so whatever wasn't saved is lost.
 */
#include "windows/film/curves_page.h"

#include <algorithm>
#include <cmath>

#include "dialogs/curves_page.h"
#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
#include "engine/film/film_curves.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/given_numbers.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_snapshots.h"
#include "platform/controls.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
using namespace dialogs::curves_page;
namespace {

// Zooming doubles or halves, so the zoom is 1, 2, 4 or 8.
constexpr int kLargestZoom = 8;
constexpr int kReach = 4;  // units within which a point or a curve is taken hold of
// Buttons, by channels.
constexpr int kChannelButtons[] = {kMasterCurve, kRedCurve, kGreenCurve, kBlueCurve};

enum Text {
    kNotStored = 61530,
    kNameQuestion = 2250,
    kProtected = 2252,
    kUntitled = 61531,
};

}  // namespace

// Where places of the curves lie on their item.
struct CurvesPage::View {
    RECT area;
    int unit = 1;
    int zoom = 1;
    // The place at the lower left of the area. Places run from 0 to 1 in both directions, with y
    // upwards.
    FilmPlace corner;

    // Distance between the first and the last pixel. In an area of 101 pixels it is 100, so that x
    // = 1 falls on the last pixel, not behind it.
    double Width() const { return area.right - area.left - 1; }
    double Height() const { return area.bottom - area.top - 1; }
    // With the area's left at 3, a width of 100, a zoom of 2 and the corner at 0.25, x = 0.5
    // becomes 3 + 0.25 * 2 * 100 = 53. Rows count downwards, so y is taken from the bottom.
    POINT ToPoint(FilmPlace place) const {
        return {area.left + static_cast<int>(std::lround((place.x - corner.x) * zoom * Width())),
                area.bottom - 1 -
                    static_cast<int>(std::lround((place.y - corner.y) * zoom * Height()))};
    }
    // The reverse of `ToPoint`. Nothing is clamped: a point beside the area gives a place beyond
    // what is shown, even below 0 or above 1.
    FilmPlace ToPlace(POINT point) const {
        return {corner.x + (point.x - area.left) / (zoom * Width()),
                corner.y + (area.bottom - 1 - point.y) / (zoom * Height())};
    }
};

bool CurvesPage::OnInitDialog() {
    m_color.Attach(m_window, kField, kBar, kShownFilmGamma);
    return false;
}

bool CurvesPage::OnDestroy() {
    // The edited film and the hold on the main window must not outlast the page.
    if (m_isEditing) ReleaseWindows();
    return true;
}

// --- The profile ----------------------------------------------------------------------------

void CurvesPage::LoadProfile() {
    const FrameSettings& frame = CurrentFrame();
    m_profileId = frame.filmProfileId;
    m_family = frame.filmFamilyCode;
    // Without curves when the film is missing: the frame is shown without any, too.
    const auto profile = LoadFilmProfile(m_profileId, FilmFamilyText(m_family));
    // Both copies start equal, which is what `ShowButtons` takes for "not modified".
    m_stored = m_profile = profile ? *profile : FilmProfile();
}

void CurvesPage::Refresh() {
    if (!m_window) return;
    const FrameSettings& frame = CurrentFrame();
    // During editing the profile is reloaded only if the frame has another film; otherwise a
    // refresh would throw the edits away.
    if (!m_isEditing || frame.filmProfileId != m_profileId || frame.filmFamilyCode != m_family)
        LoadProfile();
    ShowButtons();
    // The buttons are kept right even on a hidden page, but the drawing is left until it can be
    // seen.
    if (!IsWindowVisible(m_window)) return;
    DrawCurves();
    ShowReference();
}

void CurvesPage::ShowButtons() {
    const bool isModified = m_profile != m_stored;
    SetItemCheck(m_window, kEdit, m_isEditing);
    // Stays enabled during editing, so that the mode can be left.
    EnableItem(m_window, kEdit, m_isEditing || !m_profile.curves.empty());
    for (int channel = 0; channel <= 3; ++channel) {
        SetItemCheck(m_window, kChannelButtons[channel], channel == m_channel);
        EnableItem(m_window, kChannelButtons[channel], m_isEditing);
    }
    EnableItem(m_window, kSmooth, m_isEditing);
    EnableItem(m_window, kDiscard, m_isEditing && isModified);
    EnableItem(m_window, kSaveAs, m_isEditing && isModified);
    // Films below `kFirstOwnFilm` are protected. Changes to them can be kept only under another
    // name.
    EnableItem(m_window, kSave, m_isEditing && isModified && m_profileId >= kFirstOwnFilm);
    for (const int item : {kField, kBar, kFiner, kCoarser})
        ShowItemUnlessOffscreen(m_window, item, m_reference.has_value());
    ShowItemUnlessOffscreen(m_window, kPickHint, m_isEditing && !m_reference);
}

void CurvesPage::SetEditing(bool isEditing) {
    if (isEditing == m_isEditing) return;
    m_isEditing = isEditing;
    // The undo copy belongs to one stretch of editing, and the picked place to the watch on the
    // preview, so neither is carried over.
    m_undo.reset();
    m_reference.reset();
    if (isEditing) {
        LoadProfile();
        // The curves belong to the frame that is current now, so that has to stay.
        m_heldBack.emplace(GetTopWindow(m_window));
        m_previewWatch.emplace([this](const MouseInput& mouse, bool isOver) {
            return HandlePreviewMouse(mouse, isOver);
        });
        // A copy is shared, not `m_profile` itself: later edits reach the preview only through the
        // next `SetEditedFilm`.
        SetEditedFilm(std::make_shared<FilmProfile>(m_profile));
    } else {
        ReleaseWindows();
        LoadProfile();
    }
    m_links.editing(isEditing);
    m_links.changed();
}

void CurvesPage::ReleaseWindows() {
    m_previewWatch.reset();
    m_heldBack.reset();
    SetEditedFilm(nullptr);
}

// For each step of a drag. It updates the curves and the preview directly and leaves out
// `m_links.changed`, which `ProfileChanged` calls once the drag is over.
void CurvesPage::ProfileChanging() {
    SetEditedFilm(std::make_shared<FilmProfile>(m_profile));
    DrawCurves();
    UpdatePreview(CurrentFrame());
}

void CurvesPage::ProfileChanged() {
    SetEditedFilm(std::make_shared<FilmProfile>(m_profile));
    DrawCurves();
    m_links.changed();
}

void CurvesPage::Undo() {
    if (!m_isEditing || !m_undo) return;
    // There is one step only. The swap keeps the undone state, so a second call brings the change
    // back.
    std::swap(*m_undo, m_profile);
    ProfileChanged();
}

// Other pictures keep the film with which they were developed, under its name. All frames of this
// one follow the new one.
bool CurvesPage::IsFilmUsedElsewhere(int32_t film) const {
    return FindFilmsInUse(FilmFamilyText(m_family), kOtherPictures | kStoredSets | kSavedJobs)
        .Contains(film);
}

// Stores the edited profile over an own film or under a typed name. If the film to be replaced is
// in use elsewhere, the profile is stored beside it under a unique name, and the frames here move
// over to the new one. Every early return leaves the page in edit mode with its changes.
void CurvesPage::SaveUserFilmProfile(bool asNew) {
    ResourceFile& store = GetFilmProfileStoreForFamily(FilmFamilyText(m_family));
    std::string name = GetResourceName(store, kFilmProfileType, m_profileId).value_or("");
    std::optional<int32_t> replaced = m_profileId;
    if (asNew) {
        const auto typed = PromptForName(
            m_window, m_profileId < kFirstOwnFilm ? LoadString(kUntitled) : name, kNameQuestion);
        if (!typed) return;
        name = *typed;
        // A typed name may belong to an existing film. A protected one is refused; an own one is
        // replaced only after a confirmation.
        replaced = FindResourceByName(store, kFilmProfileType, name);
        if (replaced && *replaced < kFirstOwnFilm) {
            ShowWarning(kProtected);
            return;
        }
        if (replaced && !ConfirmReplacing(m_window, name)) return;
    }
    // Remembers the film that was meant, since `replaced` is emptied when that film must survive
    // for others. It is empty for a name that is new.
    const std::optional<int32_t> old = replaced;
    if (replaced && *replaced >= kFirstOwnFilm && IsFilmUsedElsewhere(*replaced)) {
        name = MakeNameUnique(name, [&](const std::string& unique) {
            return FindResourceByName(store, kFilmProfileType, unique).has_value();
        });
        // Without an id the profile gets an entry of its own, and the other pictures keep theirs.
        replaced.reset();
    }
    const auto id = StoreFilmProfile(store, m_profile, name, replaced);
    if (!id) {
        ShowError(TextWithWriteObstacle(kNotStored, store.Path()));
        return;
    }
    for (FrameSettings& frame : gFrameList) {
        // An empty `old` equals no id, so with a new name this loop changes nothing. The family is
        // compared too, because the store, and with it the meaning of an id, depends on it.
        if (frame.filmProfileId == old && frame.filmFamilyCode == m_family)
            frame.filmProfileId = static_cast<uint16_t>(*id);
    }
    m_stored = m_profile;
    m_profileId = *id;
    // Must come before `SetEditing(false)`, which loads the profile again by the id of the current
    // frame.
    CurrentFrame().filmProfileId = static_cast<uint16_t>(*id);
    SetEditing(false);
    m_links.chooseFilm(*id);
}

// --- The curves -----------------------------------------------------------------------------

CurvesPage::View CurvesPage::GetView() const {
    View view{.area = {}, .unit = GetWindowScale(m_window), .zoom = m_zoom, .corner = m_corner};
    GetItemClientRect(m_window, kCurves, &view.area);
    // Points are drawn 2 units to each side, so 3 units leave them room at the edges.
    const int margin = 3 * view.unit;
    view.area = {view.area.left + margin, view.area.top + margin, view.area.right - margin,
                 view.area.bottom - margin};
    return view;
}

// The one for the exposure of the frame.
const FilmCurve& CurvesPage::EditedCurve() const {
    // There is no check here: the profile must have at least one curve.
    return m_profile.curves[NearestFilmCurve(m_profile, CurrentFrame().filmProfilePosition)];
}
FilmCurve& CurvesPage::EditedCurve() {
    // The reference points into `m_profile` and is no longer valid once another profile is
    // assigned to that.
    return m_profile.curves[NearestFilmCurve(m_profile, CurrentFrame().filmProfilePosition)];
}

// Heights from 0 to 65535 over the whole width; empty for a film without such a curve.
std::vector<uint16_t> CurvesPage::ComputeHeights(int channel) const {
    std::vector<uint16_t> heights(1024);
    const double last = double(heights.size() - 1);
    if (!ComputeFilmCurve(heights, {0, last, 0, 65535}, channel, m_profile,
                          CurrentFrame().filmProfilePosition, kShownFilmGamma)) {
        heights.clear();
    }
    return heights;
}

// Draws everything into a bitmap and copies that to the item at the end, so that dragging doesn't
// flicker. With channel 2 chosen, the curves are drawn in the order 3, 0, 1, 2.
void CurvesPage::DrawCurves() const {
    const View view = GetView();
    RECT client;
    // `ToPlace` and the curves need a real extent; a tiny item would give a width of zero or less.
    if (!GetItemClientRect(m_window, kCurves, &client) || view.Width() < 2 || view.Height() < 2)
        return;
    const HBITMAP drawn = CreateBitmap(client.right, client.bottom);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, drawn);
    FillRect(dc, client, SolidBrush(GetPlotGrey(255)));
    DrawGrid(dc, view);
    // The chosen channel lies on top.
    for (int i = 1; i <= 4; ++i) DrawCurve(dc, view, (m_channel + i) % 4);
    DrawReference(dc, view);
    FrameRect(dc, client, GetStockBrush(BLACK_BRUSH));
    BlitBitmapToItem(m_window, kCurves, drawn);
    // A bitmap can't be deleted while a device context holds it, so the context goes first.
    DeleteDC(dc);
    DeleteObject(drawn);
}

void CurvesPage::DrawGrid(HDC dc, const View& view) {
    constexpr int kGrid = 221;
    constexpr int kSteps = 10;
    const SelectedPen pen(dc, PS_SOLID, view.unit, GetPlotGrey(kGrid));
    // Eleven lines each way, at 0, 0.1 and so on to 1. They are places on the curves, so they move
    // and spread with the zoom.
    for (int i = 0; i <= kSteps; ++i) {
        const double part = double(i) / kSteps;
        Polyline(dc, std::array{view.ToPoint({part, 0}), view.ToPoint({part, 1})});
        Polyline(dc, std::array{view.ToPoint({0, part}), view.ToPoint({1, part})});
    }
}

// With its points, when they can be dragged.
void CurvesPage::DrawCurve(HDC dc, const View& view, int channel) const {
    const std::vector<uint16_t> heights = ComputeHeights(channel);
    if (heights.empty()) return;
    const COLORREF color = channel == 0 ? 0 : GetChannelColor(channel, true);
    const double last = double(heights.size() - 1);
    std::vector<POINT> line;
    for (size_t i = 0; i < heights.size(); ++i)
        line.push_back(view.ToPoint({double(i) / last, heights[i] / 65535.0}));
    const SelectedPen pen(dc, PS_SOLID, view.unit, color);
    Polyline(dc, line);
    // Only the curve that the mouse can edit shows its points.
    if (channel != m_channel || !m_isEditing) return;
    const FilmCurve& curve = EditedCurve();
    if (!HasFilmRange(curve)) return;
    const SolidBrush brush(color);
    // The first and the last point can't be dragged and get no square: of five points, 1, 2 and 3
    // do. Adding to `point` instead of subtracting from the size keeps an empty curve from
    // wrapping around.
    for (size_t point = 1; point + 1 < curve.size(); ++point) {
        const POINT middle = view.ToPoint(ShownFilmPlace(curve, point, channel));
        const int reach = 2 * view.unit;
        // The right and bottom edges of a rectangle aren't filled, hence the 1. A reach of 2 gives
        // a square of 5 pixels.
        FillRect(dc,
                 {middle.x - reach, middle.y - reach, middle.x + reach + 1, middle.y + reach + 1},
                 brush);
    }
}

// Where the picked colour lies on the curves.
void CurvesPage::DrawReference(HDC dc, const View& view) const {
    const auto inputs = MeasureReference();
    if (!inputs) return;
    const FilmColor outputs =
        ConvertMeasuredColor(m_profile, CurrentFrame().filmProfilePosition, *inputs);
    for (size_t c = 0; c < 3; ++c) {
        const SelectedPen pen(dc, PS_SOLID, view.unit,
                              GetChannelColor(static_cast<int>(c) + 1, true));
        // The curves are shown with this gamma, so the linear output needs it too, or the line
        // would miss its curve. Were the gamma 2, an output of 0.25 would reach up to 0.5.
        const double height = std::pow(outputs[c], 1 / kShownFilmGamma);
        Polyline(dc,
                 std::array{view.ToPoint({(*inputs)[c], 0}), view.ToPoint({(*inputs)[c], height})});
    }
}

// Index of the point under the mouse, or 0 for none, which is free for that because the first
// point can't be dragged. If several are within reach, the lowest index wins.
int CurvesPage::FindPoint(POINT place) const {
    const View view = GetView();
    const FilmCurve& curve = EditedCurve();
    if (!HasFilmRange(curve)) return 0;
    const int reach = kReach * view.unit;
    for (size_t point = 1; point + 1 < curve.size(); ++point) {
        const POINT middle = view.ToPoint(ShownFilmPlace(curve, point, m_channel));
        if (std::abs(place.x - middle.x) <= reach && std::abs(place.y - middle.y) <= reach)
            return static_cast<int>(point);
    }
    return 0;
}

void CurvesPage::DragPoint(int point, POINT pressed) {
    const View view = GetView();
    // A copy, because each step starts again from the untouched curve and applies the whole
    // distance since the press. So rounding doesn't add up, and moving back restores the curve.
    const FilmCurve start = EditedCurve();
    FollowDrag(GetDlgItem(m_window, kCurves), pressed, [&](POINT place) {
        const FilmPlace from = view.ToPlace(pressed), to = view.ToPlace(place);
        // The Ctrl key is read at each step, so it can be pressed or released during the drag.
        EditedCurve() = DragCurvePoint(start, {.point = point,
                                               .channel = m_channel,
                                               .bends = !IsKeyDown(VK_CONTROL),
                                               .moved = {to.x - from.x, to.y - from.y}});
        ProfileChanging();
    });
}

bool CurvesPage::IsOnCurve(POINT place) const {
    const View view = GetView();
    const FilmPlace wanted = view.ToPlace(place);
    // Keeps the index below within the samples; the negated form also turns away a value that is
    // not a number. For x = 0.5 the sample is 0.5 * 1023, rounded to 512.
    if (!(wanted.x > 0) || !(wanted.x < 1)) return false;
    const std::vector<uint16_t> heights = ComputeHeights(m_channel);
    if (heights.empty()) return false;
    const double last = double(heights.size() - 1);
    const double height = heights[std::lround(wanted.x * last)] / 65535.0;
    // Only the vertical distance counts, in pixels, so the reach is the same at every zoom.
    return std::abs(place.y - view.ToPoint({wanted.x, height}).y) <= kReach * view.unit;
}

bool CurvesPage::AddPointAt(POINT place) {
    const FilmPlace wanted = GetView().ToPlace(place);
    const FilmCurve& curve = EditedCurve();
    // Beside the curve the same click zooms out.
    if (!HasFilmRange(curve) || !IsOnCurve(place)) return false;
    size_t left = 0;
    // Finds the segment under the mouse. With points at 0, 0.3, 0.6 and 1 and a click at 0.5,
    // `left` stops at 1, and the new point lies (0.5 - 0.3) / 0.3, about two thirds, along it. The
    // limit leaves a point at `left + 1` in any case.
    while (left + 2 < curve.size() && ShownFilmPlace(curve, left + 1, m_channel).x <= wanted.x)
        ++left;
    const FilmPlace from = ShownFilmPlace(curve, left, m_channel);
    const FilmPlace to = ShownFilmPlace(curve, left + 1, m_channel);
    // A level or falling segment gives 0, which also avoids dividing by zero.
    const auto part = [](double low, double high, double value) {
        return high > low ? std::clamp((value - low) / (high - low), 0.0, 1.0) : 0;
    };
    FilmProfile changed =
        InsertCurvePoint(m_profile, static_cast<int>(left),
                         {part(from.x, to.x, wanted.x), part(from.y, to.y, wanted.y)});
    // No point was added. The undo copy stays as it was, and `PressCurves` goes on to zoom.
    if (changed == m_profile) return false;
    // Taken before the insertion, and `DragPoint` takes none, so one undo removes the point
    // together with the drag that follows.
    m_undo = m_profile;
    m_profile = std::move(changed);
    ProfileChanged();
    // The new point comes right behind the left end of its segment. The press that made it goes on
    // as a drag.
    DragPoint(static_cast<int>(left) + 1, place);
    return true;
}

void CurvesPage::DeletePoint(int point) {
    FilmProfile changed = DeleteCurvePoint(m_profile, point);
    if (changed == m_profile) return;
    m_undo = m_profile;
    m_profile = std::move(changed);
    ProfileChanged();
}

void CurvesPage::DragView(POINT pressed) {
    const View view = GetView();
    // The largest corner that still fills the area: at a zoom of 4 a quarter is shown, so it is
    // 0.75.
    const double last = 1 - 1.0 / m_zoom;
    FollowDrag(GetDlgItem(m_window, kCurves), pressed, [&](POINT place) {
        const FilmPlace from = view.ToPlace(pressed), to = view.ToPlace(place);
        // Reckoned from the view at the press, not from the moving corner, which would feed each
        // step back into the next.
        m_corner.x = std::clamp(view.corner.x + from.x - to.x, 0.0, last);
        m_corner.y = std::clamp(view.corner.y + from.y - to.y, 0.0, last);
        DrawCurves();
    });
}

void CurvesPage::ZoomCurveArea(POINT place, bool isOut) {
    const FilmPlace middle = GetView().ToPlace(place);
    const int zoom = isOut ? m_zoom / 2 : m_zoom * 2;
    // Halving 1 gives 0 and doubling 8 gives 16, so both ends stop here.
    if (zoom < 1 || zoom > kLargestZoom) return;
    // What lies under the mouse stays there.
    const double part = double(m_zoom) / zoom;
    m_zoom = zoom;
    const double last = 1 - 1.0 / zoom;
    // From zoom 2 to 4 with the corner at 0.25 and the mouse at 0.5, the corner becomes 0.5 - 0.25
    // * 0.5 = 0.375. Near the edges the clamp wins, and the place under the mouse shifts.
    m_corner.x = std::clamp(middle.x - (middle.x - m_corner.x) * part, 0.0, last);
    m_corner.y = std::clamp(middle.y - (middle.y - m_corner.y) * part, 0.0, last);
    DrawCurves();
}

// The first match decides: a point is deleted with Alt and Shift or else dragged, Alt alone on the
// curve adds a point, Shift moves an enlarged view, and the rest zooms. `ShowCurvesCursor` tests
// in the same order, so the two must be changed together.
void CurvesPage::PressCurves() {
    const POINT pressed = CursorInWindow(GetDlgItem(m_window, kCurves));
    const bool hasAlt = IsKeyDown(VK_ALT), hasShift = IsKeyDown(VK_SHIFT);
    if (m_isEditing) {
        const int point = FindPoint(pressed);
        if (point && hasAlt && hasShift) return DeletePoint(point);
        if (point) {
            m_undo = m_profile;
            DragPoint(point, pressed);
            // The drag reported only its steps; this announces the result.
            return ProfileChanged();
        }
        if (hasAlt && !hasShift && AddPointAt(pressed)) return ProfileChanged();
    }
    if (hasShift && m_zoom > 1) return DragView(pressed);
    ZoomCurveArea(pressed, hasAlt);
}

// --- Colours of the picture -----------------------------------------------------------------

// The main window is held back while curves are edited, and shows its mouse only here.
bool CurvesPage::HandlePreviewMouse(const MouseInput& mouse, bool isOver) {
    // While the page itself waits for another dialog, the preview is out of reach.
    if (!isOver || !mouse.IsLeft(MouseInput::Press) || !IsWindowEnabled(GetTopWindow(m_window)))
        return false;
    PickReference(mouse.point);
    return true;
}

void CurvesPage::PickReference(POINT onPreview) {
    // Clicks alternate: one picks a place, the next clears it, wherever it falls.
    if (m_reference) {
        m_reference.reset();
    } else {
        m_reference = onPreview;
        // A place that yields no measurement isn't kept, so a set reference could be measured when
        // it was picked.
        if (!MeasureReference()) m_reference.reset();
    }
    // Comes first because it makes the colour field and the bar visible.
    ShowButtons();
    DrawCurves();
    if (!m_reference) return;
    ShowReference();
    // Relies on `ShowReference`, which has just set the colour that is read here.
    m_color.Color().CentreOn(m_color.Color().Rgb());
    m_color.Draw();
}

std::optional<FilmColor> CurvesPage::MeasureReference() const {
    // Measured anew at each call, since only the place is kept and not its colour.
    return m_reference ? MeasureFilmPlace(CurrentFrame(), *m_reference) : std::nullopt;
}

void CurvesPage::ShowReference() {
    const auto inputs = MeasureReference();
    if (!inputs) return;
    // The field shows the picked colour as the edited curves render it, so it has to be set again
    // after they change.
    const FilmColor color =
        ConvertMeasuredColor(m_profile, CurrentFrame().filmProfilePosition, *inputs);
    m_color.Color().SetRgb({color[0], color[1], color[2]});
    m_color.Draw();
}

void CurvesPage::DragBalanceColor(int item) {
    const auto inputs = MeasureReference();
    if (!inputs) return;
    // Serves two ends: the undo step, and the way back if the drag isn't kept.
    m_undo = m_profile;
    const float exposure = CurrentFrame().filmProfilePosition;
    const bool isKept = m_color.FollowMouse(item, [&] {
        const RgbColor& wanted = m_color.Color().Rgb();
        // Points lie beside the colour, so that it comes nearer step by step.
        constexpr int kSteps = 10;
        // Each round converts the measured colour with the curves as the last round left them, and
        // so corrects what still differs. The next mouse step goes on from there, not from the
        // start of the drag.
        for (int i = 0; i < kSteps; ++i) {
            BalanceFilmColor(m_profile, exposure,
                             ConvertMeasuredColor(m_profile, exposure, *inputs),
                             {wanted.red, wanted.green, wanted.blue});
        }
        ProfileChanging();
    });
    // The steps have already changed the profile and the preview. `ProfileChanged` must therefore
    // follow in this case too, to show the restored curves.
    if (!isKept) m_profile = *m_undo;
    ProfileChanged();
}

// --- Messages -------------------------------------------------------------------------------

bool CurvesPage::OnCommand(int control, int) {
    switch (control) {
        case kEdit:
            // Taken before the mode changes, on entering as well as on leaving.
            SaveFrameSnapshot();
            SetEditing(!m_isEditing);
            return true;
        case kSmooth:
            m_undo = m_profile;
            // Smooths only the curve nearest to the frame's exposure; the profile's others stay.
            EditedCurve() = SmoothFilmCurve(EditedCurve());
            ProfileChanged();
            return true;
        case kDiscard:
            // Discarding can itself be undone, as the edits move into the undo copy.
            m_undo = m_profile;
            m_profile = m_stored;
            ProfileChanged();
            return true;
        case kSave:
        case kSaveAs:
            SaveUserFilmProfile(control == kSaveAs);
            return true;
        case kFiner:
        case kCoarser:
            control == kFiner ? m_color.Color().ZoomIn() : m_color.Color().ZoomOut();
            m_color.Draw();
            return true;
        default: {
            const auto* const button = std::ranges::find(kChannelButtons, control);
            if (button == std::end(kChannelButtons)) return false;
            // The place in the table is the channel, 0 being the master curve. The refresh enables
            // no other film's edits; it marks the button and draws the chosen curve on top.
            m_channel = static_cast<int>(button - kChannelButtons);
            Refresh();
            return true;
        }
    }
}

// What a click will do.
bool CurvesPage::ShowCurvesCursor() const {
    const POINT place = CursorInWindow(GetDlgItem(m_window, kCurves));
    const bool hasAlt = IsKeyDown(VK_ALT), hasShift = IsKeyDown(VK_SHIFT);
    if (m_isEditing && FindPoint(place))
        return SetCursorShape(hasAlt && hasShift ? kInwardsCursor : kMoveCursor);
    if (m_isEditing && hasAlt && !hasShift && IsOnCurve(place))
        return SetCursorShape(kOutwardsCursor);
    if (hasShift && m_zoom > 1) return SetCursorShape(kHandCursor);
    // At the end of the range a click does nothing: with Alt at 1, without it at 8.
    if (m_zoom == (hasAlt ? 1 : kLargestZoom)) return SetCursorShape(kNoZoomCursor);
    return SetCursorShape(hasAlt ? kZoomOutCursor : kZoomInCursor);
}

bool CurvesPage::OnSetCursor(HWND) {
    return IsMouseOn(kCurves) ? ShowCurvesCursor() : m_color.ShowCursor();
}

bool CurvesPage::OnMouse(const MouseInput& mouse) {
    // Only the press matters here; drags are followed inside the calls below until they end.
    if (!mouse.IsLeft(MouseInput::Press)) return false;
    if (IsMouseOn(kCurves)) {
        PressCurves();
        return true;
    }
    for (const int item : {kField, kBar}) {
        // Without a picked colour there is nothing to balance, so the field and the bar don't
        // react.
        if (!m_reference || !IsMouseOn(item)) continue;
        DragBalanceColor(item);
        return true;
    }
    return false;
}

}  // namespace qm
