/*
 * Checks the list that edits the colour layers of a frame and the stage that applies them to
 * pixels. The list copies the current layer into the frame's own working fields, where it is
 * edited, and takes it back from there, at the latest in SaveLayers, so the tests save before they
 * read the stored layers. The stage works through the enabled layers in order and keeps them
 * within their masks. MakeFrame numbers the layers so that moves and deletions can be followed.
 */
#include "engine/selective/selective_color_layers.h"

#include <gtest/gtest.h>

#include <fstream>

#include "engine/base/text/text_cut.h"
#include "engine/frames/image_job.h"
#include "engine/frames/selection_masks.h"
#include "engine/selective/selective_color_stage.h"
#include "engine/settings/session_stores.h"
#include "support/data_home.h"
#include "support/row_stages.h"

namespace qm {
namespace {

// A frame with layers whose red-cyan cell holds their number.
FrameSettings MakeFrame(int layers, int current) {
    FrameSettings frame;
    frame.colorLayerCount = static_cast<int16_t>(layers);
    frame.colorLayerCurrent = static_cast<int16_t>(current);
    // The count is stored as given, but no more layers are filled than exist. MakeFrame(7, 9) thus
    // yields a damaged count without writing past the array.
    for (int i = 0; i < std::min(layers, kMaximumColorLayers); ++i) {
        frame.colorLayers[i].enabled = 1;
        frame.colorLayers[i].form = kSixColors;
        frame.colorLayers[i].sixColorTable[3] = static_cast<int16_t>(i + 1);
    }
    return frame;
}

std::vector<int> GetLayerNumbers(const FrameSettings& frame) {
    std::vector<int> numbers;
    // The count isn't limited here, so the frame has to have one that fits the array, as it does
    // after SaveLayers.
    for (int i = 0; i < frame.colorLayerCount; ++i) {
        numbers.push_back(frame.colorLayers[i].sixColorTable[3]);
    }
    return numbers;
}

TEST(SelectiveColorLayerList, RepairsStoredCounts) {
    FrameSettings none;
    SelectiveColorLayerList first(none);
    EXPECT_EQ(first.GetCount(), 1);
    EXPECT_EQ(none.selectiveKind, kSixColors);
    first.SaveLayers();
    EXPECT_EQ(none.colorLayerCount, 1);
    EXPECT_EQ(none.colorLayers[0].enabled, 1);

    FrameSettings many = MakeFrame(7, 9);
    const SelectiveColorLayerList list(many);
    EXPECT_EQ(list.GetCount(), 4);
    EXPECT_EQ(list.GetCurrentIndex(), 4);
}

TEST(SelectiveColorLayerList, EditsThroughTheWorkingFields) {
    FrameSettings frame = MakeFrame(3, 2);
    frame.colorLayers[1].enabled = 0;  // editing a layer switches it on
    SelectiveColorLayerList list(frame);
    EXPECT_EQ(frame.sixColorTable[3], 2);
    // The 20 is in the working field alone, and the move has to carry it along: 1, 2, 3 becomes
    // 20, 1, 3. The second move fails because the layer is already the first.
    frame.sixColorTable[3] = 20;
    EXPECT_TRUE(list.MoveCurrentLeft());
    EXPECT_FALSE(list.MoveCurrentLeft());
    list.SaveLayers();
    EXPECT_EQ(GetLayerNumbers(frame), (std::vector<int>{20, 1, 3}));

    // Four layers are the limit. The new one is empty and becomes current, which makes the order
    // 20, 1, 3, 0. Layers are counted from 1, so SelectLayer(2) picks the one numbered 1, and once
    // that is deleted the next, number 3, is in the working fields.
    EXPECT_TRUE(list.AddLayer());
    EXPECT_FALSE(list.AddLayer());
    EXPECT_EQ(frame.sixColorTable[3], 0);
    EXPECT_TRUE(list.SelectLayer(2));
    EXPECT_TRUE(list.DeleteCurrentLayer());
    EXPECT_EQ(frame.sixColorTable[3], 3);
    list.SaveLayers();
    EXPECT_EQ(GetLayerNumbers(frame), (std::vector<int>{20, 3, 0}));
}

// A stored layer has room for a longer mask name than a frame.
TEST(SelectiveColorLayerList, CutsLongMaskNames) {
    FrameSettings frame = MakeFrame(1, 1);
    StoreText(frame.colorLayers[0].maskName, std::string(200, 'm'));
    const int16_t behind = frame.screenFrequency = 77;
    const SelectiveColorLayerList list(frame);
    EXPECT_EQ(LoadText(frame.maskName), std::string(63, 'm'));
    EXPECT_EQ(frame.screenFrequency, behind);
}

TEST(SelectiveColorLayerList, RefreshesOnlyWhereLayersMeet) {
    const test::TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("app.prf")));
    const RECT image{0, 0, 100, 100};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 5, "left", {Region(RECT{0, 0, 40, 90}), image}));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 6, "right", {Region(RECT{50, 0, 90, 90}), image}));
    FrameSettings frame = MakeFrame(4, 4);
    StoreText(frame.colorLayers[0].maskName, "left");
    StoreText(frame.colorLayers[1].maskName, "right");
    frame.colorLayers[3].sixColorTable[3] = 0;
    const SelectiveColorLayerList list(frame);
    // The masks end at 40 and begin at 50, so layers 1 and 2 share no pixel and their order
    // doesn't matter. Layer 3 has no mask and covers the whole image, so it does meet layer 2.
    EXPECT_FALSE(list.SwapNeedsRefresh(1, 2, {0, 0, 300, 200}));
    EXPECT_TRUE(list.SwapNeedsRefresh(2, 3, {0, 0, 300, 200}));
    EXPECT_FALSE(list.SwapNeedsRefresh(3, 4, {0, 0, 300, 200})) << "the last one changes nothing";
    EXPECT_EQ(ListMasksOfFrame(frame), (std::vector<int32_t>{5, 6}));
    gPreferenceFile.Close();
}

