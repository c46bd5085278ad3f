/*
 * Checks that a SessionAside puts the registered globals aside for its lifetime and brings them
 * back, even if they were changed meanwhile or if putting them aside fails halfway. The globals
 * are registered by SessionValue objects in the order of their definition, with the one that can
 * fail in the middle.
 */
#include "engine/base/session_value.h"

#include <gtest/gtest.h>

#include <new>
#include <string>
#include <utility>

namespace qm {
namespace {

bool gIsMemoryFull = false;

// Stands for one that needs much memory.
struct LargeValue {
    std::string text;

    LargeValue() = default;
    explicit LargeValue(std::string first) : text(std::move(first)) {}
    LargeValue(LargeValue&&) = default;
    LargeValue& operator=(LargeValue&&) = default;
    // The declared move operations leave the type without a copy constructor, so this is the one
    // way to copy it. It throws before it touches the text.
    LargeValue& operator=(const LargeValue& other) {
        if (gIsMemoryFull) throw std::bad_alloc();
        text = other.text;
        return *this;
    }
};

std::string gBefore = "before";
const SessionValue kBeforeValue(gBefore, WhileLent::kNew);
LargeValue gLarge("large");
const SessionValue kLargeValue(gLarge);
std::string gAfter = "after";
const SessionValue kAfterValue(gAfter, WhileLent::kNew);

TEST(SessionAside, BringsAllBackWhateverWasDoneMeanwhile) {
    {
        const SessionAside person;
        EXPECT_TRUE(IsSessionLent());
        // A value registered without kNew keeps its content while lent; the other two start empty.
        EXPECT_EQ(gLarge.text, "large");
        EXPECT_EQ(gBefore + gAfter, "");
        EXPECT_EQ(person.Own(gBefore), "before");
        gLarge.text = gAfter = "another picture";
    }
    EXPECT_FALSE(IsSessionLent());
    EXPECT_EQ(gBefore + " " + gLarge.text + " " + gAfter, "before large after");
}

TEST(SessionAside, LosesNothingWhenThereIsNoMemory) {
    gIsMemoryFull = true;
    EXPECT_THROW(SessionAside(), std::bad_alloc);
    // Has to be reset here, as the flag is shared by all tests of the program.
    gIsMemoryFull = false;
    EXPECT_FALSE(IsSessionLent());
    EXPECT_EQ(gBefore + " " + gLarge.text + " " + gAfter, "before large after");
}

}  // namespace
}  // namespace qm
