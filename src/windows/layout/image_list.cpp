#include "windows/layout/image_list.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/name_order.h"
#include "engine/lighttable/picture_list.h"
#include "engine/settings/album_folders.h"
#include "platform/resources.h"
#include "platform/transfer.h"
#include "windows/batch/file_dialogs.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/layout/action_menu.h"
#include "windows/layout/layout_texts.h"

namespace qm {
namespace {

constexpr RECT kTreeMargins{2, 2, 2, 2};
constexpr int kIndent = 10;  // of a folder in the combo box, in units

// Also lists what lies in no folder: the pictures of the light table, and templates by their names.
class LayoutTree : public FolderTreeView {
 public:
    using Lister = std::function<std::vector<FolderNode>(const std::string& folder, int level)>;
    LayoutTree(const FolderTreePlace& place, Lister lister, std::function<void()> placed,
               std::function<void()> pressed)
        : FolderTreeView(place),
          m_lister(std::move(lister)),
          m_placed(std::move(placed)),
          m_pressed(std::move(pressed)) {}

    // A double click on a picture places it.
    bool OnLButtonDown(POINT point, bool isDoubleClick) override {
        m_isSecond = false;
        if (!FolderTreeView::OnLButtonDown(point, isDoubleClick)) return false;
        const int row = RowAt(point);
        if (m_isSecond && m_placed && Rows().IsRow(row) &&
            Rows()[row].kind == FolderNodeKind::kFile)
            m_placed();
        if (m_pressed) m_pressed();
        return true;
    }

 protected:
    std::vector<FolderNode> EnumerateChildren(const std::string& folder, int level) override {
        return m_lister ? m_lister(folder, level)
                        : FolderTreeView::EnumerateChildren(folder, level);
    }
    bool IsDoubleClick(POINT, bool isDoubleClick) const override {
        return m_isSecond = isDoubleClick;
    }

