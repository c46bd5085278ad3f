// What a host and this program exchange while an image is acquired: one record, filled by both
// sides, whose layout is that of a C structure. Hosts fill in the callbacks and who they are; the
// module describes the image and hands over its bands.
#pragma once

#include <cstdint>
#include <type_traits>

namespace qm {

// The step that the host asks for: Prepare, Start, Continue again and again, Finish. While the
// record then asks for another acquisition it goes on with Start, without Prepare. Finalize is
// last.
enum HostStep : int16_t {
    kAboutStep = 0,
    kStartStep = 1,
    kContinueStep = 2,
    kFinishStep = 3,
    kPrepareStep = 4,
    kFinalizeStep = 5,
};

enum HostResult : int16_t {
    kHostDone = 0,
    kHostStopped = 1,  // cancelled, refused, or failed after a message
    kHostUnknownStep = -30000,
};

enum HostImageMode : int32_t {
    kHostBitmap = 0,
    kHostGrey = 1,
    kHostRgb = 3,
    kHostCmyk = 4,
    kHostLab = 9,
    kHostGrey16 = 10,
    kHostRgb48 = 11,
    kHostLab48 = 12,
    kHostCmyk64 = 13,
};

enum HostColorSpace : int16_t {
    kHostSpaceRgb = 0,
    kHostSpaceCmyk = 2,
    kHostSpaceLab = 3,
    kHostSpaceHsl = 5
};

// A question about colours. Components have 0 to 255 a channel; in CMYK 255 is no ink.
struct HostColorRequest {
    int32_t size = sizeof(HostColorRequest);
    int16_t converts = 0;  // 0: let the person choose a colour
    int16_t sourceSpace = kHostSpaceRgb;
    int16_t resultSpace = kHostSpaceRgb;
    uint8_t knowsGamut = 0;  // answer: whether the next field says something
    uint8_t isInGamut = 0;
    int16_t components[4] = {};
};

// Pixels from `left` and `top` up to, but without, `right` and `bottom`.
struct HostRect {
    int32_t top = 0;
    int32_t left = 0;
    int32_t bottom = 0;
    int32_t right = 0;
};

struct AcquireRecord {
    // Written by the host before the first step.
    int32_t size = sizeof(AcquireRecord);
    uint32_t hostSignature = 0;   // four characters in reading order
    uint32_t serviceRequest = 0;  // likewise; asks for the service dialog
    uint8_t canFinalize = 0;
    uint8_t canUseProfiles = 0;
    uint8_t reserved14[2] = {};
    void* hostData = nullptr;    // for the host's own use
    void* hostWindow = nullptr;  // not used: the program's windows stand by themselves
    // Takes the band that `data` and `band` describe. Another answer than 0 stops the image. With
    // it one Continue delivers all bands; without it each delivers one.
    int16_t (*advanceState)(AcquireRecord* record) = nullptr;
    // Answers 0 when it carried out the request.
    int16_t (*colorServices)(AcquireRecord* record, HostColorRequest* request) = nullptr;
    int32_t maximumData = 0;  // bytes that the host is ready to buffer
    // More images follow.
    uint8_t acquireAgain = 0;
    uint8_t wantsFinalize = 0;
    uint8_t reserved62[2] = {};

    // The image, described when Start succeeds.
    int32_t imageMode = kHostRgb;
    int32_t rows = 0;
    int32_t columns = 0;
    int32_t depth = 0;  // bits a sample: 1, 8 or 16
    int32_t planes = 0;
    int32_t horizontalResolution = 0;  // dots per inch, 16.16
    int32_t verticalResolution = 0;
    uint8_t documentName[256] = {};  // its length, then the characters; empty: none

    // The band of the last Continue; it stays valid until the next step. Without `data` the image
    // is complete. Samples of 16 bits use their whole range, in CMYK the highest value is no ink,
    // and in bitmaps a set bit is black.
    const void* data = nullptr;
    HostRect band;
    int32_t firstPlane = 0;
    int32_t lastPlane = 0;
    // Bytes from one sample to the next, from one row to the next, from one plane to the next.
    int64_t columnBytes = 0;
    int64_t rowBytes = 0;
    int64_t planeBytes = 0;

    // The image's colour profile, for hosts that can use it; valid until the next Start.
    const void* profile = nullptr;
    int64_t profileSize = 0;
};
static_assert(std::is_standard_layout_v<AcquireRecord> &&
              std::is_trivially_copyable_v<AcquireRecord>);

// What the host keeps for the module between steps. The state itself stays in the module; this only
// says which one it belongs to.
struct HostDataBlock {
    uint8_t mark[8];
    uint64_t cookie;  // of the loaded module
    uint8_t reserved16[76968];
};
static_assert(sizeof(HostDataBlock) == 76984);

}  // namespace qm
