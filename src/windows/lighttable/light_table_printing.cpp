#include "windows/lighttable/light_table_printing.h"

#include <utility>

namespace qm {
namespace {

LightTablePrinting gPrinting;

}  // namespace

void SetLightTablePrinting(LightTablePrinting printing) { gPrinting = std::move(printing); }
const LightTablePrinting& GetLightTablePrinting() { return gPrinting; }

}  // namespace qm
