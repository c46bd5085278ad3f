// Makes thumbnails on several threads, in the order in which they are wanted. The light table and
// the page layout say anew what they want whenever a person scrolls, so that what they look at
// comes first.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/lighttable/picture_item.h"

namespace qm {

class ThumbnailWorker {
 public:
    // Both are called on the worker's threads, also several at once. `report` gets the request back
    // with what came of it.
    using Report = std::function<void(const ThumbnailRequest& request, LoadedThumbnail thumbnail)>;
    ThumbnailWorker(ThumbnailLoader loader, Report report);
    ~ThumbnailWorker();  // as `Stop`
    ThumbnailWorker(const ThumbnailWorker&) = delete;
    ThumbnailWorker& operator=(const ThumbnailWorker&) = delete;

    // In place of what was wanted before, the most urgent first. What is being made already isn't
    // begun again.
    void Want(std::vector<ThumbnailRequest> requests);
    // Returns when no thread works any more; nothing is reported afterwards until the next `Want`.
    void Stop();
    bool IsBusy() const;

 private:
    struct State;
    std::unique_ptr<State> m_state;
};

}  // namespace qm
