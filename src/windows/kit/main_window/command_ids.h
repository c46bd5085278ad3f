// The numbers of what people can do in the main window and the control palette: buttons, menu
// entries and keys have them in common. `windows/main/commands.h` carries them out; other windows
// post them to the main window (`PostCommand`).
#pragma once

namespace qm {

enum MainCommand {
    // Both windows
    kOpenImageCommand = 1012,  // with Alt: reads the preview again
    kProcessCommand = 1017,
    kQuitCommand = 1018,
    kReadPreviewCommand = 10100,  // when the current image is new
    kMaximisePreviewCommand = 10400,
    kPositiveCommand = 10402,        // from the dialog of negatives when it closes
    kAdjustToChangeCommand = 10403,  // adjusts the frame after a change, as one step with it
    kUndoCommand = 40001,            // Ctrl+Z
    kRaiseValueCommand = 40003,      // Alt and "+", in a number field of a tool
    kLowerValueCommand = 40004,      // Alt and "-"
    kCloseCommand = 40007,           // Ctrl+W
    kSelectAllCommand = 40008,       // Ctrl+A
    // Alt and a digit, up to 9: for tools with tables, which type it into a whole row.
    kFirstDigitCommand = 40009,
    kAssistantKeyCommand = 40020,  // Alt+","
    kQuitProgramCommand = 40021,

    // Control palette
    kExpertSettingsCommand = 1058,
    kFrameZoomCommand = 1060,
    kGlobalColorsCommand = 1061,
    kSelectiveColorsCommand = 1062,
    kGradationCommand = 1063,
    kHistogramCommand = 1064,
    kAutoAdjustCommand = 1065,
    kPipettesCommand = 1066,
    kOptionsCommand = 1019,

    // Tools of the main window
    kAboutCommand = 1200,
    kQuickHelpCommand = 1201,
    kMirrorCommand = 1207,
    kCalibrationCommand = 1213,
    kAssistantCommand = 1217,
    kLightTableCommand = 1220,
    kRotateCommand = 1221,
    kDeleteFrameCommand = 1223,
    kExtremePointsCommand = 1224,
    kDustValuesCommand = 1227,
    kPrintCommand = 1228,
    kDustModeCommand = 1229,
    kIntroductionCommand = 1232,
    kFullScreenCommand = 1233,
    kContrastCommand = 1235,
    kRedEyesCommand = 1367,
    kCloningCommand = 1368,
    kFindFramesCommand = 1408,
    // Jobs post these. The second one then adjusts the frame automatically.
    kFindFramesOfJobCommand = 0xFFFE,
    kFindAndAdjustFramesOfJobCommand = 0xFFFD,
    kSoftProofCommand = 1446,
    kZoomMenuCommand = 1447,
    kJobsCommand = 40019,
};

}  // namespace qm
