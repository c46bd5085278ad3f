/*
 * Composes the texts of two windows anew at each call and keeps nothing between calls. The control
 * palette gets the version, with an addition while a job entry is edited. The main window gets the
 * product name, then the file name without its folder, then the shown channels in brackets, where
 * the last two are left out when empty.
 */
#include "windows/main/window_titles.h"

#include "engine/base/files/file_names.h"
#include "engine/base/product_version.h"
#include "engine/preview/preview.h"
#include "engine/session/densitometer.h"
#include "engine/settings/general_settings.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/main/palette/palette.h"

namespace qm {
namespace {

// Of the preview, when it doesn't show all of them.
std::string ShownChannelNames() {
    constexpr int kRgb = 3017, kCmyk = 3018, kCyan = 3024, kRed = 3028;
    const PreviewColors& colors = GetPreviewColors();
    const bool simulates = colors.simulatesOutput && HasOutputProfile(gGeneralSettings);
    const bool hasInks = simulates && HasInkOutput(gGeneralSettings);
    const uint8_t all = hasInks ? 15 : 7;
    const uint8_t shown = hasInks ? colors.plates.cmyk : colors.plates.rgb;
    // With all channels shown, the name of the colour model appears only while the output is
    // simulated; otherwise the empty string keeps the brackets out of the title.
    if (shown == all) return simulates ? LoadString(hasInks ? kCmyk : kRgb) : "";
    std::string names;
    for (int channel = 0; all >> channel != 0; ++channel) {
        if (!(shown >> channel & 1)) continue;
        if (!names.empty()) names += ",";
        // The texts of the channels have consecutive numbers in the order of the bits: for RGB
        // plates of 5, bits 0 and 2, texts 3028 and 3030 are joined by a comma.
        names += LoadString((hasInks ? kCyan : kRed) + channel);
    }
    return names;
}

}  // namespace

void ShowWindowTitles(const std::string& picture) {
    constexpr int kProductName = 300, kJobEditor = 1609;
    const std::string editor = IsEditingJobEntry() ? " " + LoadString(kJobEditor) : "";
    SetWindowText(GetControlPalette(), GetVersionString() + editor);
    std::string title = LoadString(kProductName);
    if (!picture.empty()) title += " " + ExtractPathFileName(picture);
    if (const std::string channels = ShownChannelNames(); !channels.empty()) {
        title += " (" + channels + ")";
    }
    SetWindowText(GetMainWindow(), title);
}

}  // namespace qm
