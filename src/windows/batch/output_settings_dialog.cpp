#include "windows/batch/output_settings_dialog.h"

#include <algorithm>
#include <optional>

#include "dialogs/output_settings.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/batch/naming_rows.h"
#include "engine/batch/output_names.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/album_folders.h"
#include "platform/resources.h"
#include "windows/batch/album_fields.h"
#include "windows/batch/file_dialogs.h"
#include "windows/formats/type_options.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/file_name_edit.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/places/control_places.h"

namespace qm {
using namespace dialogs::output_settings;
namespace {

constexpr unsigned kCorrectionDelay = 2000;  // ms

constexpr int kInvalidName = 247, kFolderTitle = 1606;  // texts

// The rows of controls that make the name.
struct NamingRow {
    int text;
    int remove;
    int add;  // another row below it
};
constexpr NamingRow kRows[kMostNamingRows] = {
    {kNamePart1, kRemovePart1, kAddPart1}, {kNamePart2, kRemovePart2, kAddPart2},
    {kNamePart3, kRemovePart3, kAddPart3}, {kNamePart4, kRemovePart4, kAddPart4},
    {kNamePart5, kRemovePart5, kAddPart5}, {kNamePart6, kRemovePart6, kAddPart6},
    {kNamePart7, kRemovePart7, kAddPart7}, {kNamePart8, kRemovePart8, kAddPart8},
};

class OutputSettingsDialog : public DialogPanelBase {
 public:
    OutputSettingsDialog(HWND owner, const std::vector<OutputTypeEntry>& types, std::string folder,
                         const ExampleMaker& makeExample, BatchNamingOptions options,
                         const FormatOptions& format)
        : DialogPanelBase(owner, kDialog),
          m_types(types),
          m_folder(std::move(folder)),
          m_makeExample(makeExample),
          m_options(std::move(options)),
          m_rows(SplitNameIntoRows(m_options.name)),
          m_format(format) {}

    bool Ask(BatchNamingOptions& options, FormatOptions& format) {
        if (!Run() || !m_accepted) return false;
        options = m_options;
        format = m_format;
        return true;
    }

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;

    bool OnRowCommand(int control, int notification);
    void ReadRow(size_t row, int notification);
    void ShowRows();
    void PlaceRows();
    void ShowExample();
    void ShowStartIndex();
    void ReadStartIndex();
    void ShowFolder();
    std::string ChosenFolder() const;
    const OutputTypeEntry& Type() const;
    std::string Extension() const { return Type().pattern.substr(1); }
    void Accept();

