/*
 * Holds the session's one view, with gNoView in its place while none is installed.
 */
#include "engine/source/session_view.h"

namespace qm {
namespace {

SessionView gNoView;
SessionView* gView = &gNoView;

}  // namespace

SessionView& TheSessionView() { return *gView; }

SessionView* InstallSessionView(SessionView* view) {
    SessionView* const previous = gView;
    // Only the pointer is kept: whoever installs a view must keep it alive until another replaces
    // it.
    gView = view ? view : &gNoView;
    return previous;
}

}  // namespace qm
