// Putting pictures onto pages of a layout: into the places of templates, or where there is room, on
// a new page when there is none. Also what becomes of frames that are dropped onto a place or onto
// another page.
#pragma once

#include <functional>
#include <optional>

#include "engine/layout/frames_on_page.h"
#include "engine/layout/text_places.h"

namespace qm {

// What a person wants when a page is full.
enum class SpaceAnswer { kNewPage = 1, kCancel = 2, kOverlap = 3 };

struct PlacingRules {
    LayoutPaper paper;
    SizeDefaults size;
    SlotFitting slotFitting;
    SIZE minimumBorder = {5, 5};  // mm between frames
    MeasureText measure;
    std::function<SpaceAnswer()> askForSpace = {};
    // Inserts a page, with its template, behind the current one and goes there.
    std::function<void()> addPage = {};
};

// Places any number of frames on the current page and asks at most once.
class PicturePlacer {
 public:
    PicturePlacer(PageLayout& layout, PlacingRules rules)
        : m_layout(layout), m_rules(std::move(rules)) {}

    struct Options {
        bool usesSlots = true;   // places of templates come first
        uint32_t slot = 0;       // this one before all others
        bool mayTurn = false;    // by a quarter, where it has no room as it stands
        bool isDropped = false;  // the caller moves it to where it was dropped: any place will do
    };
    // Its number, or 0 when the person has cancelled; nothing more is placed then.
    uint32_t PlacePicture(const PlacedPicture& picture, const Options& options);
    // An empty place for a picture, in millimetres.
    uint32_t PlaceSlot(double width, double height, const TextStyle& style);
    bool IsCancelled() const { return m_answer == SpaceAnswer::kCancel; }

 private:
    uint32_t PlaceFrame(LayoutFrame frame, const Options& options);
    bool FillSlot(LayoutFrame& frame, const Options& options, uint32_t& placed);
    bool FindFreePlace(LayoutFrame& frame, bool mayTurn) const;

    PageLayout& m_layout;
    PlacingRules m_rules;
    std::optional<SpaceAnswer> m_answer;
};

// The picture that was there takes the place that this one leaves, or goes from the page.
void MoveIntoSlot(PageLayout& layout, uint32_t picture, uint32_t slot, const SlotFitting& fitting);
// A place takes its picture along; a picture leaves its place.
void MoveFrameToPage(PageLayout& layout, uint32_t frame, int page);

}  // namespace qm
