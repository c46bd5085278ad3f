#include "engine/lighttable/picture_item.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/image/oriented_rows.h"
#include "engine/lighttable/picture_list.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Three pixels wide, two high, all different: no turn or mirror looks like another.
std::shared_ptr<const PackedDib> MakeLetter() {
    auto dib = std::make_shared<PackedDib>(CreateDib({3, 2}, 24));
    const Rows<uint8_t> rows = GetDibRows(*dib);
    for (int32_t y = 0; y < 2; ++y) {
        for (int32_t x = 0; x < 3; ++x) {
            for (int32_t plane = 0; plane < 3; ++plane) {
                rows.At(x, y, plane) = static_cast<uint8_t>(10 * (1 + x + 3 * y) + plane);
            }
        }
    }
    return dib;
}

std::vector<int> PixelsOf(const PackedDib& dib) {
    std::vector<int> pixels{GetDibWidth(dib), GetDibHeight(dib)};
    const Rows<uint8_t> rows = GetDibRows(dib);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) pixels.push_back(rows.At(x, y, 0));
    }
    return pixels;
}

PackedDib Turn(const PackedDib& dib, Orientation orientation) {
    return OrientDib(dib, GetDibRect(dib), orientation);
}

TEST(PictureItem, TurnsAndMirrorsWhatIsShown) {
    struct Step {
        int turns;
        bool flipH, flipV;
        std::vector<Orientation> parts;  // one after the other
    };
    const Orientation clockwise{false, false, true};
    const Step steps[] = {{1, false, false, {clockwise}},
                          {2, false, false, {clockwise, clockwise}},
                          {-1, false, false, {clockwise, clockwise, clockwise}},
                          {0, true, false, {{true, false, false}}},
                          {0, false, true, {{false, true, false}}},
                          {1, true, false, {clockwise, {true, false, false}}}};
    for (int i = 0; i < 8; ++i) {
        const Orientation before{(i & 1) != 0, (i & 2) != 0, (i & 4) != 0};
        for (const Step& step : steps) {
            PictureItem item;
            item.SetThumbnail(MakeLetter(), true);
            item.SetUpright(before);
            ASSERT_EQ(item.GetOrientation(), before);
            PackedDib expected = Turn(*MakeLetter(), before);
            for (const Orientation part : step.parts) expected = Turn(expected, part);

            item.ChangeOrientation(step.turns, step.flipH, step.flipV);
            EXPECT_EQ(PixelsOf(Turn(*item.GetThumbnail(), item.GetOrientation())),
                      PixelsOf(expected))
                << i << ", " << step.turns << step.flipH << step.flipV;
            item.BakeOrientation();
            EXPECT_EQ(PixelsOf(*item.GetThumbnail()), PixelsOf(expected));
            EXPECT_TRUE(item.GetOrientation().IsIdentity());
        }
    }
}

