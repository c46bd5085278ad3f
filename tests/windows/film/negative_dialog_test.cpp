/*
 * Tests the dialog for developing negatives together with a real preview window, the frame
 * settings and the film stores. A synthetic negative is opened, controls are worked through
 * scripted mouse and key input, and the result is read from preview pixels, from CurrentFrame,
 * from the general settings or from stored films. These are globals, so the fixture sets what it
 * needs before the dialog appears and closes the dialog and stores afterwards. Several tests swap
 * the frame snapshot to check what counts as one step of undo.
 */
#include "windows/film/negative_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "dialogs/curves_page.h"
#include "dialogs/delete_resources.h"
#include "dialogs/expansion_page.h"
#include "dialogs/negative.h"
#include "engine/base/files/app_folders.h"
#include "engine/film/curve_editing.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/preview/film_base.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/original_kind.h"
#include "platform/controls.h"
#include "support/alert_list.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::negative;
using namespace dialogs::curves_page;
using namespace dialogs::expansion_page;
namespace {

// By the person, so that the preview measures none.
constexpr FilmLevels kChosenPairs{1, 250, 1, 250, 1, 250, 1, 250};

// A grey ramp on orange film.
test::TestPicture MakeNegative(int bits) {
    // Light that passes the clear film in red, green and blue. Red is the strongest, which gives
    // the orange cast.
    constexpr std::array<double, 3> kBase{0.8, 0.5, 0.3};
    test::TestPicture picture(256, 128, 3, bits);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            for (int c = 0; c < 3; ++c) {
                // Density grows from 0 at the left edge to 0.8 at x = 255, where 10^-0.8 leaves
                // about 16 percent of the light. The clear film, which stands for the shadows of
                // the scene, is therefore on the left.
                const double light = kBase[c] * std::pow(10, -0.8 * x / 255);
                // Encoded with the gamma of 2.2 that Open sets for the input. Samples of 8 bits
                // also sit in 16-bit fields, but only reach 255.
                picture.At(x, y, c) =
                    static_cast<uint16_t>(std::pow(light, 1 / 2.2) * (bits == 16 ? 65535 : 255));
            }
        }
    }
    return picture;
}

// Holds the preview and the dialog above it. A test has to call Open before it uses m_dialog,
// which has no value until then.
class NegativeDialogTest : public testing::Test {
 protected:
    void Open(int bits) { Open(MakeNegative(bits)); }
    void Open(const test::TestPicture& negative) {
        // The preview comes first because the dialog acts on the picture shown there, and the
        // settings below must be in place when both are refreshed.
        m_preview.emplace(negative);
        WritableGeneralSettings().internalNegative = 1;
        WritableGeneralSettings().generalGammaR = 2.2F;
        WritableGeneralSettings().generalGamma48Bit = 2.2F;
        WritableGeneralSettings().generalColourModelRGB = 1;
        ChooseFilmBase(kChosenPairs);
        RefreshPreviewFromStore();
        ShowOrHideNegativeDialog();
        // The dialog was opened last, so it is taken from the end of the list.
        m_dialog = CollectOwnWindows().back();
        // Beside the preview, which is clicked on.
        RECT place;
        GetWindowRect(m_dialog, &place);
        MoveWindow(m_dialog, 300, 0, place.right - place.left, place.bottom - place.top);
        // Unfolds the dialog, so that the tabs and their pages can be reached.
        test::ClickItem(m_dialog, kMore);
    }
    // The body runs before the members are destroyed, so the dialog goes while the preview still
    // exists. Some tests have closed the dialog themselves by then.
    ~NegativeDialogTest() override {
        DestroyNegativeDialog();
        CloseFilmStores();
        SetEditedFilm(nullptr);
    }
    // The page that holds a control.
    HWND Page(int item) const {
        // Looks at the direct children for the first that holds the item. The result is null when
        // none does.
        for (const HWND child : ChildWindows(m_dialog))
            if (GetDlgItem(child, item)) return child;
        return {};
    }
    void ClickOn(int item) const { test::ClickItem(Page(item), item); }
    void ChooseFilm(int id) const {
        // Searches by the film's id, as its position in the list depends on which films are
        // stored. Positions run from 1 to the count.
        for (int position = ComboGetCount(m_dialog, kFilm); position > 0; --position) {
            if (ComboGetItemData(m_dialog, kFilm, position) == static_cast<uint32_t>(id))
                return test::ChooseEntry(m_dialog, kFilm, position);
        }
        // FAIL ends this helper but not the test that called it.
        FAIL() << "no film " << id;
    }
    void ShowCurves() const { test::ClickTab(m_dialog, kTabs, 1); }

