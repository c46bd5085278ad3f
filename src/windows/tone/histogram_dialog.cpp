/*
 * Edits the tone range of the current frame by number fields, draggable marks and a slider, with
 * the histogram drawn alongside. The values are kept in the master tone record and the frame, not
 * in the dialog: setters and drags write there, and ShowValues and ShowHistogram read them back.
 * They are stored as levels throughout; fields, marks and drag distances are turned only where the
 * person sees or moves them, because with inks the axis runs the other way. InitTool must measure
 * the histogram and place the strips before anything is drawn. One timer applies a delayed
 * adjustment after typing, another polls the Alt key.
 */
#include "windows/tone/histogram_dialog.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <utility>

#include "dialogs/histogram.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/tone_points.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/measured_colors.h"
#include "engine/settings/preferences_document.h"
#include "engine/tone/tone_range.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/histogram.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/window_places.h"
#include "windows/raw/picture_settings.h"
#include "windows/tone/mark_strip.h"
#include "windows/tone/tone_tool.h"

namespace qm {
using namespace dialogs::histogram;
namespace {

using Block = ToneChannelBlock;

constexpr COLORREF kDark = RGB(40, 40, 40), kMedium = RGB(128, 128, 128),
                   kLight = RGB(250, 250, 250);

// Help is written for inks, with which the two fields of a pair are turned.
int FindHelpVariant(int control) {
    // The swap happens with RGB channels only: there kLeftInput asks for the help of kRightInput
    // and the reverse. A control outside the two pairs, the compression fields included, keeps its
    // own help.
    constexpr std::pair<int, int> kPairs[] = {{kLeftInput, kRightInput},
                                              {kLeftOutput, kRightOutput}};
    for (const auto& [left, right] : kPairs) {
        if (ShowsRgbChannels() && control == left) return right;
        if (ShowsRgbChannels() && control == right) return left;
    }
    return control;
}

class HistogramDialog : public ToneTool {
 public:
    explicit HistogramDialog(HWND owner) : ToneTool(owner, kDialog, DialogPlace::kHistogram) {}

 private:
    // The coupling waits two seconds after the last typed value; Alt is looked at four times a
    // second.
    static constexpr unsigned kCouplingDelay = 2000, kAltInterval = 250;  // ms

    // --- Values -----------------------------------------------------------------------------

    void InitTool() override {
        SetHelpVariant(kDialog, FindHelpVariant);
        AverageChannelTones(CurrentFrame());
        SetChannelItems({.scheme = kColorModel,
                         .master = kAllChannels,
                         .colors = {kRedChannel, kGreenChannel, kBlueChannel}});
        m_input = MarkStrip(m_window, kInputStrip, kHistogram, MarkStrip::Side::kBelowPicture);
        m_output = MarkStrip(m_window, kOutputStrip, kWedge, MarkStrip::Side::kAbovePicture);
        m_compression =
            MarkStrip(m_window, kCompressionStrip, kWedge, MarkStrip::Side::kBelowPicture);
        // A colour frame without a preview is treated like a grey one here: the cast controls
        // disappear and m_cast stays empty, which SetCastRemoval and IsCastFollowed both check.
        const bool isColor = CurrentFrame().imageKind == kColorImageKind && HasPreview();
        if (isColor) {
            m_cast.emplace(MeasureChannelLevels(CurrentFrame()));
        } else {
            HideColorControls();
        }
        // Aligned only now, because HideColorControls may have moved the items that the strips
        // belong to.
        for (const MarkStrip& strip : {m_input, m_output, m_compression}) strip.Align();
        MeasureHistogram();
        NameFields();
        EnableItem(m_window, kMidtoneMode, CurrentFrame().bitsPerChannel != 1);
        SetTimer(m_window, kChannelKeyTimer, kAltInterval);
    }

