#include "windows/tone/midkep_dialog.h"

#include <algorithm>
#include <cmath>

#include "dialogs/midkep.h"
#include "engine/base/math/table_math.h"
#include "engine/frames/frame_list.h"
#include "engine/source/session_job.h"
#include "engine/tone/gradation_tables.h"
#include "engine/tone/tone_range.h"
#include "windows/tone/channel_table_tool.h"

namespace qm {
using namespace dialogs::midkep;
namespace {

class MidKepDialog : public ChannelTableTool {
 public:
    explicit MidKepDialog(HWND owner) : ChannelTableTool(owner, kDialog, DialogPlace::kMidKep) {}

 private:
    // Two rows for each point that the pipette has picked.
    struct PointItems {
        int sourceLabel;
        Row source;
        int destinationLabel;
        Row destination;
    };
    static constexpr PointItems kPoints[] = {
        {.sourceLabel = kSourceLabel1,
         .source = {kRedSource1, kGreenSource1, kBlueSource1, kGreySource1},
         .destinationLabel = kDestinationLabel1,
         .destination = {kRedDestination1, kGreenDestination1, kBlueDestination1,
                         kGreyDestination1}},
        {.sourceLabel = kSourceLabel2,
         .source = {kRedSource2, kGreenSource2, kBlueSource2, kGreySource2},
         .destinationLabel = kDestinationLabel2,
         .destination = {kRedDestination2, kGreenDestination2, kBlueDestination2,
                         kGreyDestination2}},
        {.sourceLabel = kSourceLabel3,
         .source = {kRedSource3, kGreenSource3, kBlueSource3, kGreySource3},
         .destinationLabel = kDestinationLabel3,
         .destination = {kRedDestination3, kGreenDestination3, kBlueDestination3,
                         kGreyDestination3}},
        {.sourceLabel = kSourceLabel4,
         .source = {kRedSource4, kGreenSource4, kBlueSource4, kGreySource4},
         .destinationLabel = kDestinationLabel4,
         .destination = {kRedDestination4, kGreenDestination4, kBlueDestination4,
                         kGreyDestination4}}};

    void InitTool() override {
        SetChannelItems({.scheme = kColorModel});
        std::vector<NumberField> fields;
        for (size_t column = 0; column < kColumns.size(); ++column) {
            for (size_t point = 0; point < std::size(kPoints); ++point) {
                fields.push_back(SourceField(kPoints[point].source[column], column, point));
                fields.push_back(
                    DestinationField(kPoints[point].destination[column], column, point));
            }
        }
        SetFields(std::move(fields));
        HideUnusedPoints();
    }

    // The first point stays.
    void HideUnusedPoints() {
        LayoutTable places = CollectControls();
        for (size_t point = std::size(kPoints) - 1; point > 0; --point) {
            if (IsUsed(point)) continue;
            HideRow(places, kPoints[point].destinationLabel, kPoints[point].destination);
            HideRow(places, kPoints[point].sourceLabel, kPoints[point].source);
        }
        FitToPlaces(places);
    }
    static bool IsUsed(size_t point) {
        return HasPlace(point) &&
               std::ranges::any_of(CurrentFrame().toneBlocks,
                                   [point](const ToneChannelBlock& block) {
                                       return block.greyBalance[point] != GreyBalancePair{};
                                   });
    }
    static void HideRow(LayoutTable& places, int label, const Row& fields) {
        for (const int field : fields) places.MarkHidden(field);
        places.HideRow({label});
    }

    static int LevelOfTyped(double value) {
        return static_cast<int>(ShowsRgbChannels() ? value : (100 - value) * 2.55);
    }
    // Frames keep no values for points without a place on the picture.
    static bool HasPlace(size_t point) {
        return CurrentFrame().measuringPoints[point] != DoublePoint{};
    }

    static NumberField SourceField(int edit, size_t column, size_t point) {
        return {.edit = edit,
                .largest = 255,
                .value = [=] { return LevelOrInk(ToneOf(column).greyBalance[point].source); },
                .setValue =
                    [=](double value) {
                        ToneOf(column).greyBalance[point].source =
                            static_cast<int16_t>(LevelOfTyped(value));
                    },
                .limits = ShownLevelRange,
                .hasNumber = [=] { return HasPlace(point); }};
    }
    // Stored is the level that the gradation turns into the one that is shown.
    static NumberField DestinationField(int edit, size_t column, size_t point) {
        // Without the grey balance, so that it stays the same while that is edited.
        const std::vector<uint8_t> table = BuildChannelGradationTable(
            CurrentFrame(), kColumns[column], MakeSessionToneContext(CurrentFrame()));
        return {.edit = edit,
                .largest = 255,
                .value =
                    [=] {
                        const int stored = ToneOf(column).greyBalance[point].destination;
                        return LevelOrInk(table[size_t(std::clamp(stored, 0, 255))]);
                    },
                .setValue =
                    [=](double value) {
                        ToneOf(column).greyBalance[point].destination = static_cast<int16_t>(
                            std::lround(InverseLookup(table, LevelOfTyped(value))));
                    },
                .limits = ShownLevelRange,
                .hasNumber = [=] { return HasPlace(point); }};
    }

    void ShowValues() override {
        ShowChannels();
        ShowColumnNames({kRedName, kGreenName, kBlueName, kGreyName});
    }
    bool OnToolCommand(int control, int) override { return HandleChannelCommand(control); }
};

}  // namespace

void RunMidKepDialog(HWND owner) { MidKepDialog(owner).RunTool(); }

}  // namespace qm
