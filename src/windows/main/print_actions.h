// Connects the print menu of the light table with the rooms that print and lay out pages.
#pragma once

namespace qm {

void InstallPrintActions();

}  // namespace qm
