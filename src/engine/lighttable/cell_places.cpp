#include "engine/lighttable/cell_places.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <unordered_map>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

// --- Corners that are taken -----------------------------------------------------------------

class TakenCorners {
 public:
    explicit TakenCorners(std::span<const RECT> cells) {
        for (const RECT& cell : cells) Add({cell.left, cell.top});
    }
    void Add(POINT corner) { ++m_counts[KeyOf(corner)]; }
    void Remove(POINT corner) { --m_counts[KeyOf(corner)]; }
    bool Contains(POINT corner) const {
        const auto found = m_counts.find(KeyOf(corner));
        return found != m_counts.end() && found->second > 0;
    }

 private:
    static uint64_t KeyOf(POINT corner) {
        return static_cast<uint64_t>(static_cast<uint32_t>(corner.x)) << 32 |
               static_cast<uint32_t>(corner.y);
    }
    std::unordered_map<uint64_t, int> m_counts;
};

struct Candidate {
    POINT corner;
    int distance = INT_MAX;  // none yet
    bool Exists() const { return distance != INT_MAX; }
};

// The nearest free place of one row.
Candidate SearchRow(const TakenCorners& taken, const CellGrid& grid, int row, POINT from) {
    Candidate best;
    for (int column = 0; column < grid.Columns(); ++column) {
        const POINT corner{grid.gap + column * grid.Pitch().cx, grid.gap + row * grid.Pitch().cy};
        if (taken.Contains(corner)) continue;
        const int distance =
            static_cast<int>(std::hypot(double(corner.x) - from.x, double(corner.y) - from.y));
        if (distance < best.distance) best = {corner, distance};
    }
    return best;
}

POINT FindNearestFreeCell(const TakenCorners& taken, const CellGrid& grid, POINT from) {
    const int row = std::max(from.y - grid.gap, 0) / grid.Pitch().cy;
    Candidate above, below;
    for (int up = row; up >= 0 && !above.Exists(); --up) above = SearchRow(taken, grid, up, from);
    // A free place above makes all but the next row below too far away.
    int down = row + 1;
    do {
        below = SearchRow(taken, grid, down++, from);
    } while (!below.Exists() && !above.Exists());
    return above.distance <= below.distance ? above.corner : below.corner;
}

// --- Directions -----------------------------------------------------------------------------

// As if the way led to the right: other directions are mirrored and exchanged with it.
RECT TurnToRight(const RECT& cell, Direction direction) {
    switch (direction) {
        case Direction::kLeft:
            return {-cell.right, cell.top, -cell.left, cell.bottom};
        case Direction::kUp:
            return {-cell.bottom, cell.left, -cell.top, cell.right};
        case Direction::kDown:
            return {cell.top, cell.left, cell.bottom, cell.right};
        case Direction::kRight:
            break;
    }
    return cell;
}

std::vector<RECT> TurnToRight(std::span<const RECT> cells, Direction direction) {
    std::vector<RECT> turned;
    turned.reserve(cells.size());
    for (const RECT& cell : cells) {
        turned.push_back(IsRectEmpty(cell) ? RECT() : TurnToRight(cell, direction));
    }
    return turned;
}

// The next one to the right among those at the height of `from`.
int FindInRow(const std::vector<RECT>& cells, const RECT& from) {
    int best = -1;
    for (size_t i = 0; i < cells.size(); ++i) {
        const RECT& cell = cells[i];
        const auto isBeside = [&](int y) { return y >= from.top && y <= from.bottom; };
        if (IsRectEmpty(cell) || cell.right <= from.right) continue;
        if (!isBeside(cell.top) && !isBeside(cell.bottom)) continue;
        if (best < 0 || cell.right < cells[best].right) {
            best = static_cast<int>(i);
        }
    }
    return best;
}

}  // namespace

// --- Rows -----------------------------------------------------------------------------------

int CellGrid::Columns() const { return std::max((width - gap) / Pitch().cx, 1); }

POINT CellGrid::PlaceOf(size_t n) const {
    const int column = static_cast<int>(n % static_cast<size_t>(Columns()));
    const int row = static_cast<int>(n / static_cast<size_t>(Columns()));
    return {gap + column * Pitch().cx, gap + row * Pitch().cy};
}

CellGrid MakeCellGrid(const CellLook& look, int viewWidth) {
    constexpr int kGap = 10;
    const int side = look.Pixels(ThumbnailSizeOfClass(look.sizeClass));
    const RECT cell = CellFromPicture({0, 0, side, side}, look);
    return {{GetRectWidth(cell), GetRectHeight(cell)}, look.Pixels(kGap), viewWidth};
}

