#include "windows/print/proof_page.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <map>
#include <vector>

#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_profile.h"
#include "engine/formats/image_reader.h"
#include "engine/layout/frames_on_page.h"
#include "engine/proof/soft_proof.h"
#include "engine/settings/general_settings.h"
#include "platform/base/string_table.h"
#include "windows/print/page_drawing.h"
#include "windows/print/print_texts.h"

namespace qm {
namespace {

const PageFont kLegendFont = {.points = 8};
constexpr double kLineHeight = 8 * 1.3 / 72 * kMmPerInch;
constexpr double kGap = 10.0 / 72 * kMmPerInch;  // between wedge and legend

// The wedge in the colours of the screen or of the proof printer; null when it can't be shown. The
// window asks at each repaint, so it is converted once.
HBITMAP MakeWedgeBitmap(bool isOnScreen) {
    struct Converted {
        int version = -1;
        std::vector<uint8_t> samples;
    };
    static std::array<Converted, 2> wedges;
    const SoftProofSettings& proof = TheSoftProof();
    const SIZE size = proof.Wedge()->size;
    Converted& wedge = wedges[isOnScreen];
    const size_t bytes = size_t{3} * size.cx * size.cy;
    if (wedge.version != proof.Version() || wedge.samples.size() != bytes) {
        wedge.samples.resize(bytes);
        const auto rows = InterleavedRows(wedge.samples.data(), size.cx, size.cy, 3);
        if (!proof.ConvertMediaWedge(rows, isOnScreen)) return {};
        wedge.version = proof.Version();
    }
    const HBITMAP bitmap = CreateBitmap(size.cx, size.cy);
    CopyRows(InterleavedRows<const uint8_t>(wedge.samples.data(), size.cx, size.cy, 3),
             BitmapRows(bitmap));
    return bitmap;
}

// Height of the wedge on the page. A wider one keeps its scale and loses its sides.
double DrawWedge(PageCanvas& canvas, const DoubleRect& area, bool isOnScreen) {
    const SoftProofSettings& proof = TheSoftProof();
    const MediaWedge* const wedge = proof.Wedge();
    if (!wedge || wedge->xResolution <= 0 || wedge->yResolution <= 0) return 0;
    const HBITMAP bitmap = MakeWedgeBitmap(isOnScreen);
    if (!bitmap) return 0;
    const double width = double{1} * wedge->size.cx / wedge->xResolution * kMmPerInch;
    const double height = double{1} * wedge->size.cy / wedge->yResolution * kMmPerInch;
    const DoubleRect place{area.x + (area.width - width) / 2, area.y + area.height - height, width,
                           height};
    const DoubleRect shown{std::max(area.x, place.x), place.y, std::min(width, area.width), height};
    canvas.DrawBitmap(bitmap, place, shown);
    DeleteObject(bitmap);
    if (isOnScreen && width > area.width) {
        canvas.DrawText(shown, LoadString(kWedgeTooWideText), {.points = 14, .isBold = true}, 0,
                        DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    }
    return height;
}

// The window asks at each repaint, so files are read once.
std::string ProfileNameOf(const std::string& picture) {
    struct Embedded {
        FileMark file;
        std::string name;
    };
    static std::map<std::string, Embedded> profiles;
    const FileMark file = GetFileMark(picture);
    const auto [known, isNew] = profiles.try_emplace(picture);
    if (isNew || known->second.file != file) {
        const auto reader = OpenImageForTags(picture);
        known->second = {file, reader ? reader->GetEmbeddedProfileName() : ""};
    }
    const std::string& name = known->second.name;
    return name.empty() ? ExtractPathFileName(LoadText(gGeneralSettings.cmsProfileInternal)) : name;
}

std::string IntentText(int32_t intent) {
    return LoadString(intent == kPerceptual             ? kPerceptualText
                      : intent == kRelativeColorimetric ? kRelativeText
                                                        : kAbsoluteText);
}

std::string Today() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    char text[16] = {};
    if (localtime_r(&now, &local)) std::strftime(text, sizeof(text), "%d.%m.%Y", &local);
    return text;
}

// The lowest line first.
std::vector<std::string> LegendLines(const PageLayout& layout, int page,
                                     const std::string& printer) {
    const SoftProofRecord& choices = TheSoftProof().Choices();
    std::vector<std::string> lines = {
        FillText(LoadString(kProofPrinterText),
                 {printer, ExtractPathFileName(TheSoftProof().PrinterProfilePath()),
                  LoadString(choices.paperIntent == kAbsoluteColorimetric ? kAbsoluteText
                                                                          : kRelativeText)}),
        FillText(LoadString(kProofReferenceText),
                 {LoadText(choices.referenceProfile), IntentText(choices.referenceIntent)})};
    std::vector<uint32_t> pictures = FramesOnPage(layout, page, FrameKind::kPictures);
    std::ranges::reverse(pictures);
    for (const uint32_t number : pictures) {
        const std::string& path = layout.FindFrame(number)->picturePath;
        if (!path.empty())
            lines.push_back(FillText(LoadString(kProofImageText),
                                     {ExtractPathFileName(path), ProfileNameOf(path)}));
    }
    lines.push_back(FillText(LoadString(kProofDateText), {Today()}));
    return lines;
}

}  // namespace

void DrawProofFoot(PageCanvas& canvas, const PageLayout& layout, int page,
                   const DoubleRect& printable, const std::string& printer, bool isOnScreen) {
    if (!TheSoftProof().IsSoftProofActive()) return;
    double bottom =
        printable.y + printable.height - DrawWedge(canvas, printable, isOnScreen) - kGap;
    for (const std::string& line : LegendLines(layout, page, printer)) {
        bottom -= kLineHeight;
        canvas.DrawText({printable.x, bottom, printable.width, kLineHeight}, line, kLegendFont, 0,
                        DT_SINGLELINE | DT_NOPREFIX | DT_NOCLIP | DT_END_ELLIPSIS);
    }
}

}  // namespace qm
