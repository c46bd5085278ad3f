// The program as people start it from a terminal. `quillomere --deliver` plays the host's part: it
// has the module make the picture and writes what it receives as a TIFF file.

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>

#include "base/alerts.h"
#include "base/temp_files.h"
#include "formats/image_writer.h"
#include "hosts/quillomere/delivery_order.h"
#include "hosts/quillomere/received_image.h"
#include "pipeline/progress.h"

namespace {

using namespace qm;

constexpr char kUsage[] =
    "usage: quillomere --deliver OUT.tif [--settings FILE] [--preferences FILE] PICTURE";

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
    std::string output;
};

bool ReadCommandLine(int argumentCount, char** arguments, CommandLine& line) {
    for (int i = 1; i < argumentCount; ++i) {
        const std::string_view argument = arguments[i];
        std::string* const value = argument == "--deliver"       ? &line.output
                                   : argument == "--settings"    ? &line.order.settingsFile
                                   : argument == "--preferences" ? &line.order.preferencesFile
                                                                 : nullptr;
        if (value) {
            if (++i == argumentCount) return false;
            *value = arguments[i];
        } else if (argument.starts_with("--") || !line.order.picture.empty()) {
            return false;
        } else {
            line.order.picture = argument;
        }
    }
    return !line.output.empty() && !line.order.picture.empty();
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

    WriteRequest request;
    request.path = line.output;
    request.sourcePath = line.order.picture;
    request.xResolution = image.Record().horizontalResolution >> 16;
    request.yResolution = image.Record().verticalResolution >> 16;
    request.profile = image.Profile();
    const WriteResult result = CreateImageWriter(WriterKind::Tiff)->Write(image, request);
    if (result.outcome == WriteResult::kWritten) return {};
    return reason(result.outcome == WriteResult::kStopped ? "stopped" : result.problem);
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
