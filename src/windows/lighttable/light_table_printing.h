// What the print menu of the light table leads to. The rooms that print and lay out pages know the
// light table, not the other way round: they install their actions here. An entry without one is
// grey.
#pragma once

#include <functional>
#include <vector>

#include "engine/lighttable/picture_list.h"

namespace qm {

struct LightTablePrinting {
    // Of the pictures of a folder, or of an album, in their order.
    std::function<void(const std::vector<ListedPicture>& pictures)> printContactSheet = {};
    // Opens the window and returns when it is closed; the light table is hidden meanwhile. What it
    // can take pictures from: `picture_sources.h`.
    std::function<void()> runPageLayout = {};
};
void SetLightTablePrinting(LightTablePrinting printing);
const LightTablePrinting& GetLightTablePrinting();

}  // namespace qm
