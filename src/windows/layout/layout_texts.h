// Numbers of the texts that the page layout shows outside of its dialog templates
// (resources/strings/layout).
#pragma once

namespace qm {

enum LayoutText {
    kErrorText = 100,
    kWarningText = 500,
    kInchText = 650,
    kCmText = 651,
    kMmText = 659,

    // Questions and messages
    kDeleteFilledPageText = 3123,
    kFramesOutsideText = 3120,
    kNoSpaceText = 3121,
    kLargerPaperText = 62718,
    kDeleteTemplateText = 61921,   // %s
    kReplaceTemplateText = 61922,  // %s
    kPrinterProfileText = 61923,
    kTemplateNameText = 61925,
    kTemplateNotSavedText = 61926,
    kTemplateNotDeletedText = 61927,
    kBadNameText = 61902,

    // Menu of the page view
    kSelectAllText = 3104,
    kDeleteAllOnPageText = 3105,
    kDeleteSelectedText = 3106,
    kDeleteAllText = 3107,
    kInsertPageText = 3108,
    kDeletePageText = 3109,
    kTurnRightText = 3110,
    kTurnLeftText = 3111,
    kFlipSidewaysText = 3112,
    kFlipUprightText = 3113,
    kPlaceAllText = 3114,
    kPlaceSelectedText = 3115,
    kCentreText = 3116,
    kFitText = 3117,
    kCropOnText = 3118,
    kCropOffText = 3119,
    kDeleteAllPagesText = 3122,
    kImageTextText = 3135,
    kManyImageTextsText = 3136,
    kFullPageText = 3141,
    kHideTemplatesText = 3145,
    kShowTemplatesText = 3146,
    kHideGuidesText = 3147,
    kShowGuidesText = 3148,
    kDeletePageGuidesText = 3149,
    kDeleteAllGuidesText = 3150,
    kHideGridText = 3152,
    kShowGridText = 3153,
    kSnapOffText = 3200,
    kSnapOnText = 3201,
    kHideTextBoxesText = 249,
    kShowTextBoxesText = 255,
    kFreeTextText = 37129,
    kWriteHereText = 62700,  // in the text frames of templates

    // Documents
    kSaveChangesText = 1608,
    kHasChangedText = 1621,  // %s
    kSaveText = 61950,
    kSaveAsText = 61951,
    kExportText = 61952,
    kLoadText = 61953,
    kSaveTitleText = 61954,
    kLoadTitleText = 61955,
    kXmlFilesText = 61956,
    kNotSavedText = 61957,
    kNotExportedText = 61958,
    kNoLayoutText = 61959,
    kNotReadText = 61960,
    kReplaceNewerText = 61961,  // %s
    kCopyingFilesText = 7004,

    // Tabs of the panel
    kGeneralTabText = 61945,
    kTemplatesTabText = 61946,
    kOptionsTabText = 61947,

    // Printer
    kPerceptualText = 838,  // and the other intents behind it
    kAbsoluteText = 841,

    // Image list
    kViewFoldersText = 61940,
    kViewAlbumsText = 61941,
    kViewTemplatesText = 61942,
    kOpenFileText = 61943,

    // Image texts
    kCameraFieldsText = 3160,
    kGpsFieldsText = 3161,
    kImageFieldsText = 3165,
    kApplyToNoneText = 3192,
    kApplyToSelectedText = 3193,
    kApplyToPageText = 3194,
    kApplyToAllText = 3195,
    kEditImageTextText = 61930,
    kEditCopyrightText = 61931,
    kNewTextBoxText = 61932,
};

}  // namespace qm
