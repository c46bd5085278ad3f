#include "windows/kit/presets/preset_lists.h"

#include <algorithm>

#include "dialogs/delete_resources.h"
#include "engine/base/alerts.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/name_order.h"
#include "engine/frames/given_numbers.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/main_window.h"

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
        : DialogPanelBase(owner, kDialog, true), m_resources(resources) {
        RememberPlace(DialogPlace::kDeleteResources);
    }

 private:
    static constexpr int kNotDeleted = 61905;

    bool OnInitDialog() override {
        struct Entry {
            std::string name;
            int32_t id;
        };
        std::vector<Entry> entries;
        const ResourceFile& store = m_resources.store;
        for (int index = 1; index <= CountResources(store, m_resources.type); ++index) {
            const int32_t id = GetResourceIdByIndex(store, m_resources.type, index).value_or(0);
            std::optional<std::string> name =
                GetResourceNameByIndex(store, m_resources.type, index);
            if (name && m_resources.shownName) name = m_resources.shownName(*name);
            if (name && id >= m_resources.lowestId) entries.push_back({*name, id});
        }
        if (m_resources.sorted) {
            std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
                return CompareNames(a.name, b.name) < 0;
            });
        }
        for (const Entry& entry : entries) {
            const intptr_t place =
                SendDlgItemMessage(m_window, kList, LB_ADDSTRING, 0, entry.name.c_str());
            SendDlgItemMessage(m_window, kList, LB_SETITEMDATA, static_cast<uintptr_t>(place),
                               static_cast<intptr_t>(entry.id));
        }
        SetFocus(GetDlgItem(m_window, kList));
        return true;
    }
    void OnInitDone() override {
        EnableItem(m_window, kDelete, SendDlgItemMessage(m_window, kList, LB_GETSELCOUNT) > 0);
    }

    bool OnCommand(int control, int) override {
        switch (control) {
            case kClose:
                return m_done = true;
            case kDelete:
                DeleteSelected();
                break;
            case kSelectAllCommand:
                SendDlgItemMessage(m_window, kList, LB_SETSEL, true, -1);
                break;
            case kList:
                break;
            default:
                return false;
        }
        OnInitDone();
        return true;
    }

    // Several presets may have the same name; the id tells which one is meant.
    void DeleteSelected() {
        std::vector<int> selected;
        std::string refused;
        SendDlgItemMessage(m_window, kList, LB_GETSELITEMS, 0, &selected);
        for (auto entry = selected.rbegin(); entry != selected.rend(); ++entry) {
            const auto place = static_cast<uintptr_t>(*entry);
            const auto id =
                static_cast<int32_t>(SendDlgItemMessage(m_window, kList, LB_GETITEMDATA, place));
            const std::optional<RecordsInUse>& inUse = m_resources.inUse;
            if (inUse && !MayDelete(m_window, *inUse, id)) {
                if (!inUse->unreadable.empty()) return;
            } else if (Delete(id)) {
                SendDlgItemMessage(m_window, kList, LB_DELETESTRING, place);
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
                           const std::vector<std::string>& names, bool sorted) {
    RemoveOldEntries(window, combo, fixed);
    int end = fixed.leading;
    for (const std::string& name : names) {
        const int place = sorted ? SortedPlace(window, combo, fixed.leading, end, name) : end;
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
        ShowError(kInUse, static_cast<uintptr_t>(owner.Param()));
    } else {
        ShowError(LoadString(kCantBeRead) + "\n" + inUse.unreadable);
    }
    return false;
}

}  // namespace qm
