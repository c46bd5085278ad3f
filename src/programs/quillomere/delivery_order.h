// Prepares the delivery of one picture without a window: stores in a private folder that hold a
// batch of one frame, which the module's next Start finds and delivers.
#pragma once

#include <string>

namespace qm {

struct DeliveryOrder {
    std::string picture;
    // A frame's settings as its stored record has them. Empty: the whole picture at 100 %, with its
    // own colours and depth, upright as its orientation tag says.
    std::string settingsFile;
    // A document of general preferences. Empty: the defaults, and a picture without a profile keeps
    // its numbers and gets none.
    std::string preferencesFile;
};

// From here on this process keeps nothing in the person's folders, and reads nothing from them.
// Answers what is wrong with the order; empty: Start can be called.
std::string PrepareDelivery(const DeliveryOrder& order);

}  // namespace qm
