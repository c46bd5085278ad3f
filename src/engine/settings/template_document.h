// Templates of the page layout as documents: a paper with named elements and their borders. The
// page layout chooses the files and draws what is in them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/settings/pref_document.h"

namespace qm {

struct TemplateBorder {
    uint8_t on = 0;
    int32_t size = 0;
    int32_t distance = 0;
    uint16_t red = 0;
    uint16_t green = 0;
    uint16_t blue = 0;
    bool operator==(const TemplateBorder&) const = default;
};

struct TemplateElement {
    double boxX = 0;
    double boxY = 0;
    double boxWidth = 0;
    double boxHeight = 0;
    double angle = 0;
    uint16_t type = 0;
    std::string fontStyle;
    std::array<TemplateBorder, 5> borders;
    bool operator==(const TemplateElement&) const = default;
};

struct PageTemplate {
    std::string name;
    int32_t nameId = 0;  // number of a built-in name
    int32_t type = 0;    // 16 bits in the document
    int32_t paperWidth = -1;
    int32_t paperHeight = -1;
    std::vector<TemplateElement> elements;
    bool operator==(const PageTemplate&) const = default;
};

void writeTemplateDocument(PrefDocument& document, const PageTemplate& page);
constexpr size_t kMaxTemplateElements = 128;
// Nothing when the document is no valid template. More elements than that are left out.
std::optional<PageTemplate> readTemplateDocument(const PrefDocument& document);

}  // namespace qm
