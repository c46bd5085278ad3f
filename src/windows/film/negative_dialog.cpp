#include "windows/film/negative_dialog.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "dialogs/negative.h"
#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/film/film_families.h"
#include "engine/film/film_names.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/film/curves_page.h"
#include "windows/film/expansion_page.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_files.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
using namespace dialogs::negative;
namespace {

class NegativeDialog : public DialogPanelBase, private SessionView {
 public:
    NegativeDialog() : DialogPanelBase(GetMainWindow(), kDialog) {
        RememberPlace(DialogPlace::kNegative);
    }
    ~NegativeDialog() override { Close(); }

 private:
    static constexpr int kFollowDelay = 100;  // ms
    static constexpr double kLargestExposure = 3;
    static constexpr int kPageMargin = 8;  // units of templates
    enum Text {
        kOther = 2251,
        kDelete = 414,
        kImport = 411,
        kExpansionTab = 2207,
        kCurvesTab = 2208,
        kNotImported = 61532,
    };

    // --- The window -------------------------------------------------------------------------

    bool OnInitDialog() override {
        AddOwnWindow(m_window, {.hasMainKeys = true});
        AddSessionWindow(this);
        m_links = {.changed = [this] { FilmChanged(); },
                   .editing = [this](bool) { ShowControls(); },
                   .chooseFilm = [this](int32_t id) { ChooseFilm(id); }};
        m_expansion = std::make_unique<ExpansionPage>(m_window, m_links);
        m_curves = std::make_unique<CurvesPage>(m_window, m_links);
        if (!m_expansion->OpenAsPage() || !m_curves->OpenAsPage()) return false;
        for (const int text : {kExpansionTab, kCurvesTab})
            AddTab(m_window, kTabs, LoadString(text));
        AttachFields();
        PlacePages();
        ShowMore(false);
        Refresh();
        return false;
    }

    bool OnDestroy() override {
        RemoveSessionWindow(this);
        m_curves.reset();
        m_expansion.reset();
        SaveScannerFamily();
        return true;
    }

    void AttachFields() {
        std::vector<NumberField> fields;
        fields.push_back(
            {.edit = kExposure,
             .slider = kExposureSlider,
             .smallest = -kLargestExposure,
             .largest = kLargestExposure,
             .decimals = 1,
             .value =
                 [] { return (CurrentFrame().filmProfilePosition * 2 - 1) * kLargestExposure; },
             .setValue =
                 [](double value) {
                     CurrentFrame().filmProfilePosition =
                         static_cast<float>((value / kLargestExposure + 1) / 2);
                 }});
        // The slider is finer where the tolerance is small.
        constexpr double kPositions = 120;
        fields.push_back(
            {.slider = kTolerance,
             .smallest = 0,
             .largest = kPositions,
             .value =
                 [] {
                     return std::round(std::sqrt(gFilmTolerance / kLargestFilmTolerance) *
                                       kPositions);
                 },
             .setValue =
                 [](double value) {
                     const double part = value / kPositions;
                     SetFilmTolerance(static_cast<float>(part * part * kLargestFilmTolerance));
                 }});
        m_fields.Attach(m_window, std::move(fields),
                        {.beforeChange =
                             [this] {
                                 SaveFrameSnapshot();
                                 m_beforeTyping = CurrentFrame().filmProfilePosition;
                             },
                         .restart = [this] { CurrentFrame().filmProfilePosition = m_beforeTyping; },
                         .changed =
                             [this](bool isMoving) {
                                 if (isMoving)
                                     UpdatePreview(CurrentFrame());
                                 else
                                     FilmChanged();
                             }});
    }

    // Both pages get the place that the larger one needs.
    void PlacePages() {
        const int margin = UnitsToPixels(m_window, kPageMargin);
        RECT tabs;
        GetItemRect(m_window, kTabs, &tabs);
        const RECT inside = GetPagePlace(m_window, kTabs, tabs);
        SIZE page;
        for (const HWND window : {m_expansion->Window(), m_curves->Window()}) {
            RECT rect;
            GetClientRect(window, &rect);
            page = {std::max(page.cx, rect.right), std::max(page.cy, rect.bottom)};
        }
        const SIZE missing{std::max(page.cx + 2 * margin - GetRectWidth(inside), 0),
                           page.cy + 2 * margin - GetRectHeight(inside)};
        RECT client;
        GetClientRect(m_window, &client);
        ResizeWindow(m_window, client.right + missing.cx, client.bottom + missing.cy);
        ResizeItem(m_window, kTabs, GetRectWidth(tabs) + missing.cx,
                   GetRectHeight(tabs) + missing.cy);
        for (const HWND window : {m_expansion->Window(), m_curves->Window()}) {
            const int left = inside.left + margin, top = inside.top + margin;
            MoveWindowToRect(window, {left, top, left + page.cx, top + page.cy});
        }
        GetClientRect(m_window, &client);
        m_openHeight = client.bottom;
        m_closedHeight = tabs.top;
    }

