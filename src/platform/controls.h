// Messages, notifications and small records of the native controls. Lists, combo boxes, buttons
// and sliders are used through SendMessage with these numbers; scroll bars and tooltips have calls.
#pragma once

#include "platform/window.h"

namespace qm {

// Head of every WM_NOTIFY record.
struct NMHDR {
    HWND hwndFrom;
    intptr_t idFrom = 0;
    int code = 0;
};

// --- Buttons --------------------------------------------------------------------------------
inline constexpr int BN_CLICKED = 0;
inline constexpr unsigned BM_GETCHECK = 0x00F0;
inline constexpr unsigned BM_SETCHECK = 0x00F1;
inline constexpr unsigned BM_GETSTATE = 0x00F2;
inline constexpr unsigned BM_SETSTATE = 0x00F3;  // wParam: looks pressed
inline constexpr unsigned BM_GETIMAGE = 0x00F6;
inline constexpr unsigned BM_SETIMAGE = 0x00F7;  // lParam: HBITMAP
inline constexpr int IMAGE_BITMAP = 0;
inline constexpr unsigned BS_PUSHLIKE = 0x1000;  // a check box that looks like a push button
inline constexpr unsigned BS_FLAT = 0x8000;      // a frame only under the mouse, for icons

// --- Static texts and pictures --------------------------------------------------------------
inline constexpr int STN_CLICKED = 0, STN_DBLCLK = 1;
inline constexpr unsigned STM_SETIMAGE = 0x0172;
inline constexpr unsigned STM_GETIMAGE = 0x0173;
inline constexpr unsigned SS_NOTIFY = 0x0100;  // clicks come as commands
inline constexpr unsigned SS_CENTER = 0x0001;
inline constexpr unsigned SS_RIGHT = 0x0002;
inline constexpr unsigned SS_ENDELLIPSIS = 0x4000;
inline constexpr unsigned SS_SUNKEN = 0x1000;

// --- Edit fields ----------------------------------------------------------------------------
// EN_CHANGE also follows SetDlgItemText.
inline constexpr int EN_SETFOCUS = 0x0100, EN_KILLFOCUS = 0x0200, EN_CHANGE = 0x0300;
inline constexpr unsigned EM_SETSEL = 0x00B1;  // 0 and -1 select all; -1 removes the selection
inline constexpr unsigned EM_REPLACESEL = 0x00C2;
inline constexpr unsigned EM_LIMITTEXT = 0x00C5;  // in characters; 0: no limit
inline constexpr unsigned ES_RIGHT = 0x0002;
inline constexpr unsigned ES_MULTILINE = 0x0004;
inline constexpr unsigned ES_READONLY = 0x0800;
inline constexpr unsigned ES_NUMBER = 0x2000;

// --- Combo boxes ----------------------------------------------------------------------------
// Positions count from 0; CB_ERR is "none". Only what the user does is notified.
inline constexpr int CBN_SELCHANGE = 1, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_EDITCHANGE = 5,
                     CBN_DROPDOWN = 7, CBN_CLOSEUP = 8;
inline constexpr unsigned CB_LIMITTEXT = 0x0141;
inline constexpr unsigned CB_ADDSTRING = 0x0143;  // lParam: const char*; answers the position
inline constexpr unsigned CB_DELETESTRING = 0x0144;
inline constexpr unsigned CB_GETCOUNT = 0x0146;
inline constexpr unsigned CB_GETCURSEL = 0x0147;
inline constexpr unsigned CB_GETLBTEXT = 0x0148;     // lParam: std::string*
inline constexpr unsigned CB_INSERTSTRING = 0x014A;  // wParam: position, -1 = end
inline constexpr unsigned CB_RESETCONTENT = 0x014B;
inline constexpr unsigned CB_SETCURSEL = 0x014E;
inline constexpr unsigned CB_GETITEMDATA = 0x0150;
inline constexpr unsigned CB_SETITEMDATA = 0x0151;
inline constexpr unsigned CB_GETDROPPEDSTATE = 0x0157;
inline constexpr unsigned CB_SETDROPPEDWIDTH = 0x0160;
inline constexpr int CB_ERR = -1, LB_ERR = -1;
inline constexpr unsigned CBS_DROPDOWN = 0x0002;  // the text can be edited
inline constexpr unsigned CBS_DROPDOWNLIST = 0x0003;
inline constexpr unsigned CBS_OWNERDRAWFIXED = 0x0010;

// --- List boxes -----------------------------------------------------------------------------
inline constexpr int LBN_SELCHANGE = 1, LBN_DBLCLK = 2, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5;
inline constexpr unsigned LB_ADDSTRING = 0x0180;
inline constexpr unsigned LB_DELETESTRING = 0x0182;
inline constexpr unsigned LB_RESETCONTENT = 0x0184;
inline constexpr unsigned LB_SETSEL = 0x0185;  // wParam: select; lParam: position, -1 = all
inline constexpr unsigned LB_SETCURSEL = 0x0186;
inline constexpr unsigned LB_GETSEL = 0x0187;
inline constexpr unsigned LB_GETTEXT = 0x0189;  // lParam: std::string*
inline constexpr unsigned LB_GETCOUNT = 0x018B;
inline constexpr unsigned LB_GETTOPINDEX = 0x018E;
inline constexpr unsigned LB_GETSELCOUNT = 0x0190;
inline constexpr unsigned LB_GETSELITEMS = 0x0191;  // lParam: std::vector<int>*
inline constexpr unsigned LB_SETTOPINDEX = 0x0197;
inline constexpr unsigned LB_GETITEMRECT = 0x0198;
inline constexpr unsigned LB_SETITEMDATA = 0x019A;
inline constexpr unsigned LBS_MULTIPLESEL = 0x0008;
inline constexpr unsigned LBS_OWNERDRAWFIXED = 0x0010;

// --- Track bars (sliders) -------------------------------------------------------------------
// They send WM_HSCROLL or WM_VSCROLL with TB_... for what the user does, ending with TB_ENDTRACK.
inline constexpr int TB_LINEUP = 0, TB_LINEDOWN = 1, TB_PAGEUP = 2, TB_PAGEDOWN = 3,
                     TB_THUMBPOSITION = 4, TB_THUMBTRACK = 5, TB_TOP = 6, TB_BOTTOM = 7,
                     TB_ENDTRACK = 8;
inline constexpr unsigned TBM_GETPOS = 0x0400;
inline constexpr unsigned TBM_GETRANGEMIN = 0x0401;
inline constexpr unsigned TBM_GETRANGEMAX = 0x0402;
inline constexpr unsigned TBM_SETPOS = 0x0405;       // lParam: position
inline constexpr unsigned TBM_SETRANGEMIN = 0x0407;  // lParam: any 32-bit value
inline constexpr unsigned TBM_SETRANGEMAX = 0x0408;
inline constexpr unsigned TBS_VERT = 0x0002;
inline constexpr unsigned TBS_NUMBER = 0x0100;  // shows its position behind it

// --- Scroll bars ----------------------------------------------------------------------------
// They report what the user wants; the program answers with SetScrollInfo. Only a dragged thumb
// moves by itself (SIF_TRACKPOS).
inline constexpr int SB_LINEUP = 0, SB_LINEDOWN = 1, SB_PAGEUP = 2, SB_PAGEDOWN = 3,
                     SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5, SB_TOP = 6, SB_BOTTOM = 7,
                     SB_ENDSCROLL = 8;
inline constexpr int SIF_RANGE = 1, SIF_PAGE = 2, SIF_POS = 4, SIF_DISABLENOSCROLL = 8,
                     SIF_TRACKPOS = 16, SIF_ALL = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_TRACKPOS;
struct SCROLLINFO {
    unsigned fMask = SIF_ALL;
    int nMin = 0;
    int nMax = 0;  // the last position is nMax - nPage + 1
    unsigned nPage = 0;
    int nPos = 0;
    int nTrackPos = 0;
};
inline constexpr unsigned SBS_VERT = 0x0001;
int SetScrollInfo(HWND scrollBar, const SCROLLINFO& info);  // answers the new position
bool GetScrollInfo(HWND scrollBar, SCROLLINFO* info);

// --- Progress bars --------------------------------------------------------------------------
inline constexpr unsigned PBM_SETPOS = 0x0402;
inline constexpr unsigned PBM_SETRANGE32 =
    0x0406;  // wParam: smallest; lParam: largest; 0, 0 shows "busy"
inline constexpr unsigned PBM_GETPOS = 0x0408;

// --- Up-down arrows -------------------------------------------------------------------------
inline constexpr unsigned UDM_SETPOS = 0x0467;
inline constexpr unsigned UDM_GETPOS = 0x0468;
inline constexpr unsigned UDM_SETBUDDY = 0x0469;  // wParam: the edit field that shows the value
inline constexpr unsigned UDM_SETRANGE32 = 0x046F;
inline constexpr int UDN_DELTAPOS = -722;  // a person has pressed an arrow

// --- Tabs -----------------------------------------------------------------------------------
inline constexpr int TCN_SELCHANGE = -551;
inline constexpr unsigned TCM_GETITEMCOUNT = 0x1304;
inline constexpr unsigned TCM_DELETEITEM = 0x1308;
inline constexpr unsigned TCM_INSERTITEM = 0x1307;  // wParam: position; lParam: const char*
inline constexpr unsigned TCM_GETCURSEL = 0x130B;
inline constexpr unsigned TCM_SETCURSEL = 0x130C;
inline constexpr unsigned TCM_GETITEMRECT = 0x130A;
inline constexpr unsigned TCM_ADJUSTRECT =
    0x1328;  // lParam: RECT* of the tabs, becomes the place of a page

// --- Owner-drawn items ----------------------------------------------------------------------
inline constexpr int ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4;
inline constexpr int ODS_SELECTED = 0x0001, ODS_GRAYED = 0x0002, ODS_DISABLED = 0x0004,
                     ODS_CHECKED = 0x0008, ODS_FOCUS = 0x0010, ODS_DEFAULT = 0x0020,
                     ODS_HOTLIGHT = 0x0040,
                     ODS_COMBOBOXEDIT = 0x1000;  // the closed field of a combo box
struct DRAWITEMSTRUCT {
    unsigned CtlType = 0;
    int CtlID = 0;
    int itemID = -1;
    unsigned itemState = 0;
    HWND hwndItem;
    HDC hDC;
    RECT rcItem;
    intptr_t itemData = 0;
};
struct MEASUREITEMSTRUCT {
    unsigned CtlType = 0;
    int CtlID = 0;
    int itemID = -1;  // -1: the closed field of a combo box
    int itemHeight = 0;
    intptr_t itemData = 0;
};

// --- Tooltips -------------------------------------------------------------------------------
inline constexpr int TTN_NEEDTEXT = -520;
struct NMTTDISPINFO {
    NMHDR hdr;  // idFrom: Tool::id, or the control's handle (Param) for a tool without id
    std::string text;
    int maxWidth = 0;  // device pixels; 0: one line
};
// What shows a tip: a whole control, or with `rect` a part of `owner`'s client area.
struct Tool {
    HWND owner;    // gets TTN_NEEDTEXT when `text` is empty
    HWND control;  // null: the tool is `rect` of the owner
    int id = 0;    // identifies the tool together with owner (and control)
    RECT rect = {};
    std::string text = {};
    int maxWidth = 0;
};
void AddTool(const Tool& tool);  // replaces the one with the same owner, control and id
void RemoveTool(HWND owner, HWND control, int id);
void RemoveTools(HWND owner);
// Shows the text at a place of the program's choice until it is hidden.
void ShowTip(HWND owner, POINT screenPoint, std::string_view text, int maxWidth = 0);
void HideTip();

}  // namespace qm