    // Presses the left button on an item of a page and moves by so much.
    void Drag(int item, POINT from, SIZE way) const {
        const HWND window = GetDlgItem(Page(item), item);
        POINT start = from;
        ClientToScreen(window, &start);
        const POINT end{start.x + way.cx, start.y + way.cy};
        const test::Input press{start, {VK_LBUTTON}}, drag{end, {VK_LBUTTON}};
        // The cursor asks for some keys before the drag begins.
        test::Script({press, press, press, press, press, press, drag, drag, drag, drag, {end, {}}});
        // The script has to be ready before Press, as the drag is followed inside the handling of
        // that message.
        test::MoveCursor(start);
        POINT client = start;
        ScreenToClient(Page(item), &client);
        test::Press(Page(item), client);
        test::Release(Page(item), client);
    }

    std::optional<test::PreviewWindow> m_preview;
    HWND m_dialog;
};

TEST_F(NegativeDialogTest, FilmAndExposureShowOnThePreview) {
    Open(16);
    constexpr POINT kMiddle{128, 60};
    const COLORREF before = m_preview->ColorAt(kMiddle);
    test::TypeInto(m_dialog, kExposure, "1.5");
    // The typed exposure is not stored as it stands: 1.5 becomes a position of 0.75 in the film
    // profile.
    EXPECT_NEAR(CurrentFrame().filmProfilePosition, 0.75, 1e-6);
    // The margin of 3 levels keeps rounding from passing as a change.
    EXPECT_GT(GetGValue(m_preview->ColorAt(kMiddle)), GetGValue(before) + 3);

    ChooseFilm(2);
    EXPECT_EQ(CurrentFrame().filmProfileId, 2);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(m_dialog, kExposure))) << "it has one curve only";

    // The setting alone closes nothing; the call after it compares the setting with the open
    // dialog.
    WritableGeneralSettings().internalNegative = 0;
    ShowOrHideNegativeDialog();
    EXPECT_FALSE(IsWindow(m_dialog));
}

TEST_F(NegativeDialogTest, EditedCurvesAreStoredAsAFilmOfThePerson) {
    Open(16);
    ShowCurves();
    ClickOn(kEdit);
    // While curves are edited, the preview and the choice of film are locked, so that the film
    // cannot change under the edit.
    EXPECT_FALSE(IsWindowEnabled(m_preview->Window()));
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(m_dialog, kFilm)));
    // Smoothing changes the curves, which gives the edit something to store.
    ClickOn(kSmooth);
    const HWND page = Page(kSaveAs);
    ASSERT_TRUE(IsWindowEnabled(GetDlgItem(page, kSaveAs)));
    // The name prompt is modal, so its answer must be waiting before kSaveAs is clicked.
    test::WhenModal([](HWND dialog) {
        const HWND edit = GetFocus();
        test::Type(edit, "My film");
        test::Click(GetDlgItem(dialog, IDOK));
    });
    ClickOn(kSaveAs);
    EXPECT_TRUE(IsWindowEnabled(m_preview->Window()));
    EXPECT_EQ(CurrentFrame().filmProfileId, 2502);
    const auto stored = LoadFilmProfile(2502, "CvFz");
    ASSERT_TRUE(stored);
    // The stored film must hold the smoothed curves and not a plain copy of the standard film.
    EXPECT_NE(*stored, *LoadFilmProfile(kStandardFilm, ""));
    EXPECT_EQ(ComboGetSelectedData(m_dialog, kFilm), 2502U);

    // Closing the dialog in the middle of an edit gives everything free.
    ClickOn(kEdit);
    DestroyNegativeDialog();
    EXPECT_TRUE(IsWindowEnabled(m_preview->Window()));
}

