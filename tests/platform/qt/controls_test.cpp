/*
 * Sends messages, keys and clicks to the controls of one dialog and checks what they answer,
 * report and draw. The fixture builds the dialog anew for each test. Proc, the dialog's procedure,
 * writes what arrives into gEvents and passes owner-drawn items to Draw, which notes them in
 * gDrawn. A test acts on a control and then calls Take, which hands over the events and leaves the
 * record empty. gDrawn has no such reset, so a test has to clear it before the drawing it wants to
 * count.
 */
#include "platform/controls.h"

#include <gtest/gtest.h>

#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/menu.h"
#include "platform/test.h"

namespace qm {
namespace {

// The word first at 22 opens a second set of radio buttons, so 20 and 21 exclude each other apart
// from 22 and 23. The updown 18 belongs to field 17 and holds it between 1 and 9.
constexpr const char* kTemplate = R"(
dialog 90030 "Controls"
  row
    combo 10 w=100
    combo 12 w=100 ownerdraw
    list 13 120x80 several
    list 19 60x80 ownerdraw
  row
    slider 14 120x20 max=50
    scroll 15 120x20
    progress 16 w=60
    edit 17 w=40
    updown 18 for=17 min=1 max=9
  row
    radio 20 "One"
    radio 21 "Two"
    radio 22 "Left" first
    radio 23 "Right"
    check 24 "Check"
    ownerdraw 25 30x20
    button 26 "S" flat
  tabs 30 200x80
)";

// The meaning of code depends on the message: the notification for WM_COMMAND and WM_NOTIFY, the
// kind of move for the two scroll messages. The equality lets a test compare whole lists, order
// included.
struct Event {
    unsigned message;
    int id;
    int code;
    bool operator==(const Event&) const = default;
};
std::vector<Event> gEvents;
std::vector<int> gDrawn;

void Draw(const DRAWITEMSTRUCT& draw) {
    gDrawn.push_back(draw.itemID);
    // The & binds tighter than the &&, so this asks for a button whose checked bit is set. That
    // one becomes blue, all else red.
    const COLORREF color = draw.CtlType == ODT_BUTTON && draw.itemState & ODS_CHECKED
                               ? RGB(0, 0, 255)
                               : RGB(255, 0, 0);
    const HBRUSH brush = CreateSolidBrush(color);
    FillRect(draw.hDC, draw.rcItem, brush);
    DeleteObject(brush);
}

intptr_t Proc(HWND, unsigned message, uintptr_t wParam, intptr_t lParam) {
    switch (message) {
        case WM_COMMAND:
            // Other codes of combo box 10, such as those for the focus, are answered but not
            // recorded, so a test can compare the exact list of events.
            if (LOWORD(wParam) == 10 && HIWORD(wParam) != CBN_SELCHANGE) return 1;  // focus
            gEvents.push_back({message, LOWORD(wParam), HIWORD(wParam)});
            return 1;
        case WM_HSCROLL:
        case WM_VSCROLL:
            // Scroll messages carry the control in lParam and no id, so the id is asked of the
            // window. The low word is the kind of move.
            gEvents.push_back({message, GetDlgCtrlID(HWND::FromParam(lParam)), LOWORD(wParam)});
            return 1;
        case WM_NOTIFY: {
            const NMHDR& header = *reinterpret_cast<const NMHDR*>(lParam);
            gEvents.push_back({message, static_cast<int>(header.idFrom), header.code});
            if (header.code == TTN_NEEDTEXT) {
                reinterpret_cast<NMTTDISPINFO*>(lParam)->text = "Tip of " + std::to_string(wParam);
            }
            return 1;
        }
        case WM_DRAWITEM:
            Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
            return 1;
        case WM_MEASUREITEM:
            reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = 33;
            return 1;
        default:
            return message == WM_INITDIALOG;
    }
}

class ControlsTest : public testing::Test {
 protected:
    void SetUp() override {
        test::AddTemplate(kTemplate);
        m_dialog = CreateDialogParam(90030, nullptr, Proc);
        ShowWindow(m_dialog, SW_SHOW);
        // Showing the window may send messages of its own; they are let through first and then
        // thrown away, so a test starts with an empty record.
        test::Pump();
        gEvents.clear();
    }
    void TearDown() override { DestroyWindow(m_dialog); }
    HWND Item(int id) const { return GetDlgItem(m_dialog, id); }
    intptr_t Send(int id, unsigned message, uintptr_t wParam = 0, intptr_t lParam = 0) const {
        return SendMessage(Item(id), message, wParam, lParam);
    }
    std::vector<Event> Take() const { return std::exchange(gEvents, {}); }
    // Only 13 is read as a list and any other id as a combo box, because the two take different
    // messages.
    std::string Entry(int id, int position) const {
        std::string text;
        SendMessage(Item(id), id == 13 ? LB_GETTEXT : CB_GETLBTEXT,
                    static_cast<uintptr_t>(position), &text);
        return text;
    }
    HWND m_dialog;
};

TEST_F(ControlsTest, ComboBoxes) {
    for (const char* text : {"pear", "Apple", "fig"}) SendMessage(Item(10), CB_ADDSTRING, 0, text);
    EXPECT_EQ(Send(10, CB_GETCURSEL), CB_ERR) << "nothing is chosen until somebody does";
    EXPECT_EQ(Entry(10, 0), "pear");
    // The answer is the place of the new entry. The box now holds pear, kiwi, Apple, fig, which
    // the indexes below count on.
    EXPECT_EQ(SendMessage(Item(10), CB_INSERTSTRING, 1, "kiwi"), 1);
    Send(10, CB_SETITEMDATA, 1, 0x90000);
    EXPECT_EQ(Send(10, CB_GETITEMDATA, 1), 0x90000);
    Send(10, CB_SETCURSEL, 1);
    EXPECT_EQ(Take(), std::vector<Event>()) << "only the user's choices are reported";
    test::Key(Item(10), VK_DOWN);
    EXPECT_EQ(Send(10, CB_GETCURSEL), 2);
    EXPECT_EQ(Take(), (std::vector<Event>{{WM_COMMAND, 10, CBN_SELCHANGE}}));
    // The wheel of a mouse that passes over it changes nothing.
    const auto chosen = Send(10, CB_GETCURSEL);
    test::Wheel(Item(10), {5, 5}, -1);
    test::Wheel(Item(10), {5, 5}, 1);
    EXPECT_EQ(Send(10, CB_GETCURSEL), chosen);
    // A step down and one up could cancel out in the selection, so the empty record is what shows
    // that neither had an effect.
    EXPECT_EQ(Take(), std::vector<Event>());
    Send(10, CB_DELETESTRING, 2);
    EXPECT_EQ(Send(10, CB_GETCURSEL), CB_ERR);
    EXPECT_EQ(Send(10, CB_GETCOUNT), 3);
}

TEST_F(ControlsTest, ListsWithSeveralSelected) {
    for (const char* text : {"a", "b", "c", "d"}) SendMessage(Item(13), LB_ADDSTRING, 0, text);
    Send(13, LB_SETSEL, 1, 1);
    Send(13, LB_SETSEL, 1, 3);
    std::vector<int> selected;
    SendMessage(Item(13), LB_GETSELITEMS, 0, &selected);
    EXPECT_EQ(selected, (std::vector<int>{1, 3}));
    EXPECT_TRUE(Take().empty());
    RECT third;
    SendMessage(Item(13), LB_GETITEMRECT, 2, &third);
    test::Click(Item(13), {third.left + 5, (third.top + third.bottom) / 2});
    SendMessage(Item(13), LB_GETSELITEMS, 0, &selected);
    EXPECT_EQ(selected, std::vector<int>{2});
    EXPECT_EQ(Take().back(), (Event{WM_COMMAND, 13, LBN_SELCHANGE}));
    Send(13, LB_DELETESTRING, 0);
    EXPECT_EQ(Entry(13, 0), "b");
}

TEST_F(ControlsTest, SlidersReportAndEndEachMove) {
    Send(14, TBM_SETPOS, 1, 20);
    EXPECT_TRUE(Take().empty());
    // One key gives two messages, the step itself and the end of the move. Setting the position
    // above gave none.
    test::Key(Item(14), VK_RIGHT);
    EXPECT_EQ(Send(14, TBM_GETPOS), 21);
    EXPECT_EQ(Take(),
              (std::vector<Event>{{WM_HSCROLL, 14, TB_LINEDOWN}, {WM_HSCROLL, 14, TB_ENDTRACK}}));
}

TEST_F(ControlsTest, ScrollBarsAskTheProgram) {
    SetScrollInfo(Item(15), {.nMin = 0, .nMax = 99, .nPage = 10, .nPos = 40});
    SCROLLINFO info;
    GetScrollInfo(Item(15), &info);
    EXPECT_EQ(info.nMax, 99);
    EXPECT_EQ(info.nPage, 10U);
    // The arrow at the right end.
    RECT client;
    GetClientRect(Item(15), &client);
    test::Click(Item(15), {client.right - 4, client.bottom / 2});
    EXPECT_EQ(Take().front(), (Event{WM_HSCROLL, 15, SB_LINEDOWN}));
    GetScrollInfo(Item(15), &info);
    EXPECT_EQ(info.nPos, 40) << "the program decides how far a line is";
    // The last position is nMax - nPage + 1 = 99 - 10 + 1 = 90, where the final page ends at 99,
    // so 95 is cut back to 90 and that is returned.
    EXPECT_EQ(SetScrollInfo(Item(15), {.fMask = SIF_POS, .nPos = 95}), 90);
}

TEST_F(ControlsTest, UpDownChangesItsField) {
    SetDlgItemText(m_dialog, 17, "8");
    const int scale = GetWindowScale(m_dialog);
    // The point lies in the upper arrow and is scaled to device pixels. The first click goes from
    // 8 to 9, the other two meet max=9 and change nothing.
    for (int i = 0; i < 3; ++i) test::Click(Item(18), {5 * scale, 4 * scale});
    EXPECT_EQ(GetDlgItemText(m_dialog, 17), "9");
    EXPECT_EQ(Send(18, UDM_GETPOS), 9);
}

TEST_F(ControlsTest, ADoubleClickSelectsAWholeNumber) {
    const HWND field = Item(17);
    RECT client;
    GetClientRect(field, &client);
    for (const char* const number : {"0.33", "0,5"}) {
        // The clicks fall on digits and on the separator alike. Were only the 33 of 0.33 selected,
        // the replacement would leave 0.-1.5.
        for (int x = 1; x < client.right / 2; x += 3) {
            SetWindowText(field, number);
            test::DoubleClick(field, {x, client.bottom / 2});
            SendMessage(field, EM_REPLACESEL, 0, reinterpret_cast<intptr_t>("-1.5"));
            EXPECT_EQ(GetWindowText(field), "-1.5") << number << " at " << x;
        }
    }
}

TEST_F(ControlsTest, RadioButtonsStayInTheirSets) {
    CheckRadioButton(m_dialog, 20, 21, 21);
    test::Click(Item(22));
    test::Click(Item(23));
    std::string state;
    for (int id = 20; id <= 23; ++id) state += IsDlgButtonChecked(m_dialog, id) ? '1' : '0';
    EXPECT_EQ(state, "0101");
    CheckRadioButton(m_dialog, 20, 21, 0);
    EXPECT_FALSE(IsDlgButtonChecked(m_dialog, 21));
    test::Click(Item(24));
    EXPECT_TRUE(IsDlgButtonChecked(m_dialog, 24));
    EXPECT_EQ(Take(), (std::vector<Event>{{WM_COMMAND, 22, BN_CLICKED},
                                          {WM_COMMAND, 23, BN_CLICKED},
                                          {WM_COMMAND, 24, BN_CLICKED}}));
}

TEST_F(ControlsTest, SwitchesStayPressedWhenTheFocusPasses) {
    Send(26, BM_SETSTATE, true);
    SetFocus(Item(26));
    SetFocus(Item(17));
    EXPECT_TRUE(Send(26, BM_GETSTATE) & BST_PUSHED);
    Send(26, BM_SETSTATE, false);
    EXPECT_FALSE(Send(26, BM_GETSTATE) & BST_PUSHED);
}

TEST_F(ControlsTest, TabsTellThatTheyHaveChanged) {
    SendMessage(Item(30), TCM_INSERTITEM, 0, "General");
    SendMessage(Item(30), TCM_INSERTITEM, 1, "Frame");
    EXPECT_EQ(Send(30, TCM_GETCURSEL), 0);
    RECT tab;
    SendMessage(Item(30), TCM_GETITEMRECT, 1, &tab);
    test::Click(Item(30), {(tab.left + tab.right) / 2, (tab.top + tab.bottom) / 2});
    EXPECT_EQ(Send(30, TCM_GETCURSEL), 1);
    EXPECT_EQ(Take(), (std::vector<Event>{{WM_NOTIFY, 30, TCN_SELCHANGE}}));
    RECT page{0, 0, 200, 80};
    SendMessage(Item(30), TCM_ADJUSTRECT, 0, &page);
    EXPECT_GE(page.top, tab.bottom);
    EXPECT_LT(page.bottom, 80 * GetWindowScale(m_dialog));
}

TEST_F(ControlsTest, OwnerDrawnItemsAreDrawnByTheDialog) {
    SendMessage(Item(12), CB_ADDSTRING, 0, "x");
    Send(12, CB_SETCURSEL, 0);
    gDrawn.clear();
    RECT client;
    GetClientRect(Item(12), &client);
    EXPECT_EQ(test::PixelOf(Item(12), {client.right / 3, client.bottom / 2}), RGB(255, 0, 0));
    EXPECT_EQ(gDrawn, std::vector<int>{0});
    EXPECT_EQ(test::PixelOf(Item(25), {5, 5}), RGB(255, 0, 0));

    for (const char* const line : {"a", "b"}) SendMessage(Item(19), LB_ADDSTRING, 0, line);
    test::Pump();
    // The drawing caused by adding is finished before the record is cleared, so what follows comes
    // from the one InvalidateRect: each entry once, from top to bottom.
    gDrawn.clear();
    InvalidateRect(Item(19));
    test::Pump();
    EXPECT_EQ(gDrawn, (std::vector<int>{0, 1}));
}

TEST_F(ControlsTest, TooltipsAskTheirOwnerForTheText) {
    // No text is given, so it is asked of the owner by TTN_NEEDTEXT. The tool below has its own
    // text and a rectangle, which (3, 3) is inside and (7, 3) outside.
    AddTool({.owner = m_dialog, .control = Item(24)});
    AddTool({.owner = m_dialog, .id = 99, .rect = {0, 0, 5, 5}, .text = "Corner"});
    EXPECT_EQ(test::TipAt(Item(24), {3, 3}), "Tip of " + std::to_string(Item(24).Param()));
    EXPECT_EQ(test::TipAt(m_dialog, {3, 3}), "Corner");
    EXPECT_EQ(test::TipAt(m_dialog, {7, 3}), "");
    RemoveTools(m_dialog);
    EXPECT_EQ(test::TipAt(Item(24), {3, 3}), "");
}

TEST_F(ControlsTest, Menus) {
    const HMENU menu = CreatePopupMenu();
    const HMENU submenu = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, 100, "Open\tCtrl+O");
    AppendMenu(menu, MF_SEPARATOR);
    AppendMenu(submenu, MF_STRING | MF_GRAYED, 200, "Grey");
    AppendMenu(submenu, MF_STRING, 201, "Blue");
    AppendMenu(menu, submenu, "Colour");
    AppendMenu(menu, MF_STRING, 101, "Cats&dogs");
    EXPECT_EQ(test::ShownMenuText(menu, 3), "Cats&dogs");
    // The id is looked for in submenus too, and the answer is the state before the call: 0 here,
    // then MF_CHECKED, since position 1 of the submenu is the same entry 201.
    EXPECT_EQ(CheckMenuItem(menu, 201, MF_CHECKED), 0);
    EXPECT_EQ(CheckMenuItem(submenu, 1, MF_BYPOSITION | MF_UNCHECKED), MF_CHECKED);
    for (const auto& [answer, result] : {std::pair{201, 201}, {200, 0}, {0, 0}, {100, 100}}) {
        test::AnswerMenu(answer);
        EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 0, 0, m_dialog), result);
    }
    const int handles = test::LiveHandles();
    DestroyMenu(menu);
    // The submenu is destroyed with the menu that holds it, hence two handles.
    EXPECT_EQ(test::LiveHandles(), handles - 2);
}

}  // namespace
}  // namespace qm
