#include "engine/session/zoom_list.h"

namespace qm {

std::vector<int> ListZoomSteps(const ZoomRange& range, std::span<const int> steps) {
    std::vector<int> listed;
    bool isCurrentListed = range.current <= range.fullView;
    for (const int step : steps) {
        if (step <= range.fullView || step > range.largest) continue;
        if (!isCurrentListed && range.current < step) listed.push_back(range.current);
        isCurrentListed |= range.current <= step;
        listed.push_back(step);
    }
    if (!isCurrentListed) listed.push_back(range.current);
    return listed;
}

}  // namespace qm
