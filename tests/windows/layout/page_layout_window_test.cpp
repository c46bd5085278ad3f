/*
 * Drives the page layout window with scripted mouse, keys, menus, alerts and file dialogs, and
 * checks the layout that results. The fixture holds an OpenLayout, with the pages, their undo and
 * the settings, and a PageWindow that shows it; the changed callback brings a change to the
 * window. Tests give places in millimetres, which are turned into pixels of the page's item. Those
 * of the whole window first call TearDown, then open the modal window on the same store, and make
 * a new OpenLayout at the end.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "dialogs/layout_general_page.h"
#include "dialogs/layout_panel.h"
#include "dialogs/layout_templates_page.h"
#include "dialogs/page_window.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/color/icm_transform.h"
#include "engine/color/standard_profiles.h"
#include "engine/layout/frame_pictures.h"
#include "engine/layout/layout_document.h"
#include "engine/layout/layout_frame_drags.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/rich_text.h"
#include "platform/test.h"
#include "platform/test_desktop.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/canceller.h"
#include "support/data_home.h"
#include "support/pdf_pages.h"
#include "support/tagged_picture.h"
#include "support/temp_folder.h"
#include "support/tiff_fixture.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/layout_panel.h"
#include "windows/layout/layout_window.h"
#include "windows/layout/page_window.h"
#include "windows/layout/templates_page.h"
#include "windows/print/printer_settings.h"

namespace qm {
using namespace dialogs::page_window;
namespace {

// The tag under which the tests write when a picture was taken, as text like "2026:12:27
// 08:00:01".
constexpr int kTimeTaken = 36867;

// Finds an open window by the number of its dialog template. Without a match the answer is a null
// window, so it is of use only while the modal window is open.
HWND WindowOf(int dialog) {
    for (const HWND window : TopLevelWindows()) {
        if (GetDialogId(window) == dialog) return window;
    }
    return HWND();
}

// The page window without its panel.
class PageWindowTest : public testing::Test {
 protected:
    void SetUp() override {
        // The store lies in the folder of this test, so no layout of another test is read. It has
        // to be open before the OpenLayout is made.
        ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
        m_picture = m_temp.File("boat.tif");
        test::WriteTiff(m_picture, {300, 200, 3, 8});
        m_open = std::make_unique<OpenLayout>(LayoutOffer());
        m_window = std::make_unique<PageWindow>(
            HWND(), *m_open,
            PageWindow::Events{.quit = [this] { ++m_quits; },
                               .selectedPictures = [this] { return m_selected; },
                               .stepScale = [](int) {}});
        m_window->Open();
        m_open->changed = [this] { m_window->ShowLayout(); };
        // Without snapping a frame lands where the mouse puts it, so the places can be worked out.
        // The test of the guides turns it on again.
        m_open->layout.snapEnabled = false;
        test::Pump();
    }
    void TearDown() override {
        // The callback uses m_window, so it is emptied first, and the window goes before the
        // layout that it refers to. This line needs an OpenLayout: a test that calls TearDown
        // itself leaves m_open null and has to make a new one before it ends, because gtest calls
        // TearDown again.
        m_open->changed = [] {};
        m_window = nullptr;
        m_open = nullptr;
        gPreferenceFile.Close();
    }

    HWND Item(int id) const { return GetDlgItem(m_window->Window(), id); }
    // Pixels of the page's item.
    double Scale() const {
        RECT rect;
        GetClientRect(Item(kPage), &rect);
        // An item 594 pixels high for paper of 297 mm gives 2 pixels per millimetre. The zoom
        // isn't part of this, so tests of text on a zoomed page give their points in pixels.
        return rect.bottom / m_open->paper.height;
    }
    POINT At(double x, double y) const {
        // Adding a half before the cast rounds to the nearest pixel instead of cutting off.
        return {static_cast<int>(x * Scale() + 0.5), static_cast<int>(y * Scale() + 0.5)};
    }
    // Presses a control and lets go at another point of the screen. Each look at the keys takes one
    // entry of the script; how many looks come before the drag is the window's matter.
    void Drag(HWND item, POINT from, POINT toScreen, std::vector<int> keys = {}) {
        // The start is given in pixels of the control and the end in pixels of the screen, since a
        // drag may end over another control, such as the tab of a page.
        POINT start = from;
        ClientToScreen(item, &start);
        std::vector<int> held = keys;
        held.push_back(VK_LBUTTON);
        // Eight looks find the button down at the start and eight find it down at the end. The
        // last entry lets go of the button while the other keys, such as Shift, are still held.
        std::vector<test::Input> script(8, {start, held});
        script.insert(script.end(), 8, {toScreen, held});
        script.push_back({toScreen, keys});
        test::Script(std::move(script));
        // The window looks at the keys while it handles the press, so the script must be in place
        // before it.
        test::Press(item, from);
        test::Script({{toScreen}});
        test::Release(item, from);
        test::Script({});
        test::Pump();
    }
    POINT OnScreen(double x, double y) const {
        POINT point = At(x, y);
        ClientToScreen(Item(kPage), &point);
        return point;
    }
    void Drag(DoublePoint from, DoublePoint to, std::vector<int> keys = {}) {
        // The form for drags within the page: both points are millimetres on the paper.
        Drag(Item(kPage), At(from.x, from.y), OnScreen(to.x, to.y), std::move(keys));
    }
    void DoubleClick(double x, double y) { DoubleClick(At(x, y)); }
    void DoubleClick(POINT point) {
        POINT onScreen = point;
        ClientToScreen(Item(kPage), &onScreen);
        test::Script({{onScreen}});  // the button is up at the next look
        test::DoubleClick(Item(kPage), point);
        test::Script({});
        test::Pump();
    }
    uint32_t Add(const DoubleRect& rect, bool isSelected = false) {
        // The frame goes into the layout directly and not through Edit, so it makes no undo step:
        // the first undo of a test takes back what the test did. The window learns of it by the
        // call of changed.
        LayoutFrame frame = MakePictureFrame({m_picture, {300, 200}, 300, {}}, {});
        SetFrameRect(frame, rect);
        frame.isSelected = isSelected;
        const uint32_t number = AppendFrame(m_open->layout, frame);
        m_open->changed();
        return number;
    }
    void WriteGrey(uint8_t level) const {
        test::TestPicture picture(300, 200, 3, 8);
        // One level for the three colours of each pixel gives a plain grey, which can be
        // recognized by any single byte.
        std::ranges::fill(picture.samples, level);
        test::WriteTiff(m_picture, picture);
    }
    // The number must belong to a frame that is still there. The reference is into the list of
    // frames, so it shouldn't be kept over a change of that list.
    const LayoutFrame& Frame(uint32_t number) const { return *m_open->layout.FindFrame(number); }

    test::TempFolder m_temp;
    test::DataHome m_home;
    std::string m_picture;
    std::vector<std::string> m_selected;
    int m_quits = 0;
    std::unique_ptr<OpenLayout> m_open;
    std::unique_ptr<PageWindow> m_window;
};

TEST_F(PageWindowTest, MovesAFrameWithTheMouseAndTakesItBack) {
    const uint32_t frame = Add({20, 30, 60, 40});
    Drag({50, 50}, {90, 120});
    // The mouse moves in whole pixels, so a place can be off by what one pixel covers in
    // millimetres. The drag goes 40 mm across and 70 down: 20 becomes 60, and 30 becomes 100.
    const double pixel = 1 / Scale();
    EXPECT_NEAR(Frame(frame).pageRectMm.x, 60, pixel);
    EXPECT_NEAR(Frame(frame).pageRectMm.y, 100, pixel);
    EXPECT_EQ(Frame(frame).pageRectMm.width, 60) << "moving changes no size";
    EXPECT_TRUE(Frame(frame).isSelected);
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_EQ(Frame(frame).pageRectMm.x, 20);
    // As in the tool dialogs, a second undo does the change again.
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_NEAR(Frame(frame).pageRectMm.x, 60, pixel);
}

TEST_F(PageWindowTest, EscapeGivesUpADrag) {
    const uint32_t frame = Add({20, 30, 60, 40});
    Drag({50, 50}, {90, 120});
    const PageLayout moved = m_open->layout;
    // Marks the pages as saved, so that IsUnsaved below would show anything the given-up drag left
    // behind.
    m_open->SetSavedDocument(m_temp.File("album.xml"));
    // The key is posted before the drag begins and waits in the queue until the drag comes upon
    // it.
    test::PostKey(VK_ESCAPE);
    Drag({90, 120}, {50, 60});
    EXPECT_EQ(m_open->layout, moved);
    EXPECT_FALSE(m_open->IsUnsaved());
    // The first drag is taken back, from 60 to 20: a drag that was given up must not replace the
    // undo point of the one before.
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_EQ(Frame(frame).pageRectMm.x, 20);
}

TEST_F(PageWindowTest, OtherPaperForAMomentCanBeUndone) {
    const uint32_t frame = Add({100, 250, 60, 40});
    const auto choosePaper = [&](double height) {
        // The printer alone knows the new size after this; TakePrinter brings it into the layout,
        // which then moves frames that would lie off the paper.
        m_open->printer.SetPaperSize({210, height});
        m_open->TakePrinter();
    };
    for (const double height : {230.0, 220.0}) {
        choosePaper(height);
        EXPECT_LT(Frame(frame).pageRectMm.y, height);
    }
    choosePaper(297);
    // The paper went from 297 to 230, 220 and back, and one undo still finds the 250. The changes
    // of paper share the undo point from before the first one; with a point for each, the place on
    // the smaller paper would come back.
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_EQ(Frame(frame).pageRectMm.y, 250);
}

// The sizes of the print don't depend on what happens on the screen.
TEST_F(PageWindowTest, ZoomAndWindowSizeChangeNoFrame) {
    // Broken numbers, so that rounding to pixels anywhere on the way would show.
    Add({20.123, 30.456, 150, 100});
    const PageLayout before = m_open->layout;
    for (int i = 0; i < 20; ++i) {
        // The answer has to be there before the click that opens the menu. Entries 1 to 4 take
        // turns, five times each, while the window grows from 600 to 923 pixels across and shrinks
        // from 700 to 453 down.
        test::AnswerMenu(1 + i % 4);
        test::Click(Item(kZoom));
        MoveWindow(m_window->Window(), 0, 0, 600 + 17 * i, 700 - 13 * i);
        test::Pump();
    }
    EXPECT_EQ(m_open->layout, before);
}

TEST_F(PageWindowTest, ShowsTheWholePageAfterAZoom) {
    Add({20, 30, 60, 40});
    const auto colors = [this] {
        test::Pump();
        const DrawingContext dc(Item(kPage));
        std::vector<COLORREF> found;
        // Forty points from 0 to 195 mm, all 50 mm below the top. The frame reaches from 20 to 80
        // mm across and from 30 to 70 down, so the line runs through it.
        for (int i = 0; i < 40; ++i) found.push_back(GetPixel(dc, At(i * 5, 50).x, At(0, 50).y));
        return found;
    };
    // The picture, which is black, is read on another thread.
    EXPECT_TRUE(test::PumpUntil([&] { return std::ranges::count(colors(), RGB(0, 0, 0)) > 0; }));
    const std::vector<COLORREF> before = colors();
    test::AnswerMenu(6);  // 200 %
    test::Click(Item(kZoom));
    EXPECT_NE(colors(), before);
    test::AnswerMenu(1);
    // Entry 1 shows the whole page again, so the same forty pixels have to return. A scroll
    // position left over from 200 % would shift them.
    test::Click(Item(kZoom));
    EXPECT_EQ(colors(), before);
}

TEST_F(PageWindowTest, ShowsPicturesInTheirOwnColours) {
    const ColorProfile wide = GetStandardProfile(StandardSpace::kWideRgb);
    test::TestPicture picture(300, 200, 3, 8);
    // Every third sample is the red one; green and blue stay 0.
    for (size_t i = 0; i < picture.samples.size(); i += 3) picture.samples[i] = 150;
    picture.profile = wide.GetProfileBytes();
    test::WriteTiff(m_picture, picture);
    Add({20, 30, 60, 40});
    // The expected colour is a single pixel taken through the same profiles, from wide RGB to
    // sRGB. ConvertColors works in place, so afterwards this array holds what the screen should
    // show.
    std::array<uint8_t, 3> pixel{150, 0, 0};
    const auto toScreen =
        CreateIcmTransform(wide, GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(toScreen && ConvertColors(*toScreen, PlanarRows(pixel.data(), 1, 1, 3)));
    // Kept outside the loop so that a failure can print the last colour seen. The picture is read
    // on another thread, so the first looks may find something else.
    COLORREF shown = 0;
    EXPECT_TRUE(test::PumpUntil([&] {
        shown = GetPixel(DrawingContext(Item(kPage)), At(50, 50).x, At(50, 50).y);
        return shown == RGB(pixel[0], pixel[1], pixel[2]);
    })) << GetRValue(shown)
        << " " << GetGValue(shown) << " " << GetBValue(shown);
}

TEST_F(PageWindowTest, ResizesByACornerAndTurnsByTheHandle) {
    const uint32_t frame = Add({20, 30, 60, 40}, true);
    // The lower right corner moves by 30 and 20 mm: 60 by 40 becomes 90 by 60, with the sides
    // still at 3 to 2.
    Drag({80, 70}, {110, 90});
    const double pixel = 2 / Scale();
    EXPECT_NEAR(Frame(frame).pageRectMm.width, 90, pixel);
    EXPECT_NEAR(Frame(frame).pageRectMm.height, 60, pixel);
    // The handle stands 20 units of the window's scale beside the right edge; dividing by Scale
    // turns that into millimetres.
    const double handle = 20 * GetWindowScale(Item(kPage)) / Scale();
    // The frame now reaches from 20 to 110 across and from 30 to 90 down, so its middle is at 65,
    // 60. Going from the right of it to a point straight below is a quarter turn, and with Shift
    // the angle is exactly 90 in spite of whole pixels.
    Drag({110 + handle, 60}, {65, 200}, {VK_SHIFT});
    EXPECT_EQ(Frame(frame).angle, 90);
}

TEST_F(PageWindowTest, SnapsToGuidesThatComeOutOfTheRuler) {
    Drag(Item(kAcrossRuler), {5, 5}, OnScreen(0, 100));
    ASSERT_EQ(m_open->layout.guides.size(), 1u);
    EXPECT_TRUE(m_open->layout.guides[0].isHorizontal);
    // The drag out of the ruler ends on a whole pixel; the exact 100 makes the comparison below
    // possible.
    m_open->layout.guides[0].position = 100;
    m_open->layout.snapEnabled = true;
    const uint32_t frame = Add({20, 30, 60, 40});
    // 70 mm would bring the top edge to 100, and another 1.5 pixels take it past the guide.
    // Snapping has to pull it back to exactly 100.
    Drag({50, 50}, {50, 50 + 70 + 1.5 / Scale()});
    EXPECT_DOUBLE_EQ(Frame(frame).pageRectMm.y, 100);

    // A click on a guide, or beside everything, moves nothing and leaves what undo takes back.
    Drag({150, 100}, {150, 100});
    EXPECT_EQ(m_open->layout.guides[0].position, 100);
    // The click on the guide took no undo point, so undo still finds the move of the frame and
    // returns it to 30.
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_EQ(Frame(frame).pageRectMm.y, 30);
}

TEST_F(PageWindowTest, APictureFallsIntoThePlaceOfATemplateAndOntoAnotherPage) {
    LayoutFrame slot;
    slot.isTemplateFrame = true;
    slot.pageRectMm = slot.pictureRectMm = {100, 150, 60, 40};
    const uint32_t place = AppendFrame(m_open->layout, slot);
    const uint32_t frame = Add({20, 30, 60, 40});
    // The frame is held at its middle and let go in the middle of the place.
    Drag({50, 50}, {130, 170});
    EXPECT_EQ(Frame(frame).linkedLayer, place);
    // The tolerance is far below a pixel: the frame takes the place of the template and not that
    // of the mouse.
    EXPECT_NEAR(Frame(frame).pageRectMm.x, 100, 1e-9);

    test::Click(Item(kAddPage));
    EXPECT_EQ(m_open->layout.pageCount, 2);
    // Shows the first page, where the frame is, so that the drag starts on it.
    m_open->GoToPage(1);
    RECT strip;
    GetWindowRect(Item(kPageStrip), &strip);
    const int scale = GetWindowScale(Item(kPageStrip));
    // A point on the tab of the second page: the distance from the left grows with the window's
    // scale, and the height is the middle of the strip.
    const POINT secondTab{strip.left + (16 + 29 + 15) * scale, (strip.top + strip.bottom) / 2};
    Drag(Item(kPage), At(130, 170), secondTab);
    EXPECT_EQ(Frame(frame).page, 2);
    EXPECT_EQ(Frame(place).page, 1);
    // The place stays on its page and is free again, which is what a link of 0 means.
    EXPECT_EQ(Frame(place).linkedLayer, 0u);

    // From the file manager, too; the page that is shown stays the same, also after undo.
    POINT tab = secondTab;
    // DropOn takes a point of the window's client area, while the strip was measured on the
    // screen.
    ScreenToClient(m_window->Window(), &tab);
    test::DropOn(m_window->Window(), tab, {FilesTransfer({m_picture})});
    EXPECT_EQ(FramesOnPage(m_open->layout, 2).size(), 2u);
    EXPECT_EQ(m_open->layout.currentPage, 1);
    m_open->Undo();
    EXPECT_EQ(FramesOnPage(m_open->layout, 2).size(), 1u);
    EXPECT_EQ(m_open->layout.currentPage, 1);
}

TEST_F(PageWindowTest, TakesPicturesFromTheListAndFromTheFileManager) {
    // The window asks for the selection when the tool is clicked. Of the two files one doesn't
    // exist, and the other one must be placed all the same.
    m_selected = {m_picture, m_temp.File("missing.tif")};
    test::Click(Item(kAddTool));
    EXPECT_EQ(m_open->layout.frames.size(), 1u);
    RECT page;
    GetWindowRect(Item(kPage), &page);
    POINT point{page.left + 20, page.top + 20};
    ScreenToClient(m_window->Window(), &point);
    test::DropOn(m_window->Window(), point, {FilesTransfer({m_picture})});
    ASSERT_EQ(m_open->layout.frames.size(), 2u);
    EXPECT_NEAR(m_open->layout.frames[1].pageRectMm.x, 20 / Scale(), 2 / Scale());
}

TEST_F(PageWindowTest, ATextIsTypedWhereItStands) {
    const uint32_t frame = Add({20, 30, 60, 40});
    DoubleClick(50, 50);
    const HWND edit = Item(TextEditor::kItem);
    ASSERT_TRUE(edit);
    test::Type(edit, "At <%fileName>?");
    // While typing goes on, Ctrl+Z belongs to the edit. If the window took it, the editor would
    // close or the layout would change.
    test::Key(edit, 'Z', MK_CONTROL);
    EXPECT_TRUE(IsWindow(edit)) << "undoes what was typed";
    SelectText(edit);
    test::Type(edit, "At <%fileName>");
    // Here Escape ends the typing and keeps the text, unlike a drag, which it gives up.
    test::Key(edit, VK_ESCAPE);
    EXPECT_FALSE(IsWindow(Item(TextEditor::kItem)));
    // Two forms are kept: the text with its fields filled in, which is shown, and below it the one
    // with the fields as typed, from which it can be filled again.
    EXPECT_EQ(PlainText(Frame(frame).innerText.text), "At boat.tif");
    EXPECT_EQ(Frame(frame).innerText.plainText, "At <%fileName>");
    EXPECT_TRUE(Frame(frame).outerText.IsEmpty());
}

TEST_F(PageWindowTest, TypingEndsWhenItsFrameIsGone) {
    Add({20, 30, 60, 40});
    DoubleClick(50, 50);
    ASSERT_TRUE(Item(TextEditor::kItem));
    // The change doesn't come from the window. It has to notice that the frame of its editor is
    // gone and close the editor, as there is nothing left to write the text into.
    m_open->Edit([&] { m_open->layout.frames.clear(); });
    EXPECT_FALSE(IsWindow(Item(TextEditor::kItem)));
}

TEST_F(PageWindowTest, ManyPicturesGetOneTextWithTheirOwnFields) {
    const std::string other = m_temp.File("house.tif");
    test::WriteTiff(other, {300, 200, 3, 8});
    Add({20, 30, 60, 40});
    // Both frames are made with boat.tif; another path gives the first one a different value for
    // the field.
    m_open->layout.frames[0].picturePath = other;
    Add({20, 130, 60, 40});
    m_open->prefs.imageTextChoice = 3;
    constexpr int kManyTexts = 16;  // entries without lines
    test::AnswerMenu(kManyTexts);
    // The point lies beside both frames, so the menu isn't about one picture.
    test::Click(Item(kPage), At(150, 250), VK_RBUTTON);
    test::Pump();
    const HWND edit = Item(TextEditor::kItem);
    ASSERT_TRUE(edit);
    test::Type(edit, "<%fileName>");
    m_window->EndTextEditing();
    // The field was typed once, but each frame fills it with its own name.
    EXPECT_EQ(PlainText(m_open->layout.frames[0].outerText.text), "house.tif");
    EXPECT_EQ(PlainText(m_open->layout.frames[1].outerText.text), "boat.tif");

    // Who only looks changes nothing.
    test::AnswerMenu(kManyTexts);
    test::Click(Item(kPage), At(150, 250), VK_RBUTTON);
    test::Pump();
    ASSERT_TRUE(Item(TextEditor::kItem));
    // Opening the editor for many and closing it must not write the text of one picture into the
    // others.
    m_window->EndTextEditing();
    EXPECT_EQ(PlainText(m_open->layout.frames[0].outerText.text), "house.tif");
    EXPECT_EQ(PlainText(m_open->layout.frames[1].outerText.text), "boat.tif");
}

// Nothing is selected, and nobody has chosen whom the text is for.
TEST_F(PageWindowTest, ATextForManyReachesThoseThatAreThere) {
    const std::string other = m_temp.File("house.tif");
    test::WriteTiff(other, {300, 200, 3, 8});
    Add({20, 30, 60, 40});
    m_open->layout.frames[0].picturePath = other;
    Add({20, 130, 60, 40});
    constexpr int kManyTexts = 16;  // entries without lines
    // Opens the common editor by the menu and returns its window. The editor is gone after
    // EndTextEditing, so each round has to use the new handle.
    const auto begin = [&] {
        test::AnswerMenu(kManyTexts);
        test::Click(Item(kPage), At(150, 250), VK_RBUTTON);
        test::Pump();
        return Item(TextEditor::kItem);
    };
    test::Type(begin(), "<%fileName>");
    m_window->EndTextEditing();
    const HWND edit = begin();
    // 99 is beyond the end of the text, so the caret goes to its end and nothing is selected. The
    // new words are added to what is there.
    SelectText(edit, 99, 99);
    test::Type(edit, ", 2026");
    m_window->EndTextEditing();
    // Both parts are there, and the name still differs by frame: the second round kept the field
    // as a field and didn't take the filled-in name of one picture.
    EXPECT_EQ(PlainText(m_open->layout.frames[0].outerText.text), "house.tif, 2026");
    EXPECT_EQ(PlainText(m_open->layout.frames[1].outerText.text), "boat.tif, 2026");
}

TEST_F(PageWindowTest, WhatIsTypedOnAZoomedPageCanBeSeen) {
    Add({20, 30, 170, 240});
    test::AnswerMenu(6);  // 200 %
    test::Click(Item(kZoom));
    DoubleClick({100, 100});
    const HWND edit = Item(TextEditor::kItem);
    ASSERT_TRUE(edit);
    const auto isInView = [&] {
        RECT page, text;
        GetWindowRect(Item(kPage), &page);
        GetWindowRect(edit, &text);
        // An editor cut down to a narrow strip would also lie inside the page, so it has to be
        // more than 20 pixels wide as well.
        return text.right - text.left > 20 && text.left >= page.left && text.top >= page.top &&
               text.right <= page.right && text.bottom <= page.bottom;
    };
    EXPECT_TRUE(isInView());
    test::Wheel(Item(kPage), {5, 5}, 100);
    // Makes sure that the wheel has really moved the editor out of view; otherwise the check after
    // the typing would prove nothing.
    EXPECT_FALSE(isInView());
    test::Type(edit, "Words");
    EXPECT_TRUE(isInView());
}

TEST_F(PageWindowTest, AZoomedPageStaysWhenATextIsBegunThatIsInView) {
    Add({20, 30, 170, 240});
    test::AnswerMenu(6);  // 200 %
    test::Click(Item(kZoom));
    const auto place = [this] {
        // The position of the scroll bar tells whether the page has moved.
        SCROLLINFO info;
        GetScrollInfo(Item(kDownBar), &info);
        return info.nPos;
    };
    DoubleClick({100, 100});
    test::Type(Item(TextEditor::kItem), "Words");
    test::Key(Item(TextEditor::kItem), VK_ESCAPE);
    const int before = place();
    // The page must not be at its top here, or a jump back to the top would go unseen below.
    EXPECT_GT(before, 0);
    DoubleClick({100, 100});
    // The second double click is at the same pixel, and the place is in view already, so opening
    // the editor has no reason to scroll.
    ASSERT_TRUE(Item(TextEditor::kItem));
    EXPECT_EQ(place(), before);
}

// Whatever the language, all of its buttons lie inside a window of any size.
TEST_F(PageWindowTest, TheFormatBarFitsIntoTheWindow) {
    Add({20, 30, 60, 40}, true);
    for (const int width : {1200, 520, 300}) {
        ResizeWindow(m_window->Window(), width, 650);
        test::Pump();
        DoubleClick(50, 50);
        ASSERT_TRUE(Item(TextEditor::kItem));
        RECT client;
        GetClientRect(m_window->Window(), &client);
        int buttons = 0;
        for (const HWND child : ChildWindows(m_window->Window())) {
            // The buttons sit one level deeper, in a child window made from dialog 572; other
            // children of the window are passed over.
            if (GetDialogId(child) != 572) continue;
            for (const HWND button : ChildWindows(child)) {
                RECT rect;
                if (!IsWindowVisible(button) || !GetWindowRect(button, &rect)) continue;
                // From the screen into the client area of the window, so that 0 and client.right
                // are the edges to compare with.
                MapWindowPoints(HWND(), m_window->Window(), &rect);
                EXPECT_GE(rect.left, 0) << GetDlgCtrlID(button) << " at " << width;
                EXPECT_LE(rect.right, client.right) << GetDlgCtrlID(button) << " at " << width;
                ++buttons;
            }
        }
        // Without a lower limit the test would also pass if no button had been found.
        EXPECT_GE(buttons, 12);
        // The bar comes with the editor, so it is closed here and opened anew at the next width.
        m_window->EndTextEditing();
    }
}

TEST_F(PageWindowTest, WorkWithoutAPauseIsStored) {
    const uint32_t frame = Add({20, 30, 60, 40});
    // It is a little later each time that somebody looks.
    m_open->readClock = [time = m_open->readClock()]() mutable { return time += 100; };
    for (int i = 0; i < 40; ++i) {
        // Forty steps of 0.1 mm make 4 mm, with no rest between them. A store that waits for a
        // pause would never be written, and StoreNow isn't called here on purpose.
        m_open->Edit([&] { Offset(*m_open->layout.FindFrame(frame), 0.1, 0); });
        m_open->StoreIfDue();
    }
    const auto stored = LoadStoredLayout(gPreferenceFile);
    ASSERT_TRUE(stored && stored->frames.size() == 1);
    // Any place beyond 20 will do: it shows that one of the steps was stored, whichever it was.
    EXPECT_GT(stored->frames[0].pageRectMm.x, 20);
}

TEST_F(PageWindowTest, TheTextToolIsOnOnlyWhenItWasChosen) {
    const auto isPressed = [&] { return IsItemChecked(m_window->Window(), kTextTool); };
    test::Click(Item(kTextTool));  // the menu is closed without a choice
    EXPECT_FALSE(isPressed());
    test::AnswerMenu(3);
    test::Click(Item(kTextTool));
    EXPECT_TRUE(isPressed());
}

TEST_F(PageWindowTest, EscapeAndUndoGiveUpWhatIsAtWorkAndNotTheWindow) {
    using dialogs::layout_general_page::kScale;
    LayoutPanel panel(
        m_window->Window(), *m_open,
        {.quit = [this] { ++m_quits; },
         .leaveText = [] {},
         .pageKey = [this](const KeyInput& key) { return m_window->HandleSharedKey(key); },
         .paperChanged = [] {},
         .colorsChanged = [] {}});
    panel.Open();
    // Two windows show the layout now, and both have to hear of a change.
    m_open->changed = [&] {
        m_window->ShowLayout();
        panel.ShowLayout();
    };
    const uint32_t frame = Add({20, 30, 60, 40}, true);
    // A change made before the typing. Ctrl+Z in the field has to leave it alone, which the
    // comparison with the layout below checks.
    m_open->Edit([&] { Offset(*m_open->layout.FindFrame(frame), 10, 0); });
    const PageLayout before = m_open->layout;
    HWND scale;
    for (const HWND control : ChildWindows(panel.Window()))
        if (GetDlgCtrlID(control) == kScale) scale = control;
    const std::string shown = GetWindowText(scale);
    for (const bool byEscape : {true, false}) {
        SetFocus(scale);
        SelectText(scale);
        test::Type(scale, "44");
        // If the typing had not arrived, the old text would be there anyway and the rest would
        // prove nothing.
        ASSERT_EQ(GetWindowText(scale), "44");
        byEscape ? test::Key(scale, VK_ESCAPE) : test::Key(scale, 'Z', MK_CONTROL);
        EXPECT_EQ(GetWindowText(scale), shown);
        EXPECT_EQ(m_open->layout, before);
    }
    test::AnswerMenu(3);
    test::Click(Item(kTextTool));
    // The first Escape only puts the tool away. The count of quits below shows that neither the
    // panel nor the window took one of these keys as a wish to close.
    test::Key(Item(kPage), VK_ESCAPE);
    EXPECT_FALSE(IsItemChecked(m_window->Window(), kTextTool));
    EXPECT_EQ(m_quits, 0);
    // The panel is a local of this test, so the callback must let go of it before the panel is
    // gone and TearDown begins.
    m_open->changed = [this] { m_window->ShowLayout(); };
}

TEST_F(PageWindowTest, SeveralFramesFallWhereTheMouseLetsThemGo) {
    LayoutFrame slot;
    slot.isTemplateFrame = true;
    slot.pageRectMm = slot.pictureRectMm = {100, 150, 60, 40};
    const uint32_t place = AppendFrame(m_open->layout, slot);
    const uint32_t first = Add({20, 30, 30, 20}, true), second = Add({20, 60, 30, 20}, true);
    // The frames move by 95 and 130 mm. The first one was held at its middle and falls into the
    // place.
    Drag({35, 40}, {130, 170});
    EXPECT_EQ(Frame(first).linkedLayer, place);
    // The second has no place to fall into and keeps its distance from the mouse: 20 + 95 is 115,
    // and 60 + 130 is 190.
    EXPECT_NEAR(Frame(second).pageRectMm.x, 115, 2 / Scale());
    EXPECT_NEAR(Frame(second).pageRectMm.y, 190, 2 / Scale());
}

TEST_F(PageWindowTest, AnExportedDocumentIsSavedWithItsPictures) {
    Add({20, 30, 60, 40});
    const std::string folder = m_temp.File("export/");
    std::filesystem::create_directory(folder);
    ASSERT_EQ(ExportLayout(m_open->layout, folder + "wall.xml").document, PrefResult::Done);
    constexpr int kSave = 1, kLoad = 4;
    test::AnswerMenu(kLoad);
    // The frame on the page is unsaved, so loading asks first; No goes on without saving.
    test::AnswerAlert(IDNO);
    test::AnswerFile({folder + "wall.xml"});
    test::Click(Item(kDocumentsTool));
    // This picture lies outside the export folder, so saving has to bring a copy of it along.
    Add({20, 130, 60, 40});
    test::AnswerMenu(kSave);
    test::Click(Item(kDocumentsTool));
    // With the folder moved and the original removed, a path to the old places would lead nowhere.
    // Both pictures can be found only if the document has them with it.
    std::filesystem::rename(folder, m_temp.File("moved"));
    std::filesystem::remove(m_picture);
    const auto moved = LoadLayoutDocument(m_temp.File("moved/wall.xml"));
    ASSERT_TRUE(moved && moved->frames.size() == 2);
    for (const LayoutFrame& frame : moved->frames)
        EXPECT_TRUE(std::filesystem::exists(frame.picturePath)) << frame.picturePath;
}

// The numbers of the templates page.
TEST_F(PageWindowTest, AnotherBorderKeepsAGeneratedPageAndIsUndoneInOneStep) {
    using namespace dialogs::layout_templates_page;
    WritableGeneralSettings().generalMeasureUnits = 1;  // centimetres
    LayoutTemplatesPage page(m_window->Window(), *m_open);
    ASSERT_TRUE(page.OpenAsPage());
    ShowWindow(page.Window(), SW_SHOW);
    // The page of templates is open without its panel, so the test has to pass on changes to it.
    m_open->changed = [&] {
        m_window->ShowLayout();
        page.ShowLayout();
    };
    const auto type = [&](int item, const char* text) {
        const HWND edit = GetDlgItem(page.Window(), item);
        SetFocus(edit);
        SelectText(edit);
        test::Type(edit, text);
    };
    const auto slots = [&] { return FramesOnPage(m_open->layout, 1, FrameKind::kSlots).size(); };
    type(kColumns, "99");
    type(kRows, "99");
    test::Click(GetDlgItem(page.Window(), kGenerate));
    // 99 by 99 was cut down to what fits, 2 by 2, and the two fields show the numbers that were
    // used.
    EXPECT_EQ(slots(), 4u) << "no paper has that much room";
    EXPECT_EQ(GetItemText(page.Window(), kColumns), "2");
    EXPECT_EQ(GetItemText(page.Window(), kRows), "2");
    // One picture for each of the four places. After the change of the border none may be free, so
    // the pictures have moved with their places.
    for (int i = 0; i < 4; ++i) m_open->AddPicturesToPage({m_picture});
    type(kBorder, "1.2");
    EXPECT_EQ(slots(), 4u);
    EXPECT_TRUE(FramesOnPage(m_open->layout, 1, FrameKind::kFreeSlots).empty());

    // One size of pictures is counted anew.
    const PageTemplate size{"Size", 0, kPictureTemplate,
                            0,      0, {{0, 0, 90, 130, 0, kPictureElement, {}, {}}}};
    // A narrow border, so that four pictures of 90 by 130 mm fit on the page.
    m_open->prefs.minimumBorder = {5, 5};
    ASSERT_TRUE(m_open->templates.WriteTemplate(size, UserTemplateFile("Size")));
    page.OnTemplateChosen(UserTemplateFile("Size"));
    const PageLayout filled = m_open->layout;
    EXPECT_EQ(slots(), 4u);
    // In centimetres, so 42.5 mm. On paper of 210 by 297 mm such a border on each side leaves 125
    // by 212, room for one picture of 90 by 130 and no longer for four.
    type(kBorder, "4.25");
    EXPECT_LT(slots(), 4u);
    // The number was typed in four keys, and the layout may follow each of them; one undo has to
    // go back to before the first.
    m_open->Undo();
    EXPECT_EQ(m_open->layout, filled);

    type(kRows, "3");
    test::Click(GetDlgItem(page.Window(), kGenerate));
    EXPECT_TRUE(m_open->templates.HasFile(GeneratedTemplateFile(2, 2))) << "new pages may need it";
    m_open->changed = [this] { m_window->ShowLayout(); };
}

TEST_F(PageWindowTest, ATemplateOnAllPagesIsUndoneInOneStep) {
    LayoutTemplatesPage page(m_window->Window(), *m_open);
    ASSERT_TRUE(page.OpenAsPage());
    const PageTemplate size{"Size", 0, kPictureTemplate,
                            0,      0, {{0, 0, 90, 130, 0, kPictureElement, {}, {}}}};
    ASSERT_TRUE(m_open->templates.WriteTemplate(size, UserTemplateFile("Size")));
    page.OnTemplateChosen(UserTemplateFile("Size"));
    m_open->AddPicturesToPage({m_picture});
    // Gives the layout a second page, so that the command has more than one to change.
    m_open->Edit([&] { InsertPage(m_open->layout, 1); });
    const PageLayout before = m_open->layout;
    SendCommand(page.Window(), dialogs::layout_templates_page::kApplyToAll);
    EXPECT_NE(m_open->layout, before);
    // One step for both pages: with a step for each, the other page would keep the template.
    m_open->Undo();
    EXPECT_EQ(m_open->layout, before);
}

TEST_F(PageWindowTest, TheFirstDocumentIsSavedAmongThePictures) {
    constexpr int kSave = 1;
    test::AnswerMenu(kSave);
    // The line break confirms the dialog. Neither a folder nor an ending is typed: the window
    // supplies the folder of pictures and ".xml".
    test::TypeIntoFileDialog("Wedding\n");
    test::Click(Item(kDocumentsTool));
    EXPECT_EQ(m_open->prefs.documentPath, GetPicturesFolder().value() + "Wedding.xml");
}

TEST_F(PageWindowTest, AFileThatIsNoLayoutChangesNothing) {
    Add({20, 30, 60, 40});
    const PageLayout before = m_open->layout;
    const std::string wrong = m_temp.File("wrong.xml"), right = m_temp.File("right.xml");
    // Well-formed XML with another root, so the refusal comes from the content and not from broken
    // text.
    std::ofstream(wrong) << "<Other></Other>";
    ASSERT_EQ(SaveLayoutDocument(before, right), PrefResult::Done);
    test::AlertList alerts;
    constexpr int kLoad = 4;
    test::AnswerMenu(kLoad);
    test::AnswerAlert(IDNO);
    test::AnswerFile({wrong});
    test::Click(Item(kDocumentsTool));
    EXPECT_EQ(m_open->layout, before);
    // The path must stay empty, too, or the next save would go to the file that was refused.
    EXPECT_TRUE(m_open->prefs.documentPath.empty());

    m_open->layout.frames.clear();
    test::AnswerMenu(kLoad);
    test::AnswerFile({right});
    test::Click(Item(kDocumentsTool));
    EXPECT_EQ(m_open->layout.frames.size(), 1u);
    EXPECT_EQ(m_open->prefs.documentPath, right);
    const std::string copy = m_temp.File("copy.xml");
    // Pretends that the loaded pages were saved under another name, so the path after the second
    // undo can be told from the one that was loaded.
    m_open->SetSavedDocument(copy);
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_TRUE(m_open->prefs.documentPath.empty()) << "Save would replace the loaded file";
    SendCommand(m_window->Window(), kUndoCommand);
    EXPECT_EQ(m_open->prefs.documentPath, copy);
}

TEST_F(PageWindowTest, LoadingAsksBeforeItTakesThePlaceOfUnsavedPages) {
    constexpr int kLoad = 4;
    const std::string other = m_temp.File("other.xml"), document = m_temp.File("album.xml");
    ASSERT_EQ(SaveLayoutDocument(PageLayout(), other), PrefResult::Done);
    // The answer is given only where a question is expected. It tells whether the document was
    // loaded, which shows by the lack of frames, because the other document has none.
    const auto load = [&](std::optional<int> answer) {
        test::AnswerMenu(kLoad);
        if (answer) test::AnswerAlert(*answer);
        test::AnswerFile({other});
        test::Click(Item(kDocumentsTool));
        const bool isLoaded = m_open->layout.frames.empty();
        // Brings back the pages that loading has replaced, for the next round.
        m_open->Undo();
        // After Cancel the file dialog isn't reached and its answer is left over; it must not go
        // to a later dialog.
        test::ForgetInput();
        return isLoaded;
    };
    Add({20, 30, 60, 40});
    EXPECT_FALSE(load(IDCANCEL));
    EXPECT_TRUE(load(IDNO));
    ASSERT_EQ(SaveLayoutDocument(m_open->layout, document), PrefResult::Done);
    m_open->SetSavedDocument(document);
    // Selecting a frame is no change that has to be saved, so the load below runs without a
    // question.
    m_open->layout.frames[0].isSelected = true;
    EXPECT_TRUE(load({})) << "it is saved";
    m_open->SetSavedDocument(document);
    ASSERT_TRUE(m_open->AddPicturesToPage({m_picture}));
    EXPECT_TRUE(load(IDYES));
    // Yes saved the pages before it loaded the others: the document now has the added picture as
    // well.
    EXPECT_EQ(LoadLayoutDocument(document)->frames.size(), 2u);
}

TEST_F(PageWindowTest, ADocumentThatWasContinuedElsewhereIsNotReplacedByTheOldPages) {
    constexpr int kSave = 1, kLoad = 4;
    const std::string document = m_temp.File("album.xml");
    // Picks an entry of the documents menu, with the alerts that it should lead to. With an empty
    // list no question is expected.
    const auto choose = [&](int entry, std::vector<int> answers) {
        test::AnswerMenu(entry);
        for (const int answer : answers) test::AnswerAlert(answer);
        if (entry == kLoad) test::AnswerFile({document});
        test::Click(Item(kDocumentsTool));
        test::ForgetInput();
    };
    const auto writeElsewhere = [&](const PageLayout& pages) {
        ASSERT_EQ(SaveLayoutDocument(pages, document), PrefResult::Done);
        // The time is set ahead by as many minutes as there are pages. Two files written within
        // the same tick of the clock would otherwise look equally old.
        std::filesystem::last_write_time(document, std::filesystem::file_time_type::clock::now() +
                                                       std::chrono::minutes(pages.pageCount));
    };
    Add({20, 30, 60, 40});
    const PageLayout old = m_open->layout;
    PageLayout newer = old;
    newer.pageCount = 2;
    ASSERT_EQ(SaveLayoutDocument(old, document), PrefResult::Done);
    m_open->SetSavedDocument(document);
    // The store has to know the document as it was before the other program wrote it; this is what
    // the later look is compared with.
    ASSERT_TRUE(m_open->StoreNow());
    writeElsewhere(newer);
    {
        // A second OpenLayout on the same store stands for the next start of the program.
        OpenLayout nextDay{LayoutOffer()};
        nextDay.LoadLast();
        EXPECT_FALSE(nextDay.IsUnsaved()) << "nobody has changed it here";
        EXPECT_TRUE(nextDay.HasNewerDocument());
        // With the document out of the way the stored pages are the only copy, so they count as
        // unsaved.
        std::filesystem::rename(document, document + "~");
        nextDay.LoadLast();
        EXPECT_TRUE(nextDay.IsUnsaved()) << "these pages are nowhere else";
        std::filesystem::rename(document + "~", document);
        ASSERT_TRUE(RemoveResource(gPreferenceFile, MakeFourCharCode("PDPr"), 129));
        OpenLayout afterUpdate{LayoutOffer()};
        afterUpdate.LoadLast();
        EXPECT_FALSE(afterUpdate.HasNewerDocument()) << "the version before noted nothing";
    }
    // Saving asks because the file is newer than the pages that are open; No leaves its two pages
    // alone.
    choose(kSave, {IDNO});
    EXPECT_EQ(LoadLayoutDocument(document)->pageCount, 2);
    choose(kLoad, {});
    EXPECT_EQ(m_open->layout.pageCount, 2);
    // After loading, the file and the pages belong together again, so saving has nothing to ask.
    choose(kSave, {});
    // Undo returns to the old single page, and with it to the state that is older than the file,
    // so the next save asks again.
    m_open->Undo();
    EXPECT_EQ(m_open->layout.pageCount, 1);
    choose(kSave, {IDYES});
    EXPECT_EQ(LoadLayoutDocument(document)->pageCount, 1);
}

TEST_F(PageWindowTest, TheMenuIsAboutThePictureUnderTheMouse) {
    constexpr int kDeleteSelected = 3;  // an entry, without lines
    Add({20, 30, 60, 40});
    Add({20, 130, 60, 40});
    PageLayout& layout = m_open->layout;
    const uint32_t first = layout.frames[0].layerNumber;
    UnselectAll(layout);
    layout.frames[0].isSelected = true;
    test::AnswerMenu(kDeleteSelected);
    // The point lies on the second frame, while the first one is selected. The right button has to
    // select the picture under it before the menu opens, so the entry deletes that one.
    test::Click(Item(kPage), At(50, 150), VK_RBUTTON);
    ASSERT_EQ(layout.frames.size(), 1U);
    EXPECT_EQ(layout.frames[0].layerNumber, first);
}

TEST_F(PageWindowTest, TheMenuInsertsAPageBehindTheOneThatIsShown) {
    constexpr int kInsertPage = 5;  // an entry, without lines
    test::AnswerMenu(kInsertPage);
    test::Click(Item(kPage), At(50, 150), VK_RBUTTON);
    EXPECT_EQ(m_open->layout.pageCount, 2);
    // The new page goes behind the first one, and the view stays where it was.
    EXPECT_EQ(m_open->layout.currentPage, 1);
}

TEST_F(PageWindowTest, WhoBeginsAnewDoesNotReplaceTheLastDocument) {
    // Entries without lines.
    constexpr int kDeleteAllOnPage = 2, kDeleteAllPictures = 4, kDeleteAllPages = 7;
    // A name is enough, as nothing is loaded or saved here.
    const std::string document = "/documents/wedding.xml";
    Add({20, 30, 60, 40});
    m_open->SetSavedDocument(document);
    test::AlertList alerts;
    for (const int entry : {kDeleteAllOnPage, kDeleteAllPictures, kDeleteAllPages}) {
        test::AnswerMenu(entry);
        test::Click(Item(kPage), At(150, 250), VK_RBUTTON);
        EXPECT_TRUE(m_open->layout.frames.empty()) << entry;
        // Without a path the next save has to ask for a name. Undo returns the pages and their
        // path together, or the old pages would lose their document.
        EXPECT_EQ(m_open->prefs.documentPath, "") << entry;
        m_open->Undo();
        EXPECT_EQ(m_open->layout.frames.size(), 1u) << entry;
        EXPECT_EQ(m_open->prefs.documentPath, document) << entry;
    }
}

TEST_F(PageWindowTest, ALayoutForLargerPaperKeepsItsPlacesUnlessSomebodyWantsOthers) {
    // 400 mm from the left is beyond paper 210 mm wide.
    const uint32_t frame = Add({400, 30, 60, 40});
    const std::string path = m_temp.File("poster.xml");
    ASSERT_EQ(SaveLayoutDocument(m_open->layout, path), PrefResult::Done);
    m_open->SetSavedDocument(path);
    constexpr int kLoad = 4;
    for (const int answer : {IDNO, IDYES}) {
        test::AnswerMenu(kLoad);
        test::AnswerFile({path});
        test::AnswerAlert(answer);
        test::Click(Item(kDocumentsTool));
        // No keeps the 400; Yes moves the frame onto the paper. The file itself isn't changed, so
        // the second round starts from 400 again.
        EXPECT_EQ(Frame(frame).pageRectMm.x < 210, answer == IDYES);
    }
}

TEST_F(PageWindowTest, APictureThatWasTurnedInItsFileIsNotStretched) {
    const uint32_t frame = Add({20, 20, 90, 60});
    ASSERT_TRUE(m_open->StoreNow());
    test::WriteTiff(m_picture, {200, 300, 3, 8});
    m_open->LoadLast();
    // The picture is now 2 to 3 and has to fit into 90 by 60: the full height of 60 leaves 40 for
    // the width.
    EXPECT_NEAR(Frame(frame).pageRectMm.width, 40, 1e-6);
    EXPECT_NEAR(Frame(frame).pageRectMm.height, 60, 1e-6);
}

TEST_F(PageWindowTest, ShowsAPictureThatAnotherProgramHasChanged) {
    const auto shown = [&] {
        const HBITMAP bitmap = m_open->pictures->Find(m_picture);
        // The lowest byte of the first pixel is its grey level. 0x100 can't be a level, so a
        // picture that isn't there yet is neither black nor white.
        return bitmap ? GetBitmapPixels(bitmap).rows[0] & 0xFF : 0x100;
    };
    WriteGrey(0);
    Add({20, 20, 60, 40});
    ASSERT_TRUE(test::PumpUntil([&] { return shown() == 0; }));
    WriteGrey(255);
    EXPECT_TRUE(test::PumpUntil([&] { return shown() == 255; }));
    std::filesystem::remove(m_picture);
    // A file that is gone counts as failed, and the test goes on from there: a failure must not
    // stick to the path when another picture turns up at it.
    EXPECT_TRUE(test::PumpUntil([&] { return m_open->pictures->HasFailed(m_picture); }));

    // Another memory card takes the place of the first one.
    m_open->Edit([&] { m_open->layout.frames.clear(); });
    WriteGrey(0);
    RECT page;
    GetWindowRect(Item(kPage), &page);
    POINT point{page.left + 20, page.top + 20};
    ScreenToClient(m_window->Window(), &point);
    test::DropOn(m_window->Window(), point, {FilesTransfer({m_picture})});
    ASSERT_EQ(m_open->layout.frames.size(), 1u);
    EXPECT_TRUE(test::PumpUntil([&] { return shown() == 0; })) << "what will be printed";
    // The picture was placed after the last change of the file, so what is there is what was
    // chosen.
    EXPECT_TRUE(m_open->ConfirmPictures()) << "without a question";
    WriteGrey(255);
    // Now the file has changed since it was placed, so there is a question, and No stops the
    // printing.
    test::AnswerAlert(IDNO);
    EXPECT_FALSE(m_open->ConfirmPictures()) << "the next card";
}

// Memory cards of a camera appear at the same place, and so do their pictures. Other folders take
// the place of renamed ones, and scans don't say when they were made.
TEST_F(PageWindowTest, AsksBeforeItPrintsOtherPicturesOfTheSameNames) {
    // Writes another picture to the same path: one grey byte per pixel, and a time only if there
    // is one.
    const auto insertCard = [&](const std::string& taken, uint8_t level) {
        TiffDirectory tags;
        if (!taken.empty()) tags.SetTagText(kTimeTaken, taken);
        test::WriteTaggedPicture(m_picture, tags, 300, 200, std::vector<uint8_t>(300 * 200, level));
    };
    // In turn: both have a time and the times differ; neither has one, so only the pixels tell
    // them apart; the second has lost its time.
    constexpr std::array<std::array<const char*, 2>, 3> kTimes = {
        {{"2026:12:27 08:00:01", "2026:12:27 12:00:02"}, {"", ""}, {"2026:12:27 08:00:01", ""}}};
    for (const auto& [first, second] : kTimes) {
        m_open->layout = {};
        insertCard(first, 1);
        ASSERT_TRUE(m_open->AddPicturesToPage({m_picture}));
        ASSERT_TRUE(m_open->StoreNow());
        EXPECT_TRUE(m_open->ConfirmPictures()) << "without a question";

        insertCard(second, 2);
        // Opens the stored layout again, as at the next start, with the other picture already at
        // its place.
        m_open->LoadLast();
        test::AnswerAlert(IDNO);
        EXPECT_FALSE(m_open->ConfirmPictures());
        // The alert ends with the names of the pictures, each without its folder.
        EXPECT_TRUE(test::LastAlert().ends_with("\n" + ExtractPathFileName(m_picture)));
        test::AnswerAlert(IDYES);
        EXPECT_TRUE(m_open->ConfirmPictures());
        // Yes is remembered for this picture. No alert is answered here, as none should come.
        EXPECT_TRUE(m_open->ConfirmPictures()) << "asked once for each card";
    }
}

// Editors and the light table turn the pixels of a photograph, and its tag goes.
TEST_F(PageWindowTest, APhotographStaysUprightWhenItsPixelsAreTurnedInPlaceOfItsTag) {
    // The orientations of the TIFF standard: 1 needs no turn, 3 a half turn, and 6 a quarter turn
    // clockwise.
    constexpr int kUpright = 1, kOnItsHead = 3, kOnItsSide = 6;
    const auto write = [&](int32_t width, int32_t height, int orientation) {
        TiffDirectory tags;
        tags.SetTagText(kTimeTaken, "2026:12:27 08:00:01");
        tags.SetTagFromInt(kTagOrientation, orientation);
        // The level is the number of the orientation, so files with different tags also differ in
        // their pixels. 300 by 200 and 200 by 300 need the same number of bytes.
        test::WriteTaggedPicture(
            m_picture, tags, width, height,
            std::vector<uint8_t>(300 * 200, static_cast<uint8_t>(orientation)));
    };
    write(300, 200, kOnItsSide);
    ASSERT_TRUE(m_open->AddPicturesToPage({m_picture}));
    const uint32_t number = m_open->layout.frames.front().layerNumber;
    const auto expect = [&](const DoubleRect& place, double angle) {
        EXPECT_EQ(Frame(number).angle, angle);
        // A turned frame keeps the rectangle from before its turn, so the test compares the room
        // that it takes on the page after it.
        const DoubleRect seen = BoundsOfTurned(Frame(number).pageRectMm, angle);
        EXPECT_NEAR(seen.x, place.x, 1e-6);
        EXPECT_NEAR(seen.y, place.y, 1e-6);
        EXPECT_NEAR(seen.width, place.width, 1e-6);
        EXPECT_NEAR(seen.height, place.height, 1e-6);
    };
    const auto place = [&] { return BoundsOfTurned(Frame(number).pageRectMm, 90); };
    const DoubleRect first = place();
    // The pixels lie across, but with the quarter turn the photograph stands upright.
    EXPECT_LT(first.width, first.height);
    m_open->Edit([&] { Offset(*m_open->layout.FindFrame(number), 10, 10); });
    const DoubleRect moved = place();

    write(200, 300, kUpright);
    m_open->FollowFiles();
    // The turn went from the tag into the pixels: the angle drops to 0, and the room on the page
    // must be the same as after the move.
    expect(moved, 0);
    m_open->Undo();
    // The layout that undo brings back was made for the file as it was earlier, so it has to
    // follow the file, too.
    expect(first, 0);
    write(300, 200, kOnItsSide);  // the backup
    m_open->FollowFiles();
    expect(first, 90);

    // The tag was wrong, and the light table has taken it away.
    ASSERT_TRUE(m_open->StoreNow());
    write(300, 200, kUpright);
    // This works on the store, so the layout has to be stored before and loaded again after it.
    // The pixels weren't turned here, just the tag went, so the picture now really lies across.
    FollowTurnedFiles(gPreferenceFile, {m_picture});
    m_open->LoadLast();
    EXPECT_EQ(Frame(number).angle, 0);
    EXPECT_GT(Frame(number).pageRectMm.width, Frame(number).pageRectMm.height);

    for (const int orientation : {kOnItsHead, kUpright, kOnItsHead}) {
        write(300, 200, orientation);
        m_open->FollowFiles();
        EXPECT_EQ(Frame(number).angle, orientation == kOnItsHead ? 180 : 0);
    }
}

// Its layouts know the angle of a photograph, but not that its tag asked for it.
TEST_F(PageWindowTest, PhotographsInLayoutsOfEarlierVersionsStayUprightWhenTheyAreEdited) {
    constexpr int kOnItsHead = 3, kOnItsSide = 6;
    for (const int orientation : {kOnItsHead, kOnItsSide}) {
        const auto write = [&](SIZE size, int tag, uint8_t level) {
            TiffDirectory tags;
            tags.SetTagText(kTimeTaken, "2026:12:27 08:00:01");
            tags.SetTagFromInt(kTagOrientation, tag);
            test::WriteTaggedPicture(m_picture, tags, size.cx, size.cy,
                                     std::vector<uint8_t>(300 * 200, level));
        };
        write({300, 200}, orientation, 10);
        m_open->layout = {};
        ASSERT_TRUE(m_open->AddPicturesToPage({m_picture}));
        LayoutFrame& frame = m_open->layout.frames.front();
        const uint32_t number = frame.layerNumber;
        const double angle = frame.angle;
        // These three values are what such a layout lacks. Without them the program has to find
        // out from the file whether the angle came from the tag.
        frame.uprightTurns = 0;
        frame.timeTaken.clear();
        frame.pixelSample = 0;
        // Written directly, so that the emptied values reach the store as they are.
        ASSERT_TRUE(StoreLayout(gPreferenceFile, m_open->layout));

        m_open->LoadLast();
        EXPECT_EQ(UprightAngle(Frame(number)), 0) << "its caption stands upright, too";
        // Other pixels with the same tag: the photograph was edited but not turned, so its angle
        // stays.
        write({300, 200}, orientation, 20);
        m_open->FollowFiles();
        EXPECT_EQ(Frame(number).angle, angle);
        // A quarter turn of the pixels exchanges width and height, a half turn doesn't. The tag
        // then says 1, for upright.
        write(orientation == kOnItsSide ? SIZE{200, 300} : SIZE{300, 200}, 1, 30);
        m_open->FollowFiles();
        EXPECT_EQ(Frame(number).angle, 0) << "its pixels were turned";
    }
}

// "Save" would otherwise replace the document that was open earlier.
TEST_F(PageWindowTest, ACrashLeavesTheSettingsWithTheirLayout) {
    m_open->SetSavedDocument("/documents/wedding.xml");
    m_open->prefs.newPageTemplate = "Own/four.xml";
    const uint64_t now = m_open->readClock();
    // Moves the clock ahead, so that storing is due without a wait. The settings must go to the
    // store with the pages, though StoreNow isn't called.
    m_open->readClock = [now] { return now + 10'000; };
    m_open->StoreIfDue();
    const LayoutPrefs stored = LoadLayoutPrefs(gPreferenceFile, true);
    EXPECT_EQ(stored.documentPath, "/documents/wedding.xml");
    EXPECT_EQ(stored.newPageTemplate, "Own/four.xml");
}

TEST_F(PageWindowTest, AWindowAtTheTopOfTheScreenGetsRoomForItsTitleBar) {
    const HWND window = m_window->Window();
    // The rectangle of a window doesn't contain its title bar here, so at 0 the bar would lie
    // above the screen.
    MoveWindow(window, 0, 0, 300, 200);
    EXPECT_TRUE(ShowAllOfWindow(window));
    RECT place;
    ASSERT_TRUE(GetWindowRect(window, &place));
    EXPECT_GE(place.top, GetTitleBarHeight(window));
    const RECT before = place;
    EXPECT_TRUE(ShowAllOfWindow(window));
    ASSERT_TRUE(GetWindowRect(window, &place));
    // A window that has its room already stays where it is; otherwise it would creep down with
    // each call.
    EXPECT_EQ(place, before);
}

TEST_F(PageWindowTest, OnASmallScreenItsToolsStandBesideThePanel) {
    const HWND panel = CreateDialogParam(
        test::AddTemplate("dialog 90161 \"Panel\"\n  picture 20 400x200\n"), nullptr, nullptr);
    MoveWindowToRect(panel, {10, 50, 410, 250});
    ShowWindow(panel, SW_SHOW);
    AddOwnWindow(panel);
    const HWND window = m_window->Window();
    const RECT room = GetRoomForWindows(window);
    // As wide as the room and 20 pixels higher, so it covers the panel, and moving alone can't
    // solve that: the window has to become smaller.
    MoveWindow(window, 10, 50, GetRectWidth(room), GetRectHeight(room) + 20);
    test::Pump();
    LoadDialogPositions();
    m_window->StandBeside(panel);
    test::Pump();
    RECT place, beside;
    ASSERT_TRUE(GetWindowRect(window, &place) && GetWindowRect(panel, &beside));
    EXPECT_FALSE(DoRectsMeet(place, beside));
    RECT seen = place;
    // Clipping to the room changes nothing only if the whole window lies inside it.
    ClipRect(seen, room);
    EXPECT_EQ(seen, place);
    DestroyWindow(panel);
}

TEST_F(PageWindowTest, FollowsPicturesThatGetOtherNames) {
    const uint32_t number = Add({20, 20, 60, 40});
    FrameTextBlock& caption = m_open->layout.FindFrame(number)->outerText;
    caption.plainText = "Order <%fileName> of <%currDate>";
    // The filled-in date is an old one. If the caption were filled anew after the renaming,
    // today's date would take its place.
    caption.text = MakeRichText("Order boat.tif of 01.02.2026");
    ASSERT_TRUE(m_open->StoreNow());
    const std::string renamed = m_temp.File("ship.tif");
    std::filesystem::rename(m_picture, renamed);
    // Makes an undo step that still has the old name, so that the step has to be followed as well.
    m_open->Edit([&] { m_open->layout.frames.front().isSelected = true; });
    FollowRenamedFiles({{m_picture, renamed}});
    const auto path = [&] { return m_open->layout.frames.front().picturePath; };
    EXPECT_EQ(path(), renamed) << "the open layout";
    EXPECT_EQ(PlainText(Frame(number).outerText.text), "Order ship.tif of 01.02.2026");
    m_open->Undo();
    EXPECT_EQ(path(), renamed) << "and the one before the last change";
    // Reads what StoreNow wrote under the old name, so the renaming has reached the store without
    // another call.
    m_open->LoadLast();
    EXPECT_EQ(path(), renamed) << "and the stored one";
}

TEST_F(PageWindowTest, NamesThePicturesThatItCannotPlace) {
    // The answer is true as long as one picture could be placed; the missing one is named in the
    // alert.
    ASSERT_TRUE(m_open->AddPicturesToPage({m_temp.File("gone.tif"), m_picture}));
    EXPECT_EQ(m_open->layout.frames.size(), 1u);
    EXPECT_NE(test::LastAlert().find("gone.tif"), std::string::npos);
}

TEST_F(PageWindowTest, ADocumentFindsItsPicturesUnderNewNames) {
    const std::string second = m_temp.File("ship.tif"), document = m_temp.File("album.xml");
    // Without a time in the files, the grey level is what tells the two pictures apart: 2 for the
    // first and 1 for the second.
    for (const std::string& path : {m_picture, second})
        test::WriteTaggedPicture(path, {}, 300, 200,
                                 std::vector<uint8_t>(300 * 200, path == second ? 1 : 2));
    ASSERT_TRUE(m_open->AddPicturesToPage({m_picture, second}));
    ASSERT_EQ(SaveLayoutDocument(m_open->layout, document), PrefResult::Done);
    m_open->SetSavedDocument(document);
    const std::string renamed = m_temp.File("wedding 1.tif");
    std::filesystem::rename(m_picture, renamed);
    std::filesystem::remove(second);
    const auto load = [&] {
        constexpr int kLoad = 4;
        test::AnswerMenu(kLoad);
        test::AnswerFile({document});
        test::Click(Item(kDocumentsTool));
        ASSERT_EQ(m_open->layout.frames.size(), 2u);
    };
    {
        // Within this block the search is broken off. The document has to load nevertheless, with
        // the path that it names, and both frames have to be there.
        const test::Canceller canceller(1);
        load();
        EXPECT_EQ(m_open->layout.frames[0].picturePath, m_picture) << "the search takes too long";
    }
    load();
    EXPECT_EQ(m_open->layout.frames[0].picturePath, renamed);
    // Nothing with the pixels of the second picture is left, so its path stays as it was and no
    // other file is put in its place.
    EXPECT_EQ(m_open->layout.frames[1].picturePath, second) << "it is gone";
    ASSERT_TRUE(m_open->StoreNow());
    // The stored layout names the new file, and the file gets its old name back. LoadLast has to
    // search as loading a document does.
    std::filesystem::rename(renamed, m_picture);
    OpenLayout nextDay{LayoutOffer()};
    nextDay.LoadLast();
    EXPECT_EQ(nextDay.layout.frames[0].picturePath, m_picture);
}

TEST_F(PageWindowTest, ARenamedPictureIsntReplacedByAnotherCropBesideTheDocument) {
    const std::string folder = m_temp.File("book/"), document = folder + "book.xml";
    std::filesystem::create_directory(folder);
    // Both files get the same time, so the time can't decide between them; the pixels can.
    const auto write = [](const std::string& path, uint8_t level) {
        TiffDirectory tags;
        tags.SetTagText(kTimeTaken, "2026:12:27 08:00:01");
        test::WriteTaggedPicture(path, tags, 300, 200, std::vector<uint8_t>(300 * 200, level));
    };
    write(m_picture, 1);
    ASSERT_TRUE(m_open->AddPicturesToPage({m_picture}));
    ASSERT_EQ(SaveLayoutDocument(m_open->layout, document), PrefResult::Done);
    m_open->SetSavedDocument(document);
    const std::string renamed = m_temp.File("harbour.tif");
    std::filesystem::rename(m_picture, renamed);
    // The name of the missing picture, but in the folder of the document, where a search would
    // look for it first.
    const std::string crop = folder + SplitPath(m_picture).name + ".tif";
    write(crop, 2);
    const auto load = [&] {
        constexpr int kLoad = 4;
        test::AnswerMenu(kLoad);
        test::AnswerFile({document});
        test::Click(Item(kDocumentsTool));
        return m_open->layout.frames.at(0).picturePath;
    };
    // The renamed file has the pixels of the picture that was placed, which counts for more than a
    // matching name.
    EXPECT_EQ(load(), renamed);
    std::filesystem::remove(renamed);
    // With the exact picture gone, the file of the same name and time is taken.
    EXPECT_EQ(load(), crop) << "a copy that was edited";
}

TEST_F(PageWindowTest, ADocumentFindsItsPicturesWhereverTheirFolderIsTakenTo) {
    const test::DataHome dataHome;
    const std::string home = m_temp.File("home/"), other = m_temp.File("other/");
    std::filesystem::create_directory(home);
    const std::string document = home + "album.xml";
    const auto write = [](const std::string& path, uint8_t value) {
        test::WriteTaggedPicture(path, {}, 300, 200, std::vector<uint8_t>(300 * 200, value));
    };
    write(home + "ship.tif", 1);
    write(home + "house.tif", 2);
    ASSERT_TRUE(m_open->AddPicturesToPage({home + "ship.tif", home + "house.tif"}));
    ASSERT_EQ(SaveLayoutDocument(m_open->layout, document), PrefResult::Done);
    // The document still names its pictures in the old folder, which doesn't exist any longer.
    std::filesystem::rename(home, other);
    // Same name, other pixels: this one must not be taken for the picture of the document, so the
    // old path remains.
    write(other + "house.tif", 3);
    std::optional<PageLayout> loaded = LoadLayoutDocument(other + "album.xml");
    ASSERT_TRUE(loaded);
    FindMissingPictures(*loaded, other);
    EXPECT_EQ(loaded->frames[0].picturePath, other + "ship.tif");
    EXPECT_EQ(loaded->frames[1].picturePath, home + "house.tif") << "another one has its name";

    const std::string album = *GetFolderOfAlbum("home");
    std::filesystem::rename(other, album);
    loaded = LoadLayoutDocument(album + "album.xml");
    ASSERT_TRUE(loaded);
    // The folder that is named here doesn't have the picture; it is found because its folder is
    // now an album.
    FindMissingPictures(*loaded, m_temp.File("elsewhere/"));
    EXPECT_EQ(loaded->frames[0].picturePath, album + "ship.tif");

    // An export comes back without its copies.
    ASSERT_EQ(ExportLayout(*loaded, m_temp.File("wall.xml")).document, PrefResult::Done);
    loaded = LoadLayoutDocument(m_temp.File("wall.xml"));
    // Removes the copy that the export made, so that the search has to go back to the picture from
    // which it was made.
    ASSERT_TRUE(loaded && std::filesystem::remove(loaded->frames[0].picturePath));
    // A copy from before the search, which still names the file of the export. It serves the
    // searches below, where the picture has another name.
    PageLayout renamed = *loaded;
    FindMissingPictures(*loaded, m_temp.File(""));
    EXPECT_EQ(loaded->frames[0].picturePath, album + "ship.tif");
    std::filesystem::rename(album + "ship.tif", album + "boat.tif");
    FindMissingPictures(renamed, m_temp.File("elsewhere/"));
    EXPECT_EQ(renamed.frames[0].picturePath, album + "boat.tif");

    // The album itself gets another name, and the picture one more.
    const std::string holidays = *GetFolderOfAlbum("holidays");
    for (const char* const name : {"boat.tif", "yacht.tif"}) {
        std::filesystem::rename(album, holidays);
        // The first round renames the file to the name it has, so only the album changes. The
        // second one changes both names.
        std::filesystem::rename(holidays + "boat.tif", holidays + name);
        // The search writes the new path into the layout, so each round needs a fresh copy.
        PageLayout saved = renamed;
        FindMissingPictures(saved, m_temp.File("elsewhere/"));
        EXPECT_EQ(saved.frames[0].picturePath, holidays + name);
        std::filesystem::rename(holidays, album);
    }
}

// The whole window: what was laid out is there again the next time, in the size that was typed.
TEST_F(PageWindowTest, TheLayoutIsThereAgain) {
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    WritableGeneralSettings().generalMeasureUnits = 1;  // centimetres
    for (int run = 0; run < 2; ++run) {
        // OpenPageLayoutWindow returns when the window is closed, so what is to happen inside it
        // is queued before. It has to end with the command that closes the window.
        test::WhenModal([&](HWND) {
            ASSERT_TRUE(IsLayoutWindowOpen());
            const HWND window = WindowOf(kDialog), panel = WindowOf(dialogs::layout_panel::kDialog);
            if (run == 0) {
                RECT page;
                GetWindowRect(GetDlgItem(window, kPage), &page);
                POINT point{page.left + 50, page.bottom - 50};  // below the panel
                ScreenToClient(window, &point);
                test::DropOn(window, point, {FilesTransfer({m_picture})});
                for (const HWND control : ChildWindows(panel)) {
                    if (GetDlgCtrlID(control) != dialogs::layout_general_page::kWidth) continue;
                    SetFocus(control);
                    test::Pump();
                    SelectText(control);
                    // 9 centimetres make 90 mm, and the height follows the picture: 300 by 200
                    // pixels give 60.
                    test::Type(control, "9");
                }
                // A click on the slider of the resolution moves it nowhere.
                for (const HWND control : ChildWindows(panel)) {
                    if (GetDlgCtrlID(control) == dialogs::layout_general_page::kResolutionSlider)
                        SendMessage(GetParent(control), WM_HSCROLL, TB_THUMBPOSITION,
                                    control.Param());
                }
            }
            // The second run does nothing but this: opening and closing must leave the typed size
            // as it is, with no loss by rounding.
            SendCommand(window, IDCANCEL);
        });
        OpenPageLayoutWindow({}, {.sources = {{"Overview", {m_picture}}}});
        EXPECT_FALSE(IsLayoutWindowOpen());
        const auto stored = LoadStoredLayout(gPreferenceFile);
        ASSERT_TRUE(stored);
        ASSERT_EQ(stored->frames.size(), 1u);
        EXPECT_DOUBLE_EQ(stored->frames[0].pageRectMm.width, 90);
        EXPECT_DOUBLE_EQ(stored->frames[0].pageRectMm.height, 60);
    }
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

TEST_F(PageWindowTest, TheListShowsThePictureThatHasTheNameNow) {
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    test::WhenModal([&](HWND window) {
        HWND list, picture;
        for (const HWND control : ChildWindows(WindowOf(dialogs::layout_panel::kDialog))) {
            const int id = GetDlgCtrlID(control);
            if (id == dialogs::layout_general_page::kPictureList) list = control;
            if (id == dialogs::layout_general_page::kPicture) picture = control;
        }
        RECT place;
        GetClientRect(picture, &place);
        // A point on the first entry of the list.
        const POINT first{40, 10};
        POINT onScreen = first;
        ClientToScreen(list, &onScreen);
        for (const uint8_t level : {0, 255}) {
            // The file gets other pixels under the same name before each click, first black and
            // then white. A small picture kept from the first round would fail the second.
            WriteGrey(level);
            test::Script({{onScreen}});  // the button is up at the next look
            test::Click(list, first);
            test::Script({});
            test::Pump();
            EXPECT_EQ(test::PixelOf(picture, {place.right / 2, place.bottom / 2}),
                      RGB(level, level, level));
            // Turned, the picture is higher than wide and leaves the sides of its item free. Lying
            // across, it would also cover this point.
            EXPECT_NE(test::PixelOf(picture, {place.right / 4, place.bottom / 2}),
                      RGB(level, level, level))
                << "high, as it was turned on the light table";
        }
        SendCommand(window, IDCANCEL);
    });
    // The caller knows the turn, not the file: exchanging the axes makes 300 by 200 stand upright.
    const auto turn = [](const std::string&) { return Orientation{.swapAxes = true}; };
    OpenPageLayoutWindow({}, {.folder = m_temp.File(""), .findTurn = turn});
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

TEST_F(PageWindowTest, ThePanelFollowsWhatAnotherProgramWritesIntoAPicture) {
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    std::filesystem::create_directory(m_temp.File("pictures"));
    const std::string path = m_temp.File("pictures/boat.tif");
    test::TestPicture picture(300, 200, 3, 8);
    test::WriteTiff(path, picture);
    test::WhenModal([&](HWND window) {
        const HWND pages = WindowOf(kDialog), panel = WindowOf(dialogs::layout_panel::kDialog);
        const auto item = [&](int id) {
            const std::vector<HWND> items = ChildWindows(panel);
            // The result is used without a look at the end of the list, so the id must be one of
            // the panel's controls.
            return *std::ranges::find(items, id, GetDlgCtrlID);
        };
        RECT page;
        GetWindowRect(GetDlgItem(pages, kPage), &page);
        POINT free{page.left + 50, page.bottom - 50};  // below the panel
        ScreenToClient(pages, &free);
        test::DropOn(pages, free, {FilesTransfer({path})});
        test::Pump();
        const HWND scale = item(dialogs::layout_general_page::kScale);
        const int before = std::atoi(GetWindowText(scale).c_str());
        const HWND small = item(dialogs::layout_general_page::kPicture);
        RECT place;
        GetClientRect(small, &place);
        const POINT middle{place.right / 2, place.bottom / 2};
        EXPECT_EQ(test::PixelOf(small, middle), RGB(0, 0, 0));
        std::ranges::fill(picture.samples, 100);
        // The third argument halves the scale that the panel shows: with fewer pixels to the inch
        // the picture itself is larger, and the same frame is a smaller part of it.
        test::WriteTiff(path, picture, 150);
        EXPECT_TRUE(
            test::PumpUntil([&] { return test::PixelOf(small, middle) == RGB(100, 100, 100); }));
        EXPECT_TRUE(test::PumpUntil(
            [&] { return std::abs(std::atoi(GetWindowText(scale).c_str()) - before / 2) <= 1; }));
        SendCommand(window, IDCANCEL);
    });
    OpenPageLayoutWindow({}, {.folder = m_temp.File("pictures")});
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

// One click chooses a folder, the next one opens it.
TEST_F(PageWindowTest, TheBoxAboveTheListNamesTheFolderThatIsOpen) {
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    std::filesystem::create_directory(m_temp.File("a folder"));
    test::WhenModal([&](HWND window) {
        HWND list, kinds;
        for (const HWND control : ChildWindows(WindowOf(dialogs::layout_panel::kDialog))) {
            const int id = GetDlgCtrlID(control);
            if (id == dialogs::layout_general_page::kPictureList) list = control;
            if (id == dialogs::layout_general_page::kPictureKinds) kinds = control;
        }
        const POINT first{40, 10};
        POINT onScreen = first;
        ClientToScreen(list, &onScreen);
        test::Script({{onScreen}});  // the button is up at the next look
        test::Click(list, first);
        // The click before has used up its script, so the double click needs one of its own.
        test::Script({{onScreen}});
        test::DoubleClick(list, first);
        test::Script({});
        test::Pump();
        EXPECT_EQ(GetWindowText(kinds), "a folder");
        SendCommand(window, IDCANCEL);
    });
    OpenPageLayoutWindow({}, {.folder = m_temp.File("")});
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

TEST_F(PageWindowTest, TheFirstToolFollowsTheListOfPictures) {
    m_open->Edit([&] { m_open->layout.templatesShown = false; });
    EXPECT_FALSE(IsWindowEnabled(Item(kAddTool)));
    m_selected = {m_picture};
    // Nobody tells the window that the selection has changed. It has to ask for it by itself while
    // messages are pumped, so the test waits.
    EXPECT_TRUE(test::PumpUntil([&] { return IsWindowEnabled(Item(kAddTool)); }));
}

// Larger paper may be in the printer the next time.
TEST_F(PageWindowTest, FramesBesideThePaperStayThereWhileTheWindowIsClosed) {
    const uint32_t frame = Add({400, 30, 60, 40});
    const PageLayout before = m_open->layout;
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    // The layout is stored by hand, as TearDown has already removed the one that was open.
    ASSERT_TRUE(StoreLayout(gPreferenceFile, before));
    // The answer to whether the frame beside the paper should be moved onto it.
    test::AnswerAlert(IDNO);
    test::WhenModal([](HWND window) { SendCommand(window, IDCANCEL); });
    OpenPageLayoutWindow({}, {});
    // Opening and closing the window writes the store again, and the 400 has to come through both.
    EXPECT_EQ(LoadStoredLayout(gPreferenceFile)->FindFrame(frame)->pageRectMm.x, 400);
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

// tools/test_printer.sh starts the real queue, "paper", that these need.
using RealPrinter = PageWindowTest;

// Opens the whole window, chooses the printers one after the other and closes it. The last name is
// the one that stays chosen; the ones before it were just looked at.
void ChooseInLayout(const std::vector<std::string>& printers) {
    test::WhenModal([&](HWND window) {
        for (const HWND control : ChildWindows(WindowOf(dialogs::layout_panel::kDialog))) {
            const int list = GetDlgCtrlID(control);
            if (list != dialogs::layout_general_page::kPrinter) continue;
            for (const std::string& name : printers)
                test::ChooseEntry(GetParent(control), list, name);
        }
        SendCommand(window, IDCANCEL);
    });
    OpenPageLayoutWindow({}, {});
}

TEST_F(RealPrinter, AnotherOnePrintsThePagesAsTheyAre) {
    // The skip comes before TearDown and before the queue is made, so nothing has to be put back.
    if (!std::getenv("QM_TEST_PRINTER")) GTEST_SKIP() << "tools/test_printer.sh runs this";
    // 220 mm is beyond the width of upright paper of 210 mm, but lies on it when the long side of
    // 297 is across. The frame stays only if the other printer takes over the landscape paper.
    const uint32_t frame = Add({220, 30, 60, 40});
    const PageLayout before = m_open->layout;
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    ASSERT_TRUE(StoreLayout(gPreferenceFile, before));
    Printer printer;
    printer.SetPaperSize({297, 210});
    SavePrinter(printer);
    // Adds a second queue that prints into /dev/null. It belongs to the system and not to the
    // test, so it is removed again at the end.
    test::RunProgram("lpadmin -p other -E -v file:///dev/null");
    ChooseInLayout({"other"});
    EXPECT_EQ(LoadPrinter().Name(), "other");
    EXPECT_TRUE(LoadPrinter().IsLandscape());
    EXPECT_EQ(LoadStoredLayout(gPreferenceFile)->FindFrame(frame)->pageRectMm.x, 220);
    test::RunProgram("lpadmin -x other");
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

TEST_F(RealPrinter, IsSetAsBeforeWhenAnotherOneWasLookedAt) {
    if (!std::getenv("QM_TEST_PRINTER")) GTEST_SKIP() << "tools/test_printer.sh runs this";
    TearDown();
    ASSERT_TRUE(gPreferenceFile.Open(m_temp.File("store")));
    Printer printer;
    // Choices for the paper and the resolution that can be lost when the other printer is looked
    // at.
    test::AnswerPrint(
        {.inDialog = true, .choices = {{"pageSizeCombo", "A4 (Borderless)"}, {"", "1200 dpi"}}});
    ASSERT_TRUE(printer.RunPrintDialog(nullptr));
    SavePrinter(printer);
    test::RunProgram("lpadmin -p other -E -v file:///dev/null");
    // Goes to the other printer and back. The comparison covers the whole saved settings, so the
    // paper and the resolution chosen above must both survive it.
    ChooseInLayout({"other", "paper"});
    EXPECT_EQ(LoadPrinter().SaveSettings(), printer.SaveSettings());
    test::RunProgram("lpadmin -x other");
    m_open = std::make_unique<OpenLayout>(LayoutOffer());
}

}  // namespace
}  // namespace qm
