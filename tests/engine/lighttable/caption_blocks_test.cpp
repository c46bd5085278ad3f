/*
 * Checks how a caption is put into IPTC data, both into a bare block of datasets and into a list
 * of image resources that holds such a block. MakeBlock builds small blocks and Describe turns a
 * result back into a short text, so that order can be compared at a glance. The last test feeds
 * randomly damaged data to both functions.
 */
#include "engine/lighttable/caption_blocks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

namespace qm::test {
namespace {

using Bytes = std::vector<uint8_t>;

// Datasets as "record:number", in their order.
std::string Describe(const Bytes& block) {
    std::string text;
    // A dataset is the marker 0x1C, record, number and a two-byte length with the high byte first,
    // then the data. So the step is 5 plus that length. The walk ends at the first byte that isn't
    // a marker or when no full header is left; data cut short at the end is still listed.
    for (size_t at = 0; at + 5 <= block.size() && block[at] == 0x1C;
         at += 5 + size_t(block[at + 3] << 8 | block[at + 4])) {
        text += std::to_string(block[at + 1]) + ":" + std::to_string(block[at + 2]) + " ";
    }
    return text;
}

Bytes MakeBlock(std::initializer_list<std::pair<int, int>> datasets) {
    Bytes block;
    for (const auto& [record, number] : datasets) {
        // The length is 2 and the data "ab", so each dataset takes 7 bytes; the offsets in the
        // tests count on that.
        for (const int byte : std::initializer_list<int>{0x1C, record, number, 0, 2, 'a', 'b'})
            block.push_back(uint8_t(byte));
    }
    return block;
}

TEST(CaptionBlocks, PutTheCaptionInItsPlace) {
    const IptcDataset caption = MakeCaptionDataset("A cat");
    EXPECT_EQ(Describe(InsertIptcDataset(MakeBlock({{2, 5}, {2, 25}}), caption)),
              "2:5 2:25 2:120 ");
    // Order goes by record first: 1:90 stays in front although 90 is followed by smaller numbers.
    EXPECT_EQ(
        Describe(InsertIptcDataset(MakeBlock({{1, 90}, {2, 25}, {2, 122}, {2, 135}}), caption)),
        "1:90 2:25 2:120 2:122 2:135 ");
    const Bytes replaced = InsertIptcDataset(MakeBlock({{2, 5}, {2, 120}, {2, 122}}), caption);
    EXPECT_EQ(Describe(replaced), "2:5 2:120 2:122 ");
    EXPECT_EQ(replaced.size(), 3 * 7 + 10);
    // The caption starts at 7, behind 2:5, and its byte 4 is the low half of the length: 5 for "A
    // cat".
    EXPECT_EQ(replaced[7 + 4], 5);  // the new text
}

TEST(CaptionBlocks, LeaveOtherResourcesAsTheyAre) {
    // One resource of 16 bytes: signature, id 0x03ED, an empty name in two bytes, a four-byte
    // length of 3, three bytes of data and one that pads them to an even size.
    Bytes resources{'8', 'B', 'I', 'M', 3, 0xED, 0, 0, 0, 0, 0, 3, 1, 2, 3, 0};
    const IptcDataset caption = MakeCaptionDataset("cat");
    const Bytes added = ReplaceIptcResource(resources, caption);
    // 12 bytes of resource header and 8 of dataset, 5 of them its header and 3 "cat".
    ASSERT_EQ(added.size(), resources.size() + 12 + 8);
    EXPECT_TRUE(std::equal(resources.begin(), resources.end(), added.begin()));
    EXPECT_EQ(added[resources.size() + 4] << 8 | added[resources.size() + 5], 1028);
    EXPECT_EQ(Describe({added.end() - 8, added.end()}), "2:120 ");

    const Bytes again = ReplaceIptcResource(added, MakeCaptionDataset("dog"));
    // The text starts at 16 + 12 + 5 = 33: the first resource, the header of the second, the
    // header of the dataset. A second block put behind the first would leave "cat" here.
    EXPECT_EQ(std::string(again.begin() + 33, again.begin() + 36), "dog");
}

TEST(CaptionBlocks, SurviveDamage) {
    // The fixed seed gives the same damage on each run, so a failure can be repeated.
    std::mt19937 random(3);
    const Bytes sound = ReplaceIptcResource({}, MakeCaptionDataset("A longer caption"));
    for (int i = 0; i < 5000; ++i) {
        Bytes damaged = sound;
        for (int n = 0; n < 4; ++n) damaged[random() % damaged.size()] = uint8_t(random());
        // The new size runs from 0 to the full size, so empty input is among the cases.
        damaged.resize(random() % (damaged.size() + 1));
        EXPECT_FALSE(ReplaceIptcResource(damaged, MakeCaptionDataset("x")).empty());
        EXPECT_FALSE(InsertIptcDataset(damaged, MakeCaptionDataset("x")).empty());
    }
}

}  // namespace
}  // namespace qm::test
