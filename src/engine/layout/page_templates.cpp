#include "engine/layout/page_templates.h"

#include <cmath>

#include "engine/base/text/number_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/layout/frames_on_page.h"

namespace qm {
namespace {

constexpr double kMmPerCm = 10;
// On one page, so that each can have its picture.
constexpr int kMaxPlaces = static_cast<int>(kMaxFramesOnPage) / 2;

// Scales both axes of an element's box.
TemplateElement Scaled(TemplateElement element, double scaleX, double scaleY) {
    element.boxX *= scaleX;
    element.boxWidth *= scaleX;
    element.boxY *= scaleY;
    element.boxHeight *= scaleY;
    return element;
}

// How many cells with gaps between them fit into a length.
int CountCells(double length, double cell, double gap) {
    constexpr double kTolerance = 1e-6;
    return cell > 0 ? static_cast<int>((length + gap) / (cell + gap) + kTolerance) : 0;
}

// The page full of places like this one, row by row, in the middle of the printable area.
std::vector<TemplateElement> BuildGrid(const TemplateElement& element,
                                       const TemplateOptions& options) {
    const DoubleRect& area = options.paper.printable;
    const double gapX = options.minimumBorder.cx;
    const double gapY = options.minimumBorder.cy;
    const int columns = CountCells(area.width, element.boxWidth, gapX);
    const int rows = CountCells(area.height, element.boxHeight, gapY);
    if (int64_t{columns} * rows > kMaxPlaces) return {};
    const double left = area.x + (area.width - columns * (element.boxWidth + gapX) + gapX) / 2;
    const double top = area.y + (area.height - rows * (element.boxHeight + gapY) + gapY) / 2;
    std::vector<TemplateElement> result;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            result.push_back(element);
            result.back().boxX = left + column * (element.boxWidth + gapX);
            result.back().boxY = top + row * (element.boxHeight + gapY);
        }
    }
    return result;
}

LayoutFrame MakeTemplateFrame(const TemplateElement& element, int page, const TextStyle& style) {
    LayoutFrame frame;
    frame.page = page;
    frame.isTemplateFrame = true;
    frame.isTextFrame = element.type == kTextElement;
    frame.pageRectMm = {element.boxX, element.boxY, element.boxWidth, element.boxHeight};
    frame.pictureRectMm = frame.pageRectMm;
    frame.angle = NormalizeAngle(element.angle);
    frame.borders = element.borders;
    frame.outerText.style = style;
    frame.outerText.style.color = 0;
    if (frame.isTextFrame) {
        const std::string& text = element.fontStyle;
        frame.outerText.text =
            MakeRichText(text == kUnwrittenText ? "" : text, frame.outerText.style);
    }
    return frame;
}

// What a person has put into the places of a template, place by place.
struct FilledPlaces {
    std::vector<uint32_t> pictures;  // 0: none
    std::vector<LayoutFrame> texts;
};

bool IsTyped(const LayoutFrame& text) { return !text.outerText.plainText.empty(); }

FilledPlaces GetFilledPlaces(const PageLayout& layout, int page, double paperHeight) {
    FilledPlaces filled;
    for (const uint32_t slot : SlotsInReadingOrder(layout, page, paperHeight))
        filled.pictures.push_back(layout.FindFrame(slot)->linkedLayer);
    for (const LayoutFrame& frame : layout.frames) {
        if (frame.page == page && frame.isTextFrame && frame.isTemplateFrame)
            filled.texts.push_back(frame);
    }
    return filled;
}

void FitPicturesToTemplateFrames(PageLayout& layout, int page, const TemplateOptions& options) {
    std::vector<uint32_t> slots =
        SlotsInReadingOrder(layout, page, options.paper.height, FrameKind::kFreeSlots);
    auto slot = slots.begin();
    for (const uint32_t picture : FramesOnPage(layout, page, FrameKind::kPictures)) {
        if (slot == slots.end()) return;
        if (layout.FindFrame(picture)->linkedLayer == 0)
            ReplaceFramePicture(layout, *slot++, picture, options.slotFitting);
    }
}

}  // namespace