    void HideColorControls() {
        LayoutTable places = CollectControls();
        for (const int item :
             {kHistogramMode, kCastLabel, kCastRemovalSlider, kCastRemoval, kCastUnit}) {
            places.MarkHidden(item);
        }
        // The rows below close the gap that the hidden cast controls leave; FitToPlaces then
        // applies the whole table at once.
        places.PullUp(kCastRemoval);
        FitToPlaces(places);
    }

    void NameFields() {
        // Each level field names two levels: first the one it edits with RGB channels, then the
        // one with inks. The left input field is thus the shadow in RGB and the highlight in ink.
        SetFields({
            LevelField(kLeftInput, kInputShadow, kInputHighlight),
            LevelField(kRightInput, kInputHighlight, kInputShadow),
            LevelField(kLeftOutput, kOutputShadow, kOutputHighlight),
            LevelField(kRightOutput, kOutputHighlight, kOutputShadow),
            LevelField(kLeftCompression, kCompressionShadow, kCompressionHighlight),
            LevelField(kRightCompression, kCompressionHighlight, kCompressionShadow),
            {.edit = kMidtones,
             .smallest = -kMostMiddle,
             .largest = kMostMiddle,
             .value = [] { return gMasterToneRecord.middle; },
             .setValue =
                 [](double value) {
                     EditMaster([&](Block& master) {
                         master.middle = static_cast<int16_t>(value);
                         // Must follow the assignment, so that the points are computed from the
                         // new middle.
                         RecomputeTonePoints();
                     });
                 }},
            {.edit = kCastRemoval,
             .slider = kCastRemovalSlider,
             .value = [] { return CurrentFrame().colorCastRemoval; },
             .setValue = [this](double value) { SetCastRemoval(static_cast<int>(value)); },
             .sliderStep = 2,
             .hasNumber = [this] { return IsCastFollowed(); }},
        });
    }

    // With inks the axis is turned, and so are the two fields of a pair.
    NumberField LevelField(int edit, ToneLevel level, ToneLevel inkLevel) {
        // Asked anew at each call instead of being captured once, so the fields follow when the
        // histogram mode is switched while the dialog is open.
        const auto shown = [=] { return ShowsRgbChannels() ? level : inkLevel; };
        return {.edit = edit,
                .largest = 255,
                .value = [=] { return LevelOrInk(gMasterToneRecord.*shown()); },
                .setValue =
                    [=, this](double value) {
                        const auto typed = static_cast<int>(value);
                        EditMaster([&](Block& master) {
                            master.*shown() = static_cast<int16_t>(
                                ShowsRgbChannels() ? typed : InkToLevel(typed));
                        });
                        // Passes on the level that was really edited, not the side of the field,
                        // since the coupling depends on output or compression.
                        AwaitCoupling(shown());
                    },
                .limits =
                    [=] {
                        // Limits are found in levels, as the record holds them, and turned for
                        // inks afterwards, so they fit the number that the person types.
                        const LevelLimits levels = TypedLimits(gMasterToneRecord, shown());
                        const LevelLimits limits = ShowsRgbChannels() ? levels : InkLimits(levels);
                        return NumberRange{double(limits.lowest), double(limits.highest)};
                    }};
    }

    // The averaging comes after Apply, so that the master record follows whatever the cast removal
    // did to the channels. Without m_cast only the percentage is stored before it.
    void SetCastRemoval(int percent) {
        CurrentFrame().colorCastRemoval = static_cast<uint8_t>(percent);
        if (m_cast) m_cast->Apply(percent, CurrentFrame());
        AverageChannelTones(CurrentFrame());
    }
    bool IsCastFollowed() const {
        return m_cast && m_cast->IsApplied(CurrentFrame().colorCastRemoval, CurrentFrame());
    }

