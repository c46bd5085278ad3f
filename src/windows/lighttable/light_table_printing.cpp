#include "windows/lighttable/light_table_printing.h"

#include <utility>

namespace qm {
namespace {

// Made at the first call, which comes while the program is loaded.
LightTablePrinting& Printing() {
    static LightTablePrinting printing;
    return printing;
}

}  // namespace

void SetLightTablePrinting(LightTablePrinting printing) { Printing() = std::move(printing); }
const LightTablePrinting& GetLightTablePrinting() { return Printing(); }

}  // namespace qm
