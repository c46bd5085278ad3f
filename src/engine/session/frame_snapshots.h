// Undo of what a person does to the picture and its frames: one step back, and forward again.
// Whoever is about to change them says so with `SaveFrameSnapshot`; it becomes a step once
// something has changed, so that a mere click takes nothing away. All of it belongs to the thread
// of the windows.
#pragma once

#include <any>
#include <functional>
#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/image/orientation.h"

namespace qm {

// What a tool changes beside the frames, such as stored masks: a copy that can be compared.
class ToolState {
 public:
    ToolState() = default;
    template <class State>
    explicit ToolState(State state)
        : m_state(std::move(state)), m_isSame([](const std::any& a, const std::any& b) {
              return std::any_cast<const State&>(a) == std::any_cast<const State&>(b);
          }) {}

    // Null when it holds nothing of this kind.
    template <class State>
    const State* As() const {
        return std::any_cast<State>(&m_state);
    }
    bool operator==(const ToolState& other) const {
        return m_state.type() == other.m_state.type() &&
               (!m_isSame || m_isSame(m_state, other.m_state));
    }

 private:
    std::any m_state;
    bool (*m_isSame)(const std::any&, const std::any&) = nullptr;
};

// Before a change that may come: remembers all frames with their order, what is chosen for the
// whole picture (`picture_choices.h`), the tones that are being edited and the state of the tool
// that is open, which only the tool knows.
void SaveFrameSnapshot(std::optional<ToolState> tool = {});
// Exchanges everything with what it was before the last change, so doing it again goes forward.
// Answers the state that the tool had; nothing when there is no step.
std::optional<ToolState> SwapFrameSnapshot(std::optional<ToolState> tool = {});
// Gives up what has changed since the last `SaveFrameSnapshot`, such as by a drag.
ToolState RestoreFrameSnapshot();
// There is nothing to go back to from here, as on another picture.
void ForgetFrameSnapshots(const ToolState& tool = {});
// For what changes frames without being a step, such as selecting another one.
void ChangeWithoutUndo(const std::function<void()>& change);

// The current frame as `SwapFrameSnapshot` would bring it back.
const FrameSettings& FrameSnapshot();
// Changes all frames that can be brought back, where Undo must not take the change away.
void ChangeFrameSnapshot(const std::function<void(FrameSettings&)>& change);
// The same for a picture that somebody has turned elsewhere.
void TurnFrameSnapshots(const OrientationChoice& now);

// While a tool or the options are open, Undo knows only what has changed there. When it closes
// without having changed a frame, as after Cancel, the step from before is there again.
class ToolUndo {
 public:
    ToolUndo();
    ~ToolUndo();
    ToolUndo(const ToolUndo&) = delete;
    ToolUndo& operator=(const ToolUndo&) = delete;
};

}  // namespace qm