// --- Free places ----------------------------------------------------------------------------

POINT FindFreePosition(std::span<const RECT> cells, const CellGrid& grid) {
    const RECT* last = nullptr;
    for (const RECT& cell : cells) {
        if (IsRectEmpty(cell)) continue;
        if (!last || cell.bottom > last->bottom ||
            (cell.bottom == last->bottom && cell.right > last->right)) {
            last = &cell;
        }
    }
    if (!last) return {grid.gap, grid.gap};
    std::vector<RECT> beside;  // what may stand in the way, from left to right
    for (const RECT& cell : cells) {
        if (!IsRectEmpty(cell) && cell.right > last->right && cell.bottom >= last->top) {
            beside.push_back(cell);
        }
    }
    std::ranges::sort(beside, {}, &RECT::left);
    int x = last->right + grid.gap;
    for (const RECT& cell : beside) {
        if (cell.left <= x + grid.cell.cx && cell.right >= x) x = cell.right + grid.gap;
    }
    if (x + grid.cell.cx > grid.width - grid.gap) return {grid.gap, last->bottom + grid.gap};
    return {x, last->top};
}

POINT MoveApart(std::span<const RECT> cells, POINT corner, int distance) {
    const auto isNear = [&](const RECT& cell) {
        return !IsRectEmpty(cell) && std::abs(cell.left - corner.x) < distance &&
               std::abs(cell.top - corner.y) < distance;
    };
    for (auto near = std::ranges::find_if(cells, isNear); near != cells.end();
         near = std::ranges::find_if(cells, isNear)) {
        corner = {near->left + distance, near->top + distance};
    }
    return corner;
}

std::vector<POINT> SnapToGrid(std::span<const RECT> cells, const CellGrid& grid) {
    TakenCorners taken(cells);
    std::vector<POINT> corners;
    corners.reserve(cells.size());
    for (const RECT& cell : cells) {
        const POINT old{cell.left, cell.top};
        taken.Remove(old);
        corners.push_back(IsRectEmpty(cell) ? old : FindNearestFreeCell(taken, grid, old));
        taken.Add(corners.back());
    }
    return corners;
}

std::vector<size_t> ReadingOrder(std::span<const RECT> cells) {
    std::vector<size_t> order(cells.size());
    std::iota(order.begin(), order.end(), size_t{0});
    std::ranges::stable_sort(order, {}, [&](size_t n) { return cells[n].top; });
    for (auto row = order.begin(); row != order.end();) {
        // What begins above the middle of its highest cell stands in the same row.
        const int middle = (cells[*row].top + cells[*row].bottom) / 2;
        const auto end =
            std::find_if(row + 1, order.end(), [&](size_t n) { return cells[n].top >= middle; });
        std::stable_sort(row, end,
                         [&](size_t a, size_t b) { return cells[a].left < cells[b].left; });
        row = end;
    }
    return order;
}

// --- Arrow keys -----------------------------------------------------------------------------

int FindEdgePicture(std::span<const RECT> cells, Direction direction) {
    const std::vector<RECT> turned = TurnToRight(cells, direction);
    int best = -1;
    for (size_t i = 0; i < turned.size(); ++i) {
        if (IsRectEmpty(turned[i])) continue;
        if (best < 0 || turned[i].right > turned[best].right) {
            best = static_cast<int>(i);
        }
    }
    return best;
}

int FindNextCell(std::span<const RECT> cells, const RECT& from, Direction direction) {
    const std::vector<RECT> turned = TurnToRight(cells, direction);
    const RECT start = TurnToRight(from, direction);
    if (const int next = FindInRow(turned, start); next >= 0) return next;

    int top = INT_MAX, bottom = INT_MIN;
    for (const RECT& cell : turned) {
        if (IsRectEmpty(cell)) continue;
        top = std::min(top, cell.top);
        bottom = std::max(bottom, cell.bottom);
    }
    const int step = std::max(GetRectHeight(start), 1);
    int above = -1, below = -1;
    for (RECT row = start; above < 0 && row.top > top;) {
        row.top -= step;
        row.bottom -= step;
        above = FindInRow(turned, row);
    }
    for (RECT row = start; below < 0 && row.bottom < bottom;) {
        row.top += step;
        row.bottom += step;
        below = FindInRow(turned, row);
    }
    if (above < 0 || below < 0) return std::max(above, below);
    const int up = std::abs(turned[above].bottom - start.top);
    const int down = std::abs(turned[below].top - start.bottom);
    return up < down ? above : below;
}

}  // namespace qm
