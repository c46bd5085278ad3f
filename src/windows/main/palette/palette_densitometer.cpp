/*
 * Measure takes the colours at a point of the preview and keeps them in m_before and m_after;
 * ShowReadings turns these into numbers and swatches of the current colour model. Because the
 * measured colours are kept, ChooseModel can show them in another model without measuring again.
 * Refresh rebuilds the page in a fixed order: buttons, rows, view, measurement. The view shows a
 * loupe around m_point or a thumbnail of the frame, as internalShowRotate says. Clicks on labels
 * change which channels the preview shows, and clicks on values step through the models.
 */
#include "windows/main/palette/palette_densitometer.h"

#include <algorithm>
#include <array>

#include "dialogs/densitometer_page.h"
#include "engine/base/geometry/rects.h"
#include "engine/color/proof_profile.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/display_colors.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/frame_thumbnail.h"
#include "engine/session/measured_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/source/preview_files.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/main_busy.h"
#include "windows/main/palette/palette.h"
#include "windows/main/window_titles.h"

namespace qm {
using namespace dialogs::densitometer_page;
namespace {

// The control ids of one line of the table: its label and the values before and after the
// corrections.
struct Row {
    int label;
    int before;
    int after;
};
// The position in this table is also the number of the channel, used for the labels, the values
// and the bit in the mask of shown channels. The total must stay last: its index 4 lies outside
// kChannels, and that keeps it out of the code for single channels.
constexpr std::array<Row, 5> kRows{{{kChannel1, kBefore1, kAfter1},
                                    {kChannel2, kBefore2, kAfter2},
                                    {kChannel3, kBefore3, kAfter3},
                                    {kChannel4, kBefore4, kAfter4},
                                    {kTotal, kTotalBefore, kTotalAfter}}};  // of the inks
constexpr size_t kChannels = 4;

// The loupe divides the size of the view by this number to find how many pixels it shows: a view
// 120 wide takes in 30.
constexpr int kMagnification = 4;
// The menu texts follow one another in the order of ColorModel, so model 2 has text 3019.
constexpr int kFirstModelText = 3017;

ColorModel CurrentModel() {
    // The stored number is brought into range before the cast, so -1 becomes model 0 and a number
    // that is too high becomes the last model.
    return static_cast<ColorModel>(
        std::clamp(gGeneralSettings.generalColourModel, 0, kColorModels - 1));
}

COLORREF ToColor(const ByteColor& color) { return RGB(color[0], color[1], color[2]); }

// The labels are left out on purpose of the test, since ToggleChannel takes them; the two values
// of the total do count.
bool IsReadout(int control) {
    return std::ranges::any_of(
        kRows, [&](const Row& row) { return control == row.before || control == row.after; });
}

// The channels that the preview shows, when the labels of the model stand for them.
uint8_t* ShownChannels(PreviewColors& colors) {
    // While the output in inks is simulated, the mask of the plates applies, and only the labels
    // of CMYK stand for its bits. The pointer leads into the caller's own copy, so a change takes
    // effect only after SetPreviewColors.
    if (colors.simulatesOutput && HasInkOutput(gGeneralSettings)) {
        return CurrentModel() == ColorModel::kCmyk ? &colors.plates.cmyk : nullptr;
    }
    // Without the simulation the mask is that of red, green and blue, which needs a colour frame
    // and the RGB model. In other cases the result is null, and callers must test for it.
    const bool isColor = CurrentFrame().imageKind == kColorImageKind;
    return isColor && CurrentModel() == ColorModel::kRgb ? &colors.plates.rgb : nullptr;
}

}  // namespace

void DensitometerPage::OnInitDone() {
    // The lambda reads the settings when it is run, so the help names the profile in use at that
    // moment, and is empty without one.
    SetHelpFallback(kDialog, [] {
        return HasOutputProfile(gGeneralSettings) ? FormatOutputProfileText(gGeneralSettings)
                                                  : std::string();
    });
    PalettePanel::OnInitDone();
    Refresh();
}

void DensitometerPage::Refresh() {
    const FrameSettings& frame = CurrentFrame();
    constexpr int kRotations = 307, kMirroredH = 311, kMirroredV = 313, kLoupe = 315, kFrame = 316;
    const auto picture = [&](int item, int bitmap) {
        SetButtonImageIfChanged(m_window, item, LoadBitmap(bitmap));
    };
    // Four pictures follow one another from 307. The mask keeps the number within them: rotation 3
    // gives 310.
    picture(kRotate, kRotations + (frame.rotation & 3));
    ShowSwitch(m_window, kMirrorH, frame.mirrorH, LoadBitmap(kMirroredH + 1),
               LoadBitmap(kMirroredH));
    ShowSwitch(m_window, kMirrorV, frame.mirrorV, LoadBitmap(kMirroredV + 1),
               LoadBitmap(kMirroredV));
    // The button shows what a click brings.
    picture(kViewKind, gGeneralSettings.internalShowRotate ? kLoupe : kFrame);
    LayoutReadouts();
    ShowInkPreview();
    // Measure draws the view too, but it leaves early when the page is hidden or there is no
    // preview. This call paints the view in those cases.
    DrawView();
    // The default argument counts the colours as new, so the point is measured again although the
    // mouse has stood still.
    Measure();
}

void DensitometerPage::LayoutReadouts() {
    const ColorModel model = CurrentModel();
    const std::array<const char*, 4> labels = GetChannelLabels(model);
    for (size_t i = 0; i < kRows.size(); ++i) {
        // The first four rows appear as far as the model has channels, and the total only for
        // CMYK. A model of three channels therefore hides the fourth row and the total.
        const bool isShown =
            i < kChannels ? static_cast<int>(i) < CountChannels(model) : model == ColorModel::kCmyk;
        for (int item : {kRows[i].label, kRows[i].before, kRows[i].after}) {
            ShowItemUnlessOffscreen(m_window, item, isShown);
        }
        // There are four labels for five rows; without the test the total would read past the end
        // of the array.
        if (i < kChannels) SetItemTextIfChanged(m_window, kRows[i].label, labels[i]);
        // The colour of a label can change while its text stays the same, so it is repainted in
        // either case. TextColor supplies the colour.
        InvalidateItem(m_window, kRows[i].label);
    }
}

void DensitometerPage::ShowInkPreview() {
    constexpr int kOn = 323, kOff = 1093;
    ShowItemUnlessOffscreen(m_window, kInkPreview, HasOutputProfile(gGeneralSettings));
    ShowSwitch(m_window, kInkPreview, GetPreviewColors().simulatesOutput, LoadBitmap(kOn),
               LoadBitmap(kOff));
}

// Over the preview, the point under the mouse is taken, and a point already measured is skipped
// unless the colours are new. Elsewhere m_point stays as it was and is measured again for new
// colours only, which is how a point set by MeasureAt keeps its readings.
void DensitometerPage::Measure(bool hasNewColors) {
    if (!IsWindowVisible(m_window) || !HasPreview()) return;
    if (IsCursorOverPreview()) {
        const POINT point = CursorOnPreview();
        if (m_point == point && !hasNewColors) return;
        m_point = point;
    } else if (!hasNewColors) {
        return;
    }
    // The loupe follows the point and must be drawn on every move. The thumbnail doesn't depend on
    // the mouse, so it is drawn again for new colours only.
    if (hasNewColors || !gGeneralSettings.internalShowRotate) DrawView();
    const auto color = m_point ? MeasurePreview(*m_point) : std::nullopt;
    // Where nothing can be measured, the last readings stay on the page.
    if (!color) return;
    m_before = color->before;
    m_after = color->after;
    ShowReadings();
}

void DensitometerPage::ShowReadings() {
    const ColorModel model = CurrentModel();
    const bool isGrey = CurrentFrame().imageKind != kColorImageKind;
    const ByteColor before = GetMeasuredColor(m_before, model, isGrey);
    const ByteColor after = GetMeasuredColor(m_after, model, isGrey);
    const ColorReading first = ReadColor(before, model, gGeneralSettings);
    const ColorReading second = ReadColor(after, model, gGeneralSettings);
    // Both limits are needed: the count of the model for what is shown, and kChannels because
    // kRows has the total behind the channels.
    for (size_t i = 0; i < kChannels && static_cast<int>(i) < CountChannels(model); ++i) {
        SetItemTextIfChanged(m_window, kRows[i].before, std::to_string(first.values[i]));
        SetItemTextIfChanged(m_window, kRows[i].after, std::to_string(second.values[i]));
    }
    if (model == ColorModel::kCmyk) {
        SetItemTextIfChanged(m_window, kTotalBefore, std::to_string(first.total));
        SetItemTextIfChanged(m_window, kTotalAfter, std::to_string(second.total));
    }

    RECT swatch;
    GetItemClientRect(m_window, kSwatch, &swatch);
    RECT left = swatch, right = swatch;
    // The swatch is split in the middle: of a swatch from 0 to 40, the part up to 20 shows the
    // colour before and the rest the colour after the corrections.
    left.right = right.left = (swatch.left + swatch.right) / 2;
    DrawColorSwatch(m_window, kSwatch, left, ToColor(before));
    DrawColorSwatch(m_window, kSwatch, right, ToColor(after));
    // Only the corrected colour is tested. When it can't be printed, the upper half of its side is
    // painted over with the printed colour, and the lower half keeps the wanted one for
    // comparison.
    if (second.isOutOfGamut) {
        RECT printed = right;
        printed.bottom = (right.top + right.bottom) / 2;
        DrawColorSwatch(m_window, kSwatch, printed, ToColor(second.printed));
    }
    ShowItemUnlessOffscreen(m_window, kGamutWarning, second.isOutOfGamut);
}

// --- The picture ----------------------------------------------------------------------------

void DensitometerPage::DrawView() {
    // DrawLoupe leaves at once without a point, so the field is filled here first; otherwise what
    // was drawn before would remain.
    if (!gGeneralSettings.internalShowRotate) {
        if (!m_point) FillItem(m_window, kView, GetSysColor(COLOR_BTNFACE));
        return DrawLoupe();
    }
    RECT view;
    if (!GetItemClientRect(m_window, kView, &view)) return;
    // The picture is put together in memory, background first and frame on top, and goes to the
    // screen in one step.
    PackedDib shown = CreateDib({GetRectWidth(view), GetRectHeight(view)});
    PackedDib frame = MakeFrameThumbnail(PreviewDisplay(), GetPreviewGeometry(), CurrentFrame(),
                                         {view.right, view.bottom});
    if (!shown) return;
    FillDib(shown, GetSysColor(COLOR_BTNFACE));
    if (frame) {
        ConvertToDisplayColors(GetDibRows(frame));
        RECT middle = GetDibRect(frame);
        CenterRectOn(middle, view);
        StretchBitmap(frame, GetDibRect(frame), shown, middle, Scaling::kNearest);
    }
    DrawOrientedDib(DrawingContext(GetDlgItem(m_window, kView)), shown, view, view, {});
}

// The pixels around the measured one, which is marked; at the edge of the picture the mark moves.
void DensitometerPage::DrawLoupe() {
    const PackedDib& picture = PreviewDisplay();
    RECT view;
    if (!picture || !m_point || !GetItemClientRect(m_window, kView, &view)) return;
    const std::optional<POINT> pixel = FindPreviewPixel(*m_point);
    if (!pixel) return;
    const POINT point = *pixel;
    // The part shown can't be larger than the picture itself, so a small preview is shown whole
    // and enlarged more.
    const int width = std::min(GetRectWidth(view) / kMagnification, GetDibWidth(picture));
    const int height = std::min(GetRectHeight(view) / kMagnification, GetDibHeight(picture));
    // The part is moved back inside the picture at its edges. With 30 of 500 pixels shown, a point
    // at 5 starts it at 0 instead of -10, and a point at 498 starts it at 470 instead of 483. The
    // mark then stands at 5 and at 28 rather than in the middle at 15.
    const int left = std::clamp(point.x - width / 2, 0, GetDibWidth(picture) - width);
    const int top = std::clamp(point.y - height / 2, 0, GetDibHeight(picture) - height);
    StretchDibToItem(picture, m_window, kView, {left, top, left + width, top + height});

    POINT mark{point.x - left, point.y - top};
    // The mark was found in the pixels of the picture, so it must follow the preview's orientation
    // before it is drawn.
    MirrorPointInBounds(mark, {0, 0, width, height}, gFrameSource.preview.orientation);
    // The size of one enlarged pixel comes from the width that was really used: a view of 120 with
    // 30 pixels gives 4, with 20 pixels 6. The lower limit of 1 avoids a division by zero.
    const int side = GetRectWidth(view) / std::max(width, 1);
    DrawInvertedRect(m_window, kView,
                     {mark.x * side, mark.y * side, (mark.x + 1) * side, (mark.y + 1) * side});
}

// Labels of hidden channels are pale.
std::optional<COLORREF> DensitometerPage::TextColor(int text) {
    // A control that is no label gives the position 5 and the total gives 4; both leave with the
    // normal colour. For a channel its bit decides: with mask 5, which is 101 in binary, row 1 is
    // pale and rows 0 and 2 aren't.
    const auto row = std::ranges::find(kRows, text, &Row::label) - kRows.begin();
    PreviewColors colors = GetPreviewColors();
    const uint8_t* const shown = ShownChannels(colors);
    if (!shown || row >= static_cast<ptrdiff_t>(kChannels) || *shown >> row & 1)
        return std::nullopt;
    return GetSysColor(COLOR_GRAYTEXT);
}

// --- Commands -------------------------------------------------------------------------------

bool DensitometerPage::OnCommand(int control, int notification) {
    // While the program is busy, commands count as handled and change nothing.
    if (MainBusyState() != MainBusy::kIdle) return true;
    // BN_CLICKED and STN_CLICKED have the same value, so single clicks on the static labels and
    // values pass here too.
    if (notification != BN_CLICKED && notification != STN_DBLCLK) return false;
    switch (control) {
        case kDock:
            ToggleDensitometerWindow();
            return true;
        case kMirrorV:
        case kMirrorH:
        case kRotate:
            TurnFrame(control);
            return true;
        case kViewKind:
            WritableGeneralSettings().internalShowRotate = !gGeneralSettings.internalShowRotate;
            Refresh();
            return true;
        case kInkPreview: {
            PreviewColors colors = GetPreviewColors();
            colors.simulatesOutput = !colors.simulatesOutput;
            SetPreviewColors(colors);
            return true;
        }
        default:
            break;
    }
    // Labels come before values. A double click on a label shows all channels again.
    if (ToggleChannel(control, notification == STN_DBLCLK)) return true;
    if (!IsReadout(control)) return false;
    // After the last model the count starts again at the first.
    ChooseModel(static_cast<ColorModel>((static_cast<int>(CurrentModel()) + 1) % kColorModels));
    return true;
}

// False means that the control is no label, and OnCommand goes on. A label whose channels can't be
// switched in this state still counts as handled.
bool DensitometerPage::ToggleChannel(int label, bool showsAll) {
    const auto row = std::ranges::find(kRows, label, &Row::label);
    if (row == kRows.end()) return false;
    PreviewColors colors = GetPreviewColors();
    uint8_t* const shown = ShownChannels(colors);
    if (!shown) return true;
    // One bit for each channel: 15 for four inks, 7 for red, green and blue. The total has no bit,
    // so a click on it sets them all.
    const uint8_t all = CurrentModel() == ColorModel::kCmyk ? 15 : 7;
    const auto channel = static_cast<int>(row - kRows.begin());
    *shown = showsAll || label == kTotal ? all : ToggleShownChannel(*shown, all, channel);
    // The mask was changed in a local copy, which has to be handed back to take effect.
    SetPreviewColors(colors);
    return true;
}

// The rows are laid out before the values are written, so both follow the new model. The readings
// come from the stored colours.
void DensitometerPage::ChooseModel(ColorModel model) {
    WritableGeneralSettings().generalColourModel = static_cast<int32_t>(model);
    LayoutReadouts();
    ShowReadings();
    ShowWindowTitles();
}

bool DensitometerPage::ShowModelMenu() {
    const POINT cursor = GetCursorPos();
    const bool isOnReadings = std::ranges::any_of(kRows, [&](const Row& row) {
        return IsPointInItem(m_window, row.before, cursor) ||
               IsPointInItem(m_window, row.after, cursor) ||
               IsPointInItem(m_window, row.label, cursor);
    });
    // False lets the caller do something else with the click. Once the menu has been open the
    // result is true, also when nothing was chosen.
    if (!isOnReadings || !IsWindowVisible(m_window)) return false;
    constexpr int kFirstModel = 10200;  // command
    PopupMenu menu;
    for (int i = 0; i < kColorModels; ++i) {
        // Command and text count up together with the model: command 10202 has text 3019 and
        // stands for model 2.
        menu.Add(kFirstModel + i, kFirstModelText + i,
                 {.isChecked = i == static_cast<int>(CurrentModel())});
    }
    const int chosen = menu.Choose(m_window, cursor);
    if (chosen != 0) ChooseModel(static_cast<ColorModel>(chosen - kFirstModel));
    return true;
}

void DensitometerPage::TurnFrame(int control) {
    // The snapshot must be taken before the first change, or undoing would lead back to a
    // half-changed frame.
    SaveFrameSnapshot();
    FrameSettings& frame = CurrentFrame();
    int turns = frame.rotation;
    // With Shift, three quarter turns forward make one backward.
    if (control == kRotate) turns += IsKeyDown(VK_SHIFT) ? 3 : 1;
    if (control == kMirrorH) frame.mirrorH = !frame.mirrorH;
    if (control == kMirrorV) frame.mirrorV = !frame.mirrorV;
    // Mirrored both ways is half a turn.
    if (control != kRotate && frame.mirrorH && frame.mirrorV) {
        // The frame is kept with at most one mirror after a click on a mirror button. With
        // rotation 3 and mirrorH set, a click on the other mirror clears both and gives 3 + 2 = 5,
        // which the mask turns into 1.
        frame.mirrorH = frame.mirrorV = 0;
        turns += 2;
    }
    frame.rotation = static_cast<int16_t>(turns & 3);
    DeleteDustScratchTempFiles();
    TheSessionView().FrameChanged();
}

}  // namespace qm