    // The compression encloses the output again once a person has stopped typing: what they typed
    // last holds.
    void AwaitCoupling(ToneLevel typed) {
        const bool isOutput = typed == kOutputShadow || typed == kOutputHighlight;
        const bool isCompression = typed == kCompressionShadow || typed == kCompressionHighlight;
        // An input level starts no coupling, and it leaves one that is already waiting untouched.
        if (!isOutput && !isCompression) return;
        // Typing an output level makes the compression give way, typing a compression level makes
        // the output give way. A later entry replaces the waiting function, and setting the same
        // timer again restarts its two seconds.
        m_coupling = isOutput ? WidenCompression : NarrowOutput;
        SetTimer(m_window, kCouplingTimer, kCouplingDelay);
    }
    // Runs the waiting adjustment at most once: the exchange empties m_coupling, so a second call
    // from CanClose finds nothing to do. It works on a copy, and the record is written and Changed
    // called only if the function reports a change.
    void Couple() {
        // A window timer repeats until it is killed.
        KillTimer(m_window, kCouplingTimer);
        bool (*const couple)(Block&) = std::exchange(m_coupling, nullptr);
        Block coupled = gMasterToneRecord;
        if (!couple || !couple(coupled)) return;
        EditMaster([&](Block& master) { master = coupled; });
        Changed();
    }

    bool OnToolTimer(uintptr_t id) override {
        if (id == kCouplingTimer) {
            // While another window is active the timer keeps running, so the coupling is tried
            // again every two seconds until this window is active.
            if (GetActiveWindow() == m_window) Couple();
        } else if (id == kChannelKeyTimer) {
            ShowOutputUnderAlt();
        } else {
            return false;
        }
        return true;
    }
    bool CanClose(bool keepsChanges) override {
        // The dialog may be confirmed before the two seconds are over; the waiting coupling is
        // then applied at once. When the changes are dropped it is not needed.
        if (keepsChanges) Couple();
        return true;
    }

    void ResetValues() override {
        EditChannels([](Block& block, size_t) {
            // A freshly built block supplies the six end points. Middle and grey balance are set
            // by hand, and other fields of the block, such as logarithmicMiddle, keep their
            // values.
            const Block straight;
            for (const ToneLevel level :
                 {kInputShadow, kInputHighlight, kOutputShadow, kOutputHighlight,
                  kCompressionShadow, kCompressionHighlight}) {
                block.*level = straight.*level;
            }
            block.middle = 0;
            block.greyBalance = {};
        });
        // The percentage returns to the one in the general settings, which need not be 0.
        CurrentFrame().colorCastRemoval =
            UsableNumber(gGeneralSettings, &GeneralSettings::autoColourCaseRemove);
    }

    bool OnToolCommand(int control, int) override {
        if (HandleChannelCommand(control)) {
            RefreshPictureSettings();  // it has a histogram too
            return true;
        }
        switch (control) {
            case kHistogramMode:
                SwitchHistogramMode();
                break;
            case kHistogramScale: {
                HistogramView view = GetHistogramView();
                view.isLogarithmic = !view.isLogarithmic;
                SetHistogramView(view);
                break;
            }
            // This changes the frame, not just the view, so it takes an undo point first and ends
            // in Changed. The two view buttons above need neither and share the refresh after the
            // switch.
            case kMidtoneMode:
                TakeUndoPoint();
                ToggleMidtoneMode();
                Changed();
                return true;
            default:
                return false;
        }
        ShowValues();
        RefreshPictureSettings();
        return true;
    }

    // --- Drawing ----------------------------------------------------------------------------

    // While Alt is held, the histogram is that of the corrected picture.
    void ShowOutputUnderAlt() {
        // Alt counts only while this window is active, so using it elsewhere does not switch the
        // histogram.
        const bool isHeld = GetActiveWindow() == m_window && IsKeyDown(VK_ALT);
        // Called on every tick, so the picture is measured again only when the key has gone down
        // or up.
        if (isHeld == m_showsOutput) return;
        m_showsOutput = isHeld;
        MeasureHistogram();
        ShowHistogram();
    }
    void MeasureHistogram() {
        m_counts = ComputePreviewHistograms(
            CurrentFrame(), m_showsOutput ? MeasuredPicture::kCorrected : MeasuredPicture::kBase);
    }

