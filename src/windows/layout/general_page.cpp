#include "windows/layout/general_page.h"

#include <algorithm>
#include <cmath>

#include "dialogs/layout_general_page.h"
#include "engine/base/alerts.h"
#include "engine/base/math/numeric_helpers.h"
#include "engine/base/scoped_value.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/layout/layout_frame_drags.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/layout_texts.h"

namespace qm {
using namespace dialogs::layout_general_page;
namespace {

constexpr unsigned kTypingDelay = 1300;  // ms
constexpr int kLeastResolution = 10;
constexpr double kLeastCm = 0.1, kMostCm = 999.9, kMmPerCm = 10;

// Positions of the slider, and the dots per inch there.
const LinearTable& SliderTable(bool toPosition) {
    static const std::vector<double> positions{0, 25, 75, 90, 100}, dots{75, 150, 400, 800, 1600};
    static const LinearTable toDots(positions, dots), fromDots(dots, positions);
    return toPosition ? fromDots : toDots;
}
int PositionOf(int resolution) {
    return static_cast<int>(
        std::clamp(std::round(SliderTable(true).Evaluate(resolution)), 0.0, 100.0));
}

struct ModeItem {
    int item;
    SizeMode mode;
};
constexpr ModeItem kModes[] = {{kLongSideMode, SizeMode::kLongSide},
                               {kShortSideMode, SizeMode::kShortSide},
                               {kExactMode, SizeMode::kExactSize},
                               {kOriginalMode, SizeMode::kOriginalSize},
                               {kResolutionMode, SizeMode::kResolution}};

}  // namespace

LayoutGeneralPage::LayoutGeneralPage(HWND owner, OpenLayout& open, Events events)
    : DialogPanelBase(owner, kDialog), m_open(open), m_events(std::move(events)) {}

bool LayoutGeneralPage::OnInitDialog() {
    constexpr ImageListItems kList{.list = kPictureList,
                                   .scrollBar = kPictureListBar,
                                   .kinds = kPictureKinds,
                                   .upButton = kFolderAbove};
    m_pictures = std::make_unique<ImageList>(
        m_window, kList, m_open,
        ImageList::Events{[this](const std::string& picture) { ShowPicture(picture); },
                          m_events.templateChosen});
    AttachDefaults();
    AttachSizeOfFrame();
    SetTrackbarRange(m_window, kResolutionSlider, 0, 100);
    ShowPrinter();
    return true;
}

// The size that new pictures get.
void LayoutGeneralPage::AttachDefaults() {
    const auto side = [this](int edit, double SizeDefaults::*cm) {
        return NumberField{
            .edit = edit,
            .smallest = 0.01,
            .largest = kMostCm,
            .decimals = 1,
            .value = [this,
                      cm] { return FromMm(m_open.prefs.size.*cm * kMmPerCm, m_open.prefs.unit); },
            .setValue =
                [this, cm](double typed) {
                    m_open.prefs.size.*cm =
                        std::clamp(ToMm(typed, m_open.prefs.unit) / kMmPerCm, kLeastCm, kMostCm);
                }};
    };
    m_defaults.Attach(
        m_window,
        {side(kLongSide, &SizeDefaults::longSide),
         side(kShortSide, &SizeDefaults::shortSide),
         {.edit = kDefaultResolution,
          .smallest = 0.1,
          .largest = 9999,
          .decimals = 1,
          .value = [this] { return m_open.prefs.size.resolution; },
          .setValue = [this](double typed) { m_open.prefs.size.resolution = typed; }}},
        {});
}

void LayoutGeneralPage::AttachSizeOfFrame() {
    const auto side = [this](int edit, double DoubleRect::*length) {
        return NumberField{
            .edit = edit,
            .smallest = 0.01,
            .largest = kMostCm,
            .decimals = 1,
            .value =
                [this, length] {
                    const LayoutFrame* const frame = m_open.OnlySelected();
                    return frame ? FromMm(UprightRect(*frame).*length, m_open.prefs.unit) : 0;
                },
            .setValue =
                [this, edit](double typed) {
                    SetSide(edit == kWidth, std::clamp(ToMm(typed, m_open.prefs.unit),
                                                       kLeastCm * kMmPerCm, kMostCm * kMmPerCm));
                },
            .hasNumber =
                [this] {
                    const LayoutFrame* const frame = m_open.OnlySelected();
                    return frame && !frame->isTextFrame && !(frame->IsSlot() && frame->linkedLayer);
                }};
    };
    m_sizes.Attach(m_window, {side(kWidth, &DoubleRect::width), side(kHeight, &DoubleRect::height)},
                   {.beforeChange =
                        [this] {
                            m_open.TakeUndoPoint();
                            m_typingStart = m_open.layout;
                        },
                    .restart = [this] { m_open.layout = m_typingStart; },
                    .changed =
                        [this](bool) {
                            const ScopedValue typing(m_isTyping, true);
                            m_open.StoreSoon();
                            m_open.changed();
                        }});
}

// --- Showing --------------------------------------------------------------------------------

void LayoutGeneralPage::ShowLayout() {
    const SizeMode mode = m_open.prefs.size.mode;
    for (const ModeItem& item : kModes) SetItemCheck(m_window, item.item, item.mode == mode);
    const int unit = m_open.prefs.unit == LayoutUnit::kInch ? kInchText : kCmText;
    for (const int item : {kLongSideUnit, kShortSideUnit, kSizeUnit}) {
        SetItemTextIfChanged(m_window, item, LoadString(unit));
    }
    m_defaults.Show();
    ShowIntent();
    ShowFrame();
    ShowPicture(m_shownPicture);  // its file may be another one now
}

void LayoutGeneralPage::ShowFrame() {
    const LayoutFrame* const frame = m_open.OnlySelected();
    const uint32_t number = frame ? frame->layerNumber : 0;
    if (!m_isTyping) m_sizes.EndTyping();  // else going on would bring back an old layout
    if (std::exchange(m_shownFrame, number) != number) {
        m_typed = 0;
        m_pictures->ShowSelectionOfPage();
    }
    m_sizes.Show();
    const int resolution = frame ? GetPrintResolution(*frame) : 0;
    const auto show = [this](int item, bool isThere, int value) {
        if (item == m_typed) return;
        ++m_writing;
        SetItemTextIfChanged(m_window, item, isThere ? std::to_string(value) : "");
        --m_writing;
    };
    const ShownPixels pixels = frame ? GetUprightPixels(*frame) : ShownPixels();
    show(kWidthPixels, resolution > 0, static_cast<int>(std::lround(pixels.width)));
    show(kHeightPixels, resolution > 0, static_cast<int>(std::lround(pixels.height)));
    show(kResolution, resolution > 0, resolution);
    show(kScale, resolution > 0, resolution > 0 ? ScaleOf(*frame, resolution) : 0);
    for (const int item : {kResolution, kScale, kResolutionSlider}) {
        EnableItem(m_window, item, resolution > 0);
    }
    SetTrackbarPos(m_window, kResolutionSlider, PositionOf(resolution));
}

void LayoutGeneralPage::ShowPicture(const std::string& path) {
    const FileMark file = GetFileMark(path);
    if (path == m_shownPicture && file == m_shownFile) return;
    m_shownPicture = path;
    m_shownFile = file;
    DrawPicture();
}

void LayoutGeneralPage::DrawPicture() {
    FillItem(m_window, kPicture, GetSysColor(COLOR_BTNFACE));
    if (m_shownPicture.empty()) return;
    RECT rect;
    GetItemClientRect(m_window, kPicture, &rect);
    const FileThumbnail file = GetThumbnailForFile(m_shownPicture, {rect.right, rect.bottom});
    if (!file.picture) return;
    const Orientation upright = m_open.UprightOf(m_shownPicture, file.upright);
    SIZE size{GetDibWidth(file.picture), GetDibHeight(file.picture)};
    if (upright.swapAxes) std::swap(size.cx, size.cy);
    const DrawingContext dc(GetDlgItem(m_window, kPicture));
    DrawThumbnail(dc, file.picture, FitPictureInRect(size, rect), upright);
}

// --- Changes --------------------------------------------------------------------------------

void LayoutGeneralPage::SetSide(bool isWidth, double mm) {
    const LayoutFrame* const frame = m_open.OnlySelected();
    if (!frame) return;
    DoubleRect rect = UprightRect(*frame);
    const double aspect = rect.width / rect.height;
    (isWidth ? rect.width : rect.height) = mm;
    if (frame->IsPicture() && !frame->croppingMode) {
        isWidth ? rect.height = mm / aspect : rect.width = mm * aspect;
    }
    SetRectWithPartner(m_open.layout, frame->layerNumber,
                       frame->uprightTurns % 2 != 0 ? SwapSides(rect) : rect);
}

int LayoutGeneralPage::ScaleOf(const LayoutFrame& frame, int resolution) const {
    return static_cast<int>(std::lround(OwnResolution(frame) / resolution * 100));
}

double LayoutGeneralPage::OwnResolution(const LayoutFrame& frame) const {
    const std::pair now(frame.picturePath, GetFileMark(frame.picturePath));
    if (m_resolutionOf != now) {
        m_resolutionOf = now;
        const auto picture = ReadPlacedPicture(frame.picturePath);
        m_ownResolution = picture ? picture->resolution : 300;
    }
    return m_ownResolution;
}

void LayoutGeneralPage::ApplyResolution(double resolution) {
    const LayoutFrame* const frame = m_open.OnlySelected();
    if (!frame) return;
    SetPrintResolution(m_open.layout, frame->layerNumber,
                       std::max<double>(resolution, kLeastResolution));
    m_open.StoreSoon();
    m_open.changed();
}

void LayoutGeneralPage::ApplyTypedNumber() {
    KillTimer(m_window, kTypingTimer);
    const int item = std::exchange(m_typed, 0);
    const LayoutFrame* const frame = m_open.OnlySelected();
    if (item == 0 || !frame) return;
    const TypedNumber typed = ReadNumberField(m_window, item);
    if (!typed.isInvalid && !typed.isEmpty && typed.value > 0) {
        m_open.TakeUndoPoint();
        ApplyResolution(item == kScale ? OwnResolution(*frame) * 100 / typed.value : typed.value);
    } else {
        MessageBeep();
    }
    ShowFrame();
}

bool LayoutGeneralPage::GiveUpTyping() {
    KillTimer(m_window, kTypingTimer);
    if (std::exchange(m_typed, 0) == 0) return false;
    ShowFrame();
    return true;
}

void LayoutGeneralPage::StepScale(int step) {
    const LayoutFrame* const frame = m_open.OnlySelected();
    const int resolution = frame ? GetPrintResolution(*frame) : 0;
    if (resolution == 0) return;
    const int scale = std::max(1, ScaleOf(*frame, resolution) + step);
    m_open.TakeUndoPoint();
    ApplyResolution(OwnResolution(*frame) * 100 / scale);
}

void LayoutGeneralPage::ChooseUnit() {
    m_open.prefs.unit =
        m_open.prefs.unit == LayoutUnit::kInch ? LayoutUnit::kCm : LayoutUnit::kInch;
    m_defaults.Correct();
    m_sizes.Correct();
    m_open.changed();
}

// --- Messages -------------------------------------------------------------------------------

bool LayoutGeneralPage::OnCommand(int control, int notification) {
    if (m_defaults.HandleCommand(control, notification) ||
        m_sizes.HandleCommand(control, notification) ||
        m_pictures->HandleCommand(control, notification) ||
        HandlePrinterCommand(control, notification))
        return true;
    for (const ModeItem& item : kModes) {
        if (control != item.item) continue;
        m_open.prefs.size.mode = item.mode;
        return true;
    }
    switch (control) {
        case kLongSideUnit:
        case kShortSideUnit:
        case kSizeUnit:
            ChooseUnit();
            return true;
        case kResolution:
        case kScale:
            if (notification == EN_KILLFOCUS && m_typed == control) ApplyTypedNumber();
            if (notification != EN_CHANGE || m_writing > 0) return true;
            m_typed = control;
            SetTimer(m_window, kTypingTimer, kTypingDelay);
            return true;
        default:
            return false;
    }
}

bool LayoutGeneralPage::OnScroll(int control, int code) {
    if (m_pictures->HandleScroll(control, code)) return true;
    if (control != kResolutionSlider) return false;
    const int position = GetTrackbarPos(m_window, kResolutionSlider);
    const LayoutFrame* const frame = m_open.OnlySelected();
    // A resolution between two positions stays while the slider isn't moved.
    if (frame && position != PositionOf(GetPrintResolution(*frame))) {
        if (!std::exchange(m_isSliding, true)) m_open.TakeUndoPoint();
        ApplyResolution(std::round(SliderTable(false).Evaluate(position)));
    }
    if (code == TB_ENDTRACK) m_isSliding = false;
    return true;
}

bool LayoutGeneralPage::OnTimer(uintptr_t id) {
    m_pictures->FollowFolders();
    if (id == kTypingTimer) {
        ApplyTypedNumber();
        return true;
    }
    return m_defaults.HandleTimer(id) != 0 || m_sizes.HandleTimer(id) != 0;
}

}  // namespace qm
