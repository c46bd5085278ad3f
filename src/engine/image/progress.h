// Progress of long operations as nested levels, and the wish to stop them. Any operation opens a
// level, steps it and closes it; the `ProgressSink` that the windows install shows it and reads the
// Cancel button.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace qm {

struct ProgressLevel {
    bool cancellable = false;
    int messageId = 0;  // 0: none; kLiteralText: `text`
    int detailId = 0;   // a text shown before the message, joined by ": "
    bool compact = false;
    std::string text;
};
constexpr int kLiteralText = -2;

class ProgressSink {
 public:
    virtual ~ProgressSink() = default;
    // A level was opened or closed, or the text of the current one changed. `level` is null after
    // the last level was closed; `owner` is the window to stand over, 0 for the main window.
    virtual void ShowLevel(const ProgressLevel* level, const std::string& text,
                           uintptr_t owner) = 0;
    // `counter` is "#2/5" or empty.
    virtual void ShowFraction(double fraction, const std::string& counter) = 0;
    // Lets the person's waiting input reach the Cancel button; answers true when they want to stop.
    virtual bool PollCancel() = 0;
    // A short wait with a text only; an empty text ends it.
    virtual void ShowStatus(const std::string& text) = 0;
    // The picture of the image in work grew: 32 bits a pixel (blue, green, red, unused), top row
    // first. A null picture clears it.
    virtual void ShowImage(const uint32_t* pixels, int width, int height) = 0;
};

// Answers the sink that was installed before; null installs none.
ProgressSink* InstallProgressSink(ProgressSink* sink);
bool HasProgressSink();
// Hands the picture of the image in work to the sink; null clears it.
void ShowProgressImage(const uint32_t* pixels, int width, int height);

void BeginProgress(bool cancellable, int messageId, int detailId = 0, uintptr_t owner = 0,
                   bool compact = false);
// Shows `done` of `total` when it changed by more than 1000 / `rate` per mille, or always with
// `force`. Answers true when the person wants to stop.
bool StepProgress(int64_t done, int64_t total, int itemIndex = 0, int itemCount = 0, int rate = 100,
                  bool force = false);
// The same for operations that know how much of them is done, 0 .. 1.
bool StepProgressTo(double fraction);
void EndProgress();

// A level that lives as long as this. Long operations open theirs so, since a level that an
// exception leaves open keeps its window, and what comes later counts as stopped.
class ProgressScope {
 public:
    explicit ProgressScope(int messageId, int detailId = 0, bool cancellable = true,
                           uintptr_t owner = 0) {
        BeginProgress(cancellable, messageId, detailId, owner);
    }
    ~ProgressScope() { EndProgress(); }
    ProgressScope(const ProgressScope&) = delete;
    ProgressScope& operator=(const ProgressScope&) = delete;
};

// While it lives, nobody sees the progress of what runs, and nobody can stop it: for quick work on
// small pictures with operations that report theirs.
class QuietProgress {
 public:
    QuietProgress();
    ~QuietProgress();
    QuietProgress(const QuietProgress&) = delete;
    QuietProgress& operator=(const QuietProgress&) = delete;

 private:
    ProgressSink* m_sink;
    bool m_wasAborted;
};

// How functions tell their caller how far they are. Answers false when they should stop.
using ProgressReport = std::function<bool(int64_t done, int64_t total)>;

// Other texts for the current level; nothing happens while no level is open.
void SetProgressMessage(int messageId);
void SetProgressText(const std::string& text);
void SetProgressDetail(int detailId);

// A short wait that has a text but no fraction.
void BeginStatusMessage(int messageId);
void EndStatusMessage();
class StatusScope {
 public:
    explicit StatusScope(int messageId) { BeginStatusMessage(messageId); }
    ~StatusScope() { EndStatusMessage(); }
    StatusScope(const StatusScope&) = delete;
    StatusScope& operator=(const StatusScope&) = delete;
};

bool IsProgressAborted();
void SetProgressAborted(bool aborted);

}  // namespace qm