    void ShowValues() override {
        constexpr int kHighlight = 450, kShadow = 451;  // texts
        // Indexed by the value of view.mode, which must therefore lie between 0 and 2. The first
        // picture is the same for both kinds of channels.
        constexpr int kRgbModes[] = {7037, 7038, 7039},
                      kCmyModes[] = {7037, 7041, 7042};  // pictures
        const bool rgb = ShowsRgbChannels();
        ShowChannels();
        SetItemTextIfChanged(m_window, kLeftLabel, LoadString(rgb ? kShadow : kHighlight));
        SetItemTextIfChanged(m_window, kRightLabel, LoadString(rgb ? kHighlight : kShadow));
        const HistogramView view = GetHistogramView();
        SetButtonImageIfChanged(
            m_window, kHistogramMode,
            LoadBitmap((rgb ? kRgbModes : kCmyModes)[static_cast<int>(view.mode)]));
        SetItemTextIfChanged(m_window, kHistogramScale, LetterOfMode(view.isLogarithmic));
        SetItemTextIfChanged(m_window, kMidtoneMode,
                             LetterOfMode(gMasterToneRecord.logarithmicMiddle != 0));
        // The histogram of the corrected picture depends on the values just changed. The base
        // picture's counts do not, so they are kept from the last measuring.
        if (m_showsOutput) MeasureHistogram();
        ShowHistogram();
        m_input.Draw(InputMarks());
        m_output.Draw(PairMarks(kOutputShadow, kOutputHighlight));
        m_compression.Draw(PairMarks(kCompressionShadow, kCompressionHighlight));
        DrawGradientBar(m_window, kWedge, rgb);
        DrawZoomStrip();
    }

    void ShowHistogram() {
        const FrameSettings& frame = CurrentFrame();
        HistogramDrawOptions options;
        // A null pointer means that no histogram could be measured; the marks are still handed
        // over.
        options.counts = m_counts ? &*m_counts : nullptr;
        options.isColor = frame.imageKind == kColorImageKind;
        // A frame that is not in colour has just the first channel, bit 0, whatever selection is
        // left in gChannelSelection.
        options.channels = options.isColor ? gChannelSelection & kAllColorTones : 1;
        options.showsLevels = ShowsRgbChannels();
        options.marksLevels = options.marksMiddle = options.shadesOutside = true;
        // The bands show the blocks of the single channels; the master record appears in the
        // strips below instead.
        for (size_t i = 0; i < options.marks.size(); ++i) {
            const Block& block = frame.toneBlocks[i];
            options.marks[i] = {block.shadowPoint, block.highlightPoint, block.middle};
        }
        options.measured = GetSelectedPipetteSample();
        // Under Alt the bars are those of the corrected picture, so the pipette sample has to be
        // the corrected colour as well.
        if (options.measured && m_showsOutput) {
            if (const auto color = SamplePipettePoint(SelectedPipette()))
                options.measured = color->after;
        }
        // The places of the marks as just drawn. FindChannelDrag tests the mouse against them, so
        // they must be renewed with every drawing.
        m_bandMarks = DrawHistogram(m_window, kHistogram, options);
    }

