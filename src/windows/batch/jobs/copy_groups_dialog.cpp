#include "windows/batch/jobs/copy_groups_dialog.h"

#include "dialogs/copy_settings.h"
#include "engine/settings/session_stores.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {
using namespace dialogs::copy_settings;
namespace {

struct GroupBox {
    int item;
    EntryGroup group;
};
// What only scanners have (exposure, focus, several scans) isn't offered for files.
constexpr GroupBox kBoxes[] = {
    {kImageMode, EntryGroup::kImageMode},
    {kFilter, EntryGroup::kFilter},
    {kScale, EntryGroup::kScale},
    {kOutputWidth, EntryGroup::kOutputWidth},
    {kOutputHeight, EntryGroup::kOutputHeight},
    {kResolution, EntryGroup::kResolution},
    {kOutputColors, EntryGroup::kOutputColors},
    {kAutoAdjust, EntryGroup::kAutoAdjust},
    {kSelectiveColors, EntryGroup::kSelectiveColors},
    {kGradation, EntryGroup::kGradation},
    {kImageType, EntryGroup::kImageType},
    {kOrientation, EntryGroup::kOrientation},
    {kInputColors, EntryGroup::kInputColors},
    {kDust, EntryGroup::kDust},
    {kPictureSettings, EntryGroup::kPictureSettings},
    {kSizesAndPlace, EntryGroup::kSizesAndPlace},
    {kFilmType, EntryGroup::kFilmType},
    {kFilmMask, EntryGroup::kFilmMask},
};

class CopyGroupsDialog : public DialogPanelBase {
 public:
    explicit CopyGroupsDialog(HWND owner) : DialogPanelBase(owner, kDialog) {}

    std::optional<EntryGroupChoice> Ask() {
        if (!Run() || !m_accepted) return std::nullopt;
        return m_choice;
    }

 private:
    bool OnInitDialog() override {
        m_choice = EntryGroupChoice::Load(gPreferenceFile);
        ShowChoice();
        return true;
    }

    void ShowChoice() {
        for (const auto& [item, group] : kBoxes) SetItemCheck(m_window, item, m_choice.Has(group));
    }

    bool OnCommand(int control, int) override {
        for (const auto& [item, group] : kBoxes) {
            if (item != control) continue;
            m_choice.Set(group, IsItemChecked(m_window, item));
            ShowChoice();
            return true;
        }
        if (control != IDOK) return false;
        m_choice.Save(gPreferenceFile);
        m_accepted = m_done = true;
        return true;
    }

    EntryGroupChoice m_choice;
    bool m_accepted = false;
};

}  // namespace

std::optional<EntryGroupChoice> AskEntryGroups(HWND owner) { return CopyGroupsDialog(owner).Ask(); }

}  // namespace qm
