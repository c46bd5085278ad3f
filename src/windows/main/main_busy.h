// What the main window is busy with. While it isn't idle, commands are refused (`RunCommand`).
#pragma once

namespace qm {

enum class MainBusy {
    kIdle,
    kReadingPreview,
    kStoppingPreview,  // the person doesn't want to wait for it
    kOutput,           // files are written or pages printed
};
MainBusy MainBusyState();

// Sets the state for as long as it lives.
class BusyTime {
 public:
    explicit BusyTime(MainBusy state);
    ~BusyTime();
    BusyTime(const BusyTime&) = delete;
    BusyTime& operator=(const BusyTime&) = delete;

 private:
    MainBusy m_previous;
};

// Of what runs at this moment; makes `kReadingPreview` end early.
void StopReadingPreview();
// For `PreviewWatch` during `kReadingPreview`: lets a person stop it with Cancel on the palette,
// Escape, Ctrl and the point, or by closing a window. What else they do waits, in order.
bool PollPreviewInterrupt();

}  // namespace qm
