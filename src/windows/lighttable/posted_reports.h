// Workers report on their own threads; this brings what they say to the thread of the window.
#pragma once

#include <memory>
#include <type_traits>
#include <utility>

#include "windows/kit/dialogs/window_tasks.h"

namespace qm {

// A function for a worker, which calls this member of `owner` a moment later.
template <class Owner, class... Values>
auto Posting(std::shared_ptr<WindowTasks> tasks, Owner* owner, void (Owner::*member)(Values...)) {
    return [tasks = std::move(tasks), owner, member](std::decay_t<Values>... values) {
        tasks->Post([owner, member, values...] { (owner->*member)(values...); });
    };
}

}  // namespace qm
