// What the module and the companion library say to each other. The library, which shows the window
// of Basic mode, is bound by the names of its functions, so that another one can take its place.
// Such a one may also bring a dialog for hot folders and an assistant that profiles printers.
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
    kCompanionQuitText = 7,        // of the button that ends the program or stops its work
    kCompanionState = 8,           // with a new `CompanionInitBlock`
    kCompanionReadingBegins = 10,  // of a preview: nothing but "stop" is heard
    kCompanionReadingEnds = 11,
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
    kPlacePanelRequest = 13,  // the picture settings go beside the window
    kFineResolution = 14,
    // Of the printer's assistant
    kMeasureChartRequest = 15,  // with a chart
    kReadChartRequest = 16,
    kCalibrateRequest = 17,
    kGuideRequest = 18,
    kCalibrationQuestion = 19,
    kPositiveOriginal = 100,
    kNegativeOriginal = 102,
    kFirstFilter = 200,
    kLastFilter = 9999,
};
// A printed grid of colours.
struct CompanionChart {
    uint8_t columns;
    uint8_t rows;
    uint16_t patches;
};
struct CompanionCommand {
    int32_t code = 0;
    int32_t reserved = 0;
    union {
        double value = 0;
        CompanionChart chart;
    };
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

// What the printer's assistant begins with.
struct CompanionHeader {
    int32_t callback = 0;  // zero
    int32_t reserved4 = 8;
    std::array<char, 256> title = {};
};
static_assert(sizeof(CompanionHeader) == 264);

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

// The printer's assistant; only a library with all five functions has one. It has the person print
// a chart and scan it, asks for the measured colours, and makes the printer's profile.
using CreatePrinterWizard = intptr_t(const CompanionHeader*, CompanionCallback, intptr_t owner);
using AnswerCalibrationStatus = void(uint8_t isCalibrated);
using SignalWizardStep = void(int);  // 0
// L, a and b of each patch; all zero when the chart couldn't be measured.
using SendChartColors = void(const float* colors, int32_t patches);

// The dialog of the hot folders. It shows the list and the work; the module does the work.
constexpr size_t kHotFolderPlaces = 100;

struct HotFolderSet {
    int32_t id = 0;
    std::array<char, 256> name = {};
    std::array<char, 256> description = {};
};
static_assert(sizeof(HotFolderSet) == 516);

struct HotFolderJpeg {
    uint16_t version = 0;
    uint16_t quality = 0;
    uint8_t isBaseline = 0;
    uint8_t isOptimized = 0;
    uint8_t isProgressive = 0;
    uint8_t reserved = 0;
};
struct HotFolderJpeg2000 {
    uint16_t version = 0;
    uint8_t isLossless = 0;
    int32_t base = 0;
    uint16_t quality = 0;
    int32_t ratio = 0;
    int32_t fileSize = 0;
};
struct HotFolderEntry {
    std::array<char, 256> name = {};
    uint8_t isActive = 0;
    std::array<char, 260> inputFolder = {};
    std::array<char, 260> outputFolder = {};
    std::array<char, 260> archiveFolder = {};
    std::array<char, 260> errorFolder = {};
    int32_t settingId = 0;
    uint8_t adjusts = 0;
    uint8_t crops = 0;
    int16_t sizeMode = 0;
    int16_t outputFormat = 0;
    HotFolderJpeg jpeg;
    HotFolderJpeg2000 jpeg2000;
    uint8_t keepsFormat = 0;
    int32_t optionId = 0;
    std::array<uint8_t, 2> reserved = {};
};
static_assert(offsetof(HotFolderEntry, settingId) == 1300);
static_assert(offsetof(HotFolderEntry, jpeg) == 1310);
static_assert(offsetof(HotFolderEntry, jpeg2000) == 1320);
static_assert(offsetof(HotFolderEntry, optionId) == 1344);
static_assert(sizeof(HotFolderEntry) == 1352);

struct HotFolderHandover {
    int32_t callback = 0;  // zero
    int32_t reserved4 = 8;
    std::array<char, 256> title = {};
    // Each list begins with an empty one, for "none", and ends with the last that has a name.
    std::array<HotFolderSet, kHotFolderPlaces> settings = {};
    std::array<HotFolderSet, kHotFolderPlaces> options = {};
    int32_t count = 0;
    std::array<HotFolderEntry, kHotFolderPlaces> entries = {};
    int32_t mostEntries = kHotFolderPlaces;
};
static_assert(offsetof(HotFolderHandover, options) == 51864);
static_assert(offsetof(HotFolderHandover, entries) == 103468);
static_assert(sizeof(HotFolderHandover) == 238672);

// To the dialog, as `CompanionMessage`.
enum HotFolderMessageCode : int32_t {
    kHotFolderClose = 0,
    kHotFolderState = 2,  // "processing" or "waiting"
    kHotFolderFile = 3,   // " " for none
    kHotFolderStep = 4,
    kHotFolderProgress = 5,     // a double, 0 ... 1, in place of the text
    kHotFolderJpegOptions = 6,  // a `HotFolderJpeg` in its place
};

// From the dialog. What follows the code depends on it.
enum HotFolderRequestCode : int32_t {
    kHotFolderCloseRequest = 0,
    kHotFolderGuideRequest = 1,
    kHotFolderStartRequest = 2,
    kHotFolderStopRequest = 3,
    kHotFolderListRequest = 4,         // a `HotFolderList`
    kHotFolderJpegOptionsRequest = 5,  // a `HotFolderOptions`: the person wants to change them
};
struct HotFolderRequest {
    int32_t code = 0;
    int32_t reserved = 0;
};
struct HotFolderList : HotFolderRequest {
    int16_t count = 0;
    std::array<HotFolderEntry, kHotFolderPlaces> entries = {};
};
static_assert(sizeof(HotFolderList) == 8 + 135204);
struct HotFolderOptions : HotFolderRequest {
    int32_t kind = 1;  // JPEG
    HotFolderJpeg jpeg;
    std::array<uint8_t, 20> reserved20 = {};
};
static_assert(sizeof(HotFolderOptions) == 8 + 32);
// Like `CompanionCallback`.
using HotFolderCallback = void (*)(const HotFolderRequest* request);

struct HotFolderImage {
    int32_t width = 0;
    int32_t height = 0;
    // The pixels follow, four bytes each: blue, green, red and one that isn't used.
};

// Makes the dialog, shows it and answers it (0: it didn't).
using CreateHotFolderDialog = intptr_t(const HotFolderHandover*, HotFolderCallback);
using SignalHotFolderDialog = void(const CompanionMessage*);
using SignalHotFolderImage = void(const HotFolderImage*);  // null clears the picture

}  // namespace qm
