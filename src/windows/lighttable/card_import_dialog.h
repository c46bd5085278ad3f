// Asks which memory card to import, where to, and under which names.
#pragma once

#include <optional>

#include "engine/lighttable/card_import.h"
#include "platform/window.h"

namespace qm {

// `isOffered`: a card was just put in, nobody asked for the dialog. The list follows cards that are
// put in and taken out meanwhile. Nothing when the person closed it.
std::optional<ImportRequest> RunCardImportDialog(HWND owner, bool isOffered);
// Whether the dialog stands open: no card is offered then.
bool IsCardImportDialogOpen();

}  // namespace qm
