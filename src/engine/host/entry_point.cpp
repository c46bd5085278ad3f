#include "engine/host/entry_point.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <random>
#include <string>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/host/host_session.h"
#include "engine/session/host_identity.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr uint8_t kMark[8] = {'Q', 'M', 'S', 'T', 'A', 'T', 'E', '1'};

// Tells blocks of this run from those that a host has kept from an earlier one.
uint64_t Cookie() {
    static const uint64_t cookie = [] {
        std::random_device random;
        return uint64_t{random()} << 32 | random();
    }();
    return cookie;
}

bool IsOwnBlock(const HostDataBlock& block) {
    return std::equal(std::begin(kMark), std::end(kMark), block.mark) && block.cookie == Cookie();
}

void MarkBlock(HostDataBlock*& block) {
    // Without memory the host comes back without a block, which is as good.
    if (!block) block = static_cast<HostDataBlock*>(std::calloc(1, sizeof(HostDataBlock)));
    if (!block) return;
    std::memset(static_cast<void*>(block), 0, sizeof *block);
    std::ranges::copy(kMark, block->mark);
    block->cookie = Cookie();
}

HostResult RunStep(int16_t step, AcquireRecord& record) {
    switch (step) {
        case kAboutStep:
            HandleAbout();
            return kHostDone;
        case kStartStep:
            return HandleStart(record);
        case kContinueStep:
            return HandleContinue(record);
        case kFinishStep:
            HandleFinish(record);
            return kHostDone;
        case kPrepareStep:
            HandlePrepare(record);
            return kHostDone;
        case kFinalizeStep:
            HandleFinalize(record);
            return kHostDone;
        default:
            return kHostUnknownStep;
    }
}

void TellFailure(const std::string& problem) {
    try {
        ReportDeliveryProblem(problem);
    } catch (const std::exception&) {  // the log has it
    }
}

// Nothing may be thrown into the host, which can be written in any language.
HostResult RunStepSafely(int16_t step, AcquireRecord& record) {
    std::string problem;
    try {
        return RunStep(step, record);
    } catch (const std::exception& error) {
        GetErrorLog().WriteErrorLog("Host step " + std::to_string(step) + ": " + error.what() +
                                    " failed");
        problem = TextOfException(error);
    }
    record.data = nullptr;
    EndSession();  // first, since the message needs memory, too
    TellFailure(problem);
    return kHostStopped;
}

// Between the frames of a batch it goes on, and so it does when the window is to open again.
bool IsSessionOver(int16_t step, int16_t result, const AcquireRecord& record) {
    switch (step) {
        case kStartStep:
            return result != kHostDone && !record.acquireAgain;
        case kFinishStep:
        case kAboutStep:
            return !record.acquireAgain;
        default:
            return step == kFinalizeStep;
    }
}

}  // namespace
}  // namespace qm

void ENTRYPOINT(int16_t step, qm::AcquireRecord* record, qm::HostDataBlock** data,
                int16_t* result) {
    using namespace qm;
    // A callback of the host, or a window of ours, may lead back here.
    static bool isRunning = false;
    if (isRunning || !record || record->size < static_cast<int32_t>(sizeof *record)) {
        *result = kHostStopped;
        return;
    }
    isRunning = true;
    if (*data && !IsOwnBlock(**data)) EndSession();
    SetCurrentHostRecord(record);
    WritableHostFlags() = {};
    *result = RunStepSafely(step, *record);
    if (*result != kHostDone) record->acquireAgain = 0;
    if (TakeAcquireAgainRequest()) record->acquireAgain = 1;
    SetCurrentHostRecord(nullptr);
    if (IsSessionOver(step, *result, *record)) ForgetStoreCopies();
    MarkBlock(*data);
    isRunning = false;
}
