// Templates of the page layout: how they are arranged for a paper, put onto a page, and made from
// one. `template_store.h` keeps their files.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/layout/page_layout.h"
#include "engine/settings/template_document.h"

namespace qm {

// `PageTemplate::type`.
constexpr int32_t kPaperTemplate = 1;    // made for a paper, in millimetres
constexpr int32_t kPercentTemplate = 2;  // in per cent of any paper
constexpr int32_t kPictureTemplate = 3;  // one size of picture, which fills the page
// `TemplateElement::type`.
constexpr uint16_t kPictureElement = 1;
constexpr uint16_t kTextElement = 2;
// The text of a text element that is still to be written: the page only says so, and prints
// nothing.
constexpr std::string_view kUnwrittenText = "Text";

struct TemplateOptions {
    LayoutPaper paper;
    SIZE minimumBorder = {5, 5};  // mm between pictures of one size
    bool fitsToPaper = true;      // templates that were made for another paper
    SlotFitting slotFitting;
    TextStyle textStyle;
};

// The elements as they lie on this paper.
std::vector<TemplateElement> ArrangeTemplate(const PageTemplate& page,
                                             const TemplateOptions& options);

// Replaces the template frames of a page. Pictures and typed texts go on into the same places of
// the new template, the first into the first, and loose pictures into those that are left.
void ApplyTemplateToPage(PageLayout& layout, int page, const PageTemplate& source,
                         const TemplateOptions& options);

// A template with the places, loose pictures and texts of a page. The texts belong to the template
// from then on: applying it to the page replaces them.
PageTemplate CreateTemplateFromPage(PageLayout& layout, int page, const std::string& name,
                                    const LayoutPaper& paper);
// As many equal places as asked for. Nothing when the paper has no room for them.
std::optional<PageTemplate> MakeGridTemplate(int columns, int rows, const TemplateOptions& options);

}  // namespace qm