    // With inks white lies on the left.
    static int PlaceOfLevel(int level) { return ShowsRgbChannels() ? level : 255 - level; }
    // The shadow comes first in both modes, even when it stands on the right. FindDrag relies on
    // this order to turn a hit into a level.
    static std::array<StripMark, 2> PairMarks(ToneLevel shadow, ToneLevel highlight) {
        return {{{PlaceOfLevel(gMasterToneRecord.*shadow), kDark},
                 {PlaceOfLevel(gMasterToneRecord.*highlight), kLight}}};
    }
    static std::array<StripMark, 3> InputMarks() {
        const Block& master = gMasterToneRecord;
        // Kept within the range of the field, so that a record with a middle outside it still
        // gives a mark between the end points.
        const int middle = std::clamp<int>(master.middle, -kMostMiddle, kMostMiddle);
        const auto [shadow, highlight] = PairMarks(kInputShadow, kInputHighlight);
        return {{shadow,
                 highlight,
                 {PlaceOfLevel(MidValueToLevel(middle, master.shadowPoint, master.highlightPoint)),
                  kMedium}}};
    }

    // --- Dragging ---------------------------------------------------------------------------

    bool OnSetCursor(HWND) override {
        if (IsMouseOn(kZoomStrip)) return SetCursorShape(IDC_SIZENS);
        // An empty drag means that no mark is under the mouse. Building one changes nothing;
        // values move only when it is called.
        return FindDrag(GetCursorPos()) && SetCursorShape(IDC_SIZEWE);
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (!mouse.IsLeft(MouseInput::Press)) return false;
        if (IsMouseOn(kZoomStrip)) {
            DragZoomMark();
            return true;
        }
        const POINT pressed = GetCursorPos();
        const MarkDrag drag = FindDrag(pressed);
        if (!drag) return false;
        // Before the first move, so that a cancelled drag can be taken back to this point.
        TakeUndoPoint();
        const auto end = FollowDrag(m_window, CursorInWindow(m_window), [&](POINT) {
            // The whole way from the press, not the step since the last move, as MasterDrag and
            // FindChannelDrag start over each time.
            const int distance = m_input.LevelsOf(GetCursorPos().x - pressed.x);
            // With inks a move to the right means a lower level, hence the sign.
            drag(ShowsRgbChannels() ? distance : -distance);
            ChangedInDrag();
        });
        // Without an end point the drag was broken off. Changed follows in both cases, since the
        // moves have already altered what is shown.
        if (!end) TakeBackChange();
        Changed();
        return true;
    }

    // Moves a mark by a number of levels from where the drag began.
    using MarkDrag = std::function<void(int)>;

    // That of the mark under the mouse.
    MarkDrag FindDrag(POINT mouse) const {
        // The strips are tried before the bands of the histogram. The arrays match the order of
        // PairMarks and InputMarks, and a negative hit means none.
        constexpr ToneLevel kInput[] = {kInputShadow, kInputHighlight};
        constexpr ToneLevel kOutput[] = {kOutputShadow, kOutputHighlight};
        constexpr ToneLevel kCompression[] = {kCompressionShadow, kCompressionHighlight};
        constexpr int kMiddle = 2;  // of the input marks
        const int input = m_input.HitTestMark(InputMarks(), mouse);
        if (input == kMiddle) return MiddleDrag();
        if (input >= 0) return LevelDrag(kInput[input]);
        const int output = m_output.HitTestMark(PairMarks(kOutputShadow, kOutputHighlight), mouse);
        if (output >= 0) return LevelDrag(kOutput[output]);
        const int compression =
            m_compression.HitTestMark(PairMarks(kCompressionShadow, kCompressionHighlight), mouse);
        if (compression >= 0) return LevelDrag(kCompression[compression]);
        return FindChannelDrag(mouse);
    }
    static MarkDrag LevelDrag(ToneLevel level) {
        return MasterDrag([level](Block& master, const Block& start, int distance) {
            // A mark that began at level 30 and was dragged 12 levels up asks for 42;
            // DragToneLevel gets the block and its start to work out the rest.
            DragToneLevel(master, start, level, start.*level + distance);
        });
    }
    static MarkDrag MiddleDrag() {
        return MasterDrag([](Block& master, const Block& start, int distance) {
            DragChannelMark(master, start, ChannelMark::kMiddle, distance);
        });
    }
    // Always from where it began, so that values which had to give way come back.
    static MarkDrag MasterDrag(std::function<void(Block&, const Block& start, int)> move) {
        // Frame and record are copied when the mark is found and put back before each move.
        // Dragging first to 40 and then back to 5 therefore ends 5 levels from the start, not 45.
        return [=, frame = CurrentFrame(), start = gMasterToneRecord](int distance) {
            CurrentFrame() = frame;
            WritableMasterToneRecord() = start;
            EditMaster([&](Block& master) { move(master, start, distance); });
        };
    }
    // Of one channel alone, in its band of the histogram.
    MarkDrag FindChannelDrag(POINT mouse) const {
        // The marks are stored in the coordinates of the histogram item, while the mouse comes in
        // those of the screen. The parameter is a copy, so the caller's point stays as it was.
        ScreenToClient(GetDlgItem(m_window, kHistogram), &mouse);
        const auto mark = std::ranges::find_if(m_bandMarks, [&](const HistogramMark& candidate) {
            return IsPointInRect(mouse, candidate.place);
        });
        if (mark == m_bandMarks.end()) return {};
        const auto channel = static_cast<size_t>(mark->channel);
        return
            [channel, kind = mark->mark, old = CurrentFrame().toneBlocks[channel]](int distance) {
                // Starts from the block as it was when the drag was found; the master record is
                // then averaged anew, so the strips follow the single channel.
                DragChannelMark(CurrentFrame().toneBlocks[channel], old, kind, distance);
                AverageChannelTones(CurrentFrame());
            };
    }