    void ShowMore(bool shows) {
        m_showsMore = shows;
        SetItemCheck(m_window, kMore, shows);
        RECT client;
        GetClientRect(m_window, &client);
        ShowItemUnlessOffscreen(m_window, kTabs, shows);
        ResizeWindow(m_window, client.right, shows ? m_openHeight : m_closedHeight);
        // Back to where it stood before it needed all of the screen's height.
        if (!shows && IsWindowVisible(m_window)) PlaceWindow();
        ShowPage();
    }

    void ShowPage() {
        const int chosen = SelectedTab(m_window, kTabs);
        ShowWindow(m_expansion->Window(), m_showsMore && chosen == 0 ? SW_SHOW : SW_HIDE);
        ShowWindow(m_curves->Window(), m_showsMore && chosen == 1 ? SW_SHOW : SW_HIDE);
        m_expansion->Refresh();
        m_curves->Refresh();
    }

    bool OnTabChosen(int, int) override {
        // Curves that are being edited stay in sight.
        if (m_curves->IsEditing()) SelectTab(m_window, kTabs, 1);
        ShowPage();
        return true;
    }

    // --- Following the session --------------------------------------------------------------

    void SessionChanged() override { Refresh(); }
    // What the film holds is measured there. Shown when the work is done, not for each part of it.
    void PreviewChanged(const RECT&) override { SetTimer(m_window, kFollowTimer, kFollowDelay); }

    void Refresh() {
        // What this dialog changes itself comes back from the session.
        if (m_isTelling || !m_curves) return;
        SetScannerFamily(FilmFamilyText(CurrentFrame().filmFamilyCode));
        FillLists();
        ShowControls();
        m_expansion->Refresh();
        m_curves->Refresh();
    }

    void ShowControls() {
        if (!m_curves) return;
        const bool isEditing = m_curves->IsEditing();
        for (const int item : {kScanner, kMaker, kLine, kFilm, kMore})
            EnableItem(m_window, item, !isEditing);
        const auto film =
            LoadFilmProfile(CurrentFrame().filmProfileId, std::string_view(gScannerFamily));
        const bool hasExposure = film && film->curves.size() > 1;
        EnableItem(m_window, kExposure, hasExposure);
        EnableItem(m_window, kExposureSlider, hasExposure);
        for (const int item : {kCastRemoval, kTolerance, kToleranceTitle})
            ShowItemUnlessOffscreen(m_window, item, gCurrentImage.isDeep);
        EnableItem(m_window, kTolerance, !CurrentFrame().filmMaskByHand);
        SetItemCheck(m_window, kCastRemoval, CurrentFrame().filmColorCastRemoval != 0);
        m_fields.Show();
    }

    void FilmChanged() {
        RefreshPreviewFromStore();
        m_isTelling = true;
        TheSessionView().FrameChanged();
        m_isTelling = false;
        ShowControls();
        m_expansion->Refresh();
        m_curves->Refresh();
    }

    // --- Films ------------------------------------------------------------------------------

    void FillLists() {
        m_films = ListFilms(GetFilmProfileStoreForFamily(gScannerFamily));
        FillScanners();
        FillMakersAndLines();
        FillFilms();
        for (const int combo : {kScanner, kMaker, kLine, kFilm})
            FitComboDroppedWidth(m_window, combo);
    }

    void FillScanners() {
        ComboReset(m_window, kScanner);
        std::vector<const FilmFamily*> families;
        for (const FilmFamily& family : FilmFamilies()) families.push_back(&family);
        std::ranges::stable_sort(families, [](const FilmFamily* a, const FilmFamily* b) {
            return !IsOtherSource(*a) && (IsOtherSource(*b) || a->title < b->title);
        });
        for (const FilmFamily* family : families) {
            if (IsOtherSource(*family)) ComboAddItem(m_window, kScanner, "-", kComboSeparator);
            ComboAddString(m_window, kScanner, family->title);
        }
        ComboSelectByText(m_window, kScanner, FindFilmFamily(gScannerFamily).title);
    }

