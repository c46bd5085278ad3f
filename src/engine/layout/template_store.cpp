#include "engine/layout/template_store.h"

#include <algorithm>
#include <filesystem>
#include <initializer_list>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/text_table.h"
#include "engine/settings/pref_document.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kUserFolderText = 849;
constexpr int kPhotoSizesText = 850;
constexpr int kPortraitText = 851;
constexpr int kLandscapeText = 852;
constexpr int kBasicText = 853;
constexpr int kImageTextText = 855;
constexpr int kGeneratedText = 99;

constexpr std::string_view kExtension = ".xml";

// "/" stands in names such as "10x15 cm / 4x6 inch", but not in file names. Files that begin with
// "." are hidden.
std::string FileNameFor(std::string name) {
    std::ranges::replace(name, '/', '-');
    if (name.starts_with('.')) name[0] = '-';
    return name + std::string(kExtension);
}

// --- The templates that come with the program -----------------------------------------------

struct Place {
    double x, y, width, height;
    bool isText = false;
};

// On a sheet of A4.
PageTemplate MakeSheet(int nameId, std::initializer_list<Place> places) {
    PageTemplate page{.name = LoadString(nameId),
                      .type = kPaperTemplate,
                      .paperWidth = 210,
                      .paperHeight = 297,
                      .elements = {}};
    for (const Place& place : places) {
        page.elements.push_back({place.x, place.y, place.width, place.height, 0,
                                 place.isText ? kTextElement : kPictureElement,
                                 std::string(place.isText ? kUnwrittenText : ""),
                                 LayoutFrame().borders});
    }
    return page;
}

PageTemplate MakeSize(int nameId, double width, double height) {
    PageTemplate page = MakeSheet(nameId, {{0, 0, width, height}});
    page.type = kPictureTemplate;
    page.paperWidth = page.paperHeight = 0;
    return page;
}

struct BuiltInFolder {
    std::string name;
    std::vector<PageTemplate> pages;
};

std::vector<BuiltInFolder> BuiltInTemplates() {
    constexpr bool kText = true;
    const std::string sizes = LoadString(kPhotoSizesText) + "/";
    return {
        {LoadString(kUserFolderText), {}},
        {LoadString(kImageTextText),
         {MakeSheet(58, {{45, 10, 120, 120},
                         {45, 135, 120, 10, kText},
                         {45, 155, 120, 120},
                         {45, 280, 120, 10, kText}}),
          MakeSheet(59, {{110, 5, 90, 90},
                         {110, 100, 90, 10, kText},
                         {10, 95, 90, 90},
                         {10, 190, 90, 10, kText},
                         {110, 185, 90, 90},
                         {110, 280, 90, 10, kText}}),
          MakeSheet(64, {{10, 5, 80, 80},
                         {10, 90, 80, 10, kText},
                         {120, 5, 80, 80},
                         {120, 90, 80, 10, kText},
                         {10, 195, 80, 80},
                         {10, 280, 80, 10, kText},
                         {120, 195, 80, 80},
                         {120, 280, 80, 10, kText}}),
          MakeSheet(67, {{23, 30, 70, 70},
                         {23, 105, 70, 10, kText},
                         {122, 30, 70, 70},
                         {122, 105, 70, 10, kText}}),
          MakeSheet(68, {{23, 190, 70, 70},
                         {23, 265, 70, 10, kText},
                         {122, 190, 70, 70},
                         {122, 265, 70, 10, kText}}),
          MakeSheet(69, {{45, 15, 120, 120}, {45, 140, 120, 10, kText}}),
          MakeSheet(74, {{45, 155, 120, 120}, {45, 280, 120, 10, kText}})}},
        {LoadString(kBasicText),
         {MakeSheet(58, {{45, 15, 120, 120}, {45, 155, 120, 120}}),
          MakeSheet(59, {{110, 10, 90, 90}, {10, 100, 90, 90}, {110, 190, 90, 90}}),
          MakeSheet(64,
                    {{10, 10, 80, 80}, {120, 10, 80, 80}, {10, 200, 80, 80}, {120, 200, 80, 80}}),
          MakeSheet(65, {{10, 10, 80, 80},
                         {120, 10, 80, 80},
                         {65, 105, 80, 80},
                         {10, 200, 80, 80},
                         {120, 200, 80, 80}}),
          MakeSheet(66, {{10, 10, 80, 80},
                         {120, 10, 80, 80},
                         {10, 105, 80, 80},
                         {120, 105, 80, 80},
                         {10, 200, 80, 80},
                         {120, 200, 80, 80}}),
          MakeSheet(67, {{23, 30, 70, 70}, {122, 30, 70, 70}}),
          MakeSheet(68, {{23, 195, 70, 70}, {122, 195, 70, 70}}),
          MakeSheet(69, {{45, 15, 120, 120}}), MakeSheet(74, {{45, 155, 120, 120}})}},
        {sizes + LoadString(kPortraitText),
         {MakeSize(79, 130, 180), MakeSize(90, 100, 150), MakeSize(91, 90, 130),
          MakeSize(92, 60, 90), MakeSize(93, 45, 60)}},
        {sizes + LoadString(kLandscapeText),
         {MakeSize(94, 180, 130), MakeSize(95, 150, 100), MakeSize(96, 130, 90),
          MakeSize(97, 90, 60), MakeSize(98, 60, 45)}},
    };
}

