#include "windows/kit/presets/preset_lists.h"

#include <algorithm>
#include <ranges>

#include "dialogs/delete_resources.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/name_order.h"
#include "engine/frames/given_numbers.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"

namespace qm {
using namespace dialogs::delete_resources;
namespace {

void RemoveOldEntries(HWND window, int combo, FixedEntries fixed) {
    for (int count = ComboGetCount(window, combo) - fixed.leading - fixed.trailing; count > 0;
         --count) {
        SendDlgItemMessage(window, combo, CB_DELETESTRING, static_cast<uintptr_t>(fixed.leading));
    }
}

void InsertEntry(HWND window, int combo, int place, const std::string& text, uint32_t data) {
    ComboSetItemData(window, combo, ComboInsertString(window, combo, place, text) + 1, data);
}

// Where the text belongs among the entries from `first` up to `end`, counted from 0.
int SortedPlace(HWND window, int combo, int first, int end, const std::string& text) {
    while (first < end && ComboGetItemText(window, combo, first + 1) <= text) ++first;
    return first;
}

// The name as it is shown, or nothing for records that the list leaves out.
std::optional<std::string> ShownName(const StoredNames& names, const std::string& name) {
    const auto beginsWith = [&name](const std::string& prefix) { return name.starts_with(prefix); };
    for (const std::string& excluded : names.excluded) {
        if (beginsWith(excluded)) return std::nullopt;
    }
    if (names.prefixes.empty()) return name;
    for (const std::string& prefix : names.prefixes) {
        if (beginsWith(prefix))
            return name.size() > prefix.size() ? name.substr(prefix.size()) : name;
    }
    return std::nullopt;
}

class DeleteResourcesDialog : public DialogPanelBase {
 public:
    DeleteResourcesDialog(HWND owner, const DeletableResources& resources)
        : DialogPanelBase(owner, kDialog), m_resources(resources) {
        RememberPlace(DialogPlace::kDeleteResources);
    }

 private:
    struct Line {
        std::string name;  // several presets may have the same
        int32_t id;
    };

    bool OnInitDialog() override {
        const ResourceFile& store = m_resources.store;
        for (int index = 1; index <= CountResources(store, m_resources.type); ++index) {
            const int32_t id = GetResourceIdByIndex(store, m_resources.type, index).value_or(0);
            std::optional<std::string> name =
                GetResourceNameByIndex(store, m_resources.type, index);
            if (name && m_resources.shownName) name = m_resources.shownName(*name);
            if (name && id >= m_resources.lowestId) m_lines.push_back({*name, id});
        }
        if (m_resources.sorted) {
            std::ranges::stable_sort(m_lines, [](const Line& a, const Line& b) {
                return CompareNames(a.name, b.name) < 0;
            });
        }
        for (const Line& line : m_lines) AddLine(m_window, kList, line.name);
        SetFocus(GetDlgItem(m_window, kList));
        return true;
    }
    void OnInitDone() override {
        EnableItem(m_window, kDelete, SelectedLine(m_window, kList).has_value());
    }

    bool OnCommand(int control, int) override {
        switch (control) {
            case kClose:
                return m_done = true;
            case kDelete:
                DeleteSelected();
                break;
            case kSelectAllCommand:
                SelectAllLines(m_window, kList);
                break;
            case kList:
                break;
            default:
                return false;
        }
        OnInitDone();
        return true;
    }

    void DeleteSelected() {
        constexpr int kNotDeleted = 61905;
        std::string refused;
        for (const int line : std::views::reverse(SelectedLines(m_window, kList))) {
            const int32_t id = m_lines[line].id;
            const std::optional<RecordsInUse>& inUse = m_resources.inUse;
            if (inUse && !MayDelete(m_window, *inUse, id)) {
                if (!inUse->unreadable.empty()) return;
            } else if (Delete(id)) {
                RemoveLine(m_window, kList, line);
                m_lines.erase(m_lines.begin() + line);
            } else {
                refused +=
                    "\n" + GetResourceName(m_resources.store, m_resources.type, id).value_or("");
            }
        }
        if (!refused.empty()) ShowError(LoadString(kNotDeleted) + refused);
    }

    bool Delete(int32_t id) {
        return (!m_resources.inUse || RememberNumber(m_resources.store, m_resources.type, id)) &&
               RemoveResource(m_resources.store, m_resources.type, id);
    }

    const DeletableResources& m_resources;
    std::vector<Line> m_lines;  // as the list shows them
};

}  // namespace

void FillComboWithStoredNames(HWND window, int combo, FixedEntries fixed,
                              const StoredNames& names) {
    RemoveOldEntries(window, combo, fixed);
    int end = fixed.leading;  // of the first group
    std::optional<int> secondEnd;
    for (int index = 1; index <= CountResources(names.store, names.type); ++index) {
        const int32_t id = GetResourceIdByIndex(names.store, names.type, index).value_or(0);
        const auto name = GetResourceNameByIndex(names.store, names.type, index);
        if (id < names.lowestId || !name) continue;
        if (names.size && GetResourceSizeByIndex(names.store, names.type, index) != names.size) {
            continue;
        }
        const std::optional<std::string> shown = ShownName(names, *name);
        if (!shown) continue;
        const auto data = static_cast<uint32_t>(id);
        if (names.splitId == 0 || id < names.splitId) {
            InsertEntry(window, combo, SortedPlace(window, combo, fixed.leading, end, *shown),
                        *shown, data);
            ++end;
            if (secondEnd) ++*secondEnd;
            continue;
        }
        if (!secondEnd) {
            InsertEntry(window, combo, end, "", kComboSeparator);
            secondEnd = end + 1;
        }
        InsertEntry(window, combo, SortedPlace(window, combo, end + 1, *secondEnd, *shown), *shown,
                    data);
        ++*secondEnd;
    }
    FitComboDroppedWidth(window, combo);
}

void FillComboWithNameList(HWND window, int combo, FixedEntries fixed,
                           const std::vector<std::string>& names) {
    RemoveOldEntries(window, combo, fixed);
    int end = fixed.leading;
    for (const std::string& name : names) {
        const int place = SortedPlace(window, combo, fixed.leading, end, name);
        InsertEntry(window, combo, place, name, name == "-" ? kComboSeparator : 0);
        ++end;
    }
    FitComboDroppedWidth(window, combo);
}

void RunDeleteResourcesDialog(HWND owner, const DeletableResources& resources) {
    static bool isOpen = false;
    if (isOpen) return;
    const ScopedValue opening(isOpen, true);
    DeleteResourcesDialog(owner, resources).Run();
}

bool MayDelete(HWND owner, const RecordsInUse& inUse, int32_t id) {
    constexpr int kInUse = 162, kCantBeRead = 61907;
    if (!inUse.Contains(id)) return true;
    if (inUse.unreadable.empty()) {
        ShowError(owner, kInUse);
    } else {
        ShowError(LoadString(kCantBeRead) + "\n" + inUse.unreadable);
    }
    return false;
}

}  // namespace qm
