// The program as people start it: with its windows, or with `--deliver` without any. In both it
// plays the host's part. `--receive` shows what a host gets: each frame becomes a TIFF file.

#include <malloc.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <span>
#include <sstream>
#include <string>
#include <string_view>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/product_version.h"
#include "engine/image/progress.h"
#include "programs/quillomere/delivery_order.h"
#include "programs/quillomere/received_image.h"
#include "programs/quillomere/window_session.h"

namespace {

using namespace qm;

constexpr char kHelp[] =
    "quillomere [PICTURE]                  opens the program, or a picture in the open one\n"
    "quillomere --receive FOLDER [PICTURE] the same; processed frames become TIFF files there\n"
    "quillomere --hot-folder               processes pictures that arrive in watched folders\n"
    "quillomere --light-table              opens the light table alone\n"
    "quillomere --service                  first offers help with a program in trouble\n"
    "quillomere --deliver OUT.tif PICTURE  makes a finished picture without windows\n"
    "    --settings FILE                   with the settings of a stored frame\n"
    "    --preferences FILE                with a document of preferences\n"
    "quillomere --help                     shows this text\n"
    "quillomere --version                  tells the version\n";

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
    bool watchesFolders = false;
    bool onlyLightTable = false;
    bool offersSupport = false;
};

// Answers what is wrong with it; empty when it can be followed.
std::string ReadCommandLine(std::span<char* const> arguments, CommandLine& line) {
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string argument = arguments[i];
        std::string* const value = argument == "--deliver"       ? &line.output
                                   : argument == "--receive"     ? &line.receiveFolder
                                   : argument == "--settings"    ? &line.order.settingsFile
                                   : argument == "--preferences" ? &line.order.preferencesFile
                                                                 : nullptr;
        if (value) {
            // An empty one comes from a script whose variable isn't set.
            if (++i == arguments.size() || !*arguments[i]) return argument + " needs a name";
            *value = arguments[i];
        } else if (argument == "--hot-folder") {
            line.watchesFolders = true;
        } else if (argument == "--light-table") {
            line.onlyLightTable = true;
        } else if (argument == "--service") {
            line.offersSupport = true;
        } else if (argument.starts_with("-")) {
            return argument + ": no such option";
        } else if (!line.order.picture.empty()) {
            return argument + ": one picture at a time";
        } else {
            line.order.picture = argument;
        }
    }
    if (line.watchesFolders && arguments.size() > 1) return "--hot-folder stands alone";
    if (line.onlyLightTable && arguments.size() > 1) return "--light-table stands alone";
    if (line.output.empty()) {
        const bool isOrdered =
            !line.order.settingsFile.empty() || !line.order.preferencesFile.empty();
        return isOrdered ? "--settings and --preferences go with --deliver" : "";
    }
    if (line.order.picture.empty()) return "--deliver needs a picture";
    if (!line.receiveFolder.empty()) return "--deliver and --receive exclude each other";
    const std::string ending = SplitPath(line.output).extension;
    const bool isTiff =
        HasFileExtension(line.output, "tif") || HasFileExtension(line.output, "tiff");
    return ending.empty() || isTiff ? "" : line.output + ": only TIFF files (.tif) are written";
}

// Texts about the picture's file begin with its name.
std::string TextAboutPicture(const std::string& picture, const std::string& text) {
    const std::string name = ExtractPathFileName(picture);
    return picture + ": " + (text.starts_with(name + "\n") ? text.substr(name.size()) : text);
}

// The rows of a picture come and go by the megabyte. A run that makes one picture ends soon, so
// until then it keeps their memory, in place of asking the system for each anew.
void KeepFreedMemory() {
#ifdef M_MMAP_THRESHOLD
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 128 << 20);
#endif
}

// Answers why it failed; empty when the file is complete.
std::string Deliver(const CommandLine& line) {
    KeepFreedMemory();
    if (std::string problem = PrepareDelivery(line.order); !problem.empty()) return problem;
    LastAlert alerts;
    InstallAlertSink(&alerts);
    ReceivedImage image(EnsureTempFolder().value_or(""));
    if (!image.Start())
        return TextAboutPicture(line.order.picture,
                                alerts.Text().empty() ? "can't be delivered" : alerts.Text());

    const std::string problem = WriteReceivedImage(image, line.output, line.order.picture);
    if (problem.empty()) return {};
    // What the module tells is about the picture.
    if (!alerts.Text().empty()) return TextAboutPicture(line.order.picture, alerts.Text());
    return line.output + ": " +
           problem.substr(0, problem.rfind('\n'));  // the path stands behind it
}

// Texts of dialogs have several lines and empty ones. Some begin with a title, which has no stop.
std::string JoinLines(const std::string& text) {
    constexpr std::array<std::string_view, 8> kStops{".", ":", "!", "?", "。", "：", "！", "？"};
    std::string joined;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        line.erase(line.find_last_not_of(' ') + 1);
        if (line.empty()) continue;
        const auto endsWith = [&](std::string_view stop) { return joined.ends_with(stop); };
        if (!joined.empty()) joined += std::ranges::any_of(kStops, endsWith) ? " " : ". ";
        joined += line;
    }
    return joined;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    const std::span given(arguments + 1, static_cast<size_t>(std::max(argumentCount - 1, 0)));
    for (const std::string_view argument : given) {
        if (argument == "--help" || argument == "-h") return std::fputs(kHelp, stdout) < 0;
        if (argument == "--version") return std::puts(GetVersionString().c_str()) < 0;
    }
    CommandLine line;
    if (const std::string mistake = ReadCommandLine(given, line); !mistake.empty()) {
        std::fprintf(stderr, "quillomere: %s. See quillomere --help.\n", mistake.c_str());
        return 2;
    }
    if (line.output.empty()) {
        const std::string problem =
            RunWindowSession({line.order.picture, line.receiveFolder, line.watchesFolders,
                              line.onlyLightTable, line.offersSupport});
        if (!problem.empty()) std::fprintf(stderr, "quillomere: %s\n", JoinLines(problem).c_str());
        return problem.empty() ? 0 : 1;
    }
    SignalSink progress;
    InstallProgressSink(&progress);
    for (const int number : {SIGINT, SIGTERM, SIGHUP}) {
        std::signal(number, [](int) { gStop = true; });
    }
    std::signal(SIGXFSZ, SIG_IGN);  // the write fails instead

    std::string problem;
    try {
        problem = Deliver(line);
    } catch (const std::exception& error) {
        problem = TextOfException(error);
    }
    InstallProgressSink(nullptr);
    InstallAlertSink(nullptr);
    if (problem.empty()) return 0;
    std::fprintf(stderr, "quillomere: %s\n", JoinLines(problem).c_str());
    return 1;
}