TEST_F(NegativeDialogTest, OtherPicturesKeepTheFilmThatTheyWereDevelopedWith) {
    Open(16);
    // Ann's film starts as an exact copy of the standard film, so that the end of the test can
    // tell whether it was altered.
    ResourceFile& films = GetFilmProfileStoreForFamily("CvFz");
    const auto film =
        StoreFilmProfile(films, *LoadFilmProfile(kStandardFilm, ""), "Ann's film", {});
    ASSERT_TRUE(film);
    CurrentFrame().filmProfileId = static_cast<uint16_t>(*film);
    CurrentFrame().filmFamilyCode = StoredFilmFamilyCode("CvFz");
    {
        // A second preference file with a frame list that uses Ann's film stands for another
        // picture. The inner scope ends the life of this file object before the dialog looks for
        // such users.
        ResourceFile other;
        ASSERT_TRUE(other.Open(*CreatePrefsFolder() + "QM (other.tif).prf"));
        ASSERT_TRUE(SaveFrameList(gFrameList, other, GetFrameListType({})));
    }
    // Two frames now share the film, so the edit has to reach both of them.
    gFrameList.push_back(CurrentFrame());
    TheSessionView().FrameChanged();
    // The dialog is opened anew to take up the film that was set behind its back.
    DestroyNegativeDialog();
    ShowOrHideNegativeDialog();
    m_dialog = CollectOwnWindows().back();
    test::ClickItem(m_dialog, kMore);
    ShowCurves();
    ClickOn(kEdit);
    ClickOn(kSmooth);
    ClickOn(kSave);
    // Saving over a film that another picture uses makes a new film with a plus sign after its
    // name; the old one keeps its curves.
    const int32_t edited = CurrentFrame().filmProfileId;
    EXPECT_NE(edited, *film);
    EXPECT_EQ(gFrameList.back().filmProfileId, edited) << "the strip has one film";
    EXPECT_EQ(GetResourceName(films, kFilmProfileType, edited), "Ann's film+");
    EXPECT_EQ(*LoadFilmProfile(*film, "CvFz"), *LoadFilmProfile(kStandardFilm, ""));

    const test::AlertList alerts;
    test::WhenModal([](HWND list) {
        // Selects the whole list, tries to delete it and closes the window. Both films are in use,
        // one by the stored list of the other picture and one by the open frames, so two alerts
        // appear and both films stay.
        test::Key(GetDlgItem(list, dialogs::delete_resources::kList), 'A', MK_CONTROL);
        test::ClickItem(list, dialogs::delete_resources::kDelete);
        test::Key(list, 'W', MK_CONTROL);
    });
    test::ChooseEntry(m_dialog, kMaker, ComboGetCount(m_dialog, kMaker) - 1);  // "<Delete...>"
    EXPECT_EQ(alerts.texts.size(), 2U);
    EXPECT_TRUE(LoadFilmProfile(*film, "CvFz") && LoadFilmProfile(edited, "CvFz"));
}

TEST_F(NegativeDialogTest, DraggedPointsAndChosenColoursShowOnThePreview) {
    Open(16);
    ShowCurves();
    ClickOn(kEdit);
    constexpr POINT kMiddle{140, 60};
    const COLORREF before = m_preview->ColorAt(kMiddle);
    // Point 6 of the middle curve, as a place from 0 to 1 in each direction.
    const FilmPlace place = ShownFilmPlace(LoadFilmProfile(kStandardFilm, "")->curves[1], 6, 0);
    RECT curves;
    GetClientRect(GetDlgItem(Page(kCurves), kCurves), &curves);
    // The graph leaves a margin of 3 pixels. At a width of 207, x = 0 falls on pixel 3 and x = 1
    // on pixel 203; y is turned round, since pixels count downwards.
    const POINT point{3 + static_cast<int>(place.x * (curves.right - 7)),
                      curves.bottom - 4 - static_cast<int>(place.y * (curves.bottom - 7))};
    // Lifts the point by a sixth of the height, enough to move green by more than 10 levels.
    Drag(kCurves, point, {0, -curves.bottom / 6});
    const COLORREF lifted = m_preview->ColorAt(kMiddle);
    EXPECT_GT(GetGValue(lifted), GetGValue(before) + 10);
    EXPECT_EQ(CurrentFrame().filmProfileId, 0) << "the frame keeps its film until one is stored";

    // The colour that was clicked on becomes the one that is chosen in the field.
    test::Click(PreviewItem(), kMiddle);
    const HWND field = GetDlgItem(Page(kField), kField);
    ASSERT_TRUE(IsWindowVisible(field));
    RECT client;
    GetClientRect(field, &client);
    Drag(kField, {client.right / 2, client.bottom / 2}, {0, -client.bottom / 4});
    const COLORREF colored = m_preview->ColorAt(kMiddle);
    // The form with a braced list returns copies, so low and high do not refer to temporaries that
    // are gone.
    const auto [low, high] =
        std::minmax({GetRValue(colored), GetGValue(colored), GetBValue(colored)});
    // The picture is a grey ramp, so a wide gap between the channels must come from the colour
    // chosen in the field.
    EXPECT_GT(high - low, 30);

    ClickOn(kEdit);  // without storing
    EXPECT_EQ(m_preview->ColorAt(kMiddle), before);
}