std::vector<TemplateElement> ArrangeTemplate(const PageTemplate& page,
                                             const TemplateOptions& options) {
    const LayoutPaper& paper = options.paper;
    std::vector<TemplateElement> elements = page.elements;
    switch (page.type) {
        case kPaperTemplate:
            if (!options.fitsToPaper || page.paperWidth <= 0 || page.paperHeight <= 0) break;
            for (TemplateElement& element : elements)
                element =
                    Scaled(element, paper.width / page.paperWidth, paper.height / page.paperHeight);
            break;
        case kPercentTemplate:
            for (TemplateElement& element : elements)
                element = Scaled(element, paper.width / 100, paper.height / 100);
            break;
        case kPictureTemplate:
            if (!elements.empty()) elements = BuildGrid(elements.front(), options);
            break;
        default:
            elements.clear();
    }
    return elements;
}

void ApplyTemplateToPage(PageLayout& layout, int page, const PageTemplate& source,
                         const TemplateOptions& options) {
    const double paperHeight = options.paper.height;
    const FilledPlaces filled = GetFilledPlaces(layout, page, paperHeight);
    DeleteTemplateFrames(layout, page);
    auto text = filled.texts.begin();
    for (const TemplateElement& element : ArrangeTemplate(source, options)) {
        LayoutFrame frame = MakeTemplateFrame(element, page, options.textStyle);
        if (frame.isTextFrame && text != filled.texts.end()) {
            if (IsTyped(*text)) frame.outerText = text->outerText;
            ++text;
        }
        AppendFrame(layout, std::move(frame));
    }
    // Nobody's words get lost for want of a place.
    for (; text != filled.texts.end(); ++text) {
        if (IsTyped(*text)) AppendFrame(layout, *text);
    }
    auto picture = filled.pictures.begin();
    for (const uint32_t slot : SlotsInReadingOrder(layout, page, paperHeight)) {
        if (picture == filled.pictures.end()) break;
        ReplaceFramePicture(layout, slot, *picture++, options.slotFitting);
    }
    FitPicturesToTemplateFrames(layout, page, options);
}

PageTemplate CreateTemplateFromPage(PageLayout& layout, int page, const std::string& name,
                                    const LayoutPaper& paper) {
    constexpr size_t kMaxText = 1023;
    PageTemplate result{.name = name,
                        .type = kPaperTemplate,
                        .paperWidth = static_cast<int32_t>(std::lround(paper.width)),
                        .paperHeight = static_cast<int32_t>(std::lround(paper.height)),
                        .elements = {}};
    for (LayoutFrame& frame : layout.frames) {
        // Of a filled place, the place counts.
        if (frame.page != page || (frame.IsPicture() && frame.linkedLayer != 0)) continue;
        const DoubleRect& rect = frame.pageRectMm;
        result.elements.push_back({rect.x,
                                   rect.y,
                                   rect.width,
                                   rect.height,
                                   frame.angle,
                                   frame.isTextFrame ? kTextElement : kPictureElement,
                                   {},
                                   frame.borders});
        if (!frame.isTextFrame) continue;
        result.elements.back().fontStyle = CutText(PlainText(frame.outerText.text), kMaxText);
        frame.isTemplateFrame = true;
    }
    return result;
}

std::optional<PageTemplate> MakeGridTemplate(int columns, int rows,
                                             const TemplateOptions& options) {
    const DoubleRect& area = options.paper.printable;
    const double width = (area.width - (columns - 1) * options.minimumBorder.cx) / columns;
    const double height = (area.height - (rows - 1) * options.minimumBorder.cy) / rows;
    constexpr double kLeast = 1;  // mm
    if (width < kLeast || height < kLeast || columns * rows > kMaxPlaces) return std::nullopt;
    PageTemplate result;
    result.name =
        FormatDecimal(width / kMmPerCm, 1) + " x " + FormatDecimal(height / kMmPerCm, 1) + " cm";
    result.type = kPictureTemplate;
    result.paperWidth = result.paperHeight = 0;
    result.elements = {{.boxWidth = width,
                        .boxHeight = height,
                        .type = kPictureElement,
                        .fontStyle = {},
                        .borders = LayoutFrame().borders}};
    // Finished places keep what is in them when another border is chosen.
    std::vector<TemplateElement> places = BuildGrid(result.elements.front(), options);
    if (places.size() <= kMaxTemplateElements) {
        result.type = kPaperTemplate;
        result.paperWidth = static_cast<int32_t>(std::lround(options.paper.width));
        result.paperHeight = static_cast<int32_t>(std::lround(options.paper.height));
        result.elements = std::move(places);
    }
    return result;
}

}  // namespace qm
