// A dust particle, a fibre or a scratch is a short dip or bump in the brightness along a line
// across it: two strong edges of opposite sign that lie close together. `EdgePairs` finds them on
// one line while its steps come in; the searches for dust and for scratches share it.
#pragma once

#include <cstdint>
#include <cstdlib>

namespace qm {

struct EdgePairRules {
    int32_t threshold = 0;     // steps beyond it, up or down, belong to an edge
    int32_t maximumWidth = 0;  // of a defect, in positions along the line
    bool findsBright = true;
    bool findsDark = true;
};

// Steps beyond the threshold that follow each other make one edge; it lies where the step is
// largest. An edge waits for one of opposite sign, also across flat stretches, until the next of
// its own sign comes.
class EdgePairs {
 public:
    // `step` leads from `position` to the next one; only those beyond the threshold are given, in
    // ascending order. `mark(first, last)` is called for the positions of each defect.
    template <class Mark>
    void Add(const EdgePairRules& rules, int32_t position, int32_t step, const Mark& mark) {
        const bool continues =
            m_extreme != 0 && position == m_lastPosition + 1 && (step > 0) == (m_extreme > 0);
        if (!continues) {
            FinishEdge(rules, mark);
            m_extreme = 0;
        }
        if (std::abs(step) > std::abs(m_extreme)) {
            m_extreme = step;
            m_extremePosition = position;
        }
        m_lastPosition = position;
    }
    // After the last step of the line.
    template <class Mark>
    void FinishEdge(const EdgePairRules& rules, const Mark& mark) {
        if (m_extreme == 0) return;
        const bool isRise = m_extreme > 0;
        if (rules.findsBright) Take(isRise, m_rise, rules, mark);
        if (rules.findsDark) Take(!isRise, m_fall, rules, mark);
    }

 private:
    static constexpr int32_t kNone = INT32_MIN / 2;

    template <class Mark>
    void Take(bool isFirst, int32_t& first, const EdgePairRules& rules, const Mark& mark) {
        if (isFirst) {
            first = m_extremePosition;
            return;
        }
        if (m_extremePosition - first <= rules.maximumWidth) mark(first + 1, m_extremePosition);
        first = kNone;
    }

    int32_t m_lastPosition = kNone;
    int32_t m_extreme = 0;  // the largest step of the edge that is coming in; 0: none
    int32_t m_extremePosition = 0;
    int32_t m_rise = kNone;  // where the first edge of a bright defect lies
    int32_t m_fall = kNone;  // of a dark one
};

// Calls `take(i, step)` for each step from `from[i]` to `to[i]` beyond the threshold. These are
// few, so blocks without any are passed over at once.
template <class Take>
void ForLargeSteps(const int32_t* from, const int32_t* to, int32_t count, int32_t threshold,
                   const Take& take) {
    constexpr int32_t kBlock = 32;
    const auto isLarge = [&](int32_t i) { return std::abs(to[i] - from[i]) > threshold; };
    int32_t start = 0;
    for (; start + kBlock <= count; start += kBlock) {
        int32_t large = 0;
        for (int32_t i = 0; i < kBlock; ++i) large |= isLarge(start + i);
        if (large == 0) continue;
        for (int32_t i = start; i < start + kBlock; ++i) {
            if (isLarge(i)) take(i, to[i] - from[i]);
        }
    }
    for (; start < count; ++start) {
        if (isLarge(start)) take(start, to[start] - from[start]);
    }
}

}  // namespace qm