TEST(SelectiveColorLayers, KnowWhetherTheyChangeAnything) {
    SelectiveColorLayer layer;
    layer.form = kTwelveColors;
    // With twelve colours the six-colour table isn't in use, so a value left in it doesn't count.
    layer.sixColorTable[0] = 5;
    EXPECT_TRUE(IsLayerNeutral(layer));
    layer.twelveColorTable[71] = 1;
    EXPECT_FALSE(IsLayerNeutral(layer));

    FrameSettings frame;
    EXPECT_FALSE(HasSelectiveCorrection(frame));
    frame.globalColorValues[2] = 3;
    EXPECT_TRUE(HasSelectiveCorrection(frame));
    EXPECT_TRUE(HasSelectiveCorrection(MakeFrame(1, 1)));
}

// What the layers of the job make of a pure red.
std::array<uint8_t, 3> CorrectRed(const ImageJob& job, PixelPlace place) {
    std::array<uint8_t, 3> pixel{200, 0, 0};
    const Rows<uint8_t> row = InterleavedRows(pixel.data(), 1, 1, 3);
    SelectiveColorStage(job).Apply<uint8_t>(row, row, place);
    return pixel;
}

TEST(SelectiveColorStage, AppliesEnabledLayersInOrder) {
    ImageJob job;
    job.frame = MakeFrame(3, 1);
    auto& layers = job.frame.colorLayers;
    layers[0].sixColorTable[kCyan] = 50;
    layers[1].enabled = 0;
    layers[1].sixColorTable[kCyan] = 100;
    layers[2].form = kNoSelectiveColors;  // counts as twelve colours
    layers[2].twelveColorTable[kCyan] = 100;
    // The first layer halves red, the last leaves the 15 levels that no range takes.
    EXPECT_EQ(CorrectRed(job, {})[0], 15);
    // The order shows in the result: before, 200 was halved to 100 and then cut to 15, now it is
    // cut to 15 first and then halved to 7, rounded down.
    std::swap(layers[0], layers[2]);
    EXPECT_EQ(CorrectRed(job, {})[0], 7);
    // The layers still hold their corrections, but with a count of 0 none of them is used.
    job.frame.colorLayerCount = 0;
    EXPECT_TRUE(SelectiveColorStage(job).IsNeutral());
}

TEST(SelectiveColorStage, KeepsLayersWithinTheirMasks) {
    ImageJob job;
    job.frame = MakeFrame(1, 1);
    job.frame.colorLayers[0].sixColorTable[kCyan] = 50;
    StoreText(job.frame.colorLayers[0].maskName, "left");
    job.masks["left"] = std::make_shared<Region>(RECT{0, 0, 50, 100});
    job.wholeSize = {100, 100};
    job.wholeInches = 1;
    job.settings.generalSizeSoftMask = 0.04;  // 4 of 100 pixels
    // Twenty pixels inside the mask the effect is full and halves 200 to 100. Column 49 is the
    // last one inside, where the sum below is 150 + 24 = 174, as both divisions round down.
    EXPECT_EQ(CorrectRed(job, {20, 20})[0], 100);
    // A quarter of the effect at the edge of the mask, nothing beyond.
    EXPECT_EQ(CorrectRed(job, {49, 20})[0], 200 * 192 / 255 + 100 * 63 / 255);
    EXPECT_EQ(CorrectRed(job, {50, 20})[0], 200);
}

TEST(SelectiveColorStage, DoesNothingWithoutItsMaskAndSaysSoOnce) {
    const test::DataHome home;
    // The process remembers what it has reported, also when this test is repeated.
    const std::string name = home.Folder().Path();
    ImageJob job;
    job.frame = MakeFrame(1, 1);
    job.frame.colorLayers[0].sixColorTable[kCyan] = 50;
    StoreText(job.frame.colorLayers[0].maskName, name);
    // The job has no mask of this name. The layer is then left out altogether instead of being
    // applied to the whole image.
    EXPECT_TRUE(SelectiveColorStage(job).IsNeutral());
    EXPECT_TRUE(SelectiveColorStage(job).IsNeutral());

    std::ifstream log(home.Folder().File("Harrowdel Ravovev/QM_ErrorLog.txt"));
    int entries = 0;
    for (std::string line; std::getline(log, line);) entries += line.find(name) != line.npos;
    EXPECT_EQ(entries, 1);
}

}  // namespace
}  // namespace qm