    // Films without a known maker or line are "Other".
    void FillMakersAndLines() {
        const FilmName film = CurrentFilm();
        const auto fill = [&](int combo, const std::vector<std::string>& names,
                              const std::string& chosen, bool hasOthers) {
            ComboReset(m_window, combo);
            for (const std::string& name : names) ComboAddString(m_window, combo, name);
            if (hasOthers) ComboAddString(m_window, combo, LoadString(kOther));
            ComboSelectByText(m_window, combo, chosen.empty() ? LoadString(kOther) : chosen);
        };
        fill(kMaker, ListFilmMakers(m_films), film.maker, true);
        for (const int text : {kDelete, kImport})
            ComboAddString(m_window, kMaker, "<" + LoadString(text) + ">");
        const std::vector<std::string> lines = ListFilmLines(m_films, film.maker);
        const bool hasOtherLines = std::ranges::any_of(m_films, [&](const FilmName& other) {
            return other.maker == film.maker && other.line.empty();
        });
        fill(kLine, lines, film.line, hasOtherLines || lines.empty());
    }

    // Of the chosen maker and line. A line separates the person's own ones.
    void FillFilms() {
        const FilmName film = CurrentFilm();
        ComboReset(m_window, kFilm);
        bool hasOwn = false;
        for (const FilmName& other : m_films) {
            if (!other.IsLike(film)) continue;
            const bool isFirstOwn = !hasOwn && other.id >= kFirstOwnFilm;
            if (isFirstOwn && ComboGetCount(m_window, kFilm) > 0)
                ComboAddItem(m_window, kFilm, "", kComboSeparator);
            hasOwn |= isFirstOwn;
            ComboAddItem(m_window, kFilm, other.title, static_cast<uint32_t>(other.id));
        }
        ComboSelectByItemData(m_window, kFilm, static_cast<uint32_t>(CurrentFilmId()));
    }

    static int32_t CurrentFilmId() {
        return std::max<int32_t>(CurrentFrame().filmProfileId, kStandardFilm);
    }

    FilmName CurrentFilm() const {
        const auto found = std::ranges::find(m_films, CurrentFilmId(), &FilmName::id);
        return found == m_films.end() ? FilmName() : *found;
    }

    void ChooseFilm(int32_t id) {
        const bool isOther = CurrentFrame().filmProfileId != id ||
                             CurrentFrame().filmFamilyCode != StoredFilmFamilyCode(gScannerFamily);
        CurrentFrame().filmProfileId = static_cast<uint16_t>(id);
        CurrentFrame().filmFamilyCode = StoredFilmFamilyCode(gScannerFamily);
        SaveFilmIdForFamily(id, gScannerFamily);
        FillLists();
        FilmChanged();
        // The tones of such pictures were measured behind the old film. One step of undo takes back
        // both.
        if (isOther && !gCurrentImage.isDeep) ComputeAutoLevels({});
    }

    // The first film of the kind; the standard one when there is none.
    void ChooseFirstFilm(const std::string& maker, const std::string& line) {
        const auto found = std::ranges::find_if(m_films, [&](const FilmName& film) {
            return film.maker == maker && (line.empty() || film.line == line);
        });
        ChooseFilm(maker.empty() || found == m_films.end() ? kStandardFilm : found->id);
    }

    void ChooseScanner() {
        const std::string title = ComboGetSelectedText(m_window, kScanner);
        const auto family = std::ranges::find(FilmFamilies(), title, &FilmFamily::title);
        if (family == FilmFamilies().end() || family->code == gScannerFamily) return FillLists();
        SaveFilmIdForFamily(CurrentFrame().filmProfileId, gScannerFamily);
        SetScannerFamily(family->code);
        const int32_t last = LoadFilmIdForFamily(gScannerFamily).value_or(kStandardFilm);
        ChooseFilm(LoadFilmProfile(last, gScannerFamily) ? last : kStandardFilm);
    }

    void ChooseMaker() {
        const int chosen = ComboGetSelection(m_window, kMaker);
        const int count = ComboGetCount(m_window, kMaker);
        if (chosen == count) return ImportFilms();
        if (chosen == count - 1) return DeleteFilms();
        const std::string maker =
            chosen == count - 2 ? "" : ComboGetItemText(m_window, kMaker, chosen);
        if (maker == CurrentFilm().maker) return;  // the person's film stays
        SaveFrameSnapshot();
        ChooseFirstFilm(maker, "");
    }

