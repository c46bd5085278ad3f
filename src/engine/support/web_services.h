// The bridge to what the program has on the web: updates, offers, a welcome page and the reference
// files of colour targets. All of it is done by a library that somebody puts beside the program,
// "libWebServices.so". Without it nothing here has an effect, and the program never goes online.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace qm {

enum class WebService : int32_t {
    kUpdate = 2,
    kUpgradeOffers = 3,
    kAdditionalFunctions = 4,
    kWelcomePage = 5,
    kReferenceFile = 6,
};

// What the library's one function, "WebServices_Dispatch", is given. Texts end with a zero byte.
struct WebServicesRequest {
    int32_t size = sizeof(WebServicesRequest);
    WebService service{};  // the library may change it
    int32_t reserved8 = 1;
    int32_t reserved12 = 63;
    int32_t reserved16[2] = {};
    char edition[32] = {};
    char reserved56[40] = {};
    char version[16] = {};
    // Of the welcome page: whether it is shown for the first time. The library answers in the
    // lowest byte whether it is to be offered again.
    uint32_t welcome = 0;
    int32_t reserved116 = 0;
    char fileName[256] = {};  // of the reference file
    char folder[256] = {};    // for it, or that of the program
    char reserved632[17] = {};
    char device[64] = {};
    char product[67] = {};
};
static_assert(sizeof(WebServicesRequest) == 780);
static_assert(offsetof(WebServicesRequest, welcome) == 112);
static_assert(offsetof(WebServicesRequest, device) == 649);

// Whether there is anything to offer.
bool HasWebServices();
// Another library takes the place of the one beside the program, for tests; empty: that one again.
void SetWebServicesLibrary(const std::string& path);

// These say what went wrong. True: the library wants the program to close, which it is about to do.
bool RunWebUpdate();  // shows offers afterwards
bool RequestAdditionalFunctions();

// Answers whether the page is to be offered again.
bool RequestWelcomePage(bool isFirstTime);
// True when the file is in the folder, whose path ends with "/".
bool RequestReferenceFile(const std::string& fileName, const std::string& folder);

}  // namespace qm
