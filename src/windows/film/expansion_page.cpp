#include "windows/film/expansion_page.h"

#include <algorithm>
#include <cmath>

#include "dialogs/expansion_page.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_levels.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/picture_choices.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "engine/tone/gamma_tables.h"
#include "platform/resources.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::expansion_page;
namespace {

constexpr double kShownGamma = 2;  // of the scale of the histogram
constexpr int kShadowText = 451, kHighlightText = 450;
constexpr uint8_t kAllChannels = 15;
constexpr int kClosest = 20;  // positions between the two marks of a channel

bool IsDeep() { return gCurrentImage.isDeep; }

// The light of the film's darkest place is the brightest of the picture.
double ToPosition(double value) {
    return (1 - (IsDeep() ? std::pow(value, 1 / kShownGamma) : value)) * 255;
}
double FromPosition(double position) {
    const double value = std::clamp(1 - position / 255, 0.0, 1.0);
    return IsDeep() ? std::pow(value, kShownGamma) : value;
}

uint16_t ToWord(double value) { return static_cast<uint16_t>(value * 65535 + 0.5); }

// Measured like the film base, which lies beyond neither of them then.
std::optional<ChannelLevels> MeasureFilmEnds() {
    return MeasureFrameMinMax(&CurrentFrame(), {.dark = gFilmTolerance},
                              gGeneralSettings.autoAutoFrameInset);
}

}  // namespace

bool ExpansionPage::OnInitDialog() {
    m_colors[0].Attach(m_window, kFirstField, kFirstBar);
    m_colors[1].Attach(m_window, kSecondField, kSecondBar);
    AttachSets();
    return false;
}

// Sets of deep pictures have words, those of others bytes.
void ExpansionPage::AttachSets() {
    m_setsAreDeep = IsDeep();
    constexpr int kProposedName = 751, kNameQuestion = 722, kDelete = 414, kSave = 750;
    const auto record = [this] {
        std::vector<uint8_t> bytes;
        for (const double value : Present()) {
            if (IsDeep()) {
                AppendField(bytes, ToWord(value));
            } else {
                bytes.push_back(static_cast<uint8_t>(value * 255 + 0.5));
            }
        }
        return bytes;
    };
    m_sets.Attach(
        m_window, kSets,
        {.type = MakeFourCharCode("CvDt"),
         .size = IsDeep() ? 16U : 8U,
         .proposedName = kProposedName,
         .nameQuestion = kNameQuestion,
         .isCurrent =
             [record](std::span<const uint8_t> set) { return std::ranges::equal(set, record()); },
         .apply =
             [this](std::span<const uint8_t> set) {
                 Values values{};
                 for (size_t i = 0; i < values.size(); ++i) {
                     values[i] = IsDeep() ? ReadField<uint16_t>(set, 2 * i).value_or(0) / 65535.0
                                          : set[i] / 255.0;
                 }
                 Change(values);
             },
         .record = record},
        {.remove = kDelete, .save = kSave});
}

ExpansionPage::Values ExpansionPage::Present() const {
    const FilmLevels marks = GetFilmMarks();
    Values values;
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = IsDeep() ? double(CurrentFrame().filmMask[i]) : marks[i] / 255.0;
    return values;
}

void ExpansionPage::SetValues(const Values& values) {
    FilmLevels marks{};
    for (size_t i = 0; i < values.size(); ++i) {
        marks[i] = static_cast<uint8_t>(values[i] * 255 + 0.5);
        if (IsDeep()) CurrentFrame().filmMask[i] = static_cast<float>(ToWord(values[i]) / 65535.0);
    }
    if (!IsDeep()) SetFilmMarks(marks);
}

void ExpansionPage::Change(const Values& values, float tolerance) {
    SaveFrameSnapshot();
    SetFilmTolerance(tolerance);
    SetValues(values);
    if (IsDeep()) {
        CurrentFrame().filmMaskByHand = 1;
        m_links.changed();
    }
    Refresh();
}

void ExpansionPage::MeasureHistogram() {
    m_counts.reset();
    if (!IsDeep()) {
        const auto levels = CountFilmLevels(CurrentFrame());
        if (!levels) return;
        m_counts = levels;
        for (auto& counts : m_counts->counts) std::ranges::reverse(counts);
        return;
    }
    const auto histograms =
        BuildPreviewHistograms(&CurrentFrame(), {.gamma = kShownGamma, .isReversed = true});
    if (!histograms) return;
    m_counts.emplace();
    const std::vector<int32_t>* const sources[] = {&histograms->average, &histograms->red,
                                                   &histograms->green, &histograms->blue};
    for (size_t c = 0; c < 4; ++c) std::ranges::copy(*sources[c], m_counts->counts[c].begin());
}