    void ChooseLine() {
        const std::string line = ComboGetSelectedText(m_window, kLine);
        const int maker = ComboGetSelection(m_window, kMaker);
        const bool isOther = maker == ComboGetCount(m_window, kMaker) - 2;
        if ((line == LoadString(kOther) ? "" : line) == CurrentFilm().line) return;
        SaveFrameSnapshot();
        const std::string makerName = isOther ? "" : ComboGetItemText(m_window, kMaker, maker);
        if (line != LoadString(kOther)) return ChooseFirstFilm(makerName, line);
        const auto found = std::ranges::find_if(m_films, [&](const FilmName& film) {
            return film.maker == makerName && film.line.empty();
        });
        ChooseFilm(found == m_films.end() ? kStandardFilm : found->id);
    }

    void DeleteFilms() {
        SaveFrameSnapshot();  // Undo would need the film that the person has just left
        RunDeleteResourcesDialog(m_window, {.store = GetFilmProfileStoreForFamily(gScannerFamily),
                                            .type = kFilmProfileType,
                                            .lowestId = kFirstOwnFilm,
                                            .inUse = FindFilmsInUse(gScannerFamily)});
        FillLists();
        ShowControls();
    }

    void ImportFilms() {
        if (const ResourceFile source = ChoosePresetStore(m_window); source.IsOpen()) {
            if (!ImportFilmProfiles(source, gScannerFamily)) ShowError(kNotImported);
        }
        FillLists();
        FilmChanged();
    }

    // --- Commands ---------------------------------------------------------------------------

    bool OnCommand(int control, int notification) override {
        if (m_fields.HandleCommand(control, notification)) return true;
        switch (control) {
            case kScanner:
            case kMaker:
            case kLine:
            case kFilm:
                if (notification == CBN_SELCHANGE) ChooseFromList(control);
                return true;
            case kMore:
                ShowMore(IsItemChecked(m_window, kMore));
                return true;
            case kCastRemoval:
                SaveFrameSnapshot();
                CurrentFrame().filmColorCastRemoval = IsItemChecked(m_window, kCastRemoval);
                FilmChanged();
                return true;
            case kUndoCommand:  // else it goes to the main window
                m_curves->Undo();
                return true;
            case IDCANCEL:
            case kCloseCommand:
                // Whoever closes the dialog is done with negatives.
                if (m_curves->IsEditing()) {
                    MessageBeep();
                } else {
                    PostCommand(GetMainWindow(), kPositiveCommand);
                }
                return true;
            default:
                return false;
        }
    }

    void ChooseFromList(int list) {
        switch (list) {
            case kScanner:
                SaveFrameSnapshot();
                return ChooseScanner();
            case kMaker:
                return ChooseMaker();
            case kLine:
                return ChooseLine();
            default: {
                const auto film = ComboGetSelectedData(m_window, kFilm);
                if (film & kComboGreyedBit) return FillLists();  // the line between the films
                SaveFrameSnapshot();
                return ChooseFilm(static_cast<int32_t>(film));
            }
        }
    }

    bool OnScroll(int control, int code) override { return m_fields.HandleScroll(control, code); }
    bool OnTimer(uintptr_t id) override {
        if (id != kFollowTimer) return m_fields.HandleTimer(id) != 0;
        if (IsMainWindowResting() || IsKeyDown(VK_LBUTTON)) return true;  // it comes again
        KillTimer(m_window, kFollowTimer);
        m_expansion->Refresh();
        return true;
    }

    NegativeDialogLinks m_links;
    std::unique_ptr<ExpansionPage> m_expansion;
    std::unique_ptr<CurvesPage> m_curves;
    NumberFields m_fields;
    std::vector<FilmName> m_films;
    float m_beforeTyping = 0;
    bool m_isTelling = false;
    bool m_showsMore = false;
    int m_openHeight = 0;
    int m_closedHeight = 0;
};
std::unique_ptr<NegativeDialog> gDialog;

}  // namespace

void ShowOrHideNegativeDialog() {
    const bool isWanted = GetMainWindow() && gGeneralSettings.internalNegative &&
                          !gGeneralSettings.internalNegativeNikon;
    if (!isWanted) return DestroyNegativeDialog();
    if (gDialog && gDialog->Window()) return;
    gDialog = std::make_unique<NegativeDialog>();
    gDialog->Open();
}

void DestroyNegativeDialog() { gDialog.reset(); }

}  // namespace qm
