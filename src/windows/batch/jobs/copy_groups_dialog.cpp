#include "windows/batch/jobs/copy_groups_dialog.h"

#include "dialogs/copy_settings.h"
#include "engine/settings/session_stores.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {
namespace {

struct GroupBox {
    int item;
    EntryGroup group;
};
// What only scanners have (exposure, focus, several scans) isn't offered for files.
constexpr GroupBox kBoxes[] = {
    {1284, EntryGroup::kImageMode},       {1285, EntryGroup::kFilter},
    {1286, EntryGroup::kScale},           {1287, EntryGroup::kOutputWidth},
    {1288, EntryGroup::kOutputHeight},    {1289, EntryGroup::kResolution},
    {1290, EntryGroup::kOutputColors},    {1291, EntryGroup::kAutoAdjust},
    {1292, EntryGroup::kSelectiveColors}, {1293, EntryGroup::kGradation},
    {1294, EntryGroup::kImageType},       {1295, EntryGroup::kOrientation},
    {1296, EntryGroup::kInputColors},     {1299, EntryGroup::kDust},
    {1301, EntryGroup::kPictureSettings}, {1302, EntryGroup::kSizesAndPlace},
    {1303, EntryGroup::kFilmType},        {1304, EntryGroup::kFilmMask},
};

class CopyGroupsDialog : public DialogPanelBase {
 public:
    explicit CopyGroupsDialog(HWND owner)
        : DialogPanelBase(owner, dialogs::copy_settings::kDialog, true) {}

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
