// Clipboard and drag and drop. What travels is a list of formats with their bytes; formats of the
// program's own are named like "application/x-qm-scanparameters".
#pragma once

#include <functional>
#include <optional>

#include "platform/window.h"

namespace qm {

struct TransferFormat {
    std::string name;
    std::vector<uint8_t> bytes;
};
using TransferData = std::vector<TransferFormat>;

inline constexpr std::string_view kTextFormat = "text/plain";  // UTF-8
inline constexpr std::string_view kFilesFormat = "text/uri-list";
inline constexpr std::string_view kPngFormat = "image/png";

TransferFormat TextTransfer(std::string_view text);
TransferFormat FilesTransfer(const std::vector<std::string>& paths);

bool SetClipboard(const TransferData& data);
std::optional<std::vector<uint8_t>> GetClipboard(std::string_view format);
bool IsClipboardFormatAvailable(std::string_view format);

inline constexpr int DROPEFFECT_NONE = 0, DROPEFFECT_COPY = 1, DROPEFFECT_MOVE = 2,
                     DROPEFFECT_LINK = 4;

// A drop being offered. `data` makes the bytes of one format, only when it is asked for.
struct Drop {
    HWND window;
    POINT point;        // client coordinates
    unsigned keys = 0;  // MK_...
    unsigned allowed = 0;
    std::vector<std::string> formats;
    std::function<std::vector<uint8_t>(std::string_view format)> data;
    bool Has(std::string_view format) const;
    std::vector<std::string> Files() const;
};
struct DropTarget {
    std::function<unsigned(const Drop&)> over;  // answers the effect a drop here would have
    std::function<void()> leave = {};
    std::function<unsigned(const Drop&)> drop;
};
bool RegisterDragDrop(HWND window, DropTarget target);
bool RevokeDragDrop(HWND window);

// Runs the drag until the button is released; answers the effect. Timers go on meanwhile. The
// cursor holds the picture at `hotSpot`, counted from its top left corner.
unsigned DoDragDrop(HWND source, const TransferData& data, unsigned allowed,
                    HBITMAP picture = nullptr, POINT hotSpot = {});
// True when the mouse moves away from the pressed point before the button is released.
bool DragDetect(HWND window, POINT screenPoint);

// The simple way to take files: WM_DROPFILES.
struct FileDrop {
    std::vector<std::string> files;
    POINT point;
};
void DragAcceptFiles(HWND window, bool accept);

}  // namespace qm
