// A layout that uses everything: cropped, turned and mirrored pictures, places of a template,
// captions in several scripts, borders, guides and a grid, on three pages.
#pragma once

#include "engine/layout/frames_on_page.h"

namespace qm::test {

inline PageLayout MakeSampleLayout(const std::string& folder) {
    PageLayout layout;
    layout.pageCount = 3;
    layout.currentPage = 2;

    // As the orientation tags 3 and 6 of cameras ask for it.
    LayoutFrame half =
        MakePictureFrame({folder + "half.jpg", {3000, 2000}, 300, {true, true, false}}, {});
    LayoutFrame quarter =
        MakePictureFrame({folder + "żółw.jpg", {3000, 2000}, 300, {false, false, true}}, {});
    Offset(half, 12.34, 20);
    Offset(quarter, 40, 150);
    half.pageRectMm = {22.34, 30, 80, 50};
    half.croppingMode = true;
    half.isSelected = true;
    half.borders[1] = {1, 12, -8, 65280, 256, 0};
    half.innerText.text = MakeRichText("写真 & <Text>\nżółć");
    half.innerText.position = TextPosition::kTop;
    half.innerText.plainText = "<%fileName>";
    Turn(quarter, 0, true, false);
    quarter.outerText.text =
        MakeRichText("Caption", {.pointSize = 12, .bold = true, .color = 0x00FF80});
    quarter.outerText.alignment = TextAlignment::kRight;
    AppendFrame(layout, half);
    quarter.page = 2;
    const uint32_t picture = AppendFrame(layout, quarter);

    LayoutFrame slot;
    slot.isTemplateFrame = true;
    slot.page = 2;
    slot.angle = 30;
    SetFrameRect(slot, {20, 20, 90, 60});
    ReplaceFramePicture(layout, AppendFrame(layout, slot), picture, {});

    LayoutFrame text;
    text.isTextFrame = true;
    text.page = 3;
    text.angle = 12.5;
    text.outerText.style = {
        .pointSize = 14, .italic = true, .underline = true, .faceName = "Droid"};
    text.outerText.text = MakeRichText("東京", text.outerText.style);
    SetFrameRect(text, {5, 5, 100, 20});
    AppendFrame(layout, text);

    layout.guides = {{true, 1, 33.25}, {false, 3, 100}};
    layout.grid = {true, GridSpacing::kPointsPerUnit, LayoutUnit::kInch, 1.5, 2.5, 3, 4, 0x01C800};
    layout.templatesShown = false;
    MakeSound(layout);  // fits the values to what files keep
    return layout;
}

}  // namespace qm::test
