// The values of the Picture Settings panel: what each row shows and changes. Camera raw pictures
// are developed with them; of ordinary ones they bend the tones of the current frame.
#pragma once

#include <vector>

#include "windows/kit/controls/number_fields.h"

namespace qm {

struct SettingRow {
    int reset = 0;  // button
    double neutral = 0;
    NumberField field;  // with an edit field and a slider
    // A setting of the frame, which can be undone; else of the raw development.
    bool isOfFrame = false;
    bool needsColor = false;
};

std::vector<SettingRow> MakeStandardRows(bool isRaw);
std::vector<SettingRow> MakeAdvancedRows(bool isRaw);

}  // namespace qm
