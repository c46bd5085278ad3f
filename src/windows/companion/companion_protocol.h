// What the module and the companion library say to each other. The library, which shows the window
// of Basic mode, is bound by the names of its functions, so that another one can take its place.
// Records are little-endian and have fixed places. Addresses don't fit into their old places, which
// hold zeros; they are arguments of their own.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qm {

inline constexpr int kCompanionVersion = 2;

// To the library.
enum CompanionMessageCode : int32_t {
    kCompanionShutdown = 0,
    kCompanionQuitText = 7,  // of the button that ends the program or stops its work
    kCompanionState = 8,     // with a new `CompanionInitBlock`
};
struct CompanionMessage {
    int32_t code = 0;
    int32_t reserved = 0;
    std::array<char, 256> text = {};
};
static_assert(sizeof(CompanionMessage) == 264);

// From the library.
enum CompanionCommandCode : int32_t {
    kProcessRequest = 0,
    kOpenRequest = 1,
    kCancelRequest = 2,  // stops the reading of a preview, else ends the program
    kStandardRequest = 3,
    kWebResolution = 4,
    kPrintResolution = 5,
    kPhotoResolution = 6,
    kInchRequest = 7,
    kCentimetreRequest = 8,
    kScaleRequest = 9,  // with a value in per cent
    kAdjustRequest = 10,
    kRaiseRequest = 11,
    kPositiveOriginal = 100,
    kNegativeOriginal = 102,
    kFirstFilter = 200,
    kLastFilter = 9999,
};
struct CompanionCommand {
    int32_t code = 0;
    int32_t reserved = 0;
    double value = 0;
};
static_assert(offsetof(CompanionCommand, value) == 8);

struct CompanionChoice {
    std::array<char, 256> name = {};
    int32_t id = 0;  // the command that chooses it
};
struct CompanionChoices {
    int32_t count = 0;
    int32_t selected = 0;  // an id
    std::array<CompanionChoice, 25> entries = {};
};

// All that the window shows.
struct CompanionInitBlock {
    int32_t callback = 0;  // zero
    int32_t left = 0;      // of the control palette, whose place the window takes
    int32_t top = 0;
    int32_t reserved12 = 8;
    std::array<char, 256> title = {};
    std::array<char, 256> openText = {};
    std::array<char, 256> processText = {};
    std::array<char, 256> quitText = {};
    CompanionChoices filters;
    CompanionChoices resolutions;
    CompanionChoices originals;
    uint8_t hasScale = 1;
    int32_t reserved20568 = 5;
    double smallestScale = 25;
    double largestScale = 400;
    double scale = 100;  // per cent
    double width = 0;    // of the frame, inches
    double height = 0;
    int16_t rotation = 0;  // quarter turns
    std::array<char, 256> inchText = {};
    std::array<char, 256> centimetreText = {};
    int32_t inchId = kInchRequest;
    int32_t centimetreId = kCentimetreRequest;
    int32_t unit = 0;  // 0: inch, 1: cm
    int32_t reserved21144 = 0;
};
static_assert(offsetof(CompanionInitBlock, title) == 16);
static_assert(offsetof(CompanionInitBlock, filters) == 1040);
static_assert(offsetof(CompanionInitBlock, resolutions) == 7548);
static_assert(offsetof(CompanionInitBlock, originals) == 14056);
static_assert(offsetof(CompanionInitBlock, hasScale) == 20564);
static_assert(offsetof(CompanionInitBlock, smallestScale) == 20576);
static_assert(offsetof(CompanionInitBlock, rotation) == 20616);
static_assert(offsetof(CompanionInitBlock, inchText) == 20618);
static_assert(offsetof(CompanionInitBlock, inchId) == 21132);
static_assert(sizeof(CompanionInitBlock) == 21152);

// May be called on any thread; the record lives as long as the call.
using CompanionCallback = void (*)(const CompanionCommand* command);

// The library's functions, all `extern "C"`. Without "createApplication" there is no Basic mode.
using GetCompanionVersion = int();
using CreateCompanionApplication = void(void*);  // returns after "quitApplication"
using QuitCompanionApplication = void();
// Makes the window, owned by another one, and answers it (`HWND::Param`; 0: it has none of ours).
using CreateCompanionService = intptr_t(const CompanionInitBlock*, CompanionCallback,
                                        intptr_t owner);
using InitCompanionService = void(int);  // shows it
// The block is null but for `kCompanionState`.
using SignalCompanionService = void(const CompanionMessage*, const CompanionInitBlock*);

}  // namespace qm
