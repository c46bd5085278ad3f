// Clipboard and drag and drop.
#include "platform/transfer.h"

#include <algorithm>

#include "platform/drag_picture.h"
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Never destroyed, so windows that go away at exit can still remove their entries.
std::map<HWND, DropTarget>& Targets() {
    static auto& targets = *new std::map<HWND, DropTarget>;
    return targets;
}

// What the program's own windows may do with the drag that it began last.
unsigned gOwnEffects = DROPEFFECT_NONE;

std::vector<uint8_t> ToBytes(const QByteArray& data) { return {data.begin(), data.end()}; }

QByteArray EncodePng(const QImage& image) {
    QByteArray png;
    QBuffer buffer(&png);
    image.save(&buffer, "PNG");
    return png;
}

// Data with a picture that is made when a receiver asks for it.
class OfferedData : public QMimeData {
 public:
    // Each call hands over a bitmap that retrieveData deletes, so it must return a new one or
    // null. When unset, the object behaves like plain QMimeData.
    std::function<HBITMAP()> makePicture;

    QStringList formats() const override {
        QStringList names = QMimeData::formats();
        // The PNG is announced although it doesn't exist yet; receivers choose by this list, and
        // hasFormat follows it.
        if (makePicture) names.append(ToQt(kPngFormat));
        return names;
    }
    bool hasFormat(const QString& name) const override { return formats().contains(name); }

 protected:
    // Qt calls this when a receiver wants the bytes. The picture is made anew for each request and
    // not kept, so `makePicture` must bear being called several times, or never.
    QVariant retrieveData(const QString& name, QMetaType type) const override {
        if (!makePicture || name != ToQt(kPngFormat)) return QMimeData::retrieveData(name, type);
        const Delivery delivery;
        const HBITMAP picture = makePicture();
        if (!picture) return {};
        const QByteArray png = EncodePng(*ImageOf(picture));
        DeleteObject(picture);
        return png;
    }
};

// The caller must pass the object on to the clipboard or a QDrag, which then owns it.
OfferedData* MakeMime(const TransferData& data) {
    auto* mime = new OfferedData;
    for (const TransferFormat& format : data) {
        const QByteArray bytes(reinterpret_cast<const char*>(format.bytes.data()),
                               static_cast<qsizetype>(format.bytes.size()));
        if (format.name == kTextFormat) {
            // setText lets Qt offer the text under the names that the platform expects. The bytes
            // must be UTF-8.
            mime->setText(QString::fromUtf8(bytes));
        } else {
            mime->setData(ToQt(format.name), bytes);
            // Other programs look for any of several picture formats.
            if (format.name == kPngFormat) mime->setImageData(QImage::fromData(bytes));
        }
    }
    return mime;
}

// A format that isn't there gives no bytes, so only HasFormat can tell missing from empty. A PNG
// on offer is passed on unchanged; only if there is none is another picture encoded as PNG.
std::vector<uint8_t> ReadMime(const QMimeData& mime, std::string_view format) {
    if (format == kTextFormat) return ToBytes(mime.text().toUtf8());
    if (format == kPngFormat && !mime.hasFormat(ToQt(format)) && mime.hasImage()) {
        return ToBytes(EncodePng(qvariant_cast<QImage>(mime.imageData())));
    }
    return ToBytes(mime.data(ToQt(format)));
}

// Must accept exactly what ReadMime can deliver, including a picture offered in some other format.
bool HasFormat(const QMimeData& mime, std::string_view format) {
    if (format == kTextFormat) return mime.hasText();
    return mime.hasFormat(ToQt(format)) || (format == kPngFormat && mime.hasImage());
}

// Byte by byte, since names that aren't UTF-8 wouldn't survive as texts of Qt.
std::vector<std::string> ParseFiles(const std::vector<uint8_t>& list) {
    std::vector<std::string> paths;
    const QByteArray bytes(reinterpret_cast<const char*>(list.data()),
                           static_cast<qsizetype>(list.size()));
    // Lines end with CR LF; the split removes the LF and trimmed() the CR. The empty piece after
    // the last line isn't a local file and is skipped, as are web addresses.
    for (const QByteArray& line : bytes.split('\n')) {
        const QUrl url = QUrl::fromEncoded(line.trimmed());
        if (!url.isLocalFile()) continue;
        // Fully encoded, the path is pure ASCII, so toLatin1 loses nothing. Decoding then restores
        // the exact bytes: "a%20b" becomes "a b", and %FF becomes that single byte.
        const QByteArray path = url.path(QUrl::FullyEncoded).toLatin1();
        paths.push_back(QByteArray::fromPercentEncoding(path).toStdString());
    }
    return paths;
}