// In all languages: when the person chooses another one, the templates stay where they are.
const std::vector<std::string>& UserFolders() {
    static const std::vector<std::string> kFolders = [] {
        const std::string texts = "strings/layout/";
        std::vector<std::string> folders;
        for (const FolderEntry& language : ListFolder(ResourceFolder() + "/" + texts)) {
            for (const std::vector<std::string>& row : ReadTextTable(texts + language.name, 2))
                if (row[0] == std::to_string(kUserFolderText)) folders.push_back(row[1]);
        }
        return folders;
    }();
    return kFolders;
}

bool IsTemplateFileName(const FolderEntry& entry) {
    return entry.status.isRegularFile && !entry.name.starts_with('.') &&
           HasFileExtension(entry.name, "xml");
}

std::optional<PageTemplate> ReadTemplate(const std::string& path) {
    PrefDocument document;
    if (document.LoadFile(path) != PrefResult::Done) return std::nullopt;
    return readTemplateDocument(document);
}

bool SaveTemplate(const PageTemplate& page, const std::string& path) {
    PrefDocument document;
    writeTemplateDocument(document, page);
    return document.SaveAs(path) == PrefResult::Done;
}

}  // namespace

void TemplateStore::InstallTemplates() {
    for (const BuiltInFolder& folder : BuiltInTemplates()) {
        const std::string path = m_folder + folder.name + "/";
        if (!CreateFolderPath(path) || std::ranges::any_of(ListFolder(path), IsTemplateFileName))
            continue;
        for (const PageTemplate& page : folder.pages)
            SaveTemplate(page, path + FileNameFor(page.name));
    }
}

void TemplateStore::ScanFolder() {
    m_entries.clear();
    WalkFolder(m_folder, 0, [&](const std::string& folder, const FolderEntry& entry) {
        const auto name = RelativeTemplatePath(folder + entry.name);
        // Folders that begin with "." are hidden, too.
        if (!name || !IsTemplateFileName(entry) || ("/" + *name).find("/.") != std::string::npos)
            return Walk::Continue;
        if (auto page = ReadTemplate(folder + entry.name))
            m_entries.push_back({*name, std::move(*page)});
        return Walk::Continue;
    });
}

const TemplateEntry* TemplateStore::FindByFile(const std::string& fileName) const {
    const auto entry = std::ranges::find(m_entries, fileName, &TemplateEntry::fileName);
    return entry == m_entries.end() ? nullptr : &*entry;
}

bool TemplateStore::WriteTemplate(const PageTemplate& page, const std::string& fileName) {
    const std::string path = MakeTemplatePath(fileName);
    if (fileName.empty() || !CreateFolderPath(SplitPath(path).folder) || !SaveTemplate(page, path))
        return false;
    std::erase_if(m_entries,
                  [&](const TemplateEntry& entry) { return entry.fileName == fileName; });
    m_entries.push_back({fileName, page});
    return true;
}

bool TemplateStore::DeleteTemplate(const std::string& fileName) {
    std::error_code error;
    if (!FindByFile(fileName) || !std::filesystem::remove(MakeTemplatePath(fileName), error))
        return false;
    std::erase_if(m_entries,
                  [&](const TemplateEntry& entry) { return entry.fileName == fileName; });
    return true;
}

bool TemplateStore::HasFile(const std::string& fileName) const {
    return !IsMissing(MakeTemplatePath(fileName));
}

std::optional<std::string> TemplateStore::RelativeTemplatePath(const std::string& path) const {
    if (!path.starts_with(m_folder)) return std::nullopt;
    return path.substr(m_folder.size());
}

std::string UserTemplateFile(const std::string& name) {
    const std::string file = FileNameFor(name);
    return !name.empty() && IsPlainFileName(file) ? LoadString(kUserFolderText) + "/" + file
                                                  : std::string();
}

bool IsUserTemplate(const std::string& fileName) {
    return std::ranges::any_of(UserFolders(), [&](const std::string& folder) {
        return fileName.starts_with(folder + "/");
    });
}

std::string GeneratedTemplateFile(int columns, int rows) {
    return UserTemplateFile(LoadString(kGeneratedText) + " " + std::to_string(columns) + " x " +
                            std::to_string(rows));
}

}  // namespace qm
