// Numbers of the texts that this room shows.
#pragma once

namespace qm {

constexpr int kPortraitText = 851;
constexpr int kLandscapeText = 852;

constexpr int kPrintingText = 62701;
constexpr int kMakingPictureText = 62702;
constexpr int kUnreadableText = 62703;  // pictures of a layout
constexpr int kNotPrintedText = 62704;
constexpr int kNoPrinterText = 62716;
constexpr int kPdfFilterText = 62706;
constexpr int kSavePdfText = 62707;
constexpr int kPageText = 62708;  // "Page %s/%s"
constexpr int kNoThumbnailText = 62710;
constexpr int kInksSavedText = 62713;
constexpr int kNoInkFolderText = 62714;
constexpr int kNoPictureProfileText = 62709;
constexpr int kNoPrinterProfileText = 62715;
constexpr int kOtherPaperText = 62717;
constexpr int kPrintNoticeText = 349;

// The foot of proofed pages
constexpr int kPerceptualText = 2151;
constexpr int kRelativeText = 2152;
constexpr int kAbsoluteText = 2153;
constexpr int kProofImageText = 2155;
constexpr int kProofDateText = 2156;
constexpr int kProofReferenceText = 2157;
constexpr int kProofPrinterText = 2158;
constexpr int kWedgeTooWideText = 2162;

}  // namespace qm
