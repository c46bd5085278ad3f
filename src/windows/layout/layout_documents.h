// The menu of layout documents: what is laid out is saved to a file, exported together with its
// pictures, or loaded from there.
#pragma once

#include <string>

#include "windows/layout/open_layout.h"

namespace qm {

class LayoutDocuments {
 public:
    LayoutDocuments(HWND window, OpenLayout& open) : m_window(window), m_open(open) {}

    void RunMenu(POINT screenPoint);

 private:
    bool Save(std::string path);  // empty: asks; false when there is no new document
    bool ConfirmSaving();         // false when the person wants to go on with these pages
    void Export();
    bool ExportTo(const std::string& path);  // as `Save`
    void Load();
    std::string ChooseFile(int title, bool saves);

    HWND m_window;
    OpenLayout& m_open;
};

}  // namespace qm