 private:
    Lister m_lister;
    std::function<void()> m_placed;
    std::function<void()> m_pressed;  // after any press, which may have changed what is selected
    mutable bool m_isSecond = false;
};

std::vector<FolderNode> NodesOf(const PictureSource& source) {
    std::vector<FolderNode> nodes;
    for (const std::string& path : source.pictures) {
        nodes.push_back(
            {.path = path, .name = ExtractPathFileName(path), .kind = FolderNodeKind::kFile});
    }
    std::ranges::sort(nodes, [](const FolderNode& a, const FolderNode& b) {
        return CompareNames(a.name, b.name) < 0;
    });
    return nodes;
}

}  // namespace

std::unique_ptr<FolderTreeView> MakeTemplateTree(const FolderTreePlace& place, OpenLayout& open,
                                                 std::function<void(const std::string&)> chosen) {
    const TemplateStore& store = open.templates;
    const auto list = [&store](const std::string& folder, int level) {
        std::vector<FolderNode> nodes = ListFolderNodes(folder, level, {.foldersOnly = true});
        for (const TemplateEntry& entry : store.Entries()) {
            const std::string path = store.MakeTemplatePath(entry.fileName);
            if (GetParentFolder(path) != NormalizePath(folder)) continue;
            nodes.push_back({.path = path,
                             .name = ExtractPathFileName(path),
                             .kind = FolderNodeKind::kFile,
                             .level = level});
        }
        return nodes;
    };
    auto tree = std::make_unique<LayoutTree>(place, list, nullptr, nullptr);
    tree->SetChoosesOne(true);
    tree->SetSelectsCurrentFolder(false);
    tree->SetCallbacks({.fileClicked =
                            [&store, chosen](const std::string& file) {
                                chosen(store.RelativeTemplatePath(file).value_or(""));
                            },
                        .folderClicked = [chosen] { chosen(""); },
                        .nothingSelected = [chosen] { chosen(""); },
                        .countTemplateEntries = [&open](const std::string& file) -> int {
                            const auto name = open.templates.RelativeTemplatePath(file);
                            const TemplateEntry* const entry =
                                name ? open.templates.FindByFile(*name) : nullptr;
                            if (!entry || entry->page.type != kPictureTemplate) return 0;
                            return static_cast<int>(
                                ArrangeTemplate(entry->page, open.MakeTemplateOptions()).size());
                        }});
    tree->SetRootPath(store.MakeTemplatePath(""));
    tree->Rebuild();
    return tree;
}

ImageList::ImageList(HWND window, const ImageListItems& items, OpenLayout& open, Events events)
    : m_window(window),
      m_items(items),
      m_open(open),
      m_events(std::move(events)),
      m_pane(std::make_unique<FolderTreePane>(window, items.list)) {
    m_pane->SetScrollBarIds(items.scrollBar);
    m_pane->LayoutScrollBars();
    ShowKind();
}

ImageList::~ImageList() { m_pane->ShowTree(nullptr); }

// --- What it shows --------------------------------------------------------------------------

void ImageList::ShowKind() {
    const FolderTreePlace place{.parent = m_window,
                                .item = m_items.list,
                                .scrollBar = m_items.scrollBar,
                                .margins = kTreeMargins};
    LayoutPrefs& prefs = m_open.prefs;
    const auto source = static_cast<size_t>(prefs.sourceIndex - 1);
    if (prefs.listKind == ImageListKind::kLightTable && source >= m_open.sources.size())
        prefs.listKind = ImageListKind::kFolders;

    m_pane->ShowTree(nullptr);
    m_tree = prefs.listKind == ImageListKind::kTemplates
                 ? MakeTemplateTree(place, m_open, m_events.templateChosen)
                 : MakePictureTree(place);
    m_pane->ShowTree(m_tree.get());
    FillKinds();
}

std::unique_ptr<FolderTreeView> ImageList::MakePictureTree(const FolderTreePlace& place) {
    const LayoutPrefs& prefs = m_open.prefs;
    LayoutTree::Lister lister;
    std::string root =
        prefs.browserFolder.empty() ? GetPicturesFolder().value_or("/") : prefs.browserFolder;
    if (prefs.listKind == ImageListKind::kLightTable) {
        lister = [&shown = m_open.sources[prefs.sourceIndex - 1]](const std::string&, int) {
            return NodesOf(shown);
        };
        root = NormalizePath("");
    } else if (prefs.listKind == ImageListKind::kAlbums) {
        lister = [](const std::string& folder, int level) {
            return ListFolderNodes(folder, level, {});
        };
        root = CreateAlbumsFolder().value_or("/");
    }
    auto tree = std::make_unique<LayoutTree>(
        place, std::move(lister), [this] { AddSelected(); }, [this] { TellSelection(); });
    tree->SetSelectsCurrentFolder(false);
    tree->SetCallbacks({.folderChanged =
                            [this, tree = tree.get()](const std::string&) {
                                if (m_open.prefs.listKind == ImageListKind::kFolders)
                                    m_open.prefs.browserFolder = tree->GetRootPath();
                                FillKinds();
                            },
                        .drag =
                            [](const FolderDrag& drag) {
                                if (drag.isFolder) return;
                                DragPictures(drag.window, drag.pictures, DROPEFFECT_COPY,
                                             drag.image, drag.hotSpot);
                            }});
    tree->SetRootPath(root);
    tree->Rebuild();
    return tree;
}

void ImageList::FillKinds() {
    m_kinds.clear();
    const ImageListKind kind = m_open.prefs.listKind;
    const std::string root = m_tree->GetRootPath();
    size_t shown = 0;
    if (kind == ImageListKind::kFolders) AddFoldersAbove(root);
    const auto add = [&](int text, ImageListKind entry) {
        if (kind == entry && kind != ImageListKind::kFolders) shown = m_kinds.size();
        m_kinds.push_back({LoadString(text), {}, [this, entry] { SetKind(entry); }});
    };
    add(kViewFoldersText, ImageListKind::kFolders);
    add(kViewAlbumsText, ImageListKind::kAlbums);
    for (size_t i = 0; i < m_open.sources.size(); ++i) {
        const int number = static_cast<int>(i) + 1;
        if (kind == ImageListKind::kLightTable && m_open.prefs.sourceIndex == number)
            shown = m_kinds.size();
        const PictureSource& source = m_open.sources[i];
        m_kinds.push_back({source.name,
                           {.flags = source.pictures.empty() ? kComboGreyedBit : 0},
                           [this, number] { SetKind(ImageListKind::kLightTable, number); }});
    }
    add(kViewTemplatesText, ImageListKind::kTemplates);
    m_kinds.push_back({LoadString(kOpenFileText), {}, [this] { OpenSingleFile(); }});

    ComboReset(m_window, m_items.kinds);
    for (size_t i = 0; i < m_kinds.size(); ++i) {
        ComboAddString(m_window, m_items.kinds, m_kinds[i].text);
        SetEntryLook(m_window, m_items.kinds, static_cast<int>(i), &m_kinds[i].look);
    }
    FitComboDroppedWidth(m_window, m_items.kinds);
    ComboSelect(m_window, m_items.kinds, static_cast<int>(shown) + 1);
    EnableItem(m_window, m_items.upButton, kind == ImageListKind::kFolders && root != "/");
}

// From this folder up to the first one.
void ImageList::AddFoldersAbove(const std::string& start) {
    for (std::string folder = start;; folder = GetParentFolder(folder)) {
        const std::string name = ExtractPathFileName(folder);
        m_kinds.push_back(
            {name.empty() ? folder : name, {.icon = LoadBitmap(kFolderPicture)}, [this, folder] {
                 m_open.prefs.browserFolder = folder;
                 ShowKind();
             }});
        if (folder == "/") break;
    }
    const auto levels = static_cast<int>(m_kinds.size());
    for (int i = 0; i < levels; ++i) {
        m_kinds[i].look.indent = UnitsToPixels(m_window, kIndent) * (levels - 1 - i);
    }
    m_kinds.push_back({" ", {.flags = kComboSeparator}});
}

void ImageList::SetKind(ImageListKind kind, int source) {
    m_open.prefs.listKind = kind;
    m_open.prefs.sourceIndex = source;
    ShowKind();
    TellSelection();
}

void ImageList::GoUpOneFolder() {
    m_open.prefs.browserFolder = GetParentFolder(m_tree->GetRootPath());
    ShowKind();
    TellSelection();
}

void ImageList::OpenSingleFile() {
    const std::string file = ChooseImageFile(m_window, m_open.prefs.browserFolder);
    if (!file.empty()) m_open.AddPicturesToPage({file});
}

// --- Selection ------------------------------------------------------------------------------

std::vector<std::string> ImageList::SelectedPictures() const {
    std::vector<std::string> pictures;
    if (m_open.prefs.listKind == ImageListKind::kTemplates) return pictures;
    for (const int row : m_tree->Rows().Selected()) {
        const FolderNode& node = m_tree->Rows()[row];
        if (node.kind == FolderNodeKind::kFile) pictures.push_back(node.path);
    }
    return pictures;
}

std::vector<std::string> ImageList::AllPictures() const {
    std::vector<std::string> pictures;
    if (m_open.prefs.listKind == ImageListKind::kTemplates) return pictures;
    for (const FolderNode& node : m_tree->Rows().All()) {
        if (node.kind == FolderNodeKind::kFile) pictures.push_back(node.path);
    }
    return pictures;
}

bool ImageList::SelectAll() {
    return m_open.prefs.listKind != ImageListKind::kTemplates && m_tree->SelectAllFiles();
}

void ImageList::ShowSelectionOfPage() {
    if (m_open.prefs.listKind == ImageListKind::kTemplates) return;
    const std::vector<uint32_t> selected = m_open.Selected(FrameKind::kPictures);
    if (selected.empty()) return;
    m_tree->DeselectAll();
    for (const uint32_t frame : selected) {
        m_tree->SelectByPath(m_open.layout.FindFrame(frame)->picturePath);
    }
    TellSelection();
}

void ImageList::TellSelection() {
    const std::vector<std::string> pictures = SelectedPictures();
    m_events.selected(pictures.size() == 1 ? pictures.front() : "");
}

void ImageList::AddSelected(bool mayTurn) { m_open.AddPicturesToPage(SelectedPictures(), mayTurn); }

void ImageList::ShowContextMenu(POINT screenPoint) {
    if (m_open.prefs.listKind == ImageListKind::kTemplates) return;
    const std::vector<std::string> all = AllPictures(), selected = SelectedPictures();
    ActionMenu menu;
    menu.Add(kPlaceAllText, !all.empty(), [&] { m_open.AddPicturesToPage(all); });
    menu.Add(kPlaceSelectedText, !selected.empty(), [&] { m_open.AddPicturesToPage(selected); });
    menu.Run(m_window, screenPoint);
}

// --- Messages -------------------------------------------------------------------------------

bool ImageList::HandleCommand(int control, int notification) {
    if (control == m_items.upButton) {
        GoUpOneFolder();
        return true;
    }
    if (control != m_items.kinds) return false;
    if (notification != CBN_SELCHANGE) return true;
    const int entry = ComboGetSelection(m_window, m_items.kinds);
    if (entry < 1 || entry > static_cast<int>(m_kinds.size())) return true;
    // A copy: the list of kinds is made anew by what the choice does.
    const KindEntry kind = m_kinds[entry - 1];
    if (kind.choose && !(kind.look.flags & kComboGreyedBit)) kind.choose();
    FillKinds();
    return true;
}

bool ImageList::HandleScroll(int control, int code) {
    return control == m_items.scrollBar &&
           m_pane->HandleScrollMessage(code, GetDlgItem(m_window, control));
}

bool ImageList::HandleMouse(const MouseInput& mouse) {
    if (mouse.control != GetDlgItem(m_window, m_items.list) || !mouse.isRightButton ||
        mouse.kind != MouseInput::Press)
        return false;
    ShowContextMenu(GetCursorPos());
    return true;
}

bool ImageList::HandleKey(const KeyInput& key) {
    if (key.control != GetDlgItem(m_window, m_items.list) || !key.isPressed) return false;
    if (!(key.keys & MK_ALT)) {
        if (!m_tree->OnKeyDown(key.key)) return false;
        TellSelection();
        return true;
    }
    const std::vector<int>& selected = m_tree->Rows().Selected();
    switch (key.key) {
        case VK_RETURN:
            if (selected.size() == 1 && m_tree->Rows()[selected.front()].IsFolder()) {
                m_tree->OpenNode(selected.front());
                return true;
            }
            [[fallthrough]];
        case VK_RIGHT:
            AddSelected();
            return true;
        case VK_UP:
            if (m_open.prefs.listKind == ImageListKind::kFolders && m_tree->GetRootPath() != "/")
                GoUpOneFolder();
            return true;
        default:
            return false;
    }
}

bool ImageList::HandleDrawing(const DRAWITEMSTRUCT& item) const {
    return item.CtlID == m_items.kinds && DrawIconListItem(item);
}

}  // namespace qm