TEST_F(NegativeDialogTest, TheShadowsCanBeLiftedWithoutTheHighlights) {
    constexpr int kShadowBar = kFirstBar;
    test::TestPicture negative = MakeNegative(16);
    // Nine black pixels, from (100, 60) to (102, 62). The ramp itself never reaches 0: its darkest
    // blue is about a quarter of full scale.
    for (int32_t i = 0; i < 9; ++i) {  // a speck of dust
        for (int c = 0; c < 3; ++c) negative.At(100 + i % 3, 60 + i / 3, c) = 0;
    }
    Open(negative);
    const std::array<float, 8> before = CurrentFrame().filmMask;
    RECT bar;
    GetClientRect(GetDlgItem(Page(kShadowBar), kShadowBar), &bar);
    // Starts near the bottom of the bar and moves up by a thirty-second of its height.
    Drag(kShadowBar, {bar.right / 2, bar.bottom * 15 / 16}, {0, -bar.bottom / 32});
    // The mask holds pairs of a low and a high value. In the pairs from index 2 on, the high value
    // must rise by more than 0.01 while the low one stays within 0.01.
    for (size_t low = 2; low < 8; low += 2) {
        EXPECT_GT(CurrentFrame().filmMask[low + 1], before[low + 1] + 0.01) << "nothing was lifted";
        EXPECT_NEAR(CurrentFrame().filmMask[low], before[low], 0.01);
    }

    const FrameSettings lifted = CurrentFrame();
    // Posted ahead, so that the key is already waiting when the drag begins and calls it off. The
    // whole frame is compared, so no other setting may change either.
    test::PostKey(VK_ESCAPE);
    Drag(kShadowBar, {bar.right / 2, bar.bottom / 2}, {0, -bar.bottom / 32});
    EXPECT_EQ(CurrentFrame(), lifted) << "the press has chosen a colour, too";
}

TEST_F(NegativeDialogTest, AnotherFilmIsOneStepOfUndo) {
    Open(8);
    // Takes back the pairs that Open chose, so that the film is measured and the adjustment can
    // follow the new film.
    ChooseFilmBase({});
    RefreshPreviewFromStore();
    const FrameSettings before = CurrentFrame();
    ChooseFilm(2);
    // Lets the work that waits in the message queue run. The tone blocks it changes must belong to
    // the same step as the film, so one swap brings both back.
    test::Pump();
    EXPECT_EQ(CurrentFrame().filmProfileId, 2);
    EXPECT_NE(CurrentFrame().toneBlocks, before.toneBlocks) << "adjusted behind the new film";
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().filmProfileId, before.filmProfileId);
    EXPECT_EQ(CurrentFrame().toneBlocks, before.toneBlocks);
}

TEST_F(NegativeDialogTest, PicturesOf8BitsTakeTheExpansionWhenItIsApplied) {
    Open(8);
    const HWND page = Page(kApply);
    EXPECT_FALSE(IsWindowVisible(GetDlgItem(page, kIsAutomatic)));
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, kApply)));
    // Measuring only proposes marks; the settings keep the chosen pairs until kApply is clicked.
    ClickOn(kMeasureNow);
    EXPECT_TRUE(std::ranges::equal(gGeneralSettings.filmBasePairs, kChosenPairs));
    ClickOn(kApply);
    // Index 3 is the upper value of the second pair, that of red. The clear film passes 0.8 there,
    // so about 255 * 0.904 = 230 is expected.
    EXPECT_NEAR(gGeneralSettings.filmBasePairs[3], 255 * std::pow(0.8, 1 / 2.2), 2);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, kApply)));

    // Undo leads to the marks that waited, and back.
    const auto applied = std::to_array(gGeneralSettings.filmBasePairs);
    // The snapshot is swapped and not dropped, so a second call leads forward again.
    const auto undo = [this] {
        EXPECT_TRUE(SwapFrameSnapshot());
        for (const int tab : {1, 0}) test::ClickTab(m_dialog, kTabs, tab);  // shows it anew
    };
    undo();
    EXPECT_TRUE(std::ranges::equal(gGeneralSettings.filmBasePairs, kChosenPairs));
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(page, kApply)));
    undo();
    EXPECT_TRUE(std::ranges::equal(gGeneralSettings.filmBasePairs, applied));
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, kApply)));
    // Marks that nobody has applied are a step, too.
    ClickOn(dialogs::expansion_page::kReset);
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(page, kApply)));
    undo();
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, kApply)));
}

TEST_F(NegativeDialogTest, TheToleranceIsOneStepOfUndo) {
    Open(16);
    CurrentFrame().usmIntensity = 77;
    // Drops earlier snapshots after 77 is set. The swap below can then only find the one taken for
    // the tolerance, which must already hold the 77.
    ForgetFrameSnapshots();
    const float before = gFilmTolerance;
    test::Key(GetDlgItem(m_dialog, kTolerance), VK_HOME);
    EXPECT_EQ(gFilmTolerance, 0);
    EXPECT_TRUE(SwapFrameSnapshot());
    EXPECT_EQ(gFilmTolerance, before);
    EXPECT_EQ(CurrentFrame().usmIntensity, 77);
}

}  // namespace
}  // namespace qm
