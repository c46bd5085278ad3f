// What the sources of the window layer share: the record behind each window handle, and the calls
// between the files of this folder. Nothing outside src/platform/qt/ sees it.
#pragma once

#include <QtWidgets>
#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <string>

#include "platform/base/region.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/qt/slots.h"
#include "platform/test.h"
#include "platform/transfer.h"
#include "platform/window.h"

namespace qm {

struct Window;

// Which parts of a picture have changed, in squares: a thin outline neither repaints all that it
// surrounds nor becomes thousands of rectangles.
class DirtyTiles {
 public:
    void Add(const QRect& rect);
    QRegion Take();  // and begins anew

 private:
    static constexpr int kSide = 32;          // device pixels
    std::map<int, std::vector<bool>> m_rows;  // by row of squares
};

// What a drawn window shows. Everything here is in device pixels.
struct Surface {
    QImage image;      // RGB32
    QImage overlay;    // transparent, above it; null until something is drawn there
    DirtyTiles dirty;  // drawn, but not yet handed to Qt
};

struct DialogState {
    int templateId = 0;
    DLGPROC procedure = nullptr;
    intptr_t user = 0;
    int defaultButton = 0;
    bool ended = false;
    intptr_t result = 0;
    bool resizable = false;
    std::map<int, HWND> items;  // controls found by their id
};

// Handles the messages that only one type of control knows.
using ControlProc = intptr_t (*)(Window& window, unsigned message, uintptr_t wParam,
                                 intptr_t lParam);

struct Window {
    HWND handle;
    QWidget* widget = nullptr;
    WindowType type = WindowType::Pane;
    int id = 0;
    unsigned style = 0;
    HWND parent;  // or the owner of a top-level window
    bool topLevel = false;
    bool inputDisabled = false;  // top-level windows only; children use Qt's own flag
    WNDPROC procedure = nullptr;
    ControlProc control = nullptr;
    std::shared_ptr<void> controlData;
    std::map<std::string, intptr_t, std::less<>> props;
    std::unique_ptr<DialogState> dialog;
    std::unique_ptr<Surface> surface;
    QRegion invalid;  // device pixels
    bool erase = false;
    bool painting = false;    // WM_PAINT is being handled
    bool paintBegun = false;  // ... and has called BeginPaint
    unsigned drawnState = 0;  // of an owner-drawn button, as last drawn
    HBITMAP image;            // of buttons and pictures
    HFONT font;               // as given by WM_SETFONT, or made by WM_GETFONT
    bool ownsFont = false;
    bool destroying = false;
    QRect reportedPlace;  // last told to the program, in device pixels
    uint64_t serial = 0;  // later windows have higher ones
    int createdAt = 0;    // deliveries that were running at that time
    std::vector<const QObject*>
        parts;  // the widget and its inner ones, which stand for the same handle
    // Hands an event to the inner widget of a control that has one (lists, long texts).
    std::function<bool(QEvent*)> viewportEvent;
};

// --- Windows (windows.cpp) ------------------------------------------------------------------

Slots<HWND, Window>& Windows();
inline Window* Find(HWND handle) { return Windows().Find(handle); }
Window* FindByWidget(const QObject* widget);
// Makes the record for a widget and watches its events.
HWND Adopt(QWidget* widget, Window record);
void WatchPart(Window& window, QWidget* part);
// The widget of a window that is being created as a child or as a top-level window.
QWidget* WidgetOf(HWND window);
void SetLabel(Window& window, std::string_view text);
void DeleteTrash();
// While it lives, the widgets of destroyed windows stay: Qt goes on using them after it has told of
// a change.
class KeptWidgets {
 public:
    KeptWidgets() { ++s_count; }
    ~KeptWidgets() { --s_count; }
    KeptWidgets(const KeptWidgets&) = delete;
    KeptWidgets& operator=(const KeptWidgets&) = delete;
    static bool Any() { return s_count > 0; }

 private:
    static inline int s_count = 0;
};
unsigned ButtonState(const Window& window);  // ODS_...

inline QString ToQt(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}
inline std::string FromQt(const QString& text) { return text.toStdString(); }

inline int ScaleOf(const QWidget* widget) {
    return std::max(1, qRound(widget->devicePixelRatioF()));
}

// How many of Qt's units make one unit of a template: 1, or more where the desktop's scale isn't a
// whole number (1.25 at 125 %).
double UnitSize();
inline int ToQtUnits(int templateUnits) { return qRound(templateUnits * UnitSize()); }

// --- Deliveries from Qt (application.cpp) ---------------------------------------------------

// Stands around every call from Qt into the program. A widget is deleted only when none of the
// deliveries that may still use it is running.
class Delivery {
 public:
    Delivery() { ++s_running; }
    ~Delivery() { --s_running; }
    Delivery(const Delivery&) = delete;
    Delivery& operator=(const Delivery&) = delete;
    static int Running() { return s_running; }

