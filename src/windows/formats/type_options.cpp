#include "windows/formats/type_options.h"

#include "windows/formats/dcs_options_dialog.h"
#include "windows/formats/jpeg_options_dialog.h"

namespace qm {

bool HasTypeOptions(OutputType type) { return type == OutputType::Jpeg || type == OutputType::Dcs; }

void ShowTypeOptions(HWND parent, OutputType type, FormatOptions& options) {
    if (type == OutputType::Jpeg) ShowJpegOptionsDialog(parent, &options.jpeg);
    if (type == OutputType::Dcs) ShowDcsOptionsDialog(parent, &options.dcs);
}

}  // namespace qm
