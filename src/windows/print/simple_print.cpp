#include "windows/print/simple_print.h"

#include <algorithm>

#include "dialogs/simple_print.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/embed_profile.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/image/progress.h"
#include "engine/session/frame_output.h"
#include "engine/settings/general_settings.h"
#include "engine/source/resolution_steps.h"
#include "platform/base/string_table.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/own_windows.h"
#include "windows/print/page_drawing.h"
#include "windows/print/print_texts.h"
#include "windows/print/printer_settings.h"

namespace qm {
using namespace dialogs::simple_print;
namespace {

constexpr std::string_view kDocumentName = "Quillomere Print";
constexpr int32_t kRowsTogether = 100;

// Until the person doesn't want to see it again.
void ShowPrintNotice(HWND owner) {
    if (gGeneralSettings.dontWarnNoLeafrow) return;
    bool isKnown = false;
    RunWarningDialog(owner, {.messageId = kPrintNoticeText}, isKnown);
    WritableGeneralSettings().dontWarnNoLeafrow = isKnown;
}

struct PagePlace {
    bool fits = false;
    bool isCentred = false;
};

class SimplePrintDialog : public DialogPanelBase {
 public:
    SimplePrintDialog(HWND owner, PagePlace& place)
        : DialogPanelBase(owner, kDialog), m_place(place) {}
    bool Ask() {
        Run();
        return m_accepted;
    }

 private:
    void OnInitDone() override { SetItemCheck(m_window, kFit, m_place.fits); }
    bool OnCommand(int control, int) override {
        m_place = {IsItemChecked(m_window, kFit), IsItemChecked(m_window, kCentre)};
        m_accepted = control == IDOK;
        m_done = control == IDOK || control == IDCANCEL;
        return true;
    }

    PagePlace& m_place;
    bool m_accepted = false;
};

// Inks and Lab have no place in a print; everything else stays as the person chose it.
class PrintableColors {
 public:
    PrintableColors() : m_kept(gGeneralSettings) {
        uint16_t& colors = WritableGeneralSettings().cmsInternalToOutput;
        if (colors != kProfileOutput || !IsOutputProfileRgb(gGeneralSettings)) colors = kRgbOutput;
        WritableGeneralSettings().cmsEmbedProfile = 1;  // tells which colours the image has
    }
    ~PrintableColors() { WritableGeneralSettings() = m_kept; }
    PrintableColors(const PrintableColors&) = delete;
    PrintableColors& operator=(const PrintableColors&) = delete;

