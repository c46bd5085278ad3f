#include "programs/quillomere/window_session.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <system_error>
#include <thread>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/files/write_problem.h"
#include "engine/batch/save_frames.h"
#include "engine/film/film_stores.h"
#include "engine/formats/image_writer.h"
#include "engine/host/host_session.h"
#include "engine/host/open_request.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/session/host_identity.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"

namespace qm {
namespace {

// The next session begins with this picture. The person was told when it can't be opened.
bool ChoosePicture(const std::string& picture) {
    // First of all, since a second run can't have the preferences and says so.
    if (!CheckImageFile(picture)) return false;
    OpenPreferenceFile();
    BuildSourceList();
    const bool isOpen = SourceOpenImage(picture) && SaveImageSourceChoice();
    // It can be read, so its place among the recent ones can't be stored.
    constexpr int kSessionNotSaved = 60303;
    if (!isOpen) ShowError(TextWithWriteObstacle(kSessionNotSaved, gPreferenceFile.Path()));
    CloseFilmStores();
    gPreferenceFile.Close();
    return isOpen;
}

// The program that is already open comes to the front, and shows the picture if there is one.
bool IsShownElsewhere(const std::string& picture) {
    if (picture.empty()) return ShowInRunningProgram({});
    std::error_code error;
    const std::filesystem::path path = std::filesystem::absolute(picture, error);
    return !error && ShowInRunningProgram({path.lexically_normal().string()});
}

std::string FreePathFor(const ReceivedImage& image, const std::string& folder) {
    const uint8_t* const text = image.Record().documentName;
    std::string name(reinterpret_cast<const char*>(text + 1), text[0]);
    if (!IsPlainFileName(name)) name = SplitPath(gCurrentImage.path).name;
    return MakeNamesakeFileName(folder + "/" + name + ".tif", CheckPathExists);
}

// Who logs out or shuts the computer down ends the program with a signal. The first one closes all
// windows, whatever they wait for, and keeps the work. Another one ends the program at once, and so
// does work that can't be stopped.
void CloseOnSignals() {
    // From writing to a screen that is gone; the windows end the program then. Ignored, it would be
    // so in programs that we start, too.
    std::signal(SIGPIPE, [](int) {});
    static int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return;
    for (const int number : {SIGINT, SIGTERM, SIGHUP}) {
        std::signal(number, [](int) { [[maybe_unused]] const auto sent = write(ends[1], "", 1); });
    }
    std::thread([] {
        char signal;
        if (read(ends[0], &signal, 1) == 1 && TheSessionView().EndProgram()) {
            constexpr int kPatience = 10'000;  // ms; frames were stored seconds ago
            pollfd another{ends[0], POLLIN, 0};
            while (poll(&another, 1, kPatience) < 0 && errno == EINTR) continue;
        }
        _exit(1);
    }).detach();
}

}  // namespace

std::string WriteReceivedImage(ReceivedImage& image, const std::string& path,
                               const std::string& picture) {
    WriteRequest request;
    request.path = path;
    request.sourcePath = picture;
    request.xResolution = image.Record().horizontalResolution >> 16;
    request.yResolution = image.Record().verticalResolution >> 16;
    request.profile = image.Profile();
    // Whoever opens a deep picture again reads it there; 0: nobody knows.
    request.note.gamma = request.profile.empty() ? 0 : GetDeliveredGamma();
    const ImageJob* const job = GetDeliveredJob();
    if (job) request.note = MakeNote(*job, request.note.gamma);
    if (job && !TakeSourceTexts(*job, request))
        return GetImageErrorReason(kReadInterrupted) + "\n" + picture;
    const WriteResult result = CreateImageWriter(WriterKind::Tiff)->Write(image, request);
    if (result.outcome == WriteResult::kWritten) return {};
    return result.outcome == WriteResult::kStopped ? "stopped" : result.problem;
}

std::string RunWindowSession(const WindowOrder& order) {
    const bool receives = !order.receiveFolder.empty();
    // With the slash also a picture is refused, whose name stands where the folder was forgotten.
    if (receives && access((order.receiveFolder + "/").c_str(), W_OK | X_OK) != 0) {
        return order.receiveFolder + ": " + std::strerror(errno);
    }
    // The others are programs of their own.
    const bool isWholeProgram = !receives && !order.watchesFolders && !order.onlyLightTable &&
                                !(order.offersSupport && order.picture.empty());
    if (isWholeProgram && IsShownElsewhere(order.picture)) return {};
    CloseOnSignals();
    // It stays until the program ends. Loading it installs its windows.
    if (!dlopen((GetModuleFolder() + "libmodule.so").c_str(), RTLD_NOW)) return dlerror();
    // A session without one would end like one that the person has closed.
    if (!TheSessionView().HasDisplay()) return "there is no display to open windows on";
    // Until the stores are closed again. Who clicks twice in a hurry starts two runs at once, and
    // one of them has listened first.
    const auto answers = isWholeProgram ? TheSessionView().AnswerSecondStarts() : nullptr;
    if (isWholeProgram && !answers && IsShownElsewhere(order.picture)) return {};
    // Asked now, since questions about the picture may come first.
    const bool offersSupport = order.offersSupport || TheSessionView().IsSupportWanted();
    if (!order.picture.empty() && !ChoosePicture(order.picture)) {
        return order.picture + ": wasn't opened";
    }
    if (!order.picture.empty()) ShowPictureAtStart();
    const uint32_t signature = receives               ? MakeFourCharCode("QMDv")
                               : order.watchesFolders ? MakeFourCharCode("VIVo")
                               : order.onlyLightTable ? MakeFourCharCode("RKAp")
                                                      : MakeFourCharCode("QMAp");
    std::string problem;
    for (bool goesOn = true, isFirst = true; goesOn && problem.empty(); isFirst = false) {
        ReceivedImage image(EnsureTempFolder().value_or(""), signature);
        if (isFirst) image.Prepare();
        if (isFirst && offersSupport) image.AskForSupport();
        if (!image.Start()) {
            problem = GetDeliveryProblem();  // none: the person is done
            break;
        }
        if (receives) {
            problem = WriteReceivedImage(image, FreePathFor(image, order.receiveFolder),
                                         gCurrentImage.path);
            // The folder is full or gone. What else can fail was told where it happened.
            if (!problem.empty() && GetDeliveryProblem().empty() && !IsProgressAborted())
                ReportDeliveryProblem(problem);
        }
        goesOn = image.Finish();
    }
    return problem;
}

}  // namespace qm
