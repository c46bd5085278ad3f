#include "windows/batch/move_and_rename_dialog.h"

#include <algorithm>
#include <optional>

#include "dialogs/move_and_rename.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/number_text.h"
#include "engine/batch/file_name_template.h"
#include "engine/image/progress.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "platform/transfer.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/file_name_edit.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/notices/trash.h"

namespace qm {
using namespace dialogs::move_and_rename;
namespace {

enum Text {
    kOk = 260,
    kRenameTitle = 760,
    kMoveTitle = 761,
    kCopyTitle = 762,
    kShowPreview = 786,
    kShowOriginal = 787,
    kFolderTitle = 1606,
    kNotDone = 62600,
};

// What the controls say about the new names.
struct NameChoices {
    bool usesLetters = false;
    int letters = 0;
    bool usesWord = false;
    std::string word;
    bool usesFolder = false;
    bool usesIndex = false;
    int digits = 4;
    int start = 0;
    int step = 1;
    bool usesOldIndex = false;
};

struct ChoiceCheck {
    int item;
    bool NameChoices::*isUsed;
};
constexpr ChoiceCheck kChecks[] = {
    {kUsesLetters, &NameChoices::usesLetters},   {kUsesWord, &NameChoices::usesWord},
    {kUsesFolder, &NameChoices::usesFolder},     {kUsesIndex, &NameChoices::usesIndex},
    {kUsesOldIndex, &NameChoices::usesOldIndex},
};
struct ChoiceNumber {
    int item;
    int NameChoices::*value;
    int largest;
};
constexpr ChoiceNumber kNumbers[] = {
    {kLetters, &NameChoices::letters, 99},
    {kDigits, &NameChoices::digits, 10},
    {kStart, &NameChoices::start, 2'000'000'000},
    {kStep, &NameChoices::step, 99},
};

std::string TemplateOf(const NameChoices& choices) {
    std::string text;
    const auto add = [&](bool isUsed, TemplateToken token) {
        if (isUsed) text += FormatTemplateToken(token);
    };
    add(choices.usesLetters, {TemplateToken::OldLetters, {}, choices.letters});
    add(choices.usesWord, {TemplateToken::Text, choices.word});
    add(choices.usesFolder, {TemplateToken::FolderName});
    add(choices.usesIndex, {TemplateToken::Index, {}, choices.digits, choices.start, choices.step});
    add(choices.usesOldIndex, {TemplateToken::OldIndex});
    return text;
}

NameChoices ChoicesOf(const std::string& nameTemplate) {
    NameChoices choices;
    for (const TemplateToken& token : ParseFileNameTemplate(nameTemplate)) {
        switch (token.kind) {
            case TemplateToken::OldLetters:
                choices.usesLetters = true;
                choices.letters = token.digits;
                break;
            case TemplateToken::Text:
                choices.usesWord = true;
                choices.word = token.text;
                break;
            case TemplateToken::FolderName:
                choices.usesFolder = true;
                break;
            case TemplateToken::Index:
                choices.usesIndex = true;
                choices.digits = token.digits;
                choices.start = token.start;
                choices.step = token.step;
                break;
            case TemplateToken::OldIndex:
                choices.usesOldIndex = true;
                break;
            case TemplateToken::Ignored:
                break;
        }
    }
    return choices;
}

class MoveAndRenameDialog : public DialogPanelBase {
 public:
    MoveAndRenameDialog(HWND owner, MoveAndRenameTask& task, bool onlyEdits)
        : DialogPanelBase(owner, kDialog),
          m_task(task),
          m_onlyEdits(onlyEdits),
          m_choices(ChoicesOf(task.settings.nameTemplate)),
          m_isToFolder(!task.targetFolder.empty() || task.albums.empty()) {
        RememberPlace(DialogPlace::kMoveAndRename, FirstPlace::kOwner);
    }

    bool Ask() { return Run() && m_accepted; }

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnDropFiles(const FileDrop& drop) override {
        AddFiles(drop.files);
        return true;
    }

    bool OnNameCommand(int control, int notification);
    bool OnTargetCommand(int control, int notification);
    // Digits only, within the limits; the field is corrected when it held something else.
    int ReadNumber(int control, int largest);
    void ShowChoices();
    void TakeChoices();
    void TakeTypedChoice();
    void ShowNames();
    void ShowTargets();
    void AddFiles(const std::vector<std::string>& paths);
    void AddFilesOfPerson();
    void RemoveSelectedFiles();
    void ChooseFolder();
    bool HasTarget() const;

    MoveAndRenameTask& m_task;
    bool m_onlyEdits;
    NameChoices m_choices;
    bool m_isToFolder;
    bool m_isPreviewed = false;
    bool m_accepted = false;
    bool m_isWriting = false;  // the fields, by the dialog itself
};

bool MoveAndRenameDialog::OnInitDialog() {
    if (m_onlyEdits) SetItemString(m_window, IDOK, kOk);
    for (const std::string& album : m_task.albums) {
        ComboAddString(m_window, kAlbum, ExtractPathFileName(RemovePathFileName(album)));
    }
    const auto chosen = std::ranges::find(m_task.albums, m_task.chosenAlbum);
    if (chosen == m_task.albums.end()) {
        m_task.chosenAlbum = m_task.albums.empty() ? "" : m_task.albums.front();
    }
    ComboSelect(m_window, kAlbum,
                chosen == m_task.albums.end() ? 1 : int(chosen - m_task.albums.begin()) + 1);
    GuardFileNameEdit(GetDlgItem(m_window, kWord));
    SetItemText(m_window, kFolder, m_task.targetFolder);
    // A template that the choices can't express stays a text.
    SetItemCheck(m_window, kExpert, TemplateOf(m_choices) != m_task.settings.nameTemplate);
    DragAcceptFiles(m_window, true);
    ShowChoices();
    ShowNames();
    ShowTargets();
    return true;
}

void MoveAndRenameDialog::ShowChoices() {
    m_isWriting = true;
    const bool isExpert = IsItemChecked(m_window, kExpert);
    for (const ChoiceCheck& check : kChecks) {
        SetItemCheck(m_window, check.item, m_choices.*check.isUsed);
        EnableItem(m_window, check.item, !isExpert);
    }
    for (const ChoiceNumber& number : kNumbers)
        SetItemIntIfChanged(m_window, number.item, m_choices.*number.value);
    SetItemTextIfChanged(m_window, kWord, m_choices.word);
    EnableItem(m_window, kLetters, !isExpert && m_choices.usesLetters);
    EnableItem(m_window, kWord, !isExpert && m_choices.usesWord);
    for (const int control : {kDigits, kStart, kStep}) {
        EnableItem(m_window, control, !isExpert && m_choices.usesIndex);
    }
    for (const int control : {kDigitsLabel, kStartLabel, kStepLabel}) {
        EnableItem(m_window, control, !isExpert);
    }
    SetItemTextIfChanged(m_window, kTemplate, m_task.settings.nameTemplate);
    EnableItem(m_window, kTemplate, isExpert);
    m_isWriting = false;
}

void MoveAndRenameDialog::TakeChoices() {
    m_task.settings.nameTemplate = TemplateOf(m_choices);
    ShowChoices();
    ShowNames();
}

// The field that is being typed into may be empty for a moment.
void MoveAndRenameDialog::TakeTypedChoice() {
    m_task.settings.nameTemplate = TemplateOf(m_choices);
    m_isWriting = true;
    SetItemTextIfChanged(m_window, kTemplate, m_task.settings.nameTemplate);
    m_isWriting = false;
    ShowNames();
}

void MoveAndRenameDialog::ShowNames() {
    const std::vector<std::string> names = PreviewNewNames(m_task.files, m_task.settings);
    const int top = GetTopLine(m_window, kFiles);
    ClearLines(m_window, kFiles);
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string old = ExtractPathFileName(m_task.files[i]);
        AddLine(m_window, kFiles, m_isPreviewed ? names[i] : old);
    }
    ScrollToLine(m_window, kFiles, top);
    SetItemTextIfChanged(m_window, kOldName,
                         names.empty() ? "" : ExtractPathFileName(m_task.files.front()));
    SetItemTextIfChanged(m_window, kNewName, names.empty() ? "" : names.front());
    SetItemString(m_window, kPreview, m_isPreviewed ? kShowOriginal : kShowPreview);
    EnableItem(m_window, kRemove, false);
}

bool MoveAndRenameDialog::HasTarget() const {
    if (m_onlyEdits || m_task.settings.action == FileAction::kLeave) return true;
    return m_isToFolder ? m_task.targetFolder.starts_with('/') : !m_task.chosenAlbum.empty();
}

void MoveAndRenameDialog::ShowTargets() {
    const FileAction action = m_task.settings.action;
    SetItemCheck(m_window, kLeave, action == FileAction::kLeave);
    SetItemCheck(m_window, kMove, action == FileAction::kMove);
    SetItemCheck(m_window, kCopy, action == FileAction::kCopy);
    SetItemCheck(m_window, kToFolder, m_isToFolder);
    SetItemCheck(m_window, kToAlbum, !m_isToFolder);
    const bool isUsed = !m_onlyEdits && action != FileAction::kLeave;
    const bool hasAlbums = !m_task.albums.empty();
    // An import that leaves its files on the card would be none.
    EnableItem(m_window, kLeave, !m_onlyEdits);
    EnableItem(m_window, kToFolder, isUsed);
    EnableItem(m_window, kToAlbum, isUsed && hasAlbums);
    EnableItem(m_window, kFolder, isUsed && m_isToFolder);
    EnableItem(m_window, kChooseFolder, isUsed && m_isToFolder);
    EnableItem(m_window, kAlbum, isUsed && !m_isToFolder && hasAlbums);
    EnableItem(m_window, IDOK, HasTarget());
}

int MoveAndRenameDialog::ReadNumber(int control, int largest) {
    const std::string typed = GetItemText(m_window, control);
    std::string digits = typed;
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    const int64_t number = ParseInteger(digits).value_or(0);
    const int value = static_cast<int>(std::min<int64_t>(number, largest));
    if (typed != digits || number > largest) {
        m_isWriting = true;
        SetItemText(m_window, control, digits.empty() ? "" : std::to_string(value));
        FocusItemAndSelect(m_window, control, -1, -1);
        m_isWriting = false;
    }
    return value;
}

bool MoveAndRenameDialog::OnNameCommand(int control, int notification) {
    const bool isTyped = notification == EN_CHANGE;
    if (control == kTemplate) {
        if (isTyped) {
            m_task.settings.nameTemplate = GetItemText(m_window, kTemplate);
            ShowNames();
        }
        return true;
    }
    if (control == kExpert) {
        if (IsItemChecked(m_window, kExpert)) {
            ShowChoices();
        } else {
            m_choices = ChoicesOf(m_task.settings.nameTemplate);
            TakeChoices();
        }
        return true;
    }
    const auto check = std::ranges::find(kChecks, control, &ChoiceCheck::item);
    if (check != std::end(kChecks)) {
        m_choices.*check->isUsed = IsItemChecked(m_window, control);
        TakeChoices();
        return true;
    }
    const auto number = std::ranges::find(kNumbers, control, &ChoiceNumber::item);
    if (control != kWord && number == std::end(kNumbers)) return false;
    if (!isTyped) {  // a field that was left empty shows its number again
        TakeChoices();
        return true;
    }
    if (control == kWord) {
        m_choices.word = RemoveRefusedCharacters(GetItemText(m_window, kWord));
    } else {
        m_choices.*number->value = ReadNumber(control, number->largest);
    }
    TakeTypedChoice();
    return true;
}

bool MoveAndRenameDialog::OnTargetCommand(int control, int notification) {
    const FileAction before = m_task.settings.action;
    switch (control) {
        case kLeave:
            m_task.settings.action = FileAction::kLeave;
            break;
        case kMove:
            m_task.settings.action = FileAction::kMove;
            break;
        case kCopy:
            m_task.settings.action = FileAction::kCopy;
            break;
        case kToFolder:
            m_isToFolder = true;
            break;
        case kToAlbum:
            m_isToFolder = false;
            break;
        case kFolder:
            if (notification == EN_CHANGE) m_task.targetFolder = GetItemText(m_window, kFolder);
            break;
        case kChooseFolder:
            ChooseFolder();
            break;
        case kAlbum:
            if (const int chosen = ComboGetSelection(m_window, kAlbum); chosen > 0) {
                m_task.chosenAlbum = m_task.albums[chosen - 1];
            }
            break;
        default:
            return false;
    }
    ShowTargets();
    if (m_task.settings.action != before) ShowNames();
    return true;
}

bool MoveAndRenameDialog::OnCommand(int control, int notification) {
    if (m_isWriting) return true;
    if (OnNameCommand(control, notification) || OnTargetCommand(control, notification)) return true;
    switch (control) {
        case kFiles:
            EnableItem(m_window, kRemove, SelectedLine(m_window, kFiles).has_value());
            return true;
        case kAdd:
            AddFilesOfPerson();
            return true;
        case kRemove:
            RemoveSelectedFiles();
            return true;
        case kPreview:
            m_isPreviewed = !m_isPreviewed;
            ShowNames();
            return true;
        case IDOK:
            if (!HasTarget()) return true;
            if (!m_isToFolder) m_task.targetFolder = m_task.chosenAlbum;
            m_accepted = m_done = true;
            return true;
        default:
            return false;
    }
}

void MoveAndRenameDialog::AddFiles(const std::vector<std::string>& paths) {
    const auto add = [&](const std::string& path) {
        const bool isKnown = std::ranges::find(m_task.files, path) != m_task.files.end();
        if (!isKnown) m_task.files.push_back(path);
    };
    for (const std::string& path : paths) {
        const std::optional<FileStatus> status = GetFileStatus(path);
        if (!status || ExtractPathFileName(path).starts_with('.')) continue;
        if (!status->isFolder) {
            add(path);
            continue;
        }
        const std::string start = path + "/";
        WalkFolder(start, 0, [&](const std::string& folder, const FolderEntry& entry) {
            const bool isHidden =
                (folder.substr(start.size() - 1) + entry.name).find("/.") != std::string::npos;
            if (entry.status.isRegularFile && !isHidden) add(folder + entry.name);
            return Walk::Continue;
        });
    }
    ShowNames();
}

void MoveAndRenameDialog::AddFilesOfPerson() {
    FileDialog dialog{.owner = m_window, .several = true};
    if (!m_task.files.empty()) dialog.folder = SplitPath(m_task.files.front()).folder;
    AddFiles(ChooseFiles(dialog));
}

void MoveAndRenameDialog::RemoveSelectedFiles() {
    const std::vector<int> selected = SelectedLines(m_window, kFiles);
    for (auto place = selected.rbegin(); place != selected.rend(); ++place) {
        m_task.files.erase(m_task.files.begin() + *place);
    }
    ShowNames();
}

void MoveAndRenameDialog::ChooseFolder() {
    const std::string folder =
        BrowseForFolder(m_window, LoadString(kFolderTitle), m_task.targetFolder);
    if (folder.empty()) return;
    m_task.targetFolder = folder;
    SetItemText(m_window, kFolder, folder);
}

int ProgressTitle(FileAction action) {
    switch (action) {
        case FileAction::kMove:
            return kMoveTitle;
        case FileAction::kCopy:
            return kCopyTitle;
        case FileAction::kLeave:
            break;
    }
    return kRenameTitle;
}

}  // namespace

MoveAndRenameResult RunMoveAndRename(HWND owner, MoveAndRenameTask task) {
    if (!MoveAndRenameDialog(owner, task, false).Ask()) return {.wasCancelled = true};
    const bool takesAway = task.settings.action != FileAction::kCopy;
    if (takesAway && task.mayTakeAway && !task.mayTakeAway(task.files))
        return {.wasCancelled = true};
    MoveAndRenameResult result;
    {
        const ProgressScope scope(ProgressTitle(task.settings.action));
        const int count = static_cast<int>(task.files.size());
        result = MoveAndRename(
            task.files, task.settings, task.targetFolder, [&](const MoveAndRenameStep& step) {
                const int file = static_cast<int>(step.done / 100) + 1;
                return !StepProgress(step.done, step.total, std::min(file, count), count);
            });
    }
    const FileAction action = task.settings.action;
    const bool staysInFolder = action == FileAction::kLeave && !result.failed.empty();
    const std::string target =
        staysInFolder ? RemovePathFileName(result.failed.front()) : task.targetFolder;
    ShowNotCopied(kNotDone, result.failed, target, action == FileAction::kMove);
    return result;
}

bool RunMoveAndRenameDialog(HWND owner, const std::vector<std::string>& examples,
                            MoveAndRenameSettings& settings) {
    MoveAndRenameTask task{.files = examples, .settings = settings};
    if (!MoveAndRenameDialog(owner, task, true).Ask()) return false;
    settings = task.settings;
    return true;
}

}  // namespace qm