 private:
    static inline int s_running = 0;
};

// Sends a message on behalf of Qt, which must not see exceptions.
intptr_t Deliver(HWND window, unsigned message, uintptr_t wParam = 0, intptr_t lParam = 0);
// WM_COMMAND from a control to its parent.
void Notify(HWND control, int code);
// The same as WM_NOTIFY.
void NotifyRecord(HWND control, int code);

bool IsPolling();
void SyncDisplay();  // sends what Qt still holds back, and lets windows paint
void WakeLoop();
void PostCall(std::function<void()> call);  // from any thread; runs when posted messages do
void KillTimersOf(HWND window);
void FlushDrawing();                  // hands what was drawn to Qt
void ActivateBlocker(HWND disabled);  // gives the focus back to the window that waits
void ReleaseButtons();                // after a loop of Qt's own, which keeps the release to itself
HWND MouseWindow();                   // the top-level one that it was in last
// True for an event of a QWindow that is kept for later or belongs to a disabled window.
bool FilterWindowInput(QWindow* window, QEvent* event);

// --- Input (input.cpp) ----------------------------------------------------------------------

bool FilterWidgetEvent(QObject* receiver, QEvent* event);
// Runs the default action of the event that is being delivered to this window, if there is one.
bool RunDefaultEvent(HWND window, unsigned message);
std::optional<MSG> MessageOf(QWindow* window, QEvent* event);
bool RunHooks(int type, int code, const MSG& message);
int VirtualKeyOf(const QKeyEvent& event);
unsigned KeyFlags(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers);
void ApplyCursor(QWidget& widget, HCURSOR cursor);  // resources.cpp
void RecolorBitmaps();                              // after the desktop's colours have changed
HCURSOR CurrentCursor();

// --- Places (places.cpp) --------------------------------------------------------------------

QRect PlaceOf(const Window& window);  // children: in the parent; device pixels
void ReportPlace(HWND window);
QPoint ToDevice(QPointF globalPoint);  // screen points of Qt and of the program
QPoint FromDevice(QPoint screenPoint);
RECT ToRect(const QRect& rect);
inline QRect ToQRect(const RECT& rect) {
    return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}

// --- Changes by the desktop (sizing.cpp) ----------------------------------------------------

// `old` is the place before the change.
void OnDesktopChange(HWND window, bool isSize, const RECT& old);
void ForgetDesktopChange(HWND window);
QByteArray ReachableDisplays();       // as QT_QPA_PLATFORM names them; empty when there is none
bool IsChosenDisplayThere();          // one of those that QT_QPA_PLATFORM names
void WatchDesktop(QObject* context);  // monitors and volumes, as long as the object lives
// The program has one button there, that of its main window. Call it when the window is shown.
void KeepOutOfTaskBar(const QWidget& window);  // desktop.cpp

// --- Painting (surfaces.cpp) ----------------------------------------------------------------

Surface& SurfaceOf(Window& window);
void ResizeSurface(Window& window);
void RefreshColors(HWND top);  // after the desktop's colours have changed
void SendPaint(HWND window);
void SendPaints();  // to every window that waits for one
bool PaintSurface(Window& window, QPaintEvent* event);
bool IsDrawn(const Window& window);  // its looks come from the program
void MarkDirty(Window& window, std::span<const QRect> parts);
inline void MarkDirty(Window& window, const QRect& rect) { MarkDirty(window, {&rect, 1}); }

// --- Drawing objects (drawing_objects.cpp) --------------------------------------------------

QImage* ImageOf(HBITMAP bitmap);
HBITMAP AddBitmap(QImage image);
QPixmap PixmapOf(HBITMAP bitmap, int scale);
QFont FontOf(HFONT font, int scale);  // for a widget, whose sizes are divided by the scale
HFONT AddFont(const QFont& widgetFont, int scale);
inline QRgb ToRgb(COLORREF color) {
    return qRgb(GetRValue(color), GetGValue(color), GetBValue(color));
}
inline COLORREF FromRgb(QRgb color) { return RGB(qRed(color), qGreen(color), qBlue(color)); }
// A dc for one call into the program, which draws into the image.
HDC OpenImageDC(QImage* image);
HDC OpenPaintDC(HWND window, const QRegion& clip);
void CloseDC(HDC dc);
struct DCColors {
    std::optional<QColor> text, background;
};
// What the parent wants for a control (WM_CTLCOLORSTATIC).
DCColors AskColors(HWND control);
int LiveDrawingObjects();

// --- Controls -------------------------------------------------------------------------------

// Makes the widget of a control; the record gets what belongs to its type.
QWidget* MakeButton(Window& record, QWidget* parent);
QWidget* MakeStatic(Window& record, QWidget* parent);
QWidget* MakeEdit(Window& record, QWidget* parent);
// The EM_... messages of a line that is edited, also of that in a combo box.
intptr_t EditLine(QLineEdit* edit, unsigned message, uintptr_t wParam, intptr_t lParam);
QWidget* MakeRichEdit(Window& record, QWidget* parent);
QWidget* MakeComboBox(Window& record, QWidget* parent);
QWidget* MakeListBox(Window& record, QWidget* parent);
QWidget* MakeTrackBar(Window& record, QWidget* parent);
QWidget* MakeScrollBar(Window& record, QWidget* parent);
QWidget* MakeProgressBar(Window& record, QWidget* parent);
QWidget* MakeUpDown(Window& record, QWidget* parent);
QWidget* MakeTabs(Window& record, QWidget* parent);
// Connects what reports the user's actions, once the record has its handle.
void ConnectButton(Window& window);
void ConnectEdit(Window& window);
void ConnectRichEdit(Window& window);
void ConnectComboBox(Window& window);
void ConnectListBox(Window& window);
void ConnectTrackBar(Window& window);
void ConnectScrollBar(Window& window);
void ConnectUpDown(Window& window);
void ConnectTabs(Window& window);

// The size that the template asks for, in each direction where it does.
inline QSize AskedSize(const QWidget& widget, QSize proposed) {
    const QSize asked = widget.property("qmSize").toSize();
    return {asked.width() > 0 ? asked.width() : proposed.width(),
            asked.height() > 0 ? asked.height() : proposed.height()};
}

// Lets the parent draw one owner-drawn item; the rectangle is in device pixels of the image.
void DrawOwnerItem(HWND control, QImage* image, const QRect& rect, unsigned type, int item,
                   unsigned state, intptr_t data);

// --- Dialogs --------------------------------------------------------------------------------

// True when the key was one that works in every dialog (Enter, Escape).
bool HandleDialogKey(HWND control, const QKeyEvent& event, bool isRepeated);
constexpr intptr_t kRepeatedKey = 1 << 30;  // in the lParam of a key that is being held
void FreezeLayout(HWND dialog);             // from now on the program places the controls itself
// Shows one of Qt's dialogs and waits for its end; true when it was accepted.
bool RunQtDialog(QDialog& dialog, HWND owner);
QWidget* OpenQtDialog();  // the last one that is still open, or null
// Whether one is open that belongs to this widget. It lives on the stack of who runs it, so the
// widget has to outlast it.
bool HoldsQtDialog(const QWidget* widget);
void FitDialog(Window& dialog);  // grows it when its contents need more room

// --- Tooltips, menus ------------------------------------------------------------------------

bool ShowTooltipFor(HWND window, QHelpEvent* event);
std::string FindTip(HWND window, POINT client, int* maxWidth);
void NameIcons(HWND dialog);  // for people who hear the screen: an icon is called what its tip says
void ForgetTools(HWND window);
int LiveMenus();

// --- Drag and drop (transfer.cpp) ------------------------------------------------------------

bool OnDragEvent(HWND window, const QWidget* part, QEvent* event);
unsigned OfferDrop(const Drop& drop, bool isFinal);
void ForgetDropTarget(HWND window);

// --- Tests (test.cpp) -----------------------------------------------------------------------

// Prepared input and answers; everything is empty outside tests.
struct TestState {
    std::optional<QPoint> cursor;  // device pixels
    std::vector<test::Input> script;
    std::vector<int> keys;
    bool scripted = false;
    std::vector<int> menus;
    std::vector<std::pair<int, std::function<void()>>> alerts;  // and what happens before
    std::vector<std::vector<std::string>> files;
    QList<uint> fileKeys;  // characters to type into file dialogs
    std::vector<COLORREF> colors;
    std::vector<test::PrintAnswer> prints;
    std::string lastAlert;
    std::string trash;
    bool usesTrashOfDesktop = false;
    std::vector<std::string> opened;
    bool opensNothing = false;
    std::vector<std::function<void(HWND)>> modal;
    TransferData drag;
    std::optional<unsigned> dragEffect;
    bool hidesPlaces = false;  // of windows, as Wayland does
    bool active = false;       // documents, sounds and boxes are not passed to the desktop
};
TestState& Test();
template <class Answer>
bool TakeAnswer(std::vector<Answer>& prepared, Answer* answer) {
    if (prepared.empty()) return false;
    *answer = prepared.front();
    prepared.erase(prepared.begin());
    return true;
}
void RunModalTest();  // called when a message loop begins to wait
// Whether a test wants the file dialog itself. Then its keys come, one after the other.
bool TypesIntoFileDialog();
// Chooses in the print dialog or page setup that opens next, as a person does.
void AnswerInDialog(const test::PrintAnswer& answer);

}  // namespace qm
