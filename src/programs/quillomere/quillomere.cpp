// The program as people start it: with its windows, or with `--deliver` without any. In both it
// plays the host's part. `--receive` shows what a host gets: each frame becomes a TIFF file.

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>

#include "engine/base/alerts.h"
#include "engine/base/temp_files.h"
#include "engine/image/progress.h"
#include "programs/quillomere/delivery_order.h"
#include "programs/quillomere/received_image.h"
#include "programs/quillomere/window_session.h"

namespace {

using namespace qm;

constexpr char kUsage[] =
    "usage: quillomere [--receive FOLDER] [PICTURE], or "
    "quillomere --deliver OUT.tif [--settings FILE] [--preferences FILE] PICTURE";

std::atomic<bool> gStop = false;

// Keeps what the module tells the person, so that it becomes the one line of a failure.
class LastAlert : public AlertSink {
 public:
    int Show(const AlertRequest& request) override {
        m_text = request.text;
        return 0;
    }
    const std::string& Text() const { return m_text; }

 private:
    std::string m_text;
};

// Ctrl-C ends the image as a Cancel button would, so that nothing half-done stays.
class SignalSink : public ProgressSink {
 public:
    void ShowLevel(const ProgressLevel*, const std::string&, uintptr_t) override {}
    void ShowFraction(double, const std::string&) override {}
    bool PollCancel() override { return gStop; }
    void ShowStatus(const std::string&) override {}
    void ShowImage(const uint32_t*, int, int) override {}
};

struct CommandLine {
    DeliveryOrder order;
    std::string output;  // of --deliver
    std::string receiveFolder;
};

bool ReadCommandLine(int argumentCount, char** arguments, CommandLine& line) {
    for (int i = 1; i < argumentCount; ++i) {
        const std::string_view argument = arguments[i];
        std::string* const value = argument == "--deliver"       ? &line.output
                                   : argument == "--receive"     ? &line.receiveFolder
                                   : argument == "--settings"    ? &line.order.settingsFile
                                   : argument == "--preferences" ? &line.order.preferencesFile
                                                                 : nullptr;
        if (value) {
            // An empty one comes from a script whose variable isn't set.
            if (++i == argumentCount || !*arguments[i]) return false;
            *value = arguments[i];
        } else if (argument.starts_with("--") || !line.order.picture.empty()) {
            return false;
        } else {
            line.order.picture = argument;
        }
    }
    if (!line.output.empty()) return !line.order.picture.empty() && line.receiveFolder.empty();
    return line.order.settingsFile.empty() && line.order.preferencesFile.empty();
}

// Answers why it failed; empty when the file is complete.
std::string Deliver(const CommandLine& line) {
    if (std::string problem = PrepareDelivery(line.order); !problem.empty()) return problem;
    LastAlert alerts;
    InstallAlertSink(&alerts);
    const auto reason = [&](const std::string& other) {
        return line.order.picture + ": " + (alerts.Text().empty() ? other : alerts.Text());
    };
    ReceivedImage image(SessionTempFolder().value_or(""));
    if (!image.Start()) return reason("can't be delivered");

    const std::string problem = WriteReceivedImage(image, line.output, line.order.picture);
    return problem.empty() ? problem : reason(problem);
}

// Texts of dialogs have several lines and empty ones.
std::string JoinLines(const std::string& text) {
    std::string line;
    for (const char c : text) {
        const bool isGap = c == '\n' || c == ' ';
        if (!isGap || (!line.empty() && line.back() != ' ')) line += isGap ? ' ' : c;
    }
    return line;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    CommandLine line;
    if (!ReadCommandLine(argumentCount, arguments, line)) {
        std::fprintf(stderr, "%s\n", kUsage);
        return 2;
    }
    if (line.output.empty()) {
        const std::string problem = RunWindowSession({line.order.picture, line.receiveFolder});
        if (!problem.empty()) std::fprintf(stderr, "quillomere: %s\n", problem.c_str());
        return problem.empty() ? 0 : 1;
    }
    // The log of failures also writes there, for hosts that have a console.
    if (!std::freopen("/dev/null", "w", stdout)) return 1;
    SignalSink progress;
    InstallProgressSink(&progress);
    for (const int number : {SIGINT, SIGTERM, SIGHUP}) {
        std::signal(number, [](int) { gStop = true; });
    }
    std::signal(SIGXFSZ, SIG_IGN);  // the write fails instead

    const std::string problem = Deliver(line);
    InstallProgressSink(nullptr);
    InstallAlertSink(nullptr);
    if (problem.empty()) return 0;
    std::fprintf(stderr, "quillomere: %s\n", JoinLines(problem).c_str());
    return 1;
}