Qt::DropActions ActionsOf(unsigned effects) {
    Qt::DropActions actions;
    if (effects & DROPEFFECT_COPY) actions |= Qt::CopyAction;
    if (effects & DROPEFFECT_MOVE) actions |= Qt::MoveAction;
    if (effects & DROPEFFECT_LINK) actions |= Qt::LinkAction;
    return actions;
}

// An ignored or cancelled drag has none of these flags and so gives DROPEFFECT_NONE.
unsigned EffectsOf(Qt::DropActions actions) {
    return (actions.testFlag(Qt::CopyAction) ? DROPEFFECT_COPY : 0U) |
           (actions.testFlag(Qt::MoveAction) ? DROPEFFECT_MOVE : 0U) |
           (actions.testFlag(Qt::LinkAction) ? DROPEFFECT_LINK : 0U);
}

}  // namespace

TransferFormat TextTransfer(std::string_view text) {
    return {std::string(kTextFormat), {text.begin(), text.end()}};
}

// The counterpart of ParseFiles. Paths must be absolute: in the relative "a/b", "a" would be read
// as the name of a host.
TransferFormat FilesTransfer(const std::vector<std::string>& paths) {
    TransferFormat format{std::string(kFilesFormat), {}};
    for (const std::string& path : paths) {
        // Slashes stay as they are, since they separate the parts of the path. Everything else
        // that is special, such as a space, a percent sign or a byte above 127, is escaped.
        const QByteArray line =
            "file://" + QByteArray::fromStdString(path).toPercentEncoding("/") + "\r\n";
        format.bytes.insert(format.bytes.end(), line.begin(), line.end());
    }
    return format;
}

bool SetClipboard(const TransferData& data) {
    if (!StartWindows()) return false;
    // Replaces all that was on the clipboard, so formats that belong together must come in one
    // call. The clipboard takes ownership of the object.
    QGuiApplication::clipboard()->setMimeData(MakeMime(data));
    return true;
}

// nullopt means that the format isn't offered; an empty vector means that it is, but without
// content.
std::optional<std::vector<uint8_t>> GetClipboard(std::string_view format) {
    if (!IsClipboardFormatAvailable(format)) return std::nullopt;
    return ReadMime(*QGuiApplication::clipboard()->mimeData(), format);
}

bool IsClipboardFormatAvailable(std::string_view format) {
    // The clipboard needs a running application, hence StartWindows first.
    const QMimeData* mime = StartWindows() ? QGuiApplication::clipboard()->mimeData() : nullptr;
    return mime && HasFormat(*mime, format);
}

bool Drop::Has(std::string_view format) const {
    return std::find(formats.begin(), formats.end(), format) != formats.end();
}

std::vector<std::string> Drop::Files() const {
    return Has(kFilesFormat) ? ParseFiles(data(kFilesFormat)) : std::vector<std::string>();
}

// `over` and `drop` are required, `leave` is optional. Registering a window again replaces its
// target.
bool RegisterDragDrop(HWND handle, DropTarget target) {
    Window* const window = Find(handle);
    if (!window || !target.over || !target.drop) return false;
    for (const QObject* part : window->parts) {
        // The cast relies on `parts` holding nothing but widgets.
        static_cast<QWidget*>(const_cast<QObject*>(part))->setAcceptDrops(true);
    }
    Targets()[handle] = std::move(target);
    return true;
}

// Tells whether the window had a target.
bool RevokeDragDrop(HWND handle) {
    if (QWidget* widget = WidgetOf(handle)) widget->setAcceptDrops(false);
    return Targets().erase(handle) > 0;
}

void ForgetDropTarget(HWND window) { Targets().erase(window); }

// Asks the target with `over` while the drag moves and lets it act with `drop` at the end. Only
// the answer of `over` is cut down to the allowed effects.
unsigned OfferDrop(const Drop& drop, bool isFinal) {
    const auto found = Targets().find(drop.window);
    if (found == Targets().end()) return DROPEFFECT_NONE;
    const DropTarget target = found->second;  // the program may revoke it meanwhile
    const Delivery delivery;
    // Qt can't pass exceptions through its event handling, so they end here and count as a
    // refusal.
    try {
        return isFinal ? target.drop(drop) : target.over(drop) & drop.allowed;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "A drop failed: %s\n", error.what());
    }
    return DROPEFFECT_NONE;
}