    // The marker stands at the top for the largest factor, which has the lowest bars.
    void DrawZoomStrip() const {
        RECT client;
        if (!GetItemClientRect(m_window, kZoomStrip, &client)) return;
        const int height = ZoomMarkerHeight();
        const int way = client.bottom - height;
        // With a way of 80 pixels a zoom of 25 puts the marker at 80 - 20 = 60, and a zoom of 100
        // puts it at 0.
        const int top = way - static_cast<int>(way * GetHistogramView().zoom / 100);
        FillItem(m_window, kZoomStrip, GetSysColor(COLOR_BTNFACE));
        const RECT marker{0, top, client.right - UnitsToPixels(m_window, 2), top + height};
        FillItemRect(m_window, kZoomStrip, marker, kMedium);
    }
    int ZoomMarkerHeight() const { return UnitsToPixels(m_window, 8); }

    void DragZoomMark() {
        const HWND strip = GetDlgItem(m_window, kZoomStrip);
        const HistogramView start = GetHistogramView();
        const POINT pressed = CursorInWindow(strip);
        RECT client;
        GetClientRect(strip, &client);
        // At least 1, because it divides the distance below and the strip may be no taller than
        // its marker.
        const int way = std::max(client.bottom - ZoomMarkerHeight(), 1);
        FollowDrag(strip, pressed, [&](POINT place) {
            HistogramView view = start;
            // Upwards enlarges: 20 pixels up on a way of 80 add 25. Each move counts from the view
            // at the press. Only the view changes, so no undo point is taken and the counts need
            // no new measuring.
            view.zoom += 100.0 * (pressed.y - place.y) / way;
            SetHistogramView(view);
            DrawZoomStrip();
            ShowHistogram();
        });
        RefreshPictureSettings();
    }

    // Placeholders, until InitTool knows the window's items and assigns the real strips.
    MarkStrip m_input{m_window, 0, 0, {}}, m_output = m_input, m_compression = m_input;
    std::optional<LevelHistograms> m_counts;
    std::optional<CastRemoval> m_cast;  // only in colour
    std::vector<HistogramMark> m_bandMarks;
    bool m_showsOutput = false;
    // The adjustment that Couple will run; null while none is waiting.
    bool (*m_coupling)(Block&) = nullptr;
};

}  // namespace

void RunHistogramDialog(HWND owner) { HistogramDialog(owner).RunTool(); }

}  // namespace qm
