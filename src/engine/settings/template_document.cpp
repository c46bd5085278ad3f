#include "engine/settings/template_document.h"

#include <algorithm>

#include "engine/settings/pref_record.h"

namespace qm {
namespace {

constexpr int32_t kVersion = 2;
constexpr size_t kFontStyleSize = 1024;  // longer ones are left out

constexpr std::string_view kRootName = "Template";
constexpr std::string_view kDataName = "Template_Data";
constexpr std::string_view kVersionName = "Template_VersionId";
constexpr std::string_view kElementName = "Template_Element";
constexpr std::string_view kElementIdName = "Element_Id";
constexpr std::string_view kBorderName = "Element_frame";

constexpr PrefKey<PageTemplate> kNameKeys[] = {
    Key<&PageTemplate::name, Text>("Template_nameStr"),
    Key<&PageTemplate::nameId, int32_t>("Template_nameId"),
    Key<&PageTemplate::type, int16_t>("Template_type"),
};
constexpr PrefKey<PageTemplate> kPaperKeys[] = {
    Key<&PageTemplate::paperWidth, int32_t>("Template_PaperWidth"),
    Key<&PageTemplate::paperHeight, int32_t>("Template_PaperHeight"),
};
constexpr PrefKey<TemplateElement> kElementKeys[] = {
    Key<&TemplateElement::boxX, double>("Element_box_x"),
    Key<&TemplateElement::boxY, double>("Element_box_y"),
    Key<&TemplateElement::boxWidth, double>("Element_box_h"),
    Key<&TemplateElement::boxHeight, double>("Element_box_v"),
    Key<&TemplateElement::angle, double>("Element_angle"),
    Key<&TemplateElement::type, int16_t>("Element_eleType"),
    Key<&TemplateElement::fontStyle, Text>("Element_eleFontStyle"),
};
constexpr PrefKey<TemplateBorder> kBorderKeys[] = {
    Key<&TemplateBorder::on, Flag>("Element_frame_on"),
    Key<&TemplateBorder::size, uint32_t>("Element_frame_size"),
    Key<&TemplateBorder::distance, int32_t>("Element_frame_distance"),
    Key<&TemplateBorder::red, uint16_t>("Element_frame_red"),
    Key<&TemplateBorder::green, uint16_t>("Element_frame_green"),
    Key<&TemplateBorder::blue, uint16_t>("Element_frame_blue"),
};

// The element begins with its number; what stands before it doesn't count.
std::optional<TemplateElement> ReadElement(const PrefNode& parent) {
    std::optional<TemplateElement> element;
    PrefKeyCounts counts;
    size_t borders = 0;
    for (const PrefNode& node : parent.Children()) {
        if (node.Name() == kElementIdName && !element) element.emplace();
        if (!element) continue;
        if (node.Name() == kBorderName) {
            const size_t last = element->borders.size() - 1;
            ReadPrefRecord(kBorderKeys, node, element->borders[std::min(borders++, last)]);
        } else {
            ReadPrefElement(kElementKeys, node, *element, counts);
        }
    }
    if (element && element->fontStyle.size() >= kFontStyleSize) element->fontStyle.clear();
    return element;
}

bool IsValid(const PageTemplate& page, int32_t version) {
    return (version == 1 || version == kVersion) && (!page.name.empty() || page.nameId != 0) &&
           page.paperWidth != -1 && page.paperHeight != -1 && page.type != 0 &&
           std::ranges::all_of(page.elements, [](const TemplateElement& element) {
               return element.boxWidth > 0 && element.boxHeight > 0;
           });
}

}  // namespace

void writeTemplateDocument(PrefDocument& document, const PageTemplate& page) {
    document.root = PrefNode(kRootName);
    addPrefChild(document.root, kDataName);
    PrefNode& data = document.root.Last();
    addPrefChildNumber(data, kVersionName, kVersion);
    WritePrefRecord(kNameKeys, page, data);
    addPrefChildNumber(data, "Element_count", page.elements.size());
    WritePrefRecord(kPaperKeys, page, data);
    int32_t number = 0;
    for (const TemplateElement& element : page.elements) {
        if (addPrefChild(data, kElementName, Repeats::kAllowed) != PrefResult::Done) return;
        PrefNode& node = data.Last();
        addPrefChildNumber(node, kElementIdName, ++number);
        WritePrefRecord(kElementKeys, element, node);
        for (const TemplateBorder& border : element.borders) {
            addPrefChild(node, kBorderName, Repeats::kAllowed);
            WritePrefRecord(kBorderKeys, border, node.Last());
        }
    }
}

std::optional<PageTemplate> readTemplateDocument(const PrefDocument& document) {
    const auto& children = document.root.Children();
    if (document.root.Name() != kRootName || children.empty()) return std::nullopt;
    const PrefNode& data = children.front();
    if (data.Name() != kDataName) return std::nullopt;
    PageTemplate page;
    int32_t version = 0;
    PrefKeyCounts counts;
    for (const PrefNode& node : data.Children()) {
        if (node.Name() == kVersionName) version = node.Number<int32_t>().value_or(0);
        ReadPrefElement(kNameKeys, node, page, counts);
        ReadPrefElement(kPaperKeys, node, page, counts);
        if (node.Name() != kElementName || page.elements.size() >= kMaxTemplateElements) continue;
        if (auto element = ReadElement(node)) page.elements.push_back(std::move(*element));
    }
    page.type = static_cast<int16_t>(page.type);
    if (!IsValid(page, version)) return std::nullopt;
    if (version == 1) {
        // Its elements were all pictures.
        for (TemplateElement& element : page.elements) {
            element.type = 1;
            element.fontStyle.clear();
        }
    }
    return page;
}

}  // namespace qm