// Returns false if the window has no target, true once the event has been dealt with, even by a
// refusal.
bool OnDragEvent(HWND handle, const QWidget* part, QEvent* event) {
    const auto found = Targets().find(handle);
    if (found == Targets().end()) return false;
    if (event->type() == QEvent::DragLeave) {
        // Copied before the call, since the target may revoke itself in it and so destroy the
        // stored function.
        const auto leave = found->second.leave;
        if (leave) leave();
        return true;
    }
    auto* offered = static_cast<QDropEvent*>(event);  // the others derive from it
    const QWidget* const widget = WidgetOf(handle);
    // Qt gives the position within `part`, in logical pixels; the target expects device pixels
    // within the whole window.
    const QPointF point = part->mapTo(widget, offered->position()) * ScaleOf(widget);
    Drop drop;
    drop.window = handle;
    // Rounded down rather than towards zero, so that -0.5 becomes -1 and stays outside the window.
    drop.point = {qFloor(point.x()), qFloor(point.y())};
    drop.keys = KeyFlags(offered->buttons(), offered->modifiers());
    // Qt knows a source only for drags from this program. Those use the effects given to RunDrag,
    // because Qt may have been told less: files are offered to it only for copying.
    drop.allowed = offered->source() ? gOwnEffects : EffectsOf(offered->possibleActions());
    for (const QString& format : offered->mimeData()->formats()) {
        drop.formats.push_back(FromQt(format));
    }
    // Reads from the event's own data, so a target must fetch what it needs during the call and
    // not keep the Drop for later.
    drop.data = [mime = offered->mimeData()](std::string_view format) {
        return ReadMime(*mime, format);
    };
    const unsigned effect = OfferDrop(drop, event->type() == QEvent::Drop);
    if (effect == DROPEFFECT_NONE) {
        // Qt asks no further after a refusal at the edge, and a window may have places that accept.
        event->setAccepted(event->type() == QEvent::DragEnter);
        return true;
    }
    // Qt takes a single action, so move wins over copy and copy over link: copy and move together
    // are reported as a move.
    offered->setDropAction(effect & DROPEFFECT_MOVE   ? Qt::MoveAction
                           : effect & DROPEFFECT_COPY ? Qt::CopyAction
                                                      : Qt::LinkAction);
    offered->accept();
    return true;
}

