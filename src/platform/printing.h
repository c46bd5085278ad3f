// Printers, and pages to draw on. A `PageCanvas` draws on paper and on the screen alike, so that a
// window shows what the printer will do. All lengths are millimetres, counted on the paper as it
// lies, from its top left corner.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/rich_text.h"
#include "platform/gdi.h"

namespace qm {

struct PagePoint {
    double x = 0;
    double y = 0;
    bool operator==(const PagePoint&) const = default;
};

struct PageRect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;

    PageRect(double left, double top, double wide, double high)
        : x(left), y(top), width(wide), height(high) {}
    // Programs have types of their own for this.
    template <class Rect>
    requires requires(Rect rect) { rect.x + rect.y + rect.width + rect.height; }
    PageRect(const Rect& rect) : PageRect(rect.x, rect.y, rect.width, rect.height) {}
    bool operator==(const PageRect&) const = default;
};

struct PaperMargins {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
    bool operator==(const PaperMargins&) const = default;
};

// What the print dialog offers beside the printer, and what was chosen.
struct PrintRange {
    int pages = 0;                 // in: how many there are to choose from; 0: no choice
    bool hasSelection = false;     // in: a person may print only what is selected
    bool onlySelection = false;    // also in: chosen at first
    std::vector<int> chosen = {};  // numbers of pages, from 1; never none when there is a choice
};

// One printer with its settings, and the document that is printed on it.
class Printer {
 public:
    explicit Printer(std::string_view name = {});  // empty: the default printer
    ~Printer();
    Printer(Printer&&) noexcept;
    Printer& operator=(Printer&&) noexcept;

    static std::vector<std::string> Names();

    bool IsValid() const;  // false without a printer, when there is no file to print into either
    std::string Name() const;
    // The next documents become this file, with the paper of the printer; needs no printer. An
    // empty path prints again.
    void PrintToPdf(std::string_view path);
    // These answer false, and nothing has changed, when they are cancelled. In the first one a
    // person may also choose a file, with paper of its own, for the next document.
    bool RunPrintDialog(HWND owner, PrintRange* range = nullptr);
    bool RunProperties(HWND owner);
    bool RunPageSetup(HWND owner);

    void SetCopies(int copies);
    bool IsLandscape() const;
    void SetLandscape(bool landscape);
    PagePoint PaperSize() const;
    void SetPaperSize(PagePoint size);
    std::string PaperName() const;
    PaperMargins LeastMargins() const;  // what the printer leaves white
    PaperMargins Margins() const;       // what the person leaves white
    void SetMargins(const PaperMargins& margins);
    // Settings as bytes for a preference record, and back, with the printer itself. False, and
    // nothing changed, for other bytes and for a printer that is gone.
    std::vector<uint8_t> SaveSettings() const;
    bool LoadSettings(std::span<const uint8_t> settings);

    // The whole document is made in a file first, below `folder` (with its closing "/"), and only
    // then given to the printer. So an aborted one is never printed.
    bool StartDoc(std::string_view title, const std::string& folder);
    bool StartPage();
    // False when the document couldn't be written or the printer doesn't take it.
    bool EndDoc();
    void AbortDoc();  // also before it has begun
    // Why the last document failed, as the printing system says it; may be empty.
    std::string ErrorText() const;

 private:
    friend class PageCanvas;
    struct State;
    bool RunDialog(HWND owner, PrintRange* range, bool prints);
    std::unique_ptr<State> m_state;
};

struct PageFont {
    std::string face = "Arial";
    double points = 10;
    bool isBold = false;
};

class PageCanvas {
 public:
    // The paper's corner lies at `corner` of the dc.
    PageCanvas(HDC dc, PagePoint corner, double pixelsPerMm);
    // Between StartPage and the next page.
    explicit PageCanvas(Printer& printer);

    // What is drawn from now on is turned clockwise about a point.
    void TurnAbout(double degrees, PagePoint centre);

    // Stretches a bitmap over `place` and shows what lies inside `frame`.
    bool DrawBitmap(HBITMAP bitmap, const PageRect& place, const PageRect& frame,
                    bool isMirroredH = false, bool isMirroredV = false);
    // A line of this width, half inside and half outside.
    bool DrawOutline(const PageRect& rect, double width, COLORREF color);
    bool FillRect(const PageRect& rect, COLORREF color);
    // Lines break at `wrapWidth`, or without it at the width of the place, and always alike.
    bool DrawRichText(const PageRect& place, const RichText& text, double wrapWidth = 0);
    // `format` has DT_ flags.
    bool DrawText(const PageRect& place, std::string_view text, const PageFont& font,
                  COLORREF color, unsigned format);

 private:
    template <class Draw>
    bool Paint(const PageRect& bounds, Draw draw);

    HDC m_dc;
    Printer* m_printer = nullptr;
    PagePoint m_corner;
    double m_pixelsPerMm = 1;
    double m_degrees = 0;
    PagePoint m_centre;
};

}  // namespace qm
