// The text form of dialogs (resources/dialogs/NUMBER_name.dlg), read into a tree. Free of Qt, so
// that tools and tests can check the files alone. docs/dialogs.md describes the form.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

struct TemplateItem {
    std::string kind;  // "edit", "row", "group"...
    int id = 0;
    std::string text;
    int count = 0;  // columns of a grid, size of a space
    int width = 0;  // template units; 0: as the contents need
    int height = 0;
    std::map<std::string, int, std::less<>> options;  // words have the value 1
    std::vector<TemplateItem> children;
    int line = 0;

    int Option(std::string_view name, int missing = 0) const {
        const auto found = options.find(name);
        return found == options.end() ? missing : found->second;
    }
};

struct DialogTemplate {
    int id = 0;
    TemplateItem root;                // kind "dialog"
    std::vector<std::string> faults;  // "line 7: unknown word 'edti'"
};

DialogTemplate ParseDialogTemplate(std::string_view text);
// From the resource folder; null when there is no such file. Read once.
std::shared_ptr<const DialogTemplate> LoadDialogTemplate(int id);
void AddDialogTemplate(DialogTemplate added);
// Numbers of all files there, with their paths.
const std::map<int, std::string>& DialogTemplateFiles();

}  // namespace qm