 private:
    const GeneralSettings m_kept;
};

// To sRGB, unless the image was made for a printer already. Null: nothing to do.
std::shared_ptr<const IcmTransform> FindPrintTransform(const FrameOutput& output) {
    std::vector<uint8_t> bytes = output.Profile();
    const auto profile = IccProfile::Parse(bytes);
    if (profile && profile->header.deviceClass == kOutputClass) return nullptr;
    ColorProfile colors;
    if (profile) {
        colors.SetMemory(std::make_shared<const std::vector<uint8_t>>(std::move(bytes)));
    } else if (GetFinalImageFormat(output.Job()).kind == PixelKind::Grey) {
        colors.SetFile(LoadText(gGeneralSettings.cmsProfileInternal));  // its tones are theirs
    }
    return CreateIcmTransform(colors, GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
}

// One row of any kind of image into a row of the bitmap.
void CopyRow(const FinalImageFormat& format, const Rows<uint8_t>& from, const Rows<uint8_t>& to) {
    for (int32_t plane = 0; plane < 3; ++plane) {
        const uint8_t* const in = from.Row(0, std::min(plane, from.planes - 1));
        uint8_t* const out = to.Row(0, plane);
        for (int32_t x = 0; x < to.width; ++x) {
            const bool isBlack = format.bits == 1 && (in[x / 8] >> (7 - x % 8) & 1);
            out[x * to.pixelStep] = format.bits != 1 ? in[x] : isBlack ? 0 : 255;
        }
    }
}

// The finished frame. Null with a text for the person, or without one when they have stopped it.
HBITMAP RenderFrame(const FrameSettings& frame, std::string& problem) {
    const PrintableColors colors;
    const ProgressScope progress(kMakingPictureText);
    FrameOutput output(frame);
    problem = output.Start();
    if (!problem.empty()) return {};
    const auto transform = FindPrintTransform(output);
    TurnedRows rows(output.Image(), output.Turn());
    const FinalImageFormat& format = rows.Format();
    const HBITMAP bitmap = CreateBitmap(format.width, format.height);
    const Rows<uint8_t> target = BitmapRows(bitmap);
    if (!target.data) problem = GetImageErrorReason(kOutOfMemoryError);
    RowBlock block;
    int32_t row = 0;
    while (target.data && problem.empty() && row < format.height) {
        problem = rows.Read(kRowsTogether, block);
        if (!problem.empty() || block.Count() == 0) break;
        for (int32_t i = 0; i < block.Count(); ++i, ++row)
            CopyRow(format, block.As<uint8_t>().Part(i, 1), target.Part(row, 1));
        if (transform) ConvertColors(*transform, target.Part(row - block.Count(), block.Count()));
    }
    if (row == format.height) return bitmap;
    DeleteObject(bitmap);
    return {};
}

// Where the picture lies on the page: at its size, which the paper may cut at the right and at the
// bottom, or as large as the paper allows.
DoubleRect PlaceOnPage(SIZE pixels, int resolution, const DoubleRect& area,
                       const PagePlace& place) {
    const double mmPerPixel = kMmPerInch / std::max(resolution, 1);
    DoubleRect rect{area.x, area.y, pixels.cx * mmPerPixel, pixels.cy * mmPerPixel};
    if (place.fits) {
        const DoubleRect fitted = FitInto(rect, area);
        rect.width = fitted.width;
        rect.height = fitted.height;
    }
    if (place.isCentred) {
        rect.x += std::max(0.0, (area.width - rect.width) / 2);
        rect.y += std::max(0.0, (area.height - rect.height) / 2);
    }
    return rect;
}

DoubleRect CutToArea(const DoubleRect& rect, const DoubleRect& area) {
    return {rect.x, rect.y, std::min(rect.width, area.x + area.width - rect.x),
            std::min(rect.height, area.y + area.height - rect.y)};
}

// Whether the paper would cut the frame at its size, or nobody wants a print of that size.
bool IsBetterFitted(const DoubleRect& area, const FrameSettings& frame) {
    constexpr double kLargestStamp = 40;  // mm: 35 mm film, but no passport photo
    SIZE pixels = GetOutputScale(frame).SizeOf(frame.unrotatedRect);
    if (GetFrameOrientation(frame).swapAxes) std::swap(pixels.cx, pixels.cy);
    const DoubleRect rect = PlaceOnPage(pixels, frame.inputResolution, area, {});
    return rect.width > area.width || rect.height > area.height ||
           std::max(rect.width, rect.height) < kLargestStamp;
}

}  // namespace

bool RunSimplePrint(HWND owner) {
    ShowPrintNotice(owner);
    Printer printer;
    if (!ChoosePrinter(owner, printer)) return false;
    const DoubleRect area = PaperOf(printer).printable;
    PagePlace place{.fits = IsBetterFitted(area, CurrentFrame())};
    if (!SimplePrintDialog(owner, place).Ask()) return false;
    UpdateOwnWindows();

    FrameSettings frame = CurrentFrame();
    if (frame.bitsPerChannel == 16) frame.bitsPerChannel = 8;
    frame.hdrOutput = 0;
    std::string problem;
    const HBITMAP bitmap = RenderFrame(frame, problem);
    if (!bitmap) {
        if (!problem.empty()) ShowNotPrinted(owner, problem);
        return false;
    }
    const DoubleRect rect = PlaceOnPage(GetBitmapSize(bitmap), frame.inputResolution, area, place);
    const bool isPrinted =
        printer.StartDoc(kDocumentName, EnsureTempFolder().value_or("")) && printer.StartPage() &&
        PageCanvas(printer).DrawBitmap(bitmap, rect, CutToArea(rect, area)) && printer.EndDoc();
    DeleteObject(bitmap);
    if (!isPrinted) ShowPrintError(owner, printer);
    return isPrinted;
}

}  // namespace qm