TEST(PictureItem, WaitsForItsThumbnailUntilThereIsNoneToExpect) {
    const Orientation turned{false, false, true};
    struct Case {
        const char* name;
        LoadedThumbnail loaded;
        ThumbnailPass pass;
        bool isPending, isSelectable;
    };
    const Case cases[] = {
        {"picture", {MakeLetter(), turned, true, false}, ThumbnailPass::kFull, true, true},
        {"no bitmap yet", {nullptr, turned, true, false}, ThumbnailPass::kQuick, true, true},
        {"no bitmap at all", {nullptr, turned, true, false}, ThumbnailPass::kFull, false, true},
        {"placeholder", {MakeLetter(), {}, false, false}, ThumbnailPass::kFull, false, false},
        {"damaged", {nullptr, {}, false, true}, ThumbnailPass::kQuick, false, false},
    };
    for (const Case& c : cases) {
        PictureItem item;
        EXPECT_EQ(item.TakeThumbnail(c.loaded, c.pass, {}), c.loaded.picture != nullptr) << c.name;
        EXPECT_EQ(item.IsPending(), c.isPending) << c.name;
        EXPECT_EQ(item.IsSelectable(), c.isSelectable) << c.name;
        EXPECT_EQ(item.HasLoadError(), c.loaded.hasFailed) << c.name;
        EXPECT_EQ(item.GetOrientation(), c.loaded.upright) << c.name;
        EXPECT_FALSE(item.GetTurn()) << c.name;
        item.SetSelected(true);
        EXPECT_EQ(item.IsSelected(), c.isSelectable) << c.name;
    }
    // What the person has turned already stays as it is.
    PictureItem item;
    item.ChangeOrientation(0, true, false);
    item.TakeThumbnail(cases[0].loaded, ThumbnailPass::kFull, {});
    EXPECT_EQ(item.GetOrientation(), (Orientation{true, false, false}));
    // As the pixels lie: that is a turn, too, when the file asks for another one.
    item = {};
    item.SetWaitingTurn(WaitingTurn{});
    item.TakeThumbnail(cases[0].loaded, ThumbnailPass::kFull, {});
    EXPECT_EQ(item.GetTurn(), Orientation());
    EXPECT_EQ(item.TakeTurn(), Orientation());
    EXPECT_FALSE(item.TakeTurn());
    item.ChangeOrientation(1, false, false);
    EXPECT_FALSE(item.GetTurn());
    EXPECT_EQ(item.TakeTurn(), turned);
    // Earlier versions noted how the file stands, which nobody has asked for.
    item = {};
    item.SetWaitingTurn(WaitingTurn{turned, WaitingTurn::kNoted});
    item.TakeThumbnail(cases[0].loaded, ThumbnailPass::kFull, {});
    EXPECT_FALSE(item.TakeTurn());
}

TEST(PictureCell, HasRoomForPictureStripAndLines) {
    CellLook look;
    const RECT box{100, 100, 164, 164};
    const RECT cell = CellFromPicture(box, look);
    EXPECT_EQ(cell, (RECT{95, 84, 169, 185}));  // 74 x 101
    EXPECT_EQ(NameLineRect(cell, look), (RECT{99, 165, 165, 181}));
    look.hasCommentLine = true;
    look.scale = 2;
    const RECT larger = CellFromPicture(box, look);
    EXPECT_EQ(PictureFromCell(larger, look), box);
    EXPECT_EQ(NameLineRect(larger, look).bottom, CommentLineRect(larger, look).top);
    EXPECT_EQ(SquareCellAround({100, 116, 164, 148}, look), larger);
}

TEST(PictureList, ArrivesWholeOrNotAtAll) {
    const std::vector<ListedPicture> sent{{.path = "/" + std::string(1000, 'x'),
                                           .offset = {-10, 20},
                                           .turn = Orientation(),
                                           .item = 77},
                                          {.path = "/\xE6\x97\xA5/a&b.jpg"}};
    const std::vector<uint8_t> bytes = WritePictureList(sent);
    const auto arrived = ReadPictureList(bytes);
    ASSERT_TRUE(arrived && arrived->size() == 2);
    EXPECT_EQ((*arrived)[0].path, sent[0].path);
    EXPECT_EQ((*arrived)[0].offset, sent[0].offset);
    EXPECT_EQ((*arrived)[0].turn, sent[0].turn);
    EXPECT_EQ((*arrived)[0].item, 77);
    EXPECT_EQ((*arrived)[1].path, sent[1].path);
    EXPECT_FALSE((*arrived)[1].turn);

    for (size_t length = 0; length < bytes.size(); ++length) {
        EXPECT_FALSE(ReadPictureList(std::span(bytes).first(length))) << length;
    }
    for (size_t bit = 0; bit < 64 * 8; ++bit) {
        std::vector<uint8_t> damaged = bytes;
        damaged[bit / 8] ^= uint8_t(1 << bit % 8);
        ReadPictureList(damaged);  // must only survive it
    }
    std::vector<uint8_t> foreign = bytes;
    foreign[8] ^= 1;  // from another process
    ASSERT_TRUE(ReadPictureList(foreign));
    EXPECT_EQ(ReadPictureList(foreign)->front().item, 0);
}

}  // namespace
}  // namespace qm