    const std::vector<OutputTypeEntry>& m_types;
    std::string m_folder;
    const ExampleMaker& m_makeExample;
    BatchNamingOptions m_options;
    std::vector<std::string> m_rows;
    LayoutTable m_places;
    AlbumFields m_albums{kSaveToAlbum, kAlbums, kNewAlbum};
    FormatOptions m_format;
    bool m_accepted = false;
    bool m_isWriting = false;  // the fields, by the dialog itself
};

bool OutputSettingsDialog::OnInitDialog() {
    for (const OutputTypeEntry& type : m_types) ComboAddString(m_window, kType, type.description);
    ComboSelect(m_window, kType, m_options.filterIndex);
    for (const NamingRow& row : kRows) {
        for (int digits = 1; digits <= kMostIndexDigits; ++digits)
            ComboAddString(m_window, row.text, GetIndexLabel(digits));
        GuardFileNameEdit(GetDlgItem(m_window, row.text));
    }
    SetItemCheck(m_window, kPadsIndex, m_options.zeroPadding);
    SetItemCheck(m_window, kRestartsIndex, m_options.resetPerBatch);
    SetItemCheck(m_window, kIgnoresNames, m_options.ignoreFrameNames);
    const std::optional<std::string> album = GetAlbumNameOfFolder(RemovePathFileName(m_folder));
    m_albums.Init(m_window, album.has_value(), album.value_or(GetCurrentAlbumName()));
    if (album) {
        const std::string plain = ReadPlainOutputFolder();
        m_folder = IsFolder(plain) ? plain : GetPicturesFolder().value_or(m_folder);
    }
    m_places = LayoutTable::OfVisibleChildren(m_window);
    m_places.CollectControlRects(m_window);
    ShowFolder();
    ShowStartIndex();
    ShowRows();
    FocusItemAndSelect(m_window, kNamePart1);
    return false;
}

void OutputSettingsDialog::ShowRows() {
    m_isWriting = true;
    PlaceRows();
    const size_t count = m_rows.size();
    for (size_t row = 0; row < count; ++row) {
        SetItemTextIfChanged(m_window, kRows[row].text, m_rows[row]);
        EnableItem(m_window, kRows[row].remove, count > 1);
        EnableItem(m_window, kRows[row].add, count < kMostNamingRows);
    }
    m_isWriting = false;
    ShowExample();
}

// Those that aren't used leave no gap.
void OutputSettingsDialog::PlaceRows() {
    m_places.Reset();
    const int count = static_cast<int>(m_rows.size());
    const int step = m_places.GetRect(kNamePart2).top - m_places.GetRect(kNamePart1).top;
    const int gap = (kMostNamingRows - count) * step;
    const int end = m_places.GetRect(kNamingGroup).bottom;
    for (const LayoutEntry& entry : m_places.Entries()) {
        if (entry.designed.top >= end) m_places.AdjustRect(entry.id, 0, -gap, 0, -gap);
    }
    m_places.AdjustRect(kNamingGroup, 0, 0, 0, -gap);
    for (int row = count; row < kMostNamingRows; ++row) {
        for (const int item : {kRows[row].text, kRows[row].remove, kRows[row].add})
            m_places.MarkHidden(item);
    }
    m_places.Apply(m_window);
    FitWindowToChildren(m_window, m_places.GetRect(kNamingGroup).left, Fit::kHeight);
}

const OutputTypeEntry& OutputSettingsDialog::Type() const {
    const int last = static_cast<int>(m_types.size());
    return m_types[std::clamp(m_options.filterIndex, 1, last) - 1];
}

void OutputSettingsDialog::ShowExample() {
    BatchNamingOptions chosen = m_options;
    chosen.name = ChosenFolder() + JoinNamingRows(m_rows, m_options.counterOffset) + Extension();
    SetItemTextIfChanged(m_window, kExample, m_makeExample(chosen));
    EnableItem(m_window, kTypeOptions, HasTypeOptions(Type().type));
}

void OutputSettingsDialog::ShowStartIndex() {
    m_isWriting = true;
    EnableItem(m_window, kStartIndex, !m_options.resetPerBatch);
    SetItemIntIfChanged(m_window, kStartIndex,
                        m_options.resetPerBatch ? 1 : m_options.counterOffset + 1);
    m_isWriting = false;
}

void OutputSettingsDialog::ReadStartIndex() {
    bool isNumber = false;
    const int start = GetDlgItemInt(m_window, kStartIndex, &isNumber);
    if (isNumber) {
        KillTimer(m_window, kCorrectionTimer);
        // Stored with 16 bits.
        m_options.counterOffset = static_cast<int16_t>(std::clamp(start - 1, -1, 32766));
        ShowExample();
    } else {
        SetTimer(m_window, kCorrectionTimer, kCorrectionDelay);
    }
}

bool OutputSettingsDialog::OnTimer(uintptr_t id) {
    if (id != kCorrectionTimer) return false;
    KillTimer(m_window, kCorrectionTimer);
    ShowStartIndex();
    FocusItemAndSelect(m_window, kStartIndex);
    MessageBeep();
    return true;
}

void OutputSettingsDialog::ShowFolder() {
    SetItemTextIfChanged(m_window, kFolder, m_folder);
    EnableItem(m_window, kFolder, !m_albums.IsOn());
    EnableItem(m_window, kChooseFolder, !m_albums.IsOn());
    ShowExample();
}

std::string OutputSettingsDialog::ChosenFolder() const {
    const auto album = m_albums.IsOn() ? GetFolderOfAlbum(m_albums.Album()) : std::nullopt;
    return album.value_or(m_folder);
}

bool OutputSettingsDialog::OnRowCommand(int control, int notification) {
    for (size_t row = 0; row < m_rows.size(); ++row) {
        if (control == kRows[row].text) {
            ReadRow(row, notification);
            return true;
        }
        if (control == kRows[row].remove && m_rows.size() > 1) {
            m_rows.erase(m_rows.begin() + row);
            ShowRows();
            return true;
        }
        if (control == kRows[row].add && m_rows.size() < kMostNamingRows) {
            m_rows.insert(m_rows.begin() + row + 1, "");
            ShowRows();
            SetFocus(GetDlgItem(m_window, kRows[row + 1].text));
            return true;
        }
    }
    return false;
}

void OutputSettingsDialog::ReadRow(size_t row, int notification) {
    if (notification != CBN_EDITCHANGE && notification != CBN_SELCHANGE) return;
    const int combo = kRows[row].text;
    const int chosen = ComboGetSelection(m_window, combo);
    m_rows[row] = notification == CBN_SELCHANGE && chosen > 0
                      ? ComboGetItemText(m_window, combo, chosen)
                      : GetItemText(m_window, combo);
    ShowExample();
}

bool OutputSettingsDialog::OnCommand(int control, int notification) {
    if (m_isWriting || OnRowCommand(control, notification)) return true;
    if (m_albums.OnCommand(control)) {
        ShowFolder();
        return true;
    }
    switch (control) {
        case kChooseFolder:
            if (std::string folder = BrowseForFolder(m_window, LoadString(kFolderTitle), m_folder);
                !folder.empty()) {
                m_folder = std::move(folder);
                ShowFolder();
            }
            return true;
        case kType:
            if (notification == CBN_SELCHANGE) {
                m_options.filterIndex = ComboGetSelection(m_window, kType);
                ShowExample();
            }
            return true;
        case kTypeOptions:
            ShowTypeOptions(m_window, Type().type, m_format);
            return true;
        case kPadsIndex:
            m_options.zeroPadding = IsItemChecked(m_window, kPadsIndex);
            ShowExample();
            return true;
        case kRestartsIndex:
            m_options.resetPerBatch = IsItemChecked(m_window, kRestartsIndex);
            ShowStartIndex();
            ShowExample();
            return true;
        case kIgnoresNames:
            m_options.ignoreFrameNames = IsItemChecked(m_window, kIgnoresNames);
            ShowExample();
            return true;
        case kStartIndex:
            if (notification == EN_CHANGE) ReadStartIndex();
            return true;
        case IDOK:
            Accept();
            return true;
        default:
            return false;
    }
}

void OutputSettingsDialog::Accept() {
    m_options.name = JoinNamingRows(m_rows, m_options.counterOffset);
    const std::string name = BuildNameFromTemplate(m_options.counterOffset + 1, m_options);
    const bool isUsable = !m_options.name.empty() && IsPlainFileName(name + Extension()) &&
                          RemoveRefusedCharacters(name) == name;
    if (!isUsable) {
        ShowWarning(kInvalidName);
        m_options.name = RepairNamingRows(m_rows, m_options.counterOffset);
    }
    WritePlainOutputFolder(m_folder);
    m_options.name = ChosenFolder() + m_options.name + Extension();
    m_accepted = m_done = true;
}

}  // namespace

bool RunSaveDialog(HWND owner, const std::vector<OutputTypeEntry>& types, const std::string& folder,
                   const ExampleMaker& makeExample, BatchNamingOptions& options,
                   FormatOptions& format) {
    return OutputSettingsDialog(owner, types, folder, makeExample, options, format)
        .Ask(options, format);
}

}  // namespace qm