void ExpansionPage::Refresh() {
    if (!m_window) return;
    if (m_setsAreDeep != IsDeep()) AttachSets();
    const bool isDeep = IsDeep();
    const bool showsLevels = ShowsRgbChannels();
    SetItemString(m_window, kLeftLabel, showsLevels ? kShadowText : kHighlightText);
    SetItemString(m_window, kRightLabel, showsLevels ? kHighlightText : kShadowText);
    SetChannelButtons(m_window, {.scheme = kColorModel});
    SetItemCheck(m_window, kIsAutomatic, !CurrentFrame().filmMaskByHand);
    ShowItemUnlessOffscreen(m_window, kIsAutomatic, isDeep);
    ShowItemUnlessOffscreen(m_window, kApply, !isDeep);
    EnableItem(m_window, kApply,
               !std::ranges::equal(GetFilmMarks(), gGeneralSettings.filmBasePairs));
    EnableItem(m_window, kMeasureNow, HasPreview());
    m_sets.ShowCurrent();
    if (!IsWindowVisible(m_window)) return;
    MeasureHistogram();
    ShowColors();  // the histogram takes the room that they leave
    DrawMarks();
}

void ExpansionPage::DrawMarks() {
    HistogramDrawOptions options;
    options.view.mode = HistogramDisplayMode::kBands;
    options.counts = m_counts ? &*m_counts : nullptr;
    options.channels = kAllChannels;
    options.showsLevels = ShowsRgbChannels();
    options.marksLevels = options.shadesOutside = true;
    const Values values = Present();
    for (size_t c = 0; c < options.marks.size(); ++c) {
        options.marks[c].shadow = static_cast<int>(ToPosition(values[2 * c + 1]) + 0.5);
        options.marks[c].highlight = static_cast<int>(ToPosition(values[2 * c]) + 0.5);
    }
    m_marks = DrawHistogram(m_window, kHistogram, options);
}

void ExpansionPage::DragMark(const HistogramMark& mark) {
    const HWND histogram = GetDlgItem(m_window, kHistogram);
    RECT client;
    GetClientRect(histogram, &client);
    const double levels = 255.0 / std::max(client.right - 1, 1) * (ShowsRgbChannels() ? 1 : -1);
    const auto channel = static_cast<size_t>(mark.channel);
    // The mark of the shadow stands for the brightest light of the film.
    const size_t moved = 2 * channel + (mark.mark == ChannelMark::kShadow ? 1 : 0);
    const size_t other = moved ^ 1;
    const Values start = Present();
    const double from = ToPosition(start[moved]), limit = ToPosition(start[other]);
    SaveFrameSnapshot();
    const POINT pressed = CursorInWindow(histogram);
    const auto end = FollowDrag(histogram, pressed, [&](POINT place) {
        const double wanted = from + (place.x - pressed.x) * levels;
        const double position =
            from < limit ? std::min(wanted, limit - kClosest) : std::max(wanted, limit + kClosest);
        Values values = start;
        values[moved] = FromPosition(std::clamp(position, 0.0, 255.0));
        SetValues(values);
        if (IsDeep()) CurrentFrame().filmMaskByHand = 1;
        DrawMarks();
        if (IsDeep()) UpdatePreview(CurrentFrame());
    });
    if (!end) RestoreFrameSnapshot();
    if (IsDeep()) m_links.changed();
    Refresh();
}

// Which of the two controls shows the brightest place: it stands where highlights are.
size_t ExpansionPage::BrightControl() const { return ShowsRgbChannels() ? 1 : 0; }

void ExpansionPage::ShowColors() {
    const auto levels = IsDeep() ? MeasureFilmEnds() : std::nullopt;  // of a frame in full view
    for (const int item : {kFirstField, kFirstBar, kSecondField, kSecondBar, kFiner, kCoarser}) {
        ShowItemUnlessOffscreen(m_window, item, levels.has_value());
    }
    if (!levels) return;
    const Values values = Present();
    std::array<double, 3> bright{}, dark{};
    for (size_t c = 0; c < 3; ++c) {
        const double low = values[2 * c + 2], high = values[2 * c + 3];
        if (high - low <= 1e-10) return;
        // Black and white would get a hue by the last bits.
        const auto place = [&](uint16_t level) {
            return std::round((high - level / 65535.0) / (high - low) * 1e4) / 1e4;
        };
        bright[c] = place(levels->lows[c]);
        dark[c] = place(levels->highs[c]);
    }
    m_colors[BrightControl()].Color().SetRgb({bright[0], bright[1], bright[2]});
    m_colors[1 - BrightControl()].Color().SetRgb({dark[0], dark[1], dark[2]});
    for (const DrawnColorControl& control : m_colors) control.Draw();
}

