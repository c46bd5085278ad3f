/*
 * Asks the web library for one service at a time and turns its answer into an alert or a bool.
 * BuildWebServicesRequest fills a fixed-size record, and Ask loads the library, calls its one
 * function with the record and unloads it again. AskAndReport adds the alerts for updates, offers
 * and additional functions. The welcome page and the reference file go to Ask directly, so their
 * failures show only in the returned bool.
 */
#include "engine/support/web_services.h"

#include <dlfcn.h>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/product_version.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/device_file_names.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

using Dispatch = int32_t(WebServicesRequest*);

// What the library answers.
constexpr int32_t kDone = 0, kInvalidDevice = 2, kGenericError = 4, kClosesProgram = 10,
                  kStopped = 15;

// Texts
constexpr int kWebError = 163, kUnknownError = 165, kInvalidDeviceText = 167, kGenericText = 169,
              kNoLibrary = 170, kWrongLibrary = 171;

std::string gLibrary;  // empty: the one beside the program

// Only that one: a name without its folder would be searched for elsewhere.
std::string LibraryPath() {
    return gLibrary.empty() ? GetModuleFolder() + "libWebServices.so" : gLibrary;
}

// The application's store is named after the edition, in brackets.
std::string GetEditionWord() {
    // "Name (Word)" gives "Word". Without brackets rfind answers npos, adding 1 wraps to 0, and
    // the whole name is returned.
    const std::string name = GetAppPrefFileName();
    const size_t begin = name.rfind('(') + 1;
    return name.substr(begin, name.find(')', begin) - begin);
}

WebServicesRequest BuildWebServicesRequest(WebService service) {
    WebServicesRequest request;
    request.service = service;
    StoreText(request.edition, GetEditionWord());
    StoreText(request.version, GetFileVersionText());
    if (gSourceList.Current()) StoreText(request.device, GetCurrentDeviceName());
    StoreText(request.product, "Quillomere DC-KWT (32 Bit)");
    return request;
}

// A shortened path would lead elsewhere.
bool StorePath(std::span<char> field, const std::string& path) {
    // The field also holds the closing zero byte: 256 chars take a path of 255, and one of 256 is
    // refused.
    if (path.size() >= field.size()) return false;
    StoreText(field, path);
    return true;
}

struct Answer {
    int problem = 0;  // the text that says why the library couldn't be asked; 0: it was
    int32_t result = kDone;
    bool closesProgram = false;
};

Answer Ask(WebServicesRequest& request) {
    void* const library = dlopen(LibraryPath().c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) return {.problem = kNoLibrary};
    Answer answer;
    if (void* const function = dlsym(library, "WebServices_Dispatch")) {
        try {
            answer.result = reinterpret_cast<Dispatch*>(function)(&request);
        } catch (...) {
            // An exception from the library ends here and is reported like its own generic error.
            answer.result = kGenericError;
        }
    } else {
        answer.problem = kWrongLibrary;
    }
    // The library stays loaded for one call only, so a path from SetWebServicesLibrary counts from
    // the next request on.
    dlclose(library);
    // The service is read after the call because the library may have changed it: the code for
    // closing counts only where the record now says kUpdate, whatever was asked for.
    answer.closesProgram =
        request.service == WebService::kUpdate && answer.result == kClosesProgram;
    if (answer.closesProgram) TheSessionView().CloseMainWindow();
    return answer;
}

void ShowWebServiceError(int32_t result) {
    switch (result) {
        case kDone:
        case kClosesProgram:
        case kStopped:
            return;
        case kInvalidDevice:
            ShowAlert(kWebError, kInvalidDeviceText);
            return;
        case kGenericError:
            ShowAlert(kWebError, kGenericText);
            return;
        default:
            ShowAlertWithText(kWebError, LoadString(kUnknownError) + std::to_string(result));
    }
}

// Taken by value, since the library writes into the record it is given.
bool AskAndReport(WebServicesRequest request) {
    const Answer answer = Ask(request);
    if (answer.problem != 0) {
        ShowAlert(kWebError, answer.problem);
    } else {
        ShowWebServiceError(answer.result);
    }
    return answer.closesProgram;
}

}  // namespace

// Looks only for the file; whether it can be loaded and has the function shows when Ask tries.
bool HasWebServices() { return GetFileStatus(LibraryPath()).has_value(); }

void SetWebServicesLibrary(const std::string& path) { gLibrary = path; }

bool RunWebUpdate() {
    WebServicesRequest request = BuildWebServicesRequest(WebService::kUpdate);
    StorePath(request.folder, GetModuleFolder());
    const bool closesForUpdate = AskAndReport(request);
    // Offers are asked for even if the update already closes the program, so both answers are kept
    // before they are joined.
    const bool closesForOffer = AskAndReport(BuildWebServicesRequest(WebService::kUpgradeOffers));
    return closesForUpdate || closesForOffer;
}

bool RequestAdditionalFunctions() {
    return AskAndReport(BuildWebServicesRequest(WebService::kAdditionalFunctions));
}

bool RequestWelcomePage(bool isFirstTime) {
    WebServicesRequest request = BuildWebServicesRequest(WebService::kWelcomePage);
    request.welcome = isFirstTime;
    // Where the library couldn't be asked, the result is still kDone and `welcome` is unchanged.
    // The answer is then `isFirstTime` itself: a page never shown is offered again, one already
    // shown is not. An error result always means again.
    return Ask(request).result != kDone || (request.welcome & 0xFF) != 0;
}

bool RequestReferenceFile(const std::string& fileName, const std::string& folder) {
    WebServicesRequest request = BuildWebServicesRequest(WebService::kReferenceFile);
    if (!IsPlainFileName(fileName) || !StorePath(request.fileName, fileName) ||
        !StorePath(request.folder, folder))
        return false;
    const Answer answer = Ask(request);
    // `problem` must be looked at too, because `result` is kDone when the library was never asked.
    // The file itself is the last proof.
    return answer.problem == 0 && answer.result == kDone &&
           GetFileStatus(folder + fileName).has_value();
}

}  // namespace qm
