#include "windows/lighttable/light_table.h"

#include <memory>

#include "engine/host/host_session.h"
#include "engine/settings/session_stores.h"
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
        // Copies that are made there take the work along as it is stored.
        if (gSessionFile.IsOpen()) SaveSession();
        ShowLightTable();
    }
}

void DestroyLightTable() { gLightTable = nullptr; }

}  // namespace qm
