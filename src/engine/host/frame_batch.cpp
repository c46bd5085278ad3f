/*
 * Keeps the place of a frame batch as a single record in the session store: the record's id tells
 * the kind of original, its value the next frame. Taking a step reads that record, loads the
 * matching frame list, and moves or removes the record before the frame is handed out. So a frame
 * is answered only when the store already points past it.
 */
#include "engine/host/frame_batch.h"

#include <iterator>

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr FourCharCode kCounterType = MakeFourCharCode("FCNT");
constexpr int32_t kReflectiveId = 16000;
constexpr int32_t kTransparentId = 17000;
// The counter is the record id of the next frame.
constexpr int16_t kFirstFrameId = 16000;

int32_t CounterId(bool isTransparent) { return isTransparent ? kTransparentId : kReflectiveId; }

bool RemoveCounter() { return RemoveResourceRange(gSessionFile, kCounterType, 0, 0); }

}  // namespace

bool StoreNextBatchFrame(int number) {
    // Frame 1 is kept as 16000 and frame 3 as 16002; `TakeNextBatchFrame` subtracts the same base
    // again.
    const auto counter = static_cast<int16_t>(kFirstFrameId + number - 1);
    return AddResource(gSessionFile, kCounterType, CounterId(gOriginalKind.transparent),
                       RecordBytes(counter), "FrameCount");
}

void ForgetFrameBatch() {
    RemoveCounter();
    ClearBatchMarker(gPreferenceFile);
}

bool IsFrameBatchPending() { return CountResources(gSessionFile, kCounterType) > 0; }

std::optional<FrameBatchStep> TakeNextBatchFrame() {
    int16_t counter = 0;
    bool isTransparent = false;
    if (!ReadResourceRecord(gSessionFile, kCounterType, kReflectiveId, counter)) {
        isTransparent = true;
        if (!ReadResourceRecord(gSessionFile, kCounterType, kTransparentId, counter))
            return std::nullopt;
    }
    WritableOriginalKind().transparent = isTransparent;

    const FourCharCode type = GetFrameListType(gOriginalKind);
    const int total = CountResources(gSessionFile, type);
    const int position = counter - kFirstFrameId;
    FrameList frames;
    LoadFrameList(frames, gSessionFile, type, {}, gFrameSource);
    // Damaged frames are left out of the list, and the counter says nothing about the others then.
    if (position < 0 || position >= total || frames.size() != static_cast<size_t>(total))
        return std::nullopt;
    ResourceBatch change(gSessionFile);
    // The position counts from 0, so the frame after it has the number position + 2. With counter
    // 16001 and three frames, frame 2 is answered and frame 3 stored; after the last one no
    // counter remains.
    const bool isCounted =
        RemoveCounter() && (position + 1 == total || StoreNextBatchFrame(position + 2));
    if (!isCounted || !change.Commit()) return std::nullopt;
    return FrameBatchStep{*std::next(frames.begin(), position), position + 1, total};
}

}  // namespace qm