namespace {

// Under the cursor of a test's script.
unsigned DragByScript(const TransferData& data, unsigned allowed) {
    // Plays the part of Qt's drag events: finds the window under the cursor, sends `leave`, `over`
    // and finally `drop`, all without a real drag.
    Drop drop;
    drop.allowed = allowed;
    for (const TransferFormat& format : data) drop.formats.push_back(format.name);
    drop.data = [&data](std::string_view name) {
        const auto found =
            std::find_if(data.begin(), data.end(), [&](const auto& f) { return f.name == name; });
        return found == data.end() ? std::vector<uint8_t>() : found->bytes;
    };
    unsigned effect = DROPEFFECT_NONE;
    // The button is read at the start of a pass, so the pass that sees the release still calls
    // `over` at the final position before the drop.
    for (bool isDown = true; isDown;) {
        isDown = IsKeyDown(VK_LBUTTON);
        HWND under = WindowFromPoint(GetCursorPos());
        // Climbs from the window under the cursor to the nearest one with a target. If there is
        // none it ends at the top window, and OfferDrop refuses.
        const HWND top = GetTopWindow(under);
        while (under != top && !Targets().contains(under)) under = GetParent(under);
        // The window left may have lost its target by now. Without the check, the [] below would
        // add an empty one.
        if (drop.window && drop.window != under && Targets().contains(drop.window)) {
            const auto leave = Targets()[drop.window].leave;
            if (leave) leave();
        }
        drop.window = under;
        drop.point = GetCursorPos();
        ScreenToClient(under, &drop.point);
        drop.keys = 0;
        for (const auto& [key, flag] : {std::pair(VK_CONTROL, MK_CONTROL), {VK_SHIFT, MK_SHIFT}}) {
            const auto& keys = Test().keys;
            if (std::find(keys.begin(), keys.end(), key) != keys.end()) drop.keys |= unsigned(flag);
        }
        effect = OfferDrop(drop, false);
    }
    // Drops only if the last `over` agreed.
    return effect ? OfferDrop(drop, true) : DROPEFFECT_NONE;
}

// `cursor` hangs on the mouse at `hotSpot`.
unsigned RunDrag(HWND source, const TransferData& data, unsigned allowed, HBITMAP cursor,
                 POINT hotSpot, std::function<HBITMAP()> makePicture) {
    // Without a widget for the source there can be no drag.
    QWidget* const widget = WidgetOf(source);
    if (!widget) return DROPEFFECT_NONE;
    TestState& test = Test();
    if (test.active) {
        // Tests can look at what was dragged, whichever way the drag then ends.
        test.drag = data;
        if (!test.dragEffect && test.scripted) return DragByScript(data, allowed);
        // An effect set by the test holds for one drag only: exchange takes it out. If none was
        // set, the drag counts as refused.
        return std::exchange(test.dragEffect, {}).value_or(DROPEFFECT_NONE) & allowed;
    }
    const Delivery delivery;
    auto* drag = new QDrag(widget);  // Qt deletes it
    OfferedData* const offered = MakeMime(data);
    offered->makePicture = std::move(makePicture);
    drag->setMimeData(offered);
    if (cursor) {
        const int scale = ScaleOf(widget);
        drag->setPixmap(PixmapOf(cursor, scale));
        // The hot spot comes in device pixels, Qt wants logical ones: 30 at scale 2 becomes 15.
        drag->setHotSpot({hotSpot.x / scale, hotSpot.y / scale});
    }
    // File managers move what they may, and the originals would be gone from their folders.
    const bool hasFiles = offered->hasFormat(ToQt(kFilesFormat));
    // Must be set before exec, since OnDragEvent reads it while exec is running. It keeps the full
    // set, so the program's own windows may still move files.
    gOwnEffects = allowed;
    const Qt::DropActions actions = ActionsOf(hasFiles ? unsigned{DROPEFFECT_COPY} : allowed);
    // Returns only when the drag is over. Copy is the action proposed if it is allowed, otherwise
    // move.
    const Qt::DropAction result =
        drag->exec(actions, actions.testFlag(Qt::CopyAction) ? Qt::CopyAction : Qt::MoveAction);
    // The release went to the drag, so nobody else has seen it.
    ReleaseButtons();
    return EffectsOf(result);
}

}  // namespace

unsigned DoDragDrop(HWND source, const TransferData& data, unsigned allowed, HBITMAP picture,
                    POINT hotSpot) {
    return RunDrag(source, data, allowed, picture, hotSpot, {});
}

// No picture hangs on the cursor; `makePicture` is for the receiver and costs nothing until one
// asks for the PNG.
unsigned DragWithPicture(HWND source, const TransferData& data, unsigned allowed,
                         std::function<HBITMAP()> makePicture) {
    return RunDrag(source, data, allowed, {}, {}, std::move(makePicture));
}

bool DragDetect(HWND, POINT screenPoint) {
    // Qt's distance is in logical pixels, the cursor's position in device pixels: 10 at scale 2
    // becomes 20.
    const int distance = QApplication::startDragDistance() * GetWindowScale(nullptr);
    // Waits until the mouse has gone far enough along either axis, which is a drag, or the button
    // is released before that, which is a click.
    while (IsKeyDown(VK_LBUTTON)) {
        const POINT now = GetCursorPos();
        if (std::abs(now.x - screenPoint.x) >= distance ||
            std::abs(now.y - screenPoint.y) >= distance) {
            return true;
        }
    }
    return false;
}

void DragAcceptFiles(HWND window, bool accept) {
    if (!accept) {
        RevokeDragDrop(window);
        return;
    }
    DropTarget target;
    // Looks only at the names of the formats, so the list itself isn't read with every move of the
    // mouse.
    target.over = [](const Drop& drop) {
        return drop.Has(kFilesFormat) ? unsigned(DROPEFFECT_COPY) : unsigned(DROPEFFECT_NONE);
    };
    target.drop = [](const Drop& drop) {
        const FileDrop files{drop.Files(), drop.point};
        // The list can name web addresses alone, which ParseFiles leaves out; then `over` has
        // agreed, but nothing is delivered.
        if (files.files.empty()) return unsigned(DROPEFFECT_NONE);
        // `files` lives in this call, so the window must copy what it wants to keep before it
        // returns from WM_DROPFILES.
        SendMessage(drop.window, WM_DROPFILES, 0, reinterpret_cast<intptr_t>(&files));
        return unsigned(DROPEFFECT_COPY);
    };
    RegisterDragDrop(window, std::move(target));
}

}  // namespace qm
