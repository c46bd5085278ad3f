/*
 * Steers a web-services library for tests through environment variables: one names the file for
 * its requests, the others hold its answer and a reference file. The constructor names the library
 * and sets a neutral answer; the destructor takes all of that back, so the settings last as long
 * as the object.
 */
#include "support/web_services.h"

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "platform/base/files.h"

namespace qm::test {

WebServices::WebServices() {
    SetWebServicesLibrary(QM_WEB_SERVICES);
    setenv("QM_WEB_REQUESTS", (m_folder.Path() / "requests").c_str(), 1);
    SetAnswer({});
}

WebServices::~WebServices() {
    SetWebServicesLibrary("");
    unsetenv("QM_WEB_REQUESTS");
    unsetenv("QM_WEB_ANSWER");
    unsetenv("QM_WEB_FILE");
}

void WebServices::SetAnswer(const Answer& answer) {
    // Result, welcome and service go out in this order with spaces between them; a default Answer
    // gives "0 0 0".
    const std::string text = std::to_string(answer.result) + ' ' + std::to_string(answer.welcome) +
                             ' ' + std::to_string(static_cast<int>(answer.service));
    setenv("QM_WEB_ANSWER", text.c_str(), 1);
}

void WebServices::SetReferenceFile(const std::string& path) {
    setenv("QM_WEB_FILE", path.c_str(), 1);
}

std::vector<WebServicesRequest> WebServices::Requests() {
    const std::filesystem::path list = m_folder.Path() / "requests";
    const auto bytes = ReadWholeFile(list);
    // With the list gone, the next call starts from nothing. RequestedServices() comes through
    // here, so it uses up the requests too.
    std::filesystem::remove(list);
    // The division drops an incomplete record at the end, and a list that couldn't be read gives
    // no requests.
    std::vector<WebServicesRequest> requests(bytes ? bytes->size() / sizeof(WebServicesRequest)
                                                   : 0);
    if (!requests.empty()) {
        std::memcpy(requests.data(), bytes->data(), requests.size() * sizeof requests.front());
    }
    return requests;
}

std::vector<WebService> WebServices::RequestedServices() {
    std::vector<WebService> services;
    for (const WebServicesRequest& request : Requests()) services.push_back(request.service);
    return services;
}

}  // namespace qm::test
