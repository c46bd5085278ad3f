// The numbers of the light table's controls, which are also its commands.
#pragma once

namespace qm {

inline constexpr int kLightTableDialog = 1584;

enum LightTableItem {
    // Side pages, at the left
    kSideTabs = 1386,
    kFolderCombo = 1384,
    kFolderTree = 1354,
    kFolderTreeBar = 1380,
    kNewAlbum = 1376,
    kDeleteAlbum = 1377,
    kPresetList = 1397,
    kSavePreset = 1387,
    kDeletePreset = 1388,
    // Below them
    kPictureSizeText = 1417,
    kMagnifier = 1357,
    kStatusText = 1383,
    kStatusProgress = 1382,
    kCancelImport = 1537,

    // Pictures
    kOverview = 1355,
    kOverviewBar = 1378,
    kSplitter = 1358,
    kAlbum = 1356,
    kAlbumBar = 1379,
    kAlbumSideBar = 1381,
    kPreviewPane = 1419,  // in the place of one of them

    // Tools, from left to right
    kCardTool = 1360,
    kPrintTool = 1362,
    kShowOverviewTool = 1363,
    kShowAlbumTool = 1364,
    kPreviewModeTool = 1367,
    kThumbnailSizeTool = 1372,
    kSortTool = 1366,
    kSearchTool = 1365,
    kMarkTool = 1369,
    kRotateTool = 1370,
    kFlipTool = 1371,
    kPictureInfoTool = 1373,
    kIntroductionTool = 32767,
    kBackToMainTool = 1391,
    kDeleteTool = 1375,
};

}  // namespace qm