void ExpansionPage::DragColor(size_t control, int item) {
    const auto levels = MeasureFilmEnds();
    if (!levels) return;
    SaveFrameSnapshot();
    bool isChanged = false;
    const bool isKept = m_colors[control].FollowMouse(item, [&] {
        const RgbColor& bright = m_colors[BrightControl()].Color().Rgb();
        const RgbColor& dark = m_colors[1 - BrightControl()].Color().Rgb();
        const std::array<double, 3> a{bright.red, bright.green, bright.blue};
        const std::array<double, 3> b{dark.red, dark.green, dark.blue};
        Values values = Present();
        for (size_t c = 0; c < 3; ++c) {
            const double darkest = levels->lows[c] / 65535.0,
                         brightest = levels->highs[c] / 65535.0;
            if (brightest - darkest <= 1e-10 || a[c] - b[c] <= 1e-10) continue;
            const double high = (b[c] * darkest - a[c] * brightest) / (b[c] - a[c]);
            const double low = high - (darkest - brightest) / (b[c] - a[c]);
            if (low < 0 || high > 1) return;  // such a film can't be
            values[2 * c + 2] = low;
            values[2 * c + 3] = high;
        }
        SetValues(values);
        CurrentFrame().filmMaskByHand = 1;
        isChanged = true;
        DrawMarks();
        UpdatePreview(CurrentFrame());
    });
    if (!isKept) RestoreFrameSnapshot();
    if (isChanged) m_links.changed();
    Refresh();
}

void ExpansionPage::AutoExpansion() {
    SaveFrameSnapshot();
    if (IsDeep()) {
        CurrentFrame().filmMaskByHand = 0;
        m_links.changed();
    } else if (const auto histograms = ComputeFrameZoomHistograms(CurrentFrame())) {
        SetFilmMarks(FindFilmBasePairs(*histograms));
    }
    Refresh();
}

void ExpansionPage::ApplyExpansionValues() {
    SaveFrameSnapshot();
    FilmLevels levels = GetFilmMarks();
    ClampShadowHighlightPairs(levels);
    // After "Reset" each frame has its own again.
    ChooseFilmBase(levels == kDefaultFilmBase ? std::nullopt : std::optional(levels));
    m_links.changed();
    Refresh();
    // The tones were set for what the picture looked like before.
    PostCommand(GetMainWindow(), kAdjustToChangeCommand);
}

bool ExpansionPage::OnCommand(int control, int notification) {
    switch (control) {
        case kSets:
            if (notification == CBN_SELCHANGE) m_sets.HandleChoice();
            return true;
        case kMeasureNow:
            AutoExpansion();
            return true;
        case kReset: {
            Values values{0, 1, 0, 1, 0, 1, 0, 1};
            if (!IsDeep())
                std::ranges::transform(kDefaultFilmBase, values.begin(),
                                       [](uint8_t level) { return level / 255.0; });
            Change(values, kLargestFilmTolerance);
            return true;
        }
        case kIsAutomatic:
            SaveFrameSnapshot();
            CurrentFrame().filmMaskByHand = !IsItemChecked(m_window, kIsAutomatic);
            m_links.changed();
            Refresh();
            return true;
        case kApply:
            ApplyExpansionValues();
            return true;
        case kColorModel:
            WritableGeneralSettings().generalColourModelRGB = !ShowsRgbChannels();
            TheSessionView().SettingsChanged();
            Refresh();
            return true;
        case kFiner:
        case kCoarser:
            for (DrawnColorControl& color : m_colors) {
                control == kFiner ? color.Color().ZoomIn() : color.Color().ZoomOut();
                color.Draw();
            }
            return true;
        default:
            return false;
    }
}

const HistogramMark* ExpansionPage::MarkUnderMouse() const {
    const POINT place = CursorInWindow(GetDlgItem(m_window, kHistogram));
    const auto mark = std::ranges::find_if(
        m_marks, [&](const HistogramMark& it) { return IsPointInRect(place, it.place); });
    return mark == m_marks.end() ? nullptr : &*mark;
}

bool ExpansionPage::OnSetCursor(HWND) {
    return MarkUnderMouse() ? SetCursorShape(IDC_SIZEWE)
                            : m_colors[0].ShowCursor() || m_colors[1].ShowCursor();
}

bool ExpansionPage::OnMouse(const MouseInput& mouse) {
    if (!mouse.IsLeft(MouseInput::Press)) return false;
    if (const HistogramMark* const mark = MarkUnderMouse()) {
        DragMark(HistogramMark(*mark));
        return true;
    }
    if (!IsDeep()) return false;
    const std::pair<size_t, int> items[] = {
        {0, kFirstField}, {0, kFirstBar}, {1, kSecondField}, {1, kSecondBar}};
    for (const auto& [control, item] : items) {
        if (!IsMouseOn(item)) continue;
        DragColor(control, item);
        return true;
    }
    return false;
}

}  // namespace qm
