#include "windows/lighttable/light_table.h"

#include <memory>

#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {

std::unique_ptr<LightTableWindow> gLightTable;

}  // namespace

LightTableWindow* GetLightTableWindow() { return gLightTable.get(); }

bool IsLightTableVisible() { return gLightTable && IsWindowVisible(gLightTable->Window()); }

void ShowLightTable() {
    if (!gLightTable) gLightTable = std::make_unique<LightTableWindow>();
    gLightTable->ShowTable();
}

bool CanCloseLightTable() { return !IsLightTableVisible() || gLightTable->CanHide(); }

bool CloseLightTable() { return !IsLightTableVisible() || gLightTable->HideTable(); }

void ToggleLightTable() {
    if (IsLightTableVisible()) {
        gLightTable->BackToMain();
    } else {
        ShowLightTable();
    }
}

void DestroyLightTable() { gLightTable = nullptr; }

}  // namespace qm
