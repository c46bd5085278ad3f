// While it lives, the program has a web-services library, which does what the test says.
#pragma once

#include <vector>

#include "engine/support/web_services.h"
#include "support/temp_folder.h"

namespace qm::test {

class WebServices {
 public:
    WebServices();
    ~WebServices();
    WebServices(const WebServices&) = delete;
    WebServices& operator=(const WebServices&) = delete;

    struct Answer {
        int result = 0;
        int welcome = 0;          // not 0: the welcome page is to be offered again
        WebService service = {};  // what the library makes of the request; {}: nothing
    };
    void SetAnswer(const Answer& answer);
    // What it has for all who want a reference file.
    void SetReferenceFile(const std::string& path);
    // Since the last call.
    std::vector<WebServicesRequest> Requests();
    std::vector<WebService> RequestedServices();

 private:
    TempFolder m_folder;
};

}  // namespace qm::test
