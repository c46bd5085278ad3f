/*
 * Keeps one global stack of open progress levels and a second one of status messages, and passes
 * what is on top to the installed sink. Steps go to the sink only when the fraction has moved far
 * enough, and that is also when cancelling is polled. A wish to stop is kept in a flag that
 * outlasts the inner levels and is returned by each step. Only this flag is atomic; the stacks and
 * the sink pointer have no lock, so calls that use them must not run at the same time.
 */
#include "engine/image/progress.h"

#include <atomic>
#include <cstdlib>
#include <utility>
#include <vector>

#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr size_t kMaxLevels = 10;

struct Progress {
    ProgressSink* sink = nullptr;
    std::vector<ProgressLevel> levels;
    // Levels beyond the limit show nothing, but their ends must not close one of the ten.
    int surplusLevels = 0;
    std::vector<int> statusMessages;
    int surplusStatusMessages = 0;
    int lastPermille = -1;
    std::atomic<bool> aborted = false;
};
Progress gProgress;

std::string TextOf(const ProgressLevel& level) {
    std::string text = level.messageId == kLiteralText ? level.text
                       : level.messageId == 0          ? std::string()
                                                       : LoadString(level.messageId);
    const std::string detail = level.detailId > 0 ? LoadString(level.detailId) : std::string();
    return detail.empty() ? text : detail + ": " + text;
}

// The sink gets a pointer into the vector, which is valid only until the levels change, so it must
// not keep it.
void ShowCurrentLevel(uintptr_t owner) {
    if (!gProgress.sink) return;
    const ProgressLevel* level = gProgress.levels.empty() ? nullptr : &gProgress.levels.back();
    gProgress.sink->ShowLevel(level, level ? TextOf(*level) : std::string(), owner);
}

void ShowCurrentStatus() {
    if (!gProgress.sink) return;
    const auto& messages = gProgress.statusMessages;
    gProgress.sink->ShowStatus(messages.empty() ? std::string() : LoadString(messages.back()));
}

}  // namespace

// The sink isn't owned: the caller must keep it alive until another one, or null, is installed. A
// new sink isn't told about a level that is already open.
ProgressSink* InstallProgressSink(ProgressSink* sink) {
    return std::exchange(gProgress.sink, sink);
}

bool HasProgressSink() { return gProgress.sink != nullptr; }

void ShowProgressImage(const uint32_t* pixels, int width, int height) {
    if (gProgress.sink) gProgress.sink->ShowImage(pixels, width, height);
}

void BeginProgress(bool cancellable, int messageId, int detailId, uintptr_t owner, bool compact) {
    gProgress.lastPermille = -1;
    if (gProgress.levels.size() == kMaxLevels) {
        ++gProgress.surplusLevels;
        return;
    }
    // Only an outermost level clears the flag. A nested one must not, or the outer operation would
    // miss that it was cancelled.
    if (gProgress.levels.empty()) gProgress.aborted = false;
    gProgress.levels.push_back({cancellable, messageId, detailId, compact, {}});
    ShowCurrentLevel(owner);
    StepProgress(0, 100);
}

bool StepProgress(int64_t done, int64_t total, int itemIndex, int itemCount, int rate, bool force) {
    const double fraction =
        total == 0 ? 0.0 : static_cast<double>(done) / static_cast<double>(total);
    const int permille = static_cast<int>(fraction * 1000);
    // With a rate of 100 the change must exceed 10 per mille: after 250, 260 is skipped and 261 is
    // shown. Skipped steps don't poll and return the stored flag. `rate` must not be 0 unless
    // `force` is set.
    if (!force && std::abs(permille - gProgress.lastPermille) <= 1000 / rate) {
        return gProgress.aborted;
    }
    gProgress.lastPermille = permille;
    if (gProgress.levels.empty() || !gProgress.sink) return gProgress.aborted;
    std::string counter;
    // Item 2 of 5 gives "#2/5", and item 3 of an unknown count gives "#3". A single item of one
    // needs no counter.
    if (itemIndex != 0 && !(itemIndex == 1 && itemCount == 1)) {
        counter = "#" + std::to_string(itemIndex);
        if (itemCount != 0) counter += "/" + std::to_string(itemCount);
    }
    gProgress.sink->ShowFraction(fraction, counter);
    // The innermost level decides: while it isn't cancellable, nobody is asked, even if an outer
    // level is.
    if (gProgress.levels.back().cancellable && gProgress.sink->PollCancel())
        gProgress.aborted = true;
    return gProgress.aborted;
}

// A fraction of 0.25 becomes 2500 of 10000 steps, which is finer than the per mille compared in
// `StepProgress`.
bool StepProgressTo(double fraction) {
    constexpr int64_t kSteps = 10000;
    return StepProgress(static_cast<int64_t>(fraction * kSteps), kSteps);
}

void EndProgress() {
    // Surplus levels lie inside the ten stored ones, so they are the first to end. The abort flag
    // survives even the last level, so callers can still ask for it afterwards.
    if (gProgress.surplusLevels > 0) {
        --gProgress.surplusLevels;
        return;
    }
    if (gProgress.levels.empty()) return;
    gProgress.levels.pop_back();
    ShowCurrentLevel(0);
}

// Levels opened meanwhile still go on the stack, but without a sink nothing is shown or polled.
// Clearing the flag lets the quiet work run even after an earlier cancel.
QuietProgress::QuietProgress()
    : m_sink(InstallProgressSink(nullptr)), m_wasAborted(IsProgressAborted()) {
    SetProgressAborted(false);
}

QuietProgress::~QuietProgress() {
    // Puts back the saved flag, whatever the quiet work did to it. Objects of this type must end
    // in reverse order of creation, or the wrong sink returns.
    SetProgressAborted(m_wasAborted);
    InstallProgressSink(m_sink);
}

bool IsProgressAborted() { return gProgress.aborted; }

void SetProgressAborted(bool aborted) { gProgress.aborted = aborted; }

void SetProgressMessage(int messageId) {
    if (gProgress.levels.empty()) return;
    gProgress.levels.back().messageId = messageId;
    ShowCurrentLevel(0);
}

void SetProgressText(const std::string& text) {
    if (gProgress.levels.empty()) return;
    // The id has to change as well, since `TextOf` reads `text` only for this value.
    gProgress.levels.back().messageId = kLiteralText;
    gProgress.levels.back().text = text;
    ShowCurrentLevel(0);
}

void SetProgressDetail(int detailId) {
    if (gProgress.levels.empty()) return;
    gProgress.levels.back().detailId = detailId;
    ShowCurrentLevel(0);
}

void BeginStatusMessage(int messageId) {
    if (gProgress.statusMessages.size() == kMaxLevels) {
        ++gProgress.surplusStatusMessages;
        return;
    }
    gProgress.statusMessages.push_back(messageId);
    ShowCurrentStatus();
}

void EndStatusMessage() {
    if (gProgress.surplusStatusMessages > 0) {
        --gProgress.surplusStatusMessages;
        return;
    }
    if (gProgress.statusMessages.empty()) return;
    // The message below the closed one appears again; if there is none, the sink gets an empty
    // text.
    gProgress.statusMessages.pop_back();
    ShowCurrentStatus();
}

}  // namespace qm
