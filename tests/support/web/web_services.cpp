// A web-services library that never goes online: it writes down what it is asked and answers what
// the environment says (tests/support/web_services.h).
#include "engine/support/web_services.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

extern "C" int32_t WebServices_Dispatch(qm::WebServicesRequest* request) {
    using qm::WebService;
    if (const char* const list = std::getenv("QM_WEB_REQUESTS")) {
        std::FILE* const file = std::fopen(list, "ab");
        std::fwrite(request, sizeof *request, 1, file);
        std::fclose(file);
    }
    int result = 0, welcome = 0, service = 0;
    const char* const answer = std::getenv("QM_WEB_ANSWER");
    std::sscanf(answer ? answer : "", "%d %d %d", &result, &welcome, &service);
    if (request->service == WebService::kWelcomePage) request->welcome = welcome;
    const char* const file = std::getenv("QM_WEB_FILE");
    if (request->service == WebService::kReferenceFile && result == 0 && file) {
        std::filesystem::copy_file(file, std::string(request->folder) + request->fileName);
    }
    if (service != 0) request->service = static_cast<WebService>(service);
    return result;
}
